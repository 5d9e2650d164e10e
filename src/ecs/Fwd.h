// ecs/: entities, their components, groups, indices and collectors. Knows nothing of the game.
#pragma once
#include <cstdint>

namespace Drovix {

class AnyComponent;
class Context;
class Entity;
class EntitySet;
class Group;
class Matcher;
template <class T>
class Shared;
template <class TContext>
class ContextOf;
template <class TContext>
class EntityOf;
template <class TContext>
class GroupOf;
template <class TContext>
class MatcherOf;

/// Tags that name a context: `EntityOf<In::Game>`.
namespace In {
struct Analytics;
struct Cards;
struct Commands;
struct Config;
struct DB;
struct DBIO;
struct Game;
struct Modifiers;
struct Network;
struct UI;
struct World;
}

using AnalyticsContext = ContextOf<In::Analytics>;
using CardsContext = ContextOf<In::Cards>;
using CommandsContext = ContextOf<In::Commands>;
using ConfigContext = ContextOf<In::Config>;
using DBContext = ContextOf<In::DB>;
using DBIOContext = ContextOf<In::DBIO>;
using GameContext = ContextOf<In::Game>;
using ModifiersContext = ContextOf<In::Modifiers>;
using NetworkContext = ContextOf<In::Network>;
using UIContext = ContextOf<In::UI>;
using WorldContext = ContextOf<In::World>;

using AnalyticsEntity = EntityOf<In::Analytics>;
using CardsEntity = EntityOf<In::Cards>;
using CommandsEntity = EntityOf<In::Commands>;
using ConfigEntity = EntityOf<In::Config>;
using DBEntity = EntityOf<In::DB>;
using DBIOEntity = EntityOf<In::DBIO>;
using GameEntity = EntityOf<In::Game>;
using ModifiersEntity = EntityOf<In::Modifiers>;
using NetworkEntity = EntityOf<In::Network>;
using UIEntity = EntityOf<In::UI>;
using WorldEntity = EntityOf<In::World>;

/// A component's place in its context. One type has one number in each context it belongs to.
using ComponentNumber = uint16_t;
inline constexpr ComponentNumber NO_NUMBER = 0xffff;

}
