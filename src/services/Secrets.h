// Secrets and hashes, all made with libsodium. Any thread.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace Drovix::Services {

std::string NewSecret();  ///< 256 random bits in hexadecimal
std::string NewId();      ///< a random GUID
uint32_t RandomBelow(uint32_t p_limit);

/// The hash that is stored instead of a random secret.
std::string HashOfSecret(std::string_view p_secret);

/// Takes a tenth of a second and 64 MB, and so does checking the password. That is on purpose, to make guessing slow;
/// p_isCheap avoids it.
std::string HashOfPassword(std::string_view p_password, bool p_isCheap);
bool IsPassword(std::string_view p_password, const std::string& p_hash);

}
