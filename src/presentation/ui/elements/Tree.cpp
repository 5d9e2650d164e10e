// The interface is a tree of entities: one root, a group for each layer that is in use, and the elements in them.
#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/ui/Elements.h"
#include "engine/input/Input.h"
#include "engine/input/Touches.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

struct UIRootCreator final : UISpawner<&UIConfigComponent::RootTemplate> {};

struct UIGroupCreator : DrovSystem {
    static constexpr auto Whom = AllOf<UIElement>();
    static constexpr ETrigger When = ETrigger::Added;

    bool IsReady() { return Config().HasUnique<UIConfigComponent>(); }

    void Update(UIEntity& p_element) {
        const EUIGroup layer = p_element.Get<UIElement>().UIGroup;
        UIEntity* group = UI().Find<Indices::UIGroup>(layer);
        if (!group) {
            group = &AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<UIConfigComponent>().GroupTemplate);
            group->Add<UIGroup>({layer});
        }
        p_element.Replace<Parent>({group->Get<Id>().Value});
    }
};

struct UIGroupParenter : DrovSystem {
    static constexpr auto Whom = AllOf<UIGroup>().NoneOf<Parent>();
    bool IsReady() { return UI().Is<UIRoot>(); }
    void Update(UIEntity& p_group) { p_group.Add<Parent>({UI().UniqueEntity<UIRoot>()->Get<Id>().Value}); }
};

/// The size of the HUD's canvas. Fingers need large buttons. Players with keys and a mouse get smaller ones, and see
/// more of the match.
static constexpr Vector2 FOR_FINGERS{1280, 720}, FOR_KEYS{1600, 900};

class UIGroupView final : public ViewOf<UIEntity> {
    void Initialize() override {
        using enum EUIGroup;
        constexpr EUIGroup BACK_TO_FRONT[] = {Background, Hud, Pins, Overlay, Menus, Foreground};
        const EUIGroup layer = Entity().Get<UIGroup>().Group;
        const auto order = std::ranges::find(BACK_TO_FRONT, layer) - BACK_TO_FRONT;
        m_canvas = Engine::Ensure<Engine::Canvas>(Owner());
        m_canvas->SetSortingOrder(static_cast<int32_t>(order));
        Owner().SetName("UIGroupView :: " + std::string(NameOf(layer)));
    }
    void OnUpdate() override {
        if (!IsLinked() || Entity().Get<UIGroup>().Group != EUIGroup::Hud) return;
        const Vector2 size = Engine::Input::IsTouchScreenInUse() ? FOR_FINGERS : FOR_KEYS;
        if (std::exchange(m_size, size) != size) m_changedAt = Engine::Touches::UpdateCount();
        // A button must not move away from the finger that presses it. The next update shows the finger.
        const bool isPressed = std::ranges::any_of(Engine::Touches::Fingers(), [](const auto& p_finger) {
            using enum Engine::EFingerKind;
            return p_finger->Kind == Touch || p_finger->Kind == Pointer;
        });
        if (!isPressed && m_changedAt != Engine::Touches::UpdateCount())
            m_canvas->Put(&Engine::CanvasSettings::ReferenceSize, size);
    }

    Vector2 m_size;
    uint64_t m_changedAt = 0;
    Engine::Ref<Engine::Canvas> m_canvas;  // not a part: the canvas comes only with the link
};

/// The parent of buttons that lie under a thumb. Players with keys and a mouse only look up their keys there. So the
/// buttons are small, but all that one reads on them stays as large as elsewhere.
class ThumbButtons final : public Engine::Component {
    void OnUpdate() override {
        constexpr float SIZE_WITH_KEYS = 0.7f;
        const auto* canvas = Owner().FindAbove<Engine::Canvas>();
        const float size = canvas && canvas->Get().ReferenceSize == FOR_KEYS ? SIZE_WITH_KEYS : 1;
        if (std::exchange(m_size, size) == size) return;
        Owner().SetLocalScale(ONE * size);
        for (const auto* label : Owner().FindAllBelow<Engine::Label>(Engine::ESearch::All)) {
            Engine::Object& around = *label->Owner().Parent();
            (around.Name() == "KeyHint" ? around : label->Owner()).SetLocalScale(ONE / size);
        }
    }
    float m_size = 1;
};

}

SCHEDULED(UI::UIRootCreator)
SCHEDULED(UI::UIGroupCreator)
SCHEDULED(UI::UIGroupParenter)
LISTED(UI::UIGroupView)
LISTED(UI::ThumbButtons)
