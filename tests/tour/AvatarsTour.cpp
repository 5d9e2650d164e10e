// Ann meets Bo on the square of the hub, uses the wheels, and changes her look.
#include <set>

#include "core/base/Format.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/Requests.h"
#include "data/ui/Communication.h"
#include "engine/animation/Animator.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/rendering/CameraHolders.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Avatars;
using namespace Avatars::Animation;
using Engine::EKey;

// The helpers read what a client draws rather than what the server knows. A test that waits on
// them therefore also waits until a change has reached that client and its view.
class AvatarsTour : public Tour {
protected:
    // Added to ANNS_PLACE, it puts Bo 3.9 in front of Ann, who looks along heading 0, and 0.9 to
    // the side of her line of sight.
    static constexpr Vector3 AHEAD{0.9f, 0, 3.9f};

    /// Null until that client has a body for the player.
    AvatarRenderer* BodyOf(const std::string& p_name, Contexts& p_client) {
        // The user's id leads to the player's entity in this client's own game, so the same name
        // gives a different renderer for Ann's client and for Bo's.
        const GameEntity* player = p_client.game.Find<Indices::PlayerByUser>(Online.IdOf(p_name));
        const auto* view = player ? player->TryGet<Views::ViewPrefabInstance>() : nullptr;
        AvatarRenderer* renderer = view ? view->Instance->Find<AvatarView>()->Renderer() : nullptr;
        // A renderer can exist before its body does. Treating that case as null lets callers use
        // the result directly as the condition of a WAIT.
        return renderer && renderer->BodyInstance() ? renderer : nullptr;
    }
    // Accepts a null body and an empty slot and answers false for both, so it can be polled while
    // the avatar is still being built. The item and the color must both match.
    static bool Wears(const AvatarRenderer* p_body, EBodyPart p_part, const char* p_item, int32_t p_color) {
        const Customization* worn = p_body ? p_body->GetItem(p_part) : nullptr;
        return worn && worn->Asset->Name == p_item && worn->ColorIndex == p_color;
    }
    // Dereferences the view without a check, so it needs a local avatar view to exist already.
    AvatarView& Own() { return *AvatarView::TryGetLocalAvatarView(Client().game); }

    /// A finger on the button of a wheel goes that way and is lifted.
    void Choose(const char* p_button, Vector2 p_way, const std::string& p_stop) {
        // The point is read once, before the touch. The way is added to this first point, so the
        // drag is the same even if the button moves under the finger.
        const Vector2 start = Engine::FindTouchable(p_button).value().Point;
        Engine::Feed::Touch(0, start);
        RunTicks(10);
        Engine::Feed::Touch(0, start + p_way);
        RunTicks(10);
        // The picture is taken while the finger is still down, because lifting it makes the choice
        // and ends the wheel.
        Stop(p_stop);
        Engine::Feed::Lift(0);
    }
};

