// The HUD: one entity for each of its elements, shown or hidden by a bit of the mask.
#pragma once
#include <cstdint>
#include <vector>

#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::UI {

enum class EHudElement : uint8_t {
    Joystick = 0,
    Jump = 1,
    Debug = 2,
    MuteSelf = 3,
    Exploration = 5,
    Communemotes = 7,
    Minimap = 8,
    Team = 9,
    Polaroid = 10,
    MemoryWarning = 11,
    Settings = 12,
    Emotes = 14,
    RadioState = 15,
};
VALUES(EHudElement, Joystick, Jump, Debug, MuteSelf, Exploration, Communemotes, Minimap, Team, Polaroid, MemoryWarning,
       Settings, Emotes, RadioState)

/// Flags: the bit of an element is 1 << its value.
enum class EHudMask : int32_t {
    Joystick = 1 << 0,
    Jump = 1 << 1,
    Debug = 1 << 2,
    MuteSelf = 1 << 3,
    Exploration = 1 << 5,
    Minimap = 1 << 8,
    Communemotes = 1 << 7,
    Team = 1 << 9,
    Polaroid = 1 << 10,
    MemoryWarning = 1 << 11,
    Settings = 1 << 12,
    Emotes = 1 << 14,
    RadioState = 1 << 15,
};
VALUES(EHudMask, Joystick, Jump, Debug, MuteSelf, Exploration, Minimap, Communemotes, Team, Polaroid, MemoryWarning,
       Settings, Emotes, RadioState)

/// Changes the mask while its entity is displayed. The one with the highest priority is applied last.
struct HudMaskModifier {
    EHudMask ForceShow{};
    EHudMask ForceHide{};
    uint8_t Priority = 0;
};
FIELDS(HudMaskModifier, ForceShow, ForceHide, Priority)
COMPONENT(HudMaskModifier, .Game = {550}, .UI = {172}, .InBackup = true)

struct HudElementComponent {
    EHudElement Value = EHudElement::Joystick;
};
FIELDS(HudElementComponent, Value)
COMPONENT(HudElementComponent, .UI = {170})

/// The elements that are visible in this tick: the default mask, changed by the HudMaskModifiers on screen.
struct HudMaskComponent {
    EHudMask Value{};
};
FIELDS(HudMaskComponent, Value)
COMPONENT(HudMaskComponent, .UI = {171}, .IsUnique = true)

/// Stands on menus and overlays that hide all pins while they are visible.
struct HidePinOverlay {};
FIELDS(HidePinOverlay)
COMPONENT(HidePinOverlay, .UI = {157})

struct HudConfigComponent {
    AssetReference HudTemplate;
    std::vector<AssetReference> HudElements;  ///< a template for each
    EHudMask DefaultHudMask{};
};
FIELDS(HudConfigComponent, HudTemplate, HudElements, DefaultHudMask)
COMPONENT(HudConfigComponent, .Config = {51}, .IsUnique = true)

}

namespace Drovix::Indices {

struct HudElement : One<&UI::HudElementComponent::Value, In::UI> {};

}
