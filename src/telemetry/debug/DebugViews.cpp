// Views for developers and testers: the debug display, the debug settings, and helpers for test scenes.
#include <numeric>

#include "backend/calls/Endpoints.h"
#include "backend/users/UserDBUtil.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/base/NetworkOptimizationOptions.h"
#include "core/collections/Historic.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/math/EnumExt.h"
#include "core/systems/Scheduled.h"
#include "core/threads/IOThreadPool.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/body/TransformCommands.h"
#include "data/body/Transforms.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Aiming.h"
#include "data/combat/Weapons.h"
#include "data/meta/CardInputs.h"
#include "data/net/Clocks.h"
#include "data/net/Statistics.h"
#include "data/telemetry/AdminCommands.h"
#include "data/telemetry/Reports.h"
#include "data/telemetry/SessionEvents.h"
#include "data/ui/Hud.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "data/world/Spawning.h"
#include "engine/Loop.h"
#include "engine/input/Input.h"
#include "engine/input/Touches.h"
#include "engine/physics/CharacterController.h"
#include "engine/render/Material.h"
#include "engine/ui/controls/Dropdown.h"
#include "presentation/combat/weapons/WeaponChoices.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/guidance/Hints.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "telemetry/analytics/AnalyticsUtil.h"

namespace Drovix::Debugging {

using namespace Drovix::UI;
using Engine::EKey;

static bool IsAdmin(Contexts& p_client) {
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    return user && user->GetPerms() > Backend::UserAPI::V1::EUserPerms::Mod;
}

enum class EChartType : uint8_t { Bar, Line };
VALUES(EChartType, Bar, Line)

struct ChartSettings {
    Color Color00{1, 0, 0, 1}, Color01{0, 0, 1, 1}, Color02{0, 1, 0, 1};  ///< smallest, middle, largest value
    Vector2 MinMaxValue{0, 1};
    bool BorderOnly = false, OneColor = false;
    EChartType ChartType = EChartType::Bar;
    bool AvgLabel = false;  ///< the label tells the average, not the last value
};
FIELDS(ChartSettings, Color00, Color01, Color02, MinMaxValue, BorderOnly, OneColor, ChartType, AvgLabel)

/// Draws the last values on its part "Plot", and writes one on "Value".
class Chart final : public Engine::ComponentWith<ChartSettings> {
public:
    std::function<std::string(float)> LabelFormater = [](float p_value) { return Format("%g", p_value); };

    void PushValue(float p_value) {
        if (!m_material) return;
        m_values.Push(p_value);
        std::vector<float> newestFirst = m_values.ToArray();
        const float average = std::accumulate(newestFirst.begin(), newestFirst.end(), 0.f) / m_values.Count();
        newestFirst.resize(m_values.Size());
        m_material->SetFloatArray("_Values", std::move(newestFirst));
        m_value->SetText(LabelFormater(Get().AvgLabel ? average : p_value));
    }

private:
    void OnEnable() override {
        m_values.Clear();
        Engine::MaterialSettings look;
        look.Shader = "UiChart";
        look.Colors = {{"_Color00", Get().Color00}, {"_Color01", Get().Color01}, {"_Color02", Get().Color02}};
        look.Floats = {{"_BorderOnly", Get().BorderOnly},
                       {"_OneColor", Get().OneColor},
                       {"_Line", Get().ChartType == EChartType::Line}};
        m_material = std::make_shared<Engine::Material>(look);
        m_material->SetVector("_MinMaxValue", {Get().MinMaxValue.X, Get().MinMaxValue.Y, 0, 0});
        m_plot->SetMaterial(m_material);
    }
    void OnDisable() override { m_material.reset(); }

