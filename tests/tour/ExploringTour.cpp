/*
 * Leads one player through a single match away from the fighting: a landmark, sights, a container,
 * loot, a level, abilities, the map, a teleport and a knock-out. Steps change the server's game
 * and feed keys or fingers, then read the client's screen, its map and at times its entities.
 * Their order matters. The container leaves the loot that brings the level, and the map opened
 * after the pings stays open for the pinch and is closed there. The last step needs a second
 * container that is still shut.
 */
#include "core/assets/AssetsExtensions.h"
#include "core/assets/ContentFile.h"
#include "core/math/Random.h"
#include "data/meta/Abilities.h"
#include "data/meta/Leveling.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/RealmDesign.h"
#include "presentation/realm/map/MapFrame.h"
#include "tests/tour/QuietTour.h"

namespace Drovix {

using Engine::EKey;
using Leveling::PlayerExperience;

class ExploringTour : public QuietTour {
protected:
    GameContext& Game() { return Online.Server().game; }
    // The id must be one from the design, as the result is dereferenced without asking.
    GameEntity& Designed(const std::string& p_id) { return *Game().Find<Indices::GdId>(p_id); }
    // Goes through the view of the client's one MapUI at each call, so that view must exist by
    // then.
    Tracking::UI::MapControls& Map() {
        const auto& view = Client().uI.UniqueEntity<Tracking::UI::MapUI>()->Get<Views::ViewPrefabInstance>();
        return *view.Instance->Find<Tracking::UI::MapControls>();
    }

    void Discover() {
        const uint32_t mill = IdOf(Designed("MillLandmark"));
        // The id comes from the server's entity, but the question goes to the client's: what
        // counts is that the player's own game knows the landmark.
        const auto isKnown = [&] {
            return Client().game.Find<Indices::Id>(mill)->Is<Tracking::IdentifiedByLocalTeam>();
        };
        Put(Player(), {186, 15, 70}, 4);
        // Shows that the landmark starts unknown, so the later wait proves a discovery.
        EXPECT_FALSE(isKnown());
        RunTicks(10);
        Stop("landmark-unknown");
        // The name stays for three seconds, in which a busy machine does little. So the test waits for nothing before.
        Teleport(Player(), {184, 15, 81}, 12);
        ASSERT_TRUE(Until([&] { return Shows("Mill Road"); }));
        Engine::Feed::Press(EKey::X);
        ASSERT_TRUE(Until([&] { return Shows("Attack!"); }));
        RunTicks(15);
        const std::vector<Engine::VisibleText> texts = Engine::VisibleTexts();
        const auto place = std::ranges::find(texts, "Mill Road", &Engine::VisibleText::Text);
        ASSERT_NE(place, texts.end());
        // Both the name and the attack sign are up now. Every text is held against the name,
        // except those of the name's own element, which would overlap themselves.
        for (const Engine::VisibleText& text : texts)
            EXPECT_TRUE(text.Element == place->Element || !text.Pixels.Overlaps(place->Pixels)) << text.Text;
        Engine::Feed::Release(EKey::X);
        ASSERT_TRUE(Until(isKnown));
        RunTicks(10);
        Stop("landmark-discovered");
    }

    void SeeTheSights() {
        const struct {
            const char* Name;
            Vector3 From, At;
        } sights[] = {{"sight-waterfall", {247, 15, 70}, {270, 19, 50}},
                      {"sight-field", {193, 15, 108}, {176, 16, 120}},
                      {"sight-camp", {119, 15, 184}, {114, 15.5f, 177}}};
        for (const auto& [name, from, at] : sights) {
            Put(Player(), from, 0);
            LookAt(at);
            RunTicks(60);
            Stop(name);
        }
    }

