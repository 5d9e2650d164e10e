// The parts of the device that the program may use. Main thread only.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "engine/Fields.h"
#include "engine/Provided.h"

namespace Drovix::Native {

enum class EPermission : int32_t { Mic = 0, Library = 1, Contacts = 2, Camera = 3 };
VALUES(EPermission, Mic, Library, Contacts, Camera)

enum class EPermissionStatus : int32_t {
    Authorized = 1,
    Default = 0,
    Denied = -1,
    NotDetermined = Denied,
    Restricted = -2,
    Unknown = -3,
};
VALUES(EPermissionStatus, Authorized, Default, Denied, NotDetermined, Restricted, Unknown)

using PermissionCallback = std::function<void(EPermissionStatus)>;  ///< may be empty

class IPlatformPermissions {
public:
    virtual ~IPlatformPermissions() = default;
    virtual EPermissionStatus GetStatus(EPermission p_permission) = 0;
    virtual void Request(EPermission p_permission, PermissionCallback p_callback) = 0;
    virtual void OpenAppSettings() = 0;
};

/// For a platform that needs no permissions.
class NotSupportedPlatformPermissions final : public IPlatformPermissions {
public:
    EPermissionStatus GetStatus(EPermission) override { return EPermissionStatus::Authorized; }
    void Request(EPermission, PermissionCallback p_callback) override {
        if (p_callback) p_callback(EPermissionStatus::Authorized);
    }
    void OpenAppSettings() override {}
};

/// The two calls of the operating system.
struct AndroidSystem {
    std::function<bool(const char* p_name)> HasPermission;
    /// Calls back when the user has answered, whatever the answer.
    std::function<void(const char* p_name, std::function<void()> p_answered)> RequestPermission;
};

class AndroidPermissions final : public IPlatformPermissions {
public:
    explicit AndroidPermissions(AndroidSystem p_system) : m_system(std::move(p_system)) {}
    EPermissionStatus GetStatus(EPermission p_permission) override;
    void Request(EPermission p_permission, PermissionCallback p_callback) override;
    void OpenAppSettings() override {}

private:
    const AndroidSystem m_system;
};

namespace Permissions {

/// If the platform provides none at the start, everything is allowed.
inline Provided<std::shared_ptr<IPlatformPermissions>> OfPlatform{std::make_shared<NotSupportedPlatformPermissions>()};

EPermissionStatus GetStatus(EPermission p_permission);
void Request(EPermission p_permission, PermissionCallback p_callback);
void OpenAppSettings();

}

namespace ThermalStateForIOS {

enum class ThermalState : int32_t { Unknown = 0, Nominal = 1, Fair = 2, Serious = 3, Critical = 4 };
VALUES(ThermalState, Unknown, Nominal, Fair, Serious, Critical)

/// Only one platform reports its temperature, and we don't build for that platform.
constexpr ThermalState CurrentState() { return ThermalState::Unknown; }

}

}
