/*
 * Shares a message that lets friends play in this client's world, and then tells the player what
 * to do next. The text depends on the address of the process. Without a complete one, a general
 * invitation is enough. With one, the friends get a command line that starts their game with the
 * same address and, if one is set, the name of the certificate file. An address on this machine
 * ends in a notice, and nothing is shared.
 */
#include "presentation/world/Invitation.h"

#include <cstdlib>
#include <filesystem>

#include "backend/calls/Endpoints.h"
#include "core/base/Format.h"
#include "core/localization/LocalizedText.h"
#include "data/telemetry/SocialEvents.h"
#include "engine/devices/Desktop.h"
#include "gameplay/common/NotificationsUtil.h"

namespace Drovix::Worlds {

using Localization::LocalizedTextProvider;

/// Names the certificates that the program trusts. Worlds with a certificate of their own need it.
static constexpr const char* CERTIFICATE_VARIABLE = "GRPC_DEFAULT_SSL_ROOTS_FILE_PATH";

void InviteFriends(Contexts& p_client) {
    const auto textOf = [](const char* p_term) { return LocalizedTextProvider::WithTerm({p_term}); };
    const auto tell = [&](const std::string& p_text) {
        NotificationsUtil::CreateNotification(p_client.uI, p_text)
            .Add<UI::Notifications::NotificationDuration>({Times::Duration::FromSeconds(8)});  // long texts
    };
    const auto share = [&](const std::string& p_message) {
        Engine::Desktop::Share({p_message, {}});
        p_client.analytics.CreateEntity().Add<Analytics::Events::SocialShareAppEvent>({"Profile"});
    };
    const std::optional<DB::BackendAddress>& process = *DB::BackendOfProcess;
    if (!process || !process->Both) {  // the game of the friends finds this world by itself
        share(textOf("Settings.Invitation").GetText());
        return tell(textOf("Settings.Copied").GetText());
    }
    const auto& [region, host, port, isSecure] = *process->Both;
    if (Backend::IsThisMachine(View(host))) return tell(textOf("Settings.NotOpen").GetText());

    // The space at the end separates this setting from the next one, and from the command that
    // completes LINE.
    std::string line = Format("%s=%s%s:%d ", DB::BACKEND_VARIABLE, isSecure ? "https://" : "", host->c_str(), port);
    const char* const trusted = std::getenv(CERTIFICATE_VARIABLE);
    // Only the file name is passed on, because the folders of this machine mean nothing to a
    // friend: "certs/roots.pem" becomes "roots.pem". Without the variable the name is empty, which
    // also selects the texts without a file.
    const std::string certificate = trusted ? std::filesystem::path(trusted).filename() : "";
    if (!certificate.empty()) line += Format("%s=%s ", CERTIFICATE_VARIABLE, certificate.c_str());
    share(textOf(certificate.empty() ? "Settings.InvitationLine" : "Settings.InvitationFile")
              .WithLocalVariable("FILE", certificate)
              .WithLocalVariable("LINE", line + "./play --mode=client")
              .GetText());
    tell(textOf(certificate.empty() ? "Settings.Copied" : "Settings.CopiedWithFile")
             .WithLocalVariable("FILE", certificate)
             .GetText());
}

}
