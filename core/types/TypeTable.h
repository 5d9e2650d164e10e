// What the program can do with every type that it declares, by number or by name.
#pragma once

namespace Drovix {

/// Each folder adds its types in one function, which the wiring calls: nothing registers itself.
class TypeTable {
public:
    template <class... T>
    void Add() {}
};

}
