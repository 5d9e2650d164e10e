/*
 * Plays with touches and text input alone, and checks that the buttons suit thumbs on a telephone.
 * One fixture goes from the title through the sign-up to the first shots and back to the hub, the
 * other tries what needs both hands in a match. Both have their own Stop, which measures the
 * reachable buttons before it passes on to Tour::Stop; where buttons may overlap or a hold is
 * under way, Tour::Stop is called directly. The steps of each test run in a fixed order and leave
 * the player ready for the next.
 */
#include "core/assets/AssetsExtensions.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/combat/AttackGate.h"
#include "engine/ui/RectTransform.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/pins/Pins.h"
#include "presentation/ui/widgets/Buttons.h"
#include "tests/tour/QuietTour.h"

namespace Drovix {

using namespace Combat::Weapon;
using Engine::FindTouchable;
using Transforms::Position, Transforms::Rotation;
namespace Feed = Engine::Feed;

namespace {

// Turns shares of the screen into pixels, for places as well as for distances, so that touches fit
// any resolution. At(0.15, 0.3) is (192, 216) on a screen of 1280 by 720.
Vector2 At(float p_x, float p_y) { return {p_x * Engine::Screen::Width(), p_y * Engine::Screen::Height()}; }

using NamedRects = std::vector<std::pair<std::string, Rect>>;

/// The buttons that a finger can reach now.
NamedRects Buttons() {
    NamedRects buttons;
    // A std::function, because the lambda calls itself. An inactive object ends the descent, so
    // nothing below it is collected.
    const std::function<void(const Engine::Object&)> collect = [&](const Engine::Object& p_object) {
        if (!p_object.IsActive()) return;
        for (const Engine::Object* child : p_object.Children()) collect(*child);
        const auto* rect = p_object.Find<Engine::RectTransform>();
        if (!rect || !p_object.Find<Drovix::UI::DrovButtonBase>()) return;
        // Only a button that is hit at its own center counts. One that is covered there by
        // something else is left out and so isn't measured.
        const Engine::Object* hit = Engine::ElementAt(Engine::CenterOf(rect->WorldRect()));
        if (hit && hit->IsBelow(p_object)) buttons.emplace_back(p_object.Name(), rect->WorldRect());
    };
    for (const auto& scene : Engine::Scene::All())
        for (const Engine::Object* root : scene->Roots())
            if (scene.get() != &Engine::Scene::Templates()) collect(*root);
    return buttons;
}

void ExpectFitForThumbs() {
    // A fingertip needs 7 mm. A telephone's screen is 70 mm and 720 units high, so that is 72 units, less a little for
    // rounding.
    constexpr float FINGERTIP = 71.5f;
    // Pixels per unit of a layout of 1280 by 720, where the tighter side decides. A screen of 2400
    // by 1080 gives the smaller of 1.875 and 1.5, so a button there needs 71.5 * 1.5, about 107
    // pixels.
    const float unit = std::min(Engine::Screen::Width() / 1280, Engine::Screen::Height() / 720);
    const NamedRects buttons = Buttons();
    for (auto button = buttons.begin(); button != buttons.end(); ++button) {
        const auto& [name, area] = *button;
        EXPECT_GE(std::min(area.Width, area.Height) / unit, FINGERTIP) << name;
        // Stops before the button itself, so that each pair is compared once and no button with
        // itself.
        for (auto other = buttons.begin(); other != button; ++other) {
            const Vector2 shared = Engine::SizeOf(Engine::Intersection(area, other->second)) / unit;
            // Only an overlap of at least 8 units in both directions fails. A strip of 200 by 5
            // units passes, since a finger hardly meets it.
            EXPECT_LT(std::min(shared.X, shared.Y), 8) << name << " lies on " << other->first;
        }
    }
}

/// The left thumb rests between the corner and the stick.
void ExpectNothingUnderTheRestingThumb() {
    const Vector2 stick = At(0.165f, 0.33f);
    for (const auto& [name, area] : Buttons()) {
        // The area runs from the corner to the middle of the stick. A button that merely touches
        // its edge shares a width or height of 0 and passes.
        const Vector2 shared = Engine::SizeOf(Engine::Intersection(area, {0, 0, stick.X, stick.Y}));
        EXPECT_LE(std::min(shared.X, shared.Y), 0) << name;
    }
}

}

/// Plays as on a telephone: without key or mouse, and text comes from the telephone's own keyboard.
class ThumbsTour : public Tour {
protected:
    ThumbsTour() : Tour(TestMatch::WithOnboarding(TestMatch::ConfigsWithRealm())) {}

    void Stop(const std::string& p_name) {
        ExpectFitForThumbs();
        Tour::Stop(p_name);
    }

