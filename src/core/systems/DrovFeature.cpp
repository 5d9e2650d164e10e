/*
 * Turns the rows of a feature into systems for one role: the constructor drops rows that don't
 * apply, and a row without Make becomes a nested feature, whose constructor calls MakeSystem again
 * for its own rows.
 */
#include "core/systems/DrovFeature.h"

#include "core/base/JDebug.h"

namespace Drovix {

DrovFeature::DrovFeature(std::string_view p_name, std::span<const FeatureRow> p_rows, Contexts& p_role)
    : Systems(p_name) {
    for (const FeatureRow& row : p_rows)
        if (row.Applies(p_role.Role())) Add(MakeSystem(row.System, p_role));
}

void DrovFeature::Initialize() {
    for (const auto& system : m_systems) {
        if (!system->Initializes()) continue;
        JDebug::Log("Init " + std::string(system->Name()));
        system->Initialize();
    }
}

std::unique_ptr<ISystem> MakeSystem(const Runnable& p_row, Contexts& p_role) {
    if (p_row.Make) return p_row.Make(p_role);
    return std::make_unique<DrovFeature>(p_row.Name, p_row.Rows(), p_role);
}

}
