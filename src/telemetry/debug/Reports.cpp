// Tools that help to find a fault: a player's report, the memory in use, and dumps of the game's state.
#include "data/telemetry/Reports.h"

#include <jpeglib.h>
#include <malloc.h>

#include <future>

#include "core/base/Format.h"
#include "core/base/Guid.h"
#include "core/base/JDebug.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/device/Device.h"
#include "core/device/DeviceFile.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/net/Connections.h"
#include "data/telemetry/AdminCommands.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/devices/Desktop.h"
#include "engine/devices/Graphics.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "replication/json/ContextUtils.h"
#include "telemetry/admin/Memory.h"
#include "telemetry/analytics/AnalyticsUtil.h"
#include "telemetry/analytics/Providers.h"

namespace Drovix::Reporting {

using namespace Drovix::UI;
using namespace Reporting::UI;
using Users::UI::Inputs::BackToPreviousMenu;

// One entry in a report's Dimensions or Fields. Both are lists and not maps, so entries keep the
// order in which they were added.
struct NamedValue {
    std::string Name, Value;
};
FIELDS(NamedValue, Name, Value)

/// The file report.json. Its screenshot and its attachments lie beside it.
struct UserReport {
    std::string Summary;
    // The category goes into both lists, the platform and version only into Dimensions, and the
    // description and diagnostics only into Fields.
    std::vector<NamedValue> Dimensions, Fields;
    // Stays empty when the report has no picture.
    std::optional<uint32_t> ScreenshotFrameNumber;
};
FIELDS(UserReport, Summary, Dimensions, Fields, ScreenshotFrameNumber)

namespace {

using Files = std::map<std::string, std::string>;  // contents by name

/// The dump has only the state of the match, because other contexts contain credentials.
std::string DumpOf(GameContext& p_game) { return Serialization::ContextUtils::Serialize(p_game, true); }

// True on ticks 300, 600, 900 and so on, but not on tick 0 or before LocalTick exists. Both memory
// systems ask here, so they work on the same ticks.
bool IsTimeForSample(GameContext& p_game) {
    const auto* tick = p_game.TryUnique<Times::LocalTick>();
    return tick && tick->Current != 0 && tick->Current % 300 == 0;
}

// Uses localtime_r because it fills the caller's own struct, while localtime shares one between
// threads. In the result tm_mon counts from 0 and tm_year from 1900, so callers add 1 and 1900
// before they print them.
std::tm LocalTime() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return local;
}

// Compresses the picture in memory and returns the bytes of a complete JPEG file. The picture must
// not be empty; OpenMenu checks that before it calls.
std::vector<uint8_t> EncodeJpeg(Engine::Pixels p_picture) {
    jpeg_error_mgr errors{};
    jpeg_compress_struct encoder{};
    // The error manager must be in place before jpeg_create_compress, which can already report
    // errors through it.
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // With a null pointer and size 0, libjpeg allocates the buffer itself and enlarges it as
    // needed. The two variables hold the final address and length only after jpeg_finish_compress.
    jpeg_mem_dest(&encoder, &bytes, &size);
    encoder.image_width = p_picture.Width;
    encoder.image_height = p_picture.Height;
    // Each pixel takes four bytes, of which the fourth is skipped, because JPEG has no
    // transparency.
    encoder.input_components = 4;
    encoder.in_color_space = JCS_EXT_RGBX;
    // Must follow the choice of in_color_space, from which it derives the colour space of the
    // file.
    jpeg_set_defaults(&encoder);
    jpeg_start_compress(&encoder, TRUE);
    // Hands over one row per call, and so relies on the pixels of a row lying side by side in
    // memory. All image_height rows must be written before compression can be finished.
    for (int32_t y = 0; y < p_picture.Height; ++y) {
        auto* row = reinterpret_cast<JSAMPROW>(&p_picture.At(0, y));
        jpeg_write_scanlines(&encoder, &row, 1);
    }
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    // jpeg_destroy_compress doesn't release the output buffer, so it is still valid here. It is
    // copied and then freed with std::free, as it came from malloc.
    std::vector<uint8_t> file(bytes, bytes + size);
    std::free(bytes);
    return file;
}

}

