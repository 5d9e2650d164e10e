#pragma once
#include <memory>
#include <string>

#include "engine/Part.h"
#include "engine/Routine.h"
#include "engine/render/Renderer.h"

namespace Drovix::DB {

enum class EFaction : int32_t { Fixers, Occult, Admin };
VALUES(EFaction, Fixers, Occult, Admin)

struct OnlinePictureSettings {
    EFaction Faction = EFaction::Fixers;
    std::string PictureName;  ///< without ".png"
    int32_t MaterialIndex = 1;
};
FIELDS(OnlinePictureSettings, Faction, PictureName, MaterialIndex)

/// A poster whose picture belongs to the world, not to the game. While it is enabled, the renderer of its object shows
/// a picture from below the configuration's PicturesAddress, instead of the material's own picture.
class OnlinePicture final : public Engine::ComponentWith<OnlinePictureSettings> {
public:
    /// Larger pictures are reduced to this width, because a wall may have many of them.
    static constexpr int32_t MAX_TEXTURE_WIDTH = 256;

    using ComponentWith::ComponentWith;

private:
    void OnEnable() override;
    void OnDisable() override;
    Engine::Routine LoadImage(std::string p_address);

    OptionalPart<Engine::Renderer> m_renderer{*this};
    Engine::RunningRoutine m_loading;
    Engine::Ref<Engine::Material> m_shownOn;
    std::shared_ptr<Engine::Texture> m_placeholderTexture;
};

}
