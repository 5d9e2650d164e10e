#include "replication/mirror/GameContextData.h"

#include <algorithm>
#include <array>

#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "replication/SyncComponents.h"

namespace Drovix::Serialization {

using Networking::Snapshots::ComponentMarks;
using Networking::Snapshots::LastSnapshotAppliedTick;
using Networking::Snapshots::SyncComponents;

AGameContextData::AGameContextData(GameContext& p_game, const Selection& p_selection)
    : m_game(p_game), m_selection(p_selection), m_modifiedEntitiesGroup(p_game.Carriers(p_selection.Mark)) {
    Listen(p_game);
    RecreateFullData();
}

uint32_t AGameContextData::TickOfGame() const {
    if (const auto* tick = m_game.TryUnique<Times::Tick>()) return tick->Current;
    // A relay has no clock of its own.
    const auto* applied = m_game.TryUnique<LastSnapshotAppliedTick>();
    return applied ? applied->Value : m_tick;
}

Place AGameContextData::PlaceOf(uint32_t p_id) const {
    const auto found = m_places.find(p_id);
    return found != m_places.end() && m_entities[found->second].IsAlive ? found->second : NO_PLACE;
}

SerializableContext AGameContextData::ToContext() const {
    SerializableContext context{.Entities = {}, .IncludePrivateComponents = true};
    for (const MirroredEntity& entity : m_entities)
        if (entity.IsAlive)
            context.Entities.push_back(std::make_shared<SerializableEntity>(SerializableEntity{
                entity.Id, entity.ModificationTick, {entity.Components.begin(), entity.Components.end()}}));
    std::ranges::sort(context.Entities, {}, &SerializableEntity::Id);
    return context;
}

// Only entities in the mirror are listed. While nobody is connected there is no update, and otherwise the list would
// grow for ever.
void AGameContextData::OnDestroying(Entity& p_entity) {
    const auto* id = static_cast<GameEntity&>(p_entity).TryGet<Id>();
    if (id && PlaceOf(id->Value) != NO_PLACE) m_deletedEntities.push_back(id->Value);
}

bool AGameContextData::IsExcluded(const GameEntity& p_entity) const {
    return m_selection.Excluding != NO_NUMBER && p_entity.Has(m_selection.Excluding);
}

void AGameContextData::RecreateFullData() {
    m_tick = TickOfGame();
    m_living = 0;
    m_entities.clear();
    m_places.clear();
    m_dropped.clear();
    m_free.clear();
    m_changes.clear();
    m_deletedEntities.clear();
    for (const Entity* any : m_game.Entities()) {
        const auto& entity = static_cast<const GameEntity&>(*any);
        if (entity.Has<Id>() && !IsExcluded(entity)) Mirror(entity, true);
    }
}

void AGameContextData::UpdateSerializableData() {
    m_tick = TickOfGame();
    m_changes.clear();
    for (const uint32_t id : m_deletedEntities) Drop(id);
    m_deletedEntities.clear();

    m_modifiedEntitiesGroup.CopyTo(m_modifiedEntities);
    for (GameEntity* entity : m_modifiedEntities) {
        ComponentMarks& marks = m_selection.GetChangedComponents(*entity);
        // The component with the marks is removed only after an update without a change. Otherwise a moving entity
        // would get and lose it in every cycle.
        if (marks.none()) {
            entity->Remove(m_selection.Mark);
            continue;
        }
        if (const auto* id = entity->TryGet<Id>()) IsExcluded(*entity) ? Drop(id->Value) : Mirror(*entity, false);
        marks.reset();
    }
}

static void ForEachMark(const ComponentMarks& p_marks, auto&& p_visit) {
    const auto words = std::bit_cast<std::array<uint64_t, sizeof(ComponentMarks) / 8>>(p_marks);
    for (size_t word = 0; word < words.size(); ++word) ForEachBit(words[word], word, p_visit);
}

template <class... T>
static ComponentMarks MarksOf() {
    ComponentMarks marks;
    (marks.set(NUMBER<In::Game, T>), ...);
    return marks;
}

void AGameContextData::Mirror(const GameEntity& p_entity, bool p_withId) {
    const Place place = TakePlace(p_entity.Get<Id>().Value);
    MirroredEntity& mirrored = m_entities[place];
    if (mirrored.IsAlive) {
        static const ComponentMarks OTHERS_THAN_MOVES = ~MarksOf<Transforms::Position, Transforms::Rotation>();
        const ComponentMarks changed = m_selection.GetChangedComponents(p_entity) & m_selection.Tracked;
        m_changes.emplace_back(place, &p_entity, (changed & OTHERS_THAN_MOVES).none());
        ForEachMark(changed,
                    [&](uint32_t p_number) { Copy(p_entity, static_cast<ComponentNumber>(p_number), mirrored); });
        return;
    }
    m_changes.emplace_back(place, &p_entity);
    mirrored.ModificationTick = m_tick;
    mirrored.IsAlive = true;
    ++m_living;
    // An id may be used again, for example after a reset on a relay. Clients may still have the former entity, and must
    // remove its components.
    for (MirroredComponent& former : mirrored.Components) former.ModificationTick = m_tick;
    // All components are copied, not only the marked ones, because Authority is added without a mark.
    for (const ComponentNumber number : p_entity.Numbers())
        if (m_selection.Tracked[number] && (p_withId || number != NUMBER<In::Game, Id>))
            Copy(p_entity, number, mirrored);
}

Place AGameContextData::TakePlace(uint32_t p_id) {
    const auto [found, isNew] = m_places.try_emplace(p_id, static_cast<Place>(m_entities.size()));
    if (!isNew) return found->second;
    if (m_free.empty()) {
        m_entities.emplace_back();
    } else {
        found->second = m_free.back();
        m_free.pop_back();
    }
    m_entities[found->second].Id = p_id;
    return found->second;
}

void AGameContextData::Copy(const GameEntity& p_entity, ComponentNumber p_number, MirroredEntity& p_to) const {
    AnyComponent value;
    if (p_entity.Has(p_number))
        value = m_selection.ValueOf ? m_selection.ValueOf(p_entity, p_number) : p_entity.Get(p_number);
    auto slot = std::ranges::lower_bound(p_to.Components, p_number, {}, &MirroredComponent::Number);
    const bool isListed = slot != p_to.Components.end() && slot->Number == p_number;
    // The component was added and removed since the last update.
    if (!value && (!isListed || !slot->Value)) return;
    if (!isListed) slot = p_to.Components.emplace(slot);
    // An entity that stands still gets the same position again in every tick. That is no change for clients.
    if (slot->Value && value && SyncComponents::OfGame().Types[p_number]->Equal(slot->Value, value)) return;
    slot->Number = p_number;
    slot->ModificationTick = p_to.ModificationTick = m_tick;
    slot->Value = std::move(value);
    slot->Encoded.clear();
}

void AGameContextData::Drop(uint32_t p_id) {
    const Place place = PlaceOf(p_id);
    if (place == NO_PLACE) return;
    MirroredEntity& entity = m_entities[place];
    entity.IsAlive = false;
    entity.ModificationTick = m_tick;
    for (MirroredComponent& component : entity.Components) component.Value = {};
    --m_living;
    m_dropped.emplace_back(place, m_tick);
    m_changes.emplace_back(place, nullptr);
}

void AGameContextData::ReusePlacesDroppedBefore(uint32_t p_tick) {
    for (; !m_dropped.empty() && m_dropped.front().second < p_tick; m_dropped.pop_front()) {
        const auto [place, tick] = m_dropped.front();
        MirroredEntity& entity = m_entities[place];
        // The entity may have come back meanwhile, and may even have gone again.
        if (entity.IsAlive || entity.ModificationTick != tick || m_places.erase(entity.Id) == 0) continue;
        // This also frees the list of components. Otherwise every place would finally have a list as long as a
        // player's.
        entity = {};
        m_free.push_back(place);
    }
}

}
