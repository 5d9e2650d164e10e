// Panels that stand in the world, and are touched through the player's camera. They are drawn like any canvas, in the
// order of the tree. Each of these components adds the engine's component to its object, unless the content has added
// it already.
#pragma once
#include "engine/physics/Collider.h"
#include "engine/ui/Image.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::UI3D {

struct CanvasSettings {
    bool Interactable = true;
    bool TwoSided = false;
};
FIELDS(CanvasSettings, Interactable, TwoSided)

class Canvas final : public Engine::Authored<CanvasSettings> {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Canvas";

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
};

struct MaskSettings {
    float Radius = 0;
};
FIELDS(MaskSettings, Radius)

class Mask final : public Engine::Authored<MaskSettings> {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Mask";

    Rect Area() const { return m_rect->GetRect(); }

private:
    void OnAwake() override;

    Part<Engine::RectTransform> m_rect{*this};
};

/// The element's place in its panel, since the element was enabled.
class Element final : public Engine::Component {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Element";

    UI3D::Canvas* Canvas() const { return m_canvas.Get(); }
    Mask* ParentMask() const { return m_mask.Get(); }
    /// The number of objects between the element and the canvas.
    int32_t Depth() const { return m_depth; }

private:
    void OnEnable() override;

    Engine::Ref<UI3D::Canvas> m_canvas;
    Engine::Ref<Mask> m_mask;
    int32_t m_depth = 0;
};

/// The area in which a component of a panel can be touched. The component has it as a member, and adds what it needs
/// when it wakes.
class TouchArea {
public:
    explicit TouchArea(Engine::Component& p_user) : m_element(p_user), m_rect(p_user), m_collider(p_user) {}
    static void AddNeeded(Engine::Object& p_object);

    void Cover(bool p_isInteractable, const Rect& p_area);
    const Element& Place() const { return *m_element; }
    const Engine::RectTransform& Frame() const { return *m_rect; }

private:
    Part<Element> m_element;
    Part<Engine::RectTransform> m_rect;
    Part<Engine::BoxCollider> m_collider;
};

struct ImageSettings {
    SpriteReference Sprite;
    Drovix::Color Color = Engine::WHITE;
    bool PreserveAspect = false;
};
FIELDS(ImageSettings, Sprite, Color, PreserveAspect)

class Image final : public Engine::Authored<ImageSettings> {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Image";

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
};

struct TextSettings {
    MaterialReference MaterialOverride;
};
FIELDS(TextSettings, MaterialOverride)

/// For the object of a label.
class Text final : public Engine::Authored<TextSettings> {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Text";

private:
    void OnAwake() override;
};

struct ButtonSettings {
    bool Interactable = true;
    float InteractableDistance = 10;
    Color ClickColor = Engine::WHITE;
};
FIELDS(ButtonSettings, Interactable, InteractableDistance, ClickColor)

/// Its collider covers only the part that the mask leaves visible.
class Button final : public Engine::Authored<ButtonSettings>, public Controls::ITouchTap {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.Button";

    JAction<> OnClick;
    bool FingerTap(const Controls::WorldTouch& p_touch) override;

private:
    void OnAwake() override { TouchArea::AddNeeded(Owner()); }
    void OnUpdate() override;
    void Flash();

    TouchArea m_area{*this};
    OptionalPart<Engine::AGraphic> m_graphic{*this};
    std::optional<double> m_flashStart;
    Color m_ownColor;
};

/// For an object with a button and the engine's text field: a tap gives the field the keyboard, or removes it.
class InputField final : public Engine::Component {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.InputField";

private:
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdate() override;
    void OnClick();

    Part<Engine::TextField> m_field{*this};
    Part<Button> m_button{*this};
    JSubscription m_clicks;
    bool m_wasFocused = false;  // the state before the finger went down, because a touch ends any edit
};

struct ScrollRectSettings {
    bool Interactable = true;
    float InteractableDistance = 10;
};
FIELDS(ScrollRectSettings, Interactable, InteractableDistance)

/// For the object of the engine's scroll view.
class ScrollRect final : public Engine::Authored<ScrollRectSettings>, public Controls::ITouchDown {
public:
    static constexpr std::string_view CONTENT_NAME = "UI3D.ScrollRect";

    bool FingerDown(const Controls::WorldTouch& p_touch) override;

private:
    void OnAwake() override { TouchArea::AddNeeded(Owner()); }
    void OnUpdate() override;
    void FollowFinger();

    TouchArea m_area{*this};
    Part<Engine::ScrollView> m_view{*this};
    std::shared_ptr<Engine::Finger> m_activeFinger;
    Vector3 m_lastPoint;
};

}
