/*
 * Lets players touch panels that stand in the world. The components set up the engine's canvas,
 * mask, image and label when they wake or their settings change. In each frame, a button or scroll
 * rect fits a box collider to its area through TouchArea, using the canvas and depth that Element
 * found when it was enabled. Touches arrive in FingerTap, which flashes and clicks, or in
 * FingerDown, which starts a drag that OnUpdate follows.
 */
#include "presentation/ui/widgets/WorldPanels.h"

#include "core/views/Listed.h"
#include "core/views/SceneObjectExtension.h"
#include "engine/Loop.h"
#include "engine/Scene.h"
#include "engine/render/Material.h"
#include "engine/ui/Label.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::UI3D {

using Engine::Ensure;

void Canvas::OnSet() {
    // Do nothing in a template, because the content's settings for the engine's canvas may not be applied yet.
    if (&Owner().Scene() == &Engine::Scene::Templates()) return;
    const Engine::CanvasSettings settings{.Mode = Engine::ECanvasMode::World, .TwoSided = Get().TwoSided};
    if (auto* canvas = Owner().Find<Engine::Canvas>())
        canvas->Put(&Engine::CanvasSettings::TwoSided, settings.TwoSided);
    else
        Owner().Add<Engine::Canvas>(settings);
}

void Mask::OnAwake() { Ensure<Engine::Mask>(Owner()).Set({Get().Radius}); }

void Element::OnEnable() {
    m_canvas = Owner().FindAbove<UI3D::Canvas>();
    m_mask = Owner().FindAbove<Mask>();
    m_depth = 0;
    // Depth stays 0 without a canvas or on the canvas's own object. Otherwise the parents below
    // the canvas are counted: a button in a frame in the canvas has depth 1.
    if (!m_canvas || &m_canvas->Owner() == &Owner()) return;
    for (const Engine::Object* above = Owner().Parent(); above != &m_canvas->Owner(); above = above->Parent())
        ++m_depth;
}

void TouchArea::AddNeeded(Engine::Object& p_object) {
    SceneObjectExtension::SetLayer(p_object, "Interactable", false);
    Ensure<Element>(p_object);
    Ensure<Engine::BoxCollider>(p_object);
}

void TouchArea::Cover(bool p_isInteractable, const Rect& p_area) {
    // The step is both the thickness of a box and the distance between depths, so neighbouring
    // boxes meet without overlapping: depth 1 spans -0.15 to -0.05, depth 2 spans -0.25 to -0.15.
    constexpr float STEP = 0.1f;
    const bool isOpen = p_isInteractable && m_element->Canvas() && m_element->Canvas()->Get().Interactable;
    m_collider->SetEnabled(isOpen && p_area.Width > 0 && p_area.Height > 0);
    const Vector2 middle = Engine::CenterOf(p_area);
    // The collider of an inner element is a little nearer to the camera, so that a ray hits it before the outer one.
    const Vector3 center{middle.X, middle.Y, -STEP * static_cast<float>(m_element->Depth())},
        size{p_area.Width, p_area.Height, STEP};
    // This runs in each frame, so the collider is set only when its box has changed.
    if (m_collider->IsEnabled() && (m_collider->Get().Center != center || m_collider->Get().Size != size))
        m_collider->Set({center, size});
}

void Image::OnSet() {
    if (&Owner().Scene() == &Engine::Scene::Templates()) return;
    auto& image = Ensure<Engine::Image>(Owner());
    image.Set({.Color = Get().Color, .Sprite = Get().Sprite, .PreserveAspect = Get().PreserveAspect});
    image.SetEnabled(static_cast<bool>(Get().Sprite));
}

void Text::OnAwake() {
    auto& label = Ensure<Engine::Label>(Owner());
    if (Get().MaterialOverride) label.SetMaterial(Engine::Material::Named(*Get().MaterialOverride.RuntimeKey()));
}

