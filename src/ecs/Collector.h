#pragma once
#include "ecs/Group.h"

namespace Drovix {

enum class ETrigger : uint8_t { Added, Removed, AddedOrRemoved };

/// Remembers the entities that entered or left a group since it was last emptied: each one once, in the order in which
/// it was first collected. It retains them, so the memory of a destroyed entity is not reused before the collector is
/// read. Must end before its context.
class Collector final : IGroupListener {
public:
    /// The owner of many collectors passes p_mark, which becomes true when an entity is collected.
    Collector(Group& p_group, ETrigger p_trigger, bool* p_mark = nullptr);
    ~Collector();
    Collector(const Collector&) = delete;
    Collector& operator=(const Collector&) = delete;

    /// A deactivated collector is empty and collects nothing.
    void SetActive(bool p_active);
    void Clear();
    /// For an owner who may not read it for a long time, and needs only living entities.
    void ForgetDestroyed();

    const EntitySet& Entities() const { return m_entities; }
    const Matcher& Whom() const { return m_group.Whom(); }
    ETrigger Trigger() const { return m_trigger; }

private:
    void OnEntered(Entity& p_entity, ComponentNumber, const AnyComponent&) override {
        if (m_trigger != ETrigger::Removed) Collect(p_entity);
    }
    void OnLeft(Entity& p_entity, ComponentNumber, const AnyComponent&) override {
        if (m_trigger != ETrigger::Added) Collect(p_entity);
    }
    void OnUpdated(Entity& p_entity, ComponentNumber, const AnyComponent&, const AnyComponent&) override {
        Collect(p_entity);
    }
    void Collect(Entity& p_entity) {
        if (!m_entities.Add(p_entity)) return;
        p_entity.Retain();
        if (m_mark) *m_mark = true;
    }

    Group& m_group;
    bool* const m_mark;
    const ETrigger m_trigger;
    bool m_active = false;
    EntitySet m_entities;
};

}
