/*
 * Writes the shader text of the View uniform block, so that the shaders' declaration and the C++
 * struct come from one list of fields. GetViewBlock walks ViewFields.def, takes each field's type
 * from the struct with decltype, and lets ShaderType turn it into the shader's word for it.
 */
#include "opengl/shaders/ViewBlock.h"

#include "opengl/shaders/View.h"

namespace QRTInternal {

namespace {

/// How shaders name a type, and how many of it there are. 0: it is no array.
template <class Type>
struct ShaderType;
template <>
struct ShaderType<float>
{
    static constexpr const char* Name = "float";
    static constexpr std::size_t Count = 0;
};
template <>
struct ShaderType<int> : ShaderType<float>
{
    static constexpr const char* Name = "int";
};
template <>
struct ShaderType<Flag> : ShaderType<float>
{
    static constexpr const char* Name = "bool";
};
template <>
struct ShaderType<Matrix> : ShaderType<float>
{
    static constexpr const char* Name = "mat4";
};
template <>
struct ShaderType<Vec2> : ShaderType<float>
{
    static constexpr const char* Name = "vec2";
};
template <>
struct ShaderType<Vec3> : ShaderType<float>
{
    static constexpr const char* Name = "vec3";
};
template <>
struct ShaderType<Vec4> : ShaderType<float>
{
    static constexpr const char* Name = "vec4";
};
// An array of four vectors, say, becomes "vec4 name[4];".
template <std::size_t Size>
struct ShaderType<Vec4s<Size>> : ShaderType<Vec4>
{
    static constexpr std::size_t Count = Size;
};

// ShaderType has no general definition, so a field of a type without its own entry above fails to
// compile here.
template <class Type>
void Add(std::string& block, const char* name)
{
    using Shown = ShaderType<Type>;
    block += std::string("    ") + Shown::Name + ' ' + name;
    block += Shown::Count > 0 ? '[' + std::to_string(Shown::Count) + "];\n" : ";\n";
}

} // namespace

std::string GetViewBlock()
{
    std::string block = "layout(std140) uniform View\n{\n";
// The list expands to one Add per field, in the list's order, which under std140 decides the
// offsets.
#define FIELD(Type, name, ...) Add<decltype(View::name)>(block, #name);
#include "opengl/shaders/ViewFields.def"
#undef FIELD
    return block + "} view;\n";
}

} // namespace QRTInternal
