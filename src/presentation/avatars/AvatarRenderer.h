// Makes a drawn, animated body of the description of a look. Main thread only.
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

struct AvatarRendererSettings {
    AuthoredAvatar AvatarBase, Avatar;  ///< for a figure of the content; code sets others
    bool AutoLoad = false;
};
FIELDS(AvatarRendererSettings, AvatarBase, Avatar, AutoLoad)

/// Every apply throws the body away, with all else below the renderer's object, and makes a new one: at once when the
/// body and the models of the items are loaded, else when they are. Only the last one asked for is ever made.
class AvatarRenderer final : public Engine::ComponentWith<AvatarRendererSettings> {
public:
    static constexpr const char* DEFAULT_AVATAR_BODY_PATH = "Avatar/Core/Body";

    const Avatar& GetAvatarBase() const { return m_avatarBase; }
    const Avatar& GetAvatar() const { return m_avatar; }
    /// The one over the other.
    const Avatar& CompleteAvatar() const { return m_mergedAvatar; }
    // Shown by the next apply.
    void SetAvatarBase(Avatar p_avatar);
    void SetAvatar(Avatar p_avatar);
    /// Applies or clears in the next frame, when it has changed.
    void SetAutoLoad(bool p_autoLoad) { m_autoLoad = p_autoLoad; }

    void Apply(bool p_ignoreItems = false);
    /// With p_forceLayers, on the layer "Players".
    void ShowFullAvatar(bool p_forceLayers);
    /// The body of that key in the colour of the skin, without items: the arms of the first person.
    void ShowBodyOnly(const std::string& p_template);
    void Clear();
    bool IsApplying() const { return m_pending.IsRunning(); }

    // Null while there is no body.
    Engine::Object* BodyInstance() const { return m_bodyInstance.Get(); }
    Engine::SkinnedMeshRenderer* BodyRenderer() const { return m_bodyRenderer.Get(); }
    Engine::Animator* BodyAnimator() const { return m_bodyAnimator.Get(); }
    const Avatars::Skeleton& Skeleton() const { return m_skeleton; }

    /// The body is about to go: the last moment to take props off it.
    JAction<> OnBodyClearing;
    /// A new body, with its bones and dummies, is there and not yet dressed. Whether it will stay so.
    JAction<bool> OnBodyCreated;
    /// Any renderer has finished a full apply.
    static inline JAction<AvatarRenderer*> OnAvatarApplied;

    void SetColorPalette(EBodyPart p_part, std::optional<ColorPalette> p_palette);
    void SetColorIndex(EBodyPart p_part, int32_t p_index);
    const std::optional<ColorPalette>& GetColorPalette(EBodyPart p_part) const { return PartOf(p_part).Palette; }
    int32_t GetColorIndex(EBodyPart p_part) const { return PartOf(p_part).ColorIndex; }
    Color GetColor(EBodyPart p_part) const { return PartOf(p_part).Colorables.GetColor(); }
    /// The avatar's, else that of its base, else null.
    const Customization* GetItem(EBodyPart p_part) const;
    /// From 0 to 1; a key that the body has no shape for changes nothing.
    void SetAvatarDeformation(std::string_view p_key, float p_value);

private:
    struct Part {
        std::optional<ColorPalette> Palette;
        int32_t ColorIndex = 0;
        ColorableCollection Colorables;
    };
    struct Request {
        std::string Template;
        bool IsFull = true, IgnoresItems = false, ForcesLayers = false;
    };
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override { m_pending.Stop(); }

    Part& PartOf(EBodyPart p_part) { return m_parts.at(static_cast<size_t>(p_part)); }
    const Part& PartOf(EBodyPart p_part) const { return m_parts.at(static_cast<size_t>(p_part)); }
    void Start(Request p_request);
    Engine::Routine Build(Request p_request);
    void DestroyBody();
    void CreateBody(const Engine::Object& p_template);
    void ApplySkin();
    void ApplyColor(const Item& p_item, int32_t p_color);
    void ApplyItems();
    void ApplyPainted(const Item& p_item);
    std::shared_ptr<Engine::Material> MaterialFor(const Item& p_item) const;

    Avatar m_avatarBase, m_avatar, m_mergedAvatar;
    bool m_autoLoad = false, m_wasAutoLoad = false;
    std::array<Part, static_cast<size_t>(EBodyPart::None) + 1> m_parts;
    Engine::RunningRoutine m_pending;
    Engine::Ref<Engine::Object> m_bodyInstance;
    Engine::Ref<Engine::SkinnedMeshRenderer> m_bodyRenderer;
    Engine::Ref<Engine::Animator> m_bodyAnimator;
    Avatars::Skeleton m_skeleton;
};

}
