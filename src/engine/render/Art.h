// Gives renderers the models, pictures and materials that content names by key.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "engine/Values.h"

namespace Drovix {
using ModelReference = AssetReferenceTo<struct ModelKind>;
using MaterialReference = AssetReferenceTo<struct MaterialKind>;
}

namespace Drovix::Engine {

struct MaterialSettings;
struct Pixels;
struct RenderMesh;
struct SpritePicture;

/// One asset that is being loaded. It stays loaded as long as this object lives. Main thread only.
class IArtLoad {
public:
    virtual ~IArtLoad() = default;
    virtual bool IsDone() = 0;
    // Null when loading failed, or when the asset is something else.
    virtual std::shared_ptr<const RenderMesh> Mesh() const = 0;
    virtual std::shared_ptr<const Pixels> Picture() const = 0;
    virtual std::shared_ptr<const SpritePicture> Sprite() const { return nullptr; }
};

/// The functions that read the content. The game hands them in at the start of the program; without them every key
/// fails.
struct ArtSource {
    std::function<std::unique_ptr<IArtLoad>(const std::string& p_key)> Load;
    /// Reads a material at once: the files are tiny, and a material is changed and copied as soon as it is named.
    /// Throws. Any thread.
    std::function<MaterialSettings(const std::string& p_key)> ReadMaterial;
    /// Reads the text of a file among the shaders: "Lit.glsl". Throws.
    std::function<std::string(const std::string& p_file)> ReadShader;

    static ArtSource& Instance();
};

/// A model that is loaded when it is first asked for. A server never draws it, and so never loads it.
class LazyModel {
public:
    /// When both a mesh and a key are given, the mesh is used.
    void Set(const ModelReference& p_model, std::shared_ptr<const RenderMesh> p_mesh);
    /// Null while the model is being loaded, or when none is named. A plain stand-in when loading failed.
    const std::shared_ptr<const RenderMesh>& Get() {
        if (m_isAwaited) Poll();
        return m_mesh;
    }
    bool IsAwaited() const { return m_isAwaited; }

private:
    void Poll();

    Text m_key;
    bool m_isAwaited = false;
    std::unique_ptr<IArtLoad> m_load;
    std::shared_ptr<const RenderMesh> m_mesh;
};

}
