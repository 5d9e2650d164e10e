#pragma once
#include <functional>

#include "engine/input/Key.h"
#include "engine/ui/Authored.h"

namespace Drovix::Engine {

struct KeyBindingSettings {
    EKey Key = EKey::None;
    bool FollowsMouse = false;  ///< while the key is held, the mouse moves its finger: a radial menu
    bool IsAimedAt = false;     ///< of several such, the one nearest to the middle of the screen gets the key: pins
    std::string Hint;  ///< may be missing. Has a label below it, and shows the key unless a touch screen is in use
};
FIELDS(KeyBindingSettings, Key, FollowsMouse, IsAimedAt, Hint)

/// The key is a finger on this object, whenever a finger could reach it. Of several, the topmost one gets it.
class KeyBinding final : public Authored<KeyBindingSettings> {
private:
    void OnAwake() override;
    void OnSet() override;
    void OnUpdate() override;

    Ref<Object> m_hint;
};

/// Short, as on its cap: "Esc", "1".
std::string CaptionOf(EKey p_key);

/// The game sets it: keys have other names in other languages.
inline std::function<std::string(std::string)> TranslateCaption;

}
