// A few types are not sent as the list of their fields. They say here how they are sent instead.
#pragma once
#include <cstdint>

namespace Drovix {

class MessagePackReader;
class MessagePackWriter;

/// Some types are written shorter in one of the two kinds of message.
enum class EForm : uint8_t { Input, Snapshot };

template <EForm>
struct FormTag {};
using InInput = FormTag<EForm::Input>;
using InSnapshot = FormTag<EForm::Snapshot>;

}

/// OWN_FORM(Rotation, InSnapshot) stands after the type: in snapshots these two functions write and read it. Their
/// bodies stand in a .cpp of the type's folder. The reader gets a new value to fill.
#define OWN_FORM(TYPE, FORM)                                                                   \
    void WriteOwn(::Drovix::FORM, ::Drovix::MessagePackWriter& p_writer, const TYPE& p_value); \
    void ReadOwn(::Drovix::FORM, ::Drovix::MessagePackReader& p_reader, TYPE& p_value);
