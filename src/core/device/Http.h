// Plain HTTPS fetches outside of the backend. Main thread only; nothing blocks.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "core/base/AsyncOperation.h"

namespace Drovix::Http {

struct RequestHelper {
    std::string Uri;
    std::map<std::string, std::string> Headers{};
    int32_t Timeout = 20'000;     ///< of one attempt, in milliseconds
    int32_t Retries = 0;          ///< further attempts after the first
    float RetrySecondsDelay = 0;  ///< before each further attempt
    std::string Method{};         ///< empty: GET
    std::string Body{};           ///< sent with any other method
};

namespace HttpClient {

/// Gets the body. A status from 300 on is a failure with that code and the body as its message; without any answer the
/// code is 500. Redirections are followed.
AsyncOperation<std::string> SendAsync(RequestHelper p_request);

}

/// For a part of an address: everything but letters, digits and -._~ is escaped.
std::string PercentEncode(std::string_view p_text);

}
