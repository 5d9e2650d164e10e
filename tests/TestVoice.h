// The voice service in the process of a test, and microphones and speakers for its clients: no sockets, time by hand.
//
//     TestVoice voice;                             // before the match
//     voice.Of(ann).Say(TestVoice::Vowel(2).Samples);
//     match.RunTicks(1), voice.RunTick();
//     voice.Of(bo).Played
#pragma once
#include <deque>
#include <random>

#include "core/systems/Contexts.h"
#include "engine/sound/SoundRecipe.h"
#include "gameplay/social/VoiceService.h"
#include "presentation/audio/voice/VoiceSdk.h"
#include "services/VoiceRelay.h"

namespace Drovix {

// Carries voice between the clients of a test through a real `Services::VoiceRelay`, by plain
// calls. `Send` hands a datagram to the relay, whose answers come through `Deliver` into the
// `Inbox` of the addressed device, until `Receive` takes them out one by one. Speakers play only
// when `RunTick` asks for samples. Each device enters itself here and removes itself when it dies,
// so this object must outlive the match whose clients own the devices.
class TestVoice {
public:
    static constexpr const char* KEY = "the key of a test";
    // A 120th of a second, so four blocks fill the thirtieth that `RunTick` lets pass. At 48000
    // samples a second it would be 400 samples from the mono microphone and 800 for the stereo
    // speakers.
    static constexpr size_t BLOCK = Engine::SAMPLE_RATE / 120;

    struct Device final : Audio::Voice::IVoiceHardware {
        explicit Device(TestVoice& p_voice) : Voice(p_voice) { Voice.m_devices[Address] = this; }
        ~Device() override { Voice.m_devices.erase(Address); }

        void Connect(const std::string&) override {}
        void Send(std::string_view p_datagram) override {
            if (!Voice.IsAbsent) Voice.m_relay.Receive(Address, p_datagram, Voice.Now());
        }
        std::optional<std::string> Receive() override {
            if (Inbox.empty()) return std::nullopt;
            std::string datagram = std::move(Inbox.front());
            Inbox.pop_front();
            return datagram;
        }
        std::unique_ptr<IMicrophone> OpenMicrophone() override { return std::make_unique<Microphone>(*this); }
        std::unique_ptr<ISpeakers> OpenSpeakers(Player p_player) override {
            Play = std::move(p_player);
            return std::make_unique<ISpeakers>();
        }
        void Say(std::vector<float> p_speech) { Speech = std::move(p_speech), Spoken = 0; }

        TestVoice& Voice;
        // Counts up from "1" and is not given twice, so hardware that is made anew is a new peer
        // for the relay.
        const Voip::Address Address = std::to_string(++Voice.m_lastAddress);
        std::deque<std::string> Inbox;
        std::optional<bool> HasMicrophone = true;  ///< none: it takes long to open
        int OpenMicrophones = 0;
        std::vector<float> Speech, Played;  ///< mono, stereo
        size_t Spoken = 0;
        Player Play;
    };

    struct Microphone final : Audio::Voice::IVoiceHardware::IMicrophone {
        explicit Microphone(Device& p_device) : Of(p_device) { ++Of.OpenMicrophones; }
        ~Microphone() override { --Of.OpenMicrophones; }

        std::optional<bool> IsThere() const override { return Of.HasMicrophone; }
        void Read(std::vector<float>& p_samples) override {
            if (!Of.HasMicrophone) return;
            // `Spoken` runs on past the end of `Speech`, so zeros follow the last sample until
            // `Say` sets it back.
            for (size_t i = 0; i < BLOCK; ++i, ++Of.Spoken)
                p_samples.push_back(Of.Spoken < Of.Speech.size() ? Of.Speech[Of.Spoken] : 0);
        }

        Device& Of;
    };

    /// A long vowel.
    static Engine::SoundData Vowel(float p_seconds) {
        return Engine::Synthesize(
            {.Length = p_seconds,
             .Layers = {{.Wave = Engine::EWave::Saw, .From = 150, .To = 170, .Gain = 0.3f, .LowPass = 2500}}});
    }

    Device& Of(Contexts& p_client) {
        // Throws `std::bad_cast` when the client's hardware was not made by the replacement in
        // `m_hardware`.
        return dynamic_cast<Device&>(p_client.network.Unique<Audio::Voice::VoiceClient>().Client->Hardware());
    }

    /// Lets a thirtieth of a second pass for all sound cards.
    void RunTick() {
        ++m_ticks;
        // The devices take turns block by block, so none gets more than a 120th of a second ahead
        // of another.
        for (int block = 0; block < 4; ++block)
            for (const auto& [address, device] : m_devices) {
                // The new samples are zeros, so whatever the player leaves untouched is silence.
                // The span has to be taken after this, because growing can move the samples in
                // memory.
                device->Played.resize(device->Played.size() + 2 * BLOCK);
                device->Play(std::span(device->Played).last(2 * BLOCK));
            }
    }

    // Swallows what clients send. Datagrams that already lie in an `Inbox` can still be received.
    bool IsAbsent = false;
    int LosesOneIn = 0;  ///< of the datagrams that the service sends

private:
    /// A test lets seconds of speech pass within one, and the service would take that for a flood.
    int64_t Now() const { return std::time(nullptr) + m_ticks / 30; }
    void Deliver(const Voip::Address& p_to, std::string_view p_datagram) {
        const auto device = m_devices.find(p_to);
        // With `LosesOneIn` at 0 the check ends before the modulo, which would divide by zero. 1
        // loses everything, 4 about a quarter. `m_chance` keeps its default seed, so the same
        // deliveries meet the same losses in each run.
        if (device == m_devices.end() || (LosesOneIn > 0 && m_chance() % LosesOneIn == 0)) return;
        device->second->Inbox.emplace_back(p_datagram);
    }

    const Replaced m_hardware{Audio::Voice::IVoiceHardware::Make, [this] { return std::make_unique<Device>(*this); }};
    const Replaced m_service{Audio::Voice::VoiceServiceOfProcess, {{"test:1", KEY}}};
    Services::VoiceRelay m_relay{KEY, std::bind_front(&TestVoice::Deliver, this)};
    std::map<Voip::Address, Device*> m_devices;
    int m_lastAddress = 0;
    int m_ticks = 0;
    std::minstd_rand m_chance;
};

}