    // Hands the chest back through the parameter, because fatal assertions work just in functions
    // that return void. Opened containers carry DroppedLoot and are passed over, so a second call
    // finds another one. If several are left, the last wins.
    void GoToAContainer(GameEntity*& p_chest) {
        for (GameEntity& one : Game().Find<Indices::PoIRef>(IdOf(Designed("Mill"))))
            if (one.Has<Loots::LootContainerRarity>() && !one.Has<Loots::DroppedLoot>()) p_chest = &one;
        ASSERT_TRUE(p_chest);
        Put(Player(), PlaceOf(*p_chest) + p_chest->Get<Transforms::Rotation>().Value * Vector3{1.2f, 0, 3.2f}, 0);
        LookAt(PlaceOf(*p_chest) + UP * 0.7f);
        ASSERT_TRUE(Until([&] { return Shows("Hold to open"); }));
    }

    void OpenAContainer() {
        GameEntity* chest = nullptr;
        ASSERT_NO_FATAL_FAILURE(GoToAContainer(chest));
        // A range from 3 to 3 leaves nothing to chance, so the count below can be exact.
        chest->Change<Loots::LootContainer>([](auto& p_table) { p_table.NumberOfDropRange = {3, 3}; });
        ASSERT_TRUE(Until([&] { return !Shows("Mill Road"); }));
        Stop("container-closed");
        // A hold of 30 ticks must leave the chest shut, and the next one of 50 must open it.
        Hold({EKey::E}, 30);
        EXPECT_FALSE(chest->Has<Loots::DroppedLoot>()) << "it takes the container's time, not that of the pin";
        Hold({EKey::E}, 50);
        // Counts all the loot there is, not just this chest's, so no earlier step may leave any
        // lying about. That is why CompareLoot comes later.
        ASSERT_EQ(All(AllOf<Loots::Loot>()).size(), 3u);
        RunTicks(20);
        Stop("container-opened");
        LookAt(PlaceOf(*chest) + UP);
        // Walks straight at the chest for 60 ticks. Ending closer than 0.7 would mean that it
        // doesn't block the way.
        Hold({EKey::W}, 60);
        EXPECT_GT(Distance(PlaceOf(Player()), PlaceOf(*chest)), 0.7f) << "nobody walks through it";
    }

    /// Shows the kinds of loot side by side: a player should tell them apart at a glance.
    void CompareLoot() {
        const Vector3 middle{56.5f, 15, 176};
        std::vector<GameEntity*> shown;
        // Places one template on the ground at an offset from the middle and remembers it, so that
        // the whole show can be taken away at the end.
        const auto show = [&](const std::string& p_template, float p_x, float p_z) {
            GameEntity& entity = AddEntityTemplateInstance(Game().CreateEntity(), AssetReference{p_template});
            entity.Add<Transforms::Position>({GroundBelow(middle + Vector3{p_x, 0, p_z})});
            shown.push_back(&entity);
        };
        // Four kinds, 2.1 apart and centred: x runs -3.15, -1.05, 1.05, 3.15. The six tiers below
        // do the same with 1.3, from -3.25 to 3.25, in a row 2 nearer to the player.
        for (const int32_t kind : {0, 1, 2, 3})
            show("LootContainer" + std::string(NameOf(static_cast<Loots::ELootContainerRarity>(kind))),
                 2.1f * kind - 3.15f, 0);
        for (const int32_t tier : {0, 1, 2, 3, 4, 5})
            show("Loot" + std::string(NameOf(static_cast<Loots::ELootTier>(tier))), 1.3f * tier - 3.25f, -2);
        Put(Player(), middle + Vector3{0, 0, -6.5f}, 0);
        LookAt(GroundBelow(middle) + UP * 0.6f);
        RunTicks(30);
        Stop("loot-of-all-tiers");
        for (GameEntity* entity : shown) entity->Set<Destroyed>(true);
    }

