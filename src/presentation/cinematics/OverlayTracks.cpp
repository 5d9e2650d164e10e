// Tracks that write the components of the overlay.
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/cinematics/CinematicUI.h"
#include "data/cinematics/Timeline.h"
#include "presentation/cinematics/Watching.h"

namespace Drovix::Timeline {

using namespace Cinematics::UI;
using Cinematics::ECinematicButtonsBehaviour;
using Drovix::UI::EHorizontalAlignment;
using Drovix::UI::EVerticalAlignment;
using Engine::TimelineClip;

// Turns the clips of a sequence's timeline into components of the shared overlay entity, which the
// overlay and panel views display. Show applies the current clips and Release takes the effect
// back, because the entity is shared by all cinematics. The colour and the bars are two fields of
// the same CinematicUI component, so their tracks change one field each and leave the other alone.
// Text, dialog box, colour and bars are compared with the present value before they are written.
struct CinematicUIControlAsset : TimelineClip {
    ECinematicUIType CinematicUIToShow = ECinematicUIType::None;
    ECinematicButtonsBehaviour ConfirmBehaviour{}, CancelBehaviour{};
    bool CancelButtonVisible = true;
};
DERIVED_FIELDS(CinematicUIControlAsset, TimelineClip, CinematicUIToShow, ConfirmBehaviour, CancelBehaviour,
               CancelButtonVisible)

class CinematicUITrack final : public GameTrack<CinematicUIControlAsset> {
    // Without a clip a default asset is used, whose type None closes the teammates, the objective
    // and the buttons.
    void Show() override { Open(Top() ? *Top() : CinematicUIControlAsset()); }
    void Release() override { Open({}); }

    // Shows at most one of the three panels, because each is compared with the same clip type.
    void Open(const CinematicUIControlAsset& p_clip) const {
        using enum ECinematicUIType;
        Overlay().Set<CinematicUITeammates>(p_clip.CinematicUIToShow == TeammateNames);
        Overlay().Set<CinematicUIObjective>(p_clip.CinematicUIToShow == Objective);
        // Wanted and present, or unwanted and absent: either way nothing is to be done. Beyond
        // this line the two differ, so Remove finds a component and Add finds none.
        if ((p_clip.CinematicUIToShow == Buttons) == Overlay().Has<CinematicUIButtons>()) return;
        if (p_clip.CinematicUIToShow != Buttons) return Overlay().Remove<CinematicUIButtons>();
        Overlay().Add<CinematicUIButtons>(
            {p_clip.ConfirmBehaviour, p_clip.CancelBehaviour, p_clip.CancelButtonVisible});
    }
};

struct DialogBoxControlAsset : TimelineClip {
    LocalizedString DialogText;
    Color DialogTextColor{1, 1, 1, 1};
};
DERIVED_FIELDS(DialogBoxControlAsset, TimelineClip, DialogText, DialogTextColor)

class DialogBoxTrack final : public GameTrack<DialogBoxControlAsset> {
    void Show() override {
        const DialogBoxControlAsset* clip = Top();
        // Between clips the component is removed, which makes the dialog box view play its closing
        // animation.
        if (!clip) return Release();
        Color color = clip->DialogTextColor;
        // The weight replaces the alpha of the clip's colour: at a weight of 0.5 the text has an
        // alpha of 0.5, whatever was authored.
        color.A = WeightOf(*clip);
        Overlay().ReplaceIfDifferent<CinematicUIDialogBox>({clip->DialogText, color});
    }
    void Release() override { Overlay().TryRemove<CinematicUIDialogBox>(); }
};

struct TextControlAsset : TimelineClip {
    LocalizedString Text;
    LocalizedString Name;  ///< the speaker: with a name, the text is a subtitle at the bottom
    EHorizontalAlignment HorizontalAlignment = EHorizontalAlignment::Center;
    EVerticalAlignment VerticalAlignment = EVerticalAlignment::Center;
    // The type needs its namespace here because the member has the same name.
    Drovix::Color Color{1, 1, 1, 1};
    float FontSize = 20;
};
DERIVED_FIELDS(TextControlAsset, TimelineClip, Text, Name, HorizontalAlignment, VerticalAlignment, Color, FontSize)

class TextTrack final : public GameTrack<TextControlAsset> {
    void Show() override {
        const TextControlAsset* clip = Top();
        // The texts are looked up and joined only when another clip comes to the top, not on each
        // call.
        if (std::exchange(m_clip, clip) != clip) m_text = clip ? TextOf(*clip) : CinematicUIText();
        // Starts from the clip's alpha and not from that of m_text, or the weights would pile up.
        // An alpha of 0.8 at weight 0.5 gives 0.4, and gives 0.4 again on the next call.
        if (clip) m_text.Color.A = clip->Color.A * WeightOf(*clip);
        // Without a clip this writes a default text and keeps the component; only Release removes
        // it.
        Overlay().ReplaceIfDifferent(m_text);
    }
    /// Removes the text, because after a skipped sequence it would still be there in the next one.
    void Release() override { Overlay().TryRemove<CinematicUIText>(); }

