#include <deque>
#include <random>

#include "core/math/EnumExt.h"
#include "tests/tour/Tour.h"

namespace Drovix {

/// Taps, drags and presses whatever is there, as a small child does, and sometimes loses the connection. Nobody thinks
/// of every order in which that can happen. TOUR_SEED=7 does other things.
class RestlessTour : public Tour {
protected:
    /// Says what was done before the first error.
    void Fidget(int p_seconds) {
        const int end = m_ticks + p_seconds * 30;
        std::deque<std::string> last;
        while (m_ticks < end) {
            last.push_back(DoSomething());
            if (last.size() > 12) last.pop_front();
            RunTicks(Below(12));
            if (Errors().empty()) continue;
            std::string deeds;
            for (const std::string& deed : last) deeds += deed + "\n";
            FAIL() << Errors() << "after\n" << deeds;
        }
    }

private:
    void RunTicks(int p_ticks) override {
        m_ticks += p_ticks;
        Tour::RunTicks(p_ticks);
    }

    std::string DoSomething() {
        if (Below(150) == 0) {
            Online.Match().Disconnect();
            RunTicks(Below(200));
            return "the connection is lost";
        }
        if (Below(10) < 4) {
            const auto keys = EnumExt::Values<Engine::EKey>();
            const Engine::EKey key = keys[Below(keys.size())];
            Engine::Feed::Press(key);
            RunTicks(1 + Below(20));
            Engine::Feed::Release(key);
            return "key " + std::string(NameOf(key));
        }
        const Vector2 place = Anywhere();
        std::string path;
        for (const Engine::Object* at = Engine::ElementAt(place); at; at = at->Parent()) path = at->Name() + "/" + path;
        if (path.find("DeletePopup") != path.npos) return "";  // without an account, there is nothing more to do
        Engine::Feed::Touch(0, place);
        RunTicks(1 + Below(3));
        if (Below(4) == 0) Engine::Feed::Touch(0, Anywhere());
        RunTicks(1 + Below(10));
        Engine::Feed::Lift(0);
        return "finger on " + path;
    }
    Vector2 Anywhere() {
        return {static_cast<float>(Below(Engine::Screen::Size().X)),
                static_cast<float>(Below(Engine::Screen::Size().Y))};
    }
    int Below(size_t p_end) { return std::uniform_int_distribution(0, static_cast<int>(p_end) - 1)(m_random); }

    /// The errors in the log, without those that say that the connection is lost.
    std::string Errors() {
        static const std::regex LOST("[^\n]*Client connection error[^\n]*\n?");
        return std::regex_replace(Online.Match().Errors(), LOST, "");
    }

    std::mt19937 m_random{std::getenv("TOUR_SEED") ? std::strtoul(std::getenv("TOUR_SEED"), nullptr, 10) : 1};
    int m_ticks = 0;
};

TEST_F(RestlessTour, InTown) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Fidget(150);
}

TEST_F(RestlessTour, InAMatch) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    Fidget(150);
}

}