    Part<Engine::Label> m_value{*this, "Value"};
    Part<Engine::Image> m_plot{*this, "Plot"};
    Collections::Historic<float> m_values{128};
    std::shared_ptr<Engine::Material> m_material;
};

struct DebugHudSettings {
    float NanJoystickValues = 0.01f;
    std::string GivenBooster = "BoosterValley";
};
FIELDS(DebugHudSettings, NanJoystickValues, GivenBooster)

/// Five fingers, or F3, open this display. Some buttons are only for admins. The server checks the rights again for
/// each of them.
class DebugHudView final : public Engine::ComponentWith<DebugHudSettings, ScreenView<>> {
    void OnStart() override {
        OnClickOf("CloseDebug", [this] { Display(false); });
        for (const std::string panel : {"Actions", "Charts"})
            OnClickOf("Display" + panel,
                      [this, panel] { PartOf(Owner(), panel).SetActive(!PartOf(Owner(), panel).IsActive()); });
        OnClickOf("DisplayCriticalActions", [this] {
            if (Engine::GameTime() > m_criticalFrom + CRITICAL_SECONDS) m_criticalFrom = Engine::GameTime() + 0.5;
        });
        BindActions();
        SetFormats();
    }

    void BindActions() {
        using namespace Episodes::Matchmaking::Inputs;
        SendOnClickOf<Inputs::LocalDumpInput>("LocalDump");
        OnClickOf("ResetHints", Hints::HintsUtil::ResetHintsSeen);
        OnClickOf("SkipCinematic", [this] {
            if (const auto* cinematic = OfLocalPlayer<Cinematics::CinematicRef>())
                Send<Cinematics::Inputs::CinematicStop>({cinematic->Id, false});
        });
        OnClickOf("SendJoystick", [this] {
            Send<Controls::JoystickPosition>({{Get().NanJoystickValues, Get().NanJoystickValues}});
        });
        SendOnClickOf<Inputs::AdminSkipPhase>("SkipPhase");
        OnClickOf("Skip30s", [this] { Send<Inputs::AdminSkipTime>({Times::Duration::FromSeconds(30)}); });
        OnClickOf("SelfKill", [this] {
            if (const Id* player = OfLocalPlayer<Id>()) Send<Inputs::AdminKill>({player->Value});
        });
        SendOnClickOf<FlushWaitingLineInput>("FlushWaitingLine");
        SendOnClickOf<LeaveSessionInput>("LeaveGameSession");
        OnClickOf("GiveBooster", [this] { Send<Cards::Inputs::AdminGiveBooster>({Get().GivenBooster}); });
        SendOnClickOf<Cards::Inputs::AdminShowBoosterUnpacking>("ShowBooster");
        SendOnClickOf<AI::Input::Admin::SwitchBehaviourTreeExecution>("SwitchTrees");
        OnClickOf("FreezeServer", [this] { Send<Inputs::FreezeServer>({6}); });
        SendOnClickOf<Inputs::MemoryBomb>("MemoryBomb");
        SendOnClickOf<Inputs::CloseDirectConnection>("CloseDirectConnection");
    }

    void SetFormats() const {
        const auto set = [](std::initializer_list<const Part<Chart>*> p_charts, float p_factor, const char* p_unit) {
            for (const Part<Chart>* chart : p_charts)
                (*chart)->LabelFormater = [=](float p_value) { return Format("%.0f%s", p_value * p_factor, p_unit); };
        };
        set({&m_tickrate, &m_framerate}, 1, "");
        set({&m_bytesReceivedProvider, &m_bytesSentProvider, &m_bytesReceived, &m_bytesSent},
            1 / Times::Duration{1000}.Seconds(), "kB/s");
        set({&m_lastRtt, &m_avgRtt}, 1000, "ms");
    }