TEST_F(AvatarsTour, AnotherPlayerWalksCrouchesJumpsLooksAndTalks) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    // Creates the input in Bo's own contexts and then lets time pass for everybody. The number of
    // ticks decides which moment of the movement the next check sees.
    const auto boDoes = [&]<class T>(T p_input, int p_ticks) {
        CreateInput<T>(bo, p_input);
        RunTicks(p_ticks);
    };
    // Looks up the body on every call instead of keeping it, and needs BodyOf to be non-null,
    // which the waits below establish before the first use.
    const auto head = [&]() -> Engine::Object& {
        AvatarRenderer& body = *BodyOf("Bo", Client());
        body.BodyAnimator()->Advance(0);  // some metres away, the objects of the joints aren't updated
        return *body.Skeleton().TryGetBone(Skeleton::HEAD_BONE_NAME)->Transform;
    };
    Place(Player(), ANNS_PLACE, 0);
    // Heading 180 would look straight back along Ann's view; 200 turns Bo 20 degrees away from
    // that.
    Place(Player("Bo"), ANNS_PLACE + AHEAD, 200);
    WAIT(Online, Shows("Bo"));
    WAIT(Online, BodyOf("Bo", Client()));
    WAIT(Online, BodyOf("Ann", bo));
    Stop("avatar-standing");
    // Measured while Bo stands upright. The crouch and the jump are both compared with this
    // height, so it has to be taken before he changes his pose.
    const float headHeight = head().WorldPosition().Y;

    Place(Player("Bo"), ANNS_PLACE + AHEAD + RIGHT * 2, 270);
    // The stick's position is entered again for each of the 22 ticks, as a stick that is held
    // would do.
    for (int tick = 0; tick < 22; ++tick) boDoes(Controls::JoystickPosition{{0, 1}}, 1);
    EXPECT_GT(BodyOf("Bo", Client())->BodyAnimator()->GetFloat("Forward-Walking"), 0.08f);
    Stop("avatar-walking");

    Place(Player("Bo"), ANNS_PLACE + AHEAD, 230);
    boDoes(ChangeAvatarPose{EPose::Crouch}, 25);
    EXPECT_LT(head().WorldPosition().Y, headHeight - 0.35f);
    Stop("avatar-crouching");
    // Bo has to stand again before he jumps: the check of the jump compares with the standing
    // height, and a crouched start would lower the head.
    boDoes(ChangeAvatarPose{EPose::Stand}, 20);

    // After 15 ticks he is still in the air, with his head more than 0.4 above its standing
    // height. The 35 ticks after the picture let him land before his head is checked again.
    boDoes(Controls::Jump{}, 15);
    EXPECT_GT(head().WorldPosition().Y, headHeight + 0.4f);
    Stop("avatar-jumping");
    RunTicks(35);

    // The pitch is set on the server's entity of Bo's head, without an input from him, so the loop
    // tests how the server's value reaches the joint on Ann's client.
    GameEntity& eyes = *Online.Server().game.Find<Indices::PlayerHead>(IdOf(Player("Bo")));
    for (const float pitch : {-40.f, 55.f, 0.f}) {
        eyes.Replace<Transforms::Rotation>({Quaternion::FromEuler({pitch, 0, 0})});
        RunTicks(15);
        // A positive pitch looks down. For -40 the expected Y is -sin(-40°) = 0.64, and for 55 it
        // is -0.82. The tolerance of 0.2 still tells these apart from a level head.
        EXPECT_NEAR((head().WorldRotation() * FORWARD).Y, -std::sin(pitch * DEGREES_TO_RADIANS), 0.2f);
        // The last pitch, 0, gets no picture. It checks that the head comes back to level, and
        // leaves it so for the emote.
        if (pitch != 0) Stop(pitch < 0 ? "avatar-looking-up" : "avatar-looking-down");
    }

    // One tick is enough to start the emote. The phrase follows at once, so that both can be seen
    // together.
    boDoes(PlayEmote{"Emote0", {72}}, 1);
    boDoes(Communication::Inputs::UseCommunemote{{{"Chat.HQNiceOutfit"}}}, 25);
    WAIT(Online, Shows("Nice outfit!"));
    WAIT(Online, Shows("Bo: Nice outfit!"));
    Stop("avatar-speaking");

    boDoes(Custo::Inputs::OpenAvatarCustomization{}, 130);
    Stop("avatar-being-dressed");
}

