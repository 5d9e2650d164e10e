// The backend's messages as plain structs, so that the generated protocol, which is slow to compile, stays in one file.
// A field of a struct is the field of the message with the same name (UserIds is user_ids); fields that the struct
// doesn't have are neither sent nor read. An optional stands for a message that may be absent, a time point for a
// timestamp.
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

/// Reads a request that a client has passed on to its server.
[[nodiscard]] bool DecodeRequest(const Backend::Call& p_call, const std::string& p_bytes, const TypeInfo& p_type,
                                 void* p_request);

/// Throws a std::logic_error that names the field when a struct has a field that its message doesn't have.
void CheckMessages(const Backend::Call& p_call, const TypeInfo& p_request, const TypeInfo& p_reply);

}
