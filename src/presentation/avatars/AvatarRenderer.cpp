/*
 * Builds the visible body of an avatar and dresses it. The avatar is merged with a base that fills
 * its gaps, and a request starts Build, a routine that waits for the models, clones a body,
 * colours its parts and merges clothes and eyes into the body's mesh. Colours have to be set
 * before the merge, because the materials of the items read them from the parts. For crowds, the
 * work is spread over frames by turns that all renderers share, and a plain figure stands in
 * meanwhile. The components at the end switch renderers on and off through their AutoLoad.
 */
#include "presentation/avatars/AvatarRenderer.h"

#include "core/assets/AssetLoad.h"
#include "core/base/JDebug.h"
#include "core/loop/Turns.h"
#include "core/views/Listed.h"
#include "core/views/SceneObjectExtension.h"
#include "data/cinematics/Graphics.h"
#include "engine/Part.h"
#include "engine/animation/Animator.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/MergedMesh.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Avatars {

using Engine::Animator;
using Engine::Object;

namespace {

constexpr std::string_view SHADOW_BLENDSHAPE_KEY = "Feminine", SHADOW_PROPERTY = "_VertexShadowStrength";
constexpr const char* EYES[] = {"Eye_RightMesh", "Eye_LeftMesh"};
constexpr const char* FIGURE = "Figure";  // the part that is shown until the avatar is dressed

/// Keeps the state of a movement when an avatar gets a new body.
class AnimatorBackup {
public:
    // Without an old body the animator is null, and the backup stays empty.
    explicit AnimatorBackup(Animator* p_animator) {
        if (!p_animator) return;
        // Values of all other types are carried as floats. Triggers are left out, because setting
        // one again would start its transition a second time.
        for (const auto& [name, type] : p_animator->Parameters())
            if (type != Engine::EParameter::Trigger) m_parameters.emplace_back(name, p_animator->GetFloat(name));
        for (int32_t layer = 0; layer < p_animator->LayerCount(); ++layer)
            m_states.push_back(p_animator->CurrentState(layer));
    }

    void RestoreTo(Animator* p_animator) const {
        if (!p_animator) return;
        for (const auto& [name, value] : m_parameters) p_animator->SetFloat(name, value);
        // States are matched to layers by their order: the second state goes to layer 1. The time
        // within the state is kept too, so a step goes on where it was.
        for (int32_t layer = 0; const Engine::AnimatorState& state : m_states)
            p_animator->Play(state.Name, layer++, state.NormalizedTime);
        // Moves the animator on by a short step, so that the new body takes the restored pose now
        // and not at its next update.
        p_animator->Advance(0.033f);
    }

private:
    std::vector<std::pair<std::string, float>> m_parameters;
    // One for each layer, in the order of the layers.
    std::vector<Engine::AnimatorState> m_states;
};

// Null for an item without a model. It doesn't wait for the load, so Build first makes sure that
// the models are there.
std::shared_ptr<const Engine::RenderMesh> MeshOf(const AssetReference& p_model) {
    return p_model ? LoadForGood(*p_model.RuntimeKey()).GetShared<Engine::RenderMesh>() : nullptr;
}

void ApplyMask(const BodyMask& p_mask, Engine::Material& p_material) {
    // The names of the fields are part of the shader's interface: a field Arm sets the property
    // _Arm, so renaming it breaks the link. Inactive regions are written as 0, so that no earlier
    // value remains.
    ForEachField(p_mask, [&](const char* p_region, const ActiveFloat& p_hidden) {
        p_material.SetFloat(std::string("_") + p_region, p_hidden.Active ? p_hidden.Value : 0);
    });
}

}

void AvatarRenderer::OnAwake() {
    // Set directly, because SetAvatar merges both right after it.
    m_avatarBase = ToAvatar(Get().AvatarBase);
    SetAvatar(ToAvatar(Get().Avatar));
    m_autoLoad = Get().AutoLoad;
}

void AvatarRenderer::OnUpdate() {
    // Acts on changes alone. Apply or Clear called by others therefore isn't undone in the next
    // frame.
    if (std::exchange(m_wasAutoLoad, m_autoLoad) != m_autoLoad) m_autoLoad ? Apply() : Clear();
}

