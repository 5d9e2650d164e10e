// Databases of other versions of the services.
#include <sqlite3.h>

#include <fstream>
#include <sstream>

#include "services/Moderation.h"
#include "tests/services/Caller.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using namespace std::chrono_literals;

// Runs the statements on a connection of its own and stops at the first that fails. The rows they
// give are dropped, as there is no callback.
void RunSql(const std::filesystem::path& p_file, const std::string& p_script) {
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open(p_file.c_str(), &database), SQLITE_OK);
    EXPECT_EQ(sqlite3_exec(database, p_script.c_str(), nullptr, nullptr, nullptr), SQLITE_OK)
        << sqlite3_errmsg(database);
    sqlite3_close(database);
}

class Upgrade : public ServicesTest {
protected:
    static std::string Version3() {
        return (std::ostringstream() << std::ifstream("tests/services/version-3.sql").rdbuf()).str();
    }
    /// Starts the services with the database that this script makes.
    void StartWith(const std::string& p_script) {
        m_services.Stop();
        // The write-ahead log and its index belong to the old database and must not be left beside
        // the new one.
        for (const char* file : {"services.db", "services.db-wal", "services.db-shm"})
            std::filesystem::remove(m_services.Folder() / file);
        RunSql(m_services.Folder() / "services.db", p_script);
        m_services.Start();
        m_anybody = Caller(m_services.Address());
        m_server = m_anybody.SignedIn(ServerAccount(m_services.Store()));
    }
};

TEST_F(Upgrade, LosesNothingOfVersion3) {
    // Sets the clock to a minute after the script was written.
    m_services.Skip(1'798'398'242s - std::chrono::duration_cast<std::chrono::seconds>(
                                         std::chrono::system_clock::now().time_since_epoch()));
    // The clock is set before the start, so that whatever looks at the script's times during the
    // upgrade finds them a minute old.
    StartWith(Version3());

    const Caller ann = m_anybody.SignedIn({"ann@example.org", "right"});
    const Json me = {{"user_id", ann.Id}}, id = {{"id", ann.Id}};
    // An unknown login would get a new account, so this tells that the old one was found.
    EXPECT_EQ(ann.SignIn["user_created"], false);
    EXPECT_EQ(m_anybody.Ask("auth.v1.QuickSigninConnection/Signin",
                            {{"quick_signin_token",
                              "7367e7291285d1c6cdf5cb119d8e48b71580d269cd0065ef809949abb14772a1"}})["user_id"],
              ann.Id);
    const Json record = ann.Ask("user.v1.Users/Get", me);
    EXPECT_EQ(record["display_name"], "Annie");
    EXPECT_EQ(record["faction"], "occult");
    EXPECT_EQ(MoneyOf(ann), 570);
    EXPECT_EQ(ann.Ask("progression.v3.UserProgressions/Get", me)["claimed_step"], 1);
    EXPECT_EQ(ann.Ask("card.v1.Collections/Get", id)["cards"].size(), 3);
    EXPECT_EQ(ann.Ask("card.v1.Decks/Get", id)["cards"].size(), 1);
    EXPECT_EQ(ann.Ask("avatar.Assets/GetOwned", id)["ids"], Json::array({"Cap", "Crown"}));
    EXPECT_EQ(ann.Ask("avatar.v1.Avatars/Get", ann.Ask("avatar.v1.Avatars/GetIDForUser", me))["customizations"].size(),
              1);

    Caller again = ann;
    // The script holds the reply to a purchase under this key. The same key brings back that
    // reply, with the money of then, and nothing is bought again.
    again.Key = "a purchase";
    EXPECT_EQ(again.Ask("shop.v1.Shop/BuyBooster", {{"user_id", ann.Id}, {"bucket_index", 0}})["user_money"], "570");
    EXPECT_EQ(MoneyOf(ann), 570) << "this purchase was made before the upgrade";
    EXPECT_EQ(Call(m_services.Store()).Db.First("SELECT COUNT(*) FROM replies")->Number(), 1)
        << "the other reply has a token";

    const auto server = [&](const Caller& p_user) {
        return p_user.Ask("world.v1.Routing/GetServer", {{"world_instance", "1"}})["port"];
    };
    // 2001 is the port of the north, where the match is. On the hub it would be 2000.
    EXPECT_EQ(server(ann), 2001) << "her match goes on";
    EXPECT_EQ(m_server.Ask("world.v1.WaitingLine/Get", {{"world_instance", "1"}})["user_ids"].size(), 1);
    EXPECT_EQ(m_server.Ask("world.v1.SharedState/GetAll", {{"world_instance", "1"}})["state"], Json({{"ann", "AP8A"}}));

    EXPECT_EQ(
        m_anybody.Try("auth.v1.LoginPasswordConnection/Signin", {{"login", "cyd@example.org"}, {"password", "right"}}),
        PermissionDenied);
    EXPECT_EQ(ListPenalties(m_services.Store(), BANNED).size(), 1);
    EXPECT_EQ(ListReports(m_services.Store()).size(), 1);
    // The space after the address must not lead to a second account.
    const Caller bo = m_anybody.SignedIn({"bo@example.org ", "right"});
    EXPECT_EQ(bo.SignIn["user_created"], false);
    // Annie has this name already: names that differ only in case count as the same.
    EXPECT_EQ(m_server.Try("user.v1.Users/SetDisplayName", {{"user_id", bo.Id}, {"display_name", "aNNIE"}}),
              AlreadyExists);
    m_services.Stop();  // otherwise, they might just be writing
    // This plain connection has nothing that the services may set up on theirs, so the check and
    // the deletion must work with the schema alone.
    RunSql(m_services.Folder() / "services.db", "PRAGMA integrity_check; DELETE FROM users WHERE name = 'Annie'");
}