    // A clip without a name keeps its authored alignment. With a name the alignment is ignored,
    // and the line is centred at the bottom.
    static CinematicUIText TextOf(const TextControlAsset& p_clip) {
        using Localization::LocalizedTextProvider;
        const std::string text = LocalizedTextProvider::WithTerm(p_clip.Text).GetText();
        if (IsEmpty(p_clip.Name.Term))
            return {text, p_clip.HorizontalAlignment, p_clip.VerticalAlignment, p_clip.Color, p_clip.FontSize};
        const std::string name = LocalizedTextProvider::WithTerm(p_clip.Name).GetText();
        // Name and text are variables of a localized term, so the translation decides how they are
        // put together.
        const std::string line = LocalizedTextProvider::WithTerm({"Cinematic.Line"})
                                     .WithLocalVariable("NAME", name)
                                     .WithLocalVariable("TEXT", text)
                                     .GetText();
        return {line, EHorizontalAlignment::Center, EVerticalAlignment::Bot, p_clip.Color, p_clip.FontSize};
    }

    // Only compared, never dereferenced.
    const TextControlAsset* m_clip = nullptr;
    CinematicUIText m_text;
};

struct ScreenColorControlAsset : TimelineClip {
    Color ScreenColor{0, 0, 0, 1};
};
DERIVED_FIELDS(ScreenColorControlAsset, TimelineClip, ScreenColor)

class ScreenColorTrack final : public GameTrack<ScreenColorControlAsset> {
    void Show() override {
        Color color;
        // Overlapping clips contribute by their weights, so a crossfade mixes their colours.
        for (const ScreenColorControlAsset& clip : Clips()) AddShare(color, clip.ScreenColor, WeightOf(clip));
        // In a gap between clips the last colour stays until another clip or Release paints over
        // it.
        if (!Clips().empty()) Paint(color);
    }
    /// Removes the colour, because the next cinematic may have no such track. The overlay's curtain is closed
    /// meanwhile.
    void Release() override { Paint({}); }

    void Paint(Color p_color) const {
        if (Overlay().Get<CinematicUI>().ScreenColor != p_color)
            Overlay().Change<CinematicUI>([&](CinematicUI& p_ui) { p_ui.ScreenColor = p_color; });
    }
};

struct BlackBarsControlAsset : TimelineClip {
    bool BlackBarsEnabled = true;
};
DERIVED_FIELDS(BlackBarsControlAsset, TimelineClip, BlackBarsEnabled)

/// Its settings are used for the whole sequence, wherever its clips are.
class BlackBarsTrack final : public GameTrack<BlackBarsControlAsset> {
    // One clip that disables the bars is enough to switch them off. With no clips at all, all_of
    // returns true and the bars are on.
    void Show() override { Switch(std::ranges::all_of(Clips(), &BlackBarsControlAsset::BlackBarsEnabled)); }
    void Release() override { Switch(false); }

    void Switch(bool p_isOn) const {
        if (Overlay().Get<CinematicUI>().BlackBarsEnabled != p_isOn)
            Overlay().Change<CinematicUI>([&](CinematicUI& p_ui) { p_ui.BlackBarsEnabled = p_isOn; });
    }
};

}

LISTED(Timeline::CinematicUITrack)
LISTED(Timeline::DialogBoxTrack)
LISTED(Timeline::TextTrack)
LISTED(Timeline::ScreenColorTrack)
LISTED(Timeline::BlackBarsTrack)
