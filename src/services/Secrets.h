// Secrets and hashes, all made with libsodium. Any thread.
#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace Drovix::Services {

std::string NewSecret();  ///< 256 random bits in hexadecimal
std::string NewId();      ///< a random GUID
uint32_t RandomBelow(uint32_t p_limit);

/// The hash that is stored instead of a random secret. A text that can be guessed, such as an address, needs a key too.
std::string HashOfSecret(std::string_view p_secret, std::string_view p_key = {});

/// Writes a file that only this user may read. If that fails, it throws a std::system_error, and an earlier file stays.
void WriteSecret(const std::filesystem::path& p_file, const std::string& p_text);

/// The secret in that file, which has the line NAME=SECRET and is readable by the user alone. Makes it when there is
/// none. Throws a std::runtime_error.
std::string KeptSecret(const std::filesystem::path& p_file, const std::string& p_name);

/// Takes a tenth of a second and 64 MB, and so does checking the password. That is on purpose, to make guessing slow;
/// p_isCheap avoids it.
std::string HashOfPassword(std::string_view p_password, bool p_isCheap);
bool IsPassword(std::string_view p_password, const std::string& p_hash);

}
