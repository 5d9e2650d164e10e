#include "core/device/Permissions.h"

namespace Drovix::Native {

/// Android's name for the permission; null when it doesn't know that permission.
static const char* AndroidName(EPermission p_permission) {
    switch (p_permission) {
        case EPermission::Mic:
            return "android.permission.RECORD_AUDIO";
        case EPermission::Library:
            return "android.permission.WRITE_EXTERNAL_STORAGE";
        case EPermission::Contacts:
            return "android.permission.READ_CONTACTS";
        case EPermission::Camera:
            return "android.permission.CAMERA";
    }
    return nullptr;
}

EPermissionStatus AndroidPermissions::GetStatus(EPermission p_permission) {
    const char* name = AndroidName(p_permission);
    if (!name) return EPermissionStatus::Unknown;
    return m_system.HasPermission(name) ? EPermissionStatus::Authorized : EPermissionStatus::Denied;
}

void AndroidPermissions::Request(EPermission p_permission, PermissionCallback p_callback) {
    const auto answer = [this, p_permission, callback = std::move(p_callback)] {
        if (callback) callback(GetStatus(p_permission));
    };
    if (const char* name = AndroidName(p_permission))
        m_system.RequestPermission(name, answer);
    else
        answer();
}

static std::unique_ptr<IPlatformPermissions>& Installed() {
    static std::unique_ptr<IPlatformPermissions> permissions = std::make_unique<NotSupportedPlatformPermissions>();
    return permissions;
}

void Permissions::Install(std::unique_ptr<IPlatformPermissions> p_permissions) {
    Installed() = std::move(p_permissions);
}
EPermissionStatus Permissions::GetStatus(EPermission p_permission) { return Installed()->GetStatus(p_permission); }
void Permissions::Request(EPermission p_permission, PermissionCallback p_callback) {
    Installed()->Request(p_permission, std::move(p_callback));
}
void Permissions::OpenAppSettings() { Installed()->OpenAppSettings(); }

}
