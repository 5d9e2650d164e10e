/*
 * Carries JSON requests to the services over generic gRPC calls and turns the replies back into
 * JSON. Start builds an Exchange, which looks the method up among the linked protocol descriptors,
 * converts the request and sends it; Next then fetches one reply at a time, and End the final
 * status. Ask and Try are short ways through these steps. Each queued operation is waited for
 * before the next begins, so an Exchange belongs to one thread. SmallCatalogue supplies the data
 * for the tests.
 */
#include "tests/services/Caller.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>
#include <google/protobuf/util/json_util.h>
#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>
#include <grpcpp/security/credentials.h>

namespace Drovix::Services {
namespace {

namespace Proto = google::protobuf;

// The caller owns the result. The type has to come from the generated pool, whose classes this
// factory can build.
std::unique_ptr<Proto::Message> New(const Proto::Descriptor* p_type) {
    return std::unique_ptr<Proto::Message>(Proto::MessageFactory::generated_factory()->GetPrototype(p_type)->New());
}

class Exchange : public Caller::Pending {
public:
    Exchange(grpc::GenericStub& p_stub, const std::string& p_method, const std::string& p_token,
             const std::string& p_key, bool p_compresses, const Json& p_request) {
        std::string name = p_method;
        // Descriptors have a dot where gRPC paths have a slash: "shop.v1.Bank/GetMany" is found as
        // "shop.v1.Bank.GetMany".
        std::ranges::replace(name, '/', '.');
        m_method = Proto::DescriptorPool::generated_pool()->FindMethodByName(name);
        if (!m_method) throw std::runtime_error("the protocol has no " + p_method);
        const auto request = New(m_method->input_type());
        // A field that the request type lacks is an error, so a misspelt name throws before
        // anything is sent.
        if (const auto read = Proto::util::JsonStringToMessage(p_request.dump(), request.get()); !read.ok())
            throw std::runtime_error(p_method + ": " + read.ToString());

        if (!p_token.empty()) m_context.AddMetadata("authorization", "Bearer " + p_token);
        if (!p_key.empty()) m_context.AddMetadata("idempotency-key", p_key);
        if (p_compresses) m_context.set_compression_algorithm(GRPC_COMPRESS_GZIP);
        // Bounds the waits below, but also ends a watched stream after 40 seconds.
        m_context.set_deadline(std::chrono::system_clock::now() + std::chrono::seconds(40));
        m_call = p_stub.PrepareCall(&m_context, "/" + p_method, &m_queue);
        m_call->StartCall(this);
        // If the call could not start, there is nothing to write to; End still tells the status.
        if (!Wait()) return;
        const grpc::Slice bytes(request->SerializeAsString());
        // Sends the only request and closes the sending side with it. A failure here shows later,
        // in Next and End.
        m_call->WriteLast(grpc::ByteBuffer(&bytes, 1), {}, this);
        Wait();
    }

    ~Exchange() override {
        // Cancelling first lets Finish return soon even when the stream is still open.
        m_context.TryCancel();
        if (!m_isOver) End();
    }

    void WaitUntilOpen() {
        // This has to precede the first Next, because a read takes in the initial metadata itself.
        m_call->ReadInitialMetadata(this);
        Wait();
    }

    std::optional<Json> Next() override {
        grpc::ByteBuffer buffer;
        m_call->Read(&buffer, this);
        std::vector<grpc::Slice> slices;
        // The buffer is filled only when the wait succeeds, so the wait comes first. At the end of
        // the stream the read fails and gives nothing.
        if (!Wait() || !buffer.Dump(&slices).ok()) return std::nullopt;
        std::string bytes, text;
        for (const grpc::Slice& slice : slices) bytes.append(slice.begin(), slice.end());
        const auto reply = New(m_method->output_type());
        Proto::util::JsonPrintOptions style;
        // Without these, a zero would be left out and "user_id" would become "userId", which
        // SignedIn would not find.
        style.always_print_primitive_fields = style.preserve_proto_field_names = true;
        EXPECT_TRUE(reply->ParseFromString(bytes));
        EXPECT_TRUE(Proto::util::MessageToJsonString(*reply, &text, style).ok());
        return Json::parse(text);
    }

    // A call may be finished only once, so m_isOver keeps the destructor from doing it again. The
    // cast needs EStatus to have the numbers of gRPC's status codes.
    EStatus End() override {
        grpc::Status status;
        m_call->Finish(&status, this);
        Wait();
        m_isOver = true;
        return static_cast<EStatus>(status.error_code());
    }

private:
    // Only one operation is under way at a time, so the tag needs no check. False means that the
    // operation failed, as a read does after the last message.
    bool Wait() {
        void* tag = nullptr;
        bool isOk = false;
        return m_queue.Next(&tag, &isOk) && isOk;
    }

