// Measures how long a player waits for the game. It moves the mouse and presses keys at random moments, and looks for
// the first picture and the first block of sound that show the answer.
#include <cstdio>
#include <fstream>

#include "core/base/Format.h"
#include "core/components/ViewComponents.h"
#include "core/math/Geometry.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "data/audio/Sounds.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/cinematics/Graphics.h"
#include "data/combat/AttackGate.h"
#include "engine/Part.h"
#include "engine/devices/Display.h"
#include "engine/input/Input.h"
#include "engine/sound/SoundMix.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/inputs/InputService.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/rendering/CameraHolders.h"
#include "tools/latency/Hand.h"
#include "tools/latency/Measurement.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;

/// The player as a picture shows it.
struct Sight {
    // From SecondsSinceStart, the same clock as m_pressed, so the two can be subtracted.
    double Time = 0;
    Vector3 Place;
    float Yaw = 0;  ///< degrees
    bool IsFiring = false;
};

// Play runs one measurement after another. For each, the hand notes the moment of the press, Look
// finds the first picture that differs in the expected way, and Hear the first loud block of
// sound. What the hand and Hear write is atomic, because the hand has a thread of its own.
class HandToEye final : public AMeasurement {
public:
    HandToEye(Contexts& p_client, int p_times, std::string p_steps)
        : AMeasurement(p_client), m_times(p_times), m_steps(std::move(p_steps)) {}

    void Look() override {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        // Without a camera the last sight stays as it is, and nothing is recorded.
        if (!eyes) return;
        const Engine::Object* flash = Flash();
        m_sight = {SecondsSinceStart(), eyes->Owner().WorldPosition(), eyes->Owner().WorldRotation().EulerAngles().Y,
                   flash && flash->IsActiveInScene()};
        if (m_isRecording) m_record.push_back(m_sight);
        // A press above 0 means that an answer is awaited. Only the first picture that shows it
        // counts, because m_seen is then set.
        if (m_pressed > 0 && !m_seen && m_isAnswer(m_before, m_sight)) m_seen = m_sight.Time - m_pressed;
    }

    void Hear(std::span<float> p_samples) {
        float loudest = 0;
        for (const float sample : p_samples) loudest = std::max(loudest, std::abs(sample));
        // The 0 in m_heard stands for "not yet", so later blocks of the same shot don't overwrite
        // the first.
        if (m_pressed > 0 && m_heard == 0 && loudest > SHOT) m_heard = SecondsSinceStart() - m_pressed;
        // Kept without a press too, because Measure waits for quiet before it clicks.
        m_loudest = loudest;
    }

private:
    static constexpr float SHOT = 0.05f;  ///< the first block of a shot is at least as loud

    Engine::Routine Play() override {
        std::printf("%d pictures a second, milliseconds: average, maximum (times). The match begins soon\n",
                    Engine::Display::PicturesASecond());
        co_await Arrive([this] { return IsReady(); }, "The player has no loaded weapon in a match");
        CreateInput<Rendering::SetVariableFramerate>(m_client, {Engine::Display::PicturesASecond() > 30});
        // Music and ambience could be taken for the shot, or keep Measure waiting for quiet.
        for (const auto group : {Audio::EAudioGroupName::Music, Audio::EAudioGroupName::Ambient})
            Audio::AudioManager::SetGroupVolume(group, -80);
        constexpr int32_t STAGE = 1000;  // after all others
        // Without a mix there is no ear and m_heard stays 0. Clicks are then still timed by the
        // picture, but each waits until its time is up.
        if (auto mix = Engine::SoundMix::Current())
            m_ear.emplace(
                std::move(mix), [this](std::span<float> p_samples) { Hear(p_samples); }, STAGE);
        co_await Engine::Seconds(3);

        // The thresholds lie far below the real answers: 10 counts of the mouse turn by about 1.1
        // degrees, at 800 counts for 90 degrees. The sign matters, so a turn to the other side is
        // no answer.
        const auto hasTurned = [](const Sight& a, const Sight& b) { return Turn(a, b) > 0.02f; };
        const auto hasFired = [](const Sight&, const Sight& b) { return b.IsFiring; };
        const auto hasRisen = [](const Sight& a, const Sight& b) { return b.Place.Y - a.Place.Y > 0.001f; };
        // Only the way along the ground counts, so height has no part in the first step.
        const auto hasGone = [](const Sight& a, const Sight& b) {
            return Vector2{b.Place.X - a.Place.X, b.Place.Z - a.Place.Z}.Length() > 0.001f;
        };
        // There is nothing to release after a movement of the mouse, so the second act is empty.
        co_await Measure(
            "Mouse moved, camera turned", m_times, hasTurned, [] { Hand::Move(10); }, [] {});
        co_await Measure(
            "Click, muzzle flash", m_times, hasFired, [] { Hand::Button(true); }, [] { Hand::Button(false); });
        co_await Measure(
            "Space, the jump begins", m_times, hasRisen, [] { Hand::Key(SDLK_SPACE, SDL_SCANCODE_SPACE, true); },
            [] { Hand::Key(SDLK_SPACE, SDL_SCANCODE_SPACE, false); });
        co_await Measure(
            "W, the first step", m_times, hasGone, [] { Hand::Key(SDLK_w, SDL_SCANCODE_W, true); },
            [] { Hand::Key(SDLK_w, SDL_SCANCODE_W, false); });

        // One count each millisecond makes an even turn of at least 1.5 s. Record looks at one
        // second from its middle.
        co_await Record([] {
            for (int i = 0; i < 1500; ++i) Hand::Move(1), Hand::Wait(0.001);
        });
        TellSteps("Turning", "degrees", [](const Sight& a, const Sight& b) { return Turn(a, b); });
        Write(".turn");
        co_await Record(
            [] { Hand::Key(SDLK_s, SDL_SCANCODE_S, true), Hand::Wait(1.5), Hand::Key(SDLK_s, SDL_SCANCODE_S, false); });
        TellSteps("Walking", "metres", [](const Sight& a, const Sight& b) { return Distance(a.Place, b.Place); });
        Write(".walk");
        co_await TurnQuickly();
    }

