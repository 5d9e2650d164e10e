// The interface for players in the headquarters, and the menus that it opens.
#include <cmath>
#include <cstdio>

#include "core/base/JDebug.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Progression.h"
#include "data/meta/Shop.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "data/world/RunningMatch.h"
#include "data/world/Teams.h"
#include "data/world/TimedSessions.h"
#include "data/world/Users.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/LateKey.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Invitation.h"
#include "presentation/world/Standing.h"

namespace Drovix::Episodes::UI {

struct HqHudMaskModifierManager : DrovSystem {
    void Execute() {
        const auto* config = Config().TryUnique<EpisodesConfigComponent>();
        if (!config) return;
        // The holder is made in the first tick that finds a config, and is then reused. After
        // that, only its display follows whether the player is in the headquarters.
        UIEntity* holder = UI().UniqueEntity<HQHudMaskModifier>();
        if (!holder) {
            const auto& [show, hide, priority] = config->HQHudMaskModifier;
            holder = &UI().CreateEntity();
            holder->Set<HQHudMaskModifier>(true);
            holder->Add<Drovix::UI::HudMaskModifier>({show, hide, 0});
        }
        const GameEntity* player = LocalPlayerOf(Game());
        Drovix::UI::SetDisplayed(*holder, player && player->Is<InHQ>());
    }
};

}

namespace Drovix::HQ::UI {

using namespace Drovix::UI;
using Cards::UI::CardsCollectionMenu;
using Players::LocalPlayer;
using Shop::UI::ShopMenu;
using Users::UI::Inputs::BackToPreviousMenu;

// Both handlers take their behaviour from MenuOpener, and only pair an input with its menu and
// config. HQOverlayView sends these inputs from its buttons "Profile" and "Social".
struct OpenProfileMenuHandler : MenuOpener<Inputs::OpenProfileMenu, ProfileMenu, &MenuConfigComponent::Profile> {};
struct OpenSocialMenuHandler : MenuOpener<Inputs::OpenSocialMenu, SocialMenu, &MenuConfigComponent::Social> {};

// The overlay itself marks that the player was in the headquarters. While IsInHQ holds, it stays
// open and is only hidden behind a menu. In the first tick after that it still exists, so it is
// closed together with the menus and reward overlays; later ticks find no overlay and return
// early.
struct HQOverlayUpdater : DrovSystem {
    void Execute() {
        UIEntity* menu = UI().UniqueEntity<CurrentMenu>();
        if (IsInHQ()) return SetDisplayed(Open<HQOverlay>(UI(), Config().Unique<OverlayConfigComponent>().HQ), !menu);
        if (!UI().Is<HQOverlay>()) return;
        Close<HQOverlay>(UI());
        for (UIEntity& open : UI().GetGroup(
                 AllOf<Menu>()
                     .AnyOf<ProfileMenu, ShopMenu, CardsCollectionMenu, SocialMenu, Progression::UI::AdventurePassMenu,
                            Teams::UI::TeamMenu, Teams::UI::TeamResearchMenu>()))
            open.Set<Destroyed>(true);
        // A friend may start the match while the player still looks at a reward. A command would be lost when the next
        // tick begins with a replay.
        CreateInput<Progression::Inputs::CloseGettingRewardOverlay>(Role());
        CreateInput<Cards::UI::Inputs::CloseCardsBoosterOverlay>(Role());
    }

private:
    bool IsInHQ() const {
        const GameEntity* player = LocalPlayerOf(Game());
        if (!player) return false;
        // During a cinematic, InHQ is not consulted: only the cinematic of the closed hours counts
        // as being in the headquarters. An Id that finds no entity counts as having left.
        if (!player->Has<Cinematics::CinematicRef>()) return player->Is<Episodes::InHQ>();
        const GameEntity* cinematic = Game().Find<Indices::Id>(player->Get<Cinematics::CinematicRef>().Id);
        return cinematic && cinematic->Is<TimedSessions::ClosedHoursCinematic>();
    }
};

struct HQOverlaySettings {
    ColorPalette NewClaimWaitingPalette, NoClaimWaitingPalette;
};
FIELDS(HQOverlaySettings, NewClaimWaitingPalette, NoClaimWaitingPalette)

/// The screen needn't have a button for every menu, or the badge "NewCards" and the marker "ClaimWaiting".
class HQOverlayView final : public Engine::ComponentWith<HQOverlaySettings, ScreenView<>> {
    void OnStart() override {
        Connect<ProfileMenu, Inputs::OpenProfileMenu>("Profile");
        Connect<SocialMenu, Inputs::OpenSocialMenu>("Social");
        Connect<CardsCollectionMenu, Cards::UI::Inputs::OpenCardsCollectionMenu>("Deck");
        Connect<ShopMenu, Shop::Inputs::OpenShopMenu>("Shop");
        Connect<Progression::UI::AdventurePassMenu, Progression::Inputs::OpenAdventurePassMenu>("Pass");
        m_playButton->OnClick.Always([this](bool) {
            if (IsLinked()) Standing::PressPlay(Role());
        });
    }

