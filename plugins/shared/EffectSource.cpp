/*
 * Turns one pass of an effect into the texts of a vertex and a fragment shader in the card's
 * language. Names collects what the effect declares and prefixes it; Code goes through the renamed
 * text, takes out semantics, rewrites lists and records structures and functions; Writer then adds
 * a main that calls the function of the pass and connects arguments and results by semantic. The
 * order matters, because Writer looks functions up by their prefixed names. If either function is
 * not found, the result is empty.
 */
#include "shared/EffectSource.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <set>

namespace QRTInternal {

namespace {

// The version has to be the first thing in a shader, so the string starts with it at once. The
// macros let most of the effect's own words stand as they are. texRECT takes positions in pixels
// instead of 0 to 1, so it fetches a single texel and clamps the position to the edges.
const char* const Start = R"(#version 330 core
#define float2 vec2
#define float3 vec3
#define float4 vec4
#define int2 ivec2
#define int3 ivec3
#define int4 ivec4
#define half float
#define half2 vec2
#define half3 vec3
#define half4 vec4
#define float2x2 mat2
#define float3x3 mat3
#define float4x4 mat4
#define samplerRECT sampler2D
#define lerp mix
#define frac fract
#define rsqrt inversesqrt
#define fmod mod
#define ddx dFdx
#define ddy dFdy
#define atan2 atan
#define saturate(x) clamp(x, 0.0, 1.0)
#define mul(a, b) ((a) * (b))
#define tex2D texture
#define texCUBE texture
#define texRECT(s, p) texelFetch(s, clamp(ivec2(p), ivec2(0), textureSize(s, 0) - 1), 0)
)";

// Runs after result_ has been set. The colour is first dimmed by the vertex tint, then the
// effect's alpha says how much mirror covers it: 0.25 gives a quarter mirror, and without a mirror
// the share is 0. The alpha has then done its work, and that of the tint takes its place.
const char* const MixMirror = R"(    vec3 reflection_ = texture(mirror_, gl_FragCoord.xy * mirrorScale_).rgb;
    result_ = vec4(mix(result_.rgb * fading_.rgb, reflection_, hasMirror_ ? result_.a : 0.0), fading_.a);
)";

/// Letters that choose parts of a value, and meanings of what comes and goes. Neither is a word of the card's language.
bool MeansItself(std::string_view name)
{
    // All letters must be from the same set: `xy` and `rgb` count, `xg` does not. A variable
    // called `x` keeps its name as well, because Rename sees only the word and cannot tell it from
    // the part in `p.x`.
    constexpr std::size_t Most = 4;
    const bool isOfParts = name.size() <= Most && (name.find_first_not_of("xyzw") == std::string_view::npos ||
                                                   name.find_first_not_of("rgba") == std::string_view::npos);
    return isOfParts || name == "POSITION" || name == "NORMAL" || name == "WPOS" || name == "DEPTH" ||
           name.starts_with("COLOR") || name.starts_with("TEXCOORD");
}

/// What a text calls its own. There these names get a prefix, so that they meet neither those of the shaders round it nor
/// words of the card's language.
class Names
{
public:
    explicit Names(const EffectText& effect)
    {
        for (const EffectText::Parameter& parameter : effect.parameters)
            _values.insert(parameter.name);
        for (const auto& [name, filled] : effect.filled)
            _values.insert(name);
        const EffectWords code(effect.code);
        // Two names in a row are taken as a type and what it declares, as in `float3 n`. Words
        // that may stand before a type or a value are excluded as the first, or `return x` would
        // declare x, and `const float k` would declare float.
        for (std::size_t i = 1; i < code.words.size(); ++i)
            if (IsName(code, i) && IsName(code, i - 1) && !IsBeforeType(code.words[i - 1].text))
                AddDeclared(code, i);
    }

