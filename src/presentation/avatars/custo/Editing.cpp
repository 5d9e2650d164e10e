// On a client: the catalogue, the menu and the edits. Edits change only the look on the client's own player.
#include <algorithm>

#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/records/ShopUtility.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/meta/Progression.h"
#include "data/ui/AvatarItems.h"
#include "data/ui/Menus.h"
#include "data/world/Episodes.h"
#include "engine/Routine.h"
#include "gameplay/avatars/AvatarModel.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Avatars::Custo {

using namespace Inputs;
using namespace UI;
using Drovix::UI::CustoItemList;
using Drovix::UI::NewUnlockedItems;

/// This asks until the catalogue comes, because without it a new player could never leave the menu. To read the
/// catalogue again, destroy the present one.
struct CustoItemAssetLoader : DrovSystem {
    void Execute() {
        // The pause after a failed call is part of the routine, so it counts as running and holds
        // back the next call. When the pause is over, the routine ends and a later Execute starts
        // a new one.
        if (UI().HasUnique<CustoItemList>() || m_routine.IsRunning() || !DB::CanCall(DBIO(), Api::Assets::List)) return;
        m_routine.Start(Read());
    }

private:
    Engine::Routine Read() {
        const auto list = DB::Call(DBIO(), Api::Assets::List, {});
        co_await list;
        if (list.HasFailed())
            co_await Engine::Seconds(DB::RETRY_SECONDS);
        else
            UI().ReplaceUnique<CustoItemList>({list.Result().Assets});
    }

    Engine::RunningRoutine m_routine;
};

// Collects the items that a player has just unlocked, by comparing the level before with the
// present one. It needs both components, because either one alone doesn't tell which levels are
// new.
struct UnlockedItemAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Progression::UserProgression, Progression::PreviousUserProgression>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_holder) {
        // One match can lead several levels up. The clothes of level 1 are free from the start.
        const auto& progress = p_holder.Get<Progression::UserProgression>();
        // From step 0 to step 3, before becomes 1, so the items of levels 2 and 3 are new and
        // those of level 1 are not.
        const int32_t level = progress.CurrentStep,
                      before = std::max(1, p_holder.Get<Progression::PreviousUserProgression>().CurrentStep);
        if (level <= before) return;
        const auto* all = UI().TryUnique<CustoItemList>();
        // This is a copy that already holds the items of earlier levels, so new ones are added to
        // them. An early return leaves the stored list untouched.
        NewUnlockedItems unlocked = UI().UniqueOrDefault<NewUnlockedItems>();
        // Another user starts with an empty list, and doesn't see what the last one unlocked.
        if (unlocked.UserId != progress.UserID) unlocked = {.UserId = progress.UserID};
        // After a lost connection, the client hears of the same level again.
        if (!all || std::exchange(unlocked.Level, level) == level) return;
        // The catalogue may name an item for which no asset is found. Such a record is passed
        // over.
        for (const auto& record : all->Items)
            if (const auto item = Item::Named(record.Id);
                item && item->Asset.Tier.MinLevelToUnlock > before && item->Asset.Tier.MinLevelToUnlock <= level)
                unlocked.Items.Add(item);
        // The level is stored along with the items, and that is how a repeated level is recognised
        // next time.
        UI().ReplaceUnique<NewUnlockedItems>(std::move(unlocked));
    }
};

// ClientSetAvatarItemHandler handles the same command and changes the avatar. This one only takes
// the picked item off the list of new ones, since the player has now seen it.
struct PreviewCustoItemHandler
    : CommandHandler<SetAvatarItem, {.IncludeDestroyed = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const SetAvatarItem& p_pick, const Command&) override {
        if (UIEntity* unlocked = UI().UniqueEntity<NewUnlockedItems>())
            unlocked->Change<NewUnlockedItems>([&](auto& p_new) { p_new.Items.Remove(p_pick.Customization.Asset); });
    }
};

// --- The menu

struct AvatarCustomizationMenuVisibility : DrovSystem {
    // Compares what is wanted with what is there on each run, instead of waiting for an event. A
    // missing player counts as not wanting the menu, so the menu also goes when the player does.
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        const bool isWanted = player && player->Is<InAvatarCustomization>();
        UIEntity* menu = UI().UniqueEntity<AvatarCustoMenu>();
        if (menu && !isWanted) menu->Set<Destroyed>(true);
        const auto* config = Config().TryUnique<Drovix::UI::MenuConfigComponent>();
        // Without the configuration nothing is made yet, and a later run tries again. The steps
        // below therefore run once for each menu that opens, not on every run.
        if (menu || !isWanted || !config) return;
        AddEntityTemplateInstance(UI().CreateEntity(), config->AvatarCustomization).Set<AvatarCustoMenu>(true);
        // The player may have got clothes on another device, or lost the connection before a reward was shown.
        Shop::ShopUtility::ReadOwnedItems(Role());
        // A new menu starts without zoom.
        if (GameEntity* camera = Game().UniqueEntity<Cameras::CustoCamera>()) camera->Set<CustoCameraZoomed>(false);
    }
};

struct SelectCustoCategoryHandler : CommandHandler<SelectCustoCategory> {
    void Handle(const SelectCustoCategory& p_choice, const Command&) override {
        // A choice that arrives when there is no menu is dropped.
        if (UIEntity* menu = UI().UniqueEntity<AvatarCustoMenu>()) menu->Replace<CustoCategory>({p_choice.Category});
    }
};

