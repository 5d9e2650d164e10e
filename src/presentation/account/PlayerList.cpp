// Shows the other players of the world, with buttons for what one can do with them. The client only decides which
// buttons to show. The server checks a moderator's rights again.
#include <map>

#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/loop/Turns.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/audio/Voice.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "engine/input/Screen.h"
#include "gameplay/social/Mutes.h"
#include "presentation/touch/TouchReceivers.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"
#include "presentation/world/TeamNotices.h"

namespace Drovix::Moderation::UI {

using namespace Drovix::UI;
using Localization::TermTable::Translate;
using Players::PlayerInfo;
using Teams::UI::TextAbout;

// While the local user isn't known, the answer is no. The comparison relies on the order of
// EUserPerms: each rank from Mod upwards passes.
static bool IsModerator(Contexts& p_client) {
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    return user && user->GetPerms() >= Backend::UserAPI::V1::EUserPerms::Mod;
}

// A panel that asks one question at a time. Show replaces both the title and the stored action, so
// a question that is still open is dropped without an answer.
class ModerationConfirmation : public Engine::Component {
public:
    void Show(const std::string& p_title, std::function<void()> p_onConfirm) {
        m_title->SetText(p_title);
        m_onConfirm = std::move(p_onConfirm);
        m_group->Show();
    }
    void Hide() { m_group->Hide(); }
    bool IsOpen() const { return m_group->IsVisible(); }

protected:
    void OnStart() override {
        m_cancel->OnClick.Always([this] { Hide(); });
        m_confirm->OnClick.Always([this] {
            // The action is taken out of the member before it runs, so a second click on the
            // button finds nothing to repeat. Hide runs after it, so an action that opened this
            // same panel again would see it closed at once.
            if (m_onConfirm) std::exchange(m_onConfirm, {})();
            Hide();
        });
    }

private:
    std::function<void()> m_onConfirm;

    Part<Engine::Label> m_title{*this, "Title"};
    Part<Engine::CanvasGroup> m_group{*this};
    Part<DrovButtonBase> m_cancel{*this, "Cancel"};
    Part<DrovButtonBase> m_confirm{*this, "Confirm"};
};

struct ModerationReasonSettings {
    std::string Reason;  ///< the text that is stored; it doesn't depend on the language
};
FIELDS(ModerationReasonSettings, Reason)

class ModerationReason final : public Engine::ComponentWith<ModerationReasonSettings> {
public:
    DrovButtonToggle& Button() const { return *m_button; }

private:
    Part<DrovButtonToggle> m_button{*this};
};

// The same question, but Confirm stays off until one of the reasons below this object is chosen.
// The chosen reason is passed on as its stored text.
class ModerationReasons final : public ModerationConfirmation {
public:
    // This hides the base's Show instead of overriding it, because the action takes the reason as
    // an argument. The base gets a wrapper that reads m_selected only on the click, so the last
    // choice before Confirm counts.
    void Show(const std::string& p_title, std::function<void(const std::string&)> p_onConfirm) {
        SelectReason(nullptr);
        ModerationConfirmation::Show(p_title, [this, p_onConfirm] {
            if (m_selected) p_onConfirm(m_selected->Get().Reason);
        });
    }

private:
    void OnStart() override {
        // The base connects Cancel and Confirm in its own OnStart. Without this call neither
        // button would do anything.
        ModerationConfirmation::OnStart();
        m_reasons = Owner().FindAllBelow<ModerationReason>();
        for (ModerationReason* reason : m_reasons)
            reason->Button().OnClick.Always([this, reason] { SelectReason(reason); });
    }

    void SelectReason(const ModerationReason* p_reason) {
        m_selected = p_reason;
        // Comparing addresses leaves at most one button on. With a null reason all of them go off,
        // and the line below also turns Confirm off.
        for (const ModerationReason* reason : m_reasons) reason->Button().UpdateState(reason == p_reason);
        m_confirm->SetInteractable(p_reason);
    }

