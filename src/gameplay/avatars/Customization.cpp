// The mode in which a player changes its look, and the server's side of saving that.
#include <algorithm>
#include <cmath>
#include <map>

#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Animation.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/avatars/CustoUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Avatars::Custo {

using namespace Inputs;
using DB::AvatarDBUtil::Record;
using Networking::Snapshots::Authority;
using Players::Player;
using UI::CustoMenuConfigComponent;

std::optional<Vector3> StageFront(GameContext& p_game) {
    const GameEntity* light = p_game.UniqueEntity<CustoLighting>();
    if (!light || !light->Has<Transforms::Direction>()) return std::nullopt;
    // The light points at the avatar, so the opposite direction leads back to it. Without Y, a
    // light that shines down at a slant gives a level direction: (0, -0.6, 0.8) becomes (0, 0,
    // -1).
    const Vector3 direction = light->Get<Transforms::Direction>().Value;
    return Vector3{-direction.X, 0, -direction.Z}.Normalized();
}

std::optional<int32_t> LevelOf(GameContext& p_game, const GameEntity& p_player) {
    // Each step may be missing: a player without a user, or a user whose progression isn't there
    // yet, gives none instead of level 0.
    const auto* user = p_player.TryGet<Users::UserRef>();
    const GameEntity* holder = user ? p_game.Find<Indices::UserProgression>(View(user->UserID)) : nullptr;
    return holder ? std::optional(holder->Get<Progression::UserProgression>().CurrentStep) : std::nullopt;
}

std::string Entitlement::Refusal(const Item& p_item) const {
    if (!HasUnlocked(p_item)) return p_item.Name + " is locked.";
    const auto listed = std::ranges::find(Catalogue, p_item.Name, &Backend::AvatarAPI::Asset::Id);
    // An item is free only if the catalogue lists it with cost 0. One that isn't listed must be
    // owned.
    const bool isFree = listed != Catalogue.end() && listed->Cost == 0;
    return isFree || Owned.Contains(p_item.Name) ? "" : p_item.Name + " is not owned.";
}

// Sets the flag by which the systems below pick their players. WantsToStand is only a request:
// StandingUp fulfils it once there is room above the player.
struct OpenAvatarCustomizationHandler : CommandHandler<OpenAvatarCustomization, {.NeedCommandTarget = true}> {
    void Handle(const OpenAvatarCustomization&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        player.Set<InAvatarCustomization>(true);
        // The mirror shows the place where the face of a standing player is. So the player must stand upright and
        // still.
        if (player.Has<Animation::AvatarPose>() && !player.Has<Combat::Damages::KnockedOut>())
            player.Set<Animation::WantsToStand>(true);
        // Otherwise the emote would go on before the mirror until EmoteRemover ends it.
        player.TryRemove<Animation::Emote>();
    }
};

struct ExitAvatarCustomizationHandler : CommandHandler<ExitAvatarCustomization, {.NeedCommandTarget = true}> {
    void Handle(const ExitAvatarCustomization&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        player.Set<InAvatarCustomization>(false);
        // Without this component, CustoRotationInitializer matches the player again, so the next
        // visit starts at the default angle.
        player.TryRemove<CustoRotationSet>();
        // This drops the edits. The stored look is loaded again.
        player.TryRemove<AvatarHolder>();
    }
};

struct PlayerInCustoHoldableDropper : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InAvatarCustomization, Authority>();
    void Update(GameEntity& p_player) {
        const uint32_t id = p_player.Get<Id>().Value;
        if (Game().Find<Indices::HoldableOwner>(id)) CreateCommand<Holdables::Inputs::DropHoldable>(Role(), {}, id);
    }
};

// --- Turning before the mirror

struct CustoRotationInitializer : DrovSystem {
    // Adding the component ends the match, so the default angle is set once per visit and doesn't
    // undo later turns.
    static constexpr auto Whom = AllOf<Player, InAvatarCustomization, Authority>().NoneOf<CustoRotationSet>();
    bool IsReady() { return Config().HasUnique<CustoMenuConfigComponent>(); }
    void Update(GameEntity& p_player) {
        p_player.Add<CustoRotationSet>({Config().Unique<CustoMenuConfigComponent>().DefaultAvatarRotationAngle, true});
    }
};

struct AvatarCustomizationRotationHandler : CommandHandler<RotateAvatarInCusto, {.NeedCommandTarget = true}> {
    void Handle(const RotateAvatarInCusto& p_turn, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        const auto* config = Config().TryUnique<CustoMenuConfigComponent>();
        if (!player.Is<InAvatarCustomization>() || !config) return;
        // The command may come before the initializer has run; then the turn starts from the angle
        // of a default component.
        const float angle = player.GetOrDefault<CustoRotationSet>().Angle;
        // One command turns by at most AvatarRotationSpeed: with speed 3, a Direction of 5 counts
        // as 1 and leads from angle 10 to 13.
        player.Replace<CustoRotationSet>({angle + Clamp(p_turn.Direction, -1, 1) * config->AvatarRotationSpeed, true});
    }
};

/// Only a client has the mode's light. It must turn its player in every tick, because every snapshot turns the player
/// back.
struct AvatarCustomizationRotationSetter : DrovSystem {
    static constexpr auto Whom =
        AllOf<Player, InAvatarCustomization, Transforms::Rotation, Authority, CustoRotationSet>();
    // Update dereferences StageFront without a test, so it depends on this check.
    bool IsReady() { return StageFront(Game()).has_value(); }
    void Update(GameEntity& p_player) {
        const auto [angle, needsUpdate] = p_player.Get<CustoRotationSet>();
        // The flag is cleared after one pass, but the rotation below is set in every tick,
        // whatever the flag says.
        if (needsUpdate) p_player.Replace<CustoRotationSet>({angle, false});
        const auto rotation = Quaternion::LookRotation(Quaternion::FromAxisAngle(UP, angle) * *StageFront(Game()));
        p_player.ReplaceIfDifferent<Transforms::Rotation>({rotation});
    }
};