    // Hides the PlaceOf that takes an entity, which is why Move reads the Position itself. It
    // throws when the button is missing or out of reach, so that the message names the button.
    Vector2 PlaceOf(const std::string& p_button) {
        const auto found = FindTouchable(p_button);
        if (!found) throw std::runtime_error("No finger reaches " + p_button);
        return found->Point;
    }
    // A drag without a distance: the finger stays on the button for that many ticks.
    void Press(const std::string& p_button, int p_ticks) { Drag(PlaceOf(p_button), {}, p_ticks); }
    void Enter(std::string_view p_field, const std::string& p_text) {
        Tap(p_field);
        Feed::Type(p_text);
        RunTicks(3);
    }

    // Reads the server's state, not the client's. The player has to hold a weapon, since the
    // pointer isn't checked.
    GameEntity& Weapon() { return *Combat::WeaponUtil::GetCurrentWeapon(Online.Server().game, Player()); }

    void AddPin(const std::string& p_template, Vector2 p_place) {
        UIEntity& pin = AddEntityTemplateInstance(Client().uI.CreateEntity(), AssetReference{p_template});
        const Vector2 inViewport{p_place.X / Engine::Screen::Width(), p_place.Y / Engine::Screen::Height()};
        // Puts the pin into the world 3.5 units in front of the camera, at the point that appears
        // at p_place on the screen. It fits only as long as the camera stays as it is.
        Pins::MovePin(pin, Cameras::PlayerCamera::Instance->ViewportToWorld({inViewport.X, inViewport.Y, 3.5f}));
    }

