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
    std::map<std::string, std::string> SimpleForm{};  ///< in place of an empty body
    std::vector<FormSection> FormSections{};          ///< in place of both
    int32_t RedirectLimit = 50;

    /// Fails the attempt that is under way, with this request or a copy of it, and no other follows.
    void Abort() const { *Aborted = true; }
    std::shared_ptr<bool> Aborted = std::make_shared<bool>();
};

namespace HttpClient {

/// Gets the body. A status from 300 on is a failure with that code and the body as its message; without any answer the
/// code is 500. Redirections are followed.
AsyncOperation<std::string> SendAsync(RequestHelper p_request);

}

/// For a part of an address: everything but letters, digits and -._~ is escaped.
std::string PercentEncode(std::string_view p_text);

}
