// A shader and the values of its uniforms, by name. Main thread only, unless said.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/Ref.h"
#include "engine/render/Matrix4.h"
#include "engine/render/Texture.h"

namespace Drovix::Engine {

/// A value that isn't there reads as zero, or null. Shaders get the colours as they are here, with the display's gamma.
class ShaderValues {
public:
    using Value = std::variant<float, Color, Float4, std::shared_ptr<Texture>, std::vector<float>, std::vector<Float4>>;
    /// Sorted by name. In a crowd, the values of hundreds of materials are read in each picture, one after the other.
    using Map = std::vector<std::pair<std::string, Value>>;

    void SetFloat(std::string_view p_name, float p_value) { Put(p_name, p_value); }
    void SetInt(std::string_view p_name, int32_t p_value) { Put(p_name, static_cast<float>(p_value)); }
    void SetColor(std::string_view p_name, Color p_value) { Put(p_name, p_value); }
    void SetVector(std::string_view p_name, Float4 p_value) { Put(p_name, p_value); }
    void SetTexture(std::string_view p_name, std::shared_ptr<Texture> p_value) { Put(p_name, std::move(p_value)); }
    void SetFloatArray(std::string_view p_name, std::vector<float> p_values) { Put(p_name, std::move(p_values)); }
    void SetVectorArray(std::string_view p_name, std::vector<Float4> p_values) { Put(p_name, std::move(p_values)); }

    float GetFloat(std::string_view p_name) const { return Get<float>(p_name); }
    int32_t GetInt(std::string_view p_name) const { return static_cast<int32_t>(Clamp(GetFloat(p_name), -2e9f, 2e9f)); }
    Color GetColor(std::string_view p_name) const { return Get<Color>(p_name); }
    Float4 GetVector(std::string_view p_name) const { return Get<Float4>(p_name); }
    std::shared_ptr<Texture> GetTexture(std::string_view p_name) const { return Get<std::shared_ptr<Texture>>(p_name); }

    /// Null when there is no such value.
    const Value* Find(std::string_view p_name) const;
    const Map& All() const { return m_values; }
    /// A number for all the values together: two that have the same one are equal.
    uint64_t Content() const { return m_content; }
    void Put(std::string_view p_name, Value p_value);

private:
    template <class T>
    T Get(std::string_view p_name) const {
        const T* value = std::get_if<T>(Find(p_name));
        return value ? *value : T{};
    }
    Map m_values;
    uint64_t m_content = 0;
};

/// Values for all shaders: a uniform takes its value from here when the material has none. When there is none here
/// either, a texture is white, a vector whose name ends in "Color" is white too, and all else is zero.
ShaderValues& ShaderGlobals();

enum class EBlend : uint8_t { Opaque, Transparent, Additive };
VALUES(EBlend, Opaque, Transparent, Additive)

/// The file of a material.
struct MaterialSettings {
    std::string Shader = "Lit";  ///< name of a file among the shaders, without ".glsl"
    EBlend Blend = EBlend::Opaque;
    bool IsTwoSided = false;
    bool ShowsThroughWalls = false;
    std::vector<std::string> Keywords;  ///< each one is defined in the shader
    std::map<std::string, float> Floats;
    std::map<std::string, Color> Colors;
    std::map<std::string, Float4> Vectors;
    std::map<std::string, AssetReference> Textures;
};
FIELDS(MaterialSettings, Shader, Blend, IsTwoSided, ShowsThroughWalls, Keywords, Floats, Colors, Vectors, Textures)

/// Materials are owned through shared pointers. A Ref to a material reads as none when its last owner is gone.
class Material : public ShaderValues {
public:
    explicit Material(const MaterialSettings& p_settings = {});
    /// A material of the content, which everybody shares until the program ends. When it is broken: a plain stand-in,
    /// and an error in the log. Any thread.
    static std::shared_ptr<Material> Named(const std::string& p_key);
    /// The material of things that name none.
    static const std::shared_ptr<Material>& Default();

    std::shared_ptr<Material> Copy() const;
    bool IsCopy() const { return m_isCopy; }
    /// Copies everything but name and shader.
    void CopyPropertiesFrom(const Material& p_other);
    /// Mixes the numbers, colours and vectors of the two materials; all else is taken from the nearer one.
    void Lerp(const Material& p_from, const Material& p_to, float p_fraction);

    const RefAnchor& Anchor() const { return m_anchor; }

    std::string Name;
    std::string Shader;
    EBlend Blend;
    bool IsTwoSided;
    bool ShowsThroughWalls;
    std::vector<std::string> Keywords;

private:
    bool m_isCopy = false;
    RefAnchor m_anchor;
};

}