    void Display(bool p_isVisible) const {
        SetDisplayed(Entity(), p_isVisible);
        Entity().Replace<HudMaskModifier>(p_isVisible ? HudMaskModifier{.ForceShow = EHudMask::Debug}
                                                      : HudMaskModifier{.ForceHide = EHudMask::Debug});
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto isTouch = [](const auto& p_finger) { return p_finger->Kind == Engine::EFingerKind::Touch; };
        if (std::ranges::count_if(Engine::Touches::Fingers(), isTouch) == 5) Display(true);
        if (Engine::Input::WasPressed(EKey::F3)) Display(!IsDisplayed(&Entity()));
        if (!IsDisplayed(&Entity()) || !Role().game.HasUnique<FramerateInfo>()) return;

        const double critical = Engine::GameTime() - m_criticalFrom;
        m_criticalActions->SetActive(critical >= 0 && critical < CRITICAL_SECONDS);
        m_adminActions->SetActive(IsAdmin(Role()));
        m_predictionError->SetActive(Role().game.Is<Networking::PredictionFailed>());
        m_status->SetText(Status());
        m_memory->SetText(Memory());
        ChartGame();
        ChartNetwork();
    }

    static void Push(const Part<Chart>& p_chart, auto p_value) { p_chart->PushValue(static_cast<float>(p_value)); }

    void ChartGame() const {
        using Networking::Time::PredictionDuration;
        GameContext& game = Role().game;
        Push(m_tickrate, game.Unique<FramerateInfo>().TickRate);
        Push(m_framerate, game.Unique<FramerateInfo>().RenderFrameRate);
        if (const auto* ahead = game.TryUnique<PredictionDuration>()) Push(m_prediction, ahead->Value);
    }

    void ChartNetwork() const {
        using namespace Networking;
        NetworkContext& network = Role().network;
        if (const auto* stats = network.TryUnique<NetworkProviderStats>()) {
            Push(m_bytesReceivedProvider, stats->NbBytesReceived);
            Push(m_bytesSentProvider, stats->NbBytesSent);
        }
        if (const auto* stats = network.TryUnique<NetworkStats>()) {
            Push(m_bytesReceived, stats->NbBytesReceived);
            Push(m_bytesSent, stats->NbBytesSent);
            Push(m_packetsReceived, stats->NbPacketsReceived);
            Push(m_packetsSent, stats->NbPacketsSent);
            Push(m_fragmentsReceived, stats->NbFragmentReceived);
            Push(m_fragmentsSent, stats->NbFragmentSent);
        }
        for (const NetworkEntity& server : network.GetGroup(AllOf<Time::Rtt>())) {
            Push(m_avgRtt, server.Get<Time::Rtt>().Value);
            const auto* samples = server.TryGet<Time::RttBuffer>();
            if (!samples || samples->Values.empty()) return;
            const size_t count = samples->Values.size();
            return Push(m_lastRtt, samples->Values[(samples->CurrentIndex + count - 1) % count]);
        }
    }

    std::string Status() const {
        const GameEntity* episode = Role().game.UniqueEntity<Episodes::Episode>();
        if (!episode || !episode->Has<Times::Timer>()) return "";
        const float left = TimeHelpers::GetRemaining(episode->Get<Times::Timer>(), Role()).Seconds();
        return "Phase:" + std::string(NameOf(episode->Get<Episodes::Episode>().CurrentPhase)) +
               (left > 60 ? Format("(%.0fmin)", left / 60) : Format("(%.0fs)", left));
    }

    std::string Memory() const {
        const auto* memory = Role().game.TryUnique<Reporting::MemoryInfo>();
        if (!memory) return "";
        const auto [heap, used, allocated, reserved] = *memory;
        return Format("Mono Heap:%ldMB - Mono Used: %ldMB - Total allocated:%ldMB - Total reserved:%ldMB", heap, used,
                      allocated, reserved);
    }

