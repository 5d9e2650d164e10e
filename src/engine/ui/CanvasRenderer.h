// Brings canvases to the graphics device. Main thread only.
#pragma once
#include "engine/render/DrawList.h"
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

class UiDrawer;

/// Draws a canvas that stands in the world. The canvas adds this component to its object.
class CanvasRenderer final : public Renderer, ICustomDraw {
public:
    void AddTo(DrawList& p_list) override;

private:
    void Draw(const Viewpoint& p_view) override;

    std::shared_ptr<UiDrawer> m_drawer;
};

/// Canvases of the screen are drawn with each frame from now on.
void ConnectOverlay();

}
