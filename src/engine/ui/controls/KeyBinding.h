#pragma once
#include <functional>

#include "engine/JAction.h"
#include "engine/input/Key.h"
#include "engine/ui/Authored.h"

namespace Drovix::Engine {

struct KeyBindingSettings {
    EKey Key = EKey::None;
    EKey Also = EKey::None;     ///< a second key, without a sign: the one that opens a menu also closes it
    bool FollowsMouse = false;  ///< for a radial menu: while the key is held, the mouse moves its finger
    bool IsAimedAt = false;     ///< for pins: the one nearest to the middle of the screen gets the key
    std::string Hint;  ///< an object whose label names the key, unless a touch screen is in use; may be missing
};
FIELDS(KeyBindingSettings, Key, Also, FollowsMouse, IsAimedAt, Hint)

/// The key works like a finger on this object, whenever a finger could reach it. When several objects have the same
/// key, the topmost one gets it.
class KeyBinding final : public Authored<KeyBindingSettings> {
private:
    void OnAwake() override;
    void OnSet() override;
    void OnUpdate() override;

    OptionalPart<Object> m_hint{*this, &Settings::Hint};
    JSubscription m_keyboard;
};

/// A short name of the key, as it is printed on the player's keyboard: "Esc", "1".
std::string CaptionOf(EKey p_key);

/// The game sets this function: keys have other names in other languages.
inline std::function<std::string(std::string)> TranslateCaption;

}