    // The base keeps its own part for this button private, so this is a second way to the same
    // "Confirm".
    Part<DrovButtonBase> m_confirm{*this, "Confirm"};
    Engine::PooledVector<ModerationReason*> m_reasons;
    const ModerationReason* m_selected = nullptr;
};

// The other playground's colour marks the name of a player for whom IsOnSamePlayground is false.
// The default background is used only as long as nobody has called SetBackgroundColor.
struct PlayerInfoSettings {
    ColorPalette DefaultBackgroundColor, SameTeamBackgroundColor;
    Color DefaultNameColor{1, 1, 1, 1}, OtherPlaygroundColor{1, 0.92156863f, 0.015686275f, 1};
    LocalizedString ReportPopupTitle, TeamFullTerm, AlreadyInTeamTerm, InviteRequestSentTerm, ChangeNameTerm;
    LocalizedString ForceMuteTerm, CancelForceMuteTerm, BanTerm, UnbanTerm, BanPopupTitle;
    LocalizedString JoinRequestSentTerm;
};
FIELDS(PlayerInfoSettings, DefaultBackgroundColor, SameTeamBackgroundColor, DefaultNameColor, OtherPlaygroundColor,
       ReportPopupTitle, TeamFullTerm, AlreadyInTeamTerm, InviteRequestSentTerm, ChangeNameTerm, ForceMuteTerm,
       CancelForceMuteTerm, BanTerm, UnbanTerm, BanPopupTitle, JoinRequestSentTerm)

/// Shows one player, with a button for each possible action.
class PlayerInfoView final
    : public Engine::ComponentWith<PlayerInfoSettings, ScreenView<ViewOf<GameEntity, PlayerInfo>>> {
public:
    void Offer(bool p_playersActions, bool p_moderatorsActions) const {
        m_defaultElements->SetActive(p_playersActions);
        m_moderationElements->SetActive(p_moderatorsActions);
    }
    // The colour is kept even while the team's colour covers it, so that the row can return to its
    // stripe when the player leaves the team.
    void SetBackgroundColor(const ColorPalette& p_color) {
        m_background = p_color;
        UpdateBackground();
    }

private:
    void OnStart() override {
        OnClickOf("Report", [this] { AskWhy<Report>(Get().ReportPopupTitle); });
        // This sends the wanted state, the opposite of the present one, and not a request to
        // toggle.
        OnClickOf("Mute", [this] { Send<Audio::Voice::Inputs::VoiceLocalMute>({Info().UserId, !IsMuted()}); });
        OnClickOf("TeamUp", [this] { TeamUp(); });
        OnClickOf("ChangeName", [this] { Confirm<ForceChangeName>(Get().ChangeNameTerm); });
        // Whether the click sets or lifts the mute is decided when the button is pressed, from the
        // same flag that chose its text in OnChanged.
        OnClickOf("ForceMute", [this] {
            Info().IsForceMuted ? Confirm<CancelForceMute>(Get().CancelForceMuteTerm)
                                : Confirm<ForceMute>(Get().ForceMuteTerm);
        });
        // A ban needs a reason and so opens the panel. Lifting one is sent at once, without a
        // question.
        OnClickOf("Ban", [this] { Info().IsBanned ? Send<Unban>({Info().UserId}) : AskWhy<Ban>(Get().BanPopupTitle); });
    }

    void OnChanged(GameEntity&, const PlayerInfo& p_info) override {
        m_playerName->SetPlainText(View(p_info.DisplayName));
        m_playerName->SetColor(p_info.IsOnSamePlayground ? Get().DefaultNameColor : Get().OtherPlaygroundColor);
        m_banText->SetText(Translate(p_info.IsBanned ? Get().UnbanTerm : Get().BanTerm));
        m_forceMuteText->SetText(Translate(p_info.IsForceMuted ? Get().CancelForceMuteTerm : Get().ForceMuteTerm));
        // AskWhy turns this button off after a report. The row may show another player by now, so
        // a change makes reporting possible again.
        m_report->SetInteractable(true);
        UpdateBackground();
    }
    void OnRemoved(GameEntity&, Removed<PlayerInfo>) override {}

    /// This looks in each tick, because mutes and the local player's team can change without any change of the shown
    /// player.
    void OnUpdate() override {
        // The order matters: Entity() is asked only once the view is linked, and the helpers below
        // read PlayerInfo, which may have been removed from an entity that still exists.
        if (!IsLinked() || !IsNewTick() || !Entity().Has<PlayerInfo>()) return;
        if (m_mute->CurState() != IsMuted()) m_mute->UpdateState(IsMuted());
        if (m_isInSameTeam != IsInSameTeam()) UpdateBackground();
        // The button should be on exactly when the teams differ. So equal values mean that it is
        // wrong: on in the same team, or off in different ones. Only then is it set.
        if (m_teamUp->IsInteractable() == m_isInSameTeam) m_teamUp->SetInteractable(!m_isInSameTeam);
    }

    // Callers need a linked entity that has PlayerInfo. The reference belongs to the entity, so
    // actions that run later copy the user's id instead of keeping it.
    const PlayerInfo& Info() const { return Entity().Get<PlayerInfo>(); }
    std::string About(const LocalizedString& p_term) const {
        return TextAbout(p_term, "PLAYER_NAME", View(Info().DisplayName));
    }

    bool IsMuted() const { return Audio::Voice::HasMuted(Role(), Info().UserId); }
    // Teams are compared by name. A local player without a team entity is in nobody's team, even
    // if the shown player has no team either.
    bool IsInSameTeam() const {
        const GameEntity* own = Standing::Team(Role());
        return own && own->Has<Teams::Team>() && own->Get<Teams::Team>().Name == Info().TeamName;
    }

    void UpdateBackground() {
        // The result is stored because OnUpdate compares it with the present state to notice a
        // change of team.
        m_isInSameTeam = IsInSameTeam();
        // The team's colour comes first, then the colour that the list gave, then the default.
        m_backgroundImage->SetPalette(m_isInSameTeam ? Get().SameTeamBackgroundColor
                                                     : m_background.value_or(Get().DefaultBackgroundColor));
    }

    /// A popup may stay open after this row has gone, or after it shows another player.
    template <class TInput>
    void Confirm(const LocalizedString& p_action) const {
        // The action captures the role and a copy of the user's id, but not this view, so it still
        // concerns the player named in the title. The name is escaped, so that markup in it is
        // shown as plain text.
        m_confirmation->Show(Translate(p_action) + ": " + Engine::EscapeMarkup(View(Info().DisplayName)),
                             [&role = Role(), user = Info().UserId] { CreateInput<TInput>(role, {user}); });
    }
    template <class TInput>
    void AskWhy(const LocalizedString& p_title) const {
        // Only a report has a button to turn off afterwards. For a ban the reference stays null,
        // and the check in the action skips it.
        const Engine::Ref<DrovButtonBase> once = std::is_same_v<TInput, Report> ? m_report.Get() : nullptr;
        m_reasonsPanel->Show(About(p_title), [&role = Role(), user = Info().UserId, once](const std::string& p_reason) {
            CreateInput<TInput>(role, {user, p_reason});
            if (once) once->SetInteractable(false);
        });
    }

    void TeamUp() const {
        using Teams::TeamPlayers;
        // The shown player's team is looked up by its name. If it has no entity or no list of
        // players yet, the click does nothing. The two checks on the local player's side further
        // down are logged instead.
        const GameEntity* theirs = Role().game.Find<Indices::Team>(View(Info().TeamName));
        if (!theirs || !theirs->Has<TeamPlayers>() || !Role().game.Is<Players::LocalPlayer>()) return;
        if (!OfLocalPlayer<Teams::TeamRef>()) return JDebug::LogError("Local player has no TeamRef component");
        const GameEntity* own = Standing::Team(Role());
        if (!own || !own->Has<TeamPlayers>())
            return JDebug::LogError("Local player team entity has no TeamPlayers component");

        const auto size = [](const GameEntity* p_team) { return std::ssize(p_team->Get<TeamPlayers>().PlayersData); };
        // The larger team decides whether there is room. With four players per team, sizes 1 and 4
        // give "full", 1 and 2 an invitation, 3 and 1 a request to join, and 2 and 2 the last
        // message, because neither player is alone.
        if (std::max(size(theirs), size(own)) >= Role().config.Unique<Teams::TeamConfigComponent>().PlayersPerTeam) {
            Tell(Translate(Get().TeamFullTerm));
        } else if (size(theirs) == 1) {
            // This case comes before the request to join, so two players who are both alone get an
            // invitation. It goes to the player, whereas the request below goes to the team's
            // entity.
            Send<Teams::Inputs::InvitePlayer>({Info().UserId});
            Tell(Translate(Get().InviteRequestSentTerm));
        } else if (size(own) == 1) {
            Send<Teams::Inputs::JoinTeamRequest>({theirs->Get<Id>().Value});
            Tell(Translate(Get().JoinRequestSentTerm));
        } else {
            Tell(About(Get().AlreadyInTeamTerm));
        }
    }
    void Tell(std::string p_text) const { NotificationsUtil::CreateNotification(Role().uI, std::move(p_text)); }

    Part<DrovButtonToggle> m_mute{*this, "Mute"};
    Part<GradientImage> m_backgroundImage{*this, "Background"};
    Linked<ModerationConfirmation> m_confirmation{*this, "Confirmation"};  // all rows share these two
    Linked<ModerationReasons> m_reasonsPanel{*this, "Reasons"};
    Part<Engine::Object> m_defaultElements{*this, "DefaultElements"};
    Part<Engine::Object> m_moderationElements{*this, "ModerationElements"};
    Part<Engine::Label> m_playerName{*this, "PlayerName"};
    Part<Engine::Label> m_banText{*this, "Ban/Text"};
    Part<Engine::Label> m_forceMuteText{*this, "ForceMute/Text"};
    Part<Drovix::UI::DrovButtonBase> m_report{*this, "Report"};
    Part<Drovix::UI::DrovButtonBase> m_teamUp{*this, "TeamUp"};
    // Empty until the list gives the row a stripe. The overlay doesn't give one, so there the
    // default colour shows.
    std::optional<ColorPalette> m_background;
    bool m_isInSameTeam = false;
};

// Default lists players of the own faction who pass IsHere, with the players' buttons. Moderation
// lists everybody else in the world, with the moderators' buttons.
enum class EPlayerInfosMode : uint8_t { Default, Moderation };

struct PlayerInfosSettings {
    ColorPalette EvenBgColor, OddBgColor;
};
FIELDS(PlayerInfosSettings, EvenBgColor, OddBgColor)

/// The list in the team menu.
class PlayerInfosView final : public Engine::ComponentWith<PlayerInfosSettings, ScreenView<>> {
    void OnStart() override {
        // Only the mode changes here. The next tick's OnUpdate adds and removes the rows and swaps
        // the columns.
        OnClickOf("ModerationToggle", [this] {
            m_mode = m_mode == EPlayerInfosMode::Default ? EPlayerInfosMode::Moderation : EPlayerInfosMode::Default;
        });
    }

