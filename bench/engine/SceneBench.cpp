// Measures what movement and queries cost in one tick of a realm with 5,000 things.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/physics/Collider.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Engine {
namespace {

// Fills the default scene with objects and times moving them, reading world positions, physics
// queries and steps, and cloning. Most of the benchmarks share Realm, which places its things by
// index without random numbers, so runs are comparable. The scenes are global, so each benchmark
// has to clear them at its end, through the destructor of Realm or by hand, or the next one would
// start among leftover objects.
constexpr int COUNT = 5'000;
constexpr int QUERIES = 1'000;

/// Things on 400 by 400 metres, the same in each run. Every tenth has a child.
class Realm {
public:
    explicit Realm(bool p_hasColliders) {
        for (int i = 0; i < COUNT; ++i) {
            Object& object = Object::Create("thing");
            object.SetLocalPosition(Place(i));
            object.SetLocalRotation(Quaternion::FromEuler({0, i * 13.f, 0}));
            // With colliders, 1,667 things get a capsule and 3,333 a box; the children get none.
            if (p_hasColliders && i % 3 == 0)
                object.Add<CapsuleCollider>();
            else if (p_hasColliders)
                object.Add<BoxCollider>(BoxColliderSettings{.Size = {2, 3, 1}});
            Things.push_back(&object);
            if (i % 10 == 0) Object::Create("child").SetParent(&object);
        }
    }
    ~Realm() { ClearScenes(); }

    // Only the fraction of each product counts, so X and Z stay within 0 to 400. Index 1 gives
    // about (302, 1, 228), and index 2 about (204, 2, 56). Y runs through 0 to 4.
    static Vector3 Place(int p_index) {
        const auto spread = [](float p_value) { return (p_value - std::floor(p_value)) * 400; };
        return {spread(p_index * 0.754877f), p_index % 5 * 1.f, spread(p_index * 0.569840f)};
    }
    static Vector3 Direction(int p_index) { return Quaternion::FromEuler({0, p_index * 37.f, 0}) * FORWARD; }

    void Move(float p_step) {
        for (Object* thing : Things) thing->SetLocalPosition(thing->LocalPosition() + RIGHT * p_step);
    }

    std::vector<Object*> Things;
    PhysicsWorld& World = Scene::Default().Physics();
};

void MovesAndReadsWorldPositions(benchmark::State& p_state) {
    Realm realm(false);
    float step = 0.1f;
    for (auto _ : p_state) {
        // The sign flips each time, so things swing between two places and never drift, yet each
        // call brings a real change.
        realm.Move(step = -step);
        for (const Object* thing : realm.Things) benchmark::DoNotOptimize(thing->WorldPosition());
    }
    p_state.SetItemsProcessed(p_state.iterations() * COUNT);
}
BENCHMARK(MovesAndReadsWorldPositions)->Unit(benchmark::kMicrosecond);

/// A crowd whose skeletons were all in the last picture.
void MovesAvatars(benchmark::State& p_state) {
    constexpr int AVATARS = 500, JOINTS = 60;
    std::vector<Object*> avatars, joints;
    for (int i = 0; i < AVATARS; ++i) {
        avatars.push_back(&Object::Create("avatar"));
        // The pattern repeats every 12 joints. Numbers 0 to 2 hang on the avatar, 3 to 7 on the
        // joint before, and 8 to 11 on the one three before: 8 on 5, 9 on 6.
        for (int j = 0; j < JOINTS; ++j) {
            Object& joint = Object::Create("joint");
            // Spine, arms and legs are chains, and a hand has five fingers.
            joint.SetParent(j % 12 < 3 ? avatars.back() : joints[joints.size() - (j % 12 < 8 ? 1 : 3)]);
            joints.push_back(&joint);
        }
    }
    float place = 0;
    for (auto _ : p_state) {
        // Reading all 30,000 joints happens off the clock, so that only the moves of the 500
        // avatars are timed, right after each joint has been read.
        p_state.PauseTiming();
        for (const Object* joint : joints) benchmark::DoNotOptimize(joint->WorldPosition());
        p_state.ResumeTiming();
        place += 0.1f;
        for (Object* avatar : avatars) avatar->SetLocalPosition({place, 0, 0});
    }
    ClearScenes();
}
BENCHMARK(MovesAvatars)->Unit(benchmark::kMicrosecond);

void MovesCollidersAndAsksOnce(benchmark::State& p_state) {
    Realm realm(true);
    float step = 0.1f;
    for (auto _ : p_state) {
        realm.Move(step = -step);
        // One short ray after all the moves, so that the time includes whatever work the world
        // puts off until it is asked.
        benchmark::DoNotOptimize(realm.World.Raycast({}, FORWARD, 1));
    }
    p_state.SetItemsProcessed(p_state.iterations() * COUNT);
}
BENCHMARK(MovesCollidersAndAsksOnce)->Unit(benchmark::kMicrosecond);

void Rays(benchmark::State& p_state) {
    Realm realm(true);
    size_t hits = 0;
    for (auto _ : p_state)
        for (int i = 0; i < QUERIES; ++i)
            hits += realm.World.Raycast(Realm::Place(i * 7) + UP, Realm::Direction(i), 50).has_value();
    // The share of rays that hit something, between 0 and 1.
    p_state.counters["hits"] = static_cast<double>(hits) / (p_state.iterations() * QUERIES);
    p_state.SetItemsProcessed(p_state.iterations() * QUERIES);
}
BENCHMARK(Rays)->Unit(benchmark::kMicrosecond);

/// The reach of a blow.
void BoxCasts(benchmark::State& p_state) {
    Realm realm(true);
    size_t hits = 0;
    for (auto _ : p_state)
        for (int i = 0; i < QUERIES; ++i)
            hits += realm.World
                        .BoxCastAll(Realm::Place(i * 7) + UP, {3, 3, 0.1f}, Realm::Direction(i),
                                    Quaternion::LookRotation(Realm::Direction(i)), 3)
                        .size();
    // Hits for each cast. This can exceed 1, since a cast counts all that it meets.
    p_state.counters["hits"] = static_cast<double>(hits) / (p_state.iterations() * QUERIES);
    p_state.SetItemsProcessed(p_state.iterations() * QUERIES);
}
BENCHMARK(BoxCasts)->Unit(benchmark::kMicrosecond);

void Steps(benchmark::State& p_state) {
    Realm realm(true);
    for (auto _ : p_state) realm.World.Step(1 / 30.f);
}
BENCHMARK(Steps)->Unit(benchmark::kMicrosecond);

void Clones(benchmark::State& p_state) {
    Object& crate = Object::Create("crate", Scene::Templates());
    crate.Add<BoxCollider>();
    Object& lid = Object::Create("lid", Scene::Templates());
    lid.SetParent(&crate);
    lid.Add<BoxCollider>();
    // The clone is destroyed in the same iteration, so the time covers both.
    for (auto _ : p_state) crate.Clone().Destroy();
    ClearScenes();
}
BENCHMARK(Clones)->Unit(benchmark::kMicrosecond);

}
}
