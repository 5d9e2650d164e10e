// The menus with the player's own team, and with the other teams of its faction.
#include <map>

#include "core/base/JDebug.h"
#include "core/localization/TermTable.h"
#include "core/loop/Turns.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "engine/ui/RectTransform.h"
#include "presentation/avatars/AvatarPreview.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/guidance/Hints.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"
#include "presentation/world/TeamNotices.h"
#include "presentation/world/TeammateCards.h"

namespace Drovix::Teams::UI {

using namespace Drovix::UI;
using Localization::TermTable::Translate;
using NotificationsUtil::CreateNotification;
using Users::UI::Inputs::BackToPreviousMenu;

using ATeamPlayersView = ScreenView<ViewOf<GameEntity, TeamPlayers>>;

struct TeamMenuOpener : MenuOpener<Inputs::OpenTeamMenu, TeamMenu, &MenuConfigComponent::Team> {};
struct TeamResearchMenuOpener
    : MenuOpener<Inputs::OpenTeamResearchMenu, TeamResearchMenu, &MenuConfigComponent::TeamResearch> {};

// Keeps an open team menu on the team that the player has now, also after a change of teams.
// Without a team the reference is removed, so that the menu doesn't go on showing the old one.
struct TeamMenuLinker : DrovSystem {
    static constexpr auto Whom = AllOf<TeamMenu>();
    void Update(UIEntity& p_menu) {
        if (const GameEntity* team = Standing::Team(Role()))
            ShowEntity(p_menu, *team);
        else
            p_menu.TryRemove<GameEntityRef>();
    }
};

class TeamHUDView final : public ScreenView<> {
    void OnStart() override { SendOnClickOf<Inputs::OpenTeamMenu>("Team"); }
};

struct TeamMemberSettings {
    ColorPalette EmptyColor, LocalPlayerColor, OtherPlayerColor;
    LocalizedString InviteTerm;
};
FIELDS(TeamMemberSettings, EmptyColor, LocalPlayerColor, OtherPlayerColor, InviteTerm)

/// Shows one place in a team. A free place is a button.
class TeamMemberView final : public Engine::ComponentWith<TeamMemberSettings> {
public:
    /// p_member is null for a free place.
    void SetData(const TeamPlayerData* p_member, bool p_isLocal) {
        // Kept for ShowPlayer, which runs between the changes of the team. It is empty for a free
        // place.
        m_user = p_member ? p_member->UserId : Text();
        const ColorPalette& taken = p_isLocal ? Get().LocalPlayerColor : Get().OtherPlayerColor;
        m_image->SetPalette(p_member ? taken : Get().EmptyColor);
        m_memberName->SetPlainText(p_member ? p_member->DisplayName.value_or("") : Translate(Get().InviteTerm));
        m_taken->SetAlpha(p_member ? 1 : 0);
        m_free->SetAlpha(p_member ? 0 : 1);
        // Only a free place can be pressed, as a press leads to the search for players.
        m_button->SetInteractable(!p_member, false);
    }
    // Separate from SetData, because the player's entity and its cards can arrive or change
    // without a change of the team. TeamMembersView therefore calls it in each frame. For a free
    // place, or a member who isn't found in the game, the list of cards is empty.
    void ShowPlayer(Contexts& p_client) const {
        const GameEntity* player = m_user ? p_client.game.Find<Indices::PlayerByUser>(*m_user) : nullptr;
        const auto* equipped = player ? player->TryGet<Cards::CardsEquipped>() : nullptr;
        m_portrait->Follow(p_client, m_user);
        m_equipped->SetCards(p_client, equipped ? equipped->Cards : std::span<const Cards::EquippedCard>());
    }

private:
    Part<GradientImage> m_image{*this};
    Part<Engine::Label> m_memberName{*this, "MemberName"};
    Part<Engine::CanvasGroup> m_taken{*this, "Taken"};
    Part<Engine::CanvasGroup> m_free{*this, "Free"};
    Part<DrovButtonBase> m_button{*this};
    Part<Drovix::Avatars::AvatarPreview> m_portrait{*this, "UserPicture"};
    Part<Cards::UI::ITeammateCards> m_equipped{*this, "Equipped"};
    Text m_user;
};

class TeamMembersView final : public ATeamPlayersView {
    void OnStart() override {
        OnClickOf("Leave", [this] { AskToLeave(); });
    }