    void Initialize() override {
        // This button is the only way into the moderation mode, so hiding it keeps other players
        // in the default list.
        m_moderationToggle->SetActive(IsModerator(Role()));
        m_infos = Role().game.GetGroup(AllOf<PlayerInfo>());
    }

    /// Only visible players have a row, because a world has hundreds of players. They change only in ticks.
    void OnUpdate() override {
        if (!IsLinked() || !IsNewTick()) return;
        const auto* user = OfLocalPlayer<Users::UserRef>();
        const GameEntity* own = user ? Role().game.Find<Indices::PlayerInfoUserId>(View(user->UserID)) : nullptr;
        if (!own) return;
        // Each row counts as gone until its player turns up in the loop. The loop moves those rows
        // back, and what is left over belongs to players who have left or are no longer visible.
        std::map<uint32_t, Row> gone = std::exchange(m_rows, {});
        float place = 0;
        for (GameEntity& info : m_infos) {
            if (&info == own || !ShouldBeVisible(info.Get<PlayerInfo>(), own->Get<PlayerInfo>())) continue;
            const uint32_t id = info.Get<Id>().Value;
            // extract gives an empty node for an unknown id, and inserting an empty node reports
            // false. So this branch is for players without a row, while the others keep theirs
            // together with its number.
            if (!m_rows.insert(gone.extract(id)).inserted) {
                // The place counts only the players who still need a row, in the order of the
                // group. Whoever isn't given a turn is left out for now and asks again in the next
                // tick.
                if (!m_newRows.IsMine(&info, ++place)) continue;
                m_rows[id] = AddRow();
            }
            m_rows[id].View->Link(Role(), &info);
        }
        for (const auto& [id, row] : gone) row.View->Owner().Destroy();
        // m_added only grows, so the pair differs after any new row or change of mode. From
        // (Default, 3), one new row gives (Default, 4). Removed rows don't change it and are
        // checked separately. Before the first layout m_laidOut is empty, so even a list without
        // rows is laid out once.
        if (gone.empty() && m_laidOut == std::pair(m_mode, m_added)) return;
        m_laidOut = {m_mode, m_added};
        UpdateViews();
    }

