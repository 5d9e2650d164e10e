// The test that plays: real services and a server, and a client off screen that only fingers and keys touch. Each stop
// leaves a picture in pictures/ beside the program. If you add a stop, look at its picture.
#pragma once
#include <regex>

#include "core/assets/AssetLoad.h"
#include "core/components/Components.h"
#include "core/localization/TermTable.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/world/Episodes.h"
#include "data/world/Teams.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/devices/Shaders.h"
#include "engine/input/Screen.h"
#include "engine/render/Pixels.h"
#include "gameplay/realm/RealmUtil.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/ShaderPreparation.h"
#include "tests/TestEpisode.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"

namespace Drovix {

class Tour : public testing::Test, public TestHands {
protected:
    /// The pictures show the best quality, as on most phones. Otherwise the quality would depend on how busy the
    /// machine is.
    explicit Tour(std::vector<AnyComponent> p_configs = TestMatch::ConfigsWithRealm()) : Online(std::move(p_configs)) {
        Rendering::GraphicSettingsUtil::SaveQuality(Rendering::EGraphicQuality::High);
        Rendering::GraphicSettingsUtil::SaveAdaptativeGraphics(false);
    }

    /// TOUR_SCREEN=2400x1080 shows what a phone does. With TOUR_LANGUAGE=French the pictures show what is authored in
    /// that language; texts that code has written before that stay in the language of the tests.
    static void SetUpTestSuite() {
        Vector2Int size;
        const char* screen = std::getenv("TOUR_SCREEN");
        if (screen && std::sscanf(screen, "%dx%d", &size.X, &size.Y) == 2) Engine::Screen::SetSize(size);
        Engine::Display::OpenOffScreen();
    }
    /// The game builds its shaders behind the first loading screen, so it must know them.
    static void TearDownTestSuite() {
        const std::vector<std::string> known = Rendering::KnownShaders();
        for (const std::string& shader : Engine::Shaders::Built())
            EXPECT_TRUE(std::ranges::count(known, shader)) << "content/shaders/Programs.txt lacks " << shader;
    }
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }

    /// Saves a picture of what the player sees.
    Engine::Pixels Draw(const std::string& p_name) {
        const std::string usual = Localization::TermTable::CurrentLanguage();
        const char* language = std::getenv("TOUR_LANGUAGE");
        const Replaced spoken(Localization::TermTable::SetCurrentLanguage, usual, language ? language : usual);
        // Art is loaded when it is first drawn.
        do {
            Engine::Graphics::DrawFrame();
            RunTicks(1);
        } while (Assets::FinishLoads());
        const Engine::Pixels picture = Engine::Graphics::TakePicture();
        const auto folder = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
        std::filesystem::create_directories(folder);
        Engine::SavePng(picture, folder / (p_name + ".png"));
        return picture;
    }
    /// Fails for an error in the log, a term in place of its text, a text that overflows, and an empty picture.
    void Stop(const std::string& p_name) {
        SCOPED_TRACE("at the stop " + p_name);
        const Engine::Pixels picture = Draw(p_name);
        EXPECT_LT(std::ranges::count(picture.Values, picture.Values.front()), std::ssize(picture.Values) / 2);
        static const std::regex TERM(R"([A-Z]\w+\.[A-Z]\w+)");
        for (const Engine::VisibleText& text : Engine::VisibleTexts()) {
            EXPECT_FALSE(text.Overflows) << text.Text;
            EXPECT_FALSE(std::regex_match(text.Text, TERM)) << text.Text;
        }
        EXPECT_EQ(Online.Match().Errors(), "");
    }

    /// Checks that each of these sounds has been played since the test began.
    static void ExpectHeard(std::initializer_list<std::string> p_sounds) {
        for (const std::string& sound : p_sounds) EXPECT_TRUE(HasHeard(sound)) << sound;
    }
    static bool HasHeard(const std::string& p_sound) { return SourceOf(p_sound); }
    /// The sound counts as not played until it is played again.
    static void Forget(const std::string& p_sound) {
        while (Engine::Object* source = SourceOf(p_sound)) source->Destroy();
    }

