#include "presentation/rendering/NearEye.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "data/body/Players.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "engine/Loop.h"
#include "engine/render/MeshRenderers.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Rendering {

static float DistanceFromEye(Vector3 p_feet) {
    constexpr float HIGHEST = 3;
    const Engine::Camera* camera = Cameras::RenderCamera::Instance.Get();
    if (!camera) return INFINITY;
    const Vector3 away = p_feet - camera->Owner().WorldPosition();
    return std::abs(away.Y) > HIGHEST ? INFINITY : Vector2{away.X, away.Z}.Length();
}

/// Figures fade only in a match, because friends in the village want to see each other.
static bool MayFade(Contexts& p_client, const GameEntity& p_who) {
    using Combat::Damages::KnockedOut;
    const GameEntity* player = LocalPlayerOf(p_client.game);
    if (!player || player == &p_who || !player->Is<Episodes::InExploration>() || p_who.Has<KnockedOut>()) return false;
    const bool isAlly = Combat::CombatUtility::AreOfOneFaction(*player, p_who);
    // A player who has fallen can't fight anybody, but must see a friend who comes to help.
    if (player->Has<KnockedOut>()) return !isAlly || !p_who.Is<Players::Player>();
    return isAlly && !p_client.uI.Is<Holdables::UI::PolaroidMenu>();
}

float NearEyeFade::Update(Contexts& p_client, const GameEntity& p_who, Vector3 p_feet, const Engine::Object* p_figure) {
    constexpr float SECONDS = 0.2f, FASTEST = 20, LONGEST_PAUSE = 0.1f;
    const float farther = Reach + 0.3f;  // somebody who keeps pace with the player must not blink
    const float distance = DistanceFromEye(p_feet);
    if (distance >= farther && m_shownShare == 1) return std::min((distance - farther) / FASTEST, LONGEST_PAUSE);
    m_isGone = distance < (m_isGone ? farther : Reach) && MayFade(p_client, p_who);
    const float step = Engine::FrameSeconds() / SECONDS;
    const float former = std::exchange(m_shownShare, std::clamp(m_shownShare + (m_isGone ? -step : step), 0.f, 1.f));
    // A figure that fades or is gone may get new meshes in any frame. Its inactive meshes may be seen again later.
    if (p_figure && (former != 1 || m_shownShare != 1))
        for (auto* part : p_figure->FindAllBelow<Engine::AMeshRenderer>(Engine::ESearch::All))
            part->SetShownShare(m_shownShare);
    return 0;
}

}
