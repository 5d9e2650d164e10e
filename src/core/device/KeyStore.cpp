#include "core/device/KeyStore.h"

#include <sodium.h>

#include <cstdio>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <nlohmann/json.hpp>
#include <ranges>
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
        if (std::optional<Json> known = GetWhileWriting(p_key)) return std::move(*known);
        const DeviceFileLock lock;
        try {
            return Load().value(p_key, Json());
        } catch (const std::system_error& error) {
            JDebug::LogError(std::string("Values of this device cannot be read: ") + error.what());
            return Json();
        }
    }

    /// Null deletes the key.
    void Set(const std::string& p_key, Json p_value) {
        if (!DeviceStores::AreWrittenInBackground) return Write(p_key, p_value);
        const std::lock_guard lock(s_mutex);
        s_changes.push_back({*this, p_key, std::move(p_value)});
        if (s_changes.size() == 1) s_writing = std::async(std::launch::async, WriteChanges);
    }

    void Clear() {
        Finish();
        ForgetUnwritten();
        Edit([](Json& p_values) {
            p_values.clear();
            return true;
        });
    }

    /// Tries again to write the changes that are not in the file yet, because the disk may have room by now.
    void WriteRest() {
        if (!Unwritten().empty()) WriteUnwritten();
    }

    static void Finish() {
        if (s_writing.valid()) s_writing.wait();
    }

private:
    struct Change {
        Store& Of;
        std::string Key;
        Json Value;
    };

    /// The value that the file will have, or would have if it could be written. None when nothing is being written,
    /// because then the file is read.
    std::optional<Json> GetWhileWriting(const std::string& p_key) const {
        const std::lock_guard lock(s_mutex);
        for (const Change& change : s_changes | std::views::reverse)
            if (&change.Of == this && change.Key == p_key) return change.Value;
        if (m_unwritten.contains(p_key)) return m_unwritten[p_key];
        return s_changes.empty() || m_known.is_null() ? std::nullopt : std::optional(m_known.value(p_key, Json()));
    }

    static void WriteChanges() {
        std::unique_lock lock(s_mutex);
        for (; !s_changes.empty(); s_changes.pop_front()) {
            const Change& change = s_changes.front();  // later ones don't move it
            lock.unlock();
            change.Of.Write(change.Key, change.Value);
            lock.lock();
        }
    }

    void Write(const std::string& p_key, const Json& p_value) {
        {
            const std::lock_guard lock(s_mutex);
            m_unwritten[p_key] = p_value;
        }
        WriteUnwritten();
    }

    void WriteUnwritten() {
        const bool isWritten = Edit([changes = Unwritten()](Json& p_values) {
            const Json before = p_values;
            p_values.merge_patch(changes);  // null deletes a key
            return p_values != before;
        });
        if (isWritten) ForgetUnwritten();
    }

    /// p_edit changes the values and says whether it did. False when the file can't be read or written.
    bool Edit(const std::function<bool(Json& p_values)>& p_edit) {
        const DeviceFileLock lock;
        try {
            Json values = Load();
            if (!p_edit(values)) return true;
            Remember(values);
            // A text that is no UTF-8 would throw: its wrong bytes are replaced.
            WriteDeviceFile(File(), m_seal.Seal(values.dump(2, ' ', false, Json::error_handler_t::replace)));
            return true;
        } catch (const std::system_error& error) {
            JDebug::LogError(std::string("Values of this device are not kept: ") + error.what());
            return false;
        }
    }

    std::filesystem::path File() const { return DeviceFolders::Current->Data / m_name; }

    Json Unwritten() const {
        const std::lock_guard lock(s_mutex);
        return m_unwritten;
    }
    void ForgetUnwritten() {
        const std::lock_guard lock(s_mutex);
        m_unwritten.clear();
    }
    void Remember(const Json& p_values) {
        const std::lock_guard lock(s_mutex);
        m_known = p_values;
    }

    Json Load() {
        const std::optional<std::string> file = ReadDeviceFile(File());
        if (!file) return Json::object();
        const std::optional<std::string> text = m_seal.Open(*file);
        Json values = Json::parse(text.value_or(""), nullptr, false);
        if (values.is_object()) {
            Remember(values);
            return values;
        }
        // The broken file is kept, so that somebody can repair it: the next change writes a new one.
        const std::string broken = File().string() + ".broken";
        JDebug::LogError(File().string() + ": cannot be understood, now named " + broken);
        std::rename(File().c_str(), broken.c_str());
        return Json::object();
    }

    const char* const m_name;
    const ASeal& m_seal;
    Json m_known;  // all values of the file, as far as this process knows; guarded by s_mutex, like the next ones
    /// Changes that are not in the file yet. On a full disk they stay here: otherwise a seen hint would come again and
    /// again, and the next start would ask for the password.
    Json m_unwritten = Json::object();

    static inline std::mutex s_mutex;
    static inline std::deque<Change> s_changes;  // guarded; the first one is being written
    static inline std::future<void> s_writing;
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
    Store::Finish();
    for (Store* store : {&Secrets(), &Settings()}) store->WriteRest();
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
