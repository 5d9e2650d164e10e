/*
 * Links a Discord account through a local gRPC server that plays both sides of the exchange. The
 * client follows the events of Listen, opens the address it finds there, has the credentials
 * checked by Link and ends with the ID from WhoAmI. The flag PlayerAgrees decides whether the
 * stream ends with credentials or without them, so one server serves the failed attempt first and
 * the successful one after it.
 */
#include <grpcpp/server_builder.h>

#include "auth.v1.grpc.pb.h"
#include "engine/devices/Desktop.h"
#include "oauth.grpc.pb.h"
#include "tests/TestOnline.h"
#include "user.grpc.pb.h"

namespace Drovix::DB::Auth {
namespace {

/// A backend that can reach Discord, which ours can't.
struct Gateway : oauth::OAuth::Service {
    grpc::Status Listen(grpc::ServerContext*, const oauth::ListenRequest*,
                        grpc::ServerWriter<oauth::Event>* p_events) override {
        // The first event has neither type nor address, and the client must pass over it.
        oauth::Event event;
        p_events->Write(event);
        event.set_type(oauth::Event::LISTENING);
        // The file address comes before the web address, so a client that opens whatever it is
        // sent would be caught by the comparison with opened.
        for (const char* address : {"file:///etc/passwd", "https://discord.invalid/agree"}) {
            event.set_url(address);
            p_events->Write(event);
        }
        event.set_type(oauth::Event::COMPLETE);
        event.mutable_credentials()->set_access_token("agreed");
        if (PlayerAgrees) p_events->Write(event);
        return {};
    }
    // Atomic because the test sets it while the handler reads it on a thread of gRPC.
    std::atomic<bool> PlayerAgrees = false;

    struct : auth::v1::OAuthConnection::Service {
        grpc::Status Link(grpc::ServerContext*, const auth::v1::OAuthCredentials* p_proof, auth::v1::Empty*) override {
            const bool isRight = p_proof->access_token() == "agreed" && p_proof->provider() == p_proof->DISCORD;
            return isRight ? grpc::Status::OK : grpc::Status(grpc::PERMISSION_DENIED, "");
        }
    } Links;
    struct : user::Discord::Service {
        grpc::Status WhoAmI(grpc::ServerContext*, const user::Empty*, user::DiscordUser* p_user) override {
            p_user->set_discord_id("42");
            return {};
        }
    } Identities;
};

TEST(DiscordAuth, LinksOnceThePlayerHasAgreedInTheBrowser) {
    Gateway gateway;
    int port = 0;
    grpc::ServerBuilder builder;
    builder.AddListeningPort("127.0.0.1:0", grpc::InsecureServerCredentials(), &port);
    builder.RegisterService(&gateway).RegisterService(&gateway.Links).RegisterService(&gateway.Identities);
    const auto server = builder.BuildAndStart();
    TestOnline online;
    const Replaced backend(BackendOfProcess, BackendAddress::Of("127.0.0.1:" + std::to_string(port)));
    DiscordAuth& discord = online.AddClient().State<AuthService>().Discord;
    std::string opened;
    const JSubscription browser =
        Engine::Desktop::OnOpened.Subscribe([&](const std::string& p_address) { opened += p_address; });

    EXPECT_EQ(online.Ended(discord.LinkDiscordAccount()).ErrorMessage(), "OAuth failed");
    EXPECT_EQ(opened, "https://discord.invalid/agree");
    gateway.PlayerAgrees = true;
    // Still under way when the next call starts, so it ends as Canceled and the later call gets
    // the result.
    const auto replaced = discord.LinkDiscordAccount();
    EXPECT_EQ(online.Ended(discord.LinkDiscordAccount()).Result(), "42");
    EXPECT_EQ(replaced.ErrorCode(), DiscordAuth::Canceled);
    EXPECT_TRUE(online.Ended(discord.IsDiscordLinked()).Result());
}

}
}
