#pragma once
#include <chrono>

#include "data/backend/Calls.h"
#include "data/backend/Clients.h"

namespace Drovix::Api {

/// A method of a backend service with its messages as plain structs (Messages.h). They stand in backend/api/.
/// TClient is the component through which a role reaches the service; void for a service that has none.
template <class TClient, class TRequest, class TReply>
struct Method {
    using Request = TRequest;

    const Backend::Call& Row;
    std::chrono::seconds Deadline{10};  ///< streams have none
};

/// For calls that must count exactly once. After a deadline, nobody would know whether the backend has counted them.
inline constexpr std::chrono::seconds NO_DEADLINE{0};

/// A message without fields. Use it also for a reply that nobody reads.
struct Empty {};
FIELDS(Empty)

struct UserID {
    std::string UserId;
};
FIELDS(UserID, UserId)

using Backend::CallTo;
using namespace DB::Clients;

}
