// Messages that reach the player while the game is closed. Main thread only.
#pragma once
#include <memory>
#include <string>

#include "core/base/JDebug.h"
#include "core/device/Permissions.h"
#include "engine/Provided.h"

namespace Drovix::PushNotifications {

// What the program needs of a push service. An implementation counts as available unless it
// overrides IsAvailable.
class IPushNotificationsImpl {
public:
    virtual ~IPushNotificationsImpl() = default;
    virtual bool IsAvailable() const { return true; }
    virtual Native::EPermissionStatus GetPermissionStatus() = 0;
    virtual void PromptPermission(Native::PermissionCallback p_callback) = 0;
    virtual void SetUserId(const std::string& p_userId) = 0;
    virtual void SetTag(const std::string& p_key, const std::string& p_value) = 0;
};

/// A platform without such a service has nothing to ask the player for.
class NotImplementedPlatformPushNotifications final : public IPushNotificationsImpl {
public:
    bool IsAvailable() const override { return false; }
    // Code that checks the status before it prompts finds the matter settled here. IsAvailable,
    // not this status, tells whether messages can arrive.
    Native::EPermissionStatus GetPermissionStatus() override { return Native::EPermissionStatus::Authorized; }
    void PromptPermission(Native::PermissionCallback p_callback) override {
        // The callback runs inside this call, so the caller must have its own state in order
        // before it prompts. An empty callback is skipped.
        if (p_callback) p_callback(GetPermissionStatus());
    }
    // The id is only logged, not kept, so a service that is provided later doesn't learn it from
    // here.
    void SetUserId(const std::string& p_userId) override { JDebug::Log("Push notifications: user " + p_userId); }
    void SetTag(const std::string& p_key, const std::string& p_value) override {
        JDebug::Log("Push notifications: " + p_key + " = " + p_value);
    }
};

// Starts with the implementation above, so that calls made before a platform provides its own have
// an object to go to.
inline Provided<std::shared_ptr<IPushNotificationsImpl>> PushNotificationsService{
    std::make_shared<NotImplementedPlatformPushNotifications>()};

}
