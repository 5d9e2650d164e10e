// A match without a realm, in which the user of each client has a player that stands on a flat floor at height 0.
#pragma once
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/views/ViewsManager.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/realm/Realms.h"
#include "engine/Layers.h"
#include "engine/physics/Collider.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "tests/TestMatch.h"
#include "tests/engine/physics/BoxOfTriangles.h"

namespace Drovix {

inline uint32_t IdOf(const GameEntity& p_entity) { return p_entity.Get<Id>().Value; }
inline Vector3 PlaceOf(const GameEntity& p_entity) { return p_entity.Get<Transforms::Position>().Value; }
inline Vector3 AnglesOf(const GameEntity& p_entity) { return p_entity.Get<Transforms::Rotation>().Value.EulerAngles(); }

class TestPlayers {
public:
    /// Player i stands at x = 10 i and looks along z. The last clients may be behind a relay.
    explicit TestPlayers(int p_clients = 1, int p_behindRelay = 0)
        : Match(RolesFor(p_clients, p_behindRelay)), m_clients(p_clients) {
        Match.Server().game.Set<Realms::RealmSpawned>(true);
        AddSolid(Ground());
        Match.Connect();
        for (int i = 0; i < p_clients; ++i) {
            LogIn(i);
            CreateCommand<Transforms::Teleport>(Match.Server(), {{10.f * i, 0.1f, 0}}, IdOf(OnServer(i)));
        }
        Match.RunTicks(30);
    }

    void LogIn(int p_client) {
        Match.LogIn(p_client, NameOf(p_client));
        Match.RunTicks(1);
    }

    static std::string NameOf(int p_client) { return "user" + std::to_string(p_client); }
    GameEntity& OnServer(int p_client = 0) { return *Find(Match.Server(), p_client); }
    GameEntity& OnClient(int p_client = 0) { return *Find(Match.Client(p_client), p_client); }
    /// The player of that client as a role knows it, or null.
    static GameEntity* Find(Contexts& p_role, int p_client) {
        return p_role.game.Find<Indices::PlayerByUser>(NameOf(p_client));
    }

    /// Adds a solid box to every role.
    void AddBox(Vector3 p_center, Vector3 p_size) { AddSolid(Engine::BoxOfTriangles(p_center, p_size)); }
    /// Adds a client that comes later than the others.
    Contexts& AddClient() {
        Contexts& client = Match.Add(ETarget::Client);
        for (const Engine::Object* solid : m_solids) client.State<Views::ViewsManager>().Instantiate(*solid, "Solid");
        ++m_clients;
        return client;
    }

    /// The first client holds its stick in that direction.
    void Steer(Vector2 p_stick, int p_ticks) {
        for (int tick = 0; tick < p_ticks; ++tick) {
            CreateInput<Controls::JoystickPosition>(Match.Client(), {p_stick});
            Match.RunTicks(1);
        }
    }

    TestMatch Match;

private:
    /// A level surface at height 0, of squares: near the edge of a very long triangle, floats are too coarse.
    static std::shared_ptr<const Engine::Mesh> Ground() {
        constexpr int COUNT = 100, ROW = COUNT + 1;
        constexpr float SIZE = 20;
        static const auto ground = [] {
            Engine::Mesh mesh;
            for (int corner = 0; corner < ROW * ROW; ++corner) {
                const int x = corner / ROW, z = corner % ROW;
                mesh.Vertices.push_back(Vector3{x - COUNT / 2.f, 0, z - COUNT / 2.f} * SIZE);
                if (x == COUNT || z == COUNT) continue;
                for (const int next : {0, 1, ROW + 1, 0, ROW + 1, ROW}) mesh.Indices.push_back(corner + next);
            }
            return std::make_shared<const Engine::Mesh>(std::move(mesh));
        }();
        return ground;
    }
    /// Uses triangles, as the valley does: a player who is pushed into a box comes out of it, but falls through a mesh.
    void AddSolid(std::shared_ptr<const Engine::Mesh> p_mesh) {
        Engine::Object& solid = Engine::Object::Create("Solid", Engine::Scene::Templates());
        solid.SetLayer(Engine::LayerNamed("Walkable"));
        solid.Add<Engine::MeshCollider>().Set({.Mesh = std::move(p_mesh)});
        m_solids.push_back(&solid);
        Match.Server().State<Views::ViewsManager>().Instantiate(solid, "Solid");
        for (int i = 0; i < m_clients; ++i) Match.Client(i).State<Views::ViewsManager>().Instantiate(solid, "Solid");
    }

    static std::vector<ETarget> RolesFor(int p_clients, int p_behindRelay) {
        std::vector<ETarget> roles(p_clients + 1, ETarget::Client);
        roles[0] = ETarget::Server;
        if (p_behindRelay > 0) roles.insert(roles.end() - p_behindRelay, ETarget::Relay);
        return roles;
    }

    int m_clients;
    std::vector<const Engine::Object*> m_solids;
};

}