    // The caller has already left out the local player, so this needs to judge only the others.
    bool ShouldBeVisible(const PlayerInfo& p_info, const PlayerInfo& p_own) const {
        return m_mode == EPlayerInfosMode::Moderation ||
               (p_info.FactionName == p_own.FactionName && Teams::UI::IsHere(p_info));
    }

    struct Row {
        // The row's object owns the view. OnUpdate must take the entry out of m_rows before it
        // destroys the object.
        PlayerInfoView* View = nullptr;
        int Number = 0;  ///< rows stand in the order in which they came
    };
    Row AddRow() {
        // The copy goes beside its template and is switched on by itself, so the template can stay
        // inactive.
        Engine::Object& row = m_playerRow->Clone(m_playerRow->Parent(), "Player");
        row.SetActive(true);
        return {&PartOf<PlayerInfoView>(row, "."), ++m_added};
    }

    void UpdateViews() const {
        const bool isDefault = m_mode == EPlayerInfosMode::Default;
        m_defaultColumns->SetActive(isDefault);
        m_moderationColumns->SetActive(!isDefault);
        m_nobody->SetAlpha(m_rows.empty() ? 1 : 0);
        // m_rows is sorted by the entities' ids. This second map sorts by the row's number, so
        // that the stripes alternate in the order in which the rows stand.
        std::map<int, PlayerInfoView*> ordered;
        for (const auto& [id, row] : m_rows) ordered[row.Number] = row.View;
        for (size_t place = 0; const auto& [number, view] : ordered) {
            view->Offer(isDefault, !isDefault);
            // Places count from 0, so the first row gets the even colour. When a row in the middle
            // goes, the later ones move up and change colours, which is why all rows are painted
            // again.
            view->SetBackgroundColor(place++ % 2 ? Get().OddBgColor : Get().EvenBgColor);
        }
    }

