// What voice chat needs of the machine. Tests have their own.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Drovix::Audio::Voice {

/// Called on the main thread and on that of the speakers, but never on both at once, save for `SetPlayer`.
class IVoiceHardware {
public:
    virtual ~IVoiceHardware() = default;

    /// What is sent before the service has been found is lost.
    virtual void Connect(const std::string& p_endPoint) = 0;
    virtual void Send(std::string_view p_datagram) = 0;
    virtual std::optional<std::string> Receive() = 0;

    /// Appends what a microphone has heard since the last call: mono, at the rate of the mix.
    using Microphone = std::function<void(std::vector<float>& p_samples)>;
    /// It is open for as long as the function lives; empty when there is none. May take its time, and need not exclude
    /// the other calls.
    virtual Microphone OpenMicrophone() = 0;

    /// The player adds to each stereo block before it is heard; an empty one ends that. False without speakers.
    using Player = std::function<void(std::span<float> p_block)>;
    virtual bool SetPlayer(Player p_player) = 0;

    /// The sound card and a UDP socket.
    static std::unique_ptr<IVoiceHardware> OfThisMachine();
    static inline std::function<std::unique_ptr<IVoiceHardware>()> Make = OfThisMachine;
};

}
