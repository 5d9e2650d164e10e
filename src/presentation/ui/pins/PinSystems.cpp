// Decides where each pin is, whether it is visible, and how large it is. Later systems replace the results of earlier
// ones, so don't change their order.
#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/Arena.h"
#include "data/body/Cameras.h"
#include "data/body/Following.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/ui/Elements.h"
#include "data/ui/Hud.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "engine/physics/Collider.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/PinsOverlayUtil.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/pins/Pins.h"

namespace Drovix::Pins {

using Players::LocalPlayer;
using Times::Timer;
using Times::TimerFinished;
using Transforms::AngleToLocalPlayer;
using Transforms::DistanceToLocalPlayer;
using Transforms::WorldPosition;
using UI::Displayable;
using UI::IsDisplayed;
using UI::SetDisplayed;

// Takes pins through a chain of systems that share flags on the pin's entity. PinVisibilityUpdater
// sets PinVisible from angle and distance, the obstacle check may take it back, and
// PinDisplayableUpdater turns it into what is displayed; size and opacity follow. Pins with
// PinSticking go another way: out of view, they stay displayed until a Timer ends or something
// blocks them. Systems derived from AOverlaySystem rest while the UI has no PinsOverlay. Spawners
// get their pins at the end of the chain.
struct AOverlaySystem : DrovSystem {
    bool IsReady() { return UI().Is<PinsOverlay>(); }
};

// A Max of 40 with a Factor of 1.5 gives 60. The distance share and the visibility both use this,
// so a pin reaches its smallest size just where it disappears.
static float FarthestOf(const UIEntity& p_pin) {
    const auto* modifier = p_pin.TryGet<PinDistanceModifier>();
    return p_pin.Get<PinDistance>().Max * (modifier ? modifier->Factor : 1);
}

/// A size or an opacity: 0 stands for its minimum, and 1 for its maximum.
template <class T>
static T WithShare(const UIEntity& p_pin, float p_share) {
    // With a range from 0.5 to 1, a share of 0.5 gives 0.75. Min and Max are copied along because
    // the component is replaced as a whole.
    const T range = p_pin.Get<T>();
    return {range.Min, range.Max, Lerp(range.Min, range.Max, p_share)};
}

// TimerFinished must go with the timer. If it stayed, the next timer of this pin would count as
// finished at once.
static void StopTimer(UIEntity& p_pin) {
    p_pin.TryRemove<Timer>();
    p_pin.Set<TimerFinished>(false);
}

// Both must change together: a pin that kept PinStickingVisibility would get a new timer and not
// be hidden by PinStickingHider.
static void Dismiss(UIEntity& p_pin) {
    SetDisplayed(p_pin, false);
    p_pin.Set<PinStickingVisibility>(false);
}

struct PinsOverlaySpawner final : Drovix::UI::PlayerUISpawner<&UI::OverlayConfigComponent::Pins> {};

struct PinOverlayDisplayModifier : DrovSystem {
    void Initialize() { m_hiders = UI().GetGroup(AllOf<Displayable, UI::HidePinOverlay>()); }
    void Execute() {
        const auto* camera = Game().TryUnique<Cameras::CurrentCamera>();
        // Without a camera, the overlay stays as it was.
        if (!camera) return;
        bool shows = camera->Value == Cameras::ECameraType::Fps;
        // One displayed hider is enough to hide the overlay. One that exists but isn't displayed
        // doesn't count.
        for (const UIEntity& hider : m_hiders) shows = shows && !IsDisplayed(&hider);
        // While the screen is black, pins would hang in nothing.
        const UIEntity* screen = UI().UniqueEntity<UI::ScreenEffectOverlay>();
        shows = shows && !(screen && screen->Has<UI::ScreenFade>());
        PinsOverlayUtil::ReplacePinOverlayDisplayable(UI(), shows);
    }

private:
    GroupOf<In::UI> m_hiders;
};

// A pin gets its parent once, since it then leaves the group. The overlay is there whenever this
// runs, because IsReady has asked for it.
struct PinParentAdder : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin>().NoneOf<Parent>();
    void Update(UIEntity& p_pin) { p_pin.Add<Parent>({UI().UniqueEntity<PinsOverlay>()->Get<Id>().Value}); }
};

