#pragma once
#include <chrono>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "services/Catalogue.h"
#include "services/Database.h"
#include "services/SignIns.h"
#include "services/Status.h"

namespace Drovix::Services {

struct Settings {
    std::filesystem::path Folder;  ///< of the database and the credentials; made when missing
    Services::Catalogue Catalogue;
    std::function<std::chrono::system_clock::time_point()> Clock = std::chrono::system_clock::now;
    bool HashesCheaply = false;    ///< for tests, which sign in hundreds of users
    bool UpgradesDatabase = true;  ///< false while services of an older version may use it
};

/// The connection to the caller of a method. Any thread. After End, the other functions do nothing.
class ICaller {
public:
    virtual ~ICaller() = default;
    /// Tells the caller that a stream is open. A caller that waits for the initial metadata misses no change after it.
    virtual void Open() = 0;
    virtual void Send(const std::string& p_message) = 0;
    virtual void End(EStatus p_status, const std::string& p_text) = 0;  ///< comes after all messages
};

/// All data of the services. It can be read and changed only through a Call.
class Store {
public:
    /// Throws a std::runtime_error when the catalogue has problems or the database cannot be opened.
    explicit Store(Settings p_settings);

private:
    friend class Call;
    struct Watcher {
        std::weak_ptr<ICaller> Caller;
        uint32_t Mask;
    };

    const Settings m_settings;
    std::mutex m_mutex;
    Database m_database;
    const std::string m_placeKey;
    std::map<std::string, std::vector<Watcher>> m_watchers;  ///< by topic
    std::map<std::string, int64_t> m_times;
    Tally m_wrongPasswords, m_signUps;
};

/// Gives one thread the store for itself, as one transaction. Without Commit nothing changes, and nobody hears of
/// anything.
class Call {
public:
    explicit Call(Store& p_store, std::shared_ptr<ICaller> p_caller = nullptr);
    ~Call() { Db.Rollback(); }
    void Commit();

    /// Commits, and lets other calls run during p_longWork. Data that was read before may be out of date afterwards.
    void Aside(const std::function<void()>& p_longWork);

    /// Sends a message to the caller of a stream.
    void Send(std::string p_message);
    /// Keeps the stream open. It gets the messages that are published under the topic with one of these bits.
    void Watch(const std::string& p_topic, uint32_t p_mask = ~0u);
    bool IsWatching() const { return m_isWatching; }
    void Publish(const std::string& p_topic, const std::string& p_message, uint32_t p_bits = ~0u);
    bool IsWatched(const std::string& p_topic);
    /// Writes a line into the log once the changes are stored.
    void Log(std::string p_text);

    /// A time that is lost when the services restart. It is Now at the first call.
    int64_t& Remembered(const std::string& p_name) { return m_store.m_times.try_emplace(p_name, Now).first->second; }

    Database& Db;
    const Services::Settings& Settings;
    const Services::Catalogue& Catalogue;
    const std::string& PlaceKey;  ///< hides the places in the database
    const int64_t Now;            ///< milliseconds since 1970
    std::string Place;            ///< from where the call comes; empty for this machine
    std::string UserId;           ///< the user whose token came with the call
    bool IsServer = false;
    bool ChangesNothing = false;  ///< set it if the call may safely run twice: then nobody keeps its reply
    // These counts are lost when the services restart.
    Tally &WrongPasswords, &SignUps;

private:
    std::vector<Store::Watcher>& WatchersOf(const std::string& p_topic);

    Store& m_store;
    std::unique_lock<std::mutex> m_lock;
    std::shared_ptr<ICaller> m_caller;
    std::vector<std::function<void()>> m_afterCommit;
    bool m_isWatching = false;
};

inline constexpr int64_t SECOND = 1000, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

}
