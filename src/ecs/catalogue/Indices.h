// Look-ups: `game.Find<Indices::PlayerByClient>(clientId)` gives the entity or null,
// `game.Find<Indices::Parent>(id)` all entities with that parent. lists/Indices.inc says what each context has.
// Forward declarations only.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ecs/Fwd.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix {

// A name is enough for these: InfoOf only makes an alias of a key type, which may be incomplete
// there.
struct Guid;
struct Vector2Int;
namespace DB {
// An enum declared with its underlying type is complete, so a key can hold it by value, as
// ModifierKey does. The underlying type must equal that of the definition.
enum class EBackendEnpointType : int32_t;
}
namespace Modifiers {
enum class EModifierOrigin : uint8_t;
}
namespace UI {
enum class EHudElement : uint8_t;
enum class ELoadingScreenReason : int32_t;
enum class EUIGroup : uint8_t;
}
namespace UI::Notifications {
enum class ENotificationType : uint8_t;
}

namespace Indices {

// Keys of several fields are compared field by field. They are named structs because a type with a
// comma in it, such as a std::pair, would split into two arguments of INDEX.
struct LaneKey {
    uint8_t LaneIndex = 0;
    uint32_t FactionId = 0;
    friend bool operator==(const LaneKey&, const LaneKey&) = default;
};
FIELDS(LaneKey, LaneIndex, FactionId)

struct VoiceChatMemberKey {
    uint32_t PlayerId = 0, ChannelInfoId = 0;
    friend bool operator==(const VoiceChatMemberKey&, const VoiceChatMemberKey&) = default;
};
FIELDS(VoiceChatMemberKey, PlayerId, ChannelInfoId)

struct ReviveTimerKey {
    uint32_t ReviverId = 0, TargetId = 0;
    friend bool operator==(const ReviveTimerKey&, const ReviveTimerKey&) = default;
};
FIELDS(ReviveTimerKey, ReviverId, TargetId)

struct EntityInZoneKey {
    uint32_t ZoneId = 0, EntityId = 0;
    friend bool operator==(const EntityInZoneKey&, const EntityInZoneKey&) = default;
};
FIELDS(EntityInZoneKey, ZoneId, EntityId)

struct HoldableToolKey {
    uint32_t OwnerId = 0;
    std::string TemplateKey;
    friend bool operator==(const HoldableToolKey&, const HoldableToolKey&) = default;
};
FIELDS(HoldableToolKey, OwnerId, TemplateKey)

struct WorldPointIdentifiedKey {
    uint32_t PointId = 0, TeamId = 0;
    friend bool operator==(const WorldPointIdentifiedKey&, const WorldPointIdentifiedKey&) = default;
};
FIELDS(WorldPointIdentifiedKey, PointId, TeamId)

struct VisibleByKey {
    // The order of the ids matters: {5, 9} and {9, 5} are different keys.
    uint32_t RefId = 0, TargetId = 0;
    friend bool operator==(const VisibleByKey&, const VisibleByKey&) = default;
};
FIELDS(VisibleByKey, RefId, TargetId)

struct DamageKey {
    // The tick is part of the key, so the same attacker and target in ticks 100 and 101 give two
    // keys.
    uint32_t AttackerId = 0, TargetId = 0, Tick = 0;
    friend bool operator==(const DamageKey&, const DamageKey&) = default;
};
FIELDS(DamageKey, AttackerId, TargetId, Tick)

struct SpawnExplosionKey {
    uint32_t ShooterId = 0, ExplosionTick = 0;
    friend bool operator==(const SpawnExplosionKey&, const SpawnExplosionKey&) = default;
};
FIELDS(SpawnExplosionKey, ShooterId, ExplosionTick)

struct ModifierKey {
    Drovix::Modifiers::EModifierOrigin Origin{};
    uint32_t CreatorId = 0, TargetId = 0;
    friend bool operator==(const ModifierKey&, const ModifierKey&) = default;
};
FIELDS(ModifierKey, Origin, CreatorId, TargetId)

}

namespace Detail {
struct IndexRow {
    std::string_view Context, Name;
};
// AllIndices.h forgets INDEX after this reading, so the list can be read again below with another
// meaning.
inline constexpr IndexRow INDEX_ROWS[] = {
#define INDEX(KIND, CONTEXT, NAME, ...) {#CONTEXT, #NAME},
#include "ecs/catalogue/AllIndices.h"
};

/// The place of an index in its context.
consteval size_t PlaceOfIndex(std::string_view p_context, std::string_view p_name) {
    // Only rows of the same context count: after one row of Game and one of UI, the next row of
    // Game has place 1. A row inserted in the middle shifts the later ones of its context.
    size_t place = 0;
    for (const IndexRow& row : INDEX_ROWS) {
        if (row.Context != p_context) continue;
        if (row.Name == p_name) return place;
        ++place;
    }
    // A throw can't be part of a constant expression, so a wrong name stops the build.
    throw "no such index";
}
}

namespace Indices {

enum class EKind : uint8_t { One, Many };

/// What is known of an index before it is made.
template <class TContext, class TIndex>
struct InfoOf;

// The struct is only a tag, so declaring it again for another context does no harm; key and kind
// belong to the pair of context and index. Place is a function, so the rows are searched only
// where it is called.
#define INDEX(KIND, CONTEXT, NAME, KEY, ...)                                                      \
    struct NAME;                                                                                  \
    template <>                                                                                   \
    struct InfoOf<Drovix::In::CONTEXT, NAME> {                                                    \
        using Key = KEY;                                                                          \
        static constexpr EKind KIND_OF_INDEX = EKind::KIND;                                       \
        static consteval size_t Place() { return Drovix::Detail::PlaceOfIndex(#CONTEXT, #NAME); } \
    };
#include "ecs/catalogue/AllIndices.h"

}

}