// In a crowded HQ, this finds the distance within which the 120 nearest players stand, and
// LabelView shows no new names of strangers beyond it. Elsewhere CrowdedNames is removed, and the
// usual range counts.
struct CrowdedNamesUpdater : AOverlaySystem {
    void Initialize() { m_players = Game().GetGroup(AllOf<Players::Player, Transforms::Position>()); }
    void Execute() {
        constexpr uint32_t PERIOD = 10;  // ticks
        if (TimeHelpers::RunTicks(Role()) % PERIOD != 0) return;
        constexpr size_t NAMES = 120;
        const GameEntity* viewer = LocalPlayerOf(Game());
        // The comparison with NAMES also guards the index below: m_distances[120] exists from 121
        // players on.
        if (!viewer || !viewer->Is<Episodes::InHQ>() || m_players.size() <= NAMES)
            return UI().TryDestroyUnique<CrowdedNames>();
        const Vector3 place = WorldTransformComputer::GetWorldPosition(viewer);
        m_distances.clear();
        for (const GameEntity& player : m_players)
            m_distances.push_back(Distance(place, WorldTransformComputer::GetWorldPosition(&player)));
        // Puts the 121st smallest distance at index 120 without sorting the rest. LabelView asks
        // for less than that, so 120 players remain if no two distances are equal.
        std::ranges::nth_element(m_distances, m_distances.begin() + NAMES);
        UI().ReplaceUnique<CrowdedNames>({m_distances[NAMES]});
    }

private:
    GroupOf<In::Game> m_players;
    std::vector<float> m_distances;  // keeps its memory
};

struct PinFollowGameEntityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinFollowGameEntity>();
    void Update(UIEntity& p_pin) {
        const auto [id, offset] = p_pin.Get<PinFollowGameEntity>();
        const GameEntity* followed = Game().Find<Indices::Id>(id);
        // If the followed entity is gone, the pin stays at its last place. Its end is up to
        // whoever created it.
        if (!followed || !followed->Has<Transforms::Position>()) return;
        const auto [position, rotation] = WorldTransformComputer::GetWorldTransform(followed);
        // The offset turns with the entity, so a pin in front of it stays in front.
        MovePin(p_pin, position + rotation * offset);
    }
};

struct PinNormalizedDistanceComputer : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinDistance, DistanceToLocalPlayer>();
    void Update(UIEntity& p_pin) {
        const auto [min, max, stored] = p_pin.Get<PinDistance>();
        const float distance = p_pin.Get<DistanceToLocalPlayer>().Distance, farthest = FarthestOf(p_pin);
        // From 10 to 50, a distance of 20 gives 0.25. The two comparisons come first, so nothing
        // is divided by 0 when farthest isn't beyond min.
        const float share = distance <= min ? 0 : distance >= farthest ? 1 : (distance - min) / (farthest - min);
        // Steps below 0.01 are dropped, so a small movement doesn't replace the component. The
        // stored share may lag by that much.
        if (std::abs(share - stored) >= 0.01f) p_pin.Replace<PinDistance>({min, max, share});
    }
};

struct PinVisibilityUpdater : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinDistance, DistanceToLocalPlayer, AngleToLocalPlayer, PinVisibleAngle>();
    void Update(UIEntity& p_pin) {
        const FloatRange band{p_pin.Get<PinDistance>().Min, FarthestOf(p_pin)};
        const float angle = std::abs(p_pin.Get<AngleToLocalPlayer>().Value);
        // The angle of the cone is its full width: with 60, a pin may be 30 to either side.
        const bool isInCone = angle <= p_pin.Get<PinVisibleAngle>().Angle / 2 || IsAtFeet(p_pin, angle);
        // A pin nearer than Min is invisible too, even one at the player's feet.
        p_pin.Set<PinVisible>(isInCone && band.IsInRange(p_pin.Get<DistanceToLocalPlayer>().Distance));
    }

