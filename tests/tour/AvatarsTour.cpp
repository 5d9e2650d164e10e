// Ann meets Tilda on the square of the hub. There is one screen, so Tilda has no client: the server moves her.
#include "core/assets/AssetsExtensions.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/ui/Communication.h"
#include "data/world/Episodes.h"
#include "engine/animation/Animator.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/AvatarView.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Avatars;
using namespace Avatars::Animation;
using Engine::EKey;

class AvatarsTour : public Tour {
protected:
    static constexpr const char* TILDA = "bot-fixers-03";
    static constexpr Vector3 ANNS_PLACE{-607, 0.3f, -611}, AHEAD{0.9f, 0, 3.9f};

    void Place(const GameEntity& p_player, Vector3 p_place, float p_heading) {
        CreateCommand<Transforms::Teleport>(Online.Server(), {p_place, Quaternion::FromEuler({0, p_heading, 0})},
                                            IdOf(p_player));
        RunTicks(15);
    }

    void TildaComes() {
        GameEntity& tilda = AddEntityTemplateInstance(Online.Server().game.CreateEntity(), AssetReference{"Player"});
        tilda.Add<Transforms::Position>({ANNS_PLACE + AHEAD});
        tilda.Add<Transforms::Rotation>({});
        tilda.Add<Users::UserRef>({TILDA});
        tilda.Set<Players::Player>(true);
        WAIT(Online, tilda.Is<Episodes::InHQ>());
        Place(tilda, ANNS_PLACE + AHEAD, 200);
        WAIT(Online, ViewOf(TILDA) && ViewOf(TILDA)->Renderer() && ViewOf(TILDA)->Renderer()->BodyAnimator());
    }
    GameEntity& Tilda() { return *Online.Server().game.Find<Indices::PlayerByUser>(TILDA); }
    template <class T>
    void TildaDoes(T p_command, int p_ticks) {
        CreateCommand<T>(Online.Server(), p_command, IdOf(Tilda()));
        RunTicks(p_ticks);
    }

    /// On Ann's client.
    AvatarView* ViewOf(const std::string& p_user) {
        const GameEntity* player = Client().game.Find<Indices::PlayerByUser>(p_user);
        const auto* view = player ? player->TryGet<Views::ViewPrefabInstance>() : nullptr;
        return view ? view->Instance->Find<AvatarView>() : nullptr;
    }
    AvatarView& Own() { return *AvatarView::TryGetLocalAvatarView(Client().game); }
    Engine::Object& TildasHead() {
        return *ViewOf(TILDA)->Renderer()->Skeleton().TryGetBone(Skeleton::HEAD_BONE_NAME)->Transform;
    }

    /// A finger on the button of a wheel goes that way and is lifted.
    void Choose(const char* p_button, Vector2 p_way, const std::string& p_stop) {
        const Vector2 start = Engine::FindTouchable(p_button).value().Point;
        Engine::Feed::Touch(0, start);
        RunTicks(10);
        Engine::Feed::Touch(0, start + p_way);
        RunTicks(10);
        Stop(p_stop);
        Engine::Feed::Lift(0);
    }
};