struct MemoryInfoUpdater : DrovSystem {
    void Execute() {
        if (!IsTimeForSample(Game())) return;
        // The divisions below drop the remainder: 1,572,864 bytes, which is 1.5 MiB, is stored as
        // 1.
        constexpr int64_t MEBIBYTE = 1 << 20;
        const auto [used, held, resident, reserved] = Debugging::MemoryCounters::Read();
        Game().ReplaceUnique<MemoryInfo>({held / MEBIBYTE, used / MEBIBYTE, resident / MEBIBYTE, reserved / MEBIBYTE});
    }
};

// Passes the figures that MemoryInfoUpdater stored on to the crash reports, so that a later crash
// carries a recent sample. Does nothing until a first MemoryInfo exists.
struct CustomMemoryCrashReportMetadataUpdater : DrovSystem {
    void Execute() {
        const auto* memory = Game().TryUnique<MemoryInfo>();
        if (!IsTimeForSample(Game()) || !memory) return;
        const auto set = [](const char* p_key, int64_t p_value) {
            Analytics::Providers::CrashReports->SetUserMetadata(p_key, std::to_string(p_value));
        };
        set("HeapSize", memory->MonoHeap);
        set("MonoSize", memory->MonoUsed);
        set("TotalAllocated", memory->TotalAllocated);
        set("TotalReserved", memory->TotalReserved);
    }
};

/// Assets are released with their last user. So this can only give back the memory that the allocator keeps for later.
class LowMemoryWarningView final : public ViewOf<UIEntity> {
    void Initialize() override {
        WhileLinked(Engine::Input::OnLowMemory.Subscribe(this, &LowMemoryWarningView::Unload));
    }
    void Unload() {
        // Warnings can come in bursts, so those within five seconds of the last trim are dropped:
        // after one at 100, 103 is ignored and 105 is served. As m_lastUnload begins at 0, a
        // warning at a game time below 5 is dropped too.
        if (Engine::GameTime() < m_lastUnload + 5) return;
        m_lastUnload = Engine::GameTime();
        // The 0 asks glibc to keep no spare room at the top of the heap.
        malloc_trim(0);
    }

    double m_lastUnload = 0;
};

struct LocalDumpSystem final : CommandHandler<Debugging::Inputs::LocalDumpInput> {
    void Handle(const Debugging::Inputs::LocalDumpInput&, const Command&) override {
        // At most one dump in ten seconds. The time is optional, so the first request is served
        // however early it comes.
        if (m_lastDump && Engine::GameTime() < *m_lastDump + 10) return;
        // Set before the work begins, so an attempt that fails with an exception also counts
        // towards the ten seconds.
        m_lastDump = Engine::GameTime();
        const std::tm now = LocalTime();
        // The numbers are not padded and the year is left out: month 3, day 5, at 09:07:02 gives
        // Dump_3_5_9_7_2.
        const auto folder = DeviceFolders::Current->Data / Format("Dump_%d_%d_%d_%d_%d", now.tm_mon + 1, now.tm_mday,
                                                                  now.tm_hour, now.tm_min, now.tm_sec);
        std::filesystem::create_directories(folder);
        WriteDeviceFile(folder / "Game.json", DumpOf(Game()));
        JDebug::Log("Snapshot saved at " + folder.string());
        Engine::Desktop::Share({"Share local snapshot", {folder / "Game.json"}});
    }

private:
    std::optional<double> m_lastDump;
};

