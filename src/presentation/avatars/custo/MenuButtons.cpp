// The customization menu's buttons around the avatar, and what others see of a player who is in it.
#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/ui/Pins.h"
#include "engine/Loop.h"
#include "engine/input/Touches.h"
#include "engine/ui/Label.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/custo/ItemGrid.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Avatars::Custo::UI {

using namespace Inputs;
using DB::AvatarDBUtil::Record;
using Localization::LocalizedTextProvider;
using Players::LocalPlayer;

struct UnownedNotice {
    LocalizedString UnownedText;
};
FIELDS(UnownedNotice, UnownedText)

static bool HasStoredLook(Contexts& p_role) {
    const GameEntity* player = LocalPlayerOf(p_role.game);
    const auto* id = player ? player->TryGet<AvatarId>() : nullptr;
    const DBEntity* stored = id ? p_role.dB.Find<Indices::DBId>(View(id->DBId)) : nullptr;
    return stored && stored->Has<Record>() && !stored->Get<Record>().Customizations.empty();
}

class CustoMenuAcceptButtonView final : public Engine::ComponentWith<UnownedNotice, ACustoMenuView> {
    /// The menu waits so long for the saved record, so that the old look doesn't appear for a moment.
    static constexpr float SAVE_TIME_OUT_SECONDS = 3;
    static constexpr float NOTIFICATION_SECONDS = 3;

    void Initialize() override {
        OnClickOf("Accept", [this] { TrySaveAvatar(); });
    }

    void TrySaveAvatar() {
        const AvatarView* view = AvatarView::TryGetLocalAvatarView(Role().game);
        const std::optional<Entitlement> user = LocalEntitlement(Role());
        if (!view || !view->Renderer() || !user) return;
        Avatar avatar = view->Renderer()->GetAvatar();
        // A record without items counts as if it had never been made.
        const auto& defaults = view->Renderer()->GetAvatarBase().Items;
        if (avatar.Items.empty() && !defaults.empty()) avatar.Items.push_back(defaults.front());
        for (const Customization& worn : avatar.Items) {
            const std::string refusal = user->Refusal(*worn.Asset);
            if (refusal.empty()) continue;
            JDebug::LogWarning(refusal);
            return Run(NotifyUnowned(*worn.Asset));
        }
        avatar.Id = LocalPlayerOf(Role().game)->Get<AvatarId>().DBId;
        Send<SaveAvatar>({DB::AvatarDBUtil::Encode(DB::AvatarDBUtil::ToDB(avatar))});
        Run(Close());
    }

    Engine::Routine Close() {
        m_unowned->SetAlpha(0);
        m_accept->Hide();
        m_saving->Show();
        co_await Engine::Seconds(SAVE_TIME_OUT_SECONDS);
        // While a new player has no look, the server opens the menu again, and the player would have to accept twice.
        for (int tries = 0; tries < 10 && !HasStoredLook(Role()); ++tries) co_await Engine::Seconds(1);
        // The input is repeated, because it can be lost, and the player can press no other button now.
        for (;; co_await Engine::Seconds(1)) Send<ExitAvatarCustomization>();
    }

    /// Names the item, and shows it among the others of its kind, where the player can choose another one.
    Engine::Routine NotifyUnowned(const Item& p_item) {
        const std::string name = LocalizedTextProvider::WithTerm(p_item.Asset.DisplayName).GetText();
        m_unownedText->SetText(
            LocalizedTextProvider::WithTerm(Get().UnownedText).WithLocalVariable("ITEM_NAME", name).GetText());
        Send<SelectCustoCategory>({p_item.BodyPart()});
        m_unowned->SetAlpha(1);
        if (!m_punch.IsActive()) m_punch = Engine::PunchScale(m_unowned->Owner(), ONE * 0.05f, 0.3f);
        co_await Engine::Seconds(NOTIFICATION_SECONDS);
        m_unowned->SetAlpha(0);
    }

    Part<Engine::CanvasGroup> m_unowned{*this, "Unowned"};
    Part<Engine::Label> m_unownedText{*this, "Unowned/Text"};
    Part<Engine::CanvasGroup> m_accept{*this, "Accept"};
    Part<Engine::CanvasGroup> m_saving{*this, "Saving"};
    Engine::Tween m_punch;
};

