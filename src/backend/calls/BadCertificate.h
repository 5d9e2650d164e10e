#pragma once
#include <string_view>

namespace Drovix::DB {

/// The text of a call that has failed because of the backend's certificate.
inline constexpr std::string_view BAD_CERTIFICATE =
    "the certificate of the services has ended, is for another address, or is none that this machine trusts";

}
