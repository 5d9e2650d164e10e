#include "core/math/Numbers.h"
#include "core/views/Listed.h"
#include "engine/input/Touches.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Slider.h"
#include "presentation/audio/AudioSettings.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Audio::UI {

/// The button "Audio" of the settings, and the "AudioPanel" that it opens.
class AudioSettingView final : public Drovix::UI::ScreenView<> {
    struct Row {
        std::string_view Name;
        float AudioSettingsComponent::*Value;
        IntRange AudioConfigComponent::*Range;
        const char* Unit;
    };
    static constexpr Row ROWS[] = {
        {"GameVolume", &AudioSettingsComponent::GameVolume, &AudioConfigComponent::GameVolumeRange, " dB"},
        {"VoiceVolume", &AudioSettingsComponent::VoiceChatVolume, &AudioConfigComponent::VoiceChatVolumeRange, ""},
        {"TeamVolume", &AudioSettingsComponent::TeamAttenuationVolume,
         &AudioConfigComponent::TeamAttenuationVolumeRange, ""},
    };

    void OnStart() override {
        OnClickOf("Audio", [this] { Open(); });
        OnClickOf("AudioPanel/Close", [this] { m_audioPanel->Hide(); });
        for (const Row& row : ROWS)
            SliderOf(row).OnValueChanged.Always([this, &row](float p_value) {
                m_settings.*row.Value = p_value;
                ShowValue(row);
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
        const auto* settings = Role().game.TryUnique<AudioSettingsComponent>();
        m_settings = settings ? *settings : LoadAudioSettings(config);
        for (const Row& row : ROWS) {
            SliderOf(row).SetBounds(static_cast<float>((config.*row.Range).Min),
                                    static_cast<float>((config.*row.Range).Max));
            SliderOf(row).SetValueWithoutNotify(m_settings.*row.Value);
            ShowValue(row);
        }
        m_voiceChat->SetOnWithoutNotify(m_settings.VoiceChatActivated);
        m_radio->SetOnWithoutNotify(m_settings.WalkieTalkieActivated);
        m_audioPanel->Show();
    }

    void Apply() {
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
    void OnDisable() override {
        if (m_isUnsaved) Save();
    }

    Engine::Slider& SliderOf(const Row& p_row) const {
        return PartOf<Engine::Slider>(Owner(), std::string(p_row.Name) + "/Slider");
    }
    void ShowValue(const Row& p_row) {
        PartOf<Engine::Label>(Owner(), std::string(p_row.Name) + "/Value")
            .SetText(std::to_string(ToInteger<int32_t>(m_settings.*p_row.Value)) + p_row.Unit);
    }

    Part<Engine::Toggle> m_voiceChat{*this, "VoiceChat"};
    Part<Engine::Toggle> m_radio{*this, "Radio"};
    Part<Engine::CanvasGroup> m_audioPanel{*this, "AudioPanel"};
    AudioSettingsComponent m_settings;
    bool m_isUnsaved = false;
};

}

LISTED(Audio::UI::AudioSettingView)
