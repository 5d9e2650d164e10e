// The tree of an NPC is loaded by its view, and stepped once a tick.
#include "core/assets/AssetSlot.h"
#include "core/components/Components.h"
#include "core/math/Times.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/ai/AIState.h"
#include "gameplay/ai/trees/TreeContent.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::AI {

struct GraphSystem : DrovSystem {
    static constexpr auto Whom = AllOf<BehaviourTree>().NoneOf<Inactive>();
    bool IsReady() { return !Game().Is<GraphsUpdateDisabled>(); }
    void Update(GameEntity& p_npc) {
        if (const auto update = p_npc.Get<BehaviourTree>().Update) update->Invoke();
    }
};

struct AdminEnableDisableGraphUpdater
    : CommandHandler<Input::Admin::SwitchBehaviourTreeExecution, {.NeedCommandTarget = true}> {
    void Handle(const Input::Admin::SwitchBehaviourTreeExecution&, const Command&) override {
        Game().Set<GraphsUpdateDisabled>(!Game().Is<GraphsUpdateDisabled>());
    }
};

class BehaviourTreeView final : public Views::ReactiveObjectView<GameEntity, BehaviourTree>, public ITreeHost {
    GameEntity& AgentEntity() const override { return Entity(); }
    Contexts& AgentRole() const override { return Role(); }

    void OnChanged(GameEntity&, const BehaviourTree& p_tree) override {
        if (m_update && p_tree.Update == m_update) return;  // this view has made the change itself
        if (m_graphOwner) m_graphOwner->Stop();
        Unbind();
        const auto loadTree = [this,
                               tree = p_tree.BehaviourTreeRef](std::shared_ptr<const Engine::Blackboard> p_board) {
            m_tree.Want(tree, [this, p_board](Assets::AssetLoad& p_asset) { Bind(p_asset, p_board.get()); });
        };
        if (!p_tree.BlackBoardRef) return loadTree(nullptr);
        m_board.Want(p_tree.BlackBoardRef,
                     [loadTree](Assets::AssetLoad& p_asset) { loadTree(p_asset.GetShared<Engine::Blackboard>()); });
    }

    /// A task may have to undo something on its agent when it ends, so it is stopped while the agent still exists.
    void UnregisterFromEvents() override {
        ReactiveObjectView::UnregisterFromEvents();
        if (m_graphOwner) m_graphOwner->Stop();
    }
    void OnUnlinked() override { Unbind(); }

    void Bind(Assets::AssetLoad& p_tree, const Engine::Blackboard* p_board) {
        const auto design = p_tree.GetShared<Engine::TreeDesign>();
        if (!design || !Entity().Has<BehaviourTree>()) return;
        m_graphOwner.emplace(*design, p_board, Owner());
        // Each NPC needs a list of its own, because the component may come from a template that many NPCs share.
        m_update = std::make_shared<JAction<>>();
        m_steps = m_update->Subscribe(this, &BehaviourTreeView::Step);
        Entity().Change<BehaviourTree>([&](BehaviourTree& p_bound) { p_bound.Update = m_update; });
        Owner().SetName(Owner().Name() + " " + p_tree.Key());
    }

    void Unbind() {
        m_board.Clear();
        m_tree.Clear();
        m_steps.Stop();
        m_update.reset();
        m_graphOwner.reset();
    }

    void Step() { m_graphOwner->Step(1 / Times::Duration::TICKS_PER_SECOND); }

    Assets::AssetSlot m_board, m_tree;
    std::optional<Engine::TreeOwner> m_graphOwner;
    std::shared_ptr<JAction<>> m_update;
    JSubscription m_steps;
};

}

SCHEDULED(AI::GraphSystem)
SCHEDULED(AI::AdminEnableDisableGraphUpdater)
LISTED(AI::BehaviourTreeView)