private:
    /// Somebody who stands on a fallen friend or on loot looks far above it, and must be able to use it all the same.
    static bool IsAtFeet(const UIEntity& p_pin, float p_angle) {
        constexpr float NEAR = 1.3f, STRAIGHT_DOWN = 85;
        // PinInteractable is still the result of the last run here, because PinInteractableUpdater
        // comes later.
        return p_pin.Is<PinInteractable>() && p_angle <= STRAIGHT_DOWN &&
               p_pin.Get<DistanceToLocalPlayer>().Distance < NEAR;
    }
};

// Casts a ray from the camera to a pin that is in the cone, and takes PinVisible back if something
// hides it. PinBlocked keeps the result of the last look, both for the next look and for the
// sticking systems.
struct PinObstacleVisibilityChecker : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinObstacleCheck, WorldPosition, PinVisible>();

    void Initialize() {
        m_buildings = Game().GetGroup(AllOf<Transforms::Position>().AnyOf<Arena::Turret, Arena::Core>());
    }
    // The own body must be known, because isInTheWay excludes it by its address. Otherwise the
    // player's own body could hide pins.
    bool IsReady() {
        return AOverlaySystem::IsReady() && Config().HasUnique<Physics::LayersConfigComponent>() &&
               Cameras::PlayerCamera::Instance && OwnBody();
    }
    void Update(UIEntity& p_pin) {
        // PinVisibilityUpdater has already written PinVisible anew, so the former result is read
        // from Displayable, which changes later in the chain.
        const bool wasVisible = IsDisplayed(&p_pin);
        if (!IsItsTurn(p_pin)) {
            // Without a look, the pin keeps its former state. One that has just come into the cone
            // therefore stays hidden until its turn.
            p_pin.Set<PinVisible>(wasVisible);
            return;
        }
        const Vector3 eyes = Cameras::PlayerCamera::Instance->Owner().WorldPosition();
        const Vector3 way = p_pin.Get<WorldPosition>().Value - eyes;
        const auto& layers = Config().Unique<Physics::LayersConfigComponent>();
        // The attack layers are added near a building only, since people and minions would be hit
        // there too.
        const LayerMask solid{layers.ObstacleLayers.Value | (IsBuildingNear(eyes, way) ? layers.AttackMask.Value : 0)};
        const auto isInTheWay = [&](const Engine::Hit& p_hit) {
            const Engine::Object& object = p_hit.Collider->Owner();
            // On an obstacle layer, everything but the own body hides the pin. Hits on the attack
            // layers go on to the test for buildings.
            if (layers.ObstacleLayers.Contains(object.Layer())) return &object != OwnBody();
            // Nobody sees through a turret or a core, but it doesn't hide its own sign.
            const auto* thing = Views::EntityBehind<GameEntity>(object);
            return thing && Arena::IsBuilding(*thing) &&
                   thing->Get<Id>().Value != p_pin.GetOrDefault<UI::GameEntityRef>().EntityId;
        };
        // Mostly, the first thing on the way is enough. Only when it hides nothing, such as the player's own body, this
        // looks at all of them, which takes longer.
        Engine::PhysicsWorld& world = DrovPhysics(Role());
        const auto first = world.Raycast(eyes, way, way.Length(), {solid});
        const bool isBlocked =
            first &&
            (isInTheWay(*first) || std::ranges::any_of(world.RaycastAll(eyes, way, way.Length(), {solid}), isInTheWay));
        // The name of somebody who walks behind posts and trees would blink, so it changes only when two looks agree.
        const bool stays = wasVisible && IsSteady(p_pin) && IsInCrowd(p_pin);
        // PinBlocked still holds the last look here. When a visible name is first found blocked,
        // the two differ and it stays. If the next look finds it blocked too, they agree and it
        // goes. Pins without a label follow a single look.
        const bool isSure = !p_pin.Has<PinLabel>() || (isBlocked == p_pin.Is<PinBlocked>() && !stays);
        const bool isVisible = isSure ? !isBlocked : wasVisible;
        if (isVisible != wasVisible) KeepSteady(p_pin);
        p_pin.Set<PinVisible>(isVisible);
        // Written after isSure has read the old value. Earlier, both looks would agree at once.
        p_pin.Set<PinBlocked>(isBlocked);
    }

