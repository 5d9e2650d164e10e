/*
 * Holds the table CALLS against the generated protobuf services, and Authorize against the rule
 * that secrets leave the machine only encrypted. The first test walks the table and looks up each
 * row's method in the descriptor pool, where HoldsSecret searches its messages. The others take
 * single rows through CallTo, check which header Authorize gives or refuses for a channel, and
 * read that header in a real gRPC handler.
 */
#include "data/backend/Calls.h"

#include <google/protobuf/descriptor.h>
#include <grpcpp/grpcpp.h>
#include <gtest/gtest.h>

#include <set>

#include "world.v1.grpc.pb.h"

namespace Drovix::Backend {
namespace {

using google::protobuf::Descriptor;
using google::protobuf::DescriptorPool;

/// Secrets are found by the names of fields, so that a new message is covered too: a password or a token, also inside
/// another message.
bool HoldsSecret(const Descriptor& p_message, std::set<const Descriptor*> p_seen = {}) {
    // Ends the recursion for messages that contain themselves. Answering false is right for a type
    // seen before, since the call that entered it goes through its fields anyway.
    if (!p_seen.insert(&p_message).second) return false;
    for (int index = 0; index < p_message.field_count(); ++index) {
        const auto& field = *p_message.field(index);
        const std::string& name = field.name();
        // The endings also catch longer names, such as refresh_token. The comparison is
        // case-sensitive.
        if (name == "password" || name.ends_with("token") || name.ends_with("signature")) return true;
        if (field.message_type() && HoldsSecret(*field.message_type(), p_seen)) return true;
    }
    return false;
}

TEST(Calls, AreThoseOfTheGeneratedServices) {
    std::set<std::string> seen;
    for (const Call& call : CALLS) {
        const std::string name = std::string(call.Service) + "." + std::string(call.Method);
        SCOPED_TRACE(name);
        // insert reports false for a name that is already there, so a call listed twice is
        // noticed.
        EXPECT_TRUE(seen.insert(name).second) << "two rows";
        const auto* method = DescriptorPool::generated_pool()->FindMethodByName(name);
        // Has to stop the test, because the following lines dereference the method.
        ASSERT_TRUE(method);
        EXPECT_EQ(method->server_streaming(), call.Kind == ECallKind::Stream);
        EXPECT_FALSE(method->client_streaming());
        const bool holdsSecret = HoldsSecret(*method->input_type()) || HoldsSecret(*method->output_type());
        // A Bearer row carries a secret in its header whatever its messages hold, so it is left
        // out. For the rest, InMessage must be set exactly when a secret was found.
        if (call.Secret != ESecret::Bearer) {
            EXPECT_EQ(holdsSecret, call.Secret == ESecret::InMessage);
        }
    }
}

TEST(Authorize, RefusesToSendASecretUnencryptedToAnotherMachine) {
    constexpr const Call& SIGN_IN = CallTo("auth.Authentication", "PasswordSignin");
    constexpr const Call& WITH_TOKEN = CallTo("shop.v1.Bank", "AddMoney");
    constexpr const Call& VERSION_CHECK = CallTo("world.v1.Worlds", "Get");
    const struct {
        std::string_view Host;
        bool IsEncrypted;
        // True for an encrypted channel or a host that is this machine. All of 127.x.x.x counts,
        // but a name that merely begins like it, such as 127.0.0.1.example, does not, and neither
        // does an empty host.
        bool IsSafe;
    } cases[] = {
        {"backend.example", true, true},
        {"backend.example", false, false},
        {"localhost", false, true},
        {"LocalHost", false, true},
        {"127.0.0.1", false, true},
        {"127.1.2.3", false, true},
        {"::1", false, true},
        {"[::1]", false, true},
        {"", false, false},
        {"10.0.0.1", false, false},
        {"0.0.0.127", false, false},
        {"127.0.0.1.example", false, false},
        {"localhost.example", false, false},
        {"[2001:db8::1]", false, false},
    };
    for (const auto& [host, isEncrypted, isSafe] : cases) {
        SCOPED_TRACE(host);
        const Channel channel{host, isEncrypted};
        // This call needs no secret, so it gets no header and is allowed on each of the channels.
        EXPECT_EQ(Authorize(VERSION_CHECK, channel, "secret"), "");
        if (isSafe) {
            // The sign-in has its secret in the message, so there is no header to give; the check
            // of the channel applies nevertheless.
            EXPECT_EQ(Authorize(SIGN_IN, channel, "secret"), "");
            EXPECT_EQ(Authorize(WITH_TOKEN, channel, "secret"), "Bearer secret");
        } else {
            // Refusing means throwing. An empty result would let the caller send the message with
            // its password.
            EXPECT_THROW(Authorize(SIGN_IN, channel, "secret"), UnsafeChannel);
            EXPECT_THROW(Authorize(WITH_TOKEN, channel, "secret"), UnsafeChannel);
        }
    }
}

/// A backend that knows one player, and remembers who asked.
struct OneRoute : world::v1::Routing::Service {
    // Stays empty if the header is missing, so the comparison in the test fails then.
    std::string Authorization;
    grpc::Status GetServer(grpc::ServerContext* p_context, const world::v1::WorldInstanceName* p_request,
                           world::v1::RoutingResponse* p_reply) override {
        const auto& metadata = p_context->client_metadata();
        // Metadata values are not terminated by a zero, so the length has to be passed along.
        if (const auto entry = metadata.find(AUTHORIZATION); entry != metadata.end())
            Authorization.assign(entry->second.data(), entry->second.size());
        p_reply->set_ip(p_request->world_instance() + ".example");
        p_reply->set_port(7777);
        return grpc::Status::OK;
    }
};

TEST(Authorize, GivesWhatABackendReadsAsTheBearerToken) {
    OneRoute service;
    grpc::ServerBuilder builder;
    builder.RegisterService(&service);
    const auto server = builder.BuildAndStart();
    // Calls go through the process itself, so no port is needed.
    const auto stub = world::v1::Routing::NewStub(server->InProcessChannel({}));

    grpc::ClientContext context;
    // The host is this machine, so the token is given out.
    context.AddMetadata(AUTHORIZATION, Authorize(CallTo("world.v1.Routing", "GetServer"), {"localhost"}, "abc"));
    world::v1::WorldInstanceName request;
    request.set_world_instance("vale");
    world::v1::RoutingResponse reply;
    const grpc::Status status = stub->GetServer(&context, request, &reply);

    ASSERT_TRUE(status.ok()) << status.error_message();
    EXPECT_EQ(service.Authorization, "Bearer abc");
    EXPECT_EQ(reply.ip(), "vale.example");
    EXPECT_EQ(reply.port(), 7777u);
}

}
}