    template <class TMenu, class TInput>
    void Connect(const char* p_button) {
        if (!FindPart<DrovButtonBase>(Owner(), p_button)) return;
        OnClickOf(p_button, [this] {
            // The current menu is read at the click, not when the button is connected. A click for
            // the menu that is already current sends nothing; with another menu or none, the input
            // goes out.
            const UIEntity* current = Role().uI.UniqueEntity<CurrentMenu>();
            if (!current || !current->Has<TMenu>()) Send<TInput>();
        });
    }

    /// The key that led back from the last match must not lead into the next one.
    void Initialize() override {
        // WhileLinked ties both waits to the link, so that one still pending ends with it and does
        // not enable a key afterwards.
        for (auto* key : {&m_playKey, &m_cancelKey}) WhileLinked(EnableLater(Role(), **key, 2));
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // The name and the pass are shown even while the world is closed. The steps after the
        // check are skipped then, so the badge, the waiting text and the highlights keep their
        // last state under the hidden play button.
        ShowUser();
        m_playButtonGroup->Display(Standing::IsWorldOpen(Role()));
        if (!Standing::IsWorldOpen(Role())) return;
        if (m_newCards) m_newCards->SetAlpha(OfLocalPlayer<NewCardsInShop>() ? 1 : 0);
        ShowWaiting();
        Highlight();
    }

    /// Runs in each frame, because the progress may arrive later than the player.
    void ShowUser() const {
        if (const auto* name = OfLocalPlayer<Players::PlayerName>()) m_userName->SetPlainText(View(name->Value));
        const auto pass = Standing::Pass(Role());
        if (!pass) return;
        m_pass.Show(*pass);
        // A claimed level below the reached one means that a reward is waiting: level 5 with 3
        // claimed takes the palette for new claims, level 5 with 5 claimed takes the other.
        if (m_claimWaiting)
            m_claimWaiting->SetPalette(pass->ClaimedLevel < pass->Level ? Get().NewClaimWaitingPalette
                                                                        : Get().NoClaimWaitingPalette);
    }

    void ShowWaiting() const {
        const GameEntity* team = Standing::Team(Role());
        // The team is part of the condition because it is dereferenced below. The early return for
        // a player who isn't waiting also covers a null team.
        const bool isWaiting = team && Standing::WantsToPlay(Role());
        m_playButton->SetPlayState(isWaiting);
        m_waiting->SetAlpha(isWaiting ? 1 : 0);
        if (!isWaiting) return;
        m_waitingText->SetText(ReasonToWait(*team));
        const auto* line = team->TryGet<Episodes::InWaitingLine>();
        const uint32_t now = TimeHelpers::Now(Role());
        // A team without InWaitingLine counts from now and shows "0:00". The clamp below keeps a
        // start tick ahead of the current one from giving negative seconds.
        const auto waited = Times::Duration::Between(line ? line->StartTick : now, now);
        const int seconds = std::max(0, static_cast<int>(waited.Seconds()));
        char text[8];
        // For example, 125 seconds give "2:05". The minutes start again at 0 after each hour, so
        // the text has at most five characters and fits the buffer with its terminator.
        std::snprintf(text, sizeof text, "%d:%02d", seconds / 60 % 60, seconds % 60);
        m_playButton->UpdateWaitingTimer(text);
    }

    std::string ReasonToWait(const GameEntity& p_team) const {
        using namespace Localization;
        const auto* match = p_team.TryGet<Episodes::RunningMatch>();
        if (!match) return TermTable::Translate({"Hub.Waiting"});
        const auto rest = Times::Duration::Between(TimeHelpers::Now(Role()), match->LastTick);
        // Rounds up, so that a rest of 61 seconds reads as 2 minutes. The minimum of 1 covers a
        // match at or past its last tick, where the rest is zero or negative.
        const int minutes = std::max(1, static_cast<int>(std::ceil(rest.Minutes())));
        return LocalizedTextProvider::WithTerm({"Hub.MatchRuns"})
            .WithLocalVariable("MINUTES", std::to_string(minutes))
            .GetText();
    }