    void OnChanged(GameEntity&, const TeamPlayers& p_team) override {
        // The places are made once, with the first team that arrives. Later changes only fill them
        // again.
        if (m_slots.empty()) BuildSlots();
        const bool isInMatch = OfLocalPlayer<Episodes::InExploration>();
        m_leave->SetActive(!isInMatch);
        // Somebody who is alone in a team has nobody to leave.
        m_leaveButton->SetInteractable(p_team.PlayersData.size() > 1);

        const auto* user = OfLocalPlayer<Users::UserRef>();
        const auto isLocal = [&](const TeamPlayerData& p_member) { return user && p_member.UserId == user->UserID; };
        std::vector<TeamPlayerData> members(p_team.PlayersData.begin(), p_team.PlayersData.end());
        // Puts the local player into the first place and keeps the order of the others: A, B, the
        // player, C becomes the player, A, B, C. This works on a copy, since the team itself must
        // not change here.
        std::ranges::stable_partition(members, isLocal);
        for (size_t i = 0; i < m_slots.size(); ++i) {
            const TeamPlayerData* member = i < members.size() ? &members[i] : nullptr;
            // In a match, free places disappear, because nobody can be invited then. Elsewhere
            // they stay as buttons. Members beyond the number of places aren't shown.
            m_slots[i]->Owner().SetActive(member || !isInMatch);
            m_slots[i]->SetData(member, member && isLocal(*member));
        }
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        for (const TeamMemberView* slot : m_slots) slot->ShowPlayer(Role());
    }

    // Copies the object "Slot" once for each place in a team. The copies need names of their own,
    // "Slot0", "Slot1" and so on, because the click is connected by name. m_slots only points to
    // them.
    void BuildSlots() {
        for (int32_t i = 0; i < Role().config.Unique<TeamConfigComponent>().PlayersPerTeam; ++i) {
            const std::string name = "Slot" + std::to_string(i);
            m_slots.push_back(&PartOf<TeamMemberView>(m_slot->Clone(m_slot->Parent(), name), "."));
            SendOnClickOf<Inputs::OpenTeamResearchMenu>(name);
        }
    }

    // Leaving needs a confirmation, which is a notification and not a part of this menu. So the
    // menu can close at once while the question stays.
    void AskToLeave() const {
        Contexts& role = Role();
        UIEntity& question =
            CreateNotification(role.uI, Translate(role.config.Unique<TeamConfigComponent>().LeaveConfirmationTerm));
        // The menu closes, so it takes a moment to find the question at the edge of the screen.
        constexpr auto TEN_SECONDS = Times::Duration::FromSeconds(10);
        question.Add<Drovix::UI::Notifications::NotificationDuration>({TEN_SECONDS});
        // The question can end by itself before an answer comes, so the handle is checked first.
        // Both answers use this function, and each gets its own copy.
        const auto close = [handle = EntityHandle(question)] {
            if (handle) handle.Get()->Set<Destroyed>(true);
        };
        // The first function belongs to the answer that only closes the question. The second one
        // leaves the team and then closes it. Swapped, a refusal would make the player leave.
        AddAnswers(role, question, close, [&role, close] {
            CreateInput<Teams::Inputs::LeaveTeam>(role);
            close();
        });
        Send<BackToPreviousMenu>();
    }

    Part<Engine::Object> m_leave{*this, "Leave"};
    Part<Engine::Object> m_slot{*this, "Slot"};
    Part<Drovix::UI::DrovButtonBase> m_leaveButton{*this, "Leave"};
    std::vector<TeamMemberView*> m_slots;
};

struct TeamEntrySettings {
    LocalizedString InviteRequestSentTerm, JoinRequestSentTerm, TeamFullTerm, AlreadyInTeamTerm;
};
FIELDS(TeamEntrySettings, InviteRequestSentTerm, JoinRequestSentTerm, TeamFullTerm, AlreadyInTeamTerm)

class TeamResearchEntryView final : public Engine::ComponentWith<TeamEntrySettings, ATeamPlayersView> {
    void OnStart() override {
        // The name "." stands for the entry itself, so the whole entry is the button.
        OnClickOf(".", [this] { Ask(); });
    }

    void OnChanged(GameEntity&, const TeamPlayers& p_team) override {
        m_names->SetPlainText(NamesOf(p_team));
        m_count->SetText(std::to_string(p_team.PlayersData.size()));
        m_button->SetInteractable(!IsFull(p_team));
    }

public:
    /// Each portrait needs a camera, so an entry that is scrolled out of sight has none.
    void ShowPortraitIn(const Rect& p_view) const {
        const auto* team = IsLinked() ? Entity().TryGet<TeamPlayers>() : nullptr;
        // The face is that of the first member. An entry out of sight, or a team without members,
        // follows an empty user instead.
        const bool hasFace = m_place->WorldRect().Overlaps(p_view) && team && !team->PlayersData.empty();
        m_portrait->Follow(Role(), hasFace ? team->PlayersData.begin()->UserId : Text());
    }

private:
    // Uses the signed size, because the limit in the config is signed. A team above the limit
    // counts as full too.
    bool IsFull(const TeamPlayers& p_team) const {
        return std::ssize(p_team.PlayersData) >= Role().config.Unique<TeamConfigComponent>().PlayersPerTeam;
    }