void AvatarRenderer::SetAvatarBase(Avatar p_avatar) {
    m_avatarBase = std::move(p_avatar);
    // Changes nothing that is visible. The new merge is used by the next build, or by one that is
    // still waiting.
    m_mergedAvatar = Merge(m_avatarBase, m_avatar);
}

void AvatarRenderer::SetAvatar(Avatar p_avatar) {
    m_avatar = std::move(p_avatar);
    m_mergedAvatar = Merge(m_avatarBase, m_avatar);
}

// --- A new body

void AvatarRenderer::Apply(bool p_ignoreItems) {
    Start({.Template = DEFAULT_AVATAR_BODY_PATH, .IgnoresItems = p_ignoreItems});
}
void AvatarRenderer::ShowFullAvatar(bool p_forceLayers, bool p_takesTurns) {
    Start({.Template = DEFAULT_AVATAR_BODY_PATH, .ForcesLayers = p_forceLayers, .TakesTurns = p_takesTurns});
}
// Such a build ends before the merge, so OnAvatarApplied isn't invoked for it.
void AvatarRenderer::ShowBodyOnly(const std::string& p_template) { Start({.Template = p_template, .IsFull = false}); }

void AvatarRenderer::Clear() {
    // The routine has to stop first, because it would go on working on the destroyed body.
    m_pending.Stop();
    DestroyBody();
}

void AvatarRenderer::Start(Request p_request) { m_pending.Start(Build(std::move(p_request))); }

Engine::Routine AvatarRenderer::Build(Request p_request) {
    // In a crowd that is new to the memory, a body takes up to 0.5 ms, and its clothes up to 1.5 ms.
    static Turns s_bodies(200), s_clothes(60), s_merged(60);
    const Engine::Ref<Object> owner(Owner());
    // The old body stays until the new one is ready, so that the avatar doesn't flicker when the player tries on an
    // item.
    for (bool isLoaded = false;; co_await Engine::NextFrame()) {
        if (!owner) co_return;  // destroyed in this frame
        // Once true, this isn't asked again while the request waits for its turn.
        isLoaded = isLoaded || IsLoaded(p_request);
        if (!isLoaded) continue;
        if (!p_request.TakesTurns || s_clothes.IsMine(this, DistanceToViewer())) break;
        // An avatar without a body gets one early and shows it as a figure, then stays in this
        // loop until the turn of its clothes comes. An avatar that has a body keeps it and just
        // waits.
        if (m_bodyInstance || !s_bodies.IsMine(this, DistanceToViewer())) continue;
        if (!RenewBody(p_request)) co_return;
        ShowFigure(true);
    }
    // A figure keeps its body, so that its movement goes on while it gets dressed.
    if (!(m_isFigure && p_request.IsFull) && !RenewBody(p_request)) co_return;
    if (p_request.ForcesLayers) SceneObjectExtension::SetLayer(*m_bodyInstance, "Players", true);
    if (!p_request.IgnoresItems) ApplySkin();
    if (!p_request.IsFull) {
        // The first-person arms wear no items, but they show the sleeves of the avatar's clothes.
        for (const auto& [item, color] : m_mergedAvatar.Items)
            if (item) ApplyColor(*item, color);
        co_return;
    }
    if (!p_request.IgnoresItems) ApplyItems();
    if (m_bodyRenderer) {
        // ToMerge copies colours and meshes from the parts, so it comes after ApplySkin and
        // ApplyItems.
        const auto merging = std::make_shared<Merging>(ToMerge(!p_request.IgnoresItems));
        // The figure can be seen while the merge goes on over several frames, so this path may
        // wait, both for the result and for its turn to show it.
        if (m_isFigure) {
            merging->Start();
            // After a slow picture, many meshes are done at once.
            while (!merging->IsDone() || !s_merged.IsMine(this, DistanceToViewer())) {
                co_await Engine::NextFrame();
                if (!owner) co_return;
            }
            ShowFigure(false);
        } else {
            // Here the undressed body was created in this same frame. The merge is done without
            // waiting, so that no picture shows the body before its clothes.
            merging->Work();
        }
        merging->ShowOn(*m_bodyRenderer);
        // The mesh of the body now has these parts in it. Their objects would only cost time, because all objects of a
        // body hear of each movement of the avatar.
        for (const char* name : {EYES[0], EYES[1], FIGURE})
            if (Object* part = FindPart(*m_bodyInstance, name)) part->DestroyNow();
    }
    OnAvatarApplied.Invoke(this);
}