/// The picture is taken first, so that it shows what the player saw, and not the form of the report.
struct OpenUserReportMenuHandler final : CommandHandler<Inputs::OpenUserReportMenu> {
    void Handle(const Inputs::OpenUserReportMenu&, const Command&) override {
        // OpenMenu can take several frames before the menu exists, so looking for the menu alone
        // would let a second request start another routine.
        if (!m_opening.IsRunning() && !UI().Is<UserReportMenu>()) m_opening.Start(OpenMenu());
    }

private:
    Engine::Routine OpenMenu() {
        // This only asks for the open menu to be closed. The loop below waits until that has
        // happened.
        if (UI().Is<CurrentMenu>()) CreateInput<BackToPreviousMenu>(Role());
        // Looks once per frame and gives up after a second without opening the report menu:
        // started at 20, it stops in the first frame later than 21. With no menu open the loop is
        // skipped at once.
        for (const double deadline = Engine::GameTime() + 1; UI().Is<CurrentMenu>();) {
            if (Engine::GameTime() > deadline) co_return JDebug::LogError("Failed to close current menu");
            co_await Engine::NextFrame();
        }
        UIEntity& menu = Open<UserReportMenu>(UI(), Config().Unique<MenuConfigComponent>().UserReport);
        menu.Replace<UserReportState>({EUserReportState::WaitingInput});
        // Without a camera the menu stays open and usable, and the report simply has no picture.
        // The same holds when the photograph comes back empty.
        if (!Cameras::PlayerCamera::Instance) co_return;
        const Vector2Int size{static_cast<int>(Engine::Screen::Width()), static_cast<int>(Engine::Screen::Height())};
        Engine::Pixels photo = Engine::Graphics::Photograph(*Cameras::PlayerCamera::Instance, size);
        if (!photo.Values.empty()) menu.Replace<UserReportScreenshotData>({EncodeJpeg(std::move(photo))});
    }

    Engine::RunningRoutine m_opening;
};

/// A report is a folder below "reports" in the user's data. It is finished even when its menu is closed meanwhile.
struct SubmitUserReportHandler final : CommandHandler<Inputs::SubmitUserReport> {
    // Collects the whole report at once, while the game state and the menu are at hand, and leaves
    // only the writing of the files to Upload.
    void Handle(const Inputs::SubmitUserReport& p_form, const Command&) override {
        UserReport report{p_form.Summary.value_or(""),
                          {{"Platform.Version", Device::Platform() + "." + Device::AppVersion()}},
                          {},
                          {}};
        Files files{{"gamecontextdump.json", DumpOf(Game())}};
        // May be null. The report is then still saved, but without a picture and without anyone to
        // show progress to.
        UIEntity* menu = UI().UniqueEntity<UserReportMenu>();
        if (menu && menu->Has<UserReportScreenshotData>()) {
            // A reference into the component, so the bytes must be copied into files before the
            // component is removed below.
            const std::vector<uint8_t>& picture = menu->Get<UserReportScreenshotData>().ScreenshotData;
            files["screenshot.jpg"].assign(picture.begin(), picture.end());
            report.ScreenshotFrameNumber = Game().Unique<Times::Tick>().Current;
            menu->Remove<UserReportScreenshotData>();
        }
        // Without a chosen category the form sends an empty text, and neither list gets an entry.
        if (!IsEmpty(p_form.Category)) {
            report.Dimensions.push_back({"Category", *p_form.Category});
            report.Fields.push_back({"Category", *p_form.Category});
        }
        if (!IsEmpty(p_form.Description)) report.Fields.push_back({"Description", *p_form.Description});
        AddDiagnostics(report.Fields);
        // Serialised last, because the steps above still add to the report.
        files["report.json"] = ToJson(report);

        JDebug::Log("Send report");
        if (menu) menu->Replace<UserReportState>({EUserReportState::SubmittingUserReport});
        if (!menu) JDebug::LogError("User Report menu cannot be found");
        // The routine outlives this call and the menu may close meanwhile, so it gets a handle
        // that it can test instead of a pointer.
        m_uploads.Start(Upload(std::move(files), menu ? EntityHandle(*menu) : EntityHandle<UIEntity>()));
    }

private:
    // Adds what is known at this moment. A missing player, prediction or traffic figure leaves out
    // its entry, while FramerateInfo is taken for granted.
    void AddDiagnostics(std::vector<NamedValue>& p_fields) const {
        using Networking::Time::PredictionDuration;
        if (const GameEntity* player = LocalPlayerOf(Game())) {
            if (const auto* user = player->TryGet<Users::UserRef>())
                p_fields.push_back({"User ID", user->UserID.value_or("")});
            const Vector3 at = WorldTransformComputer::GetWorldPosition(player);
            p_fields.push_back({"Player World Position", Format("(%.2f, %.2f, %.2f)", at.X, at.Y, at.Z)});
        }
        const FramerateInfo& rates = Game().Unique<FramerateInfo>();
        p_fields.push_back({"Tickrate", Format("Current: %.0f - Target: %.0f", rates.TickRate, rates.TargetTickRate)});
        if (const auto* ahead = Game().TryUnique<PredictionDuration>())
            p_fields.push_back({"Prediction", std::to_string(ahead->Value)});
        if (const auto traffic = Analytics::AnalyticsUtil::RecentTraffic(Role()))
            p_fields.push_back({"Network", "Download: " + std::to_string(traffic->Received) +
                                               "kB↓ - Upload: " + std::to_string(traffic->Sent) + "kB↑"});
        // Only the first endpoint of the group is entered. If it has no address, the text is a
        // colon and the port.
        for (const NetworkEntity& endpoint : Network().GetGroup(AllOf<Networking::NetworkOptions>())) {
            const auto& server = endpoint.Get<Networking::NetworkOptions>();
            p_fields.push_back({"Server Address", server.Address.value_or("") + ":" + std::to_string(server.Port)});
            break;
        }
    }

