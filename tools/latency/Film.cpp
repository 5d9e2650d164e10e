/*
 * Reads the window's pictures and follows the signs above players to find names that blink or
 * cover each other. Take runs once for each picture: it keeps the first pictures, notes for each
 * part of a sign when it appeared or vanished, and adds up the overlaps. Finish then saves the
 * pictures and looks for changes that follow each other within a second. The two share the map of
 * parts, whose entries outlive the objects on the screen.
 */
#include "tools/latency/Film.h"

#include <epoxy/gl.h>

#include <algorithm>

#include "core/base/Format.h"
#include "core/components/ViewComponents.h"
#include "data/ui/Elements.h"
#include "data/ui/Pins.h"
#include "engine/Loop.h"
#include "engine/Part.h"
#include "engine/input/Screen.h"
#include "engine/ui/Canvas.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::Crowd {

static Engine::Pixels PixelsOfWindow() {
    const auto width = static_cast<int32_t>(Engine::Screen::Width()),
               height = static_cast<int32_t>(Engine::Screen::Height());
    Engine::Pixels picture(width, height), turned = picture;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, turned.Values.data());
    for (int32_t row = 0; row < height; ++row)
        for (int32_t x = 0; x < width; ++x) {
            // OpenGL gives the lowest row first and a PNG begins with the highest, so of three
            // rows, row 0 comes from row 2.
            picture.At(x, row) = turned.At(x, height - 1 - row);
            // Whatever alpha the window holds would make the saved picture transparent.
            picture.At(x, row).A = 255;
        }
    return picture;
}

void Film::Take() {
    constexpr size_t PICTURES = 30;
    // Only the first 30 are kept, since each is a whole window in memory. The changes are noted
    // for as long as Take is called.
    if (m_pictures.size() < PICTURES) m_pictures.push_back(PixelsOfWindow());
    constexpr float EDGE = 10;  // pixels. There, a name goes out of the picture with its person, and doesn't blink
    const Rect screen = Engine::Grown(Engine::RectAt(Vector2(), Engine::Screen::Size()), -EDGE);
    struct Drawn {
        Rect Place;
        size_t Order;
    };
    std::vector<Drawn> names, signs;
    for (const UIEntity& pin :
         m_client.uI.GetGroup(AllOf<Pins::PinText, UI::GameEntityRef, Views::ViewPrefabInstance>())) {
        Engine::Object* const root = pin.Get<Views::ViewPrefabInstance>().Instance.Get();
        if (!root) continue;
        for (const char* name : {"UserName", "Level", "Triangle"}) {
            const Engine::Object* object = Engine::FindPart(*root, name);
            if (!object) continue;
            const bool isShown = Engine::IsVisible(*object);
            const Rect place = object->Find<Engine::RectTransform>()->WorldRect();
            const bool isInPicture = screen.Contains(Engine::CenterOf(place));  // nobody sees what changes beside it
            // The key is the part and the entity, such as "Level of 17", so a sign that is built
            // anew for the same entity goes on with its old history.
            Part& part = m_parts[Format("%s of %u", name, pin.Get<UI::GameEntityRef>().EntityId)];
            part.LookedAtIn = Engine::FrameCount();
            // Both pictures must have the part inside the edge. A new part begins outside, so its
            // first appearance is no change.
            if (part.IsInPicture && isInPicture && part.IsShown != isShown)
                part.ChangedAt.push_back(Engine::GameTime());
            part.IsInPicture = isInPicture;
            part.IsShown = isShown;
            if (!isShown || !isInPicture) continue;
            if (object->Name() == "UserName") names.push_back({place, root->SiblingIndex()});
            if (object->Name() == "Triangle")  // its corners are empty
                signs.push_back({Engine::Grown(place, -place.Width / 4), root->SiblingIndex()});
        }
    }
    // Parts that the loop above didn't reach in this frame have lost their object. If they were
    // shown in the picture until now, that counts as vanishing.
    for (auto& [name, part] : m_parts) {
        if (part.LookedAtIn == Engine::FrameCount() || !part.IsShown || !part.IsInPicture) continue;
        part.IsShown = false;  // the whole sign is gone
        part.ChangedAt.push_back(Engine::GameTime());
    }
    const auto lies = [&](const Drawn& p_part) {
        return std::ranges::any_of(names, [&](const Drawn& p_name) {
            // A sibling with a higher index is drawn later and so lies on top. The strict
            // comparison also keeps a name from lying on itself.
            return p_name.Order < p_part.Order && p_name.Place.Overlaps(p_part.Place);
        });
    };
    m_names += names.size();
    m_signsOnNames += std::ranges::count_if(signs, lies);
    m_namesOnNames += std::ranges::count_if(names, lies);
}

void Film::Finish() const {
    for (size_t i = 0; i < m_pictures.size(); ++i) Engine::SavePng(m_pictures[i], m_folder / Format("%02zu.png", i));
    size_t changes = 0, blinks = 0;
    for (const auto& [name, part] : m_parts) {
        changes += part.ChangedAt.size();
        // Compares neighbouring changes: at 1.0, 1.2 and 3.0 s, only the step of 0.2 s counts as a
        // blink.
        for (size_t i = 1; i < part.ChangedAt.size(); ++i) {
            const double seconds = part.ChangedAt[i] - part.ChangedAt[i - 1];
            if (seconds >= 1) continue;
            ++blinks;
            std::printf("  %s changed twice in %.2f s, at %.2f\n", name.c_str(), seconds, part.ChangedAt[i]);
        }
    }
    std::printf("Names: %zu parts, which changed %zu times, %zu of them again within a second\n", m_parts.size(),
                changes, blinks);
    std::printf("In all pictures: %zu names, on which %zu small signs and %zu names lay\n", m_names, m_signsOnNames,
                m_namesOnNames);
}

}
