/*
 * Turns shader files into programs and hands materials' values to them. Program::Find looks a
 * variant up by file, keywords and defines; for a new one it reads the file with its includes,
 * compiles both stages, links them and sorts the uniforms by name. Apply relies on that order when
 * it walks the values of a material and the shader globals. The programs stay in one list, and
 * broken ones stay too, so that they aren't tried again. ToText writes a variant as a line, and
 * Shaders::Build turns such a line back into calls of Find.
 */
#include <malloc.h>

#include <algorithm>
#include <deque>
#include <sstream>
#include <stdexcept>
#include <unordered_map>

#include "engine/Log.h"
#include "engine/devices/Display.h"
#include "engine/devices/Gl.h"
#include "engine/devices/Shaders.h"

namespace Drovix::Engine::Gl {

// Puts the text of each included file in place of its line, at every mention, so a file named
// twice appears twice. Only a line that starts with the directive counts; one with spaces before
// it goes to the driver as it is.
static std::string ReadWithIncludes(const std::string& p_file, int p_depth = 0) {
    constexpr std::string_view INCLUDE = "#include \"";
    // The first file has depth 0, so nine files may be nested. A circle of includes ends here
    // instead of exhausting the stack.
    if (p_depth > 8) throw std::runtime_error(p_file + " includes itself");
    std::istringstream text(ArtSource::Instance().ReadShader(p_file));
    // With these marks, the driver's errors name the lines of the files. The number of the file is the depth of
    // inclusion.
    const auto lineMark = [&](int p_line) {
        return "#line " + std::to_string(p_line) + " " + std::to_string(p_depth) + "\n";
    };
    std::string all = lineMark(1);
    int number = 1;
    for (std::string line; std::getline(text, line); ++number) {
        if (line.starts_with(INCLUDE)) {
            // Takes what stands between the first quote and the last: in `#include "Other.glsl"`
            // the name starts at 10 and the last quote is at 20, which leaves 10 characters.
            const std::string file = line.substr(INCLUDE.size(), line.rfind('"') - INCLUDE.size());
            all += ReadWithIncludes(file, p_depth + 1) + lineMark(number + 1);
        } else {
            all += line + "\n";
        }
    }
    return all;
}

static GLuint AddStage(GLuint p_program, GLenum p_stage, const std::string& p_source) {
    // The version must be the first thing that the compiler sees, so everything else, also the
    // defines in p_source, follows it.
    const char* const parts[] = {"#version 300 es\nprecision highp float;\n",
                                 p_stage == GL_VERTEX_SHADER ? "#define VERTEX\n" : "#define FRAGMENT\n",
                                 p_source.c_str()};
    const GLuint shader = glCreateShader(p_stage);
    glShaderSource(shader, std::size(parts), parts, nullptr);
    glCompileShader(shader);
    GLint isSound = 0;
    char log[2000] = "";
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isSound);
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    glAttachShader(p_program, shader);
    // An attached shader is only marked here. It goes when it is detached or its program is
    // deleted, so the throw below leaves nothing behind once Find deletes the program.
    glDeleteShader(shader);
    if (!isSound) throw std::runtime_error(log);
    return shader;
}

// Throws the driver's message when a stage or the link fails. m_name is set by then, and Find
// deletes it.
void Program::Build(const std::string& p_source) {
    m_name = glCreateProgram();
    const GLuint stages[] = {AddStage(m_name, GL_VERTEX_SHADER, p_source),
                             AddStage(m_name, GL_FRAGMENT_SHADER, p_source)};
    glLinkProgram(m_name);
    GLint isSound = 0, count = 0;
    char text[2000] = "";
    glGetProgramiv(m_name, GL_LINK_STATUS, &isSound);
    glGetProgramInfoLog(m_name, sizeof text, nullptr, text);
    if (!isSound) throw std::runtime_error(text);
    // The program needs its stages no more, and they take memory.
    for (const GLuint stage : stages) glDetachShader(m_name, stage);

    // Only uniforms that the linked program really uses are listed here; one that the shader
    // declares but never reads is missing.
    glGetProgramiv(m_name, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        Uniform uniform;
        glGetActiveUniform(m_name, i, sizeof text, nullptr, &uniform.Count, &uniform.Type, text);
        // The driver reports an array as "_Name[0]"; the values know it as "_Name". Count holds
        // its number of elements.
        uniform.Name = std::string_view(text).substr(0, std::string_view(text).find('['));
        uniform.Location = glGetUniformLocation(m_name, text);
        (text[0] == '_' ? m_uniforms : m_others).push_back(std::move(uniform));
    }
    std::ranges::sort(m_uniforms, {}, &Uniform::Name);  // see Apply
    // glUniform1i below writes to the program in use, so this has to come first.
    Use();
    m_at = {Location("bones"), Location("worldToClip"), Location("shown"), Location("worldToMask"), Location("mask")};
    // A sampler's unit is kept by the program, so once is enough. Without a shadow map the
    // location is -1, which the device ignores.
    glUniform1i(Location("shadowMap"), SHADOW_UNIT);
}