TEST_F(Upgrade, KeepsTheMutesThatOnlyGameServersKnew) {
    StartWith(Version3() + R"(
        INSERT INTO shared_state SELECT 'playing', 2, CAST('{"Player":{},"ForceMuted":{},"UserRef":{"UserID":"' || id ||
            '"}}' AS BLOB) FROM users WHERE name = 'Annie';
        INSERT INTO shared_state SELECT 'away ' || place, 1, CAST('{"ForceMuted":{},"UserRef":{"UserID":"' || id ||
            '"}}' AS BLOB) FROM users JOIN (SELECT 1 AS place UNION SELECT 2) WHERE name = 'Eve';
        INSERT INTO shared_state VALUES ('deleted', 1, '{"ForceMuted":{},"UserRef":{"UserID":"nobody"}}');)");
    // These are Annie and Eve. Eve's two entries make one penalty, and the entry of a user who
    // doesn't exist makes none.
    EXPECT_EQ(ListPenalties(m_services.Store(), MUTED).size(), 2);
    const Json state = m_server.Ask("world.v1.SharedState/GetAll", {{"world_instance", "1"}})["state"];
    // The added entries of category 1 are gone after the upgrade. Left are the added one of
    // category 2 and ann, who comes from the script of version 3.
    EXPECT_EQ(state.size(), 2) << state;
    for (const char* id : {"playing", "ann"}) EXPECT_TRUE(state.contains(id)) << id;
}

TEST_F(Upgrade, ForgetsThePlacesOfVersion4WhoseAddressesCanBeGuessed) {
    // Makes version 4 out of version 3 by hand. The places get a time far ahead, so that their age
    // can't be the reason why they vanish.
    StartWith(Version3() + R"(
        ALTER TABLE waiting ADD COLUMN away_since INTEGER;
        CREATE TABLE familiar_places (
            user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, place TEXT NOT NULL, seen INTEGER NOT NULL,
            PRIMARY KEY (user, place));
        CREATE INDEX familiar_places_by_age ON familiar_places (seen);
        CREATE TABLE lifted_bans (user TEXT PRIMARY KEY);
        INSERT INTO familiar_places SELECT id, 'a hash without a key', 9000000000000000 FROM users;
        PRAGMA user_version = 4;)");
    // Asks for this text only, because sign-ins since the start may have added other places.
    EXPECT_FALSE(
        Call(m_services.Store()).Db.First("SELECT 1 FROM familiar_places WHERE place = 'a hash without a key'"));
    EXPECT_EQ(m_anybody.SignedIn({"ann@example.org", "right"}).SignIn["user_created"], false);
}

/// An operator may call `bans`, for example, after an update and before the services are restarted.
TEST_F(Upgrade, ACommandChangesNoTablesThatOlderServicesMayUse) {
    m_services.Stop();
    const TestFolder folder;
    RunSql(folder / "services.db", Version3());
    const Settings settings{.Folder = folder, .Catalogue = m_services.Catalogue(), .UpgradesDatabase = false};
    // With UpgradesDatabase off, the store refuses an older database instead of changing it.
    EXPECT_THROW(Store store(settings), std::runtime_error);
    // Without a list of columns, SQLite wants a value for each. Version 4 adds the column
    // away_since to this table, so three values fit only if it was left as it was.
    RunSql(folder / "services.db", "INSERT INTO waiting VALUES (100, (SELECT id FROM users WHERE name = 'Annie'), 0)");
}

TEST_F(Upgrade, RefusesANewerDatabaseAndLeavesItAlone) {
    try {
        StartWith("CREATE TABLE future (x); PRAGMA user_version = 1000");
        FAIL();
    } catch (const std::runtime_error& error) {
        EXPECT_NE(std::string(error.what()).find("services.db is from a newer version"), std::string::npos)
            << error.what();
    }
    // The table still takes exactly one value, so it was neither dropped nor given another column.
    RunSql(m_services.Folder() / "services.db", "INSERT INTO future VALUES (1)");
}

}
}
