/*
 * Checks which ambient sounds a client plays where its player stands, and how audio settings
 * travel from storage to the mixer and the server. Zones exist only on the client, while the
 * player is moved by the server, so ticks must pass before the client reacts. The settings test
 * saves, loads and then applies the values, because saving alone does not put them into the
 * client's game state.
 */
#include "core/device/KeyStore.h"
#include "data/audio/Voice.h"
#include "data/realm/Zones.h"
#include "engine/input/Feed.h"
#include "engine/sound/AudioListener.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/audio/AudioSettings.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Audio {

TEST(AudioZones, SoundWhileThePlayerIsInsideAndAreLoweredByBlockingZones) {
    TestPlayers players;
    const auto addZone = [&](float p_x) -> GameEntity& {
        GameEntity& zone = players.Match.Client().game.CreateEntity();
        // A square reaching 5 to each side of p_x: the zone at 50 covers x from 45 to 55.
        zone.Add<Zones::Zone>({{{p_x - 5, -5}, {p_x + 5, -5}, {p_x + 5, 5}, {p_x - 5, 5}}, {}, {2}, {p_x, 0}, 10});
        return zone;
    };
    GameEntity &here = addZone(0), &there = addZone(50);
    for (GameEntity* zone : {&here, &there}) {
        zone->Set<AudioZone>(true);
        zone->Add<SoundAssetRef>({{"WoodsAmbience"}, true});
    }
    addZone(0).Add<BlockingAudioZone>({0.5f});
    // Overlapping blocking zones multiply: the player stands in both, so 0.5 * 0.5 = 0.25. They
    // end at x = 6, so the zone at 50 keeps a factor of 1.
    addZone(1).Add<BlockingAudioZone>({0.5f});
    players.Match.RunTicks(10);
    EXPECT_TRUE(here.Is<AudioPlaying>());
    EXPECT_FALSE(there.Is<AudioPlaying>());
    EXPECT_EQ(here.Get<AudioVolumeModifier>().Factor, 0.25f);

    CreateCommand<Transforms::Teleport>(players.Match.Server(), {{50, 0.1f, 0}}, IdOf(players.OnServer()));
    players.Match.RunTicks(20);
    EXPECT_FALSE(here.Is<AudioPlaying>());
    EXPECT_TRUE(there.Is<AudioPlaying>());
    EXPECT_EQ(there.Get<AudioVolumeModifier>().Factor, 1);
}

TEST(AudioSettings, AreReadBackWithinTheirRangesAndReachTheMixer) {
    TestPlayers players;
    Contexts& client = players.Match.Client();
    const auto& config = client.config.Unique<AudioConfigComponent>();
    // 500 is beyond the range and is read back as 50, while 7.6 must keep its fraction.
    SaveAudioSettings({-20, 500, false, 7.6f, false});
    const AudioSettingsComponent read = LoadAudioSettings(config);
    EXPECT_EQ(read.VoiceChatVolume, 50);
    EXPECT_FALSE(read.VoiceChatActivated);
    EXPECT_EQ(read.TeamAttenuationVolume, 7.6f);
    client.game.ReplaceUnique(read);
    EXPECT_TRUE(
        players.Match.RunUntil([&] { return players.OnServer().Is<Voice::WalkieTalkie::WalkieTalkieMuted>(); }));
    EXPECT_TRUE(players.Match.RunUntil([] { return AudioManager::GroupVolume(EAudioGroupName::Master) == -20; }));
    // Values stored under version 0 are not taken over, so the volume is 0 again instead of -20.
    SettingsStore::SetInt("AudioSettings.Version", 0);
    EXPECT_EQ(LoadAudioSettings(config).GameVolume, 0);

    {
        // Losing the focus silences the listener. The end of the block gives the focus back, and
        // the volume must return with it.
        const Replaced focus(Engine::Feed::SetFocus, true, false);
        players.Match.RunTicks(3);
        EXPECT_EQ(Engine::AudioListener::Volume, 0);
    }
    players.Match.RunTicks(3);
    EXPECT_EQ(Engine::AudioListener::Volume, 1);
}

}
