/*
 * Registers the drawable and animated components and connects the engine's art hooks to the asset
 * system. Meshes, pictures and sprites come through ArtLoad, which wraps an asset load, while
 * materials and shaders are read at once from their files. The hooks are plain assignments, so
 * they have to be set before anything asks them for art.
 */
#include "core/assets/ArtAssets.h"
#include "core/assets/AssetLoad.h"
#include "core/assets/ContentFile.h"
#include "core/assets/SceneComponents.h"
#include "core/assets/Types.h"
#include "core/base/ContentFolder.h"
#include "core/types/TypeTable.h"
#include "engine/animation/AnimationFile.h"
#include "engine/animation/Animator.h"
#include "engine/animation/BoneSocket.h"
#include "engine/render/Camera.h"
#include "engine/render/Instances.h"
#include "engine/render/Lighting.h"
#include "engine/render/Particles.h"

namespace Drovix {
namespace {

using namespace Engine;

// Presents an asset load through the engine's interface. Each getter asks the same load for a
// different type, so the caller picks the one that fits the key it requested.
class ArtLoad final : public IArtLoad {
public:
    explicit ArtLoad(const std::string& p_key) : m_asset(Assets::GetOrLoadAssetAsync(p_key)) {}
    bool IsDone() override { return m_asset->IsDone(); }
    std::shared_ptr<const RenderMesh> Mesh() const override { return m_asset->GetShared<RenderMesh>(); }
    std::shared_ptr<const Pixels> Picture() const override { return m_asset->GetShared<Pixels>(); }
    std::shared_ptr<const SpritePicture> Sprite() const override { return m_asset->GetShared<SpritePicture>(); }

private:
    const std::shared_ptr<Assets::AssetLoad> m_asset;
};

// Reads synchronously, unlike ArtLoad. A key that is absent or belongs to another type of asset
// throws, as does content that does not hold the expected alternative of the variant.
MaterialSettings ReadMaterial(const std::string& p_key) {
    const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(p_key);
    if (!entry || entry->Type != "Material") throw std::runtime_error("no catalogue has a material of that key");
    return std::get<AnyComponent>(Assets::ReadAsset(*entry)).As<MaterialSettings>();
}

}

void AddRenderTypes(TypeTable& p_types) {
    Assets::AddSceneComponents<Engine::LineRenderer, Engine::ParticleSystem, Engine::SpriteRenderer,
                               Engine::TrailRenderer>();
    p_types.Add<MaterialSettings>();
    Assets::AddSceneComponents<Camera, DirectionalLight, InstancesRenderer, MeshRenderer, SkinnedMeshRenderer>();
    Assets::AddSceneComponents<Animator, BoneSocket>();
    ControllerSource() = Assets::ControllerNamed;
    ArtSource::Instance() = {
        .Load = [](const std::string& p_key) { return std::make_unique<ArtLoad>(p_key); },
        .ReadMaterial = ReadMaterial,
        .ReadShader =
            [](const std::string& p_file) { return Assets::ReadContentFile(ContentFolder() / "shaders" / p_file); },
    };
}

}
