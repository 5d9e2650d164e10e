// Turns Schedule.inc and the lists of features/ into tables. CMake joins those lists into AllFeatures.inc.
#include "app/Program.h"

// Every system and feature, declared.
#define DECLARE(NAMESPACE, ...) \
    namespace NAMESPACE {       \
    __VA_ARGS__;                \
    }
// Declares the system and drops the phase and the roles. The tables below take `NAMESPACE::NAME`
// as a template argument, and for that a struct without its body is enough.
#define SYSTEM(PHASE, ROLES, NAMESPACE, NAME) DECLARE(NAMESPACE, struct NAME)
#define SYSTEM_OF(PHASE, ROLES, NAMESPACE, NAME, ENTITY) DECLARE(NAMESPACE, template <class> struct NAME)
// Features need no line here, as LIST declares their templates. Being variadic, the empty macro
// fits the three arguments of a row in Schedule.inc and the two in AllFeatures.inc.
#define FEATURE(...)
#define FEATURE_OF(...)
#include "app/Schedule.inc"
#undef SYSTEM
#undef SYSTEM_OF

// Declares each list before any is defined, so that a list may name another that stands further
// down in AllFeatures.inc.
#define LIST(NAME) DECLARE(Drovix::Features, template <class TEntity> static std::span<const FeatureRow> NAME())
#define END_LIST
#define SYSTEM(WHEN, NAMESPACE, NAME) DECLARE(NAMESPACE, struct NAME)
#define SYSTEM_OF(WHEN, NAMESPACE, NAME, ENTITY) DECLARE(NAMESPACE, template <class> struct NAME)
#include "AllFeatures.inc"
#undef LIST
#undef END_LIST
#undef SYSTEM
#undef SYSTEM_OF
#undef FEATURE
#undef FEATURE_OF

namespace Drovix::Features {

/// The words that a row's condition may use. A condition may also use anything else that is known at the start.
struct Words {
    explicit Words(ETarget p_role)
        : Server(p_role == ETarget::Server), Client(p_role == ETarget::Client), Relay(p_role == ETarget::Relay) {}
    // ROW unpacks these members by position, and they are all bool: if the order changes here
    // alone, conditions silently read the wrong word.
    bool All = true, Server, Client, Relay;
    // The tasks of a server. A main server has both.
    bool ManageExploration = CLIOptions::ServerType() != EServerType::Hq;
    // The role plays no part in these two. `Hq` gives false and true, `Exploration` gives true and
    // false, and another type gives true for both.
    bool ManageHQ = CLIOptions::ServerType() != EServerType::Exploration;
};

// Keeps the condition as text and as a function. The function reads the options when it is called,
// which is why the table itself can be constexpr.
#define ROW(WHEN, ...)                                                                                          \
    {#WHEN,                                                                                                     \
     [](ETarget p_role) -> bool {                                                                               \
         [[maybe_unused]] const auto [All, Server, Client, Relay, ManageExploration, ManageHQ] = Words(p_role); \
         return WHEN;                                                                                           \
     },                                                                                                         \
     {__VA_ARGS__}},
#define LIST(NAME)                              \
    template <class TEntity>                    \
    static std::span<const FeatureRow> NAME() { \
        static constexpr FeatureRow ROWS[] = {
#define END_LIST \
    }            \
    ;            \
    return ROWS; \
    }
#define SYSTEM(WHEN, NAMESPACE, NAME) ROW(WHEN, #NAME, "", &NeedsSCHEDULED<NAMESPACE::NAME>::InItsSourceFile)
#define SYSTEM_OF(WHEN, NAMESPACE, NAME, ENTITY) \
    ROW(WHEN, #NAME, #ENTITY, &NeedsSCHEDULED<NAMESPACE::NAME<ENTITY>>::InItsSourceFile)
#define FEATURE(WHEN, NAME) ROW(WHEN, #NAME, "", nullptr, &NAME<void>)
#define FEATURE_OF(WHEN, NAME, ENTITY) ROW(WHEN, #NAME, #ENTITY, nullptr, &NAME<ENTITY>)
#include "AllFeatures.inc"
#undef ROW
#undef SYSTEM
#undef SYSTEM_OF
#undef FEATURE
#undef FEATURE_OF

}

namespace Drovix {

std::span<const SystemRow> Schedule() {
    using enum ESimulationOrder;
    using enum ETarget;
#define SYSTEM(PHASE, ROLES, NAMESPACE, NAME) \
    {PHASE, ROLES, {#NAME, "", &NeedsSCHEDULED<NAMESPACE::NAME>::InItsSourceFile}},
#define SYSTEM_OF(PHASE, ROLES, NAMESPACE, NAME, ENTITY) \
    {PHASE, ROLES, {#NAME, #ENTITY, &NeedsSCHEDULED<NAMESPACE::NAME<ENTITY>>::InItsSourceFile}},
#define FEATURE(PHASE, ROLES, NAME) {PHASE, ROLES, {#NAME, "", nullptr, &Features::NAME<void>}},
#define FEATURE_OF(PHASE, ROLES, NAME, ENTITY) {PHASE, ROLES, {#NAME, #ENTITY, nullptr, &Features::NAME<ENTITY>}},
    static constexpr SystemRow ROWS[] = {
#include "app/Schedule.inc"
    };
    // Equal neighbours pass, so rows of one phase keep their order in Schedule.inc: phases 1, 1, 2
    // compile, but 1, 2, 1 do not.
    static_assert(std::ranges::is_sorted(ROWS, {}, &SystemRow::Phase), "rows of one phase stand together");
    return ROWS;
}

}
