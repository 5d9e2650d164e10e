// Tests marrowvale-services as a process, and what the fixture can do to the services in the process of a test.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include <csignal>
#include <fstream>
#include <latch>
#include <sstream>
#include <thread>

#include "services/Certificate.h"
#include "tests/services/Caller.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using namespace std::chrono_literals;
using std::filesystem::path;

// Reads a whole file into a string. A file that is missing or empty gives an empty string and no
// error.
std::string TextOf(const path& p_file) { return (std::ostringstream() << std::ifstream(p_file).rdbuf()).str(); }

// Runs a child process, with its output and error output in one pipe that the test reads. An
// object owns the process id and the read end, and its destructor kills and reaps a process that
// End hasn't ended. Hand one on only as Start does, by returning a temporary: a copy would hold
// the same id and descriptor, and both destructors would act on them. A temporary such as
// Start({"bans"}) lives to the end of its statement, so it can give its text or its exit code
// there, but its process never outlasts that line.
class Process {
public:
    explicit Process(std::vector<std::string> p_words) {
        // The pointers lead into p_words, which must therefore stay unchanged until the process is
        // spawned. The null pointer ends the list, as exec demands.
        std::vector<char*> words;
        for (std::string& word : p_words) words.push_back(word.data());
        words.push_back(nullptr);
        int ends[2];
        // Close-on-exec keeps both ends out of the children, this one and later ones. A later
        // child that inherited a write end would keep it open, and Says would wait on after the
        // process had ended.
        if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        // The copies that dup2 makes don't have the close-on-exec flag, so descriptors 1 and 2
        // stay open in the child.
        for (const int output : {1, 2}) posix_spawn_file_actions_adddup2(&actions, ends[1], output);
        // This looks the program up in PATH, which finds setpriv and openssl. It returns the error
        // number and doesn't set errno.
        const int error = posix_spawnp(&m_id, words[0], &actions, nullptr, words.data(), environ);
        posix_spawn_file_actions_destroy(&actions);
        // The parent must give up its own write end, or read would never report the end of the
        // output.
        close(ends[1]);
        m_output = ends[0];
        if (error != 0) throw std::runtime_error("cannot start " + p_words[0]);
    }
    ~Process() {
        // After End the id is 0, and kill with the id 0 would signal the whole process group of
        // the test program.
        if (m_id != 0) End(SIGKILL);
        close(m_output);
    }