    /// Buttons that harm a server appear only for a short time, and not under the finger that has opened them.
    static constexpr double CRITICAL_SECONDS = 3;
    Part<Engine::Object> m_criticalActions{*this, "CriticalActions"};
    Part<Engine::Object> m_adminActions{*this, "AdminActions"};
    Part<Engine::Object> m_predictionError{*this, "PredictionError"};
    Part<Engine::Label> m_status{*this, "Status"};
    Part<Engine::Label> m_memory{*this, "Memory"};
    Part<Chart> m_tickrate{*this, "Tickrate"}, m_framerate{*this, "Framerate"}, m_prediction{*this, "Prediction"};
    Part<Chart> m_bytesReceivedProvider{*this, "BytesReceivedProvider"},
        m_bytesSentProvider{*this, "BytesSentProvider"};
    Part<Chart> m_bytesReceived{*this, "BytesReceived"}, m_bytesSent{*this, "BytesSent"};
    Part<Chart> m_packetsReceived{*this, "PacketsReceived"}, m_packetsSent{*this, "PacketsSent"};
    Part<Chart> m_fragmentsReceived{*this, "FragmentsReceived"}, m_fragmentsSent{*this, "FragmentsSent"};
    Part<Chart> m_lastRtt{*this, "LastRtt"}, m_avgRtt{*this, "AvgRtt"};
    double m_criticalFrom = -2 * CRITICAL_SECONDS;
};

struct DebugPanelSettings {
    AssetReference AdminNameMenu;
};
FIELDS(DebugPanelSettings, AdminNameMenu)

/// A panel of the settings menu.
class DebugSettingsView final : public Engine::ComponentWith<DebugPanelSettings, ScreenView<>> {
    using EShootMode = Combat::Weapon::ERangeWeaponShootMode;

    void OnStart() override {
        OnClickOf("OpenDebugPanel", [this] { OpenPanel(); });
        OnClickOf("CloseDebugPanel", [this] { m_debugPanel->Hide(); });
        OnClickOf("Teleport", [this] { Teleport(); });
        OnClickOf("AdminChangeName",
                  [this] { AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().AdminNameMenu); });
        OnClickOf("AimAssist", [this] { ToggleAimAssist(); });
        OnChoice("Region", [this](int32_t p_index) {
            DB::DBUtil::SetPreferedRegion(Choice("Region").Get().Options.at(p_index));
            m_regionChanged->SetActive(true);
        });
        OnChoice("Club", [this](int32_t p_index) { Send<Factions::Inputs::ChangeFaction>({m_clubs.at(p_index)}); });
        OnChoice("ShootMode", [this](int32_t p_index) {
            const auto mode = static_cast<EShootMode>(p_index);
            Choose(Combat::Weapon::EChoice::Autoshoot, mode == EShootMode::Hold);
            Send<Combat::Weapon::Input::SwitchShootMode>({mode});
        });
        m_freeOrientation->OnValueChanged.Always([](bool p_isFree) {
            for (Engine::Canvas* canvas : Engine::Canvas::All())
                canvas->Put(&Engine::CanvasSettings::Match, p_isFree ? std::optional(0.5f) : std::nullopt);
        });
    }

    Engine::Dropdown& Choice(const char* p_name) const { return PartOf<Engine::Dropdown>(Owner(), p_name); }
    void OnChoice(const char* p_name, std::function<void(int32_t)> p_action) {
        Choice(p_name).OnValueChanged.Always([this, p_action](int32_t p_index) {
            if (IsLinked()) p_action(p_index);
        });
    }
    void Offer(const char* p_name, const std::vector<std::string>& p_options, ptrdiff_t p_chosen) const {
        Choice(p_name).SetOptions(p_options);
        Choice(p_name).SetValueWithoutNotify(static_cast<int32_t>(p_chosen));
    }

    void OpenPanel() {
        std::vector<std::string> regions;
        for (const DB::BackendEndpoint& region : Role().config.Unique<DB::BackendConfigComponent>().RegionEnpoints)
            regions.push_back(region.Name.value_or(""));
        Offer("Region", regions, std::ranges::find(regions, DB::DBUtil::PreferedRegion()) - regions.begin());
        m_adminSettings->SetActive(IsAdmin(Role()));
        m_debugPanel->Show();
        if (!IsAdmin(Role())) return;

        OfferClubs();
        std::vector<std::string> modes;
        for (const EShootMode mode : EnumExt::Values<EShootMode>()) modes.emplace_back(NameOf(mode));
        const GameEntity* weapon = Weapon();
        const auto* present = weapon ? weapon->TryGet<Combat::Weapon::WeaponRangeShootMode>() : nullptr;
        Offer("ShootMode", modes, present ? static_cast<ptrdiff_t>(present->ShootMode) : 0);
    }

