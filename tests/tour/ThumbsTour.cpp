#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/combat/AttackGate.h"
#include "engine/ui/RectTransform.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/ui/widgets/Buttons.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Combat::Weapon;
using Engine::FindTouchable;
using Transforms::Position, Transforms::Rotation;
namespace Feed = Engine::Feed;

/// On a telephone: no key and no mouse, and text comes from its own keyboard.
class ThumbsTour : public Tour {
protected:
    ThumbsTour() : Tour(TestMatch::WithOnboarding(TestMatch::ConfigsWithRealm())) {}

    void Stop(const std::string& p_name) {
        ExpectFitForThumbs();
        Tour::Stop(p_name);
    }

    static void ExpectFitForThumbs() {
        // Of the 720 units of a telephone's screen that is 70 mm high: just under 7 mm.
        constexpr float FINGERTIP = 68;
        const float unit = std::min(Engine::Screen::Width() / 1280, Engine::Screen::Height() / 720);
        std::vector<std::pair<std::string, Rect>> buttons;
        const std::function<void(const Engine::Object&)> check = [&](const Engine::Object& p_object) {
            if (!p_object.IsActive()) return;
            for (const Engine::Object* child : p_object.Children()) check(*child);
            const auto* rect = p_object.Find<Engine::RectTransform>();
            if (!rect || !p_object.Find<Drovix::UI::DrovButtonBase>()) return;
            const Rect area = rect->WorldRect();
            const Engine::Object* hit = Engine::ElementAt(Engine::CenterOf(area));
            if (!hit || !hit->IsBelow(p_object)) return;
            EXPECT_GE(std::min(area.Width, area.Height) / unit, FINGERTIP) << p_object.Name();
            for (const auto& [name, other] : buttons) {
                const Vector2 shared = Engine::SizeOf(Engine::Intersection(area, other)) / unit;
                EXPECT_LT(std::min(shared.X, shared.Y), 8) << p_object.Name() << " lies on " << name;
            }
            buttons.emplace_back(p_object.Name(), area);
        };
        for (const auto& scene : Engine::Scene::All())
            for (const Engine::Object* root : scene->Roots())
                if (scene.get() != &Engine::Scene::Templates()) check(*root);
    }

    static Vector2 At(float p_x, float p_y) { return {p_x * Engine::Screen::Width(), p_y * Engine::Screen::Height()}; }
    Vector2 PlaceOf(const std::string& p_button) {
        const auto found = FindTouchable(p_button);
        if (!found) throw std::runtime_error("No finger reaches " + p_button);
        return found->Point;
    }
    void Press(const std::string& p_button, int p_ticks) { Drag(PlaceOf(p_button), {}, p_ticks); }
    void Enter(std::string_view p_field, const std::string& p_text) {
        Tap(p_field);
        Feed::Type(p_text);
        RunTicks(3);
    }

    GameEntity& Weapon() { return *Combat::WeaponUtil::GetCurrentWeapon(Online.Server().game, Player()); }

    void SignUp();
    void Move();
    void Fight();
};

void ThumbsTour::SignUp() {
    const auto [email, password] = Online.Services.Player("Ann");
    const std::string ann = Online.IdOf("Ann");
    {
        // An account that nobody has used.
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE users SET name = '' WHERE id = ?", {ann});
        call.Db.Run("UPDATE avatars SET record = NULL WHERE user = ?", {ann});
        call.Commit();
    }
    Online.AddClient(true);
    WAIT(Online, FindTouchable("Play").has_value());
    // Until the curtain is up.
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
    WAIT(Online, FindTouchable("hair_ponytail") && !Shows("Loading…"));
    Tap("hair_ponytail");
    Stop("thumbs-avatar");
    Tap("That's me!");
    WAIT(Online, Shows("Choose your name") && !Shows("Loading…"));
    RunTicks(30);
    Enter("NameField", "Ann");
    Stop("thumbs-name");
    Tap("Validate");
    AwaitHub();
    Stop("thumbs-hub");
}

void ThumbsTour::Move() {
    const auto place = [this] { return Player().Get<Position>().Value; };
    const auto heading = [this] { return Player().Get<Rotation>().Value.EulerAngles().Y; };
    const auto pose = [this] { return Player().Get<Avatars::Animation::AvatarPose>().Current; };
    const Vector3 start = place();
    const float looked = heading();
    Drag(At(0.15f, 0.3f), At(0, 0.2f), 40);
    EXPECT_GT(Distance(place(), start), 2) << "the stick";
    Drag(At(0.6f, 0.55f), At(-0.1f, 0), 5);
    EXPECT_GT(std::abs(std::remainder(heading() - looked, 360.f)), 10) << "the looking finger";
    Tap("Crouch");
    EXPECT_EQ(pose(), Avatars::Animation::EPose::Crouch);
    Tap("Crouch");
    EXPECT_EQ(pose(), Avatars::Animation::EPose::Stand);
    const float ground = place().Y;
    Feed::Touch(0, PlaceOf("Jump"));
    RunTicks(10);
    EXPECT_GT(place().Y, ground + 0.5f);
    Feed::Lift(0);
    RunTicks(30);
}

void ThumbsTour::Fight() {
    const auto shots = [this] { return Weapon().Get<WeaponMagazine>().Current; };
    const auto full = shots();
    Stop("thumbs-match");
    Press("Focus", 30);
    EXPECT_LT(shots(), full);
    Tap("Reload");
    EXPECT_TRUE(Weapon().Has<WeaponReloading>());
    WAIT(Online, shots() == full);
}

TEST_F(ThumbsTour, FromTheTitleToTheFirstShotsAndBack) {
    ASSERT_NO_FATAL_FAILURE(SignUp());
    WAIT(Online, Player().Has<Teams::TeamRef>());
    Tap("Play");
    WAIT(Online, Player().Has<Episodes::InWaitingLine>());
    ASSERT_NO_FATAL_FAILURE(AwaitMatch());
    for (GameEntity& bot : Online.Server().game.GetGroup(AllOf<AI::PlayerBot, Players::Player>()))
        bot.Set<Inactive>(true);
    Move();
    ASSERT_NO_FATAL_FAILURE(Fight());
    Player().Add<Episodes::EpisodeGameOver>({true});
    WAIT(Online, FindTouchable("Continue").has_value());
    Tap("Continue");
    WAIT(Online, FindTouchable("Back to town").has_value());
    Stop("thumbs-results");
    Tap("Back to town");
    AwaitHub();
}

}
