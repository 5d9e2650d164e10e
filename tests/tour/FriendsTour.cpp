/*
 * Runs two clients in one process through rounds of teaming up, queueing, a match and the way
 * home. Ann is played through keys or touches on the shared screen, while Bo acts through inputs
 * made in his own client, and AsBo lends him the screen for a picture. Meet comes first, because
 * it sets m_bo, on which the later steps rely. Each round ends with both back in the village in
 * separate teams, which is where the next one begins.
 */
#include "core/base/Format.h"
#include "data/body/Cameras.h"
#include "data/cinematics/Cinematics.h"
#include "data/meta/Leveling.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "net/inputs/InputService.h"
#include "presentation/rendering/CameraHolders.h"
#include "tests/tour/Friendly.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;

/// Ann and Bo spend an evening together: match after match, and the village between them. They play three short
/// matches. With TOUR_MATCHES=2 they play two whole ones, which take ten minutes each, and there are hundreds of
/// pictures of what both see. Go through them as if you were a player. TOUR_TOUCH=1 gives Ann a touch screen.
class FriendsTour : public Tour {
protected:
    FriendsTour() : Tour(TestMatch::WithGuidance(TestMatch::ConfigsWithRealm())) {
        if (m_isTouch) Engine::Feed::ExpectFingers();
    }

    // Goes tick by tick so that overlaps are looked for every 15th tick, about half a second,
    // whoever asked for the ticks. Short runs and Bo's turns on the screen are left out.
    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) {
            Online.RunTicks(1);
            if (++m_tick % 15 == 0 && AreWhole() && !m_isBos) TellOverlaps();
        }
    }
    /// True when that player has arrived in the valley.
    bool SkipsFilm(Contexts& p_client, const GameEntity& p_player) {
        const auto* film = p_player.TryGet<Cinematics::CinematicRef>();
        if (film && m_skipped.insert(film->Id).second)
            CreateInput<Cinematics::Inputs::CinematicStop>(p_client, {film->Id, true});
        return HasArrived(p_player);
    }

    bool AreWhole() const { return m_matches; }
    // On a touch screen a button that isn't there is passed over silently. A step that depends on
    // it must wait for it first.
    void Press(EKey p_key, const char* p_button) {
        if (!m_isTouch) return Hold({p_key});
        if (Engine::FindTouchable(p_button)) Tap(p_button);
    }
    // The number grows with each picture, so the files sort in the order of the evening. Each
    // picture also checks that the match has reported no errors so far.
    void See(const std::string& p_what) {
        Draw(Format("evening-%s%s-%03d-%s%s", Localization::TermTable::CurrentLanguage().c_str(),
                    m_isTouch ? "-touch" : "", ++m_pictures, p_what.c_str(), m_isBos ? "-Bo" : ""));
        EXPECT_EQ(Online.Match().Errors(), "") << p_what;
    }

    /// The camera of the client that has switched last counts for all clients of a process.
    static void LookThrough(Contexts& p_client) {
        for (const GameEntity& one : p_client.game.GetGroup(AllOf<Cameras::Camera, Views::ViewPrefabInstance>())) {
            auto* camera = one.Get<Views::ViewPrefabInstance>().Instance->Find<Engine::Camera>();
            if (one.Is<Cameras::ActiveCamera>()) Cameras::RenderCamera::Instance = camera;
            if (one.Is<Cameras::FPSCamera>()) Cameras::PlayerCamera::Instance = camera;
        }
    }

    /// All clients share one screen. It is Bo's while p_look runs.
    void AsBo(const std::function<void()>& p_look) {
        const auto rootsOf = [](Contexts& p_client) {
            return p_client.uI.UniqueEntity<UI::UIRoot>()->Get<Views::ViewPrefabInstance>().Instance->Scene().Roots();
        };
        // Remembers just the roots that were active, so that hidden ones stay hidden afterwards. A
        // root may be destroyed while Bo looks, hence the test before it is shown again.
        std::vector<Engine::Ref<Engine::Object>> anns;
        for (Engine::Object* root : rootsOf(Client()))
            if (root->IsActive()) anns.emplace_back(*root);
        // LookThrough sets the two other cameras but not this one, so it has to be kept and put
        // back by hand.
        const auto interface = Cameras::UICameraUtil::Instance;
        PutAway(Client());
        for (Engine::Object* root : rootsOf(*m_bo)) root->SetActive(true);
        LookThrough(*m_bo);
        // Set before the ticks, as it stops the search for overlaps and marks the pictures as
        // Bo's.
        m_isBos = true;
        RunTicks(20);
        p_look();
        m_isBos = false;
        PutAway(*m_bo);
        for (const auto& root : anns)
            if (root) root->SetActive(true);
        LookThrough(Client());
        Cameras::UICameraUtil::Instance = interface;
        RunTicks(3);
    }

    void Meet();
    void TeamUp();
    void GoIntoMatch();
    void Fight();
    void GoHome();
    void TellOverlaps();

    // Unset, zero or no number at all gives 0, which means the short evening.
    const int m_matches = std::getenv("TOUR_MATCHES") ? std::atoi(std::getenv("TOUR_MATCHES")) : 0;
    // Any value turns it on, even 0, because just the presence of the variable is asked for.
    const bool m_isTouch = std::getenv("TOUR_TOUCH");
    const char* const m_language = std::getenv("TOUR_LANGUAGE");
    const std::string m_usual = Localization::TermTable::CurrentLanguage();
    // Has to stay below m_language and m_usual: members are initialised in the order they are
    // declared, and this one reads both.
    const Replaced m_spoken{Localization::TermTable::SetCurrentLanguage, m_usual, m_language ? m_language : m_usual};
    Contexts* m_bo = nullptr;
    bool m_isBos = false;  // the screen
    int m_tick = 0, m_pictures = 0;
    std::set<uint32_t> m_skipped;  // films
    std::set<std::string> m_overlaps, m_told;
};

