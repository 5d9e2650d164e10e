/*
 * Makes random secrets and ids, hashes secrets and passwords, and keeps a secret in a file between
 * runs. Whatever calls libsodium runs Initialize first, so callers need no setup of their own.
 */
#include "services/Secrets.h"

#include <sodium.h>
#include <unistd.h>

#include <array>
#include <fstream>
#include <stdexcept>
#include <system_error>

#include "engine/Hex.h"

namespace Drovix::Services {
namespace {

void Initialize() {
    // A static is initialized once, even when several threads arrive together. sodium_init returns
    // 1 if the library was ready already, so only a negative result is a failure.
    static const int result = sodium_init();
    if (result < 0) throw std::runtime_error("libsodium cannot start");
}

}

std::string NewSecret() {
    Initialize();
    std::array<uint8_t, 32> bytes;
    randombytes_buf(bytes.data(), bytes.size());
    return Engine::ToHex(bytes);
}

std::string NewId() {
    // Of the 64 digits 36 stay, and 4 of these become dashes. That leaves 32 random digits, or 128
    // bits.
    std::string id = NewSecret().substr(0, 36);
    for (const size_t place : {8, 13, 18, 23}) id[place] = '-';
    return id;
}

uint32_t RandomBelow(uint32_t p_limit) {
    Initialize();
    // Unlike a remainder, this gives each number below the limit the same chance. A limit of 0 or
    // 1 gives 0.
    return randombytes_uniform(p_limit);
}

std::string HashOfSecret(std::string_view p_secret, std::string_view p_key) {
    Initialize();
    std::array<uint8_t, crypto_generichash_BYTES> hash;
    if (crypto_generichash(hash.data(), hash.size(), reinterpret_cast<const uint8_t*>(p_secret.data()), p_secret.size(),
                           reinterpret_cast<const uint8_t*>(p_key.data()), p_key.size()) != 0)
        throw std::runtime_error("a key of more than 64 bytes");
    return Engine::ToHex(hash);
}

void WriteSecret(const std::filesystem::path& p_file, const std::string& p_text) {
    // The draft is in the same directory, so the rename replaces the old file in one step, and
    // readers see either the old or the new text. mkstemp makes it readable by its owner alone.
    std::string draft = p_file.string() + ".XXXXXX";
    const int file = mkstemp(draft.data());
    const bool isWritten =
        file >= 0 && write(file, p_text.data(), p_text.size()) == std::ssize(p_text) && fsync(file) == 0;
    // Kept here because close may overwrite errno.
    const int error = errno;
    if (file >= 0) close(file);
    if (isWritten && std::rename(draft.c_str(), p_file.c_str()) == 0) return;
    const int reason = isWritten ? errno : error;
    if (file >= 0) unlink(draft.c_str());
    throw std::system_error(reason, std::generic_category(), p_file.string());
}

std::string KeptSecret(const std::filesystem::path& p_file, const std::string& p_name) {
    const std::string start = p_name + "=";
    std::string line;
    std::ifstream known(p_file);
    // A missing file, another name or nothing after the equals sign all lead to a new secret,
    // which replaces the whole file.
    if (std::getline(known, line) && line.starts_with(start) && line != start) return line.substr(start.size());

    const std::string secret = NewSecret();
    WriteSecret(p_file, start + secret + "\n");
    return secret;
}

std::string HashOfPassword(std::string_view p_password, bool p_isCheap) {
    Initialize();
    char hash[crypto_pwhash_STRBYTES];
    if (crypto_pwhash_str(hash, p_password.data(), p_password.size(),
                          p_isCheap ? crypto_pwhash_OPSLIMIT_MIN : crypto_pwhash_OPSLIMIT_INTERACTIVE,
                          p_isCheap ? crypto_pwhash_MEMLIMIT_MIN : crypto_pwhash_MEMLIMIT_INTERACTIVE) != 0)
        throw std::runtime_error("no memory to hash a password");
    // The text contains the salt and the cost, so IsPassword needs nothing else and a cheap hash
    // is also cheap to check.
    return hash;
}

bool IsPassword(std::string_view p_password, const std::string& p_hash) {
    Initialize();
    return crypto_pwhash_str_verify(p_hash.c_str(), p_password.data(), p_password.size()) == 0;
}

}