    /// Functions and values of the same name are told apart by the bracket that follows.
    std::string Rename(std::string_view text) const
    {
        std::string renamed;
        for (std::size_t i = 0; i < text.size();) {
            // At a character that belongs to no name, `end` equals `i`. The max below then makes
            // it a word of one character, so that the loop moves on and copies it unchanged.
            const std::size_t end = std::find_if_not(text.begin() + i, text.end(), IsOfName) - text.begin();
            const std::string word(text.substr(i, std::max(end, i + 1) - i));
            i += word.size();
            const bool isCalled =
                text.substr(std::min(text.find_first_not_of(" \t\r\n", i), text.size())).starts_with('(');
            // With a function `blur` declared, `blur (p)` becomes `itsblur (p)`, while a value
            // `blur` that the effect does not declare stays as it is. White space before the
            // bracket makes no difference.
            renamed += (isCalled ? _functions : _values).contains(word) ? EffectSource::GetName(word) : word;
        }
        return renamed;
    }

private:
    // The cast is needed because isalnum is undefined for negative values, which a plain char can
    // have.
    static bool IsOfName(char letter) { return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_'; }
    // False beyond the last word, so callers may look ahead without a test of their own.
    static bool IsName(const EffectWords& code, std::size_t i)
    {
        return i < code.words.size() && IsOfName(code.words[i].text[0]) &&
               !std::isdigit(static_cast<unsigned char>(code.words[i].text[0]));
    }
    static bool IsBeforeType(std::string_view word)
    {
        static constexpr std::string_view Words[] = {"const", "static", "uniform", "in", "out",
                                                     "inout", "return", "else",    "do"};
        return std::ranges::find(Words, word) != std::end(Words);
    }

    /// type name = value, name, …
    void AddDeclared(const EffectWords& code, std::size_t i)
    {
        const auto is = [&](std::string_view word) { return i < code.words.size() && code.words[i].text == word; };
        const std::string first(code.words[i++].text);
        // The arguments are not lost by returning here: the constructor goes on word by word and
        // meets each `type name` pair among them.
        if (is("(")) {
            _functions.insert(first);
            return;
        }
        _values.insert(first);
        if (is("{")) // a structure, which is made as if by a function
            _functions.insert(first);
        // In `float a = f(b, c), d;` the bracket is skipped as a whole, so its comma declares
        // nothing, and the next comma adds d.
        while (i < code.words.size() && !is(";") && !is(")") && !is("{")) {
            if (is(",")) {
                // Two names after a comma are a new type and its name, as in the arguments `float3
                // n, float2 t`. The constructor finds that pair by itself, so this declaration
                // ends here.
                if (!IsName(code, i + 1) || IsName(code, i + 2))
                    return;
                _values.emplace(code.words[++i].text);
            }
            i = is("(") || is("[") || is("{") ? code.FindEnd(i) + 1 : i + 1;
        }
    }

    std::set<std::string, std::less<>> _values, _functions;
};

// One declaration: a member of a structure, an argument or the result of a function. The semantic
// is empty when the text gives none.
struct Member
{
    std::string type, name, semantic;
    // Such an argument gets its value from the call in the pass, not from a vertex or a pixel.
    bool isUniform = false;
};
using Members = std::vector<Member>;

/// The code without semantics and with lists as the card's language wants them; on the way it learns what structures and
/// functions look like.
class Code
{
public:
    // The text must have gone through Names::Rename already, since the names are recorded here
    // just as they stand.
    explicit Code(const std::string& text) : _words(text)
    {
        const std::vector<EffectWords::Word>& words = _words.words;
        for (_next = 0; _next < words.size();) {
            const std::string_view word = words[_next].text;
            if (word[0] == '#') {
                source += std::string(word) + '\n';
                ++_next;
            } else if (word == "struct") {
                AddStructure();
            } else {
                // In `const float k` the name is the third word, in `float k` the second. The word
                // after the name decides between a function and a constant.
                const std::size_t name = _next + 1 + (word == "const" || word == "static");
                const std::string_view after = name + 1 < words.size() ? words[name + 1].text : std::string_view();
                if (after == "(")
                    AddFunction();
                else
                    AddConstant(name);
            }
        }
    }

    std::string source;
    std::map<std::string, Members, std::less<>> structures;
    struct Function
    {
        Member result;
        Members arguments;
    };
    std::map<std::string, Function, std::less<>> functions;

private:
    std::string_view Get(std::size_t i) const
    {
        // Beyond the end everything reads as a semicolon, which ends the search for `=` or `;` in
        // AddConstant even when the text breaks off.
        return i < _words.words.size() ? _words.words[i].text : std::string_view(";");
    }