    /// Waits for a line of output with this text. False when the process ends without it.
    bool Says(std::string_view p_text) {
        // Reads one character at a time and keeps it all in m_said, so a text that came earlier is
        // found again without reading. It stops right at the end of the match and leaves the rest
        // in the pipe, even the rest of that line. There is no time limit: a process that stays
        // silent and alive keeps the test waiting.
        for (char character; m_said.find(p_text) == std::string::npos; m_said += character) {
            // The result is 0 once the last write end is closed and -1 on an error, and both end
            // the wait.
            if (read(m_output, &character, 1) != 1) return false;
        }
        return true;
    }
    // Gives the address of services that listen on a port that the system chose. Call it before
    // StopListening, as it reads the output.
    std::string Address() {
        // This text comes behind the port, so all digits have been read once it is there. When the
        // process ends first, the exception carries all that it said.
        if (!Says(", data in")) throw std::runtime_error(m_said);
        return "127.0.0.1:" + std::to_string(std::stoi(m_said.substr(m_said.rfind("port ") + 5)));
    }
    // With the read end closed, the next write of the process fails. The -1 keeps the destructor
    // from closing a descriptor that has the same number by then.
    void StopListening() { close(std::exchange(m_output, -1)); }
    /// Ends the process. Returns its exit code, or -1 when the signal killed it.
    int End(int p_signal = 0) {
        // The signal 0 sends nothing, so End() just waits until the process exits by itself. Call
        // End once for a process: it sets the id to 0, and a second call would signal the test's
        // own group.
        int status = 0;
        // The signal must come before waitpid. Until the process is reaped its id can't go to
        // another one, so a process that has already exited does no harm here.
        kill(m_id, p_signal);
        waitpid(std::exchange(m_id, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    // 0 means that there is no process left to end.
    pid_t m_id = 0;
    int m_output = -1;
    // All output read so far. It only grows, since Says and Address search it from the start.
    std::string m_said;
};

// Runs the services and the operators' commands as separate processes on one folder, which is how
// a command can change a world that is being served. GoogleTest makes a new fixture for each test,
// so no test sees the folder member of another.
class Program : public testing::Test {
protected:
    // Puts the program and its two standard options before p_arguments, so a test can give a
    // further --data behind the first. The content path is relative, so the tests need a working
    // directory that has it.
    Process Start(std::vector<std::string> p_arguments) {
        // The link leads to the running test program, and the services' program is expected beside
        // it.
        const path program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("marrowvale-services");
        // Services must not outlive a test program that a sanitizer has ended.
        p_arguments.insert(p_arguments.begin(), {"setpriv", "--pdeathsig", "KILL", program,
                                                 "--data=" + m_folder.string(), "--content=content"});
        // setpriv replaces itself with the services by exec, so the process id stays the same, and
        // signals and exit codes are those of the services.
        return Process(std::move(p_arguments));
    }
    // Reads a credential that the program wrote to the folder: the first line holds the address,
    // the second the password, both behind a "=". Only the first "=" of a line is skipped, so a
    // password may contain more of them. A missing file gives two empty strings.
    Credential Read(const std::string& p_name) {
        Credential credential;
        std::ifstream file(m_folder / (p_name + ".env"));
        std::getline(file.ignore(99, '='), credential.Email);
        std::getline(file.ignore(99, '='), credential.Password);
        return credential;
    }

    /// The names of a certificate and its key.
    std::pair<std::string, std::string> MakeCertificate(const std::string& p_name, int p_days) {
        const std::string certificate = m_folder / (p_name + ".pem"), key = m_folder / (p_name + ".key");
        EXPECT_EQ(Process({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes",
                           "-subj", "/CN=localhost", "-addext", "subjectAltName=IP:127.0.0.1", "-days",
                           std::to_string(p_days), "-keyout", key, "-out", certificate})
                      .End(),
                  0);
        return {certificate, key};
    }

    const Json WORLD = {{"name", "marrowvale"}};
    const TestFolder m_folder;
};

// Each payment gives 1 to two users in one call. After the kill the total may exceed the confirmed
// calls, as a payment can be stored without its reply getting out, but it must not be less, and
// both users must have the same. With 42 replies, 45 for both is right, while 41, or 45 and 44, is
// not.
TEST_F(Program, LosesNothingThatItConfirmedAndHalvesNothingWhenItIsKilled) {
    Process first = Start({"--listen=127.0.0.1:0"});
    const Caller before = Caller(first.Address()).SignedIn(Read("server"));
    const std::string ann = before.SignedIn({"ann@example.org", "secret"}).Id;
    const Json state = {{"category", 2}, {"updated_keys", {{"ann", "AP8A"}}}};
    before.Ask("world.v1.SharedState/BatchUpdate", {{"world_instance", "1"}, {"batches", Json::array({state})}});
    std::vector<std::unique_ptr<Caller::Pending>> payments;
    while (payments.size() < 300)
        payments.push_back(
            before.Start("shop.v1.Bank/AddMoney", {{"user_money", {{ann, 1}, {"bot-occult-01", 1}}}}, false));
    // Waits for one reply, so that the kill falls into the work and not before it.
    ASSERT_TRUE(payments.front()->Next());
    first.End(SIGKILL);
    int confirmed = 1;
    // Starts at 1 because the first reply is already read and counted. Replies that arrived before
    // the kill still count here; a call that was cut off has no value.
    for (size_t index = 1; index < payments.size(); ++index) confirmed += payments[index]->Next().has_value();

    Process second = Start({"--listen=127.0.0.1:0"});
    Caller after(second.Address());
    // The token came from the killed process. That the new one takes it shows that sign-ins are
    // stored too.
    after.Token = before.Token;
    const Json money = after.Ask("shop.v1.Bank/GetMany", {{"user_ids", {ann, "bot-occult-01"}}})["user_money"];
    // Amounts are strings in this JSON, hence the conversion.
    EXPECT_GE(std::stoi(money[ann].get<std::string>()), confirmed);
    EXPECT_EQ(money[ann], money["bot-occult-01"]);
    EXPECT_EQ(after.Ask("world.v1.SharedState/GetAll", {{"world_instance", "1"}, {"categories", 2}})["state"],
              state["updated_keys"]);
    EXPECT_EQ(after.SignedIn({"ann@example.org", "secret"}).Id, ann);

    const auto bans = after.Watch("moderation.v1.Bans/Watch");
    EXPECT_EQ(second.End(SIGTERM), 0) << "an open stream must not keep it";
}

// Commands run here beside the services on the same folder, and the open streams must report what
// they changed.
TEST_F(Program, MakesPlayersAndModeratorsWhileItServesAndSharesItsPortWithNobody) {
    Process services = Start({"--listen=127.0.0.1:0", "--hub=game.example.org:7"});
    const std::string address = services.Address();
    // The command must have ended before Read, as it writes Ann.env.
    EXPECT_EQ(Start({"player", "Ann"}).End(), 0);
    const Caller ann = Caller(address).SignedIn(Read("Ann")), server = ann.SignedIn(Read("server"));
    const auto whitelist =
        server.Watch("world.v1.Whitelists/Watch", {{"world_instance", "1"}, {"takes_changes", true}});
    // The first message is the list as it stands. It has to be taken off the stream so that the
    // next one is the change that the grant makes.
    EXPECT_TRUE(whitelist->Next());
    // The level is given in small letters, and the record below still says "Mod".
    EXPECT_EQ(Start({"grant", Read("Ann").Email, "mod"}).End(), 0);
    EXPECT_EQ(whitelist->Next().value()["user_ids"], Json::array({ann.Id})) << "her server reads the new level";
    const Json record = ann.Ask("user.v1.Users/Get", {{"user_id", ann.Id}});
    EXPECT_EQ(Json::array({record["display_name"], record["faction"], record["perms"]}),
              Json::array({"Ann", "fixers", "Mod"}));
    // Players are sent to the address from --hub, not to the one that the services listen on.
    EXPECT_EQ(ann.Ask("world.v1.Routing/GetServer", {{"world_instance", "1"}}),
              Json({{"ip", "game.example.org"}, {"port", 7}, {"is_elsewhere", false}}));

    const auto bans = server.Watch("moderation.v1.Bans/Watch");
    // Deleting an account is announced on the stream of bans, so a game server needs no further
    // event to put the player out.
    EXPECT_EQ(Start({"delete", Read("Ann").Email}).End(), 0);
    EXPECT_EQ(bans->Next().value(), Json({{"user_id", ann.Id}, {"event_type", "BANNED"}})) << "her server puts her out";

    // A command that can't be carried out exits with 1, and an option that is unknown, here a
    // misspelt one, with 2.
    EXPECT_EQ(Start({"grant", "nobody@example.org", "Mod"}).End(), 1);
    EXPECT_EQ(Start({"--lisen=x"}).End(), 2);
    for (const char* wrong : {"--listen=127.0.0.1", "--listen=127.0.0.1:99999", "--listen=127.0.0.1:http"})
        EXPECT_TRUE(Start({wrong}).Says("is no HOST:PORT")) << wrong;
    // Another folder, so that the port is the one thing in the way. The loop below does the
    // reverse: the port is free and the folder is in use.
    EXPECT_TRUE(Start({"--listen=" + address, "--data=" + (m_folder / "other").string()}).Says("Cannot listen"));
    for (const char* start : {"--listen=127.0.0.1:0", "end-matches"})
        EXPECT_TRUE(Start({start}).Says("A world already runs")) << start;
}

TEST_F(Program, ListsReportsAndListsAndLiftsBansAndMutesWhileItServes) {
    Process services = Start({"--listen=127.0.0.1:0"});
    const std::string address = services.Address();
    const Caller server = Caller(address).SignedIn(Read("server"));
    const Caller ann = server.SignedIn({"ann@example.org", "x"}), bob = server.SignedIn({"bob@example.org", "x"});
    server.Ask("user.v1.Users/SetDisplayName", {{"user_id", bob.Id}, {"display_name", "Bob"}});
    // The reason contains an escape character, and the list must show a space in its place.
    // Otherwise the text of a player could steer the operator's terminal.
    server.Ask("moderation.v1.Reports/ReportUser",
               {{"reporter_id", ann.Id}, {"user_id", bob.Id}, {"reason", "He shouts\x1b[2J"}});
    EXPECT_TRUE(Start({"reports"}).Says("bob@example.org (Bob), reported by ann@example.org (no name): He shouts [2J"));

    // This address has characters that a shell would act on. The list puts it in single quotes and
    // writes the quote inside as '\'', so o'jim becomes 'o'\''jim. A plain address such as Bob's
    // stays without quotes.
    const Caller jim = server.SignedIn({"o'jim@example.org;touch${IFS}x", "x"});
    server.Ask("moderation.v1.Reports/ReportUser",
               {{"reporter_id", jim.Id}, {"user_id", bob.Id}, {"reason", "He spams"}});
    EXPECT_TRUE(Start({"reports"}).Says(R"('o'\''jim@example.org;touch${IFS}x' (no name): He spams)"))
        << "operators paste it";

    EXPECT_EQ(Start({"grant", "ann@example.org", "Mod"}).End(), 0);
    // What differs between bans and mutes: the service and its method, the two commands, and the
    // word that the commands print.
    struct Penalty {
        std::string Service, Impose, List, Lift, State;
    };
    for (const auto& [service, impose, list, lift, state] :
         {Penalty{"moderation.v1.Bans", "Ban", "bans", "unban", "banned"},
          {"moderation.v1.Mutes", "Mute", "mutes", "unmute", "muted"}}) {
        const auto events = server.Watch(service + "/Watch");
        server.Ask(service + "/" + impose, {{"user_id", bob.Id}, {"moderator_id", ann.Id}});
        // Mutes are announced with the same event types as bans, so this line holds in both
        // rounds.
        EXPECT_EQ(events->Next().value(), Json({{"user_id", bob.Id}, {"event_type", "BANNED"}}));
        EXPECT_TRUE(Start({list}).Says("bob@example.org (Bob), " + state + " by ann@example.org (no name)"));
        EXPECT_EQ(Start({lift, "bob@example.org"}).End(), 0);
        EXPECT_EQ(events->Next().value(), Json({{"user_id", bob.Id}, {"event_type", "UNBANNED"}}));
        EXPECT_TRUE(Start({list}).Says("Nobody is " + state));
        // Without its first two letters the command is its opposite: "unban" becomes "ban" and
        // "unmute" becomes "mute".
        EXPECT_EQ(Start({lift.substr(2), "bob@example.org"}).End(), 0);
        EXPECT_EQ(events->Next().value(), Json({{"user_id", bob.Id}, {"event_type", "BANNED"}}));
        EXPECT_EQ(Start({lift, "bob@example.org"}).End(), 0);
        // The line before has lifted the penalty, so this one finds nothing to lift and has to say
        // so.
        EXPECT_TRUE(Start({lift, "bob@example.org"}).Says("bob@example.org is not " + state));
        EXPECT_TRUE(Start({lift, "nobody@example.org"}).Says("No account has the address nobody@example.org"));
        EXPECT_EQ(Start({lift, "nobody@example.org"}).End(), 1);
    }
    // Both penalties are lifted by now, so Bob signs in again and still has the same account.
    EXPECT_EQ(server.SignedIn({"bob@example.org", "x"}).Id, bob.Id);
}

TEST_F(Program, ListsLevelsAndGivesRemovedNamesBackWhileItServes) {
    Process services = Start({"--listen=127.0.0.1:0"});
    const std::string address = services.Address();
    const Caller server = Caller(address).SignedIn(Read("server"));
    const Caller ann = server.SignedIn({"ann@example.org", "x"}), bob = server.SignedIn({"bob@example.org", "x"});
    // Sets a name as the game server does and returns the status, so that a refusal can be checked
    // too.
    const auto name = [&](const Caller& p_user, const char* p_name) {
        return server.Try("user.v1.Users/SetDisplayName", {{"user_id", p_user.Id}, {"display_name", p_name}});
    };
    EXPECT_EQ(Start({"grant", "ann@example.org", "Mod"}).End(), 0);
    EXPECT_TRUE(Start({"levels"}).Says("Mod  ann@example.org (no name)"));

    EXPECT_EQ(name(bob, "Bob"), Ok);
    // Takes the name Bob away. The services remember it, so that "renames" can list it and
    // "unrename" can give it back.
    server.Ask("moderation.v1.Names/RequestChange", {{"user_id", bob.Id}, {"moderator_id", ann.Id}});
    EXPECT_EQ(name(bob, "Robert"), Ok);
    EXPECT_TRUE(Start({"renames"}).Says("bob@example.org (Robert), renamed by ann@example.org (no name): Bob"));
    // Ann takes the removed name in small letters. That is enough to block its return, so names
    // are compared without regard to case.
    EXPECT_EQ(name(ann, "bob"), Ok);
    EXPECT_TRUE(Start({"unrename", "bob@example.org"}).Says("Another player has the name Bob"));
    EXPECT_EQ(name(ann, "Ann"), Ok);
    EXPECT_EQ(Start({"unrename", "bob@example.org"}).End(), 0);
    EXPECT_EQ(server.Ask("user.v1.Users/Get", {{"user_id", bob.Id}})["display_name"], "Bob");
    // Giving the name back also takes it off the list, which is why a second attempt below fails.
    EXPECT_TRUE(Start({"renames"}).Says("No moderator has removed a name"));
    EXPECT_EQ(Start({"unrename", "bob@example.org"}).End(), 1);
}

/// An operator who is another user than the services, or forgets --data, would read that nobody is banned.
TEST_F(Program, TakesNoEmptyFolderForAWorldWithoutBans) {
    // Each command must refuse a folder that has no database, whether it would read or write.
    for (const std::vector<std::string>& command : {std::vector<std::string>{"bans"},
                                                    {"reports"},
                                                    {"unban", "ann@example.org"},
                                                    {"mutes"},
                                                    {"unmute", "ann@example.org"},
                                                    {"grant", "ann@example.org", "Mod"}})
        EXPECT_TRUE(Start(command).Says("No services have run with the folder")) << command[0];
    // A refused command must not create the database either, or the next command would find one
    // and take the folder for a world without bans.
    EXPECT_FALSE(exists(m_folder / "services.db"));
    // "player" may start a world by itself. From then on the same commands answer.
    EXPECT_EQ(Start({"player", "Ann"}).End(), 0);
    EXPECT_TRUE(Start({"bans"}).Says("Nobody is banned"));
    EXPECT_TRUE(Start({"reports"}).Says("Nobody has reported anybody"));
}

TEST_F(Program, OutlivesWhoeverReadsItsLog) {
    Process services = Start({"--listen=127.0.0.1:0"});
    const std::string address = services.Address();
    // Only after Address, which still needs the pipe. From here on each line that the services log
    // meets a closed pipe, which by default would end them with SIGPIPE.
    services.StopListening();
    EXPECT_EQ(Caller(address).Try("world.v1.Worlds/Get", {{"name", "marrowvale"}}), Ok);
    EXPECT_EQ(services.End(SIGTERM), 0) << "it says that it stops";
}

TEST_F(Program, LeavesNoDraftOfACredentialThatItCannotWrite) {
    // A folder in the place of the file makes the writing fail, whatever rights the user of the
    // test has.
    create_directory(m_folder / "Ann.env");
    Process start = Start({"player", "Ann"});
    EXPECT_TRUE(start.Says("Ann.env: Is a directory"));
    EXPECT_EQ(start.End(), 1);
    // Drafts have the name of the file with a dot and more behind it. The folder Ann.env itself
    // lacks that last dot and isn't counted.
    for (const auto& entry : std::filesystem::directory_iterator(m_folder))
        EXPECT_FALSE(entry.path().filename().string().starts_with("Ann.env.")) << entry.path();
}

TEST_F(Program, SpeaksTlsAndLeavesLoopbackOnlyWithIt) {
    // All IPv4 addresses, all IPv6 addresses, and a host name that merely begins like a loopback
    // address: a look at the first characters wouldn't be enough.
    for (const char* address : {"--listen=0.0.0.0:0", "--listen=[::]:0", "--listen=127.example.org:0"})
        EXPECT_TRUE(Start({address}).Says("give a certificate and a key")) << address;

    const auto [certificate, key] = MakeCertificate("first", 365);
    Process services = Start({"--listen=127.0.0.1:0", "--certificate=" + certificate, "--key=" + key});
    // The certificate signs itself, so the caller gets its text as the one to accept. The caller
    // on the next line has none and must not get through.
    EXPECT_EQ(Caller(services.Address(), TextOf(certificate)).Try("world.v1.Worlds/Get", WORLD), Ok);
    EXPECT_EQ(Caller(services.Address()).Try("world.v1.Worlds/Get", WORLD), Unavailable);
    services.End(SIGTERM);
    EXPECT_TRUE(Start({"--listen=127.0.0.1:0", "--certificate=" + certificate}).Says("bad certificate or key"));
    // Half a pair, an empty certificate and a certificate in the place of the key must all stop
    // the start, not the first call of a player.
    EXPECT_TRUE(
        Start({"--listen=127.0.0.1:0", "--certificate=/dev/null", "--key=" + key}).Says("bad certificate or key"));
    EXPECT_TRUE(Start({"--listen=127.0.0.1:0", "--certificate=" + certificate, "--key=" + certificate})
                    .Says("bad certificate or key"));
}

TEST_F(Program, TakesNoEmptyFileForANewWorld) {
    EXPECT_EQ(Start({"player", "Ann"}).End(), 0);
    // Address waits until the services run, then the temporary kills them. SQLite gets no chance
    // to tidy up, so its side files may remain.
    Start({"--listen=127.0.0.1:0"}).Address();
    // The write-ahead log could still hold the data, so it has to go as well for the database to
    // be really empty.
    for (const char* rest : {"services.db-wal", "services.db-shm"}) std::filesystem::remove(m_folder / rest);
    // SQLite takes a file of 0 bytes for a new database, so the services must notice this
    // themselves or they would begin an empty world.
    std::filesystem::resize_file(m_folder / "services.db", 0);
    Process start = Start({"--listen=127.0.0.1:0"});
    EXPECT_TRUE(start.Says("put a whole backup in its place"));
    EXPECT_EQ(start.End(), 1);
    std::filesystem::remove(m_folder / "services.db");
    // With no file at all a new world is fine. Address throws when the services don't start, so
    // this line is a check.
    Start({"--listen=127.0.0.1:0"}).Address();
}

TEST_F(Program, TakesARenewedCertificateWithoutARestartButNoBrokenOne) {
    // Five days are few enough for the warning at the start that is expected below.
    const auto [certificate, key] = MakeCertificate("first", 5);
    Process services = Start({"--listen=127.0.0.1:0", "--certificate=" + certificate, "--key=" + key});
    const std::string address = services.Address();
    EXPECT_TRUE(services.Says("first.pem ends on "));
    // Kept in memory, because the file is emptied on the next line and the caller still needs the
    // former certificate.
    const std::string first = TextOf(certificate);
    // Opening the file for writing empties it, as a renewal that broke off would.
    std::ofstream(certificate).close();
    EXPECT_TRUE(services.Says("Players still get the former one"));
    EXPECT_EQ(Caller(address, first).Try("world.v1.Worlds/Get", WORLD), Ok);
    const auto [newCertificate, newKey] = MakeCertificate("second", 365);
    // Between the two renames the new key lies beside a certificate that it doesn't fit. The
    // services must bear that moment and go on with the former pair.
    std::filesystem::rename(newKey, key);
    std::filesystem::rename(newCertificate, certificate);
    // The caller accepts the new certificate alone, so Ok means that the services have changed
    // over. Each try makes a new Caller.
    EXPECT_TRUE(StepUntil([&] { return Caller(address, TextOf(certificate)).Try("world.v1.Worlds/Get", WORLD) == Ok; },
                          [] { std::this_thread::sleep_for(100ms); }));
}

// Drives Renew with a made-up clock, so that weeks pass without waiting.
TEST_F(Program, WarnsOnceADayOfACertificateThatEndsOrDoesNotWork) {
    const auto [certificate, key] = MakeCertificate("first", 20);
    const std::time_t now = std::time(nullptr), day = 24 * 60 * 60;
    const Engine::LogCapture log;
    CertificateCopy copy(certificate, key, m_folder / "copy.pem");
    // Calls Renew for each hour from the first day up to, but not including, the last, and returns
    // how many lines were logged meanwhile. Days 7 to 10 make 72 calls and may add 3 lines.
    const auto linesUntil = [&](int p_firstDay, int p_lastDay) {
        const size_t before = log.Lines().size();
        for (std::time_t at = now + p_firstDay * day; at < now + p_lastDay * day; at += 60 * 60) copy.Renew(at);
        return log.Lines().size() - before;
    };
    // Of the 20 days more than 14 are left through all these calls. From day 7 on 13 or fewer are
    // left, and the daily warning is due. Day 6 is left out, so the test doesn't depend on the
    // exact hour at which warnings begin.
    EXPECT_EQ(linesUntil(0, 6), 0);
    EXPECT_EQ(linesUntil(7, 10), 3);
    EXPECT_EQ(linesUntil(21, 22), 1);
    EXPECT_TRUE(log.Contains("first.pem ended on "));
    // Now the certificate has ended and its key is missing as well, and still there may be one
    // line a day.
    std::filesystem::remove(key);
    EXPECT_EQ(linesUntil(22, 23), 1);
    EXPECT_TRUE(log.Contains("bad certificate or key"));
}

using Fixture = ServicesTest;

// Without its table the upkeep fails at each of the 20 steps. The log must tell it at least once,
// but not once for each step.
TEST_F(Fixture, FillsNoLogWhileItsDatabaseFails) {
    {
        Call call(m_services.Store());
        call.Db.Run("DROP TABLE news");
        call.Commit();
    }
    for (int time = 0; time < 20; ++time) m_services.Skip(0s);
    const auto lines = std::ranges::count_if(
        m_log.Lines(), [](const Engine::LogLine& p_line) { return p_line.Text.starts_with("Upkeep failed"); });
    EXPECT_THAT(lines, testing::AllOf(testing::Ge(1), testing::Le(2)));
}

// Tells whether anything accepts a TCP connection on this port of the loopback address. It sends
// nothing, so the answer doesn't depend on whether calls are still served.
bool CanConnect(int p_port) {
    const sockaddr_in address{.sin_family = AF_INET,
                              .sin_port = htons(static_cast<uint16_t>(p_port)),
                              .sin_addr = {htonl(INADDR_LOOPBACK)},
                              .sin_zero = {}};
    const int caller = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool isConnected = connect(caller, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(caller);
    return isConnected;
}

/// A client that connected to services that are ending would wait for an answer that never comes.
TEST_F(Fixture, TakesNoConnectionWhileItEnds) {
    // One latch tells the test that the call has reached the gate, the other holds the call there.
    // Both stand before the host, so they outlive the gate that refers to them. The gate may be
    // reached once only, as a latch must not be counted below zero.
    std::latch isCalled(1), mayGoOn(1);
    std::optional<Host> host;
    host.emplace(m_services.Store(), HostOptions{.Addresses = {"127.0.0.1:0"}, .Gate = [&](auto, const Proceed&) {
                                                     isCalled.count_down();
                                                     mayGoOn.wait();
                                                 }});
    const int port = host->Port();
    const Caller caller("127.0.0.1:" + std::to_string(port));
    const auto call = caller.Start("world.v1.Worlds/Get", Json::object(), false);
    // Without this wait the host could be gone before the call arrived, and nothing would be left
    // to hold up its end.
    isCalled.wait();
    // On its own thread, because the end may wait for the held call, which this thread lets go
    // further down.
    std::jthread ending([&] { host.reset(); });
    // The call is still held here, so the port must close while the host is ending and not after
    // it. This must stay an EXPECT: an ASSERT would leave before the latch is released, and the
    // thread would never be joined.
    EXPECT_TRUE(StepUntil([&] { return !CanConnect(port); }, [] { std::this_thread::sleep_for(1ms); }));
    mayGoOn.count_down();
}

TEST_F(Fixture, MakesCallsFailWaitOrFindNobody) {
    const Caller ann = Player("Ann");
    const Json payment = {{"user_money", {{ann.Id, 1}}}};
    // A method is named by its beginning: "shop.v1.Bank/Add" covers AddMoney but not the calls
    // that read money. The 1 makes one call fail, and the payment below goes through.
    m_services.Fail("shop.v1.Bank/Add", ResourceExhausted, 1);
    EXPECT_EQ(m_server.Try("shop.v1.Bank/AddMoney", payment), ResourceExhausted);
    m_services.Slow("shop.v1.Bank/Add", 50ms);
    const auto start = std::chrono::steady_clock::now();
    Pay(ann, 1);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 50ms);

    m_services.Hold("shop.v1.Bank/Add");
    const auto held = m_server.Start("shop.v1.Bank/AddMoney", payment, false);
    // The third call is the held one, after the one that failed and the slow one. Once it is
    // counted, the unchanged balance shows that it is really waiting.
    Await("the payment", [&] { return m_services.CallsTo("shop.v1.Bank/Add") >= 3; });
    EXPECT_EQ(MoneyOf(ann), 1);
    // Lets the held call go on, so it is carried out late and not lost.
    m_services.Heal();
    EXPECT_TRUE(held->Next());
    EXPECT_EQ(MoneyOf(ann), 2);

    const auto bans = m_server.Watch("moderation.v1.Bans/Watch");
    // Every name begins with the empty text, so this holds all calls. Stop must then end both the
    // open stream and a call that would never get its answer.
    m_services.Hold("");
    const auto unanswered = m_server.Start("shop.v1.Bank/AddMoney", payment, false);
    m_services.Stop();
    EXPECT_FALSE(bans->Next());
    EXPECT_FALSE(unanswered->Next());
    EXPECT_EQ(Caller(m_services.Address()).Try("world.v1.Worlds/Get"), Unavailable);
}

}
}
