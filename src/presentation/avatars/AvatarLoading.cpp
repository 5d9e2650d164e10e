// On a client: turns the backend's records into the looks of entities, and decides whether the player sees itself.
#include "core/components/Components.h"
#include "core/loop/Turns.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/RecordCache.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/world/Episodes.h"
#include "engine/Routine.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Avatars {

using DB::AvatarDBUtil::Record;

namespace {

float DistanceToViewer(const GameEntity& p_entity) {
    const Engine::Camera* eyes = Cameras::RenderCamera::Instance.Get();
    const Vector3 place = WorldTransformComputer::GetWorldPosition(&p_entity);
    return eyes ? Distance(eyes->Owner().WorldPosition(), place) : 0;
}

class AAvatarLoader : public DrovSystem {
protected:
    void StartLoad(GameEntity& p_entity) {
        if (!RecordOf(p_entity)) return;
        p_entity.Set<AvatarLoading>(true);
        m_loads.Start(Load(EntityHandle(p_entity)));
    }

private:
    Shared<Record> RecordOf(const GameEntity& p_entity) const {
        const auto* id = p_entity.TryGet<AvatarId>();
        const DBEntity* cached = id && id->DBId ? DB().Find<Indices::DBId>(*id->DBId) : nullptr;
        return cached ? cached->TryShare<Record>() : Shared<Record>();
    }

    /// A record that changes during the load doesn't start another load, so this one continues until it has the newest
    /// record.
    Engine::Routine Load(EntityHandle<GameEntity> p_entity) {
        // The records of a crowd arrive together, and so do its models. Each avatar that begins takes 0.2 ms.
        static Turns s_turns(240);
        Shared<Record> read;
        Avatar avatar;
        for (;; co_await Engine::NextFrame()) {
            if (!p_entity) co_return;
            GameEntity& entity = *p_entity.Get();
            if (!s_turns.IsMine(&entity, DistanceToViewer(entity))) continue;
            const Shared<Record> record = RecordOf(entity);
            if (!record) break;
            if (std::exchange(read, record) != record) avatar = DB::AvatarDBUtil::FromDB(*record);
            if (!AreModelsLoaded(avatar)) continue;
            entity.Replace<AvatarHolder>({std::move(avatar)});
            break;
        }
        p_entity.Get()->Set<AvatarLoading>(false);
    }

    Engine::Routines m_loads;
};

}

struct AvatarHolderAdder : AAvatarLoader {
    static constexpr auto Whom = AllOf<AvatarId>().NoneOf<AvatarLoading, AvatarHolder>();
    void Update(GameEntity& p_entity) {
        StartLoad(p_entity);
        // When all models are there already, the load has ended at once.
        if (p_entity.Is<AvatarLoading>() || p_entity.Has<AvatarHolder>()) return;
        // An enemy can shoot before the services have sent its record. Until then it wears the default look.
        if (p_entity.Is<Episodes::InExploration>() && !p_entity.Is<Players::LocalPlayer>())
            p_entity.Add<AvatarHolder>({});
    }
};

struct AvatarUpdatedChecker : AAvatarLoader {
    static constexpr auto Whom = AllOf<Record>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(DBEntity& p_record) {
        std::vector<GameEntity*> wearers;
        for (GameEntity& entity : Game().Find<Indices::AvatarId>(p_record.Get<Record>().Id)) wearers.push_back(&entity);
        for (GameEntity* entity : wearers)
            if (entity->Has<AvatarHolder>() && !entity->Is<AvatarLoading>() && !IsBeingEdited(*entity))
                StartLoad(*entity);
    }

private:
    /// An earlier look may be saved late, while its player already chooses the next one. At the end, the record is
    /// loaded in any case.
    static bool IsBeingEdited(const GameEntity& p_entity) {
        return p_entity.Is<Players::LocalPlayer>() && p_entity.Is<Custo::InAvatarCustomization>();
    }
};

struct FirstPersonAvatarUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<AvatarId, Players::LocalPlayer>();
    void Update(GameEntity& p_player) { p_player.Set<FirstPersonAvatar>(ShouldBeFirstPersonAvatar(p_player)); }

private:
    bool ShouldBeFirstPersonAvatar(const GameEntity& p_player) const {
        if (p_player.Is<Custo::InAvatarCustomization>()) return false;
        if (Game().UniqueOrDefault<Cameras::CurrentCamera>().Value == Cameras::ECameraType::Emote) return false;
        const GameEntity* held = Game().Find<Indices::HoldableOwner>(p_player.Get<Id>().Value);
        return !held || !held->Has<Holdables::Polaroid>() || !held->Is<Holdables::PolaroidInReverse>();
    }
};

}

SCHEDULED(Avatars::AvatarHolderAdder)
SCHEDULED(Avatars::AvatarUpdatedChecker)
SCHEDULED(Avatars::FirstPersonAvatarUpdater)
