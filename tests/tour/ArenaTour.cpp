#include "core/base/Format.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"
#include "data/combat/Health.h"
#include "data/realm/PointOfInterest.h"
#include "engine/render/Camera.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/ai/Deeds.h"
#include "tests/gameplay/ai/Newcomer.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Combat::Damages;
using Transforms::Position;

class ArenaTour : public Tour {
protected:
    GameContext& Game() { return Online.Server().game; }
    bool IsOurs(const GameEntity& p_entity) { return Combat::CombatUtility::AreOfOneFaction(p_entity, Player()); }

    GameEntity& Building(bool p_isOurs, bool p_isCore) {
        for (GameEntity& one : Game().GetGroup(AnyOf<Arena::Core, Arena::Turret>()))
            if (IsOurs(one) == p_isOurs && (p_isCore ? one.Is<Arena::Core>() : IsInTheMiddle(one))) return one;
        throw std::runtime_error("There is no such building");
    }
    static bool IsInTheMiddle(const GameEntity& p_one) {
        const auto* turret = p_one.TryGet<Arena::Turret>();
        return turret && turret->LaneIndex == 1;
    }

    void Watch(Vector3 p_from, Vector3 p_at) {
        const Quaternion turn = Quaternion::LookRotation({p_at.X - p_from.X, 0, p_at.Z - p_from.Z});
        CreateCommand<Transforms::Teleport>(Online.Server(), {p_from + UP, turn}, IdOf(Player()));
        RunTicks(20);
        AwaitSurroundings();
    }
    static std::filesystem::path PictureFile(const std::string& p_name) {
        return std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures" / (p_name + ".png");
    }
    /// Takes a picture without the interface. It shows the player from behind, or from the front. It is empty when the
    /// client doesn't know the player.
    Engine::Pixels Photograph(uint32_t p_whom, Vector2Int p_size, bool p_isFromBehind = true) {
        const GameEntity* whom = Client().game.Find<Indices::Id>(p_whom);
        if (!whom) return {};
        while (Assets::FinishLoads()) RunTicks(1);
        const Vector3 head = WorldTransformComputer::GetWorldPosition(whom) + 1.5f * UP;
        const Vector3 place = p_isFromBehind ? Vector3{1.5f, 1.2f, -5} : Vector3{1, 0.3f, 3};
        const Vector3 from = head + WorldTransformComputer::GetWorldRotation(whom) * place;
        // The player's own camera would show the player's hands, so another one takes the picture.
        const Engine::Camera& own = *Engine::Camera::Main();
        Engine::Object& spectator = Engine::Object::Create("Spectator", own.Owner().Scene());
        spectator.SetWorldPosition(from);
        spectator.SetWorldRotation(Quaternion::LookRotation(head - from));
        auto& camera = spectator.Add<Engine::Camera>(own.Get());
        Engine::Pixels picture = Engine::Graphics::Photograph(camera, p_size);
        spectator.Destroy();
        return picture;
    }
    /// Knocks the player out. Otherwise, bots would aim at the player who flies above them.
    void BecomeSpectator() {
        Player().Replace<CurrentHealth>({0});
        WAIT(Online, Player().Has<KnockedOut>());
    }
    void Hurt(GameEntity& p_target, float p_share) {
        p_target.Replace<CurrentHealth>({p_target.Get<Health>().Value * (1 - p_share)});
    }
};