GLint Program::Location(std::string_view p_uniform) const {
    const auto found = std::ranges::find(m_others, p_uniform, &Uniform::Name);
    return found == m_others.end() ? -1 : found->Location;
}

// A deque, because Find gives out pointers to its elements and adding at the end doesn't move
// them.
static std::deque<Program>& Programs() {
    static std::deque<Program> all;
    return all;
}

const std::deque<Program>& Program::All() { return Programs(); }

// The order of keywords counts: A,B and B,A are two programs.
const Program* Program::Find(std::string_view p_shader, std::span<const std::string> p_keywords,
                             std::string_view p_defines) {
    static std::unordered_multimap<size_t, const Program*> s_byHash;
    const std::hash<std::string_view> hashOf;
    size_t hash = hashOf(p_shader) + 31 * hashOf(p_defines);
    for (const std::string& keyword : p_keywords) hash = 31 * hash + hashOf(keyword);
    // Different variants can share a hash, so the parts themselves decide.
    for (auto [known, end] = s_byHash.equal_range(hash); known != end; ++known) {
        const Program& program = *known->second;
        if (program.m_shader == p_shader && program.m_defines == p_defines &&
            std::ranges::equal(program.m_keywords, p_keywords))
            return program.m_name ? &program : nullptr;
    }
    Program& program = Programs().emplace_back();
    // Entered before it is built, so a failure is remembered: the next call finds m_name 0 and
    // returns null without another error in the log.
    s_byHash.emplace(hash, &program);
    program.m_shader = p_shader;
    program.m_keywords.assign(p_keywords.begin(), p_keywords.end());
    program.m_defines = p_defines;
    std::string defines(p_defines);
    for (const std::string& keyword : p_keywords) defines += "#define " + keyword + "\n";
    try {
        program.Build(defines + ReadWithIncludes(program.m_shader + ".glsl"));
        return &program;
    } catch (const std::exception& error) {
        WriteLog(ELogLevel::Error, "Shader " + program.m_shader + ".glsl: " + error.what());
        // When reading the file failed, the name is still 0, which glDeleteProgram ignores.
        glDeleteProgram(std::exchange(program.m_name, 0));
        return nullptr;
    }
}

constexpr std::string_view DEFINE = "#define ", TAPS = "SHADOW_TAPS";

// Searches the plain text, includes too, once for each shader. A file that can't be read stays
// false.
bool Program::TakesShadows(const std::string& p_shader) {
    static std::unordered_map<std::string, bool> s_known;
    const auto [known, isNew] = s_known.try_emplace(p_shader);
    if (!isNew) return known->second;
    try {
        known->second = ReadWithIncludes(p_shader + ".glsl").find(TAPS) != std::string::npos;
    } catch (const std::exception&) {
        // Find reports the broken file.
    }
    return known->second;
}

// Decided at the first call. Where it is always 1, both rounds of Shaders::Build ask for the same
// program.
int32_t Program::ShadowTaps(int32_t p_wanted) {
    static const bool s_isSlow = Display::HasWindow() && Display::IsEmulated();
    return s_isSlow ? 1 : p_wanted;
}

// Keywords PUFF and HOT with the defines MAP and SHADOW_TAPS 4 make
// "Unlit|PUFF,HOT|MAP,SHADOW_TAPS". Each line of m_defines has to start with DEFINE, whose length
// is cut off.
std::string Program::ToText() const {
    std::string line = m_shader + "|";
    const auto add = [&](std::string_view p_word) {
        if (line.back() != '|') line += ',';
        line += p_word;
    };
    for (const std::string& keyword : m_keywords) add(keyword);
    line += '|';
    std::istringstream defines(m_defines);
    for (std::string define; std::getline(defines, define);) {
        define.erase(0, DEFINE.size());
        add(define.starts_with(TAPS) ? TAPS : define);  // Build makes a program for each number
    }
    return line;
}