private:
    /// Most rays pass far from all turrets and cores. Then they needn't look at the people and minions in between.
    bool IsBuildingNear(Vector3 p_eyes, Vector3 p_way) const {
        constexpr float NEAR = 3;
        // Heights are left out, so a tall building counts as near even when the ray passes far
        // above its foot.
        const Vector3 way = VectorExtension::SetY(p_way, 0);
        for (const GameEntity& building : m_buildings) {
            const Vector3 place = VectorExtension::SetY(building.Get<Transforms::Position>().Value - p_eyes, 0);
            // The nearest point of the way, as a share of its length. For a way of 20 and a
            // building 10 ahead and 2 aside, the share is 0.5 and the gap is 2, which is near. The
            // 0.01 prevents a division by 0 when the way is vertical.
            const float share = Clamp(Dot(place, way) / std::max(way.SqrLength(), 0.01f), 0, 1);
            if ((place - way * share).SqrLength() < NEAR * NEAR) return true;
        }
        return false;
    }
    bool IsInCrowd(const UIEntity& p_pin) const {
        const GameEntity* player = LocalPlayerOf(Game());
        return p_pin.Has<PinLabel>() && player && player->Is<Episodes::InHQ>();
    }
    /// Rays are slow, so a pin looks for obstacles only now and then, and stays as it is until then.
    bool IsItsTurn(const UIEntity& p_pin) const {
        // The id shifts the turn, so pins don't cast their rays in the same tick: with a period of
        // 6, id 4 has its turn at tick 8 and id 5 at tick 7. Sticking pins look at every tick,
        // because an obstacle must end them at once.
        const uint32_t period = !p_pin.Has<PinLabel>() ? 3 : IsInCrowd(p_pin) ? 16 : 6;
        const uint32_t tick = TimeHelpers::RunTicks(Role());
        return p_pin.Has<PinSticking>() || (tick + p_pin.Get<Id>().Value) % period == 0;
    }
    const Engine::Object* OwnBody() const {
        const GameEntity* player = LocalPlayerOf(Game());
        return player ? player->GetOrDefault<Views::ViewPrefabInstance>().Instance.Get() : nullptr;
    }

    GroupOf<In::Game> m_buildings;
};

// A pin that has lost its obstacle check gets no more looks, so an old PinBlocked would stay and
// keep it from sticking.
struct PinBlockedUpdater : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinBlocked>().NoneOf<PinObstacleCheck>();
    void Update(UIEntity& p_pin) { p_pin.Set<PinBlocked>(false); }
};

// Without PinInteractDistance there is no limit. PinInteractionBlocked wins over any distance.
struct PinInteractableUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<DistanceToLocalPlayer>().AnyOf<PinTap, PinHold>();
    void Update(UIEntity& p_pin) {
        const auto* reach = p_pin.TryGet<PinInteractDistance>();
        p_pin.Set<PinInteractable>(!p_pin.Is<PinInteractionBlocked>() &&
                                   (!reach || p_pin.Get<DistanceToLocalPlayer>().Distance <= reach->Max));
    }
};