/// A new player has no look to go back to, and so no such button.
class CustoMenuCancelButtonView final : public ACustoMenuView {
    void Initialize() override {
        OnClickOf("Back", [this] { Send<ExitAvatarCustomization>(); });
        m_back->Owner().SetActive(HasStoredLook(Role()));
    }

    Part<Drovix::UI::DrovButtonBase> m_back{*this, "Back"};
};

class CustoMenuZoomButtonView final : public AMenuView<ViewOf<UIEntity, CustoMenuZoomed>> {
    void Initialize() override {
        OnClickOf("Zoom", [this] { Send<ToggleCustoMenuZoom>({!Entity().Is<CustoMenuZoomed>()}); });
    }
    void OnChanged(UIEntity&, const CustoMenuZoomed&) override { m_toggle->UpdateState(true); }
    void OnRemoved(UIEntity&, Removed<CustoMenuZoomed>) override { m_toggle->UpdateState(false); }

    Part<Drovix::UI::DrovButtonToggle> m_toggle{*this, "Zoom"};
};

/// Turns the avatar while a finger is on one of its buttons, if the finger has also gone down on one.
class CustoMenuRotationButtonsView final : public ACustoMenuView {
    void OnUpdate() override {
        if (!IsLinked() ||
            std::exchange(m_touchUpdate, Engine::Touches::UpdateCount()) == Engine::Touches::UpdateCount())
            return;
        for (const auto& finger : Engine::Touches::Fingers()) {
            const float direction =
                DirectionOf(finger->StartElement.Get()) != 0 ? DirectionOf(finger->ElementBelow()) : 0;
            if (direction != 0) return Send<RotateAvatarInCusto>({direction});
        }
    }

    static float DirectionOf(const Engine::Object* p_element) {
        if (!p_element) return 0;
        return p_element->Name() == "TurnLeft" ? 1 : p_element->Name() == "TurnRight" ? -1 : 0;
    }

    uint64_t m_touchUpdate = 0;
};

class CustoPlayerLevelView final : public ACustoMenuView {
    void Initialize() override { Run(ShowLevel()); }

    Engine::Routine ShowLevel() {
        while (!LocalEntitlement(Role())) co_await Engine::NextFrame();
        m_levelText->SetText(std::to_string(LocalEntitlement(Role())->Level));
    }

    Part<Engine::Label> m_levelText{*this, "Level/Text"};
};

struct DressingMarkerSettings {
    AssetReference PinTemplate;
    Vector3 PinAnchor;
};
FIELDS(DressingMarkerSettings, PinTemplate, PinAnchor)

/// On the view of a player: shows other players why this one stands still.
class InAvatarCustomizationView final : public GameView<DressingMarkerSettings, InAvatarCustomization> {
    static constexpr float LINGER_SECONDS = 1;

    void OnChanged(GameEntity& p_player, const InAvatarCustomization&) override {
        m_hiding.Stop();
        if (m_pin || p_player.Is<LocalPlayer>()) return;
        m_pin = EntityHandle(AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().PinTemplate));
        m_pin.Get()->Add<Pins::PinFollowGameEntity>({p_player.Get<Id>().Value, Get().PinAnchor});
    }
    void OnRemoved(GameEntity&, Removed<InAvatarCustomization>) override {
        if (m_pin && !m_hiding.IsRunning()) m_hiding.Start(Hide());
    }
    void OnUnlinked() override {
        if (m_pin) m_pin.Get()->Set<Destroyed>(true);
        m_pin = {};
    }
    Engine::Routine Hide() {
        co_await Engine::Seconds(LINGER_SECONDS);
        OnUnlinked();
    }

    EntityHandle<UIEntity> m_pin;
    Views::LinkedRoutine m_hiding{*this};
};

}

LISTED(Avatars::Custo::UI::CustoMenuAcceptButtonView)
LISTED(Avatars::Custo::UI::CustoMenuCancelButtonView)
LISTED(Avatars::Custo::UI::CustoMenuZoomButtonView)
LISTED(Avatars::Custo::UI::CustoMenuRotationButtonsView)
LISTED(Avatars::Custo::UI::CustoPlayerLevelView)
LISTED(Avatars::Custo::UI::InAvatarCustomizationView)
