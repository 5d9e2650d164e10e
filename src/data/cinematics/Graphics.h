// How much the device draws.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Rendering {

// Describes how much is drawn: quality settings, switches for frame rate and visibility, and
// values for drawing many objects with one material. GraphicSettingsConfigComponent holds one
// GraphicSettings for each quality, and the same struct is also a unique game component. The
// switches are empty structs, so their presence is their state. The batch data is nested: an
// updater holds processes, a process holds property arrays, and an array holds groups of four
// floats.
enum class EGraphicQuality : uint8_t { Low = 0, Mid = 1, High = 2 };
VALUES(EGraphicQuality, Low, Mid, High)

struct GraphicSettings {
    // Starts as Low, also inside the high and mid presets of the config, so those have to set
    // their own Quality.
    EGraphicQuality Quality = EGraphicQuality::Low;
    LocalizedString QualityTerm;
    float LoDBias = 0;
    float ShadowDistance = 0;
    float MaxResolutionWidth = 0;  ///< pixels
    float ViewDistance = 0;        ///< a factor
    bool SRPBatching = false;
    bool Fog = false;
    bool Eyecandy = false;
    int32_t TileLoadRange = 0;  ///< tiles of the realm around the player
};
FIELDS(GraphicSettings, Quality, QualityTerm, LoDBias, ShadowDistance, MaxResolutionWidth, ViewDistance, SRPBatching,
       Fog, Eyecandy, TileLoadRange)
COMPONENT(GraphicSettings, .Game = {.Number = 474, .Changed = 581}, .IsUnique = true, .InBackup = true)

struct GraphicSettingsConfigComponent {
    GraphicSettings HighQualitySettings;
    GraphicSettings MidQualitySettings;
    GraphicSettings LowQualitySettings;
    bool RuntimeRenderingDebuggerUI = false;
};
FIELDS(GraphicSettingsConfigComponent, HighQualitySettings, MidQualitySettings, LowQualitySettings,
       RuntimeRenderingDebuggerUI)
COMPONENT(GraphicSettingsConfigComponent, .Config = {42}, .IsUnique = true)

/// The quality is lowered and raised with the frame rate.
struct AdaptativeGraphicsEnabled {};
FIELDS(AdaptativeGraphicsEnabled)
COMPONENT(AdaptativeGraphicsEnabled, .Game = {466}, .IsUnique = true, .InBackup = true)

struct VariableFramerateEnabled {};
FIELDS(VariableFramerateEnabled)
COMPONENT(VariableFramerateEnabled, .Game = {483}, .IsUnique = true, .InBackup = true)

struct SetVariableFramerate {
    // Carries the wanted state and not a flip, so sending the same request twice asks for the same
    // result.
    bool Enabled = false;
};
FIELDS(SetVariableFramerate, Enabled)
COMPONENT(SetVariableFramerate, .Commands = {142})

struct Visible {};
FIELDS(Visible)
COMPONENT(Visible, .Game = {.Number = 484, .Changed = 675, .Removed = 676}, .InBackup = true)

}

namespace Drovix::Rendering::BatchProcessor {

struct MaterialPropertyArray {
    Text Key;
    // Each entry takes four floats, or 16 bytes, even for a property that needs fewer: three
    // entries take 48 bytes.
    std::vector<std::array<float, 4>> Data;
};
FIELDS(MaterialPropertyArray, Key, Data)

/// The values of many objects that are drawn at once with one material.
struct SerializedProcessData {
    Text ProcessKey;
    AssetReference TextureArrayRef;
    AssetReference MaterialRef;
    std::vector<MaterialPropertyArray> PropertyArrays;
};
FIELDS(SerializedProcessData, ProcessKey, TextureArrayRef, MaterialRef, PropertyArrays)

/// An asset: what a realm writes into the materials of its scenery.
struct RuntimeBatchProcessUpdater {
    std::vector<SerializedProcessData> BatchProcesses;
};
FIELDS(RuntimeBatchProcessUpdater, BatchProcesses)

struct BatchProcessLink {
    // Holds texts and not the process data itself; of the four structs in this namespace, only
    // this one has a COMPONENT row.
    std::vector<Text> Processes;
};
FIELDS(BatchProcessLink, Processes)
COMPONENT(BatchProcessLink, .Game = {468}, .InBackup = true)

}
