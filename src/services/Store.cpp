/*
 * Keeps the services' data behind one mutex and runs each Call as a database transaction under it.
 * A Call locks and begins in its constructor. Messages, subscriptions and log lines wait in
 * m_afterCommit, and Commit runs them in the order in which they were queued, once the database
 * has stored the changes. A Call that is destroyed without Commit rolls back, and its queue is
 * dropped with it.
 */
#include "services/Store.h"

#include <sys/stat.h>

#include <utility>

#include "engine/Log.h"
#include "services/Secrets.h"

namespace Drovix::Services {

static std::filesystem::path Prepare(const Settings& p_settings) {
    const std::vector<std::string> problems = ProblemsOf(p_settings.Catalogue);
    if (!problems.empty()) throw std::runtime_error(problems.front());
    // create_directories returns true only when it made the folder, so the permissions of a folder
    // that was there before stay as they are.
    if (std::filesystem::create_directories(p_settings.Folder)) chmod(p_settings.Folder.c_str(), S_IRWXU);
    const std::filesystem::path file = p_settings.Folder / "services.db";
    // A backup on a full disk leaves such a file.
    if (exists(file) && is_empty(file) && exists(p_settings.Folder / "server.env"))
        throw std::runtime_error(file.string() +
                                 " is empty, but this folder had a world. Move the folder away, and put " +
                                 "a whole backup in its place. To begin a new world, delete the empty file");
    return file;
}

// Members are initialised in the order of their declaration. Prepare must therefore read
// m_settings, because p_settings has already been moved from, and it makes the folder before the
// database and the key need it.
Store::Store(Settings p_settings)
    : m_settings(std::move(p_settings)),
      m_database(Prepare(m_settings), m_settings.UpgradesDatabase),
      m_placeKey(KeptSecret(m_settings.Folder / "places.env", "PLACES_KEY")) {}

// Now is read before the wait for the lock and stays the same for the whole call, even across
// Aside.
Call::Call(Store& p_store, std::shared_ptr<ICaller> p_caller)
    : Db(p_store.m_database),
      Settings(p_store.m_settings),
      Catalogue(Settings.Catalogue),
      PlaceKey(p_store.m_placeKey),
      Now(std::chrono::duration_cast<std::chrono::milliseconds>(Settings.Clock().time_since_epoch()).count()),
      WrongPasswords(p_store.m_wrongPasswords),
      SignUps(p_store.m_signUps),
      m_store(p_store),
      m_lock(p_store.m_mutex),
      m_caller(std::move(p_caller)) {
    Db.Begin();
}

void Call::Commit() {
    Db.Commit();
    // This still happens under the lock, so that every watcher hears of the changes in their order.
    for (const auto& tell : std::exchange(m_afterCommit, {})) tell();
}

// The queue is emptied by the first Commit, so the one that follows the long work sends nothing
// twice.
void Call::Aside(const std::function<void()>& p_longWork) {
    Commit();
    m_lock.unlock();
    try {
        p_longWork();
    } catch (...) {
        // The destructor rolls back on the shared connection, so the lock must be held again
        // before the exception leaves. No new transaction begins here.
        m_lock.lock();
        throw;
    }
    m_lock.lock();
    Db.Begin();
}

void Call::Send(std::string p_message) {
    m_afterCommit.push_back([this, message = std::move(p_message)] { m_caller->Send(message); });
}

// IsWatching is true at once, but the caller joins the topic only at Commit. It joins before Open,
// so that no message is lost between the two.
void Call::Watch(const std::string& p_topic, uint32_t p_mask) {
    m_isWatching = true;
    m_afterCommit.push_back([this, p_topic, p_mask] {
        WatchersOf(p_topic).push_back({m_caller, p_mask});
        m_caller->Open();
    });
}

// Watchers are looked up at Commit, so a Watch queued earlier in the same call counts. With p_bits
// 6, a mask of 2 gets the message and a mask of 1 doesn't.
void Call::Publish(const std::string& p_topic, const std::string& p_message, uint32_t p_bits) {
    m_afterCommit.push_back([this, p_topic, p_message, p_bits] {
        for (const Store::Watcher& watcher : WatchersOf(p_topic)) {
            const std::shared_ptr<ICaller> caller = watcher.Caller.lock();
            if (caller && (watcher.Mask & p_bits) != 0) caller->Send(p_message);
        }
    });
}

bool Call::IsWatched(const std::string& p_topic) { return !WatchersOf(p_topic).empty(); }

void Call::Log(std::string p_text) {
    m_afterCommit.push_back([text = std::move(p_text)] { Engine::WriteLog(Engine::ELogLevel::Information, text); });
}

// Callers that are gone are removed here, at the next look at their topic. Nothing else has to
// unsubscribe them.
std::vector<Store::Watcher>& Call::WatchersOf(const std::string& p_topic) {
    std::vector<Store::Watcher>& watchers = m_store.m_watchers[p_topic];
    std::erase_if(watchers, [](const Store::Watcher& p_watcher) { return p_watcher.Caller.expired(); });
    return watchers;
}

}