// A missing value becomes zeros, or white if the name ends with "Color". A single number fills the
// first component, and the others are 0.
void Program::SetNumbers(const Uniform& p_uniform, const ShaderValues::Value* p_value) {
    Float4 one{};
    if (const auto* number = std::get_if<float>(p_value)) one[0] = *number;
    if (const auto* color = std::get_if<Color>(p_value)) one = {color->R, color->G, color->B, color->A};
    if (const auto* vector = std::get_if<Float4>(p_value)) one = *vector;
    if (!p_value && p_uniform.Name.ends_with("Color")) one = {1, 1, 1, 1};
    const float* numbers = one.data();
    size_t count = 1;
    if (const auto* all = std::get_if<std::vector<float>>(p_value); all && p_uniform.Type == GL_FLOAT)
        numbers = all->data(), count = all->size();
    if (const auto* all = std::get_if<std::vector<Float4>>(p_value); all && p_uniform.Type == GL_FLOAT_VEC4)
        numbers = reinterpret_cast<const float*>(all->data()), count = all->size();
    // Ten values for an array of 8 set 8. With three, the other five elements keep what they had.
    const GLsizei taken = std::min(static_cast<GLint>(count), p_uniform.Count);
    if (p_uniform.Type == GL_FLOAT) glUniform1fv(p_uniform.Location, taken, numbers);
    if (p_uniform.Type == GL_FLOAT_VEC2) glUniform2fv(p_uniform.Location, taken, numbers);
    if (p_uniform.Type == GL_FLOAT_VEC3) glUniform3fv(p_uniform.Location, taken, numbers);
    if (p_uniform.Type == GL_FLOAT_VEC4) glUniform4fv(p_uniform.Location, taken, numbers);
    // A float beyond the range of an int has no defined conversion, and 2e9 still fits.
    if (p_uniform.Type == GL_INT) glUniform1i(p_uniform.Location, static_cast<GLint>(Clamp(one[0], -2e9f, 2e9f)));
}

void Program::Apply(const ShaderValues& p_values, Texture* p_map, GLint p_firstUnit) const {
    const uint64_t values = p_values.Content(), globals = ShaderGlobals().Content();
    // Numbers stay in the program, so they are sent again only when the material's values or the
    // globals have changed since its last use.
    const bool areSet = m_isSet && m_values == values && m_globals == globals;
    m_isSet = true;
    m_values = values;
    m_globals = globals;
    GLint unit = p_firstUnit;
    // The names of both are sorted, so nobody needs to search for them.
    const auto next = [](auto& p_place, const ShaderValues::Map& p_all, const std::string& p_name) {
        int order = -1;
        while (p_place != p_all.end() && (order = p_place->first.compare(p_name)) < 0) ++p_place;
        return p_place != p_all.end() && order == 0 ? &p_place->second : nullptr;
    };
    auto own = p_values.All().begin(), global = ShaderGlobals().All().begin();
    for (const Uniform& uniform : m_uniforms) {
        // Textures are bound to units of the context, which other programs use as well, so they
        // are bound every time.
        if (areSet && uniform.Type != GL_SAMPLER_2D) continue;
        const ShaderValues::Value* value = next(own, p_values.All(), uniform.Name);
        // The globals move only when the material lacks a value; they catch up at the next name
        // that needs them.
        if (!value) value = next(global, ShaderGlobals().All(), uniform.Name);
        if (uniform.Type != GL_SAMPLER_2D) {
            SetNumbers(uniform, value);
            continue;
        }
        const auto* texture = std::get_if<std::shared_ptr<Texture>>(value);
        glActiveTexture(GL_TEXTURE0 + unit);
        TextureOf(texture && *texture ? texture->get() : uniform.Name == "_BaseMap" ? p_map : nullptr);
        // Units follow the order of names: from p_firstUnit 2, the first sampler gets 2 and the
        // next 3.
        glUniform1i(uniform.Location, unit++);
    }
    glActiveTexture(GL_TEXTURE0);
}

}

namespace Drovix::Engine {

static std::vector<std::string> Split(const std::string& p_text, char p_sign) {
    std::vector<std::string> parts;
    std::istringstream text(p_text);
    for (std::string part; std::getline(text, part, p_sign);) parts.push_back(std::move(part));
    return parts;
}

void Shaders::Build(const std::string& p_line) {
    std::vector<std::string> parts = Split(p_line, '|');
    // Split drops an empty last part, so "Unlit||" gives two. Missing parts become empty texts.
    parts.resize(3);
    // The software driver keeps several copies of a program, in blocks that stay mostly empty. The empty pages take no
    // memory as long as nobody has written to them, and here the allocator forgets what earlier owners wrote.
    if (Display::IsEmulated()) malloc_trim(0);
    // The player, or a slow machine, may change the preset at any time.
    for (const int32_t taps : {1, 4}) {
        // Find compares this text exactly, so it must equal what the drawing passes, down to order
        // and line ends, or the drawing builds a program of its own.
        std::string defines;
        for (const std::string& define : Split(parts[2], ',')) {
            defines.append(Gl::DEFINE).append(define);
            if (define == Gl::TAPS) defines += ' ' + std::to_string(Gl::Program::ShadowTaps(taps));
            defines += '\n';
        }
        Gl::Program::Find(parts[0], Split(parts[1], ','), defines);
    }
}

void Shaders::FreeCompiler() { glReleaseShaderCompiler(); }

// Variants that differ only in the number of taps give the same line twice.
std::vector<std::string> Shaders::Built() {
    std::vector<std::string> lines;
    for (const Gl::Program& program : Gl::Program::All()) lines.push_back(program.ToText());
    return lines;
}

}