    using Answer = std::function<bool(const Sight& p_before, const Sight& p_now)>;

    // The difference goes the shorter way round: from 350 to 10 degrees it is 20, and not -340.
    static float Turn(const Sight& p_from, const Sight& p_to) { return std::remainder(p_to.Yaw - p_from.Yaw, 360.f); }

    const GameEntity* Weapon() const {
        const GameEntity* player = LocalPlayerOf(m_client.game);
        return player ? Combat::WeaponUtil::GetCurrentWeapon(m_client.game, *player) : nullptr;
    }
    Engine::Object* Flash() const {
        const GameEntity* weapon = Weapon();
        const auto* view = weapon ? weapon->TryGet<Views::ViewPrefabInstance>() : nullptr;
        return view && view->Instance ? Engine::FindPart(*view->Instance, "Flash") : nullptr;
    }
    // Asks for more than three rounds and no reloading, so that the next click fires. Measure also
    // relies on the check of Flash, because it uses that object without asking again.
    bool IsReady() const {
        const GameEntity* weapon = Weapon();
        const auto* magazine = weapon ? weapon->TryGet<Combat::Weapon::WeaponMagazine>() : nullptr;
        return magazine && magazine->Current > 3 && !weapon->Has<Combat::Weapon::WeaponReloading>() && Flash() &&
               Engine::Input::IsMouseCaptured();
    }

    bool IsOnGround() const {
        const GameEntity* player = LocalPlayerOf(m_client.game);
        return player && player->Is<Controls::PlayerControllerGrounded>();
    }

    // Repeats press and answer until there are enough answers, or five tries in all have failed.
    // The act of the hand refers to variables of this routine, so each round waits for HasActed
    // before it goes on, even when the answer is already there.
    Engine::Routine Measure(const char* p_name, int p_times, Answer p_answer, std::function<void()> p_press,
                            std::function<void()> p_release) {
        const bool isShot = std::string_view(p_name).starts_with("Click");
        std::vector<double> seen, heard;
        m_isAnswer = std::move(p_answer);
        for (int missed = 0; std::ssize(seen) < p_times && missed < 5;) {
            if (seen.size() % 10 == 0) std::printf("  %s: %zu of %d\n", p_name, seen.size(), p_times);
            while (!IsReady()) {
                // The rifle is loaded again before it is empty, so that each click is answered.
                Hand::Key(SDLK_r, SDL_SCANCODE_R, true);
                Hand::Key(SDLK_r, SDL_SCANCODE_R, false);
                co_await Engine::Seconds(1);
            }
            while (!IsOnGround()) co_await Engine::NextFrame();
            // A flash that is still lit from the last shot would count as the answer at once,
            // because hasFired looks only at the present picture.
            Flash()->SetActive(false);
            // The pictures still show the end of the last jump.
            co_await Engine::Seconds(0.2f);
            // The sound of another thing would count as the shot.
            while (isShot && m_loudest > SHOT / 3) co_await Engine::NextFrame();
            // The old answers are cleared while m_pressed is 0. In that state Look and Hear write
            // no answer, so none of the last round can slip in afterwards.
            m_before = m_sight;
            m_seen.reset();
            m_heard = 0;
            // The random pause spreads the presses over the time between two pictures. With a
            // fixed rhythm, they could always fall just before or just after one.
            m_hand.Act([&, pause = Random::Float(0, 0.1f)] {
                Hand::Wait(pause);
                // Noted before the press, so that the answer can't come ahead of its beginning.
                m_pressed = SecondsSinceStart();
                p_press();
                Hand::Wait(0.06);
                p_release();
            });
            // The limit includes the pause of up to 0.1 s, so about half a second remains for the
            // answer.
            const double latest = SecondsSinceStart() + 0.6;
            // A click needs both its picture and its sound, the others only the picture.
            const auto isAnswered = [&] { return m_seen && (!isShot || m_heard > 0); };
            while (!m_hand.HasActed() || (!isAnswered() && SecondsSinceStart() < latest)) co_await Engine::NextFrame();
            // Ends the wait for answers, so what happens between the rounds isn't timed.
            m_pressed = 0;
            // A miss adds no time to the list, so the average covers only the answered tries.
            m_seen ? seen.push_back(*m_seen) : void(++missed);
            if (m_heard > 0) heard.push_back(m_heard);
            co_await Engine::Seconds(0.5f);
        }
        Tell(p_name, seen);
        if (isShot) Tell("Click, sound handed to the card", heard);
    }

