// Shows the name over another player's head. It is a pin that this view creates, updates and destroys.
#include "core/components/Components.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/realm/PointOfInterest.h"
#include "data/ui/Elements.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "engine/RareUpdates.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

using PointOfInterest::PoIRobot;

// Keeps a pin over an entity's head while the local player is near enough, and fills it with name,
// level and colours. OnUpdate drives everything: it drops the pin, or creates it, moves it and
// then, at intervals, compares its components with the entity. Share tells friends from others by
// an id that both have and that isn't 0, so two entities without a team aren't teammates. In a
// crowd the range shrinks to CrowdedNames, which CrowdedNamesUpdater in PinSystems.cpp writes.
template <class T>
static bool Share(const GameEntity& p_one, const GameEntity& p_other, uint32_t T::*p_id) {
    return p_one.Has<T>() && p_other.Has<T>() && p_one.Get<T>().*p_id != 0 &&
           p_one.Get<T>().*p_id == p_other.Get<T>().*p_id;
}

struct NameLabelSettings {
    AssetReference PinTemplate;
    float Height = 2;  ///< above the entity
    /// From further away, the pin would show nothing, so there is none: each costs as much as a figure.
    float Range = 70, RangeInHQ = 45;
    bool HideWhenKO = false;
    LocalizedString AwayTerm;  ///< the name of a player who has left the game
};
FIELDS(NameLabelSettings, PinTemplate, Height, Range, RangeInHQ, HideWhenKO, AwayTerm)

class LabelView final : public GameView<NameLabelSettings> {
    void OnUpdate() override {
        const GameEntity* viewer = IsLinked() ? LocalPlayerOf(Role().game) : nullptr;
        // The viewer gets no pin over the own head. Destroy does nothing to a pin that isn't
        // there, so these cases needn't ask first.
        if (!viewer || viewer == &Entity() || (Get().HideWhenKO && IsDown()) || Recording::AreLabelsHidden())
            return m_pin.Destroy();
        const Vector3 place = WorldTransformComputer::GetWorldPosition(&Entity());
        if (!IsInRange(*viewer, place)) {
            constexpr float SECONDS_TO_NEXT_LOOK = 0.2f;
            Engine::PauseUpdates(SECONDS_TO_NEXT_LOOK);
            return m_pin.Destroy();
        }
        if (!m_pin.Get()) CreatePin();
        // The pause doesn't leave the method: the move and the texts below still happen in this
        // update.
        if (!IsDisplayed(m_pin.Get())) Engine::PauseUpdates(Engine::UnseenSeconds(place));
        Pins::MovePin(Pin(), place + UP * Get().Height);
        // Names, levels and teams change rarely, and a crowd has hundreds of pins.
        constexpr double SECONDS_TO_NEXT_TEXT = 0.1;
        if (Engine::GameTime() < m_nextText) return;
        m_nextText = Engine::GameTime() + SECONDS_TO_NEXT_TEXT;
        // A robot's name is written once, in CreatePin. UserName is made for players and would
        // replace it.
        if (!Entity().Has<PoIRobot>()) Pin().ReplaceIfDifferent<Pins::PinText>({UserName()});
        Pin().ReplaceIfDifferent<Pins::PinLevel>({Level()});
        if (Role().config.HasUnique<Factions::FactionsConfigComponent>()) ColorFor(*viewer);
    }

    bool IsInRange(const GameEntity& p_viewer, Vector3 p_place) const {
        // Somebody who walks along the limit would get a new pin again and again.
        const bool hasPin = m_pin.Get();
        if (hasPin && Pins::IsSteady(*m_pin.Get())) return true;  // it has only just come into sight
        float range = p_viewer.Is<Episodes::InHQ>() ? Get().RangeInHQ : Get().Range;
        // With a Range of 70, a pin appears below 70 and stays until 75.
        if (hasPin) range += 5;
        const auto* crowded = Role().uI.TryUnique<Pins::CrowdedNames>();
        // Teammates keep the full range. For others the smaller limit counts: with a crowd limit
        // of 20, a pin appears below 20 and stays until 24.
        if (crowded && !Share(Entity(), p_viewer, &Teams::TeamRef::TeamId))
            range = std::min(range, crowded->Range * (hasPin ? 1.2f : 1));
        return Distance(WorldTransformComputer::GetWorldPosition(&p_viewer), p_place) < range;
    }

