// While the local player holds the instant camera, the picture is a square, and a menu forms its frame.
#include <ctime>

#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/device/Gallery.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "data/body/Cameras.h"
#include "data/combat/CombatUI.h"
#include "data/ui/Elements.h"
#include "data/ui/Menus.h"
#include "engine/devices/Graphics.h"
#include "engine/input/Screen.h"
#include "engine/tweens/AnimationSequence.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/inputs/Wish.h"
#include "presentation/combat/Controls.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Holdables {

using namespace CombatViews;
using Cameras::FoVModifier;
using UI::PolaroidMenu;

// Runs the instant camera from holding it to saving a photo. One system opens and closes the menu,
// another cuts the view to a square while that menu is open, and a third keeps the field of view
// on each camera the player owns. The menu's view lays its frame around the viewport it finds,
// takes a picture when the focus begins, and asks for the focus to end. Saving goes on separately,
// and its failures are collected by a system that needs no menu.
struct APolaroidSystem : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer>();
    // PolaroidCameraRectSetter dereferences the entity of this camera without a check, and so
    // relies on this condition.
    bool IsReady() { return Game().Is<Cameras::FPSCamera>(); }

protected:
    const GameEntity* HeldCamera(const GameEntity& p_player) const {
        const GameEntity* item = HoldableUtil::GetHeldItem(Game(), p_player);
        return item && item->Has<Polaroid>() ? item : nullptr;
    }
};

struct PolaroidMenuDisplayer : APolaroidSystem {
    void Update(GameEntity& p_player) {
        const GameEntity* camera = HeldCamera(p_player);
        UIEntity* menu = UI().UniqueEntity<PolaroidMenu>();
        // Also reached when the player changes to another kind of item, because HeldCamera returns
        // null for that too.
        if (menu && !camera) menu->Set<Destroyed>(true);
        if (menu || !camera) return;
        menu = &AddEntityTemplateInstance(UI().CreateEntity(),
                                          Config().Unique<Drovix::UI::MenuConfigComponent>().Polaroid);
        // This mark is how the next tick finds the menu; without it, each tick would create
        // another one.
        menu->Set<PolaroidMenu>(true);
        // Points the menu at the camera, whose focus PolaroidMenuView watches.
        menu->Add<Drovix::UI::GameEntityRef>({camera->Get<Id>().Value});
    }
};

/// Runs in each tick while the menu is open, because the window may change its size.
struct PolaroidCameraRectSetter : APolaroidSystem {
    void Update(GameEntity& p_player) {
        const GameEntity* camera = UI().Is<PolaroidMenu>() ? HeldCamera(p_player) : nullptr;
        // Lets one more pass through after the camera is gone, to restore the full picture. With
        // m_isNarrow true and no camera, that pass writes {0, 0, 1, 1}; the next one returns here
        // and leaves the viewport alone.
        if (!std::exchange(m_isNarrow, camera != nullptr) && !camera) return;
        const float height = camera ? camera->Get<Polaroid>().CameraSize : 1;
        // The viewport is in shares of the screen, so a square needs the aspect ratio. At 2000 by
        // 1000 pixels and a CameraSize of 0.8, the width is 0.8 * 1000 / 2000 = 0.4, which makes
        // 800 pixels each way, and the frame is {0.3, 0.1, 0.4, 0.8}.
        const float width = camera ? height * Engine::Screen::Height() / Engine::Screen::Width() : 1;
        const Rect frame{(1 - width) / 2, (1 - height) / 2, width, height};
        GameEntity& eyes = *Game().UniqueEntity<Cameras::FPSCamera>();
        if (eyes.Get<Cameras::Camera>().ViewportRect != frame)
            eyes.Change<Cameras::Camera>([&](Cameras::Camera& p_eyes) { p_eyes.ViewportRect = frame; });
    }

private:
    bool m_isNarrow = false;
};

struct PolaroidFovUpdater : APolaroidSystem {
    void Update(GameEntity& p_player) {
        // Goes through all tools of the player and not just the held one, because a camera that
        // was put away must lose its modifier.
        for (GameEntity& tool : Game().Find<Indices::HoldableToolOwner>(p_player.Get<Id>().Value))
            if (tool.Has<Polaroid>()) Focus(tool);
    }

private:
    static void Focus(GameEntity& p_camera) {
        constexpr uint8_t PRIORITY = 100;
        const Polaroid& lens = p_camera.Get<Polaroid>();
        const float degrees = p_camera.Is<PolaroidInReverse>() ? lens.FrontCamFov : lens.RearCamFov;
        const auto* present = p_camera.TryGet<FoVModifier>();
        if (!p_camera.Has<HoldableOwner>())
            p_camera.TryRemove<FoVModifier>();
        else if (!present || std::abs(present->FoV - degrees) >= 0.001f)
            p_camera.Replace<FoVModifier>({degrees, {}, PRIORITY});
    }
};

/// This is a system, because the camera may be put away before the disk answers.
struct PhotoFailureNotifier : DrovSystem {
    void Execute() {
        if (Gallery::TakeFailure())
            NotificationsUtil::CreateNotification(UI(), Localization::TermTable::Translate({"Combat.PhotoFailed"}));
    }
};

struct PolaroidMenuSettings {
    Vector2Int ImageDimensions;
    Rect CaptureRectInImage;  ///< pixels, from the bottom left
    std::vector<AssetReference> CaptureSfxs;
    Times::Duration ReverseDelay;
};
FIELDS(PolaroidMenuSettings, ImageDimensions, CaptureRectInImage, CaptureSfxs, ReverseDelay)

/// The focus button of the held item takes the picture.
class PolaroidMenuView final : public GameView<PolaroidMenuSettings> {
    static constexpr double PAUSE_SECONDS = 0.5;

