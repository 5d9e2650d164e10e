// services/: marrowvale-services, which stands in for the game's backend on one machine. See docs/services.md.
#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// Lets a call go on after a delay. If p_status is not Ok, the call is refused. Any thread; call it at most once, and
/// only while the Host lives.
using Proceed = std::function<void(std::chrono::milliseconds p_delay, EStatus p_status)>;

struct HostOptions {
    std::vector<std::string> Addresses;  ///< "127.0.0.1:50051"; port 0 takes a free one
    /// A PEM file that has a certificate and its key, and may be replaced (CertificateCopy). Without it no TLS, and
    /// only loopback.
    std::string Certificate;
    /// Sees each call first ("user.v1.Users/Get"), on one of gRPC's threads.
    std::function<void(std::string_view p_method, Proceed p_proceed)> Gate;
    /// The time in which a call's request must have come.
    std::chrono::milliseconds LongestRequest = std::chrono::seconds(30);
    /// Says from which place a call comes. p_peer is gRPC's name for the caller.
    std::function<std::string(const std::string& p_peer)> PlaceOf = Services::PlaceOf;
};

/// Anybody can make gRPC and protobuf write errors, with a bad handshake or a bad message, and so could fill the disk.
/// From now on, only one error of each kind gets into the log in a minute. Call it before the first thread starts.
void LimitLogOfLibraries();

/// Serves a store over gRPC for as long as it lives, on threads of its own.
class Host {
public:
    /// Throws a std::runtime_error when it cannot or may not listen there.
    Host(Store& p_store, HostOptions p_options);
    ~Host();

    int Port() const;  ///< of the first address

    /// Does all work that is due. The host calls this itself four times a second.
    void Advance();

private:
    class Parts;
    std::unique_ptr<Parts> m_parts;
};

}