void FriendsTour::Meet() {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    m_bo = &bo;
    RunTicks(60);
    See("village");
}

void FriendsTour::TeamUp() {
    Press(EKey::Tab, "Team");
    WAIT(Online, Engine::FindTouchable("TeamUp").has_value());
    See("team");
    Tap("TeamUp");
    // The invitation must have reached Bo's client before he can accept it.
    WAIT(Online, !m_bo->game.GetGroup(AllOf<Teams::PlayerInvitation>()).empty());
    CreateInput<Teams::Inputs::AcceptPlayerInvitation>(*m_bo);
    WAIT(Online, Player("Bo").Get<Teams::TeamRef>().TeamId == Player().Get<Teams::TeamRef>().TeamId);
    See("joined");
    Press(EKey::Escape, "Back");
}

void FriendsTour::GoIntoMatch() {
    ASSERT_NO_FATAL_FAILURE(AwaitDeck());
    RunTicks(90);
    Press(EKey::Enter, "Play");
    // Ann alone presses the button, so this also shows that the team queues together.
    for (const char* name : {"Ann", "Bo"}) WAIT(Online, Player(name).Has<Episodes::InWaitingLine>()) << name;
    RunTicks(30);
    See("line");
    AsBo([this] { See("line"); });
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, Player().Has<Cinematics::CinematicRef>());
    for (; AreWhole() && !HasArrived(Player()); RunTicks(40)) See("film");
    // The single & is needed: both calls must run at each check, since each one stops a film. With
    // && Ann's film would play on until Bo had arrived.
    WAIT(Online, SkipsFilm(*m_bo, Player("Bo")) & SkipsFilm(Client(), Player()));
    ASSERT_NO_FATAL_FAILURE(AwaitSurroundings());
    RunTicks(30);
    See("start");
    AsBo([this] { See("start"); });
}

