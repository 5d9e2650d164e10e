// The steps in which a player gets a region of the backend, and a faction.
#include <nlohmann/json.hpp>

#include "backend/api/Worlds.h"
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "core/assets/AssetLoad.h"
#include "core/device/Http.h"
#include "core/life/Deadline.h"
#include "core/views/Listed.h"
#include "data/backend/Requests.h"
#include "data/telemetry/Analytics.h"
#include "data/world/Worlds.h"
#include "presentation/account/onboarding/OnboardingStep.h"

namespace Drovix::Users::UI {

using Engine::Routine;
using Engine::Until;

namespace {

/// Empty when there is no such text.
std::string MemberOf(const nlohmann::json& p_object, const char* p_name) {
    // Text that failed to parse arrives as a discarded value, in which find() gives end(), so
    // broken JSON also ends as an empty text.
    const auto found = p_object.find(p_name);
    return found != p_object.end() && found->is_string() ? found->get<std::string>() : "";
}

/// Asks a service for the country of this device's address. The region is empty when the list doesn't have the country.
Routine GetRegionAsync(Http::RequestHelper p_request, AssetReference p_countries,
                       AsyncOperation<std::string> p_region) {
    const AsyncOperation<std::string> answer = Http::HttpClient::SendAsync(p_request);
    co_await answer;
    if (answer.HasFailed()) co_return p_region.Fail(0, "Failed to get country: " + answer.ErrorMessage());
    const std::string code = MemberOf(nlohmann::json::parse(answer.Result(), nullptr, false), "country");
    // One check covers broken JSON, an answer without "country" and a country that isn't a string.
    if (code.empty()) co_return p_region.Fail(0, "Null country code");

    const auto list = Assets::GetOrLoadAssetAsync(p_countries);
    while (!list->IsDone()) co_await Engine::NextFrame();
    if (!list->GetText()) co_return p_region.Fail(0, "Can't load country infos file: " + list->Key());
    const auto countries = nlohmann::json::parse(*list->GetText(), nullptr, false);
    // A failed parse isn't an array either, so this catches both damaged text and JSON of another
    // shape.
    if (!countries.is_array()) co_return p_region.Fail(0, "Failed to deserialize country infos: " + list->Key());
    // With the code "FR", the first entry whose "alpha-2" is "FR" ends the search, and its
    // "region" becomes the result.
    for (const nlohmann::json& country : countries)
        if (MemberOf(country, "alpha-2") == code) co_return p_region.Complete(MemberOf(country, "region"));
    // An unlisted country counts as a success with an empty region. LookUp then leaves its own
    // result empty, and the player gets the list.
    p_region.Complete("");
}

}

struct RegionSettings : StepSettings {
    std::string LookupAddress;  ///< answers {"country": "FR"}; without one the player chooses
};
DERIVED_FIELDS(RegionSettings, StepSettings, LookupAddress)

class RegionPickingStep final : public StepWith<RegionSettings> {
    // StartStep waits for the same condition, so the step is over once a regional channel exists,
    // whoever chose the region.
    bool ShouldSkip() const override {
        return Role().dBIO.Find<Indices::GrpcChannel>(DB::EBackendEnpointType::Regional) != nullptr;
    }

    // Tries the cheapest source first: a sole region, then the country lookup, then the player. A
    // region found without the player is set as the preference at once.
    Routine StartStep() override {
        // With no region or with several, this is empty and the lookup runs. A sole region without
        // a name takes that path too.
        std::string region = Regions().size() == 1 ? Regions()[0].Name.value_or("") : "";
        if (region.empty()) co_await LookUp(region);
        if (region.empty()) {
            ShowList();
        } else {
            JDebug::Log("Auto select region " + region);
            DB::DBUtil::SetPreferedRegion(region);
        }
        // A click in the list just stores a preference, so the step waits for the channel and not
        // for the click.
        co_await Until([this] { return ShouldSkip(); });
        NextStep();
    }

    // Writes to a local of StartStep, which stays alive because StartStep awaits this routine.
    // Each early return leaves it empty, which leads to the list.
    Routine LookUp(std::string& p_region) {
        const AssetReference countries = Role().config.Unique<Analytics::AnalyticsConfigComponent>().CountryInfosRef;
        if (Own().LookupAddress.empty() || !countries) co_return;
        const Http::RequestHelper request{Own().LookupAddress};
        const AsyncOperation<std::string> found;
        co_await GetRegionAsync(request, countries, found);
        if (found.HasFailed()) co_return JDebug::LogError("Failed to get region: " + found.ErrorMessage());
        // The region must equal the name of an endpoint exactly. If the country list says "Europe"
        // for FR, an endpoint called "Europe" has to exist, or the player chooses.
        if (std::ranges::find(Regions(), found.Result(), &DB::BackendEndpoint::Name) == Regions().end())
            co_return JDebug::LogError("Can't find endpoint for country " + found.Result());
        p_region = found.Result();
    }

