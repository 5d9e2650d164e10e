/*
 * Lets the player record the camera's picture and choose how, and tells them what became of the
 * recording. The view's controls write straight into the shared RecordingSettings, which are saved
 * when the view is disabled. Its button starts or stops the shared manager, whose state changes
 * come back to the view as a new label. The manager's news goes to a separate system, which turns
 * it into notifications and doesn't need the view.
 */
#include <cstdlib>
#include <cstring>

#include "core/localization/LocalizedLabel.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "engine/render/Camera.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Slider.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/ui/widgets/SliderRow.h"

namespace Drovix::Recording {

/// The button "Video" of the settings, and the "VideoPanel" that it opens.
class CameraRecordingView final : public UI::ScreenView<> {
    // The slider holds an index into this list, not a size. Inserting a size also shifts the
    // fallback index 2 in OnStart, which now means 720.
    static constexpr std::array RESOLUTIONS{256, 512, 720, 1080, 1280, 1920};

    static CameraRecordingManager& Manager() { return CameraRecordingManager::Instance(); }
    static RecordingSettings& Chosen() { return RecordingSettings::Instance(); }

    void OnStart() override {
        OnClickOf("Video", [this] { m_videoPanel->Show(); });
        OnClickOf("VideoPanel/Close", [this] { m_videoPanel->Hide(); });
        OnClickOf("Record", [] {
            Manager().IsRecording() ? Manager().StopRecording()
                                    : Manager().StartRecording(Cameras::PlayerCamera::Instance.Get());
        });
        // A stored 1080 gives index 3. A size that isn't in the list, such as 600, gives 6, the
        // length of the list, and is replaced by index 2 below. Connect applies that at once, so
        // the setting itself becomes 720.
        const size_t size = std::ranges::find(RESOLUTIONS, Chosen().CaptureDimension) - RESOLUTIONS.begin();
        // The last index is 5. A greater one would make RESOLUTIONS.at throw.
        m_resolution.Slider->SetBounds(0, RESOLUTIONS.size() - 1);
        Connect(m_resolution, size < RESOLUTIONS.size() ? static_cast<float>(size) : 2,
                [](int32_t p_index) { return Chosen().CaptureDimension = RESOLUTIONS.at(p_index); });
        Connect(m_frameRate, Chosen().CaptureFrameRate, [](int32_t p_rate) {
            Chosen().CaptureFrameRate = static_cast<float>(p_rate);
            return p_rate;
        });
        Connect("CaptureAudio", Chosen().CaptureAudio);
        Connect("CaptureUI", Chosen().CaptureUI);
        Connect("HideLabels", Chosen().HideLabels);
    }

    /// p_apply returns the number that is shown.
    void Connect(const UI::SliderRow& p_row, float p_value, int32_t (*p_apply)(int32_t)) {
        // The handler keeps a reference to the row, so the row has to be a member of the view and
        // not a temporary. The cast drops any fraction: 29.5 is applied as 29.
        const auto apply = [&p_row, p_apply](float p_to) {
            p_row.Value->SetText(std::to_string(p_apply(static_cast<int32_t>(p_to))));
        };
        p_row.Slider->SetValueWithoutNotify(p_value);
        p_row.Slider->OnValueChanged.Always(apply);
        // Reads the slider again instead of using p_value, so that the text and the setting agree
        // with what the slider really holds.
        apply(p_row.Slider->Value());
    }
    // The handler keeps a reference to the setting, which must therefore outlive the switch. Here
    // it is a field of the shared settings.
    void Connect(std::string_view p_switch, bool& p_setting) {
        PartOf<Engine::Toggle>(Owner(), p_switch).SetOnWithoutNotify(p_setting);
        PartOf<Engine::Toggle>(Owner(), p_switch).OnValueChanged.Always([&p_setting](bool p_isOn) {
            p_setting = p_isOn;
        });
    }

    void OnDisable() override { Chosen().Save(); }

    void Initialize() override {
        // The event tells only of changes, so the label is also set once by hand: a recording may
        // already be running when the view is linked.
        WhileLinked(Manager().OnStateChanged.Subscribe(this, &CameraRecordingView::UpdateLabel));
        UpdateLabel();
    }

    void UpdateLabel() {
        // Saving is asked first, so its term wins if the manager is still recording as well.
        const char* term = Manager().IsSaving()      ? "Settings.VideoSaving"
                           : Manager().IsRecording() ? "Settings.VideoStop"
                                                     : "Settings.VideoStart";
        m_recordText->SetLocalizedString({term});
    }

    UI::SliderRow m_resolution{*this, "Resolution"}, m_frameRate{*this, "FrameRate"};
    Part<Localization::LocalizedLabel> m_recordText{*this, "Record/Text"};
    Part<Engine::CanvasGroup> m_videoPanel{*this, "VideoPanel"};
};

/// This is a system, because the disk may become full long after the menu has closed.
struct RecordingNotifier : DrovSystem {
    void Initialize() {
        m_news = CameraRecordingManager::Instance().OnNews.Subscribe(this, &RecordingNotifier::Notify);
    }
    // With a home of /home/me, the folder /home/me/Videos is shown as ~/Videos. An empty HOME has
    // to be ruled out, because every path starts with an empty text and would get a ~ in front.
    void Notify(std::string p_term, std::string p_folder) {
        // The name of the home folder is often that of a person, and others may watch.
        if (const char* home = std::getenv("HOME"); home && *home && p_folder.starts_with(home))
            p_folder.replace(0, std::strlen(home), "~");
        NotificationsUtil::CreateNotification(UI(), Localization::LocalizedTextProvider::WithTerm({std::move(p_term)})
                                                        .WithLocalVariable("FOLDER", p_folder)
                                                        .GetText());
    }

private:
    JSubscription m_news;
};

}

SCHEDULED(Recording::RecordingNotifier)
LISTED(Recording::CameraRecordingView)