    Part<Engine::Object> m_moderationToggle{*this, "ModerationToggle"};
    Part<Engine::Object> m_playerRow{*this, "PlayerRow"};
    Part<Engine::Object> m_defaultColumns{*this, "DefaultColumns"};
    Part<Engine::Object> m_moderationColumns{*this, "ModerationColumns"};
    Part<Engine::CanvasGroup> m_nobody{*this, "Nobody"};
    GroupOf<In::Game> m_infos;
    std::map<uint32_t, Row> m_rows;  // by the id of the entity
    Turns m_newRows{300};            // the rows of a full village would hold up a picture
    EPlayerInfosMode m_mode = EPlayerInfosMode::Default;
    int m_added = 0;
    std::optional<std::pair<EPlayerInfosMode, int>> m_laidOut;
};

// The handler starts this time when it shows a player, and an open question keeps starting it
// again.
constexpr float OVERLAY_SECONDS = 10;

struct PlayerInfoOverlaySpawner final : DelayedInitSystem {
    // Setup reads the overlay's asset from this configuration, so it has to wait for it.
    bool IsReady() override { return Config().HasUnique<OverlayConfigComponent>(); }
    void Setup() override { Open<PlayerInfoOverlay>(UI(), Config().Unique<OverlayConfigComponent>().PlayerInfo); }
};

// One command opens, switches and closes the overlay. An empty id or the player already shown
// closes it, another known player replaces the shown one, and an unknown id changes nothing.
struct OpenPlayerInfoOverlayHandler final : CommandHandler<OpenPlayerInfoOverlay> {
    void OnInitialize() override {
        // Handle uses the size of this group to see whether other commands are waiting in the same
        // tick.
        m_waiting = Commands().GetGroup(AllOf<OpenPlayerInfoOverlay>().NoneOf<Destroyed>());
    }

