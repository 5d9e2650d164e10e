// Brings canvases to the graphics device. Main thread only.
#pragma once
#include "engine/render/DrawList.h"
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

class UiDrawer;

/// Beside a canvas in the world, which adds it.
class CanvasRenderer final : public Renderer, ICustomDraw {
public:
    void AddTo(DrawList& p_list) override;

private:
    void Draw(const Viewpoint& p_view) override;

    std::shared_ptr<UiDrawer> m_drawer;
};

/// Those of the screen are drawn from now on, whenever a frame is.
void ConnectOverlay();

}
