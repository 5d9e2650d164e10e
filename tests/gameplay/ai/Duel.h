// A newcomer meets some bots, 17 m away and face to face, and nobody else is about.
#pragma once
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/ai/Newcomer.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix {

class Duel {
public:
    /// The middle between the newcomer and the bots, in front of the occult base. Players of the occult fight at the
    /// mirrored place.
    static constexpr Vector3 MEADOW{84, 0, 118}, ROAD{142, 0, 142};

    Duel(uint64_t p_seed, int p_bots, Vector3 p_place)
        : m_arena(p_seed, 6), m_newcomer(m_arena.Match.Client(), p_seed) {
        Configure<Arena::ArenaConfigComponent>(m_arena.Server(),
                                               [](auto& p_config) { p_config.FirstWaveDelay = {1'000'000}; });
        m_arena.Match.RunTicks(60);
        const bool isMirrored = p_seed % 2 == 0;
        const Vector3 ahead = Vector3{1, 0, 1}.Normalized() * (isMirrored ? 8.5f : -8.5f);
        const Vector3 place = isMirrored ? Vector3{320, 0, 320} - p_place : p_place;
        for (GameEntity& other :
             m_arena.Game().GetGroup(AnyOf<AI::PlayerBot, AI::Soldier, Arena::Turret>().NoneOf<Teams::Team>())) {
            if (!other.Is<AI::PlayerBot>() || Combat::CombatUtility::AreOfOneFaction(other, Player()) ||
                std::ssize(m_bots) == p_bots) {
                other.Set<Destroyed>(true);
                continue;
            }
            const Vector3 side = Cross(UP, ahead.Normalized()) * (3.f * std::ssize(m_bots) - 1.5f * (p_bots - 1));
            other.Replace<Transforms::Position>({OnGround(place + ahead + side)});
            other.Replace<Transforms::Rotation>({Quaternion::LookRotation(-ahead)});
            m_bots.emplace_back(other);
        }
        CreateCommand<Transforms::Teleport>(
            m_arena.Server(), {OnGround(place - ahead) + 0.1f * UP, Quaternion::LookRotation(ahead)}, IdOf(Player()));
    }

    /// True when the newcomer wins. A fighter who is knocked out has lost. False also when nobody has won after two
    /// minutes.
    bool Wins() {
        using Combat::Damages::KnockedOut;
        for (int tick = 0; tick < 3600 && !Player().Has<KnockedOut>(); ++tick) {
            m_newcomer.Play();
            m_arena.Match.RunTicks();
            NoteAttacker(tick);
            std::erase_if(m_bots, [](EntityHandle<GameEntity> p_bot) {
                if (p_bot && p_bot.Get()->Has<KnockedOut>()) p_bot.Get()->Set<Destroyed>(true);
                return !p_bot || p_bot.Get()->Is<Destroyed>();
            });
            if (m_bots.empty()) return true;
        }
        return false;
    }

    size_t MostAttackers = 0;  ///< so many bots have hit the player within half a second
    bool IsUndecided() { return !m_bots.empty() && !Player().Has<Combat::Damages::KnockedOut>(); }
    GameEntity& Player() { return m_arena.OnServer(); }
    std::string Errors() { return m_arena.Match.Errors(); }

private:
    void NoteAttacker(int p_tick) {
        const float health = Player().Get<Combat::Damages::CurrentHealth>().Value;
        if (health < std::exchange(m_health, health))
            m_lastHits[Player().Get<Combat::Damages::LastDamageReceived>().AttackerId] = p_tick;
        // A bot that has fallen no longer counts as an attacker.
        std::erase_if(m_lastHits, [&](const auto& p_hit) {
            return p_tick - p_hit.second > 15 || !m_arena.Game().Find<Indices::Id>(p_hit.first);
        });
        MostAttackers = std::max(MostAttackers, m_lastHits.size());
    }

    Vector3 OnGround(Vector3 p_place) {
        p_place.Y = 14;
        return AI::Pathfinding::PathfindingUtil::NearestWalkable(m_arena.Server(), p_place);
    }

    TestArena m_arena;
    Newcomer m_newcomer;
    std::vector<EntityHandle<GameEntity>> m_bots;
    std::map<uint32_t, int> m_lastHits;  // ticks, by attacker
    float m_health = 0;
};

}
