// Bases of views that show something about the user of their entity.
#pragma once
#include "core/views/ObjectView.h"
#include "data/world/Users.h"

namespace Drovix::Users {

using AGameUserRefView = Views::ReactiveObjectView<GameEntity, UserRef>;
using AUIUserRefView = Views::ReactiveObjectView<UIEntity, UserRef>;
using AWorldUserRefView = Views::ReactiveObjectView<WorldEntity, UserRef>;
using AAnalyticsUserRefView = Views::ReactiveObjectView<AnalyticsEntity, UserRef>;

}