    void OfferClubs() {
        std::vector<std::string> names;
        m_clubs.clear();
        for (const GameEntity& club : Role().game.GetGroup(AllOf<Factions::Faction>())) {
            const std::string name = Localization::TermTable::Translate(club.Get<Factions::Faction>().DisplayName);
            names.push_back(name.empty() ? club.Get<Factions::Faction>().Name.value_or("") : name);
            m_clubs.push_back(club.Get<Id>().Value);
        }
        const auto* own = OfLocalPlayer<Factions::FactionRef>();
        Offer("Club", names, own ? std::ranges::find(m_clubs, own->FactionId) - m_clubs.begin() : 0);
    }

    const GameEntity* Weapon() const {
        if (const auto* held = OfLocalPlayer<Combat::Weapon::CurrentWeapon>())
            return Role().game.Find<Indices::Id>(held->WeaponId);
        if (const Id* player = OfLocalPlayer<Id>())
            JDebug::Log(Format("Player [%u] doesn't have a Current Weapon", player->Value));
        return nullptr;
    }

    /// The weapon keeps to the player's own choice, so the tester must change that.
    void Choose(Combat::Weapon::EChoice p_choice, bool p_isOn) const {
        if (const GameEntity* weapon = Weapon())
            Role().State<Combat::Weapon::WeaponChoices>().Set(*weapon, p_choice, p_isOn);
    }
    void ToggleAimAssist() const {
        const GameEntity* weapon = Weapon();
        const bool isOn = weapon && !weapon->Is<Combat::Weapon::AimAssistEnabled>();
        Choose(Combat::Weapon::EChoice::AimAssist, isOn);
        if (weapon) m_aimAssistText->SetText(Format("Aim assist enabled: %s", isOn ? "True" : "False"));
    }

    void Teleport() const {
        const auto text = [](Vector3 p_value) { return Format("(%.2f, %.2f, %.2f)", p_value.X, p_value.Y, p_value.Z); };
        const auto [position, rotation] = WorldTransformComputer::GetWorldTransform(LocalPlayerOf(Role().game));
        Analytics::Report<Analytics::Events::DebugPlayerTeleportEvent>(Role(),
                                                                       {text(position), text(rotation.EulerAngles())});
        Send<Episodes::Spawning::Inputs::TeleportToSpawn>();
        Send<Users::UI::Inputs::BackToPreviousMenu>();
    }

    Part<Engine::Toggle> m_freeOrientation{*this, "FreeOrientation"};
    Part<Engine::Object> m_regionChanged{*this, "RegionChanged"};
    Part<Engine::Object> m_adminSettings{*this, "AdminSettings"};
    Part<Engine::CanvasGroup> m_debugPanel{*this, "DebugPanel"};
    Part<Engine::Label> m_aimAssistText{*this, "AimAssist/Text"};
    std::vector<uint32_t> m_clubs;  // in the order of their options
};

/// Moves entities with a SpinMove up and down.
struct SpinMover : DrovSystem {
    static constexpr auto Whom = AllOf<Transforms::Position, Transforms::SpinMove>();
    void Update(GameEntity& p_entity) {
        const double tick = Game().Unique<Times::Tick>().Current;
        const double phase =
            p_entity.Get<Transforms::SpinMove>().Speed * tick + p_entity.Get<Transforms::Position>().Value.X;
        const auto step = static_cast<float>(std::sin(phase) * 0.3);
        CreateCommand<Transforms::Translate>(Role(), {{0, step, 0}, ESpace::World}, p_entity.Get<Id>().Value);
    }
};

