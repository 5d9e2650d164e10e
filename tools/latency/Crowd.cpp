// The time of a client's main thread while its player looks at many others: in the hub, or in the middle of a match.
#include <malloc.h>

#include <fstream>
#include <numeric>
#include <random>

#include "core/components/TimeComponents.h"
#include "core/components/ViewComponents.h"
#include "core/math/Geometry.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/cinematics/Graphics.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Spawning.h"
#include "engine/Clock.h"
#include "engine/Object.h"
#include "engine/input/Screen.h"
#include "engine/render/DrawList.h"
#include "net/inputs/InputService.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/Rehearsal.h"
#include "tools/latency/Film.h"
#include "tools/latency/Hand.h"
#include "tools/latency/Measurement.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;

// The kind must include its colon, as in "VmRSS:", because words are compared up to the next
// blank. The kernel gives kilobytes, so 2048 becomes 2. A kind that isn't there gives 0.
double Megabytes(const std::string& p_kind) {
    std::ifstream status("/proc/self/status");
    // After each name, the rest of its line is skipped, so that the next word read is again the
    // name at the beginning of a line.
    for (std::string name; status >> name; status.ignore(1000, '\n'))
        if (double kilobytes = 0; name == p_kind && status >> kilobytes) return kilobytes / 1024;
    return 0;
}

/// The nanoseconds that the processor waits at this moment for memory that it hasn't used for a while. A client mostly
/// waits for such memory. On a shared host, other machines can double that time.
double MemoryDelay() {
    // 65536 lines of 64 bytes make 4 MiB. A call reads 2000 of the lines, so a line comes up again
    // only after about 33 calls.
    constexpr size_t LINE = 64 / sizeof(uint32_t), LINES = 1 << 16, READS = 2000;
    static const std::vector<uint32_t> way = [] {  // one circle through all lines
        std::vector<uint32_t> order(LINES), next(LINES * LINE);
        std::iota(order.begin(), order.end(), 0u);
        std::ranges::shuffle(order, std::mt19937());
        // Each line holds the index of the next one in shuffled order, and the last leads back to
        // the first. The processor learns the next address only from the read before, so it can't
        // do the reads side by side.
        for (size_t i = 0; i < LINES; ++i) next[order[i] * LINE] = order[(i + 1) % LINES] * LINE;
        return next;
    }();
    // The place is kept between calls. If each call began at 0, it would read the same 2000 lines
    // again, which may still be in the cache.
    static uint32_t s_place = 0;
    const double start = CpuMilliseconds();
    for (size_t i = 0; i < READS; ++i) s_place = way[s_place];
    const double used = CpuMilliseconds() - start;
    // The time of this probe is reported to LeaveOut, since it is work of the measurement and not
    // of the game.
    LeaveOut(used);
    // Milliseconds become nanoseconds for one read: 0.2 ms for 2000 reads are 100 ns.
    return used * 1e6 / READS;
}

// Play leads through the phases, from the arrival to the changes of quality, while Look adds the
// figures of each picture. They meet in the members that Restart clears, so a phase has to call
// Restart before it begins and print its figures before the next Restart.
class LookAtCrowd final : public AMeasurement {
public:
    LookAtCrowd(Contexts& p_client, bool p_isMatch, bool p_comesFromMatch, int p_seconds, const std::string& p_film)
        : AMeasurement(p_client),
          m_isMatch(p_isMatch),
          m_comesFromMatch(p_comesFromMatch),
          m_seconds(p_seconds),
          m_film(p_client, p_film) {
        // Counts from the construction on, and Restart leaves the count alone, so both reports of
        // the arrival tell the total so far.
        m_dressing = Avatars::AvatarRenderer::OnAvatarApplied.Subscribe([this](Avatars::AvatarRenderer*) {
            ++m_dressed;
            m_lastDressedAt = SecondsSinceStart();
        });
    }