TEST_F(AvatarsTour, AnotherPlayerWalksCrouchesJumpsLooksAndTalks) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE, 0);
    ASSERT_NO_FATAL_FAILURE(TildaComes());
    WAIT(Online, Shows("Tilda"));
    Stop("avatar-standing");
    const float headHeight = TildasHead().WorldPosition().Y;

    Place(Tilda(), ANNS_PLACE + AHEAD + RIGHT * 2.4f, 270);
    for (int tick = 0; tick < 18; ++tick) TildaDoes<Controls::JoystickPosition>({{0, 1}}, 1);
    EXPECT_GT(ViewOf(TILDA)->Animator()->BodyAnimator()->GetFloat("Forward-Walking"), 0.08f);
    Stop("avatar-walking");

    Place(Tilda(), ANNS_PLACE + AHEAD, 230);
    TildaDoes<ChangeAvatarPose>({EPose::Crouch}, 25);
    EXPECT_LT(TildasHead().WorldPosition().Y, headHeight - 0.35f);
    Stop("avatar-crouching");
    TildaDoes<ChangeAvatarPose>({EPose::Stand}, 20);

    TildaDoes<Controls::Jump>({}, 13);
    EXPECT_GT(TildasHead().WorldPosition().Y, headHeight + 0.4f);
    Stop("avatar-jumping");
    RunTicks(35);

    GameEntity& head = *Online.Server().game.Find<Indices::PlayerHead>(IdOf(Tilda()));
    for (const float pitch : {-40.f, 55.f, 0.f}) {
        head.Replace<Transforms::Rotation>({Quaternion::FromEuler({pitch, 0, 0})});
        RunTicks(15);
        EXPECT_NEAR((TildasHead().WorldRotation() * FORWARD).Y, -std::sin(pitch * DEGREES_TO_RADIANS), 0.2f);
        if (pitch != 0) Stop(pitch < 0 ? "avatar-looking-up" : "avatar-looking-down");
    }

    TildaDoes<PlayEmote>({"Emote0", {72}}, 1);
    TildaDoes<Communication::Inputs::UseCommunemote>({{{"Chat.HQNiceOutfit"}}}, 20);
    WAIT(Online, Shows("Nice outfit!"));
    Stop("avatar-speaking");
}

TEST_F(AvatarsTour, TheWheelsGiveAPhraseAndAnEmote) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE, 180);
    WAIT(Online, Own().IsFirstPerson() && Own().Renderer()->BodyInstance());

    Choose("QuickChat", {0, 120}, "quick-chat-wheel");
    WAIT(Online, Shows("Ann: Hello!"));
    RunTicks(15);
    Stop("quick-chat-notification");

    Choose("Emotes", {-90, 90}, "emote-wheel");
    WAIT(Online, Player().Has<Emote>() && !Own().IsFirstPerson() && !Own().Renderer()->IsApplying());
    EXPECT_EQ(Player().Get<Emote>().EmoteName, "Emote3");
    Drag({500, 300}, {500, 0});
    Stop("emote-camera");
    WAIT(Online, Own().IsFirstPerson());

    Hold({EKey::C});
    EXPECT_EQ(Player().Get<AvatarPose>().Current, EPose::Crouch);
    Stop("crouching");
}

TEST_F(AvatarsTour, AnnChangesHerLookAndItIsKept) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Place(Player(), ANNS_PLACE, 0);
    Client().Inputs->Create<Custo::Inputs::OpenAvatarCustomization>();
    WAIT(Online, Engine::FindTouchable("hair_buns").has_value());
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
    EXPECT_TRUE(Shows("You are wearing something that isn't yours yet."));
    Stop("custo-refused");
    Tap("top_hoodie");
    Tap("Color4");
    Hold({EKey::A}, 8);
    Tap("Shoes");
    Tap("150");
    Stop("custo-price");
    Tap("Cancel");
    Tap("shoes_sneakers");
    Stop("custo-clothes");

    Tap("Accept");
    WAIT(Online, !Player().Is<Custo::InAvatarCustomization>() && Own().IsFirstPerson());
    // The edits are gone with the menu: this has come back from the services.
    const auto wears = [&](EBodyPart p_part, const char* p_item, int32_t p_color) {
        const auto* holder = Client().game.UniqueEntity<Players::LocalPlayer>()->TryGet<AvatarHolder>();
        const Customization* worn = holder ? FindItem(holder->Avatar, p_part) : nullptr;
        return worn && worn->Asset->Name == p_item && worn->ColorIndex == p_color;
    };
    WAIT(Online, wears(EBodyPart::Top, "top_hoodie", 4) && wears(EBodyPart::Hair, "hair_buns", 3));
}

}
