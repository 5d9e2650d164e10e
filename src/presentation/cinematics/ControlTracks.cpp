// Tracks with which a sequence controls the game: it can pause itself, open screens, and draw avatars with more detail.
#include "data/cinematics/Timeline.h"

#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "net/inputs/InputService.h"
#include "presentation/cinematics/Watching.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/ui/elements/Opening.h"

namespace Drovix::Timeline {

using namespace Cinematics::Inputs;
using Engine::TimelineClip;
using Rendering::GraphicSettings;

struct CinematicInputControlAsset : TimelineClip {
    ECinematicInputType CinematicInput = ECinematicInputType::None;
};
DERIVED_FIELDS(CinematicInputControlAsset, TimelineClip, CinematicInput)

/// Each clip pauses only once, because the cinematic remembers the last pause from which it was resumed.
class CinematicInputTrack final : public GameTrack<CinematicInputControlAsset> {
    void Show() override {
        const GameEntity* cinematic = Cinematics::PresentCinematic(Client().game);
        const uint32_t now = TimeHelpers::Now(Client());
        if (!cinematic || std::exchange(m_shownTick, now) == now) return;
        if (cinematic->Is<Cinematics::CinematicPlaying>()) return PauseIfDue(*cinematic, now);
        if (const auto* clip = Top(); clip && clip->CinematicInput == ECinematicInputType::Play)
            CreateInput<CinematicResume>(Client(), {cinematic->Get<Id>().Value});
    }

    /// If the client was away during the clip, or stood still, the cinematic goes back to it. Otherwise a new player
    /// would be praised for a name that nobody has asked for.
    void PauseIfDue(const GameEntity& p_cinematic, uint32_t p_now) const {
        const auto* timer = p_cinematic.TryGet<Times::Timer>();
        if (!timer) return;
        const float elapsed = TimeHelpers::GetElapsed(*timer, Client()).Seconds();
        const auto* resumed = p_cinematic.TryGet<Cinematics::CinematicResumed>();
        for (const CinematicInputControlAsset& clip : Clips()) {
            const bool isOver = resumed && IndexOf(clip) <= resumed->PauseId;
            if (clip.CinematicInput != ECinematicInputType::Pause || isOver || elapsed < clip.Start) continue;
            const auto late = Times::Duration::FromSeconds(std::max(elapsed - clip.Start - clip.Seconds / 2, 0.f));
            return CreateInput<CinematicPause>(Client(),
                                               {p_cinematic.Get<Id>().Value, p_now - late.Ticks, IndexOf(clip)});
        }
    }

    uint32_t m_shownTick = 0;
};

struct AvatarsLodControlAsset : TimelineClip {
    float LodBias = 2;
};
DERIVED_FIELDS(AvatarsLodControlAsset, TimelineClip, LodBias)

class AvatarsLodTrack final : public GameTrack<AvatarsLodControlAsset> {
    void Show() override {
        float wanted = 0;
        for (const AvatarsLodControlAsset& clip : Clips())
            if (WeightOf(clip) > 0) wanted = clip.LodBias;
        if (wanted <= 0) return Release();
        SetBias(wanted);
        m_hasChangedIt = true;
    }

    /// Restores the value of the present preset, which may have changed meanwhile.
    void Release() override {
        const auto* settings = Client().game.TryUnique<GraphicSettings>();
        if (std::exchange(m_hasChangedIt, false) && settings)
            SetBias(Rendering::GraphicSettingsUtil::GetGraphicSettings(Client(), settings->Quality).LoDBias);
    }

    void SetBias(float p_bias) const {
        GameEntity* settings = Client().game.UniqueEntity<GraphicSettings>();
        if (settings && settings->Get<GraphicSettings>().LoDBias != p_bias)
            settings->Change<GraphicSettings>([&](GraphicSettings& p_settings) { p_settings.LoDBias = p_bias; });
    }

    bool m_hasChangedIt = false;
};

struct OverlayControlAsset : TimelineClip {
    EOverlayType OverlayToShow = EOverlayType::None;
};
DERIVED_FIELDS(OverlayControlAsset, TimelineClip, OverlayToShow)

/// Outside of its clips it closes the overlay, even if something else has opened it.
class OverlayTrack final : public GameTrack<OverlayControlAsset> {
    using Results = Episodes::UI::EpisodeResultsOverlay;

    void Show() override {
        const GameEntity* player = LocalPlayerOf(Client().game);
        if (!player) return;
        if (!Top([](const auto& p_clip) { return p_clip.OverlayToShow == EOverlayType::EpisodeResults; }))
            return Release();
        UIEntity& overlay =
            UI::Open<Results>(Client().uI, Client().config.Unique<UI::OverlayConfigComponent>().EpisodeResults);
        UI::SetDisplayed(overlay, true);
        UI::ShowEntity(overlay, *player);
    }
    void Release() override { UI::Close<Results>(Client().uI); }
};

struct OnboardingMenuControlAsset : TimelineClip {
    EOnboardingMenu MenuToShow = EOnboardingMenu::None;
};
DERIVED_FIELDS(OnboardingMenuControlAsset, TimelineClip, MenuToShow)

class OnboardingMenuTrack final : public GameTrack<OnboardingMenuControlAsset> {
    void Show() override {
        Ask(Top([](const auto& p_clip) { return p_clip.MenuToShow == EOnboardingMenu::NamePicking; }));
    }
    void Release() override { Ask(false); }

    void Ask(bool p_wantsName) {
        const bool isOpen = Client().uI.HasUnique<Players::UI::ChangeNameMenu>();
        // It asks until the menu is there. After a lost connection the sequence starts anew while the menu of the old
        // one closes, and a request in that tick has no effect.
        if (p_wantsName && !isOpen) CreateInput<Players::UI::Inputs::OpenChangeNameMenu>(Client());
        if (std::exchange(m_wantsName, p_wantsName) && !p_wantsName && isOpen)
            CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Client());
    }

    bool m_wantsName = false;
};

}

LISTED(Timeline::CinematicInputTrack)
LISTED(Timeline::AvatarsLodTrack)
LISTED(Timeline::OverlayTrack)
LISTED(Timeline::OnboardingMenuTrack)