    static void Tell(const char* p_name, const std::vector<double>& p_delays) {
        double sum = 0, most = 0;
        for (const double delay : p_delays) sum += delay, most = std::max(most, delay);
        // Seconds become milliseconds: delays of 0.02 and 0.04 print 30, 40 and (2). With no
        // delays, the divisor of 1 gives zeros instead of a division by zero.
        std::printf("%-34s %5.0f %5.0f   (%zu)\n", p_name, 1000 * sum / std::max<double>(1, p_delays.size()),
                    1000 * most, p_delays.size());
    }

    // The record begins 0.3 s after the act and lasts one second, so an act of 1.5 s is under way
    // all the time. Starting and stopping would blur the steps. The pause at the end lets the
    // player come to rest.
    Engine::Routine Record(std::function<void()> p_act) {
        m_record.clear();
        m_hand.Act(std::move(p_act));
        co_await Engine::Seconds(0.3f);
        m_isRecording = true;
        co_await Engine::Seconds(1);
        m_isRecording = false;
        while (!m_hand.HasActed()) co_await Engine::NextFrame();
        co_await Engine::Seconds(0.5f);
    }

    // Compares each sight with the one before. As the record lasts one second, the number of steps
    // is also the number of pictures a second.
    void TellSteps(const char* p_name, const char* p_unit, float (*p_step)(const Sight&, const Sight&)) const {
        std::vector<float> steps, pauses;
        for (size_t i = 1; i < m_record.size(); ++i) {
            steps.push_back(p_step(m_record[i - 1], m_record[i]));
            pauses.push_back(static_cast<float>(1000 * (m_record[i].Time - m_record[i - 1].Time)));
        }
        const auto at = [](std::vector<float>& p_values, float p_share) {
            return MathExtension::GetPercentile(p_values, p_share);
        };
        std::printf(
            "%-10s %zu pictures a second, one after %.1f ms (5%% sooner than %.1f, 5%% later than %.1f); "
            "steps of %.3f %s (%.3f to %.3f)\n",
            p_name, steps.size(), at(pauses, 0.5f), at(pauses, 0.05f), at(pauses, 0.95f), at(steps, 0.5f), p_unit,
            at(steps, 0.05f), at(steps, 0.95f));
    }

    // The ending is added to the path as it is: "walk1" and ".turn" give "walk1.turn". Each line
    // holds the time, the place and the yaw. An empty path writes nothing.
    void Write(const char* p_ending) const {
        if (m_steps.empty()) return;
        std::ofstream file(m_steps + p_ending);
        for (const Sight& sight : m_record)
            file << Format("%.5f\t%.5f\t%.5f\t%.5f\t%.4f\n", sight.Time, sight.Place.X, sight.Place.Y, sight.Place.Z,
                           sight.Yaw);
    }

    /// 800 counts are a quarter of a turn. They come within 20 ms, as when somebody looks behind.
    Engine::Routine TurnQuickly() {
        // Copied before the hand begins, since Look goes on replacing m_sight. 20 moves of 40
        // counts make the 800.
        const Sight before = m_sight;
        m_hand.Act([] {
            for (int i = 0; i < 20; ++i) Hand::Move(40), Hand::Wait(0.001);
        });
        co_await Engine::Seconds(0.5f);
        std::printf("A turn of 90 degrees in 20 ms turns the player by %.1f\n", Turn(before, m_sight));
    }

    const int m_times;
    const std::string m_steps;
    Hand m_hand;
    Sight m_sight, m_before;
    Answer m_isAnswer;
    // 0 means that no press is awaited, and that no sound was heard yet.
    std::atomic<double> m_pressed = 0, m_heard = 0;
    std::atomic<float> m_loudest = 0;  ///< of the last block of sound
    std::optional<double> m_seen;
    bool m_isRecording = false;
    std::vector<Sight> m_record;
    std::optional<Engine::SoundFilter> m_ear;  // the last member, because it uses the others
};

}

std::unique_ptr<AMeasurement> MeasureHandToEye(Contexts& p_client, int p_times, std::string p_steps) {
    return std::make_unique<HandToEye>(p_client, p_times, std::move(p_steps));
}

}
