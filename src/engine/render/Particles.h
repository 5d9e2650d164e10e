// Sparks, smoke and dust: soft discs, or pictures, that face the camera.
//
//     "ParticleSystem": {"Burst": 20, "Speed": [2, 5], "Spread": 60, "Gravity": 9.8, "EndColor": "#ff8f2e00"}
#pragma once
#include <random>

#include "engine/render/QuadRenderers.h"

namespace Drovix::Engine {

/// Each Vector2 is a range: the least and the greatest value.
struct ParticleSettings {
    MaterialReference Material;
    bool PlayOnEnable = true;
    float Duration = 0;  ///< seconds of emitting; 0: until Stop
    float Rate = 0;      ///< particles a second
    int32_t Burst = 0;   ///< particles at the start, all at once
    int32_t MaxParticles = 256;
    float Radius = 0;    ///< of the ball in which particles appear
    float Spread = 180;  ///< degrees from the object's up axis
    Vector2 Speed{1, 1}, Lifetime{1, 1}, Size{0.2f, 0.2f};
    float EndScale = 1;
    float Gravity = 0;
    float Drag = 0;  ///< share of the speed that is lost in a second
    Color StartColor = WHITE, EndColor{1, 1, 1, 0};
    float Stretch = 0;           ///< above 0: a particle is a streak, as long as its way in that many seconds
    bool IsTurned = false;       ///< each particle by an angle of its own
    bool FollowsObject = false;  ///< for the flash at the muzzle of somebody who runs
    int32_t Order = 0;           ///< a higher order is drawn over other transparent things: fire over its smoke
    bool IsInFront = false;      ///< drawn before the world, like the hand that holds their object
};
FIELDS(ParticleSettings, Material, PlayOnEnable, Duration, Rate, Burst, MaxParticles, Radius, Spread, Speed, Lifetime,
       Size, EndScale, Gravity, Drag, StartColor, EndColor, Stretch, IsTurned, FollowsObject, Order, IsInFront)

/// Particles start at the object. They then move in the world and no longer follow it, unless the settings say so.
class ParticleSystem final : public AQuadRenderer<ParticleSettings> {
public:
    ParticleSystem(ParticleSettings p_settings = {}) : AQuadRenderer(std::move(p_settings), "DISC") {}

    void Play();
    void Stop() { m_isEmitting = false; }  ///< particles that are there live on
    void Clear() { m_particles.clear(); }
    bool IsPlaying() const { return m_isEmitting || !m_particles.empty(); }
    size_t Count() const { return m_particles.size(); }

    void AddTo(DrawList& p_list) override;

private:
    struct Particle {
        Vector3 Position, Velocity;
        float Age, Lifetime, Size, Angle;
    };
    void OnEnable() override;
    void OnDisable() override;
    void OnLateUpdate() override;
    void Emit();
    float Between(Vector2 p_range);

    std::vector<Particle> m_particles;
    std::minstd_rand m_random{std::random_device()()};  // the game's own random numbers must not depend on pictures
    bool m_isEmitting = false;
    double m_start = 0, m_lastUpdate = 0;
    float m_due = 0;
    Vector3 m_lastPlace;
};

}