    void Look() override {
        const double now = SecondsSinceStart(), cpu = CpuMilliseconds();
        const uint32_t tick = m_client.game.UniqueOrDefault<Times::Tick>().Current;
        // The exchange stores the new reading and returns the old one, so each picture gets the
        // processor time since the last Look or Restart.
        const auto work = static_cast<float>(cpu - std::exchange(m_cpu, cpu));
        m_longestWork = std::max(m_longestWork, work);
        ++m_pictureCount;
        // A machine that is late makes several ticks for a picture.
        if (tick - std::exchange(m_tick, tick) <= 1) {
            // This has to come before the push. Afterwards the list would contain the new picture,
            // which could then never be longer than the maximum.
            if (m_pictures.empty() || work > std::ranges::max(m_pictures)) m_longestAt = now;
            m_pictures.push_back(work);
        }
        // This is time on the clock and not of the processor, so it also contains waiting.
        m_longest = std::max(m_longest, 1000 * (now - std::exchange(m_lookedAt, now)));
        if (m_isFilming) m_film.Take();
    }

private:
    Engine::Routine Play() override {
        std::printf("Process %d waits for the %s\n", getpid(), m_isMatch ? "match" : "hub");
        co_await Arrive([this] { return IsIn(m_isMatch); }, "The player has not arrived");
        if (m_comesFromMatch) {
            while (IsLoading()) co_await Engine::NextFrame();
            // Asks for a match, then waits until the player is in one and after that until it is
            // back in the hub. The arrival that is measured is the return.
            CreateInput<Episodes::Spawning::Inputs::ToggleWantToPlay>(m_client);
            for (const bool isMatch : {true, false})
                while (!IsIn(isMatch)) co_await Engine::NextFrame();
        }
        const double arrival = SecondsSinceStart();
        // The loading screen comes some ticks after the player.
        constexpr double UNTIL_LOADING = 0.5;
        // Restart stands in the first part of the loop, so it runs once. The wait goes on while
        // the loading screen is up, and at least for half a second; without that minimum it could
        // end before the screen appears.
        for (Restart(); IsLoading() || SecondsSinceStart() < arrival + UNTIL_LOADING;) co_await Engine::NextFrame();
        TellArrival("Behind the loading screen", arrival);
        // Keeps the long pictures behind the loading screen out of the report on the time after
        // it.
        Restart();
        // Names are most restless just after the arrival, so a film begins there.
        const int secondsToSettle = m_film.IsWanted() ? 1 : 20;
        for (int second = 0; second < secondsToSettle; ++second) {
            // The others move, so the direction is found anew each second.
            FaceOthers();
            co_await Engine::Seconds(1);
        }
        TellArrival("After it", arrival);

        // Look takes pictures for the film only while the flag is set. Filming and writing the
        // files end before the next Restart, so their cost isn't in the figures of the main thread
        // below.
        if (m_film.IsWanted()) {
            m_isFilming = true;
            co_await Engine::Seconds(m_seconds);
            m_isFilming = false;
            m_film.Finish();
        }

        MemoryDelay();  // the first call takes longer, because it fills the memory that it reads
        Restart();
        const double start = SecondsSinceStart();
        // Sums of one sample for each second, which are divided by m_seconds in the report. So
        // m_seconds must be at least 1.
        double known = 0, seen = 0, delay = 0;
        for (int second = 0; second < m_seconds; ++second) {
            FaceOthers();
            known += CountOthers();
            seen += CountOthers(true);
            co_await Engine::Seconds(1);
            delay += MemoryDelay();
        }
        // When each picture came with several ticks, the list is empty. The longest work goes in,
        // so that the average and the percentiles below have a value to work with.
        if (m_pictures.empty()) {
            std::printf("The machine is too busy: no picture came in time\n");
            m_pictures.push_back(m_longestWork);
        }
        const auto* settings = m_client.game.TryUnique<Rendering::GraphicSettings>();
        std::printf(
            "In sight: %.0f, half of them within %.0f m; in the picture: %.0f; quality: %s; %.1f pictures a second\n",
            known / m_seconds, MiddleDistance(), seen / m_seconds,
            settings ? std::string(NameOf(settings->Quality)).c_str() : "none",
            m_pictureCount / (SecondsSinceStart() - start));
        // On a busy machine, the fastest pictures say the most.
        std::printf(
            "Main thread: %.2f ms for a tick with its picture; at p10 %.2f, at p99 %.1f, at most %.1f; "
            "a read from memory took %.0f ns\n",
            std::accumulate(m_pictures.begin(), m_pictures.end(), 0.0) / std::ssize(m_pictures),
            MathExtension::GetPercentile(m_pictures, 0.1f), MathExtension::GetPercentile(m_pictures, 0.99f),
            m_longestWork, delay / m_seconds);
        // Large blocks that malloc maps on their own are in hblkhd and not in uordblks, so the
        // used heap is the sum of both.
        const struct mallinfo2 heap = mallinfo2();
        std::printf("Memory: %.0f MB, of them files %.0f, used heap %.0f, free heap %.0f; at most %.0f\n",
                    Megabytes("VmRSS:"), Megabytes("RssFile:"), static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6,
                    static_cast<double>(heap.fordblks) / 1e6, Megabytes("VmHWM:"));
        m_client.game.Set<Rendering::AdaptativeGraphicsEnabled>(false);
        while (Rendering::IsRehearsing()) co_await Engine::NextFrame();  // so does "Auto"
        using enum Rendering::EGraphicQuality;
        // Low comes first and last, so that the way down from High is measured as well as the way
        // up. Restart runs before the change, so the picture that carries it out counts.
        for (const Rendering::EGraphicQuality quality : {Low, Mid, High, Low}) {
            Restart();
            m_client.game.ReplaceUnique(Rendering::GraphicSettingsUtil::GetGraphicSettings(m_client, quality));
            co_await Engine::Seconds(3);
            std::printf("After the change to \"%s\": the longest picture took %.0f ms (main thread %.0f)\n",
                        std::string(NameOf(quality)).c_str(), m_longest, m_longestWork);
        }
    }

