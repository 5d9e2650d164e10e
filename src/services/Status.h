#pragma once
#include <stdexcept>
#include <string>

namespace Drovix::Services {

/// The results of a call, with gRPC's numbers.
enum class EStatus {
    Ok = 0,
    Cancelled = 1,
    InvalidArgument = 3,
    DeadlineExceeded = 4,
    NotFound = 5,
    AlreadyExists = 6,
    PermissionDenied = 7,
    ResourceExhausted = 8,
    FailedPrecondition = 9,
    OutOfRange = 11,
    Unimplemented = 12,
    Internal = 13,
    Unavailable = 14,
    Unauthenticated = 16,
};

/// Throw it to end a call and undo all its changes. The caller gets the text.
class Refusal : public std::runtime_error {
public:
    Refusal(EStatus p_status, const std::string& p_text) : std::runtime_error(p_text), Status(p_status) {}
    EStatus Status;
};

}