/// The catalogue names the body's models as its dependencies, so its bones and materials are loaded with it.
bool AvatarRenderer::IsLoaded(const Request& p_request) const {
    // Arms alone and a body without items don't need the models of the clothes.
    const bool hasItems = !p_request.IsFull || p_request.IgnoresItems || AreModelsLoaded(m_mergedAvatar);
    return LoadForGood(p_request.Template).IsDone() && hasItems;
}

float AvatarRenderer::DistanceToViewer() const {
    const Engine::Camera* camera = Cameras::RenderCamera::Instance.Get();
    // Without a camera, the avatar counts as being right at the viewer.
    return camera ? Distance(camera->Owner().WorldPosition(), Owner().WorldPosition()) : 0;
}

bool AvatarRenderer::RenewBody(const Request& p_request) {
    // The state must be read before DestroyBody removes the old animator.
    const AnimatorBackup backup(BodyAnimator());
    DestroyBody();
    const Object* body = LoadForGood(p_request.Template).Prefab();
    // The old body is gone by now. After a failure the avatar has none, and Build ends.
    if (!body) {
        JDebug::LogError(p_request.IsFull ? "Default avatar body failed to load, result is NULL"
                                          : "Trying to instantiate null object on " + Owner().Name());
        return false;
    }
    CreateBody(*body);
    backup.RestoreTo(BodyAnimator());
    // Comes after the restore, so that listeners find the new body already in its movement.
    OnBodyCreated.Invoke(p_request.IgnoresItems);
    return true;
}

void AvatarRenderer::ShowFigure(bool p_isFigure) {
    Object* figure = FindPart(*m_bodyInstance, FIGURE);
    // A body without a figure isn't marked as one, so Build makes a new body for the clothes.
    if (!figure || !m_bodyRenderer) return;
    m_isFigure = p_isFigure;
    m_bodyRenderer->SetEnabled(!p_isFigure);
    figure->SetActive(p_isFigure);
    if (m_bodyAnimator) m_bodyAnimator->Advance(0);  // the mesh that appears has an old pose
    // The figure wears no items, so it is tinted in the colour of the top to resemble the dressed
    // avatar.
    const Customization* top = GetItem(EBodyPart::Top);
    if (top && top->Asset->Palette)
        figure->Find<Engine::SkinnedMeshRenderer>()->SetTint((*top->Asset->Palette)[top->ColorIndex]);
}

void AvatarRenderer::DestroyBody() {
    // Listeners are told while the old body still exists, so that they can let go of its objects.
    if (m_bodyInstance) OnBodyClearing.Invoke();
    while (!Owner().Children().empty()) Owner().Children().back()->DestroyNow();
    // The pieces are destroyed, so they are forgotten here. Palette and colour index stay with the
    // part.
    for (Part& part : m_parts) part.Colorables = {};
    m_skeleton = {};
    m_isFigure = false;
}

void AvatarRenderer::CreateBody(const Object& p_template) {
    Object& body = p_template.Clone(&Owner());
    m_bodyInstance = body;
    m_bodyRenderer = body.FindBelow<Engine::SkinnedMeshRenderer>();
    m_bodyAnimator = body.FindBelow<Animator>();
    if (m_bodyAnimator) m_bodyAnimator->LeavesJoints = true;
    if (m_bodyRenderer) m_skeleton = Avatars::Skeleton(m_bodyRenderer->Bones());
    // Several pieces can belong to one part, and a colour set on the part then reaches them all.
    for (Colorable* piece : body.FindAllBelow<Colorable>()) PartOf(piece->Get().BodyPart).Colorables.Add(*piece);
    for (const auto* dummy : body.FindAllBelow<Animations::DummyReferenceComponent>()) {
        const std::string& bone = dummy->Get().Bone;
        // Needs the skeleton from above. A dummy whose bone is unnamed or not in this body stays
        // where the template has it.
        if (!bone.empty() && m_skeleton.GetBoneIndex(bone) >= 0)
            dummy->Owner().SetParent(m_skeleton.TryGetBone(bone)->Transform.Get(), EParentingMode::KeepLocalValues);
    }
}