/// Nobody should see how others get fewer triangles with distance. Each picture shows Bo in eight ticks that follow
/// each other, three times as large. TOUR_PRESET=0 is "Low".
TEST_F(AvatarsTour, DISABLED_WalksAwayFromAFriend) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    const char* preset = std::getenv("TOUR_PRESET");
    // Without the variable the quality is High. atoi gives 0 for text that doesn't start with a
    // number, so such a value selects "Low" too.
    const auto quality = preset ? Rendering::EGraphicQuality(std::atoi(preset)) : Rendering::EGraphicQuality::High;
    Client().game.ReplaceUnique(Rendering::GraphicSettingsUtil::GetGraphicSettings(Client(), quality));
    // She goes where the way is longest.
    const LayerMask solid = Online.Server().config.Unique<Physics::LayersConfigComponent>().WalkableLayers;
    float heading = 0, longest = 0;
    // Tries 72 headings, 5 degrees apart, with a ray 0.7 above the ground. A ray that hits nothing
    // counts as 100 long. The strict comparison keeps the first of several equal ways, so the
    // first free heading wins.
    for (float tried = 0; tried < 360; tried += 5) {
        constexpr float FAR = 100;
        const Vector3 way = Quaternion::FromEuler({0, tried, 0}) * FORWARD;
        const auto wall = DrovPhysics(Online.Server()).Raycast(ANNS_PLACE + UP * 0.7f, way, FAR, {solid});
        const float length = wall ? Distance(wall->Point, ANNS_PLACE) : FAR;
        if (length > longest) longest = length, heading = tried;
    }
    // Ann stands 2.5 along the free way and looks back at Bo. Pulling the stick back with {0, -1}
    // then takes her away from him along that way while he stays in her view.
    Place(Player("Bo"), ANNS_PLACE, heading + 20);
    Place(Player(), ANNS_PLACE + Quaternion::FromEuler({0, heading, 0}) * FORWARD * 2.5f, heading + 180);
    WAIT(Online, Shows("Bo"));
    WAIT(Online, BodyOf("Bo", Client()));
    WAIT(Online, BodyOf("Ann", bo));
    RunTicks(60);
    constexpr int WIDTH = 90, HEIGHT = 180, ZOOM = 3, MOMENTS = 8;
    std::vector<Engine::Pixels> crops;
    std::vector<float> distances;
    const Engine::Object& body = BodyOf("Bo", Client())->Owner();
    // One crop per tick: 360 ticks make 45 strips of eight moments.
    for (int moment = 0; moment < 360; ++moment) {
        CreateInput<Controls::JoystickPosition>(Client(), {{0, -1}});
        RunTicks(1);
        const Engine::Camera& eyes = *Cameras::PlayerCamera::Instance;
        const Engine::Pixels picture = Engine::Graphics::TakePicture();
        // Aims at a point 0.9 above the body's origin, so that the crop is centred on the figure
        // and not on its feet.
        const Vector3 middle = eyes.WorldToScreen(body.WorldPosition() + UP * 0.9f);
        Engine::Pixels crop(WIDTH, HEIGHT);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                const int column = static_cast<int>(middle.X) + x - WIDTH / 2;
                // Screen coordinates count upwards, but the picture's rows count down from the
                // top. In a picture 720 high, a middle.Y of 400 is row 319, and the crop covers
                // rows 229 to 408.
                const int row = picture.Height - 1 - static_cast<int>(middle.Y) + y - HEIGHT / 2;
                // Near the border a part of the crop lies outside the picture. Those pixels are
                // skipped and keep what the new crop holds.
                if (column >= 0 && row >= 0 && column < picture.Width && row < picture.Height)
                    crop.At(x, y) = picture.At(column, row);
            }
        crops.push_back(std::move(crop));
        distances.push_back(Distance(eyes.Owner().WorldPosition(), body.WorldPosition()));
    }
    // The folder lies beside the test's executable, whatever the working directory is. The path
    // under /proc ties this to Linux.
    const auto folder = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    // Takes full groups only, since the strip reads eight crops from first on. A remainder shorter
    // than eight would be left out.
    for (int first = 0; first + MOMENTS <= std::ssize(crops); first += MOMENTS) {
        Engine::Pixels strip(WIDTH * ZOOM * MOMENTS, HEIGHT * ZOOM);
        // A crop takes 90 * 3 = 270 columns of the strip. Column 600 lies in crop first + 2, at
        // its column 600 / 3 % 90 = 20.
        for (int y = 0; y < strip.Height; ++y)
            for (int x = 0; x < strip.Width; ++x)
                strip.At(x, y) = crops[first + x / (WIDTH * ZOOM)].At(x / ZOOM % WIDTH, y / ZOOM);
        // The name holds the first tick of the strip and the camera's distance then: tick 8 at 3.6
        // gives "away-008-04m.png".
        Engine::SavePng(strip, folder / Format("away-%03d-%02.0fm.png", first, distances[first]));
    }
}

TEST_F(AvatarsTour, TwelveBotsStandInARow) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE + RIGHT * 2, 0);
    std::vector<GameEntity*> figures;
    std::vector<AvatarView*> views;
    for (int i = 0; i < 12; ++i) {
        // The figures exist in Ann's client alone. Their looks come from the AvatarId, and no
        // player or server entity stands behind them.
        GameEntity& figure = *figures.emplace_back(&Client().game.CreateEntity());
        // The first six are "fixers" and the others "occult", both numbered from 01 to 06: i = 7
        // gives "bot-occult-02-look".
        figure.Add<AvatarId>({Format("bot-%s-%02d-look", i < 6 ? "fixers" : "occult", i % 6 + 1)});
        // The row is centred on Ann, from -3.96 to 3.96, and every second figure stands 0.5
        // further back.
        figure.Add<Transforms::Position>({PlaceOf(Player()) + Vector3{(i - 5.5f) * 0.72f, 0, 4.4f + i % 2 * 0.5f}});
        // Headings run from 141.5 to 218.5, so the ends of the row turn inwards to Ann.
        figure.Add<Transforms::Rotation>({Quaternion::FromEuler({0, 180 + (i - 5.5f) * 7, 0})});
        views.push_back(&Engine::Object::Create("Figure").Add<AvatarView>());
        views.back()->Link(Client(), &figure);
    }
    WAIT(Online, std::ranges::all_of(figures, &GameEntity::Has<AvatarHolder>));
    // Joins the names of a bot's items into one key. Colors are left out: two bots that differ in
    // color alone would count as one look and fail the check.
    std::set<std::string> looks;
    for (const GameEntity* figure : figures) {
        std::string look;
        for (const auto& [item, color] : figure->Get<AvatarHolder>().Avatar.Items) look += item->Name;
        looks.insert(look);
    }
    EXPECT_EQ(looks.size(), 12);
    RunTicks(5);
    Stop("avatar-bots");
    for (AvatarView* view : views) view->Animator()->SetPose(EPose::Crouch);
    RunTicks(15);
    Stop("avatar-bots-crouching");
}

