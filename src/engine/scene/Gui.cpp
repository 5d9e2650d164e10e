/*
 * Works out what a finger would hit at a point, and where a finger must go to hit an element. Both
 * start from the elements that OnScreen gathers, and search from the last to the first, as later
 * ones lie on top. TopmostAt decides about hits, and PointOn tries its points on it, so a covered
 * element isn't offered. ConnectGui hands this to Touches.
 */
#include "engine/ui/Gui.h"

#include <ranges>

#include "engine/input/Screen.h"
#include "engine/input/Touches.h"
#include "engine/ui/Label.h"
#include "engine/ui/Shown.h"
#include "engine/ui/controls/Control.h"
#include "engine/ui/controls/KeyBinding.h"

namespace Drovix::Engine {
namespace {

/// Valid until the next call.
const Shown& OnScreen() {
    static auto& shown = *new Shown;
    shown.IsForTouches = true;
    shown.GatherScreen();
    return shown;
}

Object* TopmostAt(const Shown& p_shown, Vector2 p_position) {
    for (auto element = p_shown.Elements.rbegin(); element != p_shown.Elements.rend(); ++element) {
        const AGraphic* graphic = element->Rect->Parts.Graphic;
        if (!graphic || !graphic->IsEnabled() || !element->BlocksTouches) continue;
        // A quick test with the upright box around the element. For a turned element that box is
        // too large, so the local test below decides.
        if (!BoundsOf(element->Area, graphic->Owner().WorldMatrix()).Contains(p_position)) continue;
        const Vector2 local = element->Rect->ToLocal(p_position);
        if (element->Area.Contains(local) && graphic->Catches(local) &&
            (element->Clip < 0 || p_shown.Clips[element->Clip].Contains(p_position)))
            return &graphic->Owner();
    }
    return nullptr;
}

// An upright box in screen coordinates, cut by the screen and the clip. For a turned element it
// can contain points that miss, which is why PointOn asks TopmostAt.
Rect VisiblePart(const Shown& p_shown, const ShownElement& p_element) {
    Rect part =
        Intersection(BoundsOf(p_element.Area, p_element.Rect->Owner().WorldMatrix()), RectAt({}, Screen::Size()));
    if (p_element.Clip >= 0)
        part = Intersection(part, BoundsOf(p_shown.Clips[p_element.Clip].Area, p_shown.Clips[p_element.Clip].Frame));
    return part;
}

/// A point at which a finger would hit the element: the middle, or another place if something covers that.
std::optional<Vector2> PointOn(const Shown& p_shown, const ShownElement& p_element) {
    const Rect part = VisiblePart(p_shown, p_element);
    // In a part that is 100 wide, the places across are 50, 20 and 80. An element that is free
    // only between these points counts as covered.
    for (const Vector2 share : {Vector2{0.5f, 0.5f}, {0.2f, 0.5f}, {0.8f, 0.5f}, {0.5f, 0.2f}, {0.5f, 0.8f}})
        if (const Vector2 point = MinOf(part) + Times(SizeOf(part), share);
            TopmostAt(p_shown, point) == &p_element.Rect->Owner())
            return point;
    return std::nullopt;
}

/// The element that would get a finger on p_object.
const Object* CatcherOf(const Object& p_object) {
    // A label that lets fingers through passes them to the nearest parent that catches them, like
    // the button it is written on.
    for (const Object* object = &p_object; object; object = object->Parent())
        if (const auto* graphic = object->Find<AGraphic>(); graphic && graphic->Catches({})) return object;
    return nullptr;
}

class Gui final : public IGui {
public:
    Object* ElementAt(Vector2 p_position) override { return Engine::ElementAt(p_position); }

    std::optional<KeyTarget> TargetOf(EKey p_key) override {
        const Shown& shown = OnScreen();
        std::optional<KeyTarget> best;
        std::pair<bool, float> bestRank;
        for (auto element = shown.Elements.rbegin(); element != shown.Elements.rend(); ++element) {
            const auto* binding = element->Rect->Owner().Find<KeyBinding>();
            if (!binding || !binding->IsEnabled() || element->Alpha <= 0) continue;
            if (binding->Get().Key != p_key && binding->Get().Also != p_key) continue;
            const auto point = PointOn(shown, *element);
            if (!point) continue;
            const KeyTarget target{&binding->Owner(), *point, binding->Get().FollowsMouse};
            // A binding that isn't aimed at ends the search, but one found above it still wins.
            if (!binding->Get().IsAimedAt) return best.value_or(target);
            // The smaller rank wins: false comes before true, then the distance to the middle of
            // the screen counts. An interactable element 300 away beats another one 10 away that
            // isn't. On a tie, the upper one stays.
            const std::pair rank{!element->IsInteractable, (*point - Screen::Size() / 2).Length()};
            if (best && rank >= bestRank) continue;
            best = target;
            bestRank = rank;
        }
        return best;
    }
};

}

Object* ElementAt(Vector2 p_screenPosition) { return TopmostAt(OnScreen(), p_screenPosition); }

// Texts that another element covers are listed, too, since TopmostAt isn't asked.
std::vector<VisibleText> VisibleTexts() {
    const Shown& shown = OnScreen();
    std::vector<VisibleText> texts;
    for (const ShownElement& element : shown.Elements) {
        const auto* label = dynamic_cast<const Label*>(element.Rect->Parts.Graphic);
        if (!label || !label->IsEnabled() || element.Alpha * label->GetColor().A <= 0 || label->CharacterCount() == 0)
            continue;
        ShownElement roomy = element;
        roomy.Area = Grown(element.Area, 0.5f);  // a label without size is seen, too
        if (const Rect part = VisiblePart(shown, roomy); part.Width > 0 && part.Height > 0)
            texts.push_back({label->PlainText(), &label->Owner(), element.Rect->WorldRect(), label->Overflows()});
    }
    return texts;
}

std::optional<Touchable> FindTouchable(std::string_view p_textOrName) {
    std::set<const Object*> labelled;
    // The text may stand on a child, so the object that would get the finger is noted. A null
    // among them matches no element.
    for (const VisibleText& text : VisibleTexts())
        if (text.Text == p_textOrName) labelled.insert(CatcherOf(*text.Element));
    // Gathered only now, because VisibleTexts has used the same Shown.
    const Shown& shown = OnScreen();
    for (auto element = shown.Elements.rbegin(); element != shown.Elements.rend(); ++element) {
        Object& object = element->Rect->Owner();
        if (element->Alpha <= 0 || (object.Name() != p_textOrName && !labelled.contains(&object))) continue;
        if (const auto point = PointOn(shown, *element))
            return Touchable{&object, element->Rect->WorldRect(), *point, element->IsInteractable};
    }
    return std::nullopt;
}

void ConnectGui() {
    static Gui gui;
    Touches::SetGui(&gui);
    ConnectControls();
}

}