// --- The clothes

void AvatarRenderer::ApplySkin() {
    // The skin's palette belongs to the avatar, not to an item. It is set first, because
    // SetColorIndex looks up the colour in it.
    PartOf(EBodyPart::Skin).Palette = m_mergedAvatar.ColorPalette;
    SetColorIndex(EBodyPart::Skin, m_mergedAvatar.SkinColorInColorpalette);
}

void AvatarRenderer::ApplyColor(const Item& p_item, int32_t p_color) {
    const EBodyPart part = p_item.ColorablePart();
    // The part that an item colours can differ from the part where it is worn. Skin is left to
    // ApplySkin, and an item without a palette leaves the colour of the part as it is.
    if (!p_item.Palette || p_item.BodyPart() == EBodyPart::Skin || part == EBodyPart::None) return;
    PartOf(part).Palette = p_item.Palette;
    SetColorIndex(part, p_color);
}

void AvatarRenderer::ApplyItems() {
    // Colours come first, because the material of a head or a nose uses the colour of another part.
    for (const auto& [item, color] : m_mergedAvatar.Items) {
        if (!item) continue;
        ApplyColor(*item, color);
        ApplyPainted(*item);
    }
}

Merging AvatarRenderer::ToMerge(bool p_isDressed) {
    // Starts from the bare body, and each merged item with a mask adds the regions that it covers.
    BodyMask mask = BARE_SKIN;
    std::vector<Mergeable> mergeables;
    for (const auto& [item, color] : m_mergedAvatar.Items) {
        // When undressed, all items are skipped here and the eyes alone are merged.
        if (!p_isDressed || !item || !item->IsMergeable()) continue;
        if (item->Asset.BodyMask) MergeWith(mask, *item->Asset.BodyMask);
        mergeables.push_back({item->Name, MeshOf(item->Asset.Mesh), MaterialFor(*item)});
    }
    // In a crowd, two more figures for each avatar would double the work for its picture.
    for (const char* name : EYES) {
        const Object* eye = FindPart(*m_bodyInstance, name);
        auto* renderer = eye ? eye->Find<Engine::SkinnedMeshRenderer>() : nullptr;
        if (!renderer || !renderer->GetMesh()) continue;
        mergeables.push_back({name, renderer->GetMesh(), renderer->SharedMaterial()});
    }
    ApplyMask(mask, m_bodyRenderer->OwnMaterial());
    return {*m_bodyRenderer, m_skeleton, mergeables, m_mergedAvatar.Deformations};
}

void AvatarRenderer::ApplyPainted(const Item& p_item) {
    const ItemAsset& asset = p_item.Asset;
    if (asset.Kind == EItemKind::MergeableCustoAsset) return;
    if (asset.Texture) PartOf(p_item.BodyPart()).Colorables.SetTexture(Engine::Texture::Named(*asset.Texture.Guid));
    // Keeps the index that ApplyColor may have set. Unlike there, a missing palette is passed on
    // as well, which turns the part white.
    if (!p_item.IsMergeable()) SetColorPalette(p_item.BodyPart(), p_item.Palette);
    if (asset.Kind != EItemKind::Eye) return;
    // The meshes are put on the eye objects of the body, where ToMerge picks them up.
    for (const auto& [name, model] : {std::pair(EYES[0], &asset.Right), {EYES[1], &asset.Left}}) {
        const Object* eye = FindPart(Owner(), name);
        if (auto* renderer = eye ? eye->Find<Engine::AMeshRenderer>() : nullptr) renderer->SetMesh(MeshOf(*model));
    }
}