void Button::OnUpdate() {
    Rect area = m_area.Frame().GetRect();
    // The mask's area is in the mask's own coordinates, so it is brought into those of the button
    // before the two are intersected. If no width or height is left, Cover disables the collider.
    if (const Mask* mask = m_area.Place().ParentMask()) {
        const Matrix toOwn = Owner().WorldMatrix().Inverse() * mask->Owner().WorldMatrix();
        area = Engine::Intersection(area, Engine::BoundsOf(mask->Area(), toOwn));
    }
    m_area.Cover(Get().Interactable, area);
    if (m_flashStart) Flash();
}

void Button::Flash() {
    constexpr double SECONDS = 1 / 6.0;
    const auto way = static_cast<float>((Engine::GameTime() - *m_flashStart) / SECONDS);
    if (m_graphic) m_graphic->SetColor(way < 1 ? Engine::Mix(Get().ClickColor, m_ownColor, way) : m_ownColor);
    if (way >= 1) m_flashStart.reset();
}

bool Button::FingerTap(const Controls::WorldTouch& p_touch) {
    if (!p_touch.IsFirstHit || p_touch.Hit.Distance > Get().InteractableDistance) return false;
    // A tap during a flash still clicks, but must not store the colour again: the graphic then
    // shows a mixture, which would stay as its own colour after the flash.
    if (m_graphic && !m_flashStart) {
        m_ownColor = m_graphic->GetColor();
        m_flashStart = Engine::GameTime();
        Flash();
    }
    OnClick.Invoke();
    return true;
}

void InputField::OnAwake() {
    Ensure<Engine::TextField>(Owner());
    Ensure<Button>(Owner());
}

void InputField::OnEnable() { m_clicks = m_button->OnClick.Subscribe(this, &InputField::OnClick); }

void InputField::OnDisable() { m_clicks.Stop(); }

void InputField::OnUpdate() {
    // The focus is recorded only while no finger is down. A tap on a focused field thus still
    // finds true here, and OnClick turns it to false instead of opening the keyboard again.
    if (Engine::Touches::Fingers().empty()) m_wasFocused = m_field->IsFocused();
}

void InputField::OnClick() {
    m_wasFocused = !m_wasFocused;
    m_field->SetFocus(m_wasFocused);
}

bool ScrollRect::FingerDown(const Controls::WorldTouch& p_touch) {
    if (p_touch.Hit.Distance > Get().InteractableDistance) return false;
    m_activeFinger = p_touch.Finger.Keep();
    m_lastPoint = p_touch.Hit.Point;
    return true;
}

void ScrollRect::OnUpdate() {
    m_area.Cover(Get().Interactable, m_area.Frame().GetRect());
    if (m_activeFinger) FollowFinger();
}

void ScrollRect::FollowFinger() {
    const Engine::Camera* camera = Cameras::PlayerCamera::Instance.Get();
    if (!camera || !m_activeFinger->IsActive) return m_activeFinger.reset();
    const auto [origin, direction] = camera->ScreenRay(m_activeFinger->Position);
    const Vector3 normal = Owner().WorldRotation() * FORWARD;
    const float distance = Dot(Owner().WorldPosition() - origin, normal) / Dot(direction, normal);
    // A ray parallel to the panel divides by zero, which gives infinity or NaN. The negated
    // comparison also catches NaN, and a panel behind the camera gives a negative distance; each
    // of these ends the drag.
    if (!(distance > 0) || std::isinf(distance)) return m_activeFinger.reset();

    const Vector3 point = origin + direction * distance;
    const Engine::Object& frame = Owner().Parent() ? *Owner().Parent() : Owner();
    const Vector3 way = frame.WorldMatrix().Inverse().Direction(point - std::exchange(m_lastPoint, point));
    // The content follows the finger, so the position moves the opposite way: 50 units to the
    // right on a frame 200 wide lower X by 0.25. An empty frame would divide by zero.
    const Vector2 size = m_area.Frame().Size();
    if (size.X > 0 && size.Y > 0)
        m_view->SetNormalizedPosition(m_view->NormalizedPosition() - Vector2{way.X / size.X, way.Y / size.Y});
}

}

LISTED(UI3D::Canvas)
LISTED(UI3D::Element)
LISTED(UI3D::Image)
LISTED(UI3D::Mask)
LISTED(UI3D::Text)
LISTED(UI3D::Button)
LISTED(UI3D::InputField)
LISTED(UI3D::ScrollRect)