/// Ann chooses cards, gets up and looks at her menus as a player does. Bo has no hands for that.
void FriendsTour::Fight() {
    Friendly ann(Client(), 1), bo(*m_bo, 2);
    ann.UsesMenus = false;
    constexpr int EACH = 180, MINUTE = 1800;  // ticks
    const char* before = "";
    int since = 0, next = EACH;
    // The count covers turns of this loop. Menus, pictures and Bo's looks may run more ticks,
    // which it doesn't see.
    for (int tick = 1; !Player().Has<Episodes::EpisodeGameOver>(); ++tick) {
        ann.Play();
        bo.Play();
        RunTicks(1);
        // The first that applies wins, so a player who is down is never taken to help or to choose
        // a card.
        const char* event = Player().Has<Combat::Damages::KnockedOut>() ? "down"
                            : ann.HoldsToHelp                           ? "helps"
                            : Player().Has<Leveling::LevelUp>()         ? "level"
                                                                        : "fight";
        // A change brings the next picture forward: with one due at 180 and a change at 100, it
        // comes at 115, and the following one at 295. Key and finger are let go first, so that a
        // hold for helping ends with the helping.
        if (std::exchange(before, event) != event) {
            since = tick;
            next = std::min(next, tick + 15);
            Engine::Feed::Release(EKey::E);
            Engine::Feed::Lift(1);
            const auto help = Engine::FindTouchable("Button");
            if (event == std::string("helps"))
                m_isTouch&& help ? Engine::Feed::Touch(1, help->Point) : Engine::Feed::Press(EKey::E);
        }
        if (tick >= next) {
            next = tick + EACH;
            See(Format("%ds-%s", tick / 30, event));
        }
        // Comes at 59 ticks after the fall and every 60 after that, so a button that wasn't there
        // the first time is tried again.
        if (event == std::string("down") && (tick - since) % 60 == 59) Press(EKey::Enter, "Respawn");
        if (event == std::string("level") && tick - since == 150) {
            Press(EKey::L, "ChooseCard");
            See("cards");
            RunTicks(15);
            // There is a card beside the middle, whether two or three are offered.
            const Vector2 card{Engine::Screen::Width() * 0.45f, Engine::Screen::Height() * 0.5f};
            m_isTouch ? Drag(card, {}) : Hold({EKey::Digit1});
        }
        // True at one minute, then at three, five and so on, as 3600 ticks lie between.
        if (tick % (2 * MINUTE) == MINUTE) {
            for (const auto& [key, button] : {std::pair{EKey::M, "Map"}, {EKey::Tab, "Team"}}) {
                Press(key, button);
                See(button);
                Press(EKey::Escape, "Back");
            }
            AsBo([this] { See("fight"); });
        }
    }
}

void FriendsTour::GoHome() {
    WAIT(Online, Engine::FindTouchable("Continue").has_value());
    See("over");
    Press(EKey::Enter, "Continue");
    CreateInput<Episodes::Inputs::OpenEpisodeResults>(*m_bo);
    WAIT(Online, Player("Bo").Has<Episodes::EpisodeResults>());
    for (; AreWhole() && !Engine::FindTouchable("Quit"); RunTicks(40)) See("results");
    // The comma presses Skip anew at each check and lets the button for quitting decide when to
    // stop.
    WAIT(Online, (Press(EKey::Space, "Skip"), Engine::FindTouchable("Quit").has_value()));
    See("results");
    Press(EKey::Enter, "Quit");
    CreateInput<Episodes::Inputs::QuitEpisodeResults>(*m_bo);
    ASSERT_NO_FATAL_FAILURE(AwaitHub());
    WAIT(Online, Player("Bo").Is<Episodes::InHQ>());
    // Bo has come home too, and his camera may have switched last, so the shared one is set back
    // to Ann's.
    LookThrough(Client());
    RunTicks(30);
    // The team lasts for one match, which is why each round starts with TeamUp.
    EXPECT_NE(Player("Bo").Get<Teams::TeamRef>().TeamId, Player().Get<Teams::TeamRef>().TeamId);
    See("back");
    AsBo([this] { See("back"); });
    if (!AreWhole()) return;
    for (const auto& [key, button] : {std::pair{EKey::I, "Profile"},
                                      {EKey::O, "Social"},
                                      {EKey::K, "Deck"},
                                      {EKey::B, "Shop"},
                                      {EKey::L, "Pass"},
                                      {EKey::Tab, "Team"}}) {
        Press(key, button);
        RunTicks(20);
        See(button);
        Press(EKey::Escape, "Back");
        RunTicks(20);
    }
}

