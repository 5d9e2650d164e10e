// An element often shows an entity of another context. The views of such entities on its object are linked to that one.
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/ui/Elements.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

/// This looks in each frame, because the other entity may arrive later, or disappear and come back.
template <class TOther, class TRef, uint32_t TRef::*ID>
class ACrossContextRefView : public ViewOf<UIEntity> {
    void OnUpdate() final {
        const TRef* reference = IsLinked() ? Entity().template TryGet<TRef>() : nullptr;
        Show(reference ? Role().template Of<typename TOther::Context>().template Find<Indices::Id>(reference->*ID)
                       : nullptr);
    }
    void OnUnlinked() final { Show(nullptr); }

    void Show(TOther* p_other) {
        if (m_refEntity.Get() == p_other) return;
        m_refEntity = p_other ? EntityHandle(*p_other) : EntityHandle<TOther>();
        for (auto* view : Owner().template FindAll<Views::ObjectView<TOther>>()) {
            if (p_other)
                view->Link(Role(), p_other);
            else
                view->Unlink();
        }
    }

    EntityHandle<TOther> m_refEntity;
};

class GameEntityRefView final : public ACrossContextRefView<GameEntity, GameEntityRef, &GameEntityRef::EntityId> {};
class CardsEntityRefView final : public ACrossContextRefView<CardsEntity, CardsEntityRef, &CardsEntityRef::CardId> {};

struct LinkToLocalPlayerUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<LinkToLocalPlayer>();
    void Update(UIEntity& p_element) {
        if (const GameEntity* player = LocalPlayerOf(Game()))
            p_element.ReplaceIfDifferent<GameEntityRef>({player->Get<Id>().Value});
        else
            p_element.TryRemove<GameEntityRef>();
    }
};

}

LISTED(UI::GameEntityRefView)
LISTED(UI::CardsEntityRefView)
SCHEDULED(UI::LinkToLocalPlayerUpdater)