    void GainALevel() {
        // Five short of the 250, so a single piece of loot is enough for level 2.
        Player().Replace<PlayerExperience>({1, 245, 250});
        // Takes the place as a copy, since the loot itself is picked up below. OpenAContainer must
        // have dropped some before.
        const Vector3 item = PlaceOf(*All(AllOf<Loots::Loot>())[0]);
        Put(Player(), item + Vector3{-2, 0, 1}, 0);
        LookAt(item + UP * 1.5f + Vector3{0.6f, 0, 1.2f});
        RunTicks(10);
        Stop("loot-beside-buttons");
        LookAt(item + UP);
        Hold({EKey::E});
        ASSERT_TRUE(Until([&] { return Shows("Level up!"); }));
        EXPECT_EQ(Player().Get<PlayerExperience>().Level, 2);
        Stop("level-gained");
        ASSERT_TRUE(Until([&] { return Engine::FindTouchable("ChooseCard").has_value(); }));
    }

    void UseAbilities() {
        Put(Player(), {130, 15, 130}, 45);
        // The key brings up the ability with buttons to attack and to stop; the mouse button below
        // then uses it, and the wait for 0:18 shows that its cooldown runs.
        Hold({EKey::Digit1});
        ASSERT_TRUE(Until([&] { return Engine::FindTouchable("Attack").has_value(); }));
        ASSERT_TRUE(Until([&] { return Engine::FindTouchable("Stop").has_value(); }));
        RunTicks(15);
        Stop("ability-grenade");
        Hold({EKey::MouseLeft});
        ASSERT_TRUE(Until([&] { return Shows("0:18"); }));
        Hold({EKey::Digit2});
        EXPECT_TRUE(Shows("Damage +30"));
        Stop("ability-cooling-down");
    }

    void PingAndReadTheMap() {
        // Seen from 130, 130 this point lies 22 along x and 20 along z, a turn of about 48
        // degrees. The map is expected to have that same rotation below.
        LookAt({152, 14, 150});
        Hold({EKey::Q});
        ASSERT_TRUE(Until([&] { return Shows("Ann marked a place"); }));
        Stop("ping");
        // With the one above these make three pings, after which the button must refuse for a
        // while.
        for (int ping = 2; ping <= 3; ++ping) Hold({EKey::Q});
        ASSERT_TRUE(Until([&] { return !Engine::FindTouchable("Ping")->IsInteractable; }));
        Stop("ping-must-wait");
        EXPECT_NEAR(Map().Rotation(), 48, 2);
        Hold({EKey::M});
        for (const char* place : {"Mill Road", "Campsite", "Old Quarry"})
            ASSERT_TRUE(Until([&] { return Shows(place); })) << place;
        RunTicks(10);
        Stop("map");
        const Rect baked =
            Assets::ReadContentFile<GD::RealmDesign>(Assets::AllCatalogues().Find("RealmDesign")->File).MapArea;
        const auto& bounds = *Map().Owner().Find<Tracking::UI::MapBounds>();
        EXPECT_EQ(bounds.GetWorldPosition({0, 0}), (Vector2{baked.X, baked.Y}));
        // An x of 1.2 lies beyond the map and must give the same edge as 1, so places outside are
        // held to the border.
        EXPECT_EQ(bounds.GetWorldPosition({1.2f, 1}), (Vector2{baked.XMax(), baked.YMax()}));

        const float zoom = Map().Zoom();
        Tap("Focus");
        EXPECT_GT(Map().Zoom(), zoom);
        const Vector2 before = Map().NormalizedPosition();
        Stop("map-selection");
        // The finger drags the map by the marker, and that doesn't count as a click on it.
        const Vector2 outwards = before - Vector2{0.5f, 0.5f};
        Drag(Engine::FindTouchable("Focus")->Point, outwards * (100 / outwards.Length()), 3);
        EXPECT_LT(Distance(Map().NormalizedPosition(), {0.5f, 0.5f}), Distance(before, {0.5f, 0.5f}) - 0.02f);
    }

