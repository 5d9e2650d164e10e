// The things that designers have placed in a realm come from the content at every start of a server. So an update also
// reaches a world that was restored from a backup. There, things keep their ids and what a match has done with them.
#include <set>
#include <utility>

#include "core/assets/AssetLoad.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "data/realm/GameDesign.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/Realms.h"
#include "data/world/Factions.h"
#include "replication/json/ContextUtils.h"

namespace Drovix::Realms::GD {

using Drovix::GD::GdId;
using PointOfInterest::UI::PoiWorldPoint;
using Templates::EntityTemplateInstance;

/// A template adds only what an entity doesn't have.
template <class... T>
static void KeepOnly(GameEntity& p_entity) {
    for (const ComponentNumber number : p_entity.Numbers())
        if (!IsAnyOf<In::Game, Id, Networking::Snapshots::Authority, T...>(number)) p_entity.Entity::Remove(number);
}

/// Prepares a restored world for the content of today. Returns the ids of the things that the backup has.
static std::set<uint32_t> LeaveToContent(GameContext& p_game) {
    for (GameEntity& realm : p_game.GetGroup(AllOf<Realm>())) {
        p_game.Destroy(realm);
        p_game.Set<RealmSpawned>(false);
    }
    for (GameEntity& road : p_game.GetGroup(AnyOf<Roads::Road, Roads::RoadPart>())) p_game.Destroy(road);
    // Players may stand on a tile, so it must be known from the first tick that its ground is still loading.
    for (GameEntity& tile : p_game.GetGroup(AllOf<EntityTemplateInstance>().AnyOf<Tile, HQTile, ExplorationTile>()))
        KeepOnly<Tile, HQTile, ExplorationTile, EntityTemplateInstance, Views::ShouldLoadView>(tile);
    for (GameEntity& thing : p_game.GetGroup(AllOf<GdId, EntityTemplateInstance>()))
        KeepOnly<GdId, Transforms::Position, Transforms::Rotation, Factions::FactionNameRef>(thing);
    std::set<uint32_t> things;
    for (const GameEntity& thing : p_game.GetGroup(AnyOf<GdId, PoiWorldPoint>())) things.insert(thing.Get<Id>().Value);
    return things;
}

/// Puts the things of a design into the world.
class Placing {
public:
    Placing(GameContext& p_game, const std::string& p_data) : m_game(p_game) {
        Serialization::ContextUtils::Deserialize(m_design.game, p_data);
        for (const Entity* thing : m_design.game.Entities())
            for (const ComponentNumber number : thing->Numbers()) m_designed.insert(number);
    }

    void Run(std::set<uint32_t> p_restored) {
        const bool isRestored = !p_restored.empty();
        int created = 0, changed = 0;
        for (Entity* thing : m_design.game.Entities()) {
            const auto& model = static_cast<const GameEntity&>(*thing);
            GameEntity* known = Find(model);
            if (known) p_restored.erase(known->Get<Id>().Value);
            created += !known && (model.Has<GdId>() || model.Has<PoiWorldPoint>());
            // Things with a template don't count as changed: there are people among them, who walk about.
            changed +=
                Update(known ? *known : m_game.CreateEntity(), model) && known && !model.Has<EntityTemplateInstance>();
        }
        for (const uint32_t gone : p_restored)
            if (GameEntity* thing = m_game.Find<Indices::Id>(gone)) thing->Set<Destroyed>(true);
        if (isRestored && (created > 0 || changed > 0 || !p_restored.empty()))
            JDebug::Log(Format(
                "The content has changed since the backup. Places in the restored world: %d new, %d changed, %d gone",
                created, changed, static_cast<int>(p_restored.size())));
    }

private:
    GameEntity* Find(const GameEntity& p_model) const {
        if (const auto* id = p_model.TryGet<GdId>()) return m_game.Find<Indices::GdId>(View(id->Value));
        const auto* landmark = p_model.TryGet<PoiWorldPoint>();
        return landmark ? m_game.Find<Indices::PoiWorldPoint>(View(landmark->PoIGdId)) : nullptr;
    }

    /// Returns whether anything was different. Components that no designer gives belong to the match, and stay.
    bool Update(GameEntity& p_thing, const GameEntity& p_model) const {
        const ContextTypes& types = AllTypes().Of("Game");
        bool isDifferent = false;
        for (const ComponentNumber number : m_designed) {
            if (!p_model.Entity::Has(number)) {
                // A match also gives factions to spawn points.
                if (p_thing.Entity::Has(number) && number != NUMBER<In::Game, Factions::FactionNameRef>)
                    p_thing.Entity::Remove(number);
                continue;
            }
            const AnyComponent wanted = p_model.Entity::Get(number);
            if (p_thing.Entity::Has(number) && types[number]->Equal(p_thing.Entity::Get(number), wanted)) continue;
            p_thing.Entity::Put(number, wanted);
            // The reference follows from the name, and would still be that of the former faction.
            if (number == NUMBER<In::Game, Factions::FactionNameRef>) p_thing.TryRemove<Factions::FactionRef>();
            isDifferent = true;
        }
        return isDifferent;
    }

    GameContext& m_game;
    Contexts m_design{ETarget::Server, nullptr};
    std::set<ComponentNumber> m_designed;  ///< all components that a designer has given to anything
};

struct GameDesignDataLoader : DrovSystem {
    static constexpr auto Whom = AllOf<GameDesignData>().NoneOf<GameDesignDataLoading, GameDesignDataLoaded>();

    void Initialize() { m_restored = LeaveToContent(Game()); }
    void Update(GameEntity& p_realm) {
        p_realm.Set<GameDesignDataLoading>(true);
        m_loads.Start(Load(p_realm, p_realm.Get<GameDesignData>().DataFile));
    }

private:
    Engine::Routine Load(EntityHandle<GameEntity> p_realm, AssetReference p_file) {
        const auto asset = Assets::GetOrLoadAssetAsync(p_file.RuntimeKey().value_or(""));
        while (!asset->IsDone()) co_await Engine::NextFrame();
        if (!p_realm) co_return;
        try {
            if (!asset->GetText()) throw JsonError("it is no text");
            if (!asset->GetText()->empty()) Placing(Game(), *asset->GetText()).Run(std::exchange(m_restored, {}));
        } catch (const JsonError& error) {
            co_return JDebug::LogError("The game-design data \"" + asset->Key() +
                                       "\" can't be loaded: " + error.what());
        }
        p_realm.Get()->Set<GameDesignDataLoaded>(true);
    }

    Engine::Routines m_loads;
    std::set<uint32_t> m_restored;
};

}

SCHEDULED(Realms::GD::GameDesignDataLoader)
