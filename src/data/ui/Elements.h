// The interface is a tree of UI entities: the root, a group for each layer, and the elements in it.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Ref.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class Material;
}

namespace Drovix::UI {

/// The layers of the screen. Drawn from back to front: Background, Hud, Pins, Overlay, Menus, Foreground.
enum class EUIGroup : uint8_t { Background = 0, Hud = 1, Overlay = 2, Menus = 3, Foreground = 4, Pins = 5 };
VALUES(EUIGroup, Background, Hud, Overlay, Menus, Foreground, Pins)

struct UIRoot {};
FIELDS(UIRoot)
COMPONENT(UIRoot, .UI = {198}, .IsUnique = true)

/// Stands on the entity that holds all elements of a layer. Each layer has one.
struct UIGroup {
    EUIGroup Group = EUIGroup::Background;
};
FIELDS(UIGroup, Group)
COMPONENT(UIGroup, .UI = {197})

struct UIElement {
    EUIGroup UIGroup = EUIGroup::Background;
    uint8_t Priority = 0;  ///< the higher one is drawn over the others of its layer
};
FIELDS(UIElement, UIGroup, Priority)
COMPONENT(UIElement, .UI = {.Number = 196, .Changed = 264})

/// This is the only way in which systems show and hide an entity.
struct Displayable {
    bool IsVisible = false;
};
FIELDS(Displayable, IsVisible)
COMPONENT(Displayable, .UI = {.Number = 155, .Changed = 30})

struct Highlighted {};
FIELDS(Highlighted)
COMPONENT(Highlighted, .UI = {.Number = 158, .Changed = 211, .Removed = 212})

/// The game entity that this element shows. Views of game entities on its object are linked to that entity.
struct GameEntityRef {
    uint32_t EntityId = 0;
};
FIELDS(GameEntityRef, EntityId)
COMPONENT(GameEntityRef, .UI = {.Number = 156, .Changed = 208, .Removed = 209})

/// The card that this element shows. Views of cards on its object are linked to that card.
struct CardsEntityRef {
    uint32_t CardId = 0;
};
FIELDS(CardsEntityRef, CardId)
COMPONENT(CardsEntityRef, .UI = {.Number = 152, .Changed = 6, .Removed = 7})

/// The element's GameEntityRef always names the local player.
struct LinkToLocalPlayer {};
FIELDS(LinkToLocalPlayer)
COMPONENT(LinkToLocalPlayer, .UI = {179})

struct UIConfigComponent {
    AssetReference RootTemplate;
    AssetReference GroupTemplate;
    Text UILayer;  ///< the engine layer of all objects of the interface
};
FIELDS(UIConfigComponent, RootTemplate, GroupTemplate, UILayer)
COMPONENT(UIConfigComponent, .Config = {57}, .IsUnique = true)

/// The overlay with effects that cover the whole screen: ScreenFade, Vigneting.
struct ScreenEffectOverlay {};
FIELDS(ScreenEffectOverlay)
COMPONENT(ScreenEffectOverlay, .UI = {193}, .IsUnique = true)

struct ScreenFade {
    Times::Duration Duration;
    Drovix::Color Color;
};
FIELDS(ScreenFade, Duration, Color)
COMPONENT(ScreenFade, .UI = {.Number = 194, .Changed = 257, .Removed = 258})

struct Vigneting {
    float Alpha = 0;
};
FIELDS(Vigneting, Alpha)
COMPONENT(Vigneting, .UI = {.Number = 199, .Changed = 276, .Removed = 277})

}

namespace Drovix::UI::Avatars {

struct AvatarPlaceOverlay {};
FIELDS(AvatarPlaceOverlay)
COMPONENT(AvatarPlaceOverlay, .UI = {151}, .IsUnique = true)

}

namespace Drovix::UI3D {

/// The materials of panels that stand in the world.
struct UI3DConfigComponent {
    Engine::Ref<Engine::Material> ImageDefaultMat;
    Engine::Ref<Engine::Material> ImageTwosidedMat;
    Engine::Ref<Engine::Material> TextDefaultMat;
    Engine::Ref<Engine::Material> TextTwosidedMat;
    Engine::Ref<Engine::Material> TextMaskedDefaultMat;
    Engine::Ref<Engine::Material> TextMaskedTwosidedMat;
};
FIELDS(UI3DConfigComponent, ImageDefaultMat, ImageTwosidedMat, TextDefaultMat, TextTwosidedMat, TextMaskedDefaultMat,
       TextMaskedTwosidedMat)
COMPONENT(UI3DConfigComponent, .Config = {58}, .IsUnique = true)

}

namespace Drovix::Indices {

struct UIGroup : One<&UI::UIGroup::Group, In::UI> {};

}