    /// Declarations up to `end`, each with its semantic.
    Members ReadMembers(std::size_t from, std::size_t end, std::string_view separator) const
    {
        // With a comma as separator, `in float3 n : NORMAL, uniform float s` gives a float3 n with
        // the semantic NORMAL, and a float s that is uniform.
        Members members;
        while (from < end) {
            Member member;
            while (Get(from) == "uniform" || Get(from) == "in" || Get(from) == "const")
                member.isUniform |= Get(from++) == "uniform";
            member.type = Get(from);
            member.name = Get(from + 1);
            if (Get(from + 2) == ":")
                member.semantic = Get(from + 3);
            members.push_back(std::move(member));
            // Passes over what is left of the declaration, such as its semantic, then over the
            // separator.
            while (from < end && Get(from) != separator)
                ++from;
            ++from;
        }
        return members;
    }
    static std::string Write(const Members& members, const char* separator)
    {
        std::string text;
        for (const Member& member : members)
            text += (text.empty() ? "" : separator) + member.type + ' ' + member.name;
        return text;
    }

    void AddStructure()
    {
        const std::string name(Get(_next + 1));
        const std::size_t end = _words.FindEnd(_next + 2);
        const Members members = ReadMembers(_next + 3, end, ";");
        source += "struct " + name + " { " + Write(members, "; ") + "; };\n";
        structures[name] = members;
        // Past the closing bracket and the semicolon behind it.
        _next = end + 2;
    }

    void AddFunction()
    {
        Function function;
        function.result = {std::string(Get(_next)), std::string(Get(_next + 1)), {}};
        const std::size_t end = _words.FindEnd(_next + 2);
        function.arguments = ReadMembers(_next + 3, end, ",");
        std::size_t body = end + 1;
        // In `float4 f(float2 p) : COLOR { … }` this records COLOR and moves on to the opening
        // bracket, so the semantic does not get into the source.
        if (Get(body) == ":") {
            function.result.semantic = Get(body + 1);
            body += 2;
        }
        // A declaration without a body has its semicolon here, and just that is copied. If the
        // definition follows, it replaces the entry in `functions`.
        const std::size_t last = Get(body) == "{" ? _words.FindEnd(body) : body;
        source += function.result.type + ' ' + function.result.name + '(' + Write(function.arguments, ", ") + ")\n" +
                  _words.GetText(body, last) + '\n';
        functions[function.result.name] = std::move(function);
        _next = last + 1;
    }

    /// type name[count] = { {x, y, z}, … };
    void AddConstant(std::size_t name)
    {
        const std::string type(Get(name - 1));
        std::size_t equal = name;
        while (Get(equal) != "=" && Get(equal) != ";")
            ++equal;
        source += "const " + _words.GetText(name - 1, equal);
        std::size_t i = equal + 1;
        int depth = 0;
        // For a float2 array, `{{1, 2}, {3, 4}}` becomes `float2[](float2(1, 2), float2(3, 4))`
        // apart from spaces: the outermost bracket makes the array, the inner ones its elements. A
        // semicolon ends the constant only outside the brackets.
        for (; Get(equal) == "=" && i < _words.words.size() && (Get(i) != ";" || depth > 0); ++i) {
            const std::string_view word = Get(i);
            if (word == "{")
                source += depth++ == 0 ? type + "[](" : type + '(';
            else if (word == "}") {
                --depth;
                source += ')';
            } else
                source += std::string(word) + ' ';
        }
        source += Get(equal) == "=" ? ";\n" : "\n";
        _next = i + 1;
    }

    const EffectWords _words;
    std::size_t _next = 0;
};

// Goes by the last character: `float3` gives 3, and a type that ends in none of these digits, such
// as `float`, gives 1.
int GetSize(std::string_view type)
{
    return type.ends_with('4') ? 4 : type.ends_with('3') ? 3 : type.ends_with('2') ? 2 : 1;
}

/// Of four floats as many as the type has.
std::string Shorten(const std::string& value, std::string_view type)
{
    // `tint` for a float3 becomes `tint.xyz`; for four floats nothing is added.
    static const char* const parts[] = {".x", ".xy", ".xyz", ""};
    return value + parts[GetSize(type) - 1];
}

std::string Lengthen(const std::string& value, std::string_view type)
{
    // The opposite of Shorten, with zeros for what is missing: a float2 `uv` becomes `vec4(uv, 0,
    // 0)`. So values between the shaders can all be vec4, whatever types the two functions use.
    static const char* const rests[] = {", 0, 0, 0)", ", 0, 0)", ", 0)", ")"};
    return "vec4(" + value + rests[GetSize(type) - 1];
}

// Made from the semantic alone, so that the output of one shader and the input of the other get
// the same name, even if the effect calls the two differently.
std::string GetPassedName(const std::string& semantic)
{
    return "passed_" + semantic;
}

// Holds references only, so the effect, the names and the code must outlive it.
class Writer
{
public:
    Writer(const EffectText& effect, const Names& names, const Code& code) : _effect(effect), _names(names), _code(code)
    {}

