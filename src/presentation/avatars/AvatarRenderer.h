// Makes a visible, animated body from the description of a look. Main thread only.
#pragma once
#include <array>
#include <optional>

#include "data/avatars/Avatars.h"
#include "engine/JAction.h"
#include "engine/Routine.h"
#include "presentation/avatars/Bones.h"
#include "presentation/avatars/Colorable.h"

namespace Drovix::Engine {
class Animator;
class SkinnedMeshRenderer;
}

namespace Drovix::Avatars {

class Merging;

struct AvatarRendererSettings {
    AuthoredAvatar AvatarBase, Avatar;  ///< for figures in the content; code sets other avatars
    bool AutoLoad = false;
};
FIELDS(AvatarRendererSettings, AvatarBase, Avatar, AutoLoad)

/// Each apply makes a new body, and destroys the old one with everything else below the renderer's object. It waits
/// until the body and the models of the items are loaded. If there are several requests meanwhile, only the last one is
/// carried out.
class AvatarRenderer final : public Engine::ComponentWith<AvatarRendererSettings> {
public:
    static constexpr const char* DEFAULT_AVATAR_BODY_PATH = "Avatar/Core/Body";

    const Avatar& GetAvatarBase() const { return m_avatarBase; }
    const Avatar& GetAvatar() const { return m_avatar; }
    /// The avatar on top of its base.
    const Avatar& CompleteAvatar() const { return m_mergedAvatar; }
    // These are shown at the next apply.
    void SetAvatarBase(Avatar p_avatar);
    void SetAvatar(Avatar p_avatar);
    /// When the value has changed, the next frame makes or removes the body.
    void SetAutoLoad(bool p_autoLoad) { m_autoLoad = p_autoLoad; }

    void Apply(bool p_ignoreItems = false);
    /// With p_forceLayers, the body is on the layer "Players". With p_takesTurns, it is one of many avatars: when they
    /// arrive together, some are dressed in each frame, and the others are simple figures until then.
    void ShowFullAvatar(bool p_forceLayers, bool p_takesTurns = false);
    /// Shows the body with that key in the colour of the skin, without items. First-person arms use it.
    void ShowBodyOnly(const std::string& p_template);
    void Clear();
    bool IsApplying() const { return m_pending.IsRunning(); }

    // Null while there is no body.
    Engine::Object* BodyInstance() const { return m_bodyInstance.Get(); }
    Engine::SkinnedMeshRenderer* BodyRenderer() const { return m_bodyRenderer.Get(); }
    Engine::Animator* BodyAnimator() const { return m_bodyAnimator.Get(); }
    const Avatars::Skeleton& Skeleton() const { return m_skeleton; }

    /// Called just before the body is destroyed. It is the last moment to remove props from it.
    JAction<> OnBodyClearing;
    /// Called when a new body exists, with its bones and dummies, but without items. The parameter is true when it will
    /// never get any.
    JAction<bool> OnBodyCreated;
    /// Called when any renderer has finished a full apply.
    static inline JAction<AvatarRenderer*> OnAvatarApplied;

    void SetColorPalette(EBodyPart p_part, std::optional<ColorPalette> p_palette);
    void SetColorIndex(EBodyPart p_part, int32_t p_index);
    const std::optional<ColorPalette>& GetColorPalette(EBodyPart p_part) const { return PartOf(p_part).Palette; }
    int32_t GetColorIndex(EBodyPart p_part) const { return PartOf(p_part).ColorIndex; }
    Color GetColor(EBodyPart p_part) const { return PartOf(p_part).Colorables.GetColor(); }
    /// The item of the avatar, or else of its base, or else null.
    const Customization* GetItem(EBodyPart p_part) const;

private:
    struct Part {
        std::optional<ColorPalette> Palette;
        int32_t ColorIndex = 0;
        ColorableCollection Colorables;
    };
    struct Request {
        std::string Template;
        bool IsFull = true, IgnoresItems = false, ForcesLayers = false, TakesTurns = false;
    };
    void OnAwake() override;
    void OnUpdate() override;

    Part& PartOf(EBodyPart p_part) { return m_parts.at(static_cast<size_t>(p_part)); }
    const Part& PartOf(EBodyPart p_part) const { return m_parts.at(static_cast<size_t>(p_part)); }
    void Start(Request p_request);
    Engine::Routine Build(Request p_request);
    bool IsLoaded(const Request& p_request) const;
    float DistanceToViewer() const;
    /// False, with an error in the log, when the body's template is missing.
    bool RenewBody(const Request& p_request);
    void DestroyBody();
    void CreateBody(const Engine::Object& p_template);
    /// Shows the body as a simple figure, or in its own shape.
    void ShowFigure(bool p_isFigure);
    void ApplySkin();
    void ApplyColor(const Item& p_item, int32_t p_color);
    void ApplyItems();
    /// The body with the items, which are still to be merged.
    Merging ToMerge(bool p_isDressed);
    void ApplyPainted(const Item& p_item);
    std::shared_ptr<Engine::Material> MaterialFor(const Item& p_item) const;

    Avatar m_avatarBase, m_avatar, m_mergedAvatar;
    bool m_autoLoad = false, m_wasAutoLoad = false;
    bool m_isFigure = false;
    std::array<Part, static_cast<size_t>(EBodyPart::None) + 1> m_parts;
    Engine::RunningRoutine m_pending;
    Engine::Ref<Engine::Object> m_bodyInstance;
    Engine::Ref<Engine::SkinnedMeshRenderer> m_bodyRenderer;
    Engine::Ref<Engine::Animator> m_bodyAnimator;
    Avatars::Skeleton m_skeleton;
};

}
