// Marks the landmarks that the local player knows, that are near or in front of it, and the one at which it aims. Near
// ones have a pin.
#include "core/systems/Scheduled.h"
#include "data/world/Teams.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/realm/WorldPointUtil.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/pins/OwnPin.h"

namespace Drovix::Tracking {

using namespace CombatViews;
using Teams::TeamRef;
using WorldTransformComputer::GetWorldPosition;

/// The angle in degrees between the player's direction and the landmark; 0 when the player stands on it.
static float AngleTo(const GameEntity& p_point, const GameEntity& p_player) {
    const Vector3 way = GetWorldPosition(&p_point) - GetWorldPosition(&p_player);
    // So short a vector has no usable direction, and normalizing it would divide by almost
    // nothing. With 0 the landmark counts as straight ahead.
    if (way.Length() <= 1e-5f) return 0;
    const Vector3 forward = WorldTransformComputer::GetWorldRotation(&p_player) * FORWARD;
    // Rounding can lift the product of two unit vectors slightly above 1, for which acos gives no
    // number. A landmark exactly to the side has the product 0 and so 90 degrees.
    return std::acos(Clamp(Dot(forward, way.Normalized()), -1, 1)) * RADIANS_TO_DEGREES;
}

// The taggers build on each other: the range decides which landmarks get an angle, and the angle
// decides which one is aimed at. Viewer and Settings may be used only after IsReady has returned
// true, since they take the player and the config for granted.
struct ALandmarkTagger : DrovSystem {
    bool IsReady() { return Game().Is<LocalPlayer>() && Config().HasUnique<TrackingConfigComponent>(); }

protected:
    const GameEntity& Viewer() const { return *LocalPlayerOf(Game()); }
    const TrackingConfigComponent& Settings() const { return Config().Unique<TrackingConfigComponent>(); }
};

struct IdentifiedByLocalTeamUpdater : ALandmarkTagger {
    static constexpr auto Whom = AllOf<IdentificationPoint>();

    void Update(GameEntity& p_point) {
        // The index is asked for the pair of landmark and team, so what another team has
        // identified doesn't count. While the player has no team, the mark stays as it was.
        if (const auto* team = Viewer().TryGet<TeamRef>())
            p_point.Set<IdentifiedByLocalTeam>(
                Game().Find<Indices::WorldPointIdentified>({p_point.Get<Id>().Value, team->TeamId}));
    }
};

struct InLocalRangeUpdater : ALandmarkTagger {
    static constexpr auto Whom = AllOf<WorldPoint>();

    void UpdateAll(GameEntities p_points) {
        // Read once for the whole pass, as it is the same for all landmarks.
        const Vector3 viewer = GetWorldPosition(&Viewer());
        for (GameEntity* point : p_points) {
            // Players are landmarks too, but without a range, and there may be hundreds of them.
            const float range = point->Get<WorldPoint>().PinVisibilityDistances.Max;
            // The test of the range comes first, so no position is computed for landmarks without
            // one. The limit itself is outside: with a Max of 50, a distance of 49.9 is in range
            // and 50 is not.
            point->Set<InLocalRange>(range > 0 && Distance(GetWorldPosition(point), viewer) < range);
            // The tagger for the angle only visits landmarks in range. One that has left would
            // keep its last angle if it weren't removed here.
            if (!point->Is<InLocalRange>()) point->TryRemove<InFront>();
        }
    }
};

struct WorldPointInFrontTagger : ALandmarkTagger {
    static constexpr auto Whom = AllOf<WorldPoint, InLocalRange>();

    void Update(GameEntity& p_point) {
        const float angle = AngleTo(p_point, Viewer());
        const auto* known = p_point.TryGet<InFront>();
        // DetectionAngle is the width of the whole cone. With 60, a landmark at 30 degrees to
        // either side is still in front and one at 31 is not.
        if (angle > Settings().DetectionAngle / 2)
            p_point.TryRemove<InFront>();
        else if (!known || std::abs(known->Angle - angle) >= 0.001f)
            p_point.Replace<InFront>({angle});
    }
};

/// It has no `Whom`, because it must also run when there is no landmark in front.
struct WorldPointAimedAtTagger : ALandmarkTagger {
    void Initialize() {
        // Hidden landmarks are left out here, so they can't be aimed at, though they may still
        // have an angle.
        m_inFront = Game().GetGroup(AllOf<WorldPoint, InLocalRange, InFront>().NoneOf<HideWorldPoint>());
    }

    void Execute() {
        if (!IsReady()) return;
        GameEntity *previous = Game().UniqueEntity<AimedAt>(), *chosen = nullptr;
        // Finds the smallest angle within AimAngle, which, unlike DetectionAngle, is the limit to
        // each side. With a limit of 5 and landmarks at 2, 4 and 7 degrees, the one at 2 is
        // chosen. On a tie the first one found stays.
        for (GameEntity& point : m_inFront)
            if (const float angle = point.Get<InFront>().Angle;
                angle <= Settings().AimAngle && (!chosen || angle < chosen->Get<InFront>().Angle))
                chosen = &point;
        if (chosen == previous) return;
        // The old mark goes before the new one is set, because AimedAt is looked up as unique and
        // two entities must not have it at once.
        if (previous) previous->Set<AimedAt>(false);
        if (chosen) chosen->Set<AimedAt>(true);
    }

private:
    GroupOf<In::Game> m_inFront;
};

class WorldPointView final : public GameView<Pins::PinOwnerSettings> {
    void OnUpdate() override {
        using namespace Pins;
        // Checked every frame, so the pin goes as soon as one condition fails and is made anew
        // when all hold again. The player needs a team here, but the landmark needn't be
        // identified.
        if (!Player() || !Player()->Has<TeamRef>() || !Entity().Has<WorldPoint>() || Entity().Is<HideWorldPoint>() ||
            !Entity().Is<InLocalRange>())
            return m_pin.Destroy();
        if (!m_pin.Get()) Drovix::UI::ShowEntity(m_pin.Follow(Role().uI, Get().PinTemplate, Entity(), UP), Entity());

        const FloatRange range = Entity().Get<WorldPoint>().PinVisibilityDistances;
        UIEntity& pin = *m_pin.Get();
        // This runs every frame, so the component is only replaced when the range differs; the
        // calls below do the same for the look.
        if (const auto* known = pin.TryGet<PinDistance>(); !known || FloatRange{known->Min, known->Max} != range)
            pin.Replace<PinDistance>({range.Min, range.Max});
        const auto look = WorldPointUtil::TryGetVisuals(Role(), Entity());
        // Without visuals the pin stays and keeps the look that it had.
        if (!look) return;
        pin.ReplaceIfDifferent<PinIcon>({look->Icon});
        pin.ReplaceIfDifferent<PinBackground>({look->Background});
        pin.ReplaceIfDifferent<PinColor>({look->Color});
        pin.ReplaceIfDifferent<PinBackgroundColor>({look->BackgroundColor});
    }

    Pins::OwnPin m_pin{*this};
};

}

SCHEDULED(Tracking::IdentifiedByLocalTeamUpdater)
SCHEDULED(Tracking::InLocalRangeUpdater)
SCHEDULED(Tracking::WorldPointInFrontTagger)
SCHEDULED(Tracking::WorldPointAimedAtTagger)
LISTED(Tracking::WorldPointView)
