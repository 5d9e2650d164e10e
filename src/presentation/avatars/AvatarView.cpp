#include "presentation/avatars/AvatarView.h"

#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/views/Listed.h"
#include "core/views/ViewsManager.h"
#include "core/views/WorldTransformComputer.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "engine/RareUpdates.h"
#include "engine/render/MeshRenderers.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Avatars {

Avatar DefaultAvatar(Contexts& p_role) {
    const auto* config = p_role.config.TryUnique<AvatarConfigComponent>();
    return config ? ToAvatar(config->DefaultAvatar) : Avatar();
}

AvatarView* AvatarView::TryGetLocalAvatarView(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    const auto* view = player ? player->TryGet<Views::ViewPrefabInstance>() : nullptr;
    return view && view->Instance ? view->Instance->Find<AvatarView>() : nullptr;
}

void AvatarView::OnChanged(GameEntity&, const AvatarHolder&) {
    if (m_renderer) return Apply();
    m_template.Want(Get().AvatarRendererPrefab, [this](Assets::AssetLoad& p_template) {
        if (p_template.Prefab()) CreateAvatarObject(*p_template.Prefab());
    });
}

void AvatarView::OnPersonChanged() {
    if (m_renderer && IsFirstPerson() != Entity().Is<FirstPersonAvatar>()) Apply();
}

/// A player who watches a cinematic waits in the middle of its stage. Somebody who stands beside the local player at
/// the wardrobe would be half behind its panels.
bool AvatarView::IsInTheWay() const {
    constexpr float STAGE_RADIUS = 5;
    if (Entity().Has<Cinematics::CinematicRef>()) return true;
    const GameEntity* player = LocalPlayerOf(Role().game);
    return player && player != &Entity() && player->Is<Custo::InAvatarCustomization>() &&
           Distance(WorldTransformComputer::GetWorldPosition(player),
                    WorldTransformComputer::GetWorldPosition(&Entity())) < STAGE_RADIUS;
}

void AvatarView::OnUpdate() {
    if (!m_renderer) return;
    if (IsLinked() && IsInTheWay() != m_isOffStage)
        m_renderer->Owner().SetActive(std::exchange(m_isOffStage, !m_isOffStage));
    if (IsFirstPerson()) return FollowCamera();
    if (!IsLinked()) return;
    const float pause = m_nearEye.Update(Role(), Entity(), Owner().WorldPosition(), m_renderer->BodyInstance());
    // The local player may return to first person in any frame, and its avatar must follow the camera then.
    if (!Entity().Is<Players::LocalPlayer>()) Engine::PauseUpdates(pause);
}

void AvatarView::CreateAvatarObject(const Engine::Object& p_template) {
    Engine::Object& avatar = Role().State<Views::ViewsManager>().Instantiate(p_template, "Avatar (loading)");
    m_avatar = &avatar;
    m_mode = EMode::Loading;
    m_renderer = avatar.Find<AvatarRenderer>();
    m_avatarAnimator = avatar.Find<Animation::AvatarAnimator>();
    m_renderer->SetAvatarBase(DefaultAvatar(Role()));
    OnAnimatorSet.Invoke(Animator());
    // The local player sees itself only while it chooses clothes, and its arms shouldn't hide them.
    if (!Entity().Is<Players::LocalPlayer>()) m_avatarAnimator->SetStance(Entity().Get<Id>().Value);
    Apply();
}

void AvatarView::Apply() {
    const GameEntity& who = Entity();
    if (const auto* holder = who.TryGet<AvatarHolder>()) m_renderer->SetAvatar(holder->Avatar);
    SetMode(who.Is<FirstPersonAvatar>() ? EMode::FirstPerson : EMode::External);
    const bool isLocal = who.Is<Players::LocalPlayer>();
    if (!IsFirstPerson())
        return m_renderer->ShowFullAvatar(isLocal && who.Is<Custo::InAvatarCustomization>(), !isLocal);
    const auto* config = Role().config.TryUnique<AvatarConfigComponent>();
    if (config && config->FirstPersonBody)
        m_renderer->ShowBodyOnly(*config->FirstPersonBody.RuntimeKey());
    else
        m_renderer->Clear();
}

void AvatarView::SetMode(EMode p_mode) {
    const EMode before = std::exchange(m_mode, p_mode);
    if (before == p_mode) return;
    // The other body may need some frames to load. Hide the present one and its eyes, because the camera would be
    // inside them.
    if (const Engine::Object* body = m_renderer->BodyInstance())
        for (auto* part : body->FindAllBelow<Engine::SkinnedMeshRenderer>()) part->SetEnabled(false);
    Engine::Object& avatar = m_renderer->Owner();
    avatar.SetName(IsFirstPerson() ? "LocalPlayerAvatar" : "Avatar");
    m_avatarAnimator->DisableDynamicBones = IsFirstPerson();
    if (before == EMode::FirstPerson) avatar.SetParent(Owner().Parent());
    for (Views::AObjectView* view : avatar.FindAll<Views::AObjectView>()) {
        if (IsFirstPerson())
            view->Unlink();
        else if (view->CanShow(Entity()))
            view->Link(Role(), &Entity());
    }
    if (IsFirstPerson()) FollowCamera();
}

/// The camera may be created later than the avatar.
void AvatarView::FollowCamera() {
    const Engine::Camera* camera = Cameras::PlayerCamera::Instance.Get();
    Engine::Object& avatar = m_renderer->Owner();
    if (!camera || avatar.Parent() == &camera->Owner()) return;
    avatar.SetParent(&camera->Owner(), EParentingMode::Reset);
    avatar.SetLocalPosition(Get().FpsOffset);
}

}

LISTED(Avatars::AvatarView)