    // Decides by the sizes of the two teams what a press means. If the other team has one member,
    // that player is invited, even if the local player is alone too. If only the local player is
    // alone, it asks to join. With two members on each side, neither is possible, and a text says
    // so.
    void Ask() const {
        const auto* theirs = Entity().TryGet<TeamPlayers>();
        if (!theirs || !Role().game.Is<Players::LocalPlayer>()) return;
        // Checked again at the press, on the members of that moment. This return leaves the menu
        // open, so the player can choose another team.
        if (IsFull(*theirs)) return Tell(Translate(Get().TeamFullTerm));
        if (!OfLocalPlayer<TeamRef>()) return JDebug::LogError("Local Player has no team ref component");
        const GameEntity* own = Standing::Team(Role());
        // The reference to the team can be there before the team itself or its members. Their
        // number is needed below to choose between the requests.
        if (!own || !own->Has<TeamPlayers>()) return JDebug::Log("Local player team entity is corrupted.");

        if (theirs->PlayersData.size() == 1) {
            Send<Teams::Inputs::InvitePlayer>({theirs->PlayersData.begin()->UserId});
            Tell(Translate(Get().InviteRequestSentTerm));
        } else if (own->Get<TeamPlayers>().PlayersData.size() == 1) {
            Send<Teams::Inputs::JoinTeamRequest>({Entity().Get<Id>().Value});
            Tell(Translate(Get().JoinRequestSentTerm));
        } else {
            Tell(TextAbout(Get().AlreadyInTeamTerm, "PLAYER_NAME", NamesOf(*theirs)));
        }
        // Reached after an invitation, a request or a refusal: in each case the press has been
        // answered, and the menu closes.
        Send<BackToPreviousMenu>();
    }

    void Tell(std::string p_text) const { CreateNotification(Role().uI, std::move(p_text)); }

    Part<Engine::Label> m_names{*this, "Names"};
    Part<Engine::Label> m_count{*this, "Count"};
    Part<Drovix::UI::DrovButtonBase> m_button{*this};
    Part<Drovix::Avatars::AvatarPreview> m_portrait{*this, "UserPicture"};
    Part<Engine::RectTransform> m_place{*this};
};

class TeamResearchView final : public ScreenView<> {
    /// Runs in each tick, because the members and the faction of a team arrive separately, and the player's own team
    /// may change.
    void OnUpdate() override {
        if (!IsLinked() || !IsNewTick()) return;
        const auto* own = OfLocalPlayer<TeamRef>();
        const auto* faction = OfLocalPlayer<Factions::FactionRef>();
        // Without a team or a faction the list stays as it is, since it couldn't be told which
        // teams belong in it.
        if (!own || !faction) return;

        // All entries start as gone. The loop moves those of teams that still belong here back
        // into m_entries, and what remains is destroyed at the end. So an entry keeps its object
        // as long as its team stays in the list.
        std::map<uint32_t, TeamResearchEntryView*> gone = std::exchange(m_entries, {});
        const Rect view = m_viewport->WorldRect();
        float place = 0;
        for (GameEntity& team : Role().game.Find<Indices::TeamsByFaction>(faction->FactionId)) {
            const uint32_t id = team.Get<Id>().Value;
            // The player's own team isn't offered, as nobody can join it a second time.
            if (id == own->TeamId || !HasPlayerHere(team)) continue;
            // Moves the old entry over without making a new one. For a team without an entry,
            // extract gives an empty node, and the insertion of an empty node reports false.
            if (!m_entries.insert(gone.extract(id)).inserted) {
                // The place counts only teams that need a new entry. One whose turn hasn't come is
                // left out for now, and as it isn't in m_entries, the next tick tries it again.
                if (!m_newEntries.IsMine(&team, ++place)) continue;
                m_entries[id] = &AddEntry();
            }
            // The link comes before the portrait, because ShowPortraitIn reads the members from
            // the linked team. Without a link it would find no face.
            m_entries[id]->Link(Role(), &team);
            m_entries[id]->ShowPortraitIn(view);
        }
        // What is left belongs to teams that are gone, changed their faction, have no player here
        // any more, or became the player's own.
        for (const auto& [id, entry] : gone) entry->Owner().Destroy();
        m_nobody->SetAlpha(m_entries.empty() ? 1 : 0);
    }