struct CustoMenuZoomHandler : CommandHandler<ToggleCustoMenuZoom, {.NeedCommandTarget = true}> {
    void Handle(const ToggleCustoMenuZoom& p_zoom, const Command&) override {
        // The zoom is kept twice, on the camera and on the menu. Either may be missing, and the
        // other is still set.
        if (GameEntity* camera = Game().UniqueEntity<Cameras::CustoCamera>())
            camera->Set<CustoCameraZoomed>(p_zoom.ZoomedIn);
        UIEntity* menu = UI().UniqueEntity<AvatarCustoMenu>();
        if (!menu) return;
        menu->Set<CustoMenuZoomed>(p_zoom.ZoomedIn);
        // The same category is put on the menu again, so its value doesn't change with the zoom. A
        // menu without a chosen category gets none.
        if (menu->Has<CustoCategory>()) menu->Put(menu->Share<CustoCategory>());
    }
};

// --- Edits

template <class TEdit>
struct AEditHandler : CommandHandler<TEdit, {.NeedCommandTarget = true}> {
    /// Returns false when the edit changes nothing.
    virtual bool Edit(const TEdit& p_edit, Avatar& p_avatar) = 0;

    void Handle(const TEdit& p_edit, const Command& p_command) final {
        // The derived handlers only supply Edit, which works on a copy. The player's component is
        // replaced as a whole, and only when Edit returns true, so an edit without effect causes
        // no change that others would react to.
        GameEntity& player = p_command.Target();
        if (!player.Has<AvatarHolder>()) return;
        Avatar avatar = player.Get<AvatarHolder>().Avatar;
        if (Edit(p_edit, avatar)) player.Replace<AvatarHolder>({std::move(avatar)});
    }
};

struct ClientSetAvatarItemHandler : AEditHandler<SetAvatarItem> {
    bool Edit(const SetAvatarItem& p_edit, Avatar& p_avatar) override {
        // This reports a change even if the player already wears the very same item.
        AddOrReplace(p_avatar, p_edit.Customization);
        return true;
    }
};

struct ClientSetAvatarColorHandler : AEditHandler<SetAvatarColor> {
    bool Edit(const SetAvatarColor& p_edit, Avatar& p_avatar) override {
        // Skin is no item, so its colour is kept in the avatar itself.
        if (p_edit.BodyPart == EBodyPart::Skin) {
            p_avatar.SkinColorInColorpalette = p_edit.ColorIndex;
            return true;
        }
        // An item can cover several body parts, so the masks need only overlap: a suit for chest
        // and legs is found by either part. Only the first match gets the colour.
        const auto worn = std::ranges::find_if(p_avatar.Items, [&](const Customization& p_one) {
            return BodyPart::Meet(p_one.Asset->BodyPartMask(), BodyPart::ToBodyPartFlag(p_edit.BodyPart));
        });
        if (worn != p_avatar.Items.end()) worn->ColorIndex = p_edit.ColorIndex;
        // Nothing is worn on that part, so there is nothing to colour and the avatar isn't
        // replaced.
        return worn != p_avatar.Items.end();
    }
};

struct ClientSetAvatarDeformationHandler : AEditHandler<SetAvatarDeformation> {
    bool Edit(const SetAvatarDeformation& p_edit, Avatar& p_avatar) override {
        // The old value has to go first, so that a key is there only once. With 0.2 stored and 0.7
        // coming in for the same key, just 0.7 is left, at the end of the list.
        std::erase_if(p_avatar.Deformations,
                      [&](const Deformation& p_one) { return p_one.Key == p_edit.Deformation.Key; });
        p_avatar.Deformations.push_back(p_edit.Deformation);
        return true;
    }
};

struct ClientSetAvatarDeformationCollectionHandler : AEditHandler<SetAvatarDeformationCollection> {
    bool Edit(const SetAvatarDeformationCollection& p_edit, Avatar& p_avatar) override {
        // The whole list is exchanged, so a deformation that the new list doesn't name is gone.
        // The edit of a single one keeps the others.
        p_avatar.Deformations = p_edit.Deformations;
        return true;
    }
};

struct AvatarChangedHandler : CommandHandler<AvatarChanged> {
    void Handle(const AvatarChanged& p_change, const Command&) override {
        // The record is asked for only if something in this game has that avatar. The id is
        // optional and must be tested before it is used for the search.
        if (p_change.AvatarId && !Game().Find<Indices::AvatarId>(*p_change.AvatarId).empty())
            DB::AvatarDBUtil::GetAvatar(DBIO(), *p_change.AvatarId);
    }
};

}

SCHEDULED(Avatars::Custo::CustoItemAssetLoader)
SCHEDULED(Avatars::Custo::UnlockedItemAdder)
SCHEDULED(Avatars::Custo::PreviewCustoItemHandler)
SCHEDULED(Avatars::Custo::AvatarCustomizationMenuVisibility)
SCHEDULED(Avatars::Custo::SelectCustoCategoryHandler)
SCHEDULED(Avatars::Custo::CustoMenuZoomHandler)
SCHEDULED(Avatars::Custo::ClientSetAvatarItemHandler)
SCHEDULED(Avatars::Custo::ClientSetAvatarColorHandler)
SCHEDULED(Avatars::Custo::ClientSetAvatarDeformationHandler)
SCHEDULED(Avatars::Custo::ClientSetAvatarDeformationCollectionHandler)
SCHEDULED(Avatars::Custo::AvatarChangedHandler)
