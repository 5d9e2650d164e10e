// The light of the scene. The values on the entity with the Sun are drawn. Values of other entities are copied onto it.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Ref.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class Material;
}

namespace Drovix::Rendering {

struct Light {
    Drovix::Color Color;
    float Intensity = 0;
};
FIELDS(Light, Color, Intensity)
COMPONENT(Light, .Game = {.Number = 476, .Changed = 613}, .InBackup = true)

struct Fog {
    Color TopColor;
    Color BottomColor;
    Vector2 DepthRange;  ///< where it starts and where it hides everything
    Vector2 HeightRange;
};
FIELDS(Fog, TopColor, BottomColor, DepthRange, HeightRange)
COMPONENT(Fog, .Game = {.Number = 473, .Changed = 91}, .InBackup = true)

struct Ambient {
    Color Sky;
    Color Equator;
    Color Ground;
};
FIELDS(Ambient, Sky, Equator, Ground)
COMPONENT(Ambient, .Game = {.Number = 467, .Changed = 26}, .InBackup = true)

// The skies hold materials, which only this process knows: they are not in backups.

struct Skybox {
    Engine::Ref<Engine::Material> Material;
    AssetReference Authored;  ///< a material of the content, which is used while there is no other
};
FIELDS(Skybox, Material, Authored)
COMPONENT(Skybox, .Game = {.Number = 479, .Changed = 650, .Removed = 651})

struct SkyboxTransition {
    Engine::Ref<Engine::Material> Source;
    Engine::Ref<Engine::Material> Target;
    float Progress = 0;  ///< 1: only the target is seen
};
FIELDS(SkyboxTransition, Source, Target, Progress)
COMPONENT(SkyboxTransition, .Game = {.Number = 481, .Changed = 652, .Removed = 653})

/// A copy of a sky that belongs only to this entity, and ends with it.
struct SkyboxMaterialInstance {
    Engine::Ref<Engine::Material> Material;
};
FIELDS(SkyboxMaterialInstance, Material)
COMPONENT(SkyboxMaterialInstance, .Game = {480})

struct Wind {
    float Frequency = 0;  ///< of a whole wave, each frame
    float Amplitude = 0;
};
FIELDS(Wind, Frequency, Amplitude)
COMPONENT(Wind, .Game = {.Number = 485, .Changed = 698}, .InBackup = true)

/// Stands on a light whose values are copied to another light.
struct CopyLightingComponents {
    uint32_t TargetId = 0;
    bool DestroyEntity = false;
};
FIELDS(CopyLightingComponents, TargetId, DestroyEntity)
COMPONENT(CopyLightingComponents, .Game = {470}, .InBackup = true)

struct Sun {};
FIELDS(Sun)
COMPONENT(Sun, .Game = {482}, .IsUnique = true, .InBackup = true)
struct HQLight {};
FIELDS(HQLight)
COMPONENT(HQLight, .Game = {475}, .IsUnique = true, .InBackup = true)
struct ExplorationLight {};
FIELDS(ExplorationLight)
COMPONENT(ExplorationLight, .Game = {472}, .IsUnique = true, .InBackup = true)
/// The sun's values before something else took it over.
struct CachedSun {};
FIELDS(CachedSun)
COMPONENT(CachedSun, .Game = {469}, .IsUnique = true, .InBackup = true)
struct CurrentLightCycle {};
FIELDS(CurrentLightCycle)
COMPONENT(CurrentLightCycle, .Game = {471}, .IsUnique = true, .InBackup = true)

/// Something else drives the sun: neither headquarters nor exploration may set it.
struct PreventLightingComputation {};
FIELDS(PreventLightingComputation)
COMPONENT(PreventLightingComputation, .Game = {478}, .IsUnique = true, .InBackup = true)

struct LightingZone {};
FIELDS(LightingZone)
COMPONENT(LightingZone, .Game = {477}, .Key = 174, .InBackup = true)

struct AmbientConfigComponent {
    AssetReference SunTemplate;
    AssetReference HQLightTemplate;
    AssetReference ExplorationLightTemplate;
    float WindAmplitude = 0;
    float WindFrequency = 0;
};
FIELDS(AmbientConfigComponent, SunTemplate, HQLightTemplate, ExplorationLightTemplate, WindAmplitude, WindFrequency)
COMPONENT(AmbientConfigComponent, .Config = {41}, .IsUnique = true)

}