    /// False for teams of bots, and for those whose members have all left the game or are banned.
    bool HasPlayerHere(const GameEntity& p_team) const {
        return std::ranges::any_of(p_team.GetOrDefault<TeamPlayers>().PlayersData, [this](const auto& p_member) {
            // A member without this information counts as absent.
            const GameEntity* info = Role().game.Find<Indices::PlayerInfoUserId>(View(p_member.UserId));
            return info && IsHere(info->Get<Players::PlayerInfo>());
        });
    }

    TeamResearchEntryView& AddEntry() const {
        Engine::Object& entry = m_entry->Clone(m_entry->Parent(), "Team");
        entry.SetActive(true);
        return PartOf<TeamResearchEntryView>(entry, ".");
    }

    Part<Engine::RectTransform> m_viewport{*this, "Viewport"};
    Part<Engine::Object> m_entry{*this, "Entry"};
    Part<Engine::CanvasGroup> m_nobody{*this, "Nobody"};
    std::map<uint32_t, TeamResearchEntryView*> m_entries;  // by the id of the team
    Turns m_newEntries{300};                               // the entries of a full village would hold up a picture
};

struct OtherSideSettings {
    LocalizedString OtherSideTerm;
};
FIELDS(OtherSideSettings, OtherSideTerm)

/// The line below a list of the player's faction that names who is here on another side. A friend may be there, and the
/// button "Social" leads to the menu in which the player changes sides.
class OtherSideView final : public Engine::ComponentWith<OtherSideSettings, ScreenView<>> {
    void OnStart() override { SendOnClickOf<HQ::UI::Inputs::OpenSocialMenu>("Social"); }
    // Fetched once here, because NamesOnOtherSide goes through it again and again.
    void Initialize() override { m_infos = Role().game.GetGroup(AllOf<Players::PlayerInfo>()); }
    void OnUpdate() override {
        if (!IsLinked() || !IsNewTick()) return;
        const GameEntity* player = LocalPlayerOf(Role().game);
        // Outside of the headquarters, both the button and the line disappear. The names aren't
        // even collected then, and the empty text hides the line.
        const bool canChangeSides = player && player->Is<Episodes::InHQ>();
        m_social->SetActive(canChangeSides);
        const std::string others = canChangeSides ? NamesOnOtherSide() : "";
        m_text->Owner().SetActive(!others.empty());
        if (!others.empty())
            m_text->SetText(TextAbout(TermForControlsInUse(Get().OtherSideTerm), "PLAYER_NAME", others));
    }

    // Needs the player's own information to know which side is the other one. Until it is there,
    // the result is empty and the line stays hidden.
    std::string NamesOnOtherSide() const {
        const auto* user = OfLocalPlayer<Users::UserRef>();
        const GameEntity* own = user ? Role().game.Find<Indices::PlayerInfoUserId>(View(user->UserID)) : nullptr;
        std::string names;
        if (!own) return names;
        // These are views into the names of the players and not copies, so they must not be kept
        // beyond this call.
        std::vector<std::string_view> others;
        for (const GameEntity& info : m_infos) {
            const auto& player = info.Get<Players::PlayerInfo>();
            if (player.FactionName != own->Get<Players::PlayerInfo>().FactionName && IsHere(player))
                others.push_back(View(player.DisplayName));
        }
        // A full village has a hundred. The friend whom somebody looks for has mostly just come.
        constexpr size_t MOST = 8;
        // Goes from the end of the list to its start. With ten others, it takes the indices 9 down
        // to 2, and the dots below stand for the remaining two. With eight or fewer, all are named
        // and there are no dots.
        for (size_t i = 0; i < std::min(MOST, others.size()); ++i)
            names.append(i == 0 ? "" : ", ").append(others[others.size() - 1 - i]);
        if (others.size() > MOST) names += " …";
        return names;
    }

    Part<Engine::Object> m_social{*this, "Social"};
    Part<Engine::Label> m_text{*this, "OtherSide"};
    GroupOf<In::Game> m_infos;
};

}

SCHEDULED(Teams::UI::TeamMenuOpener)
SCHEDULED(Teams::UI::TeamMenuLinker)
SCHEDULED(Teams::UI::TeamResearchMenuOpener)
LISTED(Teams::UI::TeamHUDView)
LISTED(Teams::UI::TeamMemberView)
LISTED(Teams::UI::TeamMembersView)
LISTED(Teams::UI::TeamResearchEntryView)
LISTED(Teams::UI::TeamResearchView)
LISTED(Teams::UI::OtherSideView)
