#include "core/device/KeyStore.h"

#include <sodium.h>

#include <atomic>
#include <cstdio>
#include <future>
#include <map>
#include <mutex>
#include <nlohmann/json.hpp>
#include <ratio>
#include <system_error>

#include "core/base/JDebug.h"
#include "core/device/DeviceFile.h"
#include "core/math/Numbers.h"

namespace Drovix {

using Json = nlohmann::json;

namespace {

/// Turns the text of a store into what its file holds, and back. None when the file was not made by Seal.
struct ASeal {
    virtual ~ASeal() = default;
    virtual std::string Seal(const std::string& p_text) const { return p_text; }
    virtual std::optional<std::string> Open(const std::string& p_file) const { return p_file; }
};

/// Encrypts with a random key of this device, made when it is first needed.
struct SecretSeal final : ASeal {
    static std::string Key() {
        const auto file = DeviceFolders::Current->Keys / "keychain.key";
        // The programs of several players on this machine share the key, though each has data of its own.
        const DeviceFileLock lock(DeviceFolders::Current->Keys / "keychain.lock");
        std::string key = ReadDeviceFile(file).value_or("");
        if (key.size() == crypto_secretbox_KEYBYTES) return key;
        key.resize(crypto_secretbox_KEYBYTES);
        randombytes_buf(key.data(), key.size());
        WriteDeviceFile(file, key);
        return key;
    }
    static const uint8_t* Bytes(const std::string& p_text) { return reinterpret_cast<const uint8_t*>(p_text.data()); }

    std::string Seal(const std::string& p_text) const override {
        std::string file(crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES + p_text.size(), '\0');
        auto* nonce = reinterpret_cast<uint8_t*>(file.data());
        randombytes_buf(nonce, crypto_secretbox_NONCEBYTES);
        crypto_secretbox_easy(nonce + crypto_secretbox_NONCEBYTES, Bytes(p_text), p_text.size(), nonce, Bytes(Key()));
        return file;
    }
    std::optional<std::string> Open(const std::string& p_file) const override {
        constexpr size_t FRAME = crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES;
        if (p_file.size() < FRAME) return std::nullopt;
        std::string text(p_file.size() - FRAME, '\0');
        const int result = crypto_secretbox_open_easy(
            reinterpret_cast<uint8_t*>(text.data()), Bytes(p_file) + crypto_secretbox_NONCEBYTES,
            p_file.size() - crypto_secretbox_NONCEBYTES, Bytes(p_file), Bytes(Key()));
        return result == 0 ? std::optional(text) : std::nullopt;
    }
};

/// Values by key in one file. Each call reads the file: another process may have changed it.
class Store {
public:
    Store(const char* p_name, const ASeal& p_seal) : m_name(p_name), m_seal(p_seal) {}

    /// Null when absent.
    Json Get(const std::string& p_key) {
        {
            const std::lock_guard lock(m_mutex);
            if (const auto found = m_unwritten.find(p_key); found != m_unwritten.end()) return found->second;
        }
        try {
            // A writer replaces the whole file, so that no reader has to wait for the lock.
            if (const std::optional<Json> values = Read()) return values->value(p_key, Json());
            const DeviceFileLock lock;
            return ReadOrSetAside().value(p_key, Json());
        } catch (const std::system_error& error) {
            JDebug::LogError(std::string("Values of this device cannot be read: ") + error.what());
            return Json();
        }
    }

    /// Null deletes the key.
    void Set(const std::string& p_key, Json p_value) {
        {
            const std::lock_guard lock(m_mutex);
            m_unwritten[p_key] = std::move(p_value);
        }
        if (!DeviceStores::AreWrittenInBackground) return Write();
        // One thread may be writing. Another one waits for it, and then writes all that has changed since.
        if (m_hasNextWriter.exchange(true)) return;
        m_writer = std::async(std::launch::async, [this, last = std::move(m_writer)] {
            if (last.valid()) last.wait();
            m_hasNextWriter = false;
            Write();
        });
    }

    void Clear() {
        Finish();
        const Json values = Read().value_or(Json::object());
        for (const auto& [key, value] : values.items()) Set(key, nullptr);
    }

    void Finish() {
        if (m_writer.valid()) m_writer.wait();
        if (!Unwritten().empty()) Write();  // the disk may have room by now
    }

private:
    using Values = std::map<std::string, Json>;

    void Write() {
        const DeviceFileLock lock;
        const Values changes = Unwritten();
        try {
            const Json before = ReadOrSetAside();
            Json values = before;
            values.merge_patch(changes);  // null deletes a key
            // A text that is no UTF-8 would throw: its wrong bytes are replaced.
            if (values != before)
                WriteDeviceFile(File(), m_seal.Seal(values.dump(2, ' ', false, Json::error_handler_t::replace)));
        } catch (const std::system_error& error) {
            return JDebug::LogError(std::string("Values of this device are not kept: ") + error.what());
        }
        const std::lock_guard guard(m_mutex);
        // Some may have changed again meanwhile.
        for (const auto& [key, value] : changes)
            if (m_unwritten.at(key) == value) m_unwritten.erase(key);
    }

    Values Unwritten() const {
        const std::lock_guard lock(m_mutex);
        return m_unwritten;
    }

    std::filesystem::path File() const { return DeviceFolders::Current->Data / m_name; }

    /// None when the file cannot be understood.
    std::optional<Json> Read() const {
        const std::optional<std::string> file = ReadDeviceFile(File());
        if (!file) return Json::object();
        Json values = Json::parse(m_seal.Open(*file).value_or(""), nullptr, false);
        return values.is_object() ? std::optional(std::move(values)) : std::nullopt;
    }

