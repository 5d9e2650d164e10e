// The backend's messages as plain structs, so that the generated protocol, which is slow to compile, stays in one file.
// A field of a struct is the field of the message with the same name (UserIds is user_ids); what the struct leaves out
// is not sent and not read. An optional stands for a message that may be absent, a time point for a timestamp.
#pragma once
#include <string>

#include "core/types/TypeInfo.h"
#include "data/backend/Calls.h"

namespace Drovix::DB {

/// Throws std::invalid_argument for a text that is no UTF-8.
std::string EncodeRequest(const Backend::Call& p_call, const TypeInfo& p_type, const void* p_request);
/// False for bytes that are not such a message.
[[nodiscard]] bool DecodeReply(const Backend::Call& p_call, const std::string& p_bytes, const TypeInfo& p_type,
                               void* p_reply);

/// The same for a request, as a client hands one to its server.
[[nodiscard]] bool DecodeRequest(const Backend::Call& p_call, const std::string& p_bytes, const TypeInfo& p_type,
                                 void* p_request);

/// Throws std::logic_error, naming the field, where a struct has what its message has not.
void CheckMessages(const Backend::Call& p_call, const TypeInfo& p_request, const TypeInfo& p_reply);

}
