/*
 * Keeps shader values by name in a sorted vector, and builds, shares, copies and mixes the
 * materials that hold them. The setters go through Put, which keeps the order that Find's binary
 * search needs and gives the whole set a new content number. Named hands the same object to
 * everybody who asks for a key, so a change to it shows everywhere; Copy gives one that can be
 * changed alone.
 */
#include "engine/render/Material.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "engine/Log.h"

namespace Drovix::Engine {

const ShaderValues::Value* ShaderValues::Find(std::string_view p_name) const {
    const auto place = std::ranges::lower_bound(m_values, p_name, {}, &Map::value_type::first);
    return place == m_values.end() || place->first != p_name ? nullptr : &place->second;
}

void ShaderValues::Put(std::string_view p_name, Value p_value) {
    static std::atomic<uint64_t> s_contents = 0;  // materials are also read on other threads
    // The number is new even if the value stays the same. A copied set keeps its number, and so
    // counts as equal until the next Put on either side.
    m_content = ++s_contents;
    const auto place = std::ranges::lower_bound(m_values, p_name, {}, &Map::value_type::first);
    if (place != m_values.end() && place->first == p_name)
        place->second = std::move(p_value);
    else
        m_values.emplace(place, p_name, std::move(p_value));
}

ShaderValues& ShaderGlobals() {
    static auto& globals = *new ShaderValues;
    return globals;
}

Material::Material(const MaterialSettings& p_settings)
    : Shader(p_settings.Shader),
      Blend(p_settings.Blend),
      IsTwoSided(p_settings.IsTwoSided),
      ShowsThroughWalls(p_settings.ShowsThroughWalls),
      Keywords(p_settings.Keywords) {
    for (const auto& [name, value] : p_settings.Floats) SetFloat(name, value);
    for (const auto& [name, value] : p_settings.Colors) SetColor(name, value);
    for (const auto& [name, value] : p_settings.Vectors) SetVector(name, value);
    for (const auto& [name, picture] : p_settings.Textures)
        if (picture) SetTexture(name, Texture::Named(*picture.RuntimeKey()));
}

static MaterialSettings ReadOrStandIn(const std::string& p_key) {
    try {
        return ArtSource::Instance().ReadMaterial(p_key);
    } catch (const std::exception& error) {
        WriteLog(ELogLevel::Error, "Material \"" + p_key + "\": " + error.what());
        return {.Colors = {{"_BaseColor", Rgb(0xff00ff)}}};
    }
}

std::shared_ptr<Material> Material::Named(const std::string& p_key) {
    static std::mutex mutex;
    static auto& known = *new std::map<std::string, std::shared_ptr<Material>>;
    const std::lock_guard lock(mutex);
    std::shared_ptr<Material>& material = known[p_key];
    if (!material) {
        material = std::make_shared<Material>(ReadOrStandIn(p_key));
        material->Name = p_key;
    }
    return material;
}

const std::shared_ptr<Material>& Material::Default() {
    static const auto material = std::make_shared<Material>();
    return material;
}

std::shared_ptr<Material> Material::Copy() const {
    auto copy = std::make_shared<Material>(MaterialSettings{.Shader = Shader});
    copy->Name = Name;
    copy->m_isCopy = true;
    copy->CopyPropertiesFrom(*this);
    return copy;
}

void Material::CopyPropertiesFrom(const Material& p_other) {
    // Replaces the whole set along with its content number, so values that only this material had
    // are gone.
    static_cast<ShaderValues&>(*this) = p_other;
    Blend = p_other.Blend;
    IsTwoSided = p_other.IsTwoSided;
    ShowsThroughWalls = p_other.ShowsThroughWalls;
    Keywords = p_other.Keywords;
}

void Material::Lerp(const Material& p_from, const Material& p_to, float p_fraction) {
    // p_from or p_to may be this material, so the result is built beside it.
    ShaderValues mixed;
    for (const auto& [name, from] : p_from.All()) {
        const Value* to = p_to.Find(name);
        // A value that p_to lacks, or has with another type, is not mixed: it stays as the nearer
        // material has it.
        if (!to || to->index() != from.index()) continue;
        if (const auto* number = std::get_if<float>(&from)) {
            mixed.SetFloat(name, Drovix::Lerp(*number, std::get<float>(*to), p_fraction));
        } else if (const auto* color = std::get_if<Color>(&from)) {
            mixed.SetColor(name, Mix(*color, std::get<Color>(*to), p_fraction));
        } else if (const auto* vector = std::get_if<Float4>(&from)) {
            Float4 between = std::get<Float4>(*to);
            for (size_t i = 0; i < 4; ++i) between[i] = Drovix::Lerp((*vector)[i], between[i], p_fraction);
            mixed.SetVector(name, between);
        }
    }
    // This replaces all values, so the mixed ones must be put in afterwards. At 0.25, the numbers
    // 2 and 6 give 3 and textures come from p_from; from 0.5 on, textures come from p_to.
    CopyPropertiesFrom(p_fraction < 0.5f ? p_from : p_to);
    for (const auto& [name, value] : mixed.All()) Put(name, value);
}

}