struct OptimizationSwitches {
    bool DisableSnapData = false, DisableSnapFilters = false, DisableSnapDiff = false, DisableMultiThreading = false;
};
FIELDS(OptimizationSwitches, DisableSnapData, DisableSnapFilters, DisableSnapDiff, DisableMultiThreading)

/// While it is in a scene, its settings replace those of the environment.
class NetworkOptimizationOptionsChanger final : public Engine::ComponentWith<OptimizationSwitches> {
    void OnUpdate() override {
        NetworkOptimizationOptions::DisableSnapData = Get().DisableSnapData;
        NetworkOptimizationOptions::DisableSnapFilters = Get().DisableSnapFilters;
        NetworkOptimizationOptions::DisableSnapDiff = Get().DisableSnapDiff;
        AIOThreadPool::ThreadingDisabled = Get().DisableMultiThreading;
    }
};

struct SimpleFpsSettings {
    float WalkingSpeed = 7.5f, RunningSpeed = 11.5f, JumpSpeed = 8, Gravity = 20;
    std::string PlayerCamera = "Camera";
    float LookSpeed = 2, LookXLimit = 45;
};
FIELDS(SimpleFpsSettings, WalkingSpeed, RunningSpeed, JumpSpeed, Gravity, PlayerCamera, LookSpeed, LookXLimit)

/// Lets a tester walk through a test scene without a match. Its object needs a character controller.
class SimpleFpsController final : public Engine::ComponentWith<SimpleFpsSettings> {
    void OnStart() override {
        Engine::Input::WantMouseLook(true);
        m_lastFrame = Engine::GameTime();
    }

    void OnUpdate() override {
        using Engine::Input::IsHeld;
        const auto seconds = static_cast<float>(Engine::GameTime() - std::exchange(m_lastFrame, Engine::GameTime()));
        const auto axis = [](EKey p_more, EKey p_less) { return static_cast<float>(IsHeld(p_more) - IsHeld(p_less)); };
        const Vector3 walk = Owner().WorldRotation() * Vector3{axis(EKey::D, EKey::A), 0, axis(EKey::W, EKey::S)};
        if (!m_controller->IsGrounded()) m_rise -= Get().Gravity * seconds;
        if (m_controller->IsGrounded() && IsHeld(EKey::Space)) m_rise = Get().JumpSpeed;
        const float speed = IsHeld(EKey::Shift) ? Get().RunningSpeed : Get().WalkingSpeed;
        m_controller->Move((walk * speed + Vector3{0, m_rise, 0}) * seconds);
        if (std::exchange(m_lastTouches, Engine::Touches::UpdateCount()) != Engine::Touches::UpdateCount()) Look();
    }

    void Look() {
        constexpr float DEGREES_PER_PIXEL = 0.1f;
        for (const auto& finger : Engine::Touches::Fingers()) {
            if (finger->Kind != Engine::EFingerKind::Look) continue;
            const Vector2 turn = finger->Delta * (DEGREES_PER_PIXEL * Get().LookSpeed);
            m_pitch = Clamp(m_pitch - turn.Y, -Get().LookXLimit, Get().LookXLimit);
            if (m_camera) m_camera->SetLocalRotation(Quaternion::FromEuler({m_pitch, 0, 0}));
            Owner().SetLocalRotation(Owner().LocalRotation() * Quaternion::FromEuler({0, turn.X, 0}));
        }
    }

    Part<Engine::CharacterController> m_controller{*this};
    Linked<Engine::Object> m_camera{*this, &Settings::PlayerCamera};
    double m_lastFrame = 0;
    uint64_t m_lastTouches = 0;
    float m_rise = 0, m_pitch = 0;
};

}

SCHEDULED(Debugging::SpinMover)
LISTED(Debugging::Chart)
LISTED(Debugging::DebugHudView)
LISTED(Debugging::DebugSettingsView)
LISTED(Debugging::NetworkOptimizationOptionsChanger)
LISTED(Debugging::SimpleFpsController)