    void Handle(const OpenPlayerInfoOverlay& p_open, const Command&) override {
        UIEntity* overlay = UI().UniqueEntity<PlayerInfoOverlay>();
        // Only the last command of a tick counts.
        if (!overlay || m_waiting.size() > 1) return;
        const GameEntity* asked = Game().Find<Indices::PlayerInfoUserId>(View(p_open.UserId));
        const auto* shown = overlay->TryGet<GameEntityRef>();
        if (View(p_open.UserId).empty() || (asked && shown && asked->Get<Id>().Value == shown->EntityId)) {
            // Removing the player is enough to close. The visibility updater then hides the
            // overlay and clears its timer.
            if (shown) overlay->Remove<GameEntityRef>();
        } else if (asked) {
            ShowEntity(*overlay, *asked);
            TimeHelpers::ReplaceTimer(*overlay, Role(), OVERLAY_SECONDS);
            // The flag may remain from an earlier timer. If it stayed true, the updater would hide
            // the new player at once.
            overlay->Set<Times::TimerFinished>(false);
        }
    }

private:
    GroupOf<In::Commands> m_waiting;
};

// The overlay is shown only while it has a player and a running timer, no menu is open, and the
// local player exists and is not in exploration. If any of these fails, it closes for good.
struct PlayerInfoOverlayVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerInfoOverlay, Displayable>();

    /// In a match, short touches aim, and often hit a friend who stands in front. There, the list in the team menu has
    /// the same buttons.
    void Update(UIEntity& p_overlay) {
        const GameEntity* player = LocalPlayerOf(Game());
        const bool isVisible = p_overlay.Has<GameEntityRef>() && p_overlay.Has<Times::Timer>() &&
                               !p_overlay.Is<Times::TimerFinished>() && !IsMenuOpen(UI()) && player &&
                               !player->Is<Episodes::InExploration>();
        SetDisplayed(p_overlay, isVisible);
        if (isVisible) return;
        // Without this clearing, an overlay hidden by a menu would come back when the menu closes.
        // Now only a new command can open it.
        p_overlay.TryRemove<GameEntityRef>();
        p_overlay.TryRemove<Times::Timer>();
        p_overlay.Set<Times::TimerFinished>(false);
    }
};