struct PinDisplayableUpdater : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin>().NoneOf<PinSticking>();
    // Sticking pins are left out, because they may be displayed without PinVisible. The systems
    // below decide about them.
    void Update(UIEntity& p_pin) {
        if (!p_pin.Has<Displayable>()) p_pin.Add<Displayable>({false});
        SetDisplayed(p_pin, p_pin.Is<PinVisible>());
    }
};

// Added makes this run as a pin enters the group, that is, when it goes out of view. At every run,
// it would bring back a pin that has just been dismissed.
struct PinStickingVisibilityEnabler : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking>().NoneOf<PinVisible, PinBlocked>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(UIEntity& p_pin) { p_pin.Set<PinStickingVisibility>(true); }
};

struct PinStickingVisibilityTimerFinished : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking, Timer, TimerFinished>().NoneOf<PinVisible>();
    void Update(UIEntity& p_pin) {
        StopTimer(p_pin);
        Dismiss(p_pin);
    }
};

// Back in view, the pin is displayed as usual and no longer needs to stick.
struct PinStickingVisibilityDisabler : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking, PinVisible>();
    void Update(UIEntity& p_pin) {
        SetDisplayed(p_pin, true);
        p_pin.Set<PinStickingVisibility>(false);
    }
};

// The time starts when the pin goes out of view. A pin with a Timer is left out, so the time
// doesn't start again at every run.
struct PinStickingTimerAdder : DrovSystem {
    static constexpr auto Whom =
        AllOf<Pin, PinSticking, PinStickingVisibility>().NoneOf<PinVisible, Timer, PinBlocked>();
    void Update(UIEntity& p_pin) { p_pin.Add<Timer>({TimeHelpers::Now(Role()), p_pin.Get<PinSticking>().Duration}); }
};

// Whoever sees the pin again ends the countdown, so the next time out of view gets the full
// Duration.
struct PinStickingTimerRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking, Timer>().AnyOf<PinVisible, PinBlocked>();
    void Update(UIEntity& p_pin) { StopTimer(p_pin); }
};

struct BlockedStickingPinHider : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking, PinBlocked>();
    void Update(UIEntity& p_pin) { Dismiss(p_pin); }
};

// When PinSticking is taken away midway, its flag and timer would otherwise remain. From the next
// run on, PinDisplayableUpdater decides.
struct PinStickingRemovedUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinStickingVisibility>().NoneOf<PinSticking>();
    void Update(UIEntity& p_pin) {
        p_pin.Set<PinStickingVisibility>(false);
        StopTimer(p_pin);
    }
};

struct PinStickingHider : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinSticking>().NoneOf<PinVisible, PinStickingVisibility>();
    void Update(UIEntity& p_pin) { SetDisplayed(p_pin, false); }
};

// Comes after the systems that display pins, so that PinHide wins. PinVisible is cleared too, and
// PinSizeComputer then skips the pin.
struct PinHider : DrovSystem {
    static constexpr auto Whom = AllOf<Pin, PinHide>();
    void Update(UIEntity& p_pin) {
        p_pin.Set<PinVisible>(false);
        Dismiss(p_pin);
    }
};

struct PinSizeComputer : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinDistance, PinSize, PinVisible>();
    void Update(UIEntity& p_pin) {
        // Normalized grows with the distance and the size shrinks: 0.25 gives a share of 0.75.
        p_pin.ReplaceIfDifferent(WithShare<PinSize>(p_pin, 1 - p_pin.Get<PinDistance>().Normalized));
    }
};

struct PinOpacityComputer : AOverlaySystem {
    static constexpr auto Whom = AllOf<Displayable, PinVisibleAngle, PinOpacity, AngleToLocalPlayer>();
    void Update(UIEntity& p_pin) {
        const float half = p_pin.Get<PinVisibleAngle>().Angle / 2;
        // The test of half prevents a division by 0 for a cone without width.
        if (IsDisplayed(&p_pin) && half > 0)
            p_pin.Replace(WithShare<PinOpacity>(p_pin, 1 - p_pin.Get<AngleToLocalPlayer>().Value / half));
    }
};