// --- Saving

/// Every client draws what is saved here, so every part of the record is checked.
struct SaveAvatarHandler : CommandHandler<SaveAvatar, {.NeedCommandTarget = true}> {
    static constexpr size_t MOST_DEFORMATIONS = 32, LONGEST_KEY = 64;

    void Handle(const SaveAvatar& p_save, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        std::optional<Record> record = DB::AvatarDBUtil::Decode(p_save.AvatarData);
        if (!record) return Drop("it is no record");
        // Check reads the UserRef without testing for it, so a player without one must be refused
        // here.
        if (!player.Has<Users::UserRef>() || !player.Has<AvatarId>() || player.Get<AvatarId>().DBId != record->Id)
            return Drop("it is not the sender's");
        // Tidy also corrects the record in place, so it must run before the record is moved into
        // m_waiting.
        if (const std::string problem = Tidy(*record); !problem.empty()) return Drop(problem);
        // The id is copied first, because the next statement moves the record away. The insertion
        // reports true only for a new key: if two more records arrive while a check waits for the
        // backend, they only replace the waiting one, and the last is the one that gets checked.
        const std::string id = record->Id;
        // For each avatar only one check runs at a time, even if its client sends many records. The newest record is
        // saved.
        if (m_waiting.insert_or_assign(id, std::move(*record)).second) m_checks.Start(Check(EntityHandle(player), id));
    }

private:
    static void Drop(const std::string& p_reason) { JDebug::LogWarning("An avatar is not saved: " + p_reason); }

    /// Returns an error that doesn't depend on the user, or an empty text.
    static std::string Tidy(Record& p_record) {
        // A player without clothes counts as a new player, who is taken out of any fight and hidden from others. A
        // cheater could use that.
        if (p_record.Customizations.empty()) return "it wears nothing";
        // This comes before the count and the clamp: NaN fits in no range, and 33 deformations of
        // which one is infinite pass as 32.
        std::erase_if(p_record.Deformations, [](const auto& p_one) { return !std::isfinite(p_one.Value); });
        if (p_record.Deformations.size() > MOST_DEFORMATIONS) return "it has too many deformations";
        for (auto& [name, value] : p_record.Deformations) {
            if (name.size() > LONGEST_KEY) return "the name of a deformation is too long";
            value = Clamp(value, 0, 1);
        }
        // Each item is compared with those before it, which covers every pair once. Comparing the
        // pointers as well catches an item worn twice, whatever its mask.
        std::vector<std::shared_ptr<const Item>> worn;
        for (const auto& [name, color] : p_record.Customizations) {
            const auto item = Item::Named(name);
            if (!item) return "it wears what the content lacks";
            for (const auto& other : worn)
                if (other == item || BodyPart::Meet(other->BodyPartMask(), item->BodyPartMask()))
                    return name + " is worn over " + other->Name;
            worn.push_back(item);
        }
        return {};
    }

    /// The user's items are read now, because the user may have won one since the login.
    Engine::Routine Check(EntityHandle<GameEntity> p_player, std::string p_avatarId) {
        // The user is read before the first wait, because the player may be gone afterwards.
        const Api::IDRequest user{p_player.Get()->Get<Users::UserRef>().UserID.value_or("")};
        // Both requests are made before either is awaited, so neither has to wait for the other's
        // answer.
        const auto catalogue = DB::Call(DBIO(), Api::Assets::List, {}, "Failed to list items");
        const auto owned = DB::Call(DBIO(), Api::Assets::GetOwned, user, "Failed to get owned items");
        co_await catalogue;
        co_await owned;
        // The record is taken out only after the waits, so it is the newest one. It must leave the
        // map before any co_return: an entry left behind would keep later records of this avatar
        // from starting a check.
        const Record record = std::move(m_waiting.extract(p_avatarId).mapped());
        const std::optional<int32_t> level = p_player ? LevelOf(Game(), *p_player.Get()) : std::nullopt;
        if (catalogue.HasFailed() || owned.HasFailed() || !level) co_return Drop("what its user may wear is not known");

        // Catalogue is a span over the result, so the operation must live as long as the
        // entitlement.
        Entitlement entitlement{catalogue.Result().Assets, {}, *level};
        for (const std::string& id : owned.Result().Ids) entitlement.Owned.Add(id);
        // Tidy has made sure that every name is a known item, so the result of Named can be
        // dereferenced. One refused item drops the whole record.
        for (const auto& [name, color] : record.Customizations)
            if (const std::string refusal = entitlement.Refusal(*Item::Named(name)); !refusal.empty())
                co_return Drop(refusal);
        DBIO().CreateEntity().Add<DB::UpdateAvatarRequest>({record});
    }

    std::map<std::string, Record> m_waiting;
    Engine::Routines m_checks;
};

}

SCHEDULED(Avatars::Custo::OpenAvatarCustomizationHandler)
SCHEDULED(Avatars::Custo::ExitAvatarCustomizationHandler)
SCHEDULED(Avatars::Custo::PlayerInCustoHoldableDropper)
SCHEDULED(Avatars::Custo::CustoRotationInitializer)
SCHEDULED(Avatars::Custo::AvatarCustomizationRotationHandler)
SCHEDULED(Avatars::Custo::AvatarCustomizationRotationSetter)
SCHEDULED(Avatars::Custo::SaveAvatarHandler)
