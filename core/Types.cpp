/*
 * Names the core types to a type table, from one function that the start-up code has to call. The
 * types travel as template arguments, so the list is fixed at compile time and a header that
 * declares each of them has to be included above. No object of these types is made here; the table
 * is the only thing passed in.
 */
#include "core/Types.h"

#include "core/AssetComponents.h"
#include "core/ColorPalette.h"
#include "core/Components.h"
#include "core/Guid.h"
#include "core/LocalizationConfig.h"
#include "core/Ranges.h"
#include "core/Speed.h"
#include "core/TimeComponents.h"
#include "core/TransformComponents.h"
#include "core/ViewComponents.h"
#include "core/types/TypeTable.h"

namespace Drovix {

void AddCoreTypes(TypeTable& p_types) {
    p_types.Add<Id, Destroyed, CascadeDestroyed, IgnoreCascadeDestroyFilter, CreatorRef, Parent, ParentBackup, Inactive,
                InterpolatePosition, InterpolateRotation, CreateEntities, EntitiesCreated, ExcludeFromBackup,
                LastBackup, FramerateInfo>();
    p_types.Add<Speed, Acceleration, FloatRange, IntRange, UshortRange, ColorPalette, Guid>();
    {
        using namespace Times;
        // The using directive ends with its block, so short names such as Time, Tick or Timer
        // can't clash with those of the blocks below.
        p_types.Add<Duration, DayTime, TimeRange, Tick, LocalTick, Time, CreationTick, Timer, TimerFinished,
                    PausedTimer, Lifetime>();
        p_types.Add<Steps::OneMinute, Steps::FiveMinutes, Steps::TenMinutes, Steps::ThirtyMinutes>();
    }
    {
        using namespace Assets;
        p_types.Add<PrefabAssetId, PrefabAssetRequest, PrefabAsset, SceneAssetRequest>();
    }
    {
        using namespace Templates;
        p_types.Add<EntityTemplateInstance, EntityTemplateLoading, EntityTemplatePrefab, EntityTemplateInstanceSetup>();
    }
    {
        using namespace Views;
        p_types.Add<ClientViewPrefab, ServerViewPrefab, ShouldLoadView, DistanceView, ViewPrefabLoading,
                    ViewPrefabInstance>();
        // Scenes is written out because the directive above opens Views but none of the namespaces
        // nested in it.
        p_types.Add<Scenes::ClientViewScene, Scenes::ServerViewScene, Scenes::ViewSceneInstance>();
    }
    p_types.Add<Transforms::Position, Transforms::Rotation>();
    p_types.Add<Localization::LocalizationConfigComponent>();
}

}