    /// Writes a file. Returns the error, or an empty text. Any thread.
    static std::string Write(const std::filesystem::path& p_file, const std::string& p_content) try {
        // Does nothing when the folder is already there, so each file can ask for it.
        std::filesystem::create_directories(p_file.parent_path());
        WriteDeviceFile(p_file, p_content);
        return "";
    } catch (const std::system_error& error) {
        // File system errors arrive here as text. An exception of another kind is kept by the
        // future and thrown again by get() in Upload.
        return error.what();
    }

    // Saves the files one after another in a new local folder. The parameters are taken by value
    // because the coroutine goes on after its caller has returned, when references would dangle.
    static Engine::Routine Upload(Files p_files, EntityHandle<UIEntity> p_menu) {
        const std::tm now = LocalTime();
        // The first eight characters of a new GUID keep apart two reports from the same second.
        const auto folder = DeviceFolders::Current->Data / "reports" /
                            Format("%04d-%02d-%02d_%02d%02d%02d_%.8s", now.tm_year + 1900, now.tm_mon + 1, now.tm_mday,
                                   now.tm_hour, now.tm_min, now.tm_sec, Guid::New().ToText().c_str());
        std::string error;
        float written = 0;
        // Goes through the files in the order of their names and stops at the first error. Files
        // written before it stay in the folder.
        for (auto file = p_files.begin(); file != p_files.end() && error.empty(); ++file) {
            // Reports the share finished before this file: with three files 0, 1/3 and 2/3, shown
            // as 0%, 33% and 66%. The end is told by the state and not by 100%. The handle is
            // tested each time, as the menu can close between frames.
            if (p_menu) p_menu.Get()->Replace<UserReportProgress>({written++ / p_files.size()});
            // A thread of its own does the writing, while this routine looks once per frame
            // whether it is done, so the game doesn't stall on the disk. The path and the content
            // are handed to the thread, which shares nothing with the routine.
            std::future<std::string> writing =
                std::async(std::launch::async, Write, folder / file->first, std::move(file->second));
            while (writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) co_await Engine::NextFrame();
            error = writing.get();
        }
        if (error.empty())
            JDebug::Log("Submission result: saved in " + folder.string());
        else
            JDebug::LogError("Submission result: " + error);
        if (p_menu)
            p_menu.Get()->Replace<UserReportState>(
                {error.empty() ? EUserReportState::Submitted : EUserReportState::Error});
    }

    Engine::Routines m_uploads;
};

// Discards the picture when the form is left. There may be none, if the photograph failed or a
// submission has already taken it, hence TryRemove.
struct CancelUserReportHandler final : CommandHandler<Inputs::CancelUserReport> {
    void Handle(const Inputs::CancelUserReport&, const Command&) override {
        UIEntity* menu = UI().UniqueEntity<UserReportMenu>();
        if (menu) menu->TryRemove<UserReportScreenshotData>();
    }
};

class UserReportMenuBtnView final : public ScreenView<> {
    void OnStart() override { SendOnClickOf<Inputs::OpenUserReportMenu>("ReportProblem"); }
};

