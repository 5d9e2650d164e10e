// The base classes of tasks. Tasks act like players: they create commands for their agent.
#pragma once
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Random.h"
#include "core/math/Vectors.h"
#include "core/views/ObjectView.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Physics.h"
#include "data/combat/Weapons.h"
#include "gameplay/ai/tasks/TaskTable.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::AI::Tasks {

using Engine::Parameter;
using Transforms::Position;
using Vector3Util::SqrDistance;

/// Reads as null once its entity is gone.
using EntityParameter = Parameter<EntityHandle<GameEntity>>;

inline EntityHandle<GameEntity> HandleOf(GameEntity* p_entity) {
    return p_entity ? EntityHandle(*p_entity) : EntityHandle<GameEntity>();
}
inline Vector3 PlaceOf(const GameEntity* p_entity) { return WorldTransformComputer::GetWorldPosition(p_entity); }
inline Vector3 RandomOffset(float p_radius) { return Vector2Util::ToVector3XZ(Random::InsideUnitCircle()) * p_radius; }

/// A random turn in any direction, by p_min to p_max degrees.
inline Quaternion RandomScatter(float p_min, float p_max) {
    const Vector2 direction = Random::InsideUnitCircle();
    const float angle = Random::Float(p_min, p_max);
    return Quaternion::FromEuler({direction.X * angle, direction.Y * angle, 0});
}

/// The entity whose view carries the tree, and its role.
class Agent {
protected:
    void LinkTo(Engine::Object& p_object);

    GameEntity& Entity() const { return *m_entity; }
    Contexts& Role() const { return *m_role; }
    GameContext& Game() const { return m_role->game; }
    Vector3 Place() const { return PlaceOf(m_entity); }
    const Physics::LayersConfigComponent& Layers() const {
        return m_role->config.Unique<Physics::LayersConfigComponent>();
    }

    /// The weapon in the agent's hands, or null.
    GameEntity* HeldWeapon() const;
    /// The reach of a weapon, in metres.
    float ReachOf(const GameEntity& p_weapon) const;
    bool Holds(Combat::Weapon::EWeaponType p_type) const;
    /// The target that the aggro system has chosen, or null.
    GameEntity* AggroTarget() const;
    /// True when nobody revives the ally yet, or when this agent does.
    bool MayRevive(const GameEntity& p_ally) const;

private:
    GameEntity* m_entity = nullptr;
    Contexts* m_role = nullptr;
};

class ConditionTaskEntity : public Engine::ConditionTask, protected Agent {
    void OnInit(Engine::Object& p_agent) final { LinkTo(p_agent); }
};

class ActionTaskEntity : public Engine::Task, protected Agent {
protected:
    template <class T>
    void Send(T p_command = {}) {
        CreateCommand<T>(Role(), std::move(p_command), Entity().Get<Id>().Value);
    }

private:
    void OnInit(Engine::Object& p_agent) final { LinkTo(p_agent); }
};

/// Acts at its start and ends there.
class InstantTask : public ActionTaskEntity {
protected:
    /// Returns false when the task fails.
    virtual bool Act() = 0;

private:
    void OnExecute() final { EndAction(Act()); }
};

/// A task that only creates a command.
template <class T, T VALUE = T()>
class CommandTask : public ActionTaskEntity {
    void OnExecute() final {
        Send(VALUE);
        EndAction();
    }
};

/// Acts at its start and succeeds some ticks later.
class DelayedActionTaskEntity : public ActionTaskEntity {
protected:
    virtual uint32_t DelayDuration() const = 0;
    virtual void Execute() = 0;

private:
    void OnExecute() final {
        m_endTick = TimeHelpers::RunTicks(Role()) + DelayDuration();
        Execute();
    }
    void OnUpdate() final {
        if (TimeHelpers::RunTicks(Role()) >= m_endTick) EndAction();
    }

    uint32_t m_endTick = 0;
};

}