    void SignUp();
    void ReachButtonsBeforePins();
    void Move();
    void Fight();
};

void ThumbsTour::SignUp() {
    const auto [email, password] = Online.Services.Player("Ann");
    const std::string ann = Online.IdOf("Ann");
    {
        // An account that nobody has used.
        Services::Call call(Online.Services.Store());
        // Without a name and an avatar, the client asks for both after the sign-in. The steps
        // below go through those screens, so they need this account to be empty before the client
        // starts.
        call.Db.Run("UPDATE users SET name = '' WHERE id = ?", {ann});
        call.Db.Run("UPDATE avatars SET record = NULL WHERE user = ?", {ann});
        call.Commit();
    }
    Online.AddClient(true);
    WAIT(Online, FindTouchable("Play").has_value());
    // Runs until the curtain is up.
    for (int i = 0; i < 5; ++i) Assets::FinishLoads(), RunTicks(8);
    Stop("thumbs-title");
    Tap("Play");
    WAIT(Online, FindTouchable("Accept").has_value());
    RunTicks(15);
    Tap("Accept");
    WAIT(Online, FindTouchable("Email").has_value());
    Stop("thumbs-sign-in");
    Enter("Email", email);
    Enter("Password", password);
    Tap("SignIn");
    WAIT(Online, FindTouchable("I promise").has_value());
    Tap("I promise");
    WAIT(Online, FindTouchable("hair_ponytail").has_value());
    WAIT(Online, !Shows("Loading…"));
    Tap("hair_ponytail");
    Stop("thumbs-avatar");
    Tap("That's me!");
    WAIT(Online, Shows("Choose your name"));
    WAIT(Online, !Shows("Loading…"));
    RunTicks(30);
    Enter("NameField", "Ann");
    Stop("thumbs-name");
    Tap("Validate");
    AwaitHub();
    Stop("thumbs-hub");
}

void ThumbsTour::ReachButtonsBeforePins() {
    // Taken before the pins are there, because one of them is laid on this very place. The touch
    // below goes to the place and not to the name, so the settings open only if the button wins
    // over the pin.
    const Vector2 settings = PlaceOf("Settings");
    AddPin("HoldPin", At(0.5f, 0.6f));
    AddPin("TapPin", settings);
    RunTicks(20);
    Stop("thumbs-pins");
    Drag(settings, {});
    EXPECT_TRUE(Shows("Log out"));
    Stop("thumbs-settings");
    Tap("Back");
    WAIT(Online, !Shows("Log out"));
}

void ThumbsTour::Move() {
    const auto place = [this] { return Player().Get<Position>().Value; };
    const auto heading = [this] { return AnglesOf(Player()).Y; };
    const auto pose = [this] { return Player().Get<Avatars::Animation::AvatarPose>().Current; };
    const Vector3 start = place();
    const float looked = heading();
    Drag(At(0.15f, 0.3f), At(0, 0.2f), 40);
    EXPECT_GT(Distance(place(), start), 2) << "the stick";
    Drag(At(0.6f, 0.55f), At(-0.1f, 0), 5);
    // The remainder brings the difference into -180 to 180 degrees, so that a turn across north is
    // measured rightly. From 350 to 10 the plain difference is -340, and the remainder is 20.
    EXPECT_GT(std::abs(std::remainder(heading() - looked, 360.f)), 10) << "the looking finger";
    Tap("Crouch");
    EXPECT_EQ(pose(), Avatars::Animation::EPose::Crouch);
    Tap("Crouch");
    EXPECT_EQ(pose(), Avatars::Animation::EPose::Stand);
    const float ground = place().Y;
    // The finger is put down and lifted by separate calls, so that the height can be read in the
    // middle of the jump. The 30 ticks afterwards give her time to land before the fight.
    Feed::Touch(0, PlaceOf("Jump"));
    RunTicks(10);
    EXPECT_GT(place().Y, ground + 0.5f);
    Feed::Lift(0);
    RunTicks(30);
}

void ThumbsTour::Fight() {
    const auto shots = [this] { return Weapon().Get<WeaponMagazine>().Current; };
    // The magazine has to be full here, because the wait after the reload expects exactly this
    // count again.
    const auto full = shots();
    Stop("thumbs-match");
    ExpectNothingUnderTheRestingThumb();
    Press("Focus", 30);
    EXPECT_LT(shots(), full);
    Tap("Reload");
    EXPECT_TRUE(Weapon().Has<WeaponReloading>());
    WAIT(Online, shots() == full);
}

TEST_F(ThumbsTour, FromTheTitleToTheFirstShotsAndBack) {
    ASSERT_NO_FATAL_FAILURE(SignUp());
    ASSERT_NO_FATAL_FAILURE(ReachButtonsBeforePins());
    ASSERT_NO_FATAL_FAILURE(AwaitDeck());
    Tap("Play");
    WAIT(Online, Player().Has<Episodes::InWaitingLine>());
    ASSERT_NO_FATAL_FAILURE(AwaitMatch());
    // Makes the bots on the server inactive, so that none of them disturbs the checks of moving
    // and shooting.
    for (GameEntity& bot : Online.Server().game.GetGroup(AllOf<AI::PlayerBot, Players::Player>()))
        bot.Set<Inactive>(true);
    Move();
    ASSERT_NO_FATAL_FAILURE(Fight());
    // Ends the match for her at once, so that the results can be seen without playing to the end.
    Player().Add<Episodes::EpisodeGameOver>({true});
    WAIT(Online, FindTouchable("Continue").has_value());
    Tap("Continue");
    WAIT(Online, FindTouchable("Back to the village").has_value());
    Stop("thumbs-results");
    Tap("Back to the village");
    AwaitHub();
}

/// A thumb covers so much of a telephone above the place that it touches: 10 of 70 mm.
constexpr float THUMB = 0.14f;

/// Tests the things in a match that need both hands.
class ThumbsMatchTour : public QuietTour {
protected:
    void Stop(const std::string& p_name) {
        ExpectFitForThumbs();
        Tour::Stop(p_name);
    }
    Vector2 PlaceOfButton(const std::string& p_name) { return Engine::FindTouchable(p_name).value().Point; }
    GameEntity& Weapon() { return *Combat::WeaponUtil::GetCurrentWeapon(Online.Server().game, Player()); }
    // Without a weapon in hand this is simply false, so it can be asked again and again during a
    // swap.
    bool Holds(const std::string& p_weapon) {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Online.Server().game, Player());
        return weapon && weapon->Get<Templates::EntityTemplateInstance>().Id == p_weapon;
    }

    void FightOnTheRun();
    void SwapTheWeapon();
    void ReadTheMap();
    void HelpAFriendUp();
};

/// One thumb walks, the other one fires and aims.
void ThumbsMatchTour::FightOnTheRun() {
    const Vector3 place = PlaceOf(Player());
    const float heading = AnglesOf(Player()).Y;
    const auto shots = Weapon().Get<WeaponMagazine>().Current;
    const Vector2 stick = At(0.15f, 0.3f), trigger = PlaceOfButton("Focus");
    Feed::Touch(0, stick);
    Feed::Touch(1, trigger);
    // Both fingers first rest where they touched, so that the movement after this starts from the
    // stick and from the trigger.
    RunTicks(2);
    Feed::Touch(0, stick + At(0, 0.2f));
    for (int step = 1; step <= 30; ++step) {
        // Moves the aiming finger left by 0.004 of the width per tick, 0.12 in all, which is about
        // 154 pixels of 1280. Finger 0 isn't touched again and so keeps the stick pushed all the
        // while.
        Feed::Touch(1, trigger - At(0.004f, 0) * static_cast<float>(step));
        RunTicks(1);
    }
    Stop("thumbs-on-the-run");
    EXPECT_GT(Distance(PlaceOf(Player()), place), 1.5f);
    EXPECT_GT(std::abs(std::remainder(AnglesOf(Player()).Y - heading, 360.f)), 10);
    EXPECT_LT(Weapon().Get<WeaponMagazine>().Current, shots);
    for (const int finger : {0, 1}) Feed::Lift(finger);
    RunTicks(15);
}