    // False for the match and for the hub alike while there is no player or no camera, so a client
    // that is still connecting is in neither.
    bool IsIn(bool p_isMatch) const {
        const GameEntity* player = LocalPlayerOf(m_client.game);
        return player && player->Is<Episodes::InExploration>() == p_isMatch && Cameras::PlayerCamera::Instance;
    }
    bool IsLoading() const { return UI::IsLoadingScreenUp(m_client.uI); }

    // Moments are told from the arrival on. The first figure of the main thread leaves out
    // pictures with several ticks, which the one in "with those of several ticks" includes.
    void TellArrival(const char* p_when, double p_arrival) const {
        std::printf(
            "%s: the longest picture took %.0f ms (main thread %.0f, %.1f s after the arrival; %.0f with those of "
            "several ticks); %d avatars are dressed, the last since %.1f s\n",
            p_when, m_longest, m_pictures.empty() ? 0 : std::ranges::max(m_pictures), m_longestAt - p_arrival,
            m_longestWork, m_dressed, m_lastDressedAt - p_arrival);
    }

    // The clocks are set to now as well as the figures to zero. Otherwise the first picture of a
    // phase would be charged with the time since the last picture of the phase before.
    void Restart() {
        m_pictures.clear();
        m_longestWork = 0;
        m_pictureCount = 0;
        m_longest = 0;
        m_lookedAt = SecondsSinceStart();
        m_cpu = CpuMilliseconds();
    }

