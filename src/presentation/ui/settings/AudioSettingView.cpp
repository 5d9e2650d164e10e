/*
 * Lets the player change the sound settings and hear the result at once. Opening the panel copies
 * the present settings into m_settings and from there into the controls. Each control then writes
 * its value back to m_settings, which is applied to the game as a whole. Switches are saved
 * immediately, while sliders only mark the settings as unsaved, to be written by OnUpdate or
 * OnDisable.
 */
#include "core/localization/NumberText.h"
#include "core/math/Numbers.h"
#include "core/views/Listed.h"
#include "engine/input/Touches.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Slider.h"
#include "presentation/audio/AudioSettings.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/ui/widgets/SliderRow.h"

namespace Drovix::Audio::UI {

/// The button "Audio" of the settings, and the "AudioPanel" that it opens.
class AudioSettingView final : public Drovix::UI::ScreenView<> {
    // Ties a slider to its setting and to the configured range through member pointers, so that
    // the same loops serve all rows.
    struct Row {
        std::string_view Name;
        float AudioSettingsComponent::*Value;
        IntRange AudioConfigComponent::*Range;
        bool IsShare;  ///< shown in percent: nobody expects that 0 decibels are the loudest
    };
    // The order matters: MakeRows follows it, and one index is used for both ROWS and m_rows.
    static constexpr Row ROWS[] = {
        {"GameVolume", &AudioSettingsComponent::GameVolume, &AudioConfigComponent::GameVolumeRange, true},
        {"VoiceVolume", &AudioSettingsComponent::VoiceChatVolume, &AudioConfigComponent::VoiceChatVolumeRange, true},
        {"TeamVolume", &AudioSettingsComponent::TeamAttenuationVolume,
         &AudioConfigComponent::TeamAttenuationVolumeRange, false},
    };

    void OnStart() override {
        OnClickOf("Audio", [this] { Open(); });
        OnClickOf("AudioPanel/Close", [this] { m_audioPanel->Hide(); });
        for (size_t i = 0; i < m_rows.size(); ++i)
            m_rows[i].Slider->OnValueChanged.Always([this, i](float p_value) {
                // The new value has to be stored first, because ShowValue and Apply both read it
                // from m_settings.
                m_settings.*ROWS[i].Value = p_value;
                ShowValue(i);
                Apply();
                m_isUnsaved = true;
            });
        m_voiceChat->OnValueChanged.Always([this](bool p_isOn) {
            m_settings.VoiceChatActivated = p_isOn;
            Apply();
            Save();
        });
        m_radio->OnValueChanged.Always([this](bool p_isOn) {
            m_settings.WalkieTalkieActivated = p_isOn;
            Apply();
            Save();
        });
    }

    void Open() {
        const auto& config = Role().config.Unique<AudioConfigComponent>();
        // The settings in the game come first, as they may be newer than the saved ones. Loading
        // is only for when the game has none yet.
        const auto* settings = Role().game.TryUnique<AudioSettingsComponent>();
        m_settings = settings ? *settings : LoadAudioSettings(config);
        for (size_t i = 0; i < m_rows.size(); ++i) {
            const IntRange& range = config.*ROWS[i].Range;
            // The bounds have to be set before ShowValue, which reckons the percentage from them.
            // The value is set without notice, or opening the panel would count as a change and
            // cause a save.
            m_rows[i].Slider->SetBounds(static_cast<float>(range.Min), static_cast<float>(range.Max));
            m_rows[i].Slider->SetValueWithoutNotify(m_settings.*ROWS[i].Value);
            ShowValue(i);
        }
        m_voiceChat->SetOnWithoutNotify(m_settings.VoiceChatActivated);
        m_radio->SetOnWithoutNotify(m_settings.WalkieTalkieActivated);
        m_audioPanel->Show();
    }

    void Apply() {
        // Without a link, the change stays in m_settings and can still be saved.
        if (IsLinked()) Role().game.ReplaceUnique(m_settings);
    }
    void Save() {
        SaveAudioSettings(m_settings);
        m_isUnsaved = false;
    }
    /// Writes the settings some time after the last movement of a slider, not in each frame: writing to a busy disk can
    /// take longer than a tick.
    void OnUpdate() override {
        if (m_isUnsaved && Engine::Touches::Fingers().empty()) Save();
    }
    // The panel may close while a finger is still down, and then OnUpdate would have no more
    // chance to save.
    void OnDisable() override {
        if (m_isUnsaved) Save();
    }

    // Runs while the view is being constructed, so it mustn't read members declared after m_rows.
    Drovix::UI::SliderRows MakeRows() {
        Drovix::UI::SliderRows rows;
        for (const Row& row : ROWS) rows.emplace_back(*this, std::string(row.Name));
        return rows;
    }
    // A share is the way covered between the bounds: with bounds of -40 and 0, a value of -10
    // gives 30 / 40 * 100, shown as 75%. Other rows show the value itself.
    void ShowValue(size_t p_row) const {
        const float value = m_settings.*ROWS[p_row].Value;
        const Engine::SliderSettings& track = m_rows[p_row].Slider->Get();
        m_rows[p_row].Value->SetText(
            ROWS[p_row].IsShare
                ? Localization::NumberText(
                      std::to_string(ToInteger<int32_t>((value - track.Min) / (track.Max - track.Min) * 100)) + "%")
                : std::to_string(ToInteger<int32_t>(value)));
    }

    Drovix::UI::SliderRows m_rows = MakeRows();
    Part<Engine::Toggle> m_voiceChat{*this, "VoiceChat"};
    Part<Engine::Toggle> m_radio{*this, "Radio"};
    Part<Engine::CanvasGroup> m_audioPanel{*this, "AudioPanel"};
    AudioSettingsComponent m_settings;
    bool m_isUnsaved = false;
};

}

LISTED(Audio::UI::AudioSettingView)
