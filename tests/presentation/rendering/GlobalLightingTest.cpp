/*
 * Checks that the sun, fog and sky of the client follow the light set of the place where the
 * player is, hub or match, and that this can be suspended. The server changes the zone, ticks
 * carry the change to the client, and the engine's global light is compared with the authored set.
 * A second test measures how far the wind's clock moves over many short frames.
 */
#include "data/cinematics/Lighting.h"
#include "data/realm/Zones.h"
#include "data/world/Episodes.h"
#include "engine/render/Lighting.h"
#include "engine/render/Material.h"
#include "presentation/rendering/GlobalShaderProperties.h"
#include "tests/engine/TestScene.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Rendering {
namespace {

TEST(GlobalLighting, FollowsThePlayerBetweenHubAndMatchUnlessItIsTakenOver) {
    TestPlayers players;
    GameContext& game = players.Match.Client().game;
    // Names the parts of the light that differ from that set.
    const auto differences = [&](const GameEntity* p_set) {
        // Each comparison runs ten ticks first, so that a change on the server can reach the
        // client's light. An empty result means that all three parts match.
        players.Match.RunTicks(10);
        const Color zenith = Engine::Material::Named(*p_set->Get<Skybox>().Authored.Guid)->GetColor("_ZenithColor");
        std::string parts;
        if (Engine::DirectionalLight::Sun()->Get().Color != p_set->Get<Light>().Color) parts += "sun ";
        if (Engine::Lighting().FogColor != p_set->Get<Fog>().TopColor) parts += "fog ";
        if (Engine::Lighting().Sky->GetColor("_ZenithColor") != zenith) parts += "sky ";
        return parts;
    };
    const GameEntity *hub = game.UniqueEntity<HQLight>(), *match = game.UniqueEntity<ExplorationLight>();
    EXPECT_EQ(differences(match), "");
    // The two sets have to differ, or the later matches with the hub would prove nothing.
    EXPECT_NE(differences(hub), "");
    GameEntity& zone = players.Match.Server().game.CreateEntity();
    zone.Set<Episodes::HQ>(true);
    zone.Add<Zones::Zone>({{{-9, -9}, {9, -9}, {9, 9}, {-9, 9}}, {}, {1}, {}, 30});
    EXPECT_EQ(differences(hub), "");
    // While this is set, the light stays as it is: the zone stops being a hub below, yet the hub's
    // light remains.
    game.Set<PreventLightingComputation>(true);
    zone.Set<Episodes::HQ>(false);
    EXPECT_EQ(differences(hub), "");

    const auto day = Engine::Material::Named("DaySky"), evening = Engine::Material::Named("EveningSky");
    game.UniqueEntity<Sun>()->Add<SkyboxTransition>({*evening, *day, 0.5f});
    players.Match.RunTicks(1);
    // Halfway between the skies, the blue must be the mean of both. This blend works even while
    // the computation is prevented.
    EXPECT_NEAR(Engine::Lighting().Sky->GetColor("_ZenithColor").B,
                (day->GetColor("_ZenithColor").B + evening->GetColor("_ZenithColor").B) / 2, 0.01f);
    // Once released, the light catches up with the zone, which is no longer a hub.
    game.Set<PreventLightingComputation>(false);
    EXPECT_EQ(differences(match), "");
    EXPECT_EQ(players.Match.Errors(), "");
}

using WindTest = Engine::TestScene;

TEST_F(WindTest, TurnsAsFastAtAnyFrameRate) {
    GlobalShaderProperties::Init();
    // Shader globals outlast a test, so the clock is set to zero before measuring.
    Engine::ShaderGlobals().SetFloat("_WindTime", 0);
    const Replaced wind([](float p_frequency) { GlobalShaderProperties::SetWindProperties(p_frequency, 1); }, 0.0f,
                        0.3f);
    // 32 frames of 1/240 s make about 0.133 s, as long as 8 frames of 1/60 s. Rounding by frame
    // would show in the narrow tolerance.
    for (int frame = 0; frame < 32; ++frame) Engine::RunFrame(1 / 240.);
    EXPECT_NEAR(Engine::ShaderGlobals().GetFloat("_WindTime"), 0.2f, 1e-5f);
}

}
}