TEST_F(ArenaTour, FromTheFirstWaveToVictory) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    Player().Replace<Immortal>({});
    const Vector3 home = PlaceOf(Building(true, true));
    const Vector3 ahead = (PlaceOf(Building(false, true)) - home).Normalized(), side = Cross(UP, ahead);

    // Bots would shoot at the player who takes the pictures.
    for (GameEntity& bot : Game().GetGroup(AllOf<AI::PlayerBot, Players::Player>())) bot.Set<Inactive>(true);
    Watch(home + ahead * 33 + side * 4, home);
    const auto minions = Game().GetGroup(AllOf<Arena::Minion>());
    WAIT(Online, !minions.empty());
    RunTicks(125);
    Stop("arena-wave");

    // Four of our minions have come through, and meet nobody but the turret.
    const Vector3 turret = PlaceOf(Building(false, false));
    float place = 0;
    for (GameEntity& minion : minions) {
        if (IsOurs(minion) && place < 4)
            minion.Replace<Position>({turret - ahead * 10 + side * (2 * place++ - 3)});
        else
            minion.Set<Destroyed>(true);
    }
    Watch(turret - ahead * 22 - side * 3, turret);
    WAIT(Online, Building(false, false).Has<Arena::BuildingInDanger>());
    RunTicks(45);
    Stop("arena-turret");

    Watch(home + ahead * 15, home);
    Hurt(Building(true, true), 0.3f);
    WAIT(Online, Shows("Your base under attack"));
    WAIT(Online, Shows("!"));
    RunTicks(10);
    Stop("arena-core-in-danger");

    GameEntity& ownTurret = Building(true, false);
    Hurt(ownTurret, 0.5f);
    WAIT(Online, Client().game.Find<Indices::Id>(IdOf(ownTurret))->Has<Arena::BuildingInDanger>());
    Hurt(ownTurret, 1);
    Hurt(Building(false, false), 1);
    WAIT(Online,
         std::ranges::count(Engine::VisibleTexts(), "Middle turret destroyed", &Engine::VisibleText::Text) == 2);
    Stop("arena-turrets-fallen");

    const Vector3 core = PlaceOf(Building(false, true));
    Watch(core - ahead * 15, core);
    Hurt(Building(false, true), 1);
    WAIT(Online, Player().Has<Episodes::EpisodeGameOver>());
    EXPECT_TRUE(Player().Get<Episodes::EpisodeGameOver>().Victory);
    RunTicks(30);
    Stop("arena-victory");
}

/// Run this after a change of the look: the README has one of its pictures.
TEST_F(ArenaTour, DISABLED_FriendsBeforeATurret) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    const Vector3 turret = PlaceOf(Building(false, false));
    const Vector3 ahead = (turret - PlaceOf(Building(true, true))).Normalized(), side = Cross(UP, ahead);
    const auto put = [&](GameEntity& p_who, float p_before, float p_aside) {
        const Vector3 place = turret - ahead * p_before + side * p_aside;
        CreateCommand<Transforms::Teleport>(
            Online.Server(), {GroundBelow(place) + UP * 0.05f, Quaternion::LookRotation(ahead)}, IdOf(p_who));
    };
    int friends = 0;
    for (GameEntity& bot : Game().GetGroup(AllOf<AI::PlayerBot, Players::Player>())) {
        if (!IsOurs(bot) || friends == 2) {
            bot.Set<Inactive>(true);
            continue;
        }
        bot.TryRemove<AI::BehaviourTree>();
        bot.TryRemove<AI::Pathfinding::AgentDestination>();
        bot.Replace<Immortal>({});
        ++friends == 1 ? put(bot, 16.5f, -2.2f) : put(bot, 13.5f, 4.2f);
    }
    put(Player(), 20, 0.3f);
    // One of the robots would come and stand before the camera.
    for (GameEntity& robot : Game().GetGroup(AllOf<PointOfInterest::PoIRobot>())) robot.Set<Destroyed>(true);
    const auto minions = Game().GetGroup(AllOf<Arena::Minion>());
    WAIT(Online, !minions.empty());
    int ours = 0, theirs = 0;
    for (GameEntity& minion : minions) {
        const int place = IsOurs(minion) ? ours++ : theirs++;
        if (place < 4)
            minion.Replace<Position>(
                {turret - ahead * (IsOurs(minion) ? 11.f : 7.f) + side * (2.f * static_cast<float>(place) - 2.5f)});
        else
            minion.Set<Destroyed>(true);
    }
    RunTicks(45);
    ASSERT_NO_FATAL_FAILURE(AwaitSurroundings());
    for (const char* moment : {"", "-2", "-3", "-4"}) {
        RunTicks(20);
        Stop(std::string("friends") + moment);
    }
}

/// This takes too long for every day. Run it after a change of how a match feels, and look at its pictures.
TEST_F(ArenaTour, DISABLED_AWholeMatch) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    Newcomer newcomer(Client(), 1);
    for (int second = 1; !Player().Has<Episodes::EpisodeGameOver>(); ++second) {
        for (int tick = 0; tick < 30; ++tick) {
            newcomer.Play();
            RunTicks(1);
        }
        if (second % 45 == 0) Stop("match-" + std::to_string(second));
    }
    RunTicks(60);
    Stop("match-over");
}