    const Proto::MethodDescriptor* m_method = nullptr;
    grpc::CompletionQueue m_queue;
    grpc::ClientContext m_context;
    std::unique_ptr<grpc::GenericClientAsyncReaderWriter> m_call;
    bool m_isOver = false;
};

}

// Copies of a Caller share this, and so the connection, through the shared pointer.
struct Caller::Channel {
    grpc::GenericStub Stub;
};

Caller::Caller(const std::string& p_address, const std::string& p_certificate) {
    grpc::ChannelArguments arguments;
    // Without this, the channel would share the pause that another channel takes after a refused connection.
    arguments.SetInt(GRPC_ARG_USE_LOCAL_SUBCHANNEL_POOL, 1);
    // Otherwise a proxy named in the environment could come between the test and the services.
    arguments.SetInt(GRPC_ARG_ENABLE_HTTP_PROXY, 0);
    // The certificate is PEM text, not a path. Creating the channel does not connect yet, so a
    // wrong address shows only in the first call.
    m_channel = std::make_shared<Channel>(grpc::GenericStub(grpc::CreateCustomChannel(
        p_address, p_certificate.empty() ? grpc::InsecureChannelCredentials() : grpc::SslCredentials({p_certificate}),
        arguments)));
}

std::unique_ptr<Caller::Pending> Caller::Start(const std::string& p_method, const Json& p_request,
                                               bool p_waitsUntilOpen) const {
    // Token, Key and Compresses are read now; changing them later affects only later calls.
    auto exchange = std::make_unique<Exchange>(m_channel->Stub, p_method, Token, Key, Compresses, p_request);
    if (p_waitsUntilOpen) exchange->WaitUntilOpen();
    return exchange;
}

Json Caller::Ask(const std::string& p_method, const Json& p_request) const {
    const auto call = Start(p_method, p_request, false);
    const std::optional<Json> reply = call->Next();
    const EStatus status = call->End();
    if (status != EStatus::Ok || !reply)
        throw std::runtime_error(p_method + " ended with status " + std::to_string(static_cast<int>(status)));
    return *reply;
}

EStatus Caller::Try(const std::string& p_method, const Json& p_request) const {
    const auto call = Start(p_method, p_request, false);
    // A first reply counts as success without waiting for the status, which a stream that stays
    // open would not give. Letting go of the call then cancels it.
    return call->Next() ? EStatus::Ok : call->End();
}

Caller Caller::SignedIn(const Credential& p_credential) const {
    // The copy keeps the channel, Key and Compresses. The sign-in itself goes out with the token
    // of this caller, which stays unchanged.
    Caller user = *this;
    user.SignIn = Ask("auth.v1.LoginPasswordConnection/Signin",
                      {{"login", p_credential.Email}, {"password", p_credential.Password}});
    user.Token = user.SignIn["authorization_token"];
    user.Id = user.SignIn["user_id"];
    return user;
}

void SmallCatalogue(Catalogue& p_catalogue) {
    p_catalogue.World.Servers = {
        {"hub", "127.0.0.1", 2000, false}, {"north", "127.0.0.1", 2001}, {"south", "127.0.0.1", 2002}};
    p_catalogue.World.MaxPlayersPerFaction = 2;
    // This is much longer than a test takes on a loaded machine.
    p_catalogue.World.MaxWaitSeconds = 300;
    p_catalogue.World.RestSeconds = 200;
    p_catalogue.World.LostServerSeconds = 500;
    // There is one card of each rarity used here, so a choice by rarity has a single candidate:
    // Common can only be Boots, Rare only Clover.
    p_catalogue.Cards = {{"Boots", "Endurance", "Boots", ERarity::Common, 50},
                         {"Clover", "Luck", "Clover", ERarity::Rare, 250}};
    p_catalogue.Boosters = {{"Pack", 100, {{{.Rarity = ERarity::Common}}, {{.Card = "Clover"}}}}};
    p_catalogue.AvatarItems = {{.Id = "Cap"}, {.Id = "Crown", .Cost = 300}, {.Id = "Mask", .NpcOnly = true}};
    p_catalogue.Shop = {{{{{.Rarity = ERarity::Common}}, true}, {{{.Rarity = ERarity::Rare}}}}, {"Pack"}};
    // Each step gives another kind of reward. The names have to match the card, booster and avatar
    // item above.
    p_catalogue.Pass = {{.Xp = 10, .Money = 70},
                        {.Xp = 20, .Card = "Boots"},
                        {.Xp = 30, .Booster = "Pack"},
                        {.Xp = 40, .AvatarItem = "Crown"}};
    p_catalogue.Bots = {{"bot-1", "Rivet", "occult", 3, {{"Mask", 2}}}};
    for (const char* word : {"88", "h8", "***"}) p_catalogue.BadWords.Anywhere.emplace_back(word);
}

}