    std::string GetStart() const
    {
        // The uniforms keep types such as float3, which exist only through the macros of Start;
        // these have to come first.
        std::string text = Start;
        for (const EffectText::Parameter& parameter : _effect.parameters)
            if (parameter.type != "string") // which is for the application
                text += "uniform " + std::string(parameter.type == "texture" ? "sampler2D" : parameter.type) + ' ' +
                        EffectSource::GetName(parameter.name) + ";\n";
        for (const auto& [name, filled] : _effect.filled)
            text += "uniform mat4 " + EffectSource::GetName(name) + ";\n";
        return text;
    }

    /// main calls the function with what its arguments mean: `read` tells for a semantic and a type.
    template <class Read, class Store>
    std::string Call(const EffectText::Call& call, const char* before, Read read, Store store) const
    {
        // The empty text tells Make that the effect has no such function.
        const auto found = Find(call);
        if (found == _code.functions.end())
            return {};
        std::string text = "void main()\n{\n" + std::string(before), arguments;
        std::size_t given = 0;
        for (const Member& argument : found->second.arguments) {
            arguments += arguments.empty() ? "" : ", ";
            const auto structure = _code.structures.find(argument.type);
            // Only uniform arguments use up values of the call, in their order. For `f(float3 n,
            // uniform float a, uniform float b)` called with 2 and `size`, a gets 2 and b gets
            // `itssize`. Where the call gives too few, 0 stands in.
            if (argument.isUniform) {
                arguments += given < call.arguments.size() ? _names.Rename(call.arguments[given]) : "0";
                ++given;
            } else if (structure != _code.structures.end()) {
                // A structure is filled member by member in a variable first, each member by its
                // own semantic, and then passed whole.
                text += "    " + argument.type + " given_" + argument.name + ";\n";
                for (const Member& member : structure->second)
                    text += "    given_" + argument.name + '.' + member.name + " = " +
                            read(member.semantic, member.type) + ";\n";
                arguments += "given_" + argument.name;
            } else {
                arguments += read(argument.semantic, argument.type);
            }
        }
        const Member& result = found->second.result;
        text += "    " + result.type + " answer = " + result.name + '(' + arguments + ");\n";
        // The members of a structure are stored one by one by their semantics; a plain result goes
        // by the semantic of the function.
        const auto structure = _code.structures.find(result.type);
        if (structure == _code.structures.end())
            text += store(result.semantic, result.type, std::string("answer"));
        else
            for (const Member& member : structure->second)
                text += store(member.semantic, member.type, "answer." + member.name);
        return text + "}\n";
    }

    /// What goes from vertices to pixels.
    Members GetPassed(const EffectText::Call& vertex, const EffectText::Call& fragment) const
    {
        // Joins what the vertex function returns with what the fragment function takes, each
        // semantic once. Both shaders declare this same list, so an input that the vertex function
        // never writes still has its counterpart. Positions and depth are left out, as they go
        // through built-in variables.
        Members passed;
        const auto add = [&](const Member& member) {
            const bool isPassed = member.semantic.starts_with("TEXCOORD") || member.semantic.starts_with("COLOR");
            if (isPassed &&
                std::ranges::none_of(passed, [&](const Member& other) { return other.semantic == member.semantic; }))
                passed.push_back(member);
        };
        const auto addAll = [&](const Member& member) {
            const auto structure = _code.structures.find(member.type);
            if (structure == _code.structures.end())
                add(member);
            else
                std::ranges::for_each(structure->second, add);
        };
        if (const auto found = Find(vertex); found != _code.functions.end())
            addAll(found->second.result);
        if (const auto found = Find(fragment); found != _code.functions.end())
            for (const Member& argument : found->second.arguments)
                if (!argument.isUniform)
                    addAll(argument);
        return passed;
    }

private:
    std::map<std::string, Code::Function, std::less<>>::const_iterator Find(const EffectText::Call& call) const
    {
        // The pass has the name as the effect wrote it, while the functions were recorded after
        // renaming.
        return _code.functions.find(EffectSource::GetName(call.function));
    }