TEST_F(AvatarsTour, ACrowdThatArrivesIsDressedFromNearToFar) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE + RIGHT * 2, 0);
    std::vector<GameEntity*> crowd;
    std::vector<AvatarView*> views;
    for (int i = 0; i < 60; ++i) {
        GameEntity& figure = *crowd.emplace_back(&Client().game.CreateEntity());
        // Both the kind and the number follow from the column, so a row has ten different looks
        // and the six rows repeat them. i = 13 gives "bot-fixers-04-look".
        figure.Add<AvatarId>({Format("bot-%s-%02d-look", i % 2 ? "fixers" : "occult", i % 10 + 1)});
        // Integer division makes i / 10 the row. Figure 37 stands in row 3, column 7: 2.25 to the
        // side, 1.05 up and 8.9 ahead.
        const Vector3 place{(i % 10 - 4.5f) * 0.9f, i / 10 * 0.35f, 4.4f + i / 10 * 1.5f};  // on a stair
        figure.Add<Transforms::Position>({PlaceOf(Player()) + place});
        figure.Add<Transforms::Rotation>({Quaternion::FromEuler({0, 150.f + i * 7 % 60, 0})});
    }
    // The looks are there before the first view is created. What the test sees afterwards is thus
    // the order of dressing, and not the order in which the looks arrived.
    WAIT(Online, std::ranges::all_of(crowd, &GameEntity::Has<AvatarHolder>));
    for (GameEntity* figure : crowd) {
        views.push_back(&Engine::Object::Create("Figure").Add<AvatarView>());
        views.back()->Link(Client(), figure);
        // Figures whose id is a multiple of three get a small forward motion; the others stand
        // still.
        views.back()->Animator()->SetMotion({0, 0, IdOf(*figure) % 3 ? 0 : 0.1f});
    }
    const auto isDressed = [](const AvatarView* p_view) { return !p_view->Renderer()->IsApplying(); };
    // Relies on views having the order of creation: row p_row is the ten views from 10 * p_row on,
    // with row 0 nearest to Ann.
    const auto dressedIn = [&](int p_row) {
        return std::ranges::count_if(views | std::views::drop(10 * p_row) | std::views::take(10), isDressed);
    };
    WAIT(Online,
         std::ranges::all_of(views, [](const AvatarView* p_view) { return p_view->Renderer()->BodyInstance(); }));
    WAIT(Online, dressedIn(0) > 5);
    // While the nearest row is more than half dressed, nobody in the last row may be. Figures that
    // still wait for their clothes must have a body in every picture.
    for (const char* moment : {"first", "second", "third"}) {
        Stop(Format("avatar-crowd-%s", moment));
        EXPECT_GT(dressedIn(0), 5);
        EXPECT_EQ(dressedIn(5), 0);
        for (const AvatarView* view : views) EXPECT_TRUE(view->Renderer()->BodyInstance());
    }
    WAIT(Online, std::ranges::all_of(views, isDressed));
    Stop("avatar-crowd-dressed");
}