struct PinStickingSizeComputer : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinDistance, PinSize, PinSticking, PinStickingVisibility>();
    void Update(UIEntity& p_pin) { p_pin.ReplaceIfDifferent(WithShare<PinSize>(p_pin, 1)); }
};

// Must run after PinOpacityComputer, which handles displayed sticking pins too. Out of the cone,
// such as at 40 with a half of 30, its share would be below 0. This sets the maximum instead.
struct PinStickingOpacityComputer : AOverlaySystem {
    static constexpr auto Whom = AllOf<Pin, PinDistance, PinOpacity, PinSticking, PinStickingVisibility, Displayable>();
    void Update(UIEntity& p_pin) {
        if (IsDisplayed(&p_pin)) p_pin.Replace(WithShare<PinOpacity>(p_pin, 1));
    }
};

struct PinSpawnerActivator : DrovSystem {
    static constexpr auto Whom = AllOf<PinSpawner, Transforms::Position>();
    void Update(GameEntity& p_spawner) {
        const uint32_t id = p_spawner.Get<Id>().Value;
        // One pin for each spawner: PinSpawned, added below, is what this search finds at the next
        // run.
        if (UI().Find<Indices::PinSpawned>(id)) return;
        UIEntity& pin = AddEntityTemplateInstance(UI().CreateEntity(), p_spawner.Get<PinSpawner>().PinTemplate);
        // The place is copied once. This system doesn't move the pin when the spawner moves.
        pin.Add<WorldPosition>({p_spawner.Get<Transforms::Position>().Value});
        pin.Add<PinSpawned>({id});
    }
};

// The pin goes when its spawner no longer exists as an entity. Losing the PinSpawner component
// alone doesn't end it.
struct PinSpawnedDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<PinSpawned>();
    void Update(UIEntity& p_pin) {
        if (!Game().Find<Indices::Id>(p_pin.Get<PinSpawned>().SpawningEntityID)) p_pin.Set<Destroyed>(true);
    }
};

}

// The order carries the flags from one system to the next. If PinDisplayableUpdater came before
// the obstacle check, for example, blocked pins would be displayed, and the check would read that
// as their former state.
SCHEDULED(Pins::PinsOverlaySpawner)
SCHEDULED(Pins::PinOverlayDisplayModifier)
SCHEDULED(Pins::PinParentAdder)
SCHEDULED(Pins::CrowdedNamesUpdater)
SCHEDULED(Pins::PinFollowGameEntityUpdater)
SCHEDULED(Pins::PinNormalizedDistanceComputer)
SCHEDULED(Pins::PinVisibilityUpdater)
SCHEDULED(Pins::PinObstacleVisibilityChecker)
SCHEDULED(Pins::PinBlockedUpdater)
SCHEDULED(Pins::PinInteractableUpdater)
SCHEDULED(Pins::PinDisplayableUpdater)
SCHEDULED(Pins::PinStickingVisibilityEnabler)
SCHEDULED(Pins::PinStickingVisibilityTimerFinished)
SCHEDULED(Pins::PinStickingVisibilityDisabler)
SCHEDULED(Pins::PinStickingTimerAdder)
SCHEDULED(Pins::PinStickingTimerRemover)
SCHEDULED(Pins::BlockedStickingPinHider)
SCHEDULED(Pins::PinStickingRemovedUpdater)
SCHEDULED(Pins::PinStickingHider)
SCHEDULED(Pins::PinHider)
SCHEDULED(Pins::PinSizeComputer)
SCHEDULED(Pins::PinOpacityComputer)
SCHEDULED(Pins::PinStickingSizeComputer)
SCHEDULED(Pins::PinStickingOpacityComputer)
SCHEDULED(Pins::PinSpawnerActivator)
SCHEDULED(Pins::PinSpawnedDestroyer)