    // Visits players and minions that have an object in the scene. An entity can have the
    // component while its object is gone, hence the check for null.
    void ForEachOther(const std::function<void(Vector3)>& p_act) const {
        const auto tell = [&](const GameEntity& p_other) {
            const Engine::Object* object = p_other.Get<Views::ViewPrefabInstance>().Instance.Get();
            if (object && !p_other.Is<Players::LocalPlayer>()) p_act(object->WorldPosition());
        };
        for (const GameEntity& other : m_client.game.GetGroup(AllOf<Players::Player, Views::ViewPrefabInstance>()))
            tell(other);
        for (const GameEntity& other : m_client.game.GetGroup(AllOf<Arena::Minion, Views::ViewPrefabInstance>()))
            tell(other);
    }

    // Counts all others, or only those whose surroundings, one UP above their place, touch the
    // view of the camera. Gives 0 without a camera.
    int CountOthers(bool p_inPicture = false) const {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        if (!eyes) return 0;
        const float aspect = static_cast<float>(Engine::Screen::Width()) / static_cast<float>(Engine::Screen::Height());
        const Engine::Frustum frustum(eyes->WorldToClip(aspect));
        int count = 0;
        ForEachOther([&](Vector3 p_place) { count += !p_inPicture || frustum.Touches({p_place + UP, 1}); });
        return count;
    }

    float MiddleDistance() const {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        // The list begins with a 0, so that it is never empty: with nobody around or without a
        // camera, the distance is 0.
        std::vector<float> distances{0};
        if (eyes)
            ForEachOther(
                [&](Vector3 p_place) { distances.push_back(Distance(p_place, eyes->Owner().WorldPosition())); });
        return MathExtension::GetPercentile(distances, 0.5f);
    }

    /// Turns the player towards the others, so that as many as possible are in the picture. The player has no eyes
    /// while it connects again.
    void FaceOthers() const {
        if (!Cameras::PlayerCamera::Instance) return;
        const Engine::Object& eyes = Cameras::PlayerCamera::Instance->Owner();
        Vector3 sum;
        ForEachOther([&](Vector3 p_place) {
            const Vector3 way = p_place - eyes.WorldPosition();
            // Each of the others adds a vector of length 1 at most, so somebody 20 m away pulls as
            // much as somebody 2 m away, and the sum points to where the most are. The lower limit
            // of 1 also prevents a division by zero.
            sum += way / std::max(way.Length(), 1.f);
        });
        constexpr float COUNTS_A_DEGREE = 800 / 90.f;
        const float yaw = std::atan2(sum.X, sum.Z) * RADIANS_TO_DEGREES;
        // The remainder takes the shorter way round: from -170 to 170 degrees it gives -20 instead
        // of 340, which is a move of -177 counts.
        const float turn = std::remainder(yaw - eyes.WorldRotation().EulerAngles().Y, 360.f);
        Hand::Move(static_cast<int>(turn * COUNTS_A_DEGREE));
    }

    const bool m_isMatch, m_comesFromMatch;
    const int m_seconds;
    Film m_film;
    bool m_isFilming = false;
    std::vector<float> m_pictures;  // milliseconds of the main thread
    float m_longestWork = 0;        // the longest of all pictures, also of late ones with several ticks
    double m_longestAt = 0;         // the moment of the longest of m_pictures
    int m_pictureCount = 0;
    uint32_t m_tick = 0;
    double m_longest = 0;  // milliseconds from one picture to the next
    // Readings of the clock and of the processor time at the last Look or Restart, from which the
    // next picture is counted.
    double m_lookedAt = 0, m_cpu = 0;
    JSubscription m_dressing;
    int m_dressed = 0;
    double m_lastDressedAt = 0;
};

}

std::unique_ptr<AMeasurement> MeasureCrowd(Contexts& p_client, bool p_isMatch, bool p_comesFromMatch, int p_seconds,
                                           const std::string& p_film) {
    return std::make_unique<LookAtCrowd>(p_client, p_isMatch, p_comesFromMatch, p_seconds, p_film);
}

}
