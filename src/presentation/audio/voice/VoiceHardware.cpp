/*
 * Gives voice chat the default microphone, the speakers and a UDP socket. Connect only starts the
 * lookup of the address on a detached thread. Send and Receive both go through IsConnected, which
 * opens the socket once the address is there; until then Send drops its datagram and Receive
 * returns nothing.
 */
#include "presentation/audio/voice/VoiceHardware.h"

#include "core/base/JDebug.h"
#include "engine/Detached.h"
#include "engine/devices/SoundCard.h"
#include "engine/voice/UdpSocket.h"

namespace Drovix::Audio::Voice {

namespace {

class MachineMicrophone final : public IVoiceHardware::IMicrophone {
    std::optional<bool> IsThere() const override {
        using enum Engine::Microphone::EState;
        return m_device.State() == Opening ? std::nullopt : std::optional(m_device.State() == Open);
    }
    void Read(std::vector<float>& p_samples) override { m_device.Read(p_samples); }

    Engine::Microphone m_device;
};

class MachineSpeakers final : public IVoiceHardware::ISpeakers {
public:
    MachineSpeakers(std::shared_ptr<Engine::SoundMix> p_mix, IVoiceHardware::Player p_player)
        : m_filter(std::move(p_mix), std::move(p_player), STAGE) {}

private:
    /// Voices are added after the recorder has taken the game's sound, because it gets the voices separately.
    static constexpr int32_t STAGE = 1;

    const Engine::SoundFilter m_filter;
};

class MachineHardware final : public IVoiceHardware {
    void Connect(const std::string& p_endPoint) override {
        // A call during a running lookup is ignored, even if it names another end point.
        if (!m_lookup.valid())
            m_lookup = Engine::StartDetached([p_endPoint] { return Voip::UdpSocket::Resolve(p_endPoint); });
    }
    void Send(std::string_view p_datagram) override {
        if (IsConnected()) m_socket->Send(m_service, p_datagram);
    }
    std::optional<std::string> Receive() override {
        auto datagram = IsConnected() ? m_socket->Receive() : std::nullopt;
        if (!datagram) return std::nullopt;
        return std::move(datagram->Bytes);
    }

    std::unique_ptr<IMicrophone> OpenMicrophone() override { return std::make_unique<MachineMicrophone>(); }

    std::unique_ptr<ISpeakers> OpenSpeakers(Player p_player) override {
        auto mix = Engine::SoundMix::Current();
        // The filter needs a mix to hang on, so without one the caller gets null.
        return mix ? std::make_unique<MachineSpeakers>(std::move(mix), std::move(p_player)) : nullptr;
    }

    bool IsConnected() {
        // Waiting for zero seconds only polls, so no caller is held up by the lookup. Taking the
        // result makes the future invalid, so each lookup is handled once, and a later Connect can
        // start another.
        if (m_lookup.valid() && m_lookup.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
            try {
                // A failed lookup throws here, on the caller's thread, and leaves the previous
                // address and socket as they were.
                m_service = m_lookup.get();
                m_socket.emplace(m_service);
            } catch (const std::exception& error) {
                JDebug::LogWarning(std::string("The voice service cannot be called: ") + error.what());
            }
        }
        return m_socket.has_value();
    }

    std::future<Voip::Address> m_lookup;
    Voip::Address m_service;
    std::optional<Voip::UdpSocket> m_socket;
};

}

std::unique_ptr<IVoiceHardware> IVoiceHardware::OfThisMachine() { return std::make_unique<MachineHardware>(); }

}