    void PinchAndTeleport() {
        const Rect frame = Engine::PartOf<Engine::RectTransform>(Map().Owner(), "Frame").WorldRect();
        const auto onMap = [&](float p_x, float p_y) {
            return Vector2{frame.X + frame.Width * p_x, frame.Y + frame.Height * p_y};
        };
        // Remembers which spot of the map lies under the fingers' midpoint. Zooming must keep it
        // there, which is checked after the pinch.
        const Vector2 middle = onMap(0.6f, 0.41f), grabbed = *Map().TryGetNormalizedPosition(middle);
        // Each finger stands this far from the midpoint, so the gap goes from 60 to 240 pixels.
        // The first distance comes twice, which lets the fingers rest for a tick before they part.
        for (const float apart : {30, 30, 60, 120}) {
            for (const int finger : {0, 1}) Engine::Feed::Touch(finger, middle + Vector2{finger ? apart : -apart, 0});
            RunTicks(1);
        }
        for (const int finger : {0, 1}) Engine::Feed::Lift(finger);
        RunTicks(15);
        EXPECT_EQ(Map().Zoom(), 3);
        EXPECT_LT(Distance(*Map().TryGetNormalizedPosition(middle), grabbed), 0.005f);

        Tap("CenterMap");
        const Vector2 meadow = onMap(0.68f, 0.56f);
        // A drag by nothing is a tap. The same tap is made before and after Ann gets her rights,
        // and just the second may offer the teleport.
        Drag(meadow, {});
        EXPECT_FALSE(Shows("Teleport there?"));
        // Server and client each have their own dB, and the record is written to both, so the two
        // sides agree on what Ann may do.
        for (Contexts* role : {&Online.Server(), &Client()}) {
            auto record = *DB::UserDBUtil::Find(role->dB, Online.IdOf("Ann"));
            record.Perms = "Admin";
            DB::Upsert(role->dB, record);
        }
        Drag(meadow, {});
        Stop("map-teleport");
        Tap("ConfirmTeleport");
        // The player has stood near x 130 since the abilities, so more than 200 proves the jump.
        EXPECT_GT(PlaceOf(Player()).X, 200);

        Hold({EKey::M});
        ASSERT_TRUE(Until([&] { return !Shows("Mill Road"); }));
        ASSERT_TRUE(Until([&] { return Shows("N"); }));
    }

    void FallBesideAContainer() {
        GameEntity* chest = nullptr;
        // Waits for the prompt first, so that its absence below comes from the knock-out and not
        // from standing in the wrong place.
        ASSERT_NO_FATAL_FAILURE(GoToAContainer(chest));
        Player().Replace<Combat::Damages::CurrentHealth>({0});
        ASSERT_TRUE(Until([&] { return Player().Has<Combat::Damages::KnockedOut>(); }));
        RunTicks(15);
        EXPECT_FALSE(Shows("Hold to open")) << "the server opens nothing for a player who is knocked out";
    }
};

TEST_F(ExploringTour, OffTheLane) {
    // Seeded before the match begins, so that its draws from Random start alike in each run.
    Random::Seed(3);
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    ASSERT_NO_FATAL_FAILURE(Discover());
    ASSERT_NO_FATAL_FAILURE(SeeTheSights());
    ASSERT_NO_FATAL_FAILURE(OpenAContainer());
    ASSERT_NO_FATAL_FAILURE(GainALevel());
    ASSERT_NO_FATAL_FAILURE(CompareLoot());
    ASSERT_NO_FATAL_FAILURE(UseAbilities());
    ASSERT_NO_FATAL_FAILURE(PingAndReadTheMap());
    ASSERT_NO_FATAL_FAILURE(PinchAndTeleport());
    ASSERT_NO_FATAL_FAILURE(FallBesideAContainer());
    ExpectHeard({"PlaceEntered", "ChestHum", "ChestOpen", "LootPicked", "LevelGained", "GrenadeReady"});
    ExpectHeard({"SupershootReady", "Ping", "Notification"});
}

}