    // Lights at most one button, the first in the list whose menu is open. The place counts as
    // taken even if the screen lacks that button: with the shop and the deck open and no shop
    // button, the deck stays unlit too.
    void Highlight() const {
        UIContext& ui = Role().uI;
        const std::pair<DrovButtonToggle*, bool> menus[] = {{m_profile.Get(), ui.Is<ProfileMenu>()},
                                                            {m_shop.Get(), ui.Is<ShopMenu>()},
                                                            {m_deck.Get(), ui.HasUnique<CardsCollectionMenu>()},
                                                            {m_social.Get(), ui.Is<SocialMenu>()}};
        bool isTaken = false;
        for (const auto& [toggle, isOpen] : menus) {
            if (toggle) toggle->UpdateState(isOpen && !isTaken);
            isTaken |= isOpen;
        }
    }

    Standing::PassDisplay m_pass{*this};
    OptionalPart<DrovButtonToggle> m_profile{*this, "Profile"}, m_shop{*this, "Shop"};
    OptionalPart<DrovButtonToggle> m_deck{*this, "Deck"}, m_social{*this, "Social"};
    OptionalPart<Engine::CanvasGroup> m_newCards{*this, "NewCards"};
    OptionalPart<GradientImage> m_claimWaiting{*this, "ClaimWaiting"};
    Part<PlayButton> m_playButton{*this, "PlayButton"};
    Part<Engine::KeyBinding> m_playKey{*this, "PlayButton/Play"}, m_cancelKey{*this, "PlayButton/Cancel"};
    Part<Engine::CanvasGroup> m_playButtonGroup{*this, "PlayButton"};
    Part<Engine::Label> m_userName{*this, "UserName"};
    // Two components of one object: ShowWaiting switches the group's alpha between 0 and 1, and
    // writes the reason into the label. The play button and its group share an object in the same
    // way.
    Part<Engine::CanvasGroup> m_waiting{*this, "Waiting"};
    Part<Engine::Label> m_waitingText{*this, "Waiting"};
};

/// Moves the player to the other faction.
class ServerChangeView final : public ScreenView<> {
    void OnStart() override {
        OnClickOf("ChangeFaction", [this] { m_confirm->Show(); });
        OnClickOf("Confirm/No", [this] { m_confirm->Hide(); });
        OnClickOf("Confirm/Yes", [this] { Change(); });
    }
    void Initialize() override {
        // The question may still be open from an earlier use of the view, so it is hidden before
        // the player's faction is shown.
        m_confirm->Hide();
        Standing::ShowFaction(Role(), Owner(), m_logo);
    }

    // The target is the first faction of the group that is neither hidden nor the player's own,
    // and the return keeps the loop from sending a second change. Without such a faction an error
    // is logged and the menu stays open, because BackToPreviousMenu is sent only after
    // ChangeFaction.
    void Change() const {
        using namespace Factions;
        m_confirm->Hide();
        if (!Role().game.Is<LocalPlayer>()) return JDebug::LogError("Local Player Entity not found");
        const auto* own = OfLocalPlayer<FactionRef>();
        if (!own) return JDebug::LogError("FactionRef component not found on local player entity");
        for (const GameEntity& faction : Role().game.GetGroup(AllOf<Faction>())) {
            if (faction.Get<Faction>().Hidden || faction.Get<Id>().Value == own->FactionId) continue;
            Send<Factions::Inputs::ChangeFaction>({faction.Get<Id>().Value});
            return Send<BackToPreviousMenu>();
        }
        JDebug::LogError("No faction entity found");
    }

    Part<Engine::CanvasGroup> m_confirm{*this, "Confirm"};
    Views::UntilUnlinked<Assets::AssetSlot> m_logo{*this};
};

// The view keeps no state: the click reads Role() at that moment and leaves the invitation to
// Worlds::InviteFriends.
class SocialMenuView final : public ScreenView<> {
    void OnStart() override {
        OnClickOf("Invite", [this] { Worlds::InviteFriends(Role()); });
    }
};

}

SCHEDULED(Episodes::UI::HqHudMaskModifierManager)
SCHEDULED(HQ::UI::OpenProfileMenuHandler)
SCHEDULED(HQ::UI::OpenSocialMenuHandler)
SCHEDULED(HQ::UI::HQOverlayUpdater)
LISTED(HQ::UI::HQOverlayView)
LISTED(HQ::UI::ServerChangeView)
LISTED(HQ::UI::SocialMenuView)
