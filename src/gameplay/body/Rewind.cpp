// A client aims at the places where the others were some ticks ago. So while the server tests hits, it moves them back
// to those places. This happens silently: there are no events, and nothing is sent; only their objects move.
#include <algorithm>

#include "core/components/Components.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "data/body/Transforms.h"
#include "data/combat/Health.h"
#include "data/net/Clocks.h"
#include "data/net/NetworkConfig.h"
#include "ecs/events/EventSystem.h"

namespace Drovix::Transforms {

static constexpr int32_t BUFFER_SIZE = 15;
/// So many ticks a client runs ahead even without any network delay. The rest of its lead is the round trip.
static constexpr int32_t PREDICTION_WITHOUT_A_WAY = 4;

namespace {

struct Rewound {
    EntityHandle<GameEntity> Entity;
    AnyComponent Present;
};
/// The entities that are in the past now, with their present positions.
using RewoundEntities = std::vector<Rewound>;

class ARewinder : public DrovSystem {
public:
    void Initialize() {
        m_event = MakeEventSystem<Position>(Game());
        m_event->SetActive(false);
    }

protected:
    void MoveSilently(GameEntity& p_entity, AnyComponent p_position) {
        p_entity.PutSilently(NUMBER<In::Game, Position>, std::move(p_position));
        m_event->DeliverTo(p_entity);
    }

private:
    std::unique_ptr<EventSystem> m_event;
};

}

struct PositionBufferAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Combat::Damages::CurrentHealth, Position>().NoneOf<PositionBuffer, Inactive>();
    void Update(GameEntity& p_entity) {
        auto history = std::allocate_shared<Collections::Historic<Vector3>>(
            Engine::Pooled<Collections::Historic<Vector3>>(), BUFFER_SIZE);
        for (int32_t i = 0; i < BUFFER_SIZE; ++i) history->Push(p_entity.Get<Position>().Value);
        p_entity.Add<PositionBuffer>({std::move(history)});
    }
};

struct PositionBufferGoToPast : ARewinder {
    static constexpr auto Whom = AllOf<PositionBuffer, Position>().NoneOf<Inactive>();

    void UpdateAll(GameEntities p_entities) {
        const int32_t age = Depth() - 1;
        auto& rewound = Role().State<RewoundEntities>();
        for (GameEntity* entity : p_entities) {
            auto& history = *entity->Get<PositionBuffer>().Buffer;
            history.Push(entity->Get<Position>().Value);
            if (Vector3Util::Approximately(history.Get(age), history.Get(0))) continue;
            rewound.push_back({*entity, entity->Share<Position>()});
            MoveSilently(*entity, MakeComponent<Position>({history.Get(age)}));
        }
    }

private:
    int32_t Depth() const {
        using namespace Networking;
        int32_t depth = BUFFER_SIZE;
        for (const NetworkEntity& client : Network().GetGroup(AllOf<Time::ClientPrediction>()))
            depth = std::min<int32_t>(depth, client.Get<Time::ClientPrediction>().Value);
        // An input is as old as its client runs ahead. The snapshot that the player saw was older still, because it
        // needed time to arrive.
        depth += std::max(depth - PREDICTION_WITHOUT_A_WAY, 0) / 2;
        if (const auto* config = Config().TryUnique<NetworkConfigComponent>()) depth += config->SnapshotFrequency;
        return std::clamp(depth, 1, BUFFER_SIZE);
    }
};

/// This also runs at the start of each tick, because after an error in a hit test, all entities are still in the past.
struct PositionBufferBackToNow : ARewinder {
    void Execute() {
        auto& rewound = Role().State<RewoundEntities>();
        while (!rewound.empty()) {
            const auto [handle, present] = std::move(rewound.back());
            rewound.pop_back();
            GameEntity* entity = handle.Get();
            if (entity && entity->Has<Position>()) MoveSilently(*entity, present);
        }
    }
};

}

SCHEDULED(Transforms::PositionBufferAdder)
SCHEDULED(Transforms::PositionBufferGoToPast)
SCHEDULED(Transforms::PositionBufferBackToNow)
