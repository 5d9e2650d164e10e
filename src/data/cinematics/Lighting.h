// The light of the scene. The values of the entity with the Sun are what is drawn; others are copied onto it.
#pragma once
#include <cstdint>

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

struct Fog {
    Color TopColor;
    Color BottomColor;
    Vector2 DepthRange;  ///< where it starts and where it hides everything
    Vector2 HeightRange;
};
FIELDS(Fog, TopColor, BottomColor, DepthRange, HeightRange)

struct Ambient {
    Color Sky;
    Color Equator;
    Color Ground;
};
FIELDS(Ambient, Sky, Equator, Ground)

struct Skybox {
    Engine::Ref<Engine::Material> Material;
    AssetReference Authored;  ///< a material of the content, while there is no other
};
FIELDS(Skybox, Material, Authored)

struct SkyboxTransition {
    Engine::Ref<Engine::Material> Source;
    Engine::Ref<Engine::Material> Target;
    float Progress = 0;  ///< 1: only the target is seen
};
FIELDS(SkyboxTransition, Source, Target, Progress)

/// A copy of a sky that belongs to this entity alone, and goes with it.
struct SkyboxMaterialInstance {
    Engine::Ref<Engine::Material> Material;
};
FIELDS(SkyboxMaterialInstance, Material)

struct Wind {
    float Frequency = 0;  ///< of a whole wave, each frame
    float Amplitude = 0;
};
FIELDS(Wind, Frequency, Amplitude)

/// On a light: it gives its values to another one.
struct CopyLightingComponents {
    uint32_t TargetId = 0;
    bool DestroyEntity = false;
};
FIELDS(CopyLightingComponents, TargetId, DestroyEntity)

struct Sun {};
FIELDS(Sun)
struct HQLight {};
FIELDS(HQLight)
struct ExplorationLight {};
FIELDS(ExplorationLight)
/// What the sun was like before something took it over.
struct CachedSun {};
FIELDS(CachedSun)
struct CurrentLightCycle {};
FIELDS(CurrentLightCycle)

/// Something else drives the sun: neither headquarters nor exploration may set it.
struct PreventLightingComputation {};
FIELDS(PreventLightingComputation)

struct LightingZone {};
FIELDS(LightingZone)

struct AmbientConfigComponent {
    AssetReference SunTemplate;
    AssetReference HQLightTemplate;
    AssetReference ExplorationLightTemplate;
    float WindAmplitude = 0;
    float WindFrequency = 0;
};
FIELDS(AmbientConfigComponent, SunTemplate, HQLightTemplate, ExplorationLightTemplate, WindAmplitude, WindFrequency)

// The skies hold materials, which only this process knows: they are not in backups.
IN_BACKUP(Light, Fog, Ambient, Wind, CopyLightingComponents, Sun, HQLight, ExplorationLight, CachedSun)
IN_BACKUP(CurrentLightCycle, PreventLightingComputation, LightingZone)

}
