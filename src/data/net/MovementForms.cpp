// Every player sends stick and swipe in every tick, so inputs write them in a few bytes.
#include "data/net/MovementForms.h"

#include "core/types/Quantizers.h"
#include "core/types/Wire.h"
#include "data/net/Commands.h"

namespace Drovix {

using namespace Networking::Quantizers;

namespace Controls {

void WriteOwn(InInput, MessagePackWriter& p_writer, const JoystickPosition& p_value) {
    Vector2LowPrecisionSerializer::Serialize(p_writer, p_value.Joystick, MAX_STICK);
}
void ReadOwn(InInput, MessagePackReader& p_reader, JoystickPosition& p_value) {
    p_value.Joystick = Vector2LowPrecisionSerializer::Deserialize(p_reader, MAX_STICK);
}

// The flag follows the vector with nothing to mark either, so ReadOwn must take them in this same
// order and with the same MAX_SWIPE.
void WriteOwn(InInput, MessagePackWriter& p_writer, const Swipe& p_value) {
    Vector2MidPrecisionSerializer::Serialize(p_writer, p_value.Values, MAX_SWIPE);
    p_writer.Bool(p_value.UserCreated);
}
void ReadOwn(InInput, MessagePackReader& p_reader, Swipe& p_value) {
    p_value.Values = Vector2MidPrecisionSerializer::Deserialize(p_reader, MAX_SWIPE);
    p_value.UserCreated = p_reader.Bool();
}

}

namespace Networking {

// Bits that add up to the leading number of PlayerMovements, so 0 to 3 covers every combination.
enum EPart : int8_t { WithJoystick = 1, WithSwipe = 2 };

// Stick goes before swipe, though the struct declares them the other way round. A swipe alone
// gives 0 + 2 = 2 and then just the swipe; with neither input, the number 0 is all that is
// written.
void WriteOwn(InInput, MessagePackWriter& p_writer, const PlayerMovements& p_value) {
    p_writer.Int((p_value.JoystickPosition ? WithJoystick : 0) + (p_value.Swipe ? WithSwipe : 0));
    if (p_value.JoystickPosition) Write<EForm::Input>(p_writer, *p_value.JoystickPosition);
    if (p_value.Swipe) Write<EForm::Input>(p_writer, *p_value.Swipe);
}

template <class T>
static void ReadPart(MessagePackReader& p_reader, std::optional<T>& p_part) {
    // A nil in place of the part is consumed and leaves the optional as it was.
    if (!p_reader.TryNil()) Read<EForm::Input>(p_reader, p_part.emplace());
}

void ReadOwn(InInput, MessagePackReader& p_reader, PlayerMovements& p_value) {
    const int8_t parts = p_reader.Int<int8_t>();
    // Any number outside 0 to 3 ends the read here, with both parts untouched.
    if (parts < 0 || parts > (WithJoystick | WithSwipe)) return;
    if (parts & WithJoystick) ReadPart(p_reader, p_value.JoystickPosition);
    if (parts & WithSwipe) ReadPart(p_reader, p_value.Swipe);
}

}

}
