/*
 * Simulates particles on the CPU and draws them as quads that face the camera. Play sets the
 * clocks and the burst, OnLateUpdate ages, moves and removes particles and then emits new ones,
 * and AddTo turns those present into quads without changing them. Emission runs on m_due, a count
 * with a fraction that carries over from frame to frame. Stop ends only the emission, so updates
 * go on until the last particle has died.
 */
#include "engine/render/Particles.h"

#include <algorithm>
#include <utility>

#include "engine/Loop.h"

namespace Drovix::Engine {

void ParticleSystem::Play() {
    m_isEmitting = true;
    // Without the reset of m_lastUpdate, the first update would count the idle time before Play as
    // elapsed.
    m_start = m_lastUpdate = GameTime();
    // The burst comes in the next late update: the code that makes the object must place it first.
    m_due = static_cast<float>(Get().Burst);
}

void ParticleSystem::OnEnable() {
    AQuadRenderer::OnEnable();
    if (Get().PlayOnEnable) Play();
}

void ParticleSystem::OnDisable() {
    AQuadRenderer::OnDisable();
    Stop();
    Clear();
}

void ParticleSystem::OnLateUpdate() {
    if (!IsPlaying()) return;
    const ParticleSettings& settings = Get();
    const auto elapsed = static_cast<float>(GameTime() - std::exchange(m_lastUpdate, GameTime()));
    // After a pause m_lastPlace is out of date, but by then no particle is left that the jump
    // could move.
    const Vector3 place = Owner().WorldPosition(), moved = place - std::exchange(m_lastPlace, place);
    for (Particle& particle : m_particles) {
        if (settings.FollowsObject) particle.Position += moved;
        particle.Age += elapsed;
        // The exponential makes drag independent of the frame rate: at Drag 1, about 37% of the
        // speed is left after a second, in however many frames.
        particle.Velocity =
            (particle.Velocity - UP * (settings.Gravity * elapsed)) * std::exp(-settings.Drag * elapsed);
        particle.Position = particle.Position + particle.Velocity * elapsed;
    }
    std::erase_if(m_particles, [](const Particle& p_one) { return p_one.Age >= p_one.Lifetime; });
    if (IsHidden(Owner().Scene())) Stop();
    if (!m_isEmitting) return;
    // The dead must be erased before this, as their places count as free. At Rate 30 and 60 frames
    // a second, m_due grows by 0.5, so every second frame emits one. What exceeds the room is
    // dropped, not saved: with 250 of 256 alive, a burst of 20 gives 6.
    m_due =
        std::min(m_due + settings.Rate * elapsed, static_cast<float>(settings.MaxParticles - std::ssize(m_particles)));
    for (; m_due >= 1; --m_due) Emit();
    if (settings.Rate <= 0 || (settings.Duration > 0 && GameTime() - m_start >= settings.Duration)) Stop();
}

float ParticleSystem::Between(Vector2 p_range) {
    return Lerp(p_range.X, p_range.Y, std::generate_canonical<float, 24>(m_random));
}

void ParticleSystem::Emit() {
    const auto direction = [this](float p_spread) {
        // An even choice of the height, not of the angle, spreads directions evenly over the cap.
        // Spread 60 gives heights from 0.5 to 1, and 180 the whole sphere.
        const float up = Between({std::cos(p_spread * DEGREES_TO_RADIANS), 1}), around = Between({0, 2 * PI});
        const float aside = std::sqrt(std::max(0.0f, 1 - up * up));
        return Vector3{aside * std::cos(around), up, aside * std::sin(around)};
    };
    const ParticleSettings& settings = Get();
    m_particles.push_back({Owner().WorldPosition() + direction(180) * Between({0, settings.Radius}),
                           Owner().WorldRotation() * direction(settings.Spread) * Between(settings.Speed), 0,
                           Between(settings.Lifetime), Between(settings.Size),
                           settings.IsTurned ? Between({0, 2 * PI}) : 0});
}

/// The opacity of a particle. Right before the eye, smoke would hide the whole view.
static float OpacityBefore(const Matrix& p_eye, Vector3 p_place, float p_half) {
    constexpr float LARGEST = 0.6f, LARGEST_CLEAR = 0.3f;  // of p_half, as a share of the distance
    const float size = p_half / std::max(Distance(p_eye.Position, p_place), 0.01f);
    // Half a size of 0.5 at distance 1 gives (0.6 - 0.5) / 0.3, an opacity of about 0.33.
    return Clamp((LARGEST - size) / (LARGEST - LARGEST_CLEAR), 0, 1);
}

void ParticleSystem::AddTo(DrawList& p_list) {
    if (m_particles.empty() || p_list.IsForShadows()) return;
    if (Get().IsInFront) p_list.PutInFront();
    const Matrix& eye = p_list.View().Pose;
    Vertex* corners =
        p_list.AddQuads(m_particles.size(), *SharedMaterial(), nullptr, {m_particles[0].Position, Get().Order}).data();
    for (const Particle& particle : m_particles) {
        const float age = particle.Lifetime > 0 ? particle.Age / particle.Lifetime : 1;
        const float half = particle.Size * Lerp(1, Get().EndScale, age) / 2;
        const Vector2 way = Vector2{Dot(particle.Velocity, eye.X), Dot(particle.Velocity, eye.Y)} * Get().Stretch;
        const float length = way.Length();
        // A particle without visible motion, or with Stretch 0, has no way to follow and takes its
        // own angle.
        const Vector2 along = length > 0 ? way / length : Vector2{std::cos(particle.Angle), std::sin(particle.Angle)};
        Color color = Mix(Get().StartColor, Get().EndColor, age);
        if (!Get().IsInFront) color.A *= OpacityBefore(eye, particle.Position, half);
        corners = PutQuad(corners, particle.Position, (eye.X * along.X + eye.Y * along.Y) * (half + length / 2),
                          (eye.Y * along.X - eye.X * along.Y) * half, color);
    }
}

}
