/*
 * Answers permission questions by turning a permission into Android's name for it and handing that
 * name to the functions of AndroidSystem. A request ends by reading the status again, so its
 * callback gets what the system says after the player's answer. The free functions at the end pass
 * their calls on to the implementation that OfPlatform holds.
 */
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
    // The system says only yes or no, so a permission that was never asked for also reads as
    // Denied, which has the same value as NotDetermined.
    return m_system.HasPermission(name) ? EPermissionStatus::Authorized : EPermissionStatus::Denied;
}

void AndroidPermissions::Request(EPermission p_permission, PermissionCallback p_callback) {
    // The answer may come much later and uses `this`, so this object must still exist then.
    const auto answer = [this, p_permission, callback = std::move(p_callback)] {
        if (callback) callback(GetStatus(p_permission));
    };
    // Without a name there is nobody to ask: the callback runs before Request returns, and gets
    // Unknown.
    if (const char* name = AndroidName(p_permission))
        m_system.RequestPermission(name, answer);
    else
        answer();
}

EPermissionStatus Permissions::GetStatus(EPermission p_permission) { return OfPlatform->GetStatus(p_permission); }
void Permissions::Request(EPermission p_permission, PermissionCallback p_callback) {
    OfPlatform->Request(p_permission, std::move(p_callback));
}
void Permissions::OpenAppSettings() { OfPlatform->OpenAppSettings(); }

}
