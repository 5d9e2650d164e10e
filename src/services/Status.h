#pragma once
#include <stdexcept>
#include <string>

namespace Drovix::Services {

/// How a call ends, with gRPC's numbers.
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

/// Ends a call and undoes all that it did. The caller reads the text.
class Refusal : public std::runtime_error {
public:
    Refusal(EStatus p_status, const std::string& p_text) : std::runtime_error(p_text), Status(p_status) {}
    EStatus Status;
};

}
