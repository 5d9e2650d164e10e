// Reads the list of indices with INDEX(One or Many, context, name, key, ...), and forgets it. No include guard on
// purpose. INDEX_BY_RULE is like it unless defined.
#ifndef INDEX_BY_RULE
#define INDEX_BY_RULE INDEX
#endif
#define ONE(...) INDEX(One, __VA_ARGS__)
#define MANY(...) INDEX(Many, __VA_ARGS__)
#define ONE_BY_RULE(...) INDEX_BY_RULE(One, __VA_ARGS__)
#define MANY_BY_RULE(...) INDEX_BY_RULE(Many, __VA_ARGS__)
#include "ecs/catalogue/lists/Indices.inc"
#undef ONE
#undef MANY
#undef ONE_BY_RULE
#undef MANY_BY_RULE
#undef INDEX
#undef INDEX_BY_RULE
