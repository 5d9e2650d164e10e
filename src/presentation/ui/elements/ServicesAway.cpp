/*
 * Picks one of four localized terms, by the kind of failure and by whether the backend is the home
 * one, and fills in the local date. The two terms for another backend also get its host and port.
 */
#include "presentation/ui/elements/ServicesAway.h"

#include <ctime>

#include "backend/calls/Endpoints.h"
#include "core/localization/LocalizedText.h"

namespace Drovix::UI {

std::string ToldOfServicesAway(bool p_isCertificateBad) {
    const auto& process = *DB::BackendOfProcess;
    const auto textOf = [](const char* p_term) { return Localization::LocalizedTextProvider::WithTerm({p_term}); };
    const std::time_t now = std::time(nullptr);
    // The first text only sets the size: ten characters and the end mark, which is what %F needs
    // for a year of four digits.
    char date[] = "2000-01-01";
    std::strftime(date, sizeof date, "%F", std::localtime(&now));
    // Only players of a friend's world have typed an address.
    if (!process || process->IsHome())
        return textOf(p_isCertificateBad ? "Start.Unproven" : "Start.Unreachable")
            .WithLocalVariable("DATE", date)
            .GetText();
    return textOf(p_isCertificateBad ? "Start.BadCertificate" : "Start.UnreachableHost")
        .WithLocalVariable("HOST", process->Both->Address.value_or(""))
        .WithLocalVariable("PORT", std::to_string(process->Both->Port))
        .WithLocalVariable("DATE", date)
        .GetText();
}

}
