/*
 * Renders an avatar into the texture of a menu's image, with a stage, a clone of the prefab and a
 * camera for each preview. Show waits for the prefab, builds the stage the first time and
 * afterwards just changes the avatar on it. Follow chooses what to show for a user: the look of a
 * player in the client's world, or else one loaded from the services. Hide undoes all of this, and
 * the next Show builds a new stage.
 */
#include "presentation/avatars/AvatarPreview.h"

#include <algorithm>
#include <vector>

#include "backend/calls/Call.h"
#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/render/Lighting.h"
#include "engine/render/Texture.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/UserAvatars.h"

namespace Drovix::Avatars {

using Engine::Object;

/// Puts the stage deep below the ground, so far from all others that their cameras don't see it.
static void PutAside(Object& p_stage) {
    constexpr float APART = 20;
    static std::vector<Engine::Ref<Object>> s_stages;  // in the order of their places
    // An empty reference marks the place of a stage that is gone, and the first such place is used
    // again. If the second of three stages was removed, the next one stands at 1 * 20.
    auto free = std::ranges::find(s_stages, Engine::Ref<Object>());
    if (free == s_stages.end()) free = s_stages.emplace(free);
    *free = p_stage;
    p_stage.SetLocalPosition({static_cast<float>(free - s_stages.begin()) * APART, -500, 0});
}

void AvatarPreview::Show(Contexts& p_role, Avatar p_avatar) {
    // The callback may run much later, so it holds its own copies of both avatars.
    m_template.Want(Get().PreviewPrefab,
                    [this, base = DefaultAvatar(p_role), avatar = std::move(p_avatar)](Assets::AssetLoad& p_template) {
                        if (!p_template.Prefab()) return;
                        if (!m_stage) CreateStage(*p_template.Prefab());
                        // Base and avatar are set before Apply, which builds from the merge of the
                        // two.
                        m_renderer->SetAvatarBase(base);
                        m_renderer->SetAvatar(avatar);
                        m_renderer->Apply();
                    });
}

void AvatarPreview::Follow(Contexts& p_client, const Text& p_user) {
    const GameEntity* player = p_user ? p_client.game.Find<Indices::PlayerByUser>(*p_user) : nullptr;
    const auto* holder = player ? player->TryGet<AvatarHolder>() : nullptr;
    const bool isNew = m_user != p_user;
    // Without a holder, a load for this user is already running or done, or the last avatar seen
    // stays. With one, comparing addresses is enough: m_followed shares the component, so its
    // address can't be taken by another while it is kept.
    if (!isNew && (!holder || (m_followed.Is<AvatarHolder>() && &m_followed.As<AvatarHolder>() == holder))) return;
    // Hide also resets m_user, so it has to come before the new user is stored.
    if (!holder) Hide();
    // A late answer for the former user must not replace the new avatar.
    m_loading.Stop();
    m_user = p_user;
    m_followed = holder ? player->Share<AvatarHolder>() : AnyComponent();
    if (holder) return Show(p_client, holder->Avatar);
    if (!IsEmpty(p_user)) m_loading.Start(Load(p_client, *p_user));
}

/// Asks until the services answer, because a menu may stay open while they are away.
Engine::Routine AvatarPreview::Load(Contexts& p_client, std::string p_user) {
    std::optional<Avatar> avatar;
    for (;; co_await Engine::Seconds(DB::RETRY_SECONDS)) {
        co_await LoadAvatarOf(
            p_user, [client = &p_client] { return client; }, avatar);
        if (avatar) co_return Show(p_client, std::move(*avatar));
    }
}

void AvatarPreview::CreateStage(const Object& p_template) {
    Object& stage = Object::Create("Preview");
    m_stage = &stage;
    PutAside(stage);
    m_renderer = p_template.Clone(&stage).Find<AvatarRenderer>();

    Object& eye = Object::Create("ProfilePreviewCamera");
    eye.SetParent(&stage, EParentingMode::Reset);
    // The camera stands in front of the avatar and is turned by 180 degrees to look back at it.
    // With the default distance of 3.9 and an angle of 30 degrees, the picture covers about 2 *
    // 3.9 * tan(15°) = 2.1 units around the height of 0.98. Far ends 2 units behind the avatar,
    // well before the next stage.
    eye.SetLocalPosition({0, Get().LookAtHeight, Get().Distance});
    eye.SetLocalRotation(Quaternion::FromAxisAngle(UP, 180));
    const auto picture = Engine::Texture::Target(Get().RenderTextureResolution, Get().RenderTextureResolution);
    m_camera = eye.Add<Engine::Camera>(Engine::CameraSettings{.FieldOfView = Get().FieldOfView,
                                                              .Far = Get().Distance + 2,
                                                              .Background = Engine::EBackground::Color,
                                                              .BackgroundColor = Get().Background,
                                                              .HasShadows = false,
                                                              .HasFog = false,
                                                              .Order = -1,
                                                              .Target = picture});
    m_image->SetTexture(picture);
    m_image->SetEnabled(true);
    FaceTheSun();
}

/// The world's sun also lights the stage, so the stage is turned to get the best light.
void AvatarPreview::FaceTheSun() const {
    constexpr float OFF_CENTER = 25;
    const Engine::DirectionalLight* sun = Engine::DirectionalLight::Sun();
    if (!sun) return;
    const Vector3 toSun = sun->Owner().WorldRotation() * -FORWARD;
    // A sun towards +X gives a yaw of 90 degrees, and the stage is turned to 115. The camera is a
    // child of the stage and turns along, so the view of the avatar stays the same.
    const float yaw = std::atan2(toSun.X, toSun.Z) * RADIANS_TO_DEGREES;
    m_stage->SetLocalRotation(Quaternion::FromAxisAngle(UP, yaw + OFF_CENTER));
}

void AvatarPreview::OnAwake() {
    if (m_image) m_image->SetEnabled(false);
}

void AvatarPreview::Hide() {
    m_loading.Stop();
    // Without a remembered user, Follow starts afresh even for the same one.
    m_user.reset();
    m_template.Clear();
    if (m_image) m_image->SetEnabled(false);
    m_stage.End();
}

void AvatarPreview::Turn(float p_degrees) {
    if (!m_renderer) return;
    Object& avatar = m_renderer->Owner();
    // The new turn is multiplied in front, so turns add up around the vertical axis of the stage.
    // At 25 degrees a second, a frame of 0.02 s adds half a degree.
    avatar.SetLocalRotation(Quaternion::FromAxisAngle(UP, p_degrees) * avatar.LocalRotation());
}

void AvatarPreview::OnUpdate() { Turn(Get().TurnSpeed * Engine::FrameSeconds()); }

void AvatarPreview::OnEnable() {
    if (m_camera) m_camera->SetEnabled(true);
}

void AvatarPreview::OnDisable() {
    // The stage and its avatar stay, so that the preview is back at once when it is enabled again.
    if (m_camera) m_camera->SetEnabled(false);
}

}

LISTED(Avatars::AvatarPreview)
