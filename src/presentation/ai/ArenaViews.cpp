// Shows the side of minions and buildings, the range of turrets, and buildings that are attacked.
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "engine/render/MeshRenderers.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/rendering/NearEye.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Arena {

using Combat::Damages::KnockedOut;
using Factions::FactionRef;

/// None while the entity or the local player has no faction.
static std::optional<bool> IsAlly(GameContext& p_game, const GameEntity& p_entity) {
    const GameEntity* player = LocalPlayerOf(p_game);
    if (!player || !player->Has<FactionRef>() || !p_entity.Has<FactionRef>()) return std::nullopt;
    return Combat::CombatUtility::AreOfOneFaction(*player, p_entity);
}

struct BuildingInDangerSettings {
    std::string Image = "Danger";  ///< the child that is the marker, if there is one
    bool Tells = true;             ///< also sends notices; false on a pin, which appears again and again
};
FIELDS(BuildingInDangerSettings, Image, Tells)

class BuildingInDangerView final : public GameView<BuildingInDangerSettings, BuildingInDanger, KnockedOut> {
    void OnChanged(GameEntity& p_building, const BuildingInDanger&) override {
        Show(IsAlly(Role().game, p_building).value_or(false));
    }
    void OnRemoved(GameEntity&, Removed<BuildingInDanger>) override { Show(false); }

    /// The fall of an enemy turret is told too, so that players know how near the end of the match is.
    void OnChanged(GameEntity& p_building, const KnockedOut&) override {
        const bool isEnemyTurret = p_building.Has<Turret>() && IsAlly(Role().game, p_building) == false;
        if (m_isShown || isEnemyTurret) Notify(&ArenaConfigComponent::TurretDestroyedNotification);
    }
    void OnRemoved(GameEntity&, Removed<KnockedOut>) override {}

    void Show(bool p_isInDanger) {
        if (m_image) m_image->SetActive(p_isInDanger);
        const bool isNews = !std::exchange(m_isShown, p_isInDanger);
        // The base may be attacked without a pause until it falls. Players far away would have forgotten the first
        // notice.
        constexpr auto REMINDER = Times::Duration::FromSeconds(20);
        const bool isForgotten = Entity().Is<Core>() && Now() >= m_toldAt + REMINDER.Ticks;
        if (!p_isInDanger || !(isNews || isForgotten)) return;
        m_toldAt = Now();
        Notify(&ArenaConfigComponent::BuildingInDangerNotification);
    }

    void Notify(LocalizedString ArenaConfigComponent::*p_text) {
        if (!Get().Tells || !IsFighting()) return;
        constexpr const char* TURRETS[] = {"Top turret", "Mid turret", "Bot turret"};
        const auto* turret = Entity().TryGet<Turret>();
        const char* name = !turret                                  ? "Your base"
                           : turret->LaneIndex < std::size(TURRETS) ? TURRETS[turret->LaneIndex]
                                                                    : "";
        // Both sides have a turret with that name. As in the notices about knock-outs, the colour says whose it is.
        const auto& colors = Role().config.Unique<Factions::FactionsConfigComponent>();
        const bool isAlly = IsAlly(Role().game, Entity()).value_or(false);
        const std::string colored = NotificationsUtil::ColoredName(Localization::TermTable::Translate({name}),
                                                                   isAlly ? colors.AlliesColor : colors.EnemiesColor);
        NotificationsUtil::CreateNotification(
            Role().uI,
            Localization::LocalizedTextProvider::WithTerm(Role().config.Unique<ArenaConfigComponent>().*p_text)
                .WithLocalVariable("BUILDING_NAME", NotificationsUtil::ToMarkup(colored))
                .GetText());
    }

    /// Minions fight on after the end of the match. This is no news for players who are on their way to the village.
    bool IsFighting() const {
        const GameEntity* player = LocalPlayerOf(Role().game);
        return player && !player->Is<Episodes::InHQ>() && !EpisodeUtil::IsMatchOver(*player);
    }

    OptionalPart<Engine::Object> m_image{*this, &Settings::Image};
    bool m_isShown = false;
    uint32_t m_toldAt = 0;
};

struct ArenaBuildingSettings {
    PartName DangerZone = "DangerZone";
    float RangeMultiplier = 0.7f;
};
FIELDS(ArenaBuildingSettings, DangerZone, RangeMultiplier)

/// Shows the range of a building's weapon. The view looks for the weapon in each frame, because a client may get it
/// later than the building.
class ArenaBuildingView final : public GameView<ArenaBuildingSettings> {
    void OnUpdate() override {
        if (!IsLinked() || !m_zone) return;
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Role().game, Entity());
        const auto* range = weapon ? weapon->TryGet<Combat::Weapon::WeaponRange>() : nullptr;
        if (m_zone->IsActive() == (range != nullptr)) return;
        m_zone->SetActive(range);
        if (const float size = range ? Get().RangeMultiplier * range->Range : 0; range)
            m_zone->SetLocalScale({size, m_zone->LocalScale().Y, size});
    }

    OptionalPart<Engine::Object> m_zone{*this, &Settings::DangerZone};
};

struct MinionSettings {
    Color AllyColor, EnemyColor;
};
FIELDS(MinionSettings, AllyColor, EnemyColor)

/// Tints all meshes below it. With tints instead of different materials, minions of both sides are drawn in one call.
class MinionView final : public GameView<MinionSettings> {
    void Initialize() override {
        m_isAlly.reset();
        m_nearEye.Reach = 1.7f;  // a minion is wider than a player
    }
    void OnUpdate() override {
        if (IsLinked()) m_nearEye.Update(Role(), Entity(), Owner().WorldPosition(), &Owner());
        const auto isAlly = IsLinked() ? IsAlly(Role().game, Entity()) : std::nullopt;
        if (!isAlly || std::exchange(m_isAlly, isAlly) == isAlly) return;
        for (auto* mesh : Owner().FindAllBelow<Engine::AMeshRenderer>(Engine::ESearch::All))
            mesh->SetTint(*isAlly ? Get().AllyColor : Get().EnemyColor);
    }

    std::optional<bool> m_isAlly;
    Rendering::NearEyeFade m_nearEye;
};

}

LISTED(Arena::BuildingInDangerView)
LISTED(Arena::ArenaBuildingView)
LISTED(Arena::MinionView)
