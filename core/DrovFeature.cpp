/*
 * Hands the role's state to systems as they are added and later initializes them in that order.
 * SetContexts must come first: it stores the state that Add passes on, then calls AddSystems.
 */
#include "core/DrovFeature.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <typeinfo>

#include "core/JDebug.h"

namespace Drovix {

std::string DrovFeature::Name() const {
    char* text = abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, nullptr);
    std::string name = text ? text : typeid(*this).name();
    std::free(text);
    // Cut before the search for the last colon, which could otherwise lie within an argument:
    // "Drovix::A<Drovix::B>" becomes "Drovix::A", then "A". Without a '<', the size stays.
    name.resize(std::min(name.find('<'), name.size()));  // a template's arguments
    return name.substr(name.rfind(':') + 1);
}

void DrovFeature::SetContexts(Contexts& p_contexts) {
    m_contexts = &p_contexts;
    AddSystems();
}

void DrovFeature::Add(std::unique_ptr<ISystem> p_system) {
    if (auto* system = dynamic_cast<IRoleSystem*>(p_system.get())) system->SetContexts(*m_contexts);
    Systems::Add(std::move(p_system));
}

void DrovFeature::Initialize() {
    for (const auto& system : m_systems) {
        auto* initialize = dynamic_cast<IInitializeSystem*>(system.get());
        if (!initialize) continue;
        if (const auto* named = dynamic_cast<const IRoleSystem*>(system.get())) JDebug::Log("Init " + named->Name());
        initialize->Initialize();
    }
}

}