    UIEntity& Pin() const { return *m_pin.Get(); }
    void CreatePin() {
        // A new pin has no level or colours yet. The 0 lets OnUpdate fill it at once instead of
        // after the rest of the interval.
        m_nextText = 0;
        // The id leads from the pin back to this entity. The obstacle check needs it, so that a
        // turret or a core doesn't hide its own sign.
        m_pin.Create(Role().uI, Get().PinTemplate).Add<GameEntityRef>({Entity().Get<Id>().Value});
        if (const auto* robot = Entity().TryGet<PoIRobot>())
            Pin().Add<Pins::PinText>({Localization::LocalizedTextProvider::WithTerm(robot->RobotName).GetText()});
    }

    // An entity that lacks Alive counts as down too, not just one that is KnockedOut.
    bool IsDown() const {
        return Entity().Has<Combat::Damages::KnockedOut>() || !Entity().Is<Combat::Damages::Alive>();
    }

    // Without a PlayerName the text is empty, even for a player who has left, and PinTextUserView
    // then hides the label.
    std::string UserName() const {
        const auto* name = Entity().TryGet<Players::PlayerName>();
        if (!name || !Entity().Has<Players::PlayerDisconnected>()) return name ? name->Value.value_or("") : "";
        return Localization::LocalizedTextProvider::WithTerm(Get().AwayTerm)
            .WithLocalVariable("PLAYER_NAME", name->Value.value_or(""))
            .GetText();
    }

    // 0 stands for no level, and PinLevelView hides its part below 1. Players get a number in
    // exploration only, robots everywhere.
    int32_t Level() const {
        if (const auto* robot = Entity().TryGet<PoIRobot>()) return robot->RobotLevel;
        return Entity().Is<Episodes::InExploration>() ? Entity().GetOrDefault<Leveling::PlayerExperience>().Level : 0;
    }

    void ColorFor(const GameEntity& p_viewer) {
        const auto& colors = Role().config.Unique<Factions::FactionsConfigComponent>();
        const GameEntity& who = Entity();
        // p_isEnemy is true in the last case below only. PinLabelView chooses the shapes by it.
        const auto paint = [&](Color p_color, const ColorPalette& p_gradient, bool p_isEnemy = false) {
            if (!Pin().Has<Pins::PinLabel>() || Pin().Get<Pins::PinLabel>().Color != p_color)
                Pin().Replace<Pins::PinLabel>({p_color, p_gradient, who.Has<Arena::Minion>(), p_isEnemy});
        };
        // The order decides. Whatever isn't a player, minion, turret or core is neutral, even with
        // a team. A teammate gets the team's colour although the faction may be shared too. The
        // rest are enemies, also when an id is missing or 0.
        if (!who.Has<Players::Player>() && !who.Has<Arena::Minion>() && !who.Has<Arena::Turret>() &&
            !who.Has<Arena::Core>())
            paint(colors.NeutralColor, colors.NeutralGradient);
        else if (Share(who, p_viewer, &Teams::TeamRef::TeamId))
            paint(colors.SameTeamColor, colors.SameTeamGradient);
        else if (Share(who, p_viewer, &Factions::FactionRef::FactionId))
            paint(colors.AlliesColor, colors.AlliesGradient);
        else
            paint(colors.EnemiesColor, colors.EnemiesGradient, true);
    }

    Pins::OwnPin m_pin{*this};
    double m_nextText = 0;  // when the pin is next compared with the entity
};

}

LISTED(UI::LabelView)