void ThumbsMatchTour::SwapTheWeapon() {
    for (const GameEntity* station : All(AllOf<Input::WeaponSwapper>())) {
        if (station->Get<Input::WeaponSwapper>().WeaponRef != ObjectReference{"Slingshot"}) continue;
        // The offset is turned with the station, so that she stands at the same side of it
        // whatever its heading is. If no station offers the Slingshot, she isn't moved, and the
        // wait for the text below fails.
        Put(Player(), PlaceOf(*station) + station->Get<Rotation>().Value * Vector3{0.4f, 0, 2.7f}, 0);
        LookAt(PlaceOf(*station) + UP * 1.1f);
        break;
    }
    ASSERT_TRUE(Until([&] { return Shows("Hold to swap"); }));
    RunTicks(15);
    Stop("thumbs-station");
    Feed::Touch(0, PlaceOfButton("Button"));
    // Short enough that the swap is still under way at the stop. The finger stays down until the
    // weapon has changed, since the button has to be held.
    RunTicks(7);
    Tour::Stop("thumbs-swapping");
    EXPECT_TRUE(Until([&] { return Holds("Slingshot"); }));
    Feed::Lift(0);
    RunTicks(15);
}

void ThumbsMatchTour::ReadTheMap() {
    Tap("Map");
    ASSERT_TRUE(Until([&] { return Engine::FindTouchable("CenterMap").has_value(); }));
    ASSERT_TRUE(Until([&] { return Shows("Marked place"); }));
    RunTicks(10);
    Tour::Stop("thumbs-map");  // its markers may lie on each other
    Tap("Back");
    ASSERT_TRUE(Until([&] { return !Shows("Marked place"); }));
}

/// The finger must not cover the text that tells what it does.
void ThumbsMatchTour::HelpAFriendUp() {
    using namespace Combat::Damages;
    GameEntity* fallen = nullptr;
    // There is no break, so the last bot of her faction is taken. If there is none, the assertion
    // below ends the step before the pointer is used.
    for (GameEntity* bot : All(AllOf<AI::PlayerBot, Players::Player, CurrentHealth>()))
        if (Combat::CombatUtility::AreOfOneFaction(*bot, Player())) fallen = bot;
    ASSERT_TRUE(fallen);
    Put(Player(), {118, 14.3f, 118}, 45);
    // Two units ahead of her and slightly to the side, reckoned from her own heading, so that he
    // lies within reach. Her place therefore has to be set first.
    Put(*fallen, PlaceOf(Player()) + Player().Get<Rotation>().Value * Vector3{0.3f, 0, 2}, 90);
    fallen->Replace<CurrentHealth>({0});
    LookAt(PlaceOf(*fallen) + UP * 1.2f);
    ASSERT_TRUE(Until([&] { return Shows("Hold to revive"); }));
    RunTicks(15);
    Tour::Stop("thumbs-friend-down");
    // Kept for later: the distance between finger and text is measured from this point while the
    // revival runs.
    const Vector2 finger = PlaceOfButton("Button");
    Feed::Touch(0, finger);
    ASSERT_TRUE(Until([&] { return Shows("Reviving…"); }));
    RunTicks(15);
    Tour::Stop("thumbs-reviving");
    for (const Engine::VisibleText& text : Engine::VisibleTexts())
        if (text.Text == "Reviving…") {
            // The difference is signed, so the text has to be above the finger. On a screen 720
            // pixels high it needs more than 100.8 pixels.
            EXPECT_GT((text.Pixels.Y - finger.Y) / Engine::Screen::Height(), THUMB);
        }
    EXPECT_TRUE(Until([&] { return !fallen->Has<KnockedOut>(); }));
    Feed::Lift(0);
}

TEST_F(ThumbsMatchTour, FightsSwapsAndReadsTheMap) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(AwaitDeck());
    Drag(At(0.6f, 0.5f), {});
    Tap("Play");
    WAIT(Online, Player().Has<Episodes::InWaitingLine>());
    ASSERT_NO_FATAL_FAILURE(AwaitMatch());
    // Each step is wrapped, so that a fatal failure in one ends the test and the next doesn't
    // start from a wrong state.
    ASSERT_NO_FATAL_FAILURE(FightOnTheRun());
    ASSERT_NO_FATAL_FAILURE(SwapTheWeapon());
    ASSERT_NO_FATAL_FAILURE(ReadTheMap());
    ASSERT_NO_FATAL_FAILURE(HelpAFriendUp());
}

}