/// Prints texts that lie on each other for half a second. Pins may, for a moment.
void FriendsTour::TellOverlaps() {
    struct Written {
        std::string Text;
        Rect Pixels;
        bool IsOfPin = false;
    };
    std::vector<Written> texts;
    for (const Engine::VisibleText& text : Engine::VisibleTexts()) {
        const auto* label = text.Element->Find<Engine::Label>();
        const auto* rect = text.Element->Find<Engine::RectTransform>();
        // The width is divided by below, so empty boxes have to go here.
        if (!label || !rect || rect->Size().X <= 0) continue;
        // A label is mostly larger than its text.
        const Vector2 size = label->TextSize() * (text.Pixels.Width / rect->Size().X);
        // The remainder by 3 is the column and the quotient the row. For 4 both shares come to a
        // half, so the text is centred in its box; for 0 it gets no shift in x and the full one in
        // y.
        const int align = static_cast<int>(label->Get().Align);
        const Rect& box = text.Pixels;
        Written written{text.Text,
                        Engine::RectAt({box.X + (box.Width - size.X) * static_cast<float>(align % 3) / 2,
                                        box.Y + (box.Height - size.Y) * static_cast<float>(2 - align / 3) / 2},
                                       size)};
        // One parent with Pin in its name is enough, however far up it is.
        for (const Engine::Object* up = text.Element; up; up = up->Parent())
            written.IsOfPin |= up->Name().find("Pin") != std::string::npos;
        texts.push_back(written);
    }
    std::set<std::string> overlaps;
    for (auto text = texts.begin(); text != texts.end(); ++text)
        for (auto other = texts.begin(); other != text; ++other) {
            const Rect shared = Engine::Intersection(text->Pixels, other->Pixels);
            // Shared strips under 6 pixels are let pass, and so are two pins on each other. A pin
            // on any other text still counts.
            if (shared.Width < 6 || shared.Height < 6 || (text->IsOfPin && other->IsOfPin)) continue;
            const std::string both = "\"" + text->Text + "\" lies on \"" + other->Text + "\"";
            overlaps.insert(both);
            // Tells a pair when the check before found it too, and tells it once. Pairs are known
            // by their wording, so a text that changes in between starts afresh.
            if (m_overlaps.contains(both) && m_told.insert(both).second)
                std::printf("After picture %d: %s\n", m_pictures, both.c_str());
        }
    m_overlaps = std::move(overlaps);
}

TEST_F(FriendsTour, MatchAfterMatch) {
    ASSERT_NO_FATAL_FAILURE(Meet());
    for (int match = 0; match < (AreWhole() ? m_matches : 3); ++match) {
        ASSERT_NO_FATAL_FAILURE(TeamUp());
        ASSERT_NO_FATAL_FAILURE(GoIntoMatch());
        // The short evening skips the fight and ends each match for both at once, with the flag
        // true, false and true again over the three rounds.
        if (AreWhole())
            Fight();
        else
            for (const char* name : {"Ann", "Bo"}) Player(name).Add<Episodes::EpisodeGameOver>({match % 2 == 0});
        ASSERT_NO_FATAL_FAILURE(GoHome());
    }
}

}