std::shared_ptr<Engine::Material> AvatarRenderer::MaterialFor(const Item& p_item) const {
    const Text key = p_item.Asset.Material.RuntimeKey();
    // A copy, because the colours set below belong to this avatar, while others may use the same
    // named material.
    auto material = (key ? Engine::Material::Named(*key) : Engine::Material::Default())->Copy();
    if (material->Find(SHADOW_PROPERTY))
        material->SetFloat(SHADOW_PROPERTY,
                           AvatarUtility::WeightOf(SHADOW_BLENDSHAPE_KEY, m_mergedAvatar.Deformations));
    // An item's material can take its colour or texture from any part, not just its own. An empty
    // name means that the material doesn't want that value.
    for (const auto& [part, colorName, textureName] : p_item.Asset.Colorables) {
        const ColorableCollection& shown = PartOf(part).Colorables;
        if (!colorName.empty()) material->SetColor(colorName, shown.GetColor());
        if (!textureName.empty() && shown.GetTexture()) material->SetTexture(textureName, shown.GetTexture());
    }
    return material;
}

void AvatarRenderer::SetColorPalette(EBodyPart p_part, std::optional<ColorPalette> p_palette) {
    PartOf(p_part).Palette = std::move(p_palette);
    // The chosen index stays, so the part shows the colour at the same position of the new
    // palette.
    SetColorIndex(p_part, GetColorIndex(p_part));
}

void AvatarRenderer::SetColorIndex(EBodyPart p_part, int32_t p_index) {
    Part& part = PartOf(p_part);
    part.ColorIndex = p_index;
    // With a palette, index 2 gives its third colour, so the index must fit the palette. Without
    // one, the part is white and the index is just remembered.
    part.Colorables.SetColor(part.Palette ? (*part.Palette)[p_index] : Engine::WHITE);
}

const Customization* AvatarRenderer::GetItem(EBodyPart p_part) const {
    // The avatar's own item wins, and the base fills the gap. Null when neither has one.
    const Customization* own = FindItem(m_avatar, p_part);
    return own ? own : FindItem(m_avatarBase, p_part);
}

// --- Figures of the content

struct AvatarGroupSettings {
    bool AutoLoad = false;
};
FIELDS(AvatarGroupSettings, AutoLoad)

/// Switches all renderers below it on or off.
class AvatarRendererGroup final : public Engine::ComponentWith<AvatarGroupSettings> {
    void OnStart() override {
        // Searched once, so renderers that are added below later aren't switched by this group.
        for (AvatarRenderer* renderer : Owner().FindAllBelow<AvatarRenderer>(Engine::ESearch::All))
            m_renderers.emplace_back(renderer);
    }
    void OnUpdate() override {
        // Set in each frame, which is cheap because a renderer reacts to changes alone. A renderer
        // destroyed since the start is skipped.
        for (const auto& renderer : m_renderers)
            if (renderer) renderer->SetAutoLoad(Get().AutoLoad);
    }

    std::vector<Engine::Ref<AvatarRenderer>> m_renderers;
};

struct OptionalAvatarSettings {
    Rendering::EGraphicQuality MinQuality = Rendering::EGraphicQuality::Low;
};
FIELDS(OptionalAvatarSettings, MinQuality)

/// A figure that is only decoration. Slow devices leave it out.
class OptionalAvatar final : public Engine::ComponentWith<OptionalAvatarSettings> {
    // Decides at once, without waiting for the first update.
    void OnStart() override { OnUpdate(); }
    void OnUpdate() override {
        // The role may not be known at the start, so it is looked up until it is found and then
        // kept.
        if (!m_client) m_client = Views::RoleBehind(Owner());
        const auto* settings = m_client ? m_client->game.TryUnique<Rendering::GraphicSettings>() : nullptr;
        // Hidden as long as the client or its settings are missing. The comparison relies on the
        // qualities being declared from low to high. When the player changes the quality, the
        // figure appears or goes in the same way.
        const bool isShown = settings && settings->Quality >= Get().MinQuality;
        if (m_renderer) m_renderer->SetAutoLoad(isShown);
    }

    OptionalPart<AvatarRenderer> m_renderer{*this};
    Contexts* m_client = nullptr;  // lives longer than the objects that it shows
};

}

LISTED(Avatars::AvatarRenderer)
LISTED(Avatars::AvatarRendererGroup)
LISTED(Avatars::OptionalAvatar)