    void OnAwake() override {
        Listen(m_close->OnClick, this, &PolaroidMenuView::Close);
        Listen(m_reverse->OnClick, this, &PolaroidMenuView::Reverse);
    }
    void Close() { CreateInput<Inputs::DropHoldable>(Role()); }
    void Reverse() {
        Animate("Turn");
        // The input waits for ReverseDelay, so that the animation is already under way when the
        // camera changes sides.
        Later(Get().ReverseDelay.Seconds(), [this] { CreateInput<Inputs::PolaroidReverse>(Role()); });
    }
    void Animate(const char* p_name) const {
        if (auto* animation = Engine::AnimationSequence::Of(Owner(), p_name)) animation->Play();
    }

    void OnLateUpdate() override {
        Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        if (!IsLinked() || !eyes) return;
        // Takes the viewport from the engine's camera instead of computing it again, so the frame
        // fits what is drawn.
        Frame(eyes->Get().Viewport);
        const bool isInFocus = Entity().Is<HoldableInFocus>();
        // The menu always wants the focus to be off. The input is a toggle, so sending it once too
        // often would turn the focus on again; m_endOfFocus decides when it is due.
        if (m_endOfFocus.MustSend(Role(), Entity(), false, isInFocus)) CreateInput<Inputs::ToggleHoldableFocus>(Role());
        // When the input that ends the focus comes too late for the server, the focus returns for a moment. That must
        // take no second picture. The pause begins in the frame after a picture, because a picture may take long.
        if (std::exchange(m_hasTakenPicture, false)) m_lastPicture = Engine::GameTime();
        // Passes only in the frame where the focus begins: for off, on, on, off, that is the
        // second frame. It stands before the test of the pause, so a focus that begins during the
        // pause is used up and gives no late picture.
        if (std::exchange(m_wasInFocus, isInFocus) || !isInFocus) return;
        if (Engine::GameTime() < m_lastPicture + PAUSE_SECONDS) return;
        m_hasTakenPicture = true;
        TakePicture(*eyes);
    }

    // Moves only the anchors. For a view of {0.3, 0.1, 0.4, 0.8}, the finder spans 0.3 to 0.7
    // across and 0.1 to 0.9 up, the side bars cover the rest of the width, and the bars below and
    // above run across the full width, overlapping them in the corners.
    void Frame(const Rect& p_view) const {
        const auto span = [](const Part<RectTransform>& p_part, Vector2 p_from, Vector2 p_to) {
            p_part->SetAnchorMin(p_from);
            p_part->SetAnchorMax(p_to);
        };
        span(m_finder, {p_view.X, p_view.Y}, {p_view.XMax(), p_view.YMax()});
        span(m_left, {0, 0}, {p_view.X, 1});
        span(m_right, {p_view.XMax(), 0}, {1, 1});
        span(m_bottom, {0, 0}, {1, p_view.Y});
        span(m_top, {0, p_view.YMax()}, {1, 1});
    }

    void TakePicture(Engine::Camera& p_eyes) {
        const auto [x, y, width, height] = Get().CaptureRectInImage;
        // Draws at the size of the capture area and not of the window, so the photo has the same
        // size on each screen.
        const Engine::Pixels view =
            Engine::Graphics::Photograph(p_eyes, {ToInteger<int>(width), ToInteger<int>(height)});
        Engine::Pixels photo(Get().ImageDimensions.X, Get().ImageDimensions.Y, {0, 0, 0, 255});
        // The settings count from the bottom, but the paste counts from the top. In a photo 1000
        // high, a view 800 high with y = 150 starts at row 1000 - 800 - 150 = 50.
        photo.Paste(view, ToInteger<int>(x), photo.Height - view.Height - ToInteger<int>(y));
        // The drawn pixels may bring an alpha of their own, which would leave the photo partly
        // transparent.
        for (Engine::Color32& pixel : photo.Values) pixel.A = 255;
        // The photo is moved away here and must not be used below. A failure shows up later,
        // through PhotoFailureNotifier.
        Gallery::Save(std::move(photo), "Marrow Vale", NameOfPhoto());
        Animate("Capture");
        for (const AssetReference& sound : Get().CaptureSfxs) PlaySound(sound);
    }

    static std::string NameOfPhoto() {
        const std::time_t now = std::time(nullptr);
        std::tm local{};
        localtime_r(&now, &local);
        // The year in tm counts from 1900 and the month from 0, hence the additions: 99 and 11
        // stand for 1999 and 12.
        return Format("marrow-vale-%04d-%02d-%d--%02d-%02d-%02d", local.tm_year + 1900, local.tm_mday, local.tm_mon + 1,
                      local.tm_hour, local.tm_min, local.tm_sec);
    }

    Part<DrovButtonBase> m_close{*this, "Close"};
    Part<DrovButtonBase> m_reverse{*this, "Reverse"};
    Part<RectTransform> m_finder{*this, "Finder"}, m_left{*this, "Left"}, m_right{*this, "Right"};
    Part<RectTransform> m_bottom{*this, "Bottom"}, m_top{*this, "Top"};
    Networking::Wish m_endOfFocus;
    bool m_wasInFocus = false;
    bool m_hasTakenPicture = false;  ///< in the last frame
    // Starts one pause in the past, so that a picture is allowed even at game time 0.
    double m_lastPicture = -PAUSE_SECONDS;
};

}

SCHEDULED(Holdables::PolaroidMenuDisplayer)
SCHEDULED(Holdables::PolaroidCameraRectSetter)
SCHEDULED(Holdables::PolaroidFovUpdater)
SCHEDULED(Holdables::PhotoFailureNotifier)
LISTED(Holdables::PolaroidMenuView)
