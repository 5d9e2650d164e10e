/*
 * Hands the core component and value types to the type table that the caller passes in. Types.h
 * declares TypeTable by name only, so its full definition and the headers of the listed types are
 * included here. Types travel as template arguments, so a name that no longer exists stops the
 * build. Each using directive has a block of its own, which keeps the short names of one namespace
 * out of the next group.
 */
#include "core/components/Types.h"

#include "core/base/Guid.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/LastId.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/localization/LocalizationConfig.h"
#include "core/math/ColorPalette.h"
#include "core/math/Ranges.h"
#include "core/math/Speed.h"
#include "core/types/TypeTable.h"

namespace Drovix {

void AddCoreTypes(TypeTable& p_types) {
    p_types.Add<Id, Destroyed, CascadeDestroyed, IgnoreCascadeDestroyFilter, CreatorRef, Parent, ParentBackup, Inactive,
                InterpolatePosition, InterpolateRotation, CreateEntities, EntitiesCreated, ExcludeFromBackup,
                LastBackup, FramerateInfo, LastId>();
    p_types.Add<Speed, Acceleration, FloatRange, IntRange, UshortRange, ColorPalette, Guid>();
    {
        using namespace Times;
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
        p_types.Add<EntityTemplateInstance, EntityTemplateLoading, EntityTemplatePrefab, EntityTemplateInstanceSetup,
                    LostTemplateComponents>();
    }
    {
        using namespace Views;
        // Together with the three scene types in the next call, these are all the structs of
        // ViewComponents.h. The list is kept by hand: a struct added there has to be named here
        // too.
        p_types.Add<ClientViewPrefab, ServerViewPrefab, ShouldLoadView, DistanceView, ViewPrefabLoading,
                    ViewPrefabInstance>();
        p_types.Add<Scenes::ClientViewScene, Scenes::ServerViewScene, Scenes::ViewSceneInstance>();
    }
    p_types.Add<Networking::Snapshots::Authority, Networking::Time::ServerTick, Networking::Time::PredictionDuration>();
    p_types.Add<Transforms::Position, Transforms::Rotation>();
    p_types.Add<Localization::LocalizationConfigComponent>();
}

}