    /// Ann signs in and arrives in the hub.
    void Arrive() {
        Online.AddPlayer("Ann");
        AwaitHub();
    }
    void AwaitHub() {
        WAIT(Online, Engine::FindTouchable("Profile").has_value());
        WAIT(Online, !IsLoading());
        RunTicks(30);
    }

    /// Ann arrives if she has not, presses Play, and stands in her base in a running match.
    void EnterMatch() {
        if (!Engine::FindTouchable("Profile")) {
            ASSERT_NO_FATAL_FAILURE(Arrive());
        }
        ASSERT_NO_FATAL_FAILURE(JoinLine());
        AwaitMatch();
    }
    void JoinLine() {
        ASSERT_NO_FATAL_FAILURE(AwaitDeck());
        RunTicks(60);  // the key waits until the player has seen the town
        Hold({Engine::EKey::Enter});
        WAIT(Online, Player().Has<Episodes::InWaitingLine>());
    }
    /// Deck and team come after the player, and Play needs both.
    void AwaitDeck() {
        const auto hasFullDeck = [this] {
            const GameEntity* deck = Client().game.Find<Indices::CardsDeck>(IdOf(Player()));
            const size_t full = Client().config.Unique<Cards::CardsConfigComponent>().DeckSize;
            return deck && deck->Get<Cards::CardsDeck>().Cards.size() == full;
        };
        WAIT(Online, hasFullDeck());
        WAIT(Online, Player().Has<Teams::TeamRef>());
    }
    void AwaitMatch() {
        // The services wait some seconds for more players.
        Online.Services.Skip(std::chrono::seconds(10));
        WAIT(Online, HasArrived(Player()));
        RunTicks(15);
        ASSERT_NO_FATAL_FAILURE(AwaitSurroundings());
        RunTicks(30);
    }
    static bool IsLoading() { return Shows(Localization::TermTable::Translate({"Common.Loading"})); }
    /// Waits until the client shows the part of the world in which its player is.
    void AwaitSurroundings() {
        WAIT(Online, Realms::RealmUtil::IsCurrentTileLoaded(Client().game));
        WAIT(Online, !IsLoading());
    }

    /// Call this before Ann arrives. It adds another player of her faction to the hub, whose client is neither seen nor
    /// touched, and plays by its `Inputs`. So no cinematic plays there, and the player stays in it until the test ends
    /// it: see `CinematicStop`.
    Contexts& AddCompanion(const std::string& p_name) {
        const std::string ann = Online.IdOf("Ann"), other = Online.IdOf(p_name);
        {
            Services::Call call(Online.Services.Store());
            call.Db.Run("UPDATE users SET faction = (SELECT faction FROM users WHERE id = ?) WHERE id = ?",
                        {ann, other});
            call.Commit();
        }
        Contexts& client = Online.AddPlayer(p_name);
        AwaitHub();
        PutAway(client);
        ++m_companions;
        return client;
    }

    static constexpr Vector3 ANNS_PLACE{-607, 0.3f, -611};  // in the village, away from its pins
    void Place(const GameEntity& p_player, Vector3 p_place, float p_heading) {
        CreateCommand<Transforms::Teleport>(Online.Server(), {p_place, Quaternion::FromEuler({0, p_heading, 0})},
                                            IdOf(p_player));
        RunTicks(15);
    }
    Vector3 GroundBelow(Vector3 p_place) {
        const LayerMask walkable = Online.Server().config.Unique<Physics::LayersConfigComponent>().WalkableLayers;
        return DrovPhysics(Online.Server()).Raycast(p_place + UP * 10, -UP, 20, {walkable}).value().Point;
    }
    Contexts& Client() { return Online.Match().Client(m_companions); }
    /// The player's entity on the server.
    GameEntity& Player(const std::string& p_name = "Ann") {
        return *Online.Server().game.Find<Indices::PlayerByUser>(Online.IdOf(p_name));
    }

    TestOnline Online;

private:
    static Engine::Object* SourceOf(const std::string& p_sound) {
        for (const auto& scene : Engine::Scene::All())
            if (Engine::Object* source = scene->FindObject("EngineSound - " + p_sound)) return source;
        return nullptr;
    }

    int m_companions = 0;
};

}