TEST_F(AvatarsTour, TheWheelsGiveAPhraseAndAnEmote) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE, 180);
    WAIT(Online, Own().IsFirstPerson());
    WAIT(Online, Own().Renderer()->BodyInstance());
    // The first touch makes the HUD larger, and moves its buttons.
    Drag({640, 300}, {});

    Choose("QuickChat", {0, 120}, "quick-chat-wheel");
    WAIT(Online, Shows("Ann: Hello!"));
    RunTicks(15);
    Stop("quick-chat-notification");

    Choose("Emotes", {-90, 90}, "emote-wheel");
    WAIT(Online, Player().Has<Emote>());
    EXPECT_EQ(Player().Get<Emote>().EmoteName, "Emote3");
    // The emote takes the camera out of Ann's head, so her own body comes into view. It has to be
    // fully dressed before the picture.
    WAIT(Online, !Own().IsFirstPerson());
    WAIT(Online, !Own().Renderer()->IsApplying());
    Drag({500, 300}, {500, 0});
    Stop("emote-camera");
    // Waits for the emote's camera to end, so that the crouch below is seen in first person again.
    WAIT(Online, Own().IsFirstPerson());

    Hold({EKey::C});
    EXPECT_EQ(Player().Get<AvatarPose>().Current, EPose::Crouch);
    Stop("crouching");
}

TEST_F(AvatarsTour, AnnChangesHerLookAndBoSeesIt) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE, 0);
    Place(Player("Bo"), ANNS_PLACE + RIGHT * 1.5f, 0);
    // A body alone isn't enough: the menu hides Bo by making him inactive in the scene. This must
    // turn false when the menu opens and true again after it closes.
    const auto seesBo = [&] {
        const AvatarRenderer* body = BodyOf("Bo", Client());
        return body && body->Owner().IsActiveInScene();
    };
    WAIT(Online, seesBo());
    Hold({EKey::I});
    WAIT(Online, Engine::FindTouchable("Customize").has_value());
    Tap("Customize");
    WAIT(Online, Engine::FindTouchable("hair_buns").has_value());
    WAIT(Online, !seesBo());
    RunTicks(15);
    Tap("hair_buns");
    Tap("Color3");
    Stop("custo-hair");
    Tap("Skin");
    Tap("SkinColor4");
    Stop("custo-skin");
    Tap("Deformation");
    Drag(Engine::FindTouchable("Feminine").value().Point, {200, 0});
    Stop("custo-build");

    Tap("PageFace");
    Tap("Zoom");
    Tap("eyes_lashes");
    Stop("custo-face");
    Tap("Zoom");

    Tap("NextPage");
    Tap("top_armor");
    Tap("Accept");
    // Trying on an item that she doesn't own is allowed, but accepting the look is refused until
    // another top replaces it.
    EXPECT_TRUE(Shows("Not yours yet: Fixer's plate. Choose something else."));
    Stop("custo-refused");
    Tap("top_hoodie");
    Tap("Color4");
    Hold({EKey::A}, 8);
    Tap("Shoes");
    Tap("150");
    Stop("custo-price");
    Tap("Cancel");
    // Pays 200 into Ann's wallet through the server, which covers the price of 150 that she
    // cancelled before.
    Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({Online.IdOf("Ann"), 200});
    WAIT(Online, Shows("200"));
    Tap("150");
    Stop("custo-buy");
    Tap("Buy");
    WAIT(Online, Shows("It's yours!"));
    WAIT(Online, Shows("Continue"));
    RunTicks(8);
    Stop("custo-bought");
    for (int presses = 0; presses < 2; ++presses) Hold({EKey::Enter});
    EXPECT_TRUE(Engine::FindTouchable("Accept")) << "the second press must not accept the look";
    Tap("shoes_sneakers");
    Stop("custo-clothes");

    Tap("Accept");
    WAIT(Online, !Player().Is<Custo::InAvatarCustomization>());
    WAIT(Online, Own().IsFirstPerson());
    WAIT(Online, seesBo());
    // The menu's edits are gone with the menu, so this look has come back from the services.
    for (Contexts* client : {&Client(), &bo}) {
        // The color indexes are those tapped above: Color4 after the hoodie and Color3 after the
        // hair.
        WAIT(Online, Wears(BodyOf("Ann", *client), EBodyPart::Top, "top_hoodie", 4));
        WAIT(Online, Wears(BodyOf("Ann", *client), EBodyPart::Hair, "hair_buns", 3));
    }
    Stop("custo-saved");

    // Leaves the menu by Back instead of Accept, so the spiky hair must be dropped and the saved
    // hair return.
    Tap("Customize");
    WAIT(Online, Engine::FindTouchable("hair_spiky").has_value());
    Tap("hair_spiky");
    Tap("Back");
    WAIT(Online, Wears(BodyOf("Ann", Client()), EBodyPart::Hair, "hair_buns", 3));
}

}