/// Run this after a change of what bots do. A camera follows one bot after the other, and takes pictures of their
/// deeds.
TEST_F(ArenaTour, DISABLED_WhatBotsDo) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    BecomeSpectator();
    std::map<std::string, int> taken;
    std::map<uint64_t, std::pair<std::string, uint32_t>> planned;  // by tick
    uint64_t tick = 0;
    Deeds deeds(Online.Server());
    deeds.OnSeen = [&](const std::string& p_deed, const GameEntity& p_who) {
        if (Distance(PlaceOf(p_who), PlaceOf(Player())) > 70 || taken[p_deed] >= 4) return;
        const std::string name = "bots-" + p_deed + "-" + std::to_string(++taken[p_deed]);
        for (const int later : {3, 30}) planned[tick + later] = {name + (later > 3 ? "b" : "a"), IdOf(p_who)};
    };
    for (; !Player().Has<Episodes::EpisodeGameOver>(); ++tick) {
        // The player flies high above the bots: there it sees all of them, and none of them sees it.
        if (tick % 10 == 0) {
            std::vector<GameEntity*> bots;
            Game().GetGroup(AllOf<AI::PlayerBot, Players::Player, Episodes::InExploration>()).CopyTo(bots);
            const Vector3 place = PlaceOf(*bots[tick / 900 % bots.size()]);
            CreateCommand<Transforms::Teleport>(Online.Server(), {place + 50 * UP}, IdOf(Player()));
        }
        RunTicks(1);
        deeds.Watch();
        const auto plan = planned.find(tick);
        if (plan == planned.end()) continue;
        const auto& [name, whom] = plan->second;
        const bool isAboutHands = name.starts_with("bots-maps");
        if (const Engine::Pixels picture = Photograph(whom, {960, 540}, !isAboutHands); !picture.Values.empty())
            Engine::SavePng(picture, PictureFile(name));
    }
}

/// Run this after a change of what bots do. It follows one bot of each side through a whole match, and takes a picture
/// of each of them every ten seconds, a minute on a sheet. The lines in the log say what the bots are about.
TEST_F(ArenaTour, DISABLED_OneBotOfEachSide) {
    constexpr int TURN = 150, COLUMNS = 2, ROWS = 3;
    constexpr Vector2Int SIZE{760, 428};
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    BecomeSpectator();
    std::array<uint32_t, 2> bots{};
    // The last bot of a side may only guard its road.
    for (const GameEntity& bot : Game().GetGroup(AllOf<AI::PlayerBot, Players::Player, Episodes::InExploration>()))
        if (uint32_t& first = bots[IsOurs(bot)]; first == 0 || IdOf(bot) < first) first = IdOf(bot);
    std::array<std::string, 2> done;
    Deeds deeds(Online.Server());
    deeds.OnSeen = [&](const std::string& p_deed, const GameEntity& p_who) {
        for (const bool side : {false, true})
            if (bots[side] == IdOf(p_who)) done[side] += " " + p_deed;
    };
    std::array<Engine::Pixels, 2> sheets;
    for (int tick = 0; !Player().Has<Episodes::EpisodeGameOver>(); ++tick) {
        const int turn = tick / TURN, side = turn % 2, place = turn / 2 % (COLUMNS * ROWS);
        const GameEntity& bot = *Game().Find<Indices::Id>(bots[side]);
        if (tick % 10 == 0)
            CreateCommand<Transforms::Teleport>(Online.Server(), {PlaceOf(bot) + 50 * UP}, IdOf(Player()));
        RunTicks(1);
        deeds.Watch();
        if (tick % TURN != TURN - 1) continue;
        if (place == 0) sheets[side] = Engine::Pixels(COLUMNS * SIZE.X, ROWS * SIZE.Y);
        sheets[side].Paste(Photograph(bots[side], SIZE), place % COLUMNS * SIZE.X, place / COLUMNS * SIZE.Y);
        const int sheet = turn / 2 / (COLUMNS * ROWS);
        Engine::SavePng(sheets[side], PictureFile((side ? "ours-" : "theirs-") + std::to_string(sheet)));

        const auto* aim = bot.TryGet<AI::AIFacingTarget>();
        const auto* goal = bot.TryGet<AI::Pathfinding::AgentDestination>();
        const GameEntity* target = aim ? Game().Find<Indices::Id>(aim->EntityRef) : nullptr;
        std::printf("%s sheet %d, picture %2d: health %3.0f, at %3.0f %3.0f%s%s;%s\n", side ? "ours  " : "theirs",
                    sheet, place + 1, bot.Get<CurrentHealth>().Value, PlaceOf(bot).X, PlaceOf(bot).Z,
                    goal ? Format(", %.0f m to go", Distance(goal->Position, PlaceOf(bot))).c_str() : "",
                    target ? Format(", aims %.0f m away", Distance(PlaceOf(*target), PlaceOf(bot))).c_str() : "",
                    std::exchange(done[side], "").c_str());
    }
}

}
