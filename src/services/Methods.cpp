/*
 * Looks up a method by its name and carries out one call of it from the rights check to the
 * answer. `Serve` opens a `Call`, authenticates the caller, gets the reply through `ServeOnce`,
 * commits, and only then sends. A step that cannot go on throws, which skips the commit, and the
 * handlers at the end of `Serve` turn the exception into a status for the caller.
 */
#include "services/Methods.h"

#include <map>

#include "services/Accounts.h"
#include "services/RareLog.h"

namespace Drovix::Services {

static constexpr size_t LONGEST_KEY = 100;
/// The limit for players. A thousand ids have 38,000 bytes.
static constexpr size_t LONGEST_REQUEST = 64 << 10;

const Method* FindMethod(std::string_view p_name) {
    // Built at the first lookup and constant from then on, so the pointers handed out stay valid.
    // The keys are views, so the names in the lists must outlive the map, as string literals do.
    // If two rows had the same name, `emplace` would keep the first.
    static const auto methods = [] {
        std::map<std::string_view, Method> all;
        for (const auto list : {AccountMethods, UserMethods, AvatarMethods, ModerationMethods, WorldMethods,
                                MatchmakingMethods, CardMethods, ShopMethods, PassMethods}) {
            for (const Method& method : list()) all.emplace(method.Name, method);
        }
        return all;
    }();
    const auto found = methods.find(p_name);
    return found == methods.end() ? nullptr : &found->second;
}

/// The reply is stored in the same transaction as the changes, so after a crash there are both or neither.
static std::string ServeOnce(Call& p_call, const Method& p_method, const std::string& p_key,
                             const std::string& p_request) {
    if (p_key.empty() || !p_method.IsCountedOnce) return p_method.Serve(p_call, p_request);
    RequireLength("The idempotency key", p_key, 1, LONGEST_KEY);
    // Keys count per caller, so two users may pick the same one.
    const auto earlier =
        p_call.Db.First("SELECT reply FROM replies WHERE caller = ? AND key = ?", {p_call.UserId, p_key});
    if (earlier) return earlier->Text();
    std::string reply = p_method.Serve(p_call, p_request);
    if (p_call.ChangesNothing) return reply;
    // Callers repeat their calls as long as the services can't be reached, so replies are kept for long.
    p_call.Db.Run("DELETE FROM replies WHERE created < ?", {p_call.Now - 30 * DAY});
    p_call.Db.Run("INSERT INTO replies VALUES (?, ?, ?, ?)", {p_call.UserId, p_key, Blob{reply}, p_call.Now});
    return reply;
}

void Serve(Store& p_store, const Method& p_method, const Metadata& p_metadata, const std::string& p_request,
           const std::shared_ptr<ICaller>& p_caller) {
    try {
        Call call(p_store, p_caller);
        call.Place = p_metadata.Place;
        // The owner check is not here: it needs the parsed request, so the function built in the
        // constructor of `Method` does it.
        if (p_method.Access != EAccess::Anyone && p_method.Access != EAccess::Password)
            Authenticate(call, p_metadata.Authorization);
        if (p_method.Access == EAccess::Server && !call.IsServer)
            throw Refusal(EStatus::PermissionDenied, "Only a game server may do this");
        // Has to follow `Authenticate`, since servers are exempt from the limit.
        if (!call.IsServer) RequireLength("The request", p_request, 0, LONGEST_REQUEST);
        const std::string reply = ServeOnce(call, p_method, p_metadata.IdempotencyKey, p_request);
        // Commits before it sends, so no caller hears of a success that could still fail to be
        // stored.
        call.Commit();
        if (!p_method.IsStream) p_caller->Send(reply);
        // A stream that watches stays open for later news.
        if (!call.IsWatching()) p_caller->End(EStatus::Ok, "");
    } catch (const Refusal& refusal) {
        p_caller->End(refusal.Status, refusal.what());
    } catch (const std::exception& error) {
        const std::string text = std::string(p_method.Name) + " failed: " + error.what();
        LogRarely(Engine::ELogLevel::Error, text, text);
        p_caller->End(EStatus::Internal, "The services failed; their log says why");
    }
}

void RequireOwner(const Call& p_call, const std::string& p_userId) {
    if (!p_call.IsServer && p_userId != p_call.UserId)
        throw Refusal(EStatus::PermissionDenied, "That belongs to another user");
}

void RequireLength(std::string_view p_what, std::string_view p_text, size_t p_least, size_t p_most) {
    // Both limits are included, and bytes count, not characters: "é" has two in UTF-8.
    if (p_text.size() >= p_least && p_text.size() <= p_most) return;
    throw Refusal(EStatus::InvalidArgument, std::string(p_what) + " must have " + std::to_string(p_least) + " to " +
                                                std::to_string(p_most) + " bytes");
}

}