    void ShowList() const {
        m_popup->Show();
        for (const DB::BackendEndpoint& region : Regions()) {
            const std::string name = region.Name.value_or("");
            Engine::Object& entry = m_entry->Clone(m_entry->Parent(), name);
            // Makes the copy visible even if the entry it was cloned from is inactive.
            entry.SetActive(true);
            entry.FindBelow<Engine::Label>()->SetPlainText(name);
            // The name is captured by value, because the click comes long after this loop has
            // ended.
            entry.Find<Drovix::UI::DrovButtonBase>()->OnClick.Always([name] { DB::DBUtil::SetPreferedRegion(name); });
        }
    }

    const std::vector<DB::BackendEndpoint>& Regions() const {
        return Role().config.Unique<DB::BackendConfigComponent>().RegionEnpoints;
    }

    Part<Engine::Object> m_entry{*this, "Entry"};
    Part<Engine::CanvasGroup> m_popup{*this, "Popup"};
};

/// The backend picks the faction, so that the sides stay even.
class ServerPickingStep final : public SimpleOnboardingStep, public IOnboardingServerPickingStep {
    // Counts all attempts, including the first: 0, 1 and 2, then the loop ends.
    static constexpr int MAX_RETRIES = 3;
    static constexpr double TIME_OUT_SECONDS = 10;

    bool ShouldSkip() const override { return HasFaction(); }

    // Each round waits until the user is known and the call is possible, then picks a faction and
    // joins it. A failed round ends with a click, after which everything starts again from that
    // wait.
    Routine StartStep() override {
        for (;;) {
            ShowFailure(false);
            while (!LocalUser() || !DB::CanCall(Role().dBIO, Api::Picker::PickFaction)) co_await Engine::NextFrame();
            co_await Pick();
            if (!FactionName.empty()) co_await Join();
            // Looks at the faction itself and not at how Join ended, so one that arrives late
            // still counts.
            if (HasFaction()) co_return NextStep();
            ShowFailure(true);
            co_await Click();
        }
    }

    Routine Pick() {
        // Built once, so each attempt sends the same world, or an empty text if none is known.
        const Api::PickFactionRequest request{Role().dB.Unique<Worlds::WorldInfos>().World.value_or("")};
        for (int attempt = 0; attempt < MAX_RETRIES; ++attempt) {
            const auto pick = DB::Call(Role().dBIO, Api::Picker::PickFaction, request, "Failed to pick faction name");
            co_await pick;
            if (!pick.HasFailed()) {
                FactionName = pick.Result().Faction;
                co_return;
            }
            // The pause follows the last failure too, so the failure message appears one pause
            // after it.
            co_await Engine::Seconds(DB::RETRY_SECONDS);
        }
    }

    Routine Join() {
        for (int attempt = 0; attempt < MAX_RETRIES; ++attempt) {
            // Nothing reads a reply to this request here. Success shows when the player has a
            // faction, which the loop below checks in each frame.
            Role().dBIO.CreateEntity().Add<DB::SetFactionRequest>({LocalUser()->Id, FactionName});
            // Each attempt gets a fresh deadline, so three attempts can take 30 seconds, plus a
            // pause after each.
            const Deadline deadline(TIME_OUT_SECONDS);
            while (!HasFaction() && !deadline.HasPassed()) co_await Engine::NextFrame();
            if (HasFaction()) co_return;
            JDebug::LogError("Failed to set faction");
            co_await Engine::Seconds(DB::RETRY_SECONDS);
        }
        // Checked once more, because the faction may have arrived during the last pause.
        if (!HasFaction()) JDebug::LogError("Local player dont have faction after API call. Connection timeout ?");
    }

    void ShowFailure(bool p_hasFailed) const {
        m_failure->SetActive(p_hasFailed);
        m_waiting->SetActive(!p_hasFailed);
    }

    Part<Engine::Object> m_failure{*this, "Failure"};
    Part<Engine::Object> m_waiting{*this, "Waiting"};
};

}

LISTED(Users::UI::RegionPickingStep)
LISTED(Users::UI::ServerPickingStep)
