// Plain HTTPS fetches outside of the backend. Main thread only; nothing blocks.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/AsyncOperation.h"

namespace Drovix::Http {

struct FormSection {
    std::string Name;
    std::string Data;
    std::string FileName{};
    std::string ContentType{};
};

struct RequestHelper {
    std::string Uri;
    std::map<std::string, std::string> Headers{};
    int32_t Timeout = 20'000;     ///< of one attempt, in milliseconds
    int32_t Retries = 0;          ///< further attempts after the first
    float RetrySecondsDelay = 0;  ///< before each further attempt
    std::string Method{};         ///< empty: GET
    std::string Body{};           ///< sent with any other method: JSON, unless a header says otherwise
    std::map<std::string, std::string> SimpleForm{};  ///< sent instead of an empty body
    std::vector<FormSection> FormSections{};          ///< sent instead of both
    int32_t RedirectLimit = 50;

    /// Ends the running attempt of this request or of a copy of it as failed. No other attempt follows.
    void Abort() const { *Aborted = true; }
    std::shared_ptr<bool> Aborted = std::make_shared<bool>();
};

namespace HttpClient {

/// Returns the body of the answer. A status from 300 on is a failure with that code and the body as its message;
/// without any answer the code is 500. Redirections are followed.
AsyncOperation<std::string> SendAsync(RequestHelper p_request);

}

/// Makes a text fit for an address: everything but letters, digits and -._~ is escaped.
std::string PercentEncode(std::string_view p_text);

}
