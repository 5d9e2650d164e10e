/*
 * Creates the tiles and objects that the content lists for the start, separately in the server and
 * the client of the process. CreateStartEntities without parameters leads: it reads the list once,
 * fills each role that exists, and then starts one coroutine per role. Each coroutine waits for
 * the views and logs what is shown. The entities must come first, since a coroutine that finds
 * nothing missing reports at once.
 */
#include "gameplay/realm/StartEntities.h"

#include "core/assets/AssetContent.h"
#include "core/base/CoroutineRunner.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/loop/GameRunner.h"
#include "engine/Clock.h"

namespace Drovix::Realms {

StartEntities ReadStartEntities() {
    const Assets::CatalogueEntry* asset = Assets::AllCatalogues().Find("StartEntities");
    return asset ? std::get<AnyComponent>(Assets::ReadAsset(*asset)).As<StartEntities>() : StartEntities();
}

static GameEntity& Create(Contexts& p_role, const AssetReference& p_template) {
    GameEntity& entity = p_role.game.CreateEntity();
    entity.Add<Templates::EntityTemplateInstance>({p_template.RuntimeKey()});
    return entity;
}

void CreateStartEntities(Contexts& p_role, const StartEntities& p_entities) {
    // Tiles ask for their view here. Objects get only a template, a position and a rotation.
    for (const AssetReference& tile : p_entities.Tiles) Create(p_role, tile).Set<Views::ShouldLoadView>(true);
    for (const StartObject& object : p_entities.Objects) {
        GameEntity& entity = Create(p_role, object.Template);
        entity.Add<Transforms::Position>({object.Position});
        entity.Add<Transforms::Rotation>({Quaternion::FromEuler(object.Rotation)});
    }
}

struct Shown {
    size_t Scenes = 0;
    size_t Objects = 0;
    size_t Missing = 0;  ///< entities without the view that they should have
};

static Shown WhatIsShown(GameContext& p_game) {
    Shown shown;
    for (const Entity* any : p_game.Entities()) {
        const auto& entity = static_cast<const GameEntity&>(*any);
        // Each entity counts once at most, and an existing view is looked for first. Otherwise, a
        // loaded tile would count as missing, because it still has `ShouldLoadView`.
        if (entity.Has<Views::Scenes::ViewSceneInstance>())
            ++shown.Scenes;
        else if (entity.Has<Views::ViewPrefabInstance>())
            ++shown.Objects;
        else if (entity.Has<Views::ShouldLoadView>() || (entity.Has<Templates::EntityTemplateInstance>() &&
                                                         !entity.Has<Templates::EntityTemplateInstanceSetup>()))
            ++shown.Missing;
    }
    return shown;
}

/// The role is null when the game has ended.
static Engine::Routine TellWhatIsShown(Contexts* const& p_role, const char* p_name) {
    constexpr double PATIENCE = 10;  // seconds
    const double end = Engine::SecondsSinceStart() + PATIENCE;
    // The role is a reference to the pointer in GameRunner, so every round sees its present value.
    // With a copy, the coroutine would go on using contexts that are gone. After the time limit,
    // it reports what there is.
    while (p_role && WhatIsShown(p_role->game).Missing > 0 && Engine::SecondsSinceStart() < end)
        co_await Engine::NextFrame();
    // The game may have ended during the last wait.
    if (!p_role) co_return;
    const auto [scenes, objects, missing] = WhatIsShown(p_role->game);
    JDebug::Log(Format("%s shows %zu scenes, %zu objects", p_name, scenes, objects));
    if (missing > 0) JDebug::LogWarning(Format("%s: entities without a view: %zu", p_name, missing));
}

void CreateStartEntities() {
    const StartEntities entities = ReadStartEntities();
    for (Contexts* role : {GameRunner::ServerContexts, GameRunner::ClientContexts})
        if (role) CreateStartEntities(*role, entities);
    // These must be GameRunner's own pointers and not `role` from the loop, because the coroutine
    // keeps the reference over many frames. For a role that doesn't exist, it ends without a log
    // entry.
    JCoroutine::Start(TellWhatIsShown(GameRunner::ServerContexts, "Server"));
    JCoroutine::Start(TellWhatIsShown(GameRunner::ClientContexts, "Client"));
}

}
