#pragma once
#include "core/systems/Contexts.h"
#include "core/systems/Schedule.h"
#include "ecs/Systems.h"

namespace Drovix {

/// A list of app/features/ that runs as one system: it has those of the list's systems that apply to the role.
class DrovFeature : public Systems {
public:
    DrovFeature(std::string_view p_name, std::span<const FeatureRow> p_rows, Contexts& p_role);
    void Initialize() override;
};

std::unique_ptr<ISystem> MakeSystem(const Runnable& p_row, Contexts& p_role);

}