/// Opens the overlay when the player taps a member of the same faction.
class PlayerInfoOverlayOpener final : public ScreenView<ViewOf<GameEntity>>, public Controls::ITouchTap {
    bool FingerTap(const Controls::WorldTouch& p_touch) override {
        // False means that the tap wasn't used here. Only the first object hit counts, so a tap
        // doesn't open the overlay for somebody who stands behind another.
        if (!p_touch.IsFirstHit || !IsLinked() || !Entity().Has<Users::UserRef>()) return false;
        const auto* own = OfLocalPlayer<Factions::FactionRef>();
        const auto* theirs = Entity().TryGet<Factions::FactionRef>();
        if (!own || !theirs || own->FactionId != theirs->FactionId) return false;
        if (HasTurnedView(p_touch.Finger)) return false;
        // A second tap on the same player sends the same command, and the handler takes it as a
        // wish to close.
        Send<OpenPlayerInfoOverlay>({Entity().Get<Users::UserRef>().UserID});
        return true;
    }

    /// A quick touch that turns the view a little is still a tap. A finger that only taps moves by a millimetre at
    /// most.
    static bool HasTurnedView(const Engine::Finger& p_finger) {
        constexpr float INCHES = 0.05f;
        // Positions are in pixels, so the limit grows with the density of the screen: at 400 dots
        // per inch it is 20 pixels, at 160 it is 8.
        return Distance(p_finger.StartPosition, p_finger.Position) > INCHES * Engine::Screen::Dpi();
    }
};

// Joins the view of one player with the two questions that it may ask. It closes them together
// with the overlay, restarts the timer while one is open, and closes the overlay after a tap
// outside.
class PlayerInfoOverlayView final : public ScreenView<DisplayableView> {
    void Initialize() override {
        WhileLinked(Engine::Touches::OnFingerTap.Subscribe(this, &PlayerInfoOverlayView::FingerTap));
    }

    void OnChanged(UIEntity& p_overlay, const Displayable& p_displayable) override {
        DisplayableView::OnChanged(p_overlay, p_displayable);
        // Moderators get both sets of buttons at once here, unlike in the list, where the mode
        // chooses one.
        m_info->Offer(true, IsModerator(Role()));
        if (p_displayable.IsVisible) return;
        m_reasonsPanel->Hide();
        m_confirmation->Hide();
    }

    /// A question closes together with the overlay. So the overlay stays while the player thinks about the answer.
    void OnUpdate() override {
        // The timer starts anew in each frame, so the full ten seconds remain after the question
        // closes. The check for a timer keeps this from giving one to an overlay that the updater
        // has already cleared.
        if (IsLinked() && Entity().Has<Times::Timer>() && (m_reasonsPanel->IsOpen() || m_confirmation->IsOpen()))
            TimeHelpers::ReplaceTimer(Entity(), Role(), OVERLAY_SECONDS);
    }

    void FingerTap(Engine::Finger& p_finger) {
        // Taps on players are handled elsewhere: they open or close the overlay themselves.
        if (!IsVisibleSelf() || !Entity().Has<GameEntityRef>() || p_finger.IsOverInteractable) return;
        // Climbs from the touched element through its parents. Reaching this object means that the
        // tap was inside the overlay, which then stays open.
        for (const Engine::Object* part = p_finger.StartElement.Get(); part; part = part->Parent())
            if (part == &Owner()) return;
        // The command carries no user id, which the handler reads as a request to close.
        Send<OpenPlayerInfoOverlay>();
    }

    Part<PlayerInfoView> m_info{*this};
    Part<ModerationReasons> m_reasonsPanel{*this, "Reasons"};
    Part<ModerationConfirmation> m_confirmation{*this, "Confirmation"};
};

}

SCHEDULED(Moderation::UI::PlayerInfoOverlaySpawner)
SCHEDULED(Moderation::UI::OpenPlayerInfoOverlayHandler)
SCHEDULED(Moderation::UI::PlayerInfoOverlayVisibilityUpdater)
LISTED(Moderation::UI::ModerationConfirmation)
LISTED(Moderation::UI::ModerationReason)
LISTED(Moderation::UI::ModerationReasons)
LISTED(Moderation::UI::PlayerInfoView)
LISTED(Moderation::UI::PlayerInfosView)
LISTED(Moderation::UI::PlayerInfoOverlayOpener)
LISTED(Moderation::UI::PlayerInfoOverlayView)
