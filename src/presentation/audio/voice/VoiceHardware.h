// The parts of the machine that voice chat needs.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/Provided.h"

namespace Drovix::Audio::Voice {

/// Its functions are called on the main thread and on the speakers' thread, but never on both at once, except for
/// `SetPlayer`.
class IVoiceHardware {
public:
    virtual ~IVoiceHardware() = default;

    /// Datagrams that are sent before the service's address was found are lost.
    virtual void Connect(const std::string& p_endPoint) = 0;
    virtual void Send(std::string_view p_datagram) = 0;
    virtual std::optional<std::string> Receive() = 0;

    /// A microphone. It hears the player for as long as this object exists.
    class IMicrophone {
    public:
        virtual ~IMicrophone() = default;
        /// None while the microphone is being opened, which may take long. Then it is true if the machine has one
        /// at present.
        virtual std::optional<bool> IsThere() const = 0;
        /// Appends the sound since the last call: mono, at the rate of the mix.
        virtual void Read(std::vector<float>& p_samples) = 0;
    };
    /// Returns at once.
    virtual std::unique_ptr<IMicrophone> OpenMicrophone() = 0;

    /// The speakers. They play for as long as this object exists.
    class ISpeakers {
    public:
        virtual ~ISpeakers() = default;
    };
    /// The player function adds its sound to each stereo block before it is heard. Null when there are no speakers.
    using Player = std::function<void(std::span<float> p_block)>;
    virtual std::unique_ptr<ISpeakers> OpenSpeakers(Player p_player) = 0;

    /// The sound card and a UDP socket.
    static std::unique_ptr<IVoiceHardware> OfThisMachine();
    static inline Provided<std::function<std::unique_ptr<IVoiceHardware>()>> Make{OfThisMachine};
};

}
