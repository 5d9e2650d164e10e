// All from libsodium; any thread.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace Drovix::Services {

std::string NewSecret();  ///< 256 random bits in hexadecimal
std::string NewId();      ///< a random GUID
uint32_t RandomBelow(uint32_t p_limit);

/// What is stored of a random secret.
std::string HashOfSecret(std::string_view p_secret);

/// Takes a tenth of a second and 64 MB on purpose, unless p_isCheap; so does checking it.
std::string HashOfPassword(std::string_view p_password, bool p_isCheap);
bool IsPassword(std::string_view p_password, const std::string& p_hash);

}
