// Values that the device remembers between runs: credentials and small flags in the secure store, plain settings beside
// it. A value that cannot be written or read is logged, and counts as absent. Main thread only.
#pragma once
#include <chrono>
#include <cstdint>
#include <string>

#include "engine/Text.h"

namespace Drovix {

namespace DeviceStores {

/// When it is false, a change is on the disk when the call returns. That takes 10 ms, and 100 on an old computer, so a
/// client lets another thread write, and reads its changes before they are there.
inline bool AreWrittenInBackground = false;
/// Waits until all changes are written.
void Finish();

}

/// The secure store: one sealed file.
namespace KeyChain {

std::string GetString(const std::string& p_key);  ///< empty when absent
void SetString(const std::string& p_key, const std::string& p_value);
void DeleteString(const std::string& p_key);
bool KeyExist(const std::string& p_key);

}

/// One text of the secure store.
class KeyChainString {
public:
    explicit KeyChainString(std::string p_key) : m_key(std::move(p_key)) {}

    Text Value() const { return HasValue() ? Text(KeyChain::GetString(m_key)) : Text(); }
    void SetValue(const std::string& p_value) { KeyChain::SetString(m_key, p_value); }
    bool HasValue() const { return KeyChain::KeyExist(m_key); }
    void DeleteValue() { KeyChain::DeleteString(m_key); }

private:
    const std::string m_key;
};

/// One flag of the secure store.
class KeyChainBool {
public:
    /// With a cache the store is read now and never again.
    KeyChainBool(std::string p_key, bool p_defaultValue, bool p_useCache);

    bool Value() const { return m_useCache ? m_cache : Read(); }
    void SetValue(bool p_value);
    /// Deletes the value in the store. A cached value stays as it is.
    void DeleteValue();

private:
    bool Read() const;

    const std::string m_key;
    const bool m_defaultValue;
    const bool m_useCache;
    bool m_cache;
    bool m_isDeleted = false;  // the cache no longer says what the store holds
};

/// The plain settings: a JSON file. A value of another type than asked for counts as absent.
namespace SettingsStore {

bool HasKey(const std::string& p_key);
void DeleteKey(const std::string& p_key);
void DeleteAll();
int32_t GetInt(const std::string& p_key, int32_t p_default = 0);
void SetInt(const std::string& p_key, int32_t p_value);
float GetFloat(const std::string& p_key, float p_default = 0);
void SetFloat(const std::string& p_key, float p_value);
std::string GetString(const std::string& p_key, const std::string& p_default = "");
void SetString(const std::string& p_key, const std::string& p_value);

}

/// More types of values, which are stored as the types above.
namespace SettingsStoreExtension {

using DateTime = std::chrono::system_clock::time_point;

int64_t GetLong(const std::string& p_key, int64_t p_default);  ///< 0 for a text that is no number
void SetLong(const std::string& p_key, int64_t p_value);
bool GetBool(const std::string& p_key, bool p_default);
void SetBool(const std::string& p_key, bool p_value);
DateTime GetDateTime(const std::string& p_key, DateTime p_default);
void SetDateTime(const std::string& p_key, DateTime p_value);

}

}
