// The customization menu's buttons around the avatar, and what others see of a player who is in it.
#include <algorithm>

#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/records/ShopUtility.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/ui/AvatarItems.h"
#include "engine/input/Touches.h"
#include "engine/ui/Label.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/custo/ItemGrid.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/widgets/LateKey.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Avatars::Custo::UI {

using namespace Inputs;
using Drovix::UI::CustoItemList;
using Localization::LocalizedTextProvider;
using Players::LocalPlayer;

struct AcceptTexts {
    LocalizedString UnownedText, NotSavedText;
};
FIELDS(AcceptTexts, UnownedText, NotSavedText)

class CustoMenuAcceptButtonView final : public Engine::ComponentWith<AcceptTexts, ACustoMenuView> {
    static constexpr float NOTIFICATION_SECONDS = 3;

    void Initialize() override {
        OnClickOf("Accept", [this] { TrySaveAvatar(); });
        WhileLinked(Drovix::UI::EnableLater(Role(), *m_acceptKey, 1));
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
            // Shows the item among the others of its kind, where the player can choose another one.
            Send<SelectCustoCategory>({worn.Asset->BodyPart()});
            const bool isListed = std::ranges::count(user->Catalogue, worn.Asset->Name, &Backend::AvatarAPI::Asset::Id);
            if (isListed && user->HasUnlocked(*worn.Asset)) return Beside<AvatarCustoItemGrid>().Offer(*worn.Asset);
            return Run(Notify(TextAbout(Get().UnownedText, *worn.Asset).GetText()));
        }
        Run(Save(std::move(avatar)));
    }

    Engine::Routine Save(Avatar p_avatar) {
        m_notice->SetAlpha(0);
        m_accept->Hide();
        m_saving->Show();
        bool isStored = false;
        co_await StoreLook(Role(), std::move(p_avatar), isStored);
        if (isStored) co_return Send<ExitAvatarCustomization>();
        m_accept->Show();
        m_saving->Hide();
        m_reading.Start(ReadClothesAgain());
        co_await Notify(LocalizedTextProvider::WithTerm(Get().NotSavedText).GetText());
    }

    /// The host may have changed the clothes since this client has read the list of them. "Accept" needs a list, so the
    /// old one stays until the new one is there.
    Engine::Routine ReadClothesAgain() {
        const auto list = DB::Call(Role().dBIO, Api::Assets::List, {});
        co_await list;
        if (list.HasFailed()) co_return;
        Shop::ShopUtility::ReadOwnedItems(Role());
        if (UIEntity* old = Role().uI.UniqueEntity<CustoItemList>()) Role().uI.Destroy(*old);
        Role().uI.ReplaceUnique<CustoItemList>({list.Result().Assets});
    }

    Engine::Routine Notify(std::string p_text) {
        m_noticeText->SetText(p_text);
        m_notice->SetAlpha(1);
        if (!m_punch.IsActive()) m_punch = Engine::PunchScale(m_notice->Owner(), ONE * 0.05f, 0.3f);
        co_await Engine::Seconds(NOTIFICATION_SECONDS);
        m_notice->SetAlpha(0);
    }

    Part<Engine::CanvasGroup> m_notice{*this, "Notice"};
    Part<Engine::Label> m_noticeText{*this, "Notice/Text"};
    Part<Engine::CanvasGroup> m_accept{*this, "Accept"};
    Part<Engine::KeyBinding> m_acceptKey{*this, "Accept"};
    Part<Engine::CanvasGroup> m_saving{*this, "Saving"};
    Engine::RunningTween m_punch;
    Views::LinkedRoutine m_reading{*this};
};

/// Leaves the menu without a change. A new player has no look to go back to, and so doesn't see this button.
class CustoMenuCancelButtonView final : public ACustoMenuView {
    void Initialize() override {
        OnClickOf("Back", [this] { Send<ExitAvatarCustomization>(); });
        m_back->Owner().SetActive(false);
        Run(Offer());
    }

    Engine::Routine Offer() {
        while (!StoredLook(Role())) co_await Engine::NextFrame();
        m_back->Owner().SetActive(!StoredLook(Role())->Customizations.empty());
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

    float DirectionOf(const Engine::Object* p_element) const {
        if (!p_element) return 0;
        return p_element == m_turnLeft.Get() ? 1 : p_element == m_turnRight.Get() ? -1 : 0;
    }

    Part<Engine::Object> m_turnLeft{*this, "TurnLeft"}, m_turnRight{*this, "TurnRight"};
    uint64_t m_touchUpdate = 0;
};

class CustoPlayerLevelView final : public ACustoMenuView {
    /// The level may arrive after the menu has opened, and may rise with the experience of the last match.
    void OnUpdate() override {
        const GameEntity* player = IsLinked() ? LocalPlayerOf(Role().game) : nullptr;
        if (const auto level = player ? LevelOf(Role().game, *player) : std::nullopt)
            m_levelText->SetText(std::to_string(*level));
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
        if (!m_pin.Get() && !p_player.Is<LocalPlayer>())
            m_pin.Follow(Role().uI, Get().PinTemplate, p_player, Get().PinAnchor);
    }
    void OnRemoved(GameEntity&, Removed<InAvatarCustomization>) override {
        if (m_pin.Get() && !m_hiding.IsRunning()) m_hiding.Start(Hide());
    }
    Engine::Routine Hide() {
        co_await Engine::Seconds(LINGER_SECONDS);
        m_pin.Destroy();
    }

    Pins::OwnPin m_pin{*this};
    Views::LinkedRoutine m_hiding{*this};
};

}

LISTED(Avatars::Custo::UI::CustoMenuAcceptButtonView)
LISTED(Avatars::Custo::UI::CustoMenuCancelButtonView)
LISTED(Avatars::Custo::UI::CustoMenuZoomButtonView)
LISTED(Avatars::Custo::UI::CustoMenuRotationButtonsView)
LISTED(Avatars::Custo::UI::CustoPlayerLevelView)
LISTED(Avatars::Custo::UI::InAvatarCustomizationView)