struct UserReportMenuSettings {
    std::vector<std::string> Categories;  ///< each is the name of a choice, and the text in the report
};
FIELDS(UserReportMenuSettings, Categories)

class UserReportMenuView final : public Engine::ComponentWith<UserReportMenuSettings, ScreenView<>> {
    void OnStart() override {
        // Both buttons do the same: they leave the menu and drop the picture.
        for (const char* button : {"Back", "Cancel"}) {
            SendOnClickOf<BackToPreviousMenu>(button);
            SendOnClickOf<Inputs::CancelUserReport>(button);
        }
        // The category is captured by value, so each button keeps its own text.
        for (const std::string& category : Get().Categories)
            OnClickOf(category, [this, category] { Choose(category); });
        // The fields are read when the button is clicked, so the input carries their latest text.
        OnClickOf("Submit", [this] {
            Send<Inputs::SubmitUserReport>({m_summary->Text(), m_category, m_description->Text()});
        });
    }

    // Makes the toggles exclusive: of A, B and C, choosing B switches B on and the others off.
    // Choosing B again leaves it on.
    void Choose(const std::string& p_category) {
        m_category = p_category;
        for (const std::string& category : Get().Categories)
            PartOf<DrovButtonToggle>(Owner(), category).UpdateState(category == p_category);
    }

    Part<Engine::TextField> m_summary{*this, "Summary"};
    Part<Engine::TextField> m_description{*this, "Description"};
    std::string m_category;
};

struct UserReportStateSettings {
    // Applies after an error as well as after a success.
    Times::Duration SuccessMsgDisplayDuration{90};
};
FIELDS(UserReportStateSettings, SuccessMsgDisplayDuration)

class UserReportStateView final
    : public Engine::ComponentWith<UserReportStateSettings, ScreenView<ViewOf<UIEntity, UserReportState>>> {
    void OnChanged(UIEntity&, const UserReportState& p_state) override {
        using enum EUserReportState;
        // The view needs one part named after each state. Only the part of the current state is
        // active.
        for (const EUserReportState state : {WaitingInput, SubmittingUserReport, Submitted, Error})
            PartOf(Owner(), NameOf(state)).SetActive(state == p_state.ReportState);
        // Only the two final states set a closing time, so the menu never closes by itself while
        // the player is still writing.
        if (p_state.ReportState == Submitted || p_state.ReportState == Error)
            m_closesAt = Engine::GameTime() + Get().SuccessMsgDisplayDuration.Seconds();
    }

    void OnUpdate() override {
        // While the view isn't displayed, a time that has passed is kept, and the menu closes once
        // it is displayed again.
        if (!IsLinked() || !IsDisplayed(&Entity()) || !m_closesAt || Engine::GameTime() < *m_closesAt) return;
        // Cleared before sending, so that the next frames don't send the input again and leave a
        // further menu.
        m_closesAt.reset();
        Send<BackToPreviousMenu>();
    }

    std::optional<double> m_closesAt;
};

class UserReportProgressView final : public ScreenView<ViewOf<UIEntity, UserReportProgress>> {
    void OnChanged(UIEntity&, const UserReportProgress& p_progress) override {
        // The cast cuts off the decimals, so 0.667 becomes 66%.
        m_progress->SetText(std::to_string(static_cast<int>(p_progress.Upload * 100)) + "%");
    }

    Part<Engine::Label> m_progress{*this, "Progress"};
};

}

// Systems and command handlers are named in SCHEDULED lines and views in LISTED lines. A type
// added above needs its matching line here.
SCHEDULED(Reporting::MemoryInfoUpdater)
SCHEDULED(Reporting::CustomMemoryCrashReportMetadataUpdater)
SCHEDULED(Reporting::LocalDumpSystem)
SCHEDULED(Reporting::OpenUserReportMenuHandler)
SCHEDULED(Reporting::SubmitUserReportHandler)
SCHEDULED(Reporting::CancelUserReportHandler)
LISTED(Reporting::LowMemoryWarningView)
LISTED(Reporting::UserReportMenuBtnView)
LISTED(Reporting::UserReportMenuView)
LISTED(Reporting::UserReportStateView)
LISTED(Reporting::UserReportProgressView)
