// Reads the eleven lists with the macros that the includer defined, and forgets these. No include guard on purpose.
// DATA(namespace, name) is the least; FLAG, UNIQUE_DATA and UNIQUE_FLAG are like it unless defined.
// CONTEXT_NAME is the context of the line.
#ifndef FLAG
#define FLAG DATA
#endif
#ifndef UNIQUE_DATA
#define UNIQUE_DATA DATA
#endif
#ifndef UNIQUE_FLAG
#define UNIQUE_FLAG FLAG
#endif
#ifndef LISTENERS
#define LISTENERS(NAMESPACE, NAME, EVENT)
#endif
#ifndef REMOVED_LISTENERS
#define REMOVED_LISTENERS(NAMESPACE, NAME, EVENT)
#endif

#define CONTEXT_NAME Analytics
#include "ecs/catalogue/lists/Analytics.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Cards
#include "ecs/catalogue/lists/Cards.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Commands
#include "ecs/catalogue/lists/Commands.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Config
#include "ecs/catalogue/lists/Config.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME DB
#include "ecs/catalogue/lists/DB.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME DBIO
#include "ecs/catalogue/lists/DBIO.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Game
#include "ecs/catalogue/lists/Game.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Modifiers
#include "ecs/catalogue/lists/Modifiers.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME Network
#include "ecs/catalogue/lists/Network.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME UI
#include "ecs/catalogue/lists/UI.inc"
#undef CONTEXT_NAME
#define CONTEXT_NAME World
#include "ecs/catalogue/lists/World.inc"
#undef CONTEXT_NAME

#undef DATA
#undef FLAG
#undef UNIQUE_DATA
#undef UNIQUE_FLAG
#undef LISTENERS
#undef REMOVED_LISTENERS
