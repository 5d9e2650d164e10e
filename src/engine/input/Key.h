// Keys and mouse buttons, by the names that content uses.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Engine {

/// Letters stand in a row, and so do digits. A letter is a place on the keyboard: the one that it has on an American
/// keyboard. Input::SignOn tells what the player's own keyboard has there.
// clang-format off
enum class EKey : uint8_t {
    None,
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    Space, Escape, Enter, Tab, Backspace, Delete, Left, Right, Up, Down, Home, End, Shift, Control, Alt, F3,
    MouseLeft, MouseRight, MouseMiddle
};
// clang-format on
VALUES(EKey, None, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Digit0, Digit1, Digit2,
       Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9, Space, Escape, Enter, Tab, Backspace, Delete, Left,
       Right, Up, Down, Home, End, Shift, Control, Alt, F3, MouseLeft, MouseRight, MouseMiddle)

constexpr bool IsMouseButton(EKey p_key) { return p_key >= EKey::MouseLeft; }

}