    const EffectText& _effect;
    const Names& _names;
    const Code& _code;
};

} // namespace

std::string EffectSource::GetName(const std::string& name)
{
    // `size` becomes `itssize`, while `POSITION` and `xyz` stay.
    return MeansItself(name) ? name : "its" + name;
}

EffectSource EffectSource::Make(const EffectText& effect, const EffectText::Pass& pass, EffectPlace place)
{
    const bool isGround = place == EffectPlace::Ground;
    const char* const change = isGround                           ? MixMirror
                               : place == EffectPlace::Background ? "    result_.a *= opacity_;\n"
                                                                  : "";
    const Names names(effect);
    const Code code(names.Rename(effect.code));
    const Writer writer(effect, names, code);
    const Members passed = writer.GetPassed(pass.vertex, pass.fragment);
    std::string out, in, clear;
    for (const Member& member : passed) {
        const std::string name = GetPassedName(member.semantic);
        out += "out vec4 " + name + ";\n";
        in += "in vec4 " + name + ";\n";
        // The vertex main starts with these lines. A value that its function does not write then
        // arrives as 0 instead of being undefined.
        clear += "    " + name + " = vec4(0);\n";
    }
    if (isGround) {
        out += "out vec4 fading_;\n";
        in += "in vec4 fading_;\nuniform sampler2D mirror_;\nuniform vec2 mirrorScale_;\nuniform bool hasMirror_;\n";
        // Hands the vertex tint to the fragment shader, where MixMirror dims the colour with it.
        clear += "    fading_ = tint;\n";
    } else if (place == EffectPlace::Background) {
        in += "uniform float opacity_;\n";
    }

    const std::string vertex = writer.Call(
        pass.vertex, clear.c_str(),
        [](const std::string& semantic, const std::string& type) {
            // Any other semantic gets the texture coordinates, so TEXCOORD0 and TEXCOORD1 read the
            // same. A float3 POSITION becomes `vec4(place, 1).xyz`.
            const char* const name = semantic == "POSITION"          ? "vec4(place, 1)"
                                     : semantic == "NORMAL"          ? "vec4(normal, 0)"
                                     : semantic.starts_with("COLOR") ? "tint"
                                                                     : "vec4(coordinates, 0, 1)";
            return Shorten(name, type);
        },
        [](const std::string& semantic, const std::string& type, const std::string& value) {
            // A float2 `answer.uv` with TEXCOORD0 gives `passed_TEXCOORD0 = vec4(answer.uv, 0,
            // 0);`, which the fragment main reads under the same name.
            return "    " + (semantic == "POSITION" ? std::string("gl_Position") : GetPassedName(semantic)) + " = " +
                   Lengthen(value, type) + ";\n";
        });
    const std::string fragment = writer.Call(
        pass.fragment, "",
        [](const std::string& semantic, const std::string& type) {
            // In a fragment shader, a position means that of the pixel in the window.
            return Shorten(semantic == "WPOS" || semantic == "POSITION" ? "gl_FragCoord" : GetPassedName(semantic),
                           type);
        },
        [change](const std::string& semantic, const std::string& type, const std::string& value) {
            // Depth is a single number and no colour, so neither the change for the place nor the
            // highlight applies to it.
            if (semantic == "DEPTH")
                return "    gl_FragDepth = " + value + ";\n";
            // The highlight comes last, so that it lies over mirror and fading too. With an alpha
            // of 0 it changes nothing.
            return "    result_ = " + Lengthen(value, type) + ";\n" + change +
                   "    result_.rgb = mix(result_.rgb, highlight_.rgb, highlight_.a);\n";
        });
    if (vertex.empty() || fragment.empty())
        return {};
    const std::string start = writer.GetStart(), functions = code.source;
    // Both texts contain all the functions of the effect, and each has its own main at the end.
    // The declarations stand before the functions, after the start with its version line. The four
    // locations fix where place, normal, coordinates and tint of a vertex must be supplied.
    return {
        start +
            "layout(location = 0) in vec3 place;\nlayout(location = 1) in vec3 normal;\nlayout(location = 2) in vec2 "
            "coordinates;\nlayout(location = 3) in vec4 tint;\n" +
            out + functions + vertex,
        start + in + "uniform vec4 highlight_;\nlayout(location = 0) out vec4 result_;\n" + functions + fragment};
}

} // namespace QRTInternal