    /// A broken file is kept, so that somebody can repair it: the next change writes a new one. Needs the lock.
    Json ReadOrSetAside() const {
        if (std::optional<Json> values = Read()) return std::move(*values);
        const std::string broken = File().string() + ".broken";
        JDebug::LogError(File().string() + ": cannot be understood, now named " + broken);
        std::rename(File().c_str(), broken.c_str());
        return Json::object();
    }

    const char* const m_name;
    const ASeal& m_seal;
    mutable std::mutex m_mutex;
    /// Guarded. The changes that the file doesn't have yet. On a full disk they stay here: otherwise a seen hint would
    /// come again and again, and the next start would ask for the password.
    Values m_unwritten;
    std::atomic<bool> m_hasNextWriter = false;
    std::future<void> m_writer;  ///< the last one that was started
};

}

static Store& Secrets() {
    static const bool isReady = sodium_init() >= 0;
    if (!isReady) throw std::runtime_error("KeyChain: no source of random numbers");
    static const SecretSeal seal;
    static Store store("keychain", seal);
    return store;
}

static Store& Settings() {
    static const ASeal seal;
    static Store store("settings.json", seal);
    return store;
}

void DeviceStores::Finish() {
    for (Store* store : {&Secrets(), &Settings()}) store->Finish();
}

static std::string TextOf(const Json& p_value, const std::string& p_default) {
    return p_value.is_string() ? p_value.get<std::string>() : p_default;
}

std::string KeyChain::GetString(const std::string& p_key) { return TextOf(Secrets().Get(p_key), ""); }
void KeyChain::SetString(const std::string& p_key, const std::string& p_value) { Secrets().Set(p_key, p_value); }
void KeyChain::DeleteString(const std::string& p_key) { Secrets().Set(p_key, nullptr); }
bool KeyChain::KeyExist(const std::string& p_key) { return !Secrets().Get(p_key).is_null(); }

KeyChainBool::KeyChainBool(std::string p_key, bool p_defaultValue, bool p_useCache)
    : m_key(std::move(p_key)), m_defaultValue(p_defaultValue), m_useCache(p_useCache), m_cache(p_useCache && Read()) {}

bool KeyChainBool::Read() const {
    return KeyChain::KeyExist(m_key) ? KeyChain::GetString(m_key) == "true" : m_defaultValue;
}

void KeyChainBool::SetValue(bool p_value) {
    if (m_useCache && !m_isDeleted && p_value == m_cache) return;
    m_cache = p_value;
    m_isDeleted = false;
    KeyChain::SetString(m_key, p_value ? "true" : "false");
}

void KeyChainBool::DeleteValue() {
    KeyChain::DeleteString(m_key);
    m_isDeleted = true;
}

bool SettingsStore::HasKey(const std::string& p_key) { return !Settings().Get(p_key).is_null(); }
void SettingsStore::DeleteKey(const std::string& p_key) { Settings().Set(p_key, nullptr); }
void SettingsStore::DeleteAll() { Settings().Clear(); }

int32_t SettingsStore::GetInt(const std::string& p_key, int32_t p_default) {
    const Json value = Settings().Get(p_key);
    return value.is_number_integer() ? value.get<int32_t>() : p_default;
}
void SettingsStore::SetInt(const std::string& p_key, int32_t p_value) { Settings().Set(p_key, p_value); }

float SettingsStore::GetFloat(const std::string& p_key, float p_default) {
    const Json value = Settings().Get(p_key);
    return value.is_number() ? value.get<float>() : p_default;
}
void SettingsStore::SetFloat(const std::string& p_key, float p_value) { Settings().Set(p_key, p_value); }

std::string SettingsStore::GetString(const std::string& p_key, const std::string& p_default) {
    return TextOf(Settings().Get(p_key), p_default);
}
void SettingsStore::SetString(const std::string& p_key, const std::string& p_value) { Settings().Set(p_key, p_value); }

int64_t SettingsStoreExtension::GetLong(const std::string& p_key, int64_t p_default) {
    if (!SettingsStore::HasKey(p_key)) return p_default;
    return ParseNumber<int64_t>(SettingsStore::GetString(p_key)).value_or(0);
}
void SettingsStoreExtension::SetLong(const std::string& p_key, int64_t p_value) {
    SettingsStore::SetString(p_key, std::to_string(p_value));
}

bool SettingsStoreExtension::GetBool(const std::string& p_key, bool p_default) {
    const int32_t value = SettingsStore::GetInt(p_key, -1);
    return value == 0 || value == 1 ? value == 1 : p_default;
}
void SettingsStoreExtension::SetBool(const std::string& p_key, bool p_value) { SettingsStore::SetInt(p_key, p_value); }

// Dates are kept as the number of 100 nanoseconds since 1601.
using FileTime = std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>;
static constexpr FileTime FROM_1601_TO_1970 = std::chrono::seconds(11'644'473'600);

SettingsStoreExtension::DateTime SettingsStoreExtension::GetDateTime(const std::string& p_key, DateTime p_default) {
    constexpr auto LIMIT = std::chrono::floor<FileTime>(DateTime::max().time_since_epoch());
    const FileTime time(GetLong(p_key, 0));
    if (time.count() <= 0 || std::chrono::abs(time - FROM_1601_TO_1970) > LIMIT) return p_default;
    return DateTime(time - FROM_1601_TO_1970);
}
void SettingsStoreExtension::SetDateTime(const std::string& p_key, DateTime p_value) {
    SetLong(p_key, (std::chrono::floor<FileTime>(p_value.time_since_epoch()) + FROM_1601_TO_1970).count());
}

}
