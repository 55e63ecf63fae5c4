/*
 * Takes a text in the effect language apart into parameters, techniques and remaining code,
 * without compiling it. EffectWords blanks the comments and cuts the text into words; Reader then
 * goes over these once and puts what it finds into the EffectText it was given. Its methods share
 * one index, `_next`: each starts on the word it expects and leaves the index where its caller
 * goes on. Broken text gives no error, as looking past the end yields an empty word and an
 * unclosed bracket reaches to the last one.
 */
#include "shared/QRTEffectText.h"

#include <algorithm>
#include <cctype>
#include <charconv>

namespace QRTInternal {

// --- Words -----------------------------------------------------------------------------------------------------------

namespace {

bool IsOfName(char letter)
{
    return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_';
}

// Blanks keep the length and the line breaks, so a # line still ends where it did.
std::string WithoutComments(std::string_view text)
{
    std::string source(text);
    const auto blank = [&](std::size_t from, std::size_t to) {
        for (std::size_t i = from; i < to; ++i)
            if (source[i] != '\n')
                source[i] = ' ';
    };
    for (std::size_t i = 0; i + 1 < source.size(); ++i) {
        // A string is stepped over whole, so slashes within it start no comment. An unclosed one
        // ends the search.
        if (source[i] == '"') {
            i = std::min(source.find('"', i + 1), source.size());
        } else if (source[i] == '/' && source[i + 1] == '/') {
            const std::size_t end = std::min(source.find('\n', i), source.size());
            blank(i, end);
            i = end;
        } else if (source[i] == '/' && source[i + 1] == '*') {
            // The search starts two letters on, so that the star which opens the comment can't
            // close it as well.
            const std::size_t close = source.find("*/", i + 2);
            const std::size_t end = close == std::string::npos ? source.size() : close + 2;
            blank(i, end);
            // One back, as the loop adds one: another comment may follow at once.
            i = end - 1;
        }
    }
    return source;
}

} // namespace

// The words are views into `source`, not into `text`, so they hold only while this object keeps
// its source in place. Other signs are words of one letter each: == comes as two.
EffectWords::EffectWords(std::string_view text) : source(WithoutComments(text))
{
    const std::string_view all = source;
    for (std::size_t i = 0; i < all.size();) {
        std::size_t end = i + 1;
        if (std::isspace(static_cast<unsigned char>(all[i]))) {
            i = end;
            continue;
        }
        // As a single word, its brackets don't count in FindEnd.
        if (all[i] == '#') { // a line of its own
            end = std::min(all.find('\n', i), all.size());
        } else if (all[i] == '"') {
            // Unclosed, it takes all the rest: the lesser of both is then the last letter.
            end = std::min(all.find('"', i + 1), all.size() - 1) + 1;
        } else if (IsOfName(all[i]) ||
                   (all[i] == '.' && end < all.size() && std::isdigit(static_cast<unsigned char>(all[end])))) {
            // 1.5e-3 is one word, since a sign may follow an e, but 2-1 is three, and so is a.x,
            // since a name takes no dot. A minus in front is a word of its own, which ReadHints
            // and ReadValue apply.
            const bool isNumber = !std::isalpha(static_cast<unsigned char>(all[i])) && all[i] != '_';
            const auto goesOn = [&](char letter) {
                const char before = all[end - 1];
                return IsOfName(letter) ||
                       (isNumber &&
                        (letter == '.' || ((letter == '-' || letter == '+') && (before == 'e' || before == 'E'))));
            };
            while (end < all.size() && goesOn(all[end]))
                ++end;
        }
        words.push_back({all.substr(i, end - i), i});
        i = end;
    }
}

// The three kinds of brackets count alike. In ( a ( b ) c ) the depth runs 1 1 2 2 1 1 0, which
// gives the seventh word. If the word at `open` is no bracket, the depth is 0 at once and that
// word is its own end; ReadDeclaration relies on this for a function that ends in a semicolon.
std::size_t EffectWords::FindEnd(std::size_t open) const
{
    int depth = 0;
    for (std::size_t i = open; i < words.size(); ++i) {
        const std::string_view word = words[i].text;
        depth += word == "(" || word == "{" || word == "[";
        depth -= word == ")" || word == "}" || word == "]";
        if (depth == 0)
            return i;
    }
    return words.empty() ? 0 : words.size() - 1;
}

// Copied from the source rather than joined from words, so spacing and line breaks stay. A range
// that runs backwards or past the end gives nothing.
std::string EffectWords::GetText(std::size_t first, std::size_t last) const
{
    if (first > last || last >= words.size())
        return {};
    return source.substr(words[first].at, words[last].at + words[last].text.size() - words[first].at);
}

// --- Declarations ----------------------------------------------------------------------------------------------------

namespace {

class Reader
{
public:
    Reader(std::string_view text, EffectText& effect) : _words(text), _effect(effect) {}

    void Read()
    {
        // Each branch must move `_next` on, or this wouldn't end.
        while (_next < _words.words.size()) {
            const std::string_view word = Get();
            if (word[0] == '#')
                KeepCode(_next);
            else if (word == "technique")
                ReadTechnique();
            else if (word == "struct")
                KeepCode(FindNext(";"));
            else
                ReadDeclaration();
        }
    }

private:
    std::string_view Get(std::size_t ahead = 0) const
    {
        return _next + ahead < _words.words.size() ? _words.words[_next + ahead].text : std::string_view("");
    }
    bool Take(std::string_view word)
    {
        // Moves on only if the word is there, so it also serves for parts that may be missing.
        if (Get() != word)
            return false;
        ++_next;
        return true;
    }
    /// Over what stands in brackets.
    std::size_t FindNext(std::string_view word) const
    {
        std::size_t i = _next;
        while (i < _words.words.size() && _words.words[i].text != word) {
            const std::string_view at = _words.words[i].text;
            i = at == "(" || at == "{" || at == "[" ? _words.FindEnd(i) + 1 : i + 1;
        }
        // Not found, it is the last word. There must be at least one, or the subtraction wraps
        // round.
        return std::min(i, _words.words.size() - 1);
    }
    void KeepCode(std::size_t last)
    {
        // The line break keeps a # line from swallowing the code put behind it.
        _effect.code += _words.GetText(_next, last) + '\n';
        _next = last + 1;
    }
    static float GetNumber(std::string_view word)
    {
        float number = 0;
        // Reads as far as it can: 0.5f gives 0.5. What is no number, or too large, leaves the 0.
        std::from_chars(word.data(), word.data() + word.size(), number);
        return number;
    }
    static std::string Unquote(std::string_view word)
    {
        if (word.size() >= 2 && word.front() == '"')
            word = word.substr(1, word.size() - 2);
        return std::string(word);
    }

    // The third word tells what it is: a round bracket for a function, a square one for an array.
    // These and constants go into `code` unchanged; a parameter, or what the driver fills, doesn't
    // appear there.
    void ReadDeclaration()
    {
        if (Get(2) == "(") { // a function
            std::size_t body = _next;
            // The first brace or semicolon lies behind the arguments and a semantic of the result.
            while (body < _words.words.size() && _words.words[body].text != "{" && _words.words[body].text != ";")
                ++body;
            KeepCode(body < _words.words.size() ? _words.FindEnd(body) : _words.words.size() - 1);
            return;
        }
        if (Get(2) == "[" || Get() == "const" || Get() == "static") {
            KeepCode(FindNext(";"));
            return;
        }
        EffectText::Parameter parameter;
        parameter.type = Get();
        parameter.name = Get(1);
        _next += 2;
        // Semantic, hints and value come in this order, and each may be missing. Fill takes the
        // semantic's word even if it doesn't know it; the parameter is then an ordinary one.
        const bool isFilled = Take(":") && Fill(parameter.name);
        if (Take("<"))
            ReadHints(parameter);
        if (Take("="))
            ReadValue(parameter);
        while (_next < _words.words.size() && !Take(";"))
            ++_next;
        parameter.kind = GetKind(parameter.type);
        if (!isFilled && parameter.kind != QRTIShader::NoParameter)
            _effect.parameters.push_back(std::move(parameter));
    }

    bool Fill(const std::string& name)
    {
        constexpr std::pair<std::string_view, EffectText::Filled> Known[] = {
            {"worldviewprojection", EffectText::Filled::WorldViewProjection},
            {"world", EffectText::Filled::World},
            {"view", EffectText::Filled::View},
            {"projection", EffectText::Filled::Projection}};
        // Case doesn't count: WORLD is World.
        std::string semantic(Get());
        ++_next;
        std::ranges::transform(semantic, semantic.begin(),
                               [](unsigned char letter) { return static_cast<char>(std::tolower(letter)); });
        for (const auto& [word, filled] : Known)
            if (semantic == word) {
                _effect.filled.emplace_back(name, filled);
                return true;
            }
        return false;
    }

    // Two to four floats count as a colour whatever they are used for. A sampler is text, because
    // its value is the name of a texture.
    static QRTIShader::ParameterType GetKind(std::string_view type)
    {
        if (type == "float" || type == "int" || type == "bool" || type == "half")
            return QRTIShader::Float;
        if (type == "float2" || type == "float3" || type == "float4")
            return QRTIShader::Color;
        if (type == "float4x4" || type == "float3x3")
            return QRTIShader::Matrix;
        if (type == "string" || type == "texture" || type.starts_with("sampler"))
            return QRTIShader::Text;
        return QRTIShader::NoParameter;
    }

    /// < type name = value; … >
    void ReadHints(EffectText::Parameter& parameter)
    {
        while (_next < _words.words.size() && !Take(">")) {
            // `_next` is on the hint's type. In float UIMin = -0.5; the minus is three words
            // ahead, which moves the number to the fourth.
            const std::string_view name = Get(1);
            if (Get(2) == "=") {
                const bool isNegative = Get(3) == "-";
                const float value = GetNumber(Get(3 + isNegative)) * (isNegative ? -1.f : 1.f);
                if (name == "UIMin")
                    parameter.least = value;
                else if (name == "UIMax")
                    parameter.greatest = value;
                else if (name == "UIStep")
                    parameter.step = value;
            }
            // Stops at > without taking it, so the outer loop ends even if the last hint has no
            // semicolon.
            while (_next < _words.words.size() && Get() != ">" && !Take(";"))
                ++_next;
        }
    }

    // Leaves the semicolon to ReadDeclaration. Words that begin with a letter are passed over,
    // except true, so {1, 0} and float2(1, 0) give the same, and false leaves the 0 that was
    // there.
    void ReadValue(EffectText::Parameter& parameter)
    {
        if (Get() == "sampler_state") {
            ReadSampler(parameter);
            return;
        }
        std::size_t count = 0;
        float sign = 1;
        for (; _next < _words.words.size() && Get() != ";"; ++_next) {
            const std::string_view word = Get();
            if (word[0] == '"') {
                parameter.text = Unquote(word);
            } else if (word == "-") {
                sign = -1;
            } else if (std::isdigit(static_cast<unsigned char>(word[0])) || word[0] == '.' || word == "true") {
                // Numbers beyond the sixteenth are dropped.
                if (count < parameter.value.size())
                    parameter.value[count++] = word == "true" ? 1 : sign * GetNumber(word);
                sign = 1;
            }
        }
        // float4 c = 0.5; thus gives 0.5 four times, while {0.5, 0} leaves the third and fourth at
        // 0.
        if (count == 1) // one number stands for all
            std::fill(parameter.value.begin() + 1, parameter.value.begin() + 4, parameter.value[0]);
    }

    void ReadSampler(EffectText::Parameter& parameter)
    {
        const auto getWrapping = [](std::string_view word) {
            return word == "ClampToEdge"     ? QRTTextureClamp
                   : word == "ClampToBorder" ? QRTTextureClampToBorder
                                             : QRTTextureRepeat;
        };
        // The brace follows sampler_state, on which `_next` stands.
        const std::size_t end = _words.FindEnd(_next + 1);
        for (; _next < end; ++_next) {
            const std::string_view name = Get(), value = Get(2);
            if (Get(1) != "=")
                continue;
            // The start is enough, so that NearestMipmapLinear counts too.
            if (name == "MinFilter" || name == "MagFilter")
                parameter.isSharp = value.starts_with("Nearest") || value == "Point";
            else if (name == "WrapS")
                parameter.wrapS = getWrapping(value);
            else if (name == "WrapT")
                parameter.wrapT = getWrapping(value);
            else if (name == "Texture")
                parameter.text = Unquote(value);
        }
        _next = end + 1;
    }

    // --- Techniques

    void ReadTechnique()
    {
        EffectText::Technique technique;
        technique.name = Get(1) == "{" ? std::string() : std::string(Get(1));
        while (_next < _words.words.size() && Get() != "{")
            ++_next;
        // Without a brace the loop below doesn't run, and the technique is dropped for having no
        // pass.
        const std::size_t end = _next < _words.words.size() ? _words.FindEnd(_next) : _next;
        // ReadPass ends on the closing brace of its pass, which the loop then steps over.
        for (++_next; _next < end; ++_next)
            if (Get() == "pass")
                technique.passes.push_back(ReadPass());
        _next = end + 1;
        if (!technique.passes.empty())
            _effect.techniques.push_back(std::move(technique));
    }

    EffectText::Pass ReadPass()
    {
        EffectText::Pass pass;
        while (_next < _words.words.size() && Get() != "{")
            ++_next;
        if (_next >= _words.words.size())
            return pass;
        const std::size_t end = _words.FindEnd(_next);
        for (++_next; _next < end; ++_next) {
            const std::string_view name = Get();
            if (Get(1) != "=")
                continue;
            _next += 2;
            const bool isOn = Get() == "true" || Get() == "1";
            if (name == "DepthTestEnable")
                pass.testsDepth = isOn;
            else if (name == "DepthFunc")
                pass.depthTest = Get();
            else if (name == "DepthMask")
                pass.writesDepth = isOn;
            else if (name == "BlendEnable")
                pass.blends = isOn;
            else if (name == "BlendFunc" && Get(1) == "(") {
                // In int2(SrcAlpha, One), counted from int2 as 0, the factors are words 2 and 4,
                // with the comma between.
                pass.sourceFactor = Get(2);
                pass.destinationFactor = Get(4);
            } else if (name == "VertexProgram")
                pass.vertex = ReadCall();
            else if (name == "FragmentProgram")
                pass.fragment = ReadCall();
            // If the semicolon is missing, FindNext would leave the pass; the limit makes the loop
            // end on its brace.
            _next = std::min(FindNext(";"), end - 1);
        }
        _next = end;
        return pass;
    }

    /// compile PROFILE name(argument, …)
    EffectText::Call ReadCall()
    {
        EffectText::Call call;
        if (Get() == "compile")
            _next += 2;
        call.function = Get();
        if (Get(1) != "(")
            return call;
        const std::size_t end = _words.FindEnd(_next + 1);
        std::size_t first = _next + 2;
        // Only commas outside inner brackets part arguments: f(a, mul(b, c)) has two, a and mul(b,
        // c). The closing bracket ends the last one, and f() has none, as nothing lies before it.
        for (std::size_t i = first; i <= end; ++i)
            if (i == end || _words.words[i].text == ",") {
                if (i > first)
                    call.arguments.push_back(_words.GetText(first, i - 1));
                first = i + 1;
            } else if (_words.words[i].text == "(") {
                i = _words.FindEnd(i);
            }
        _next = end;
        return call;
    }

    const EffectWords _words;
    EffectText& _effect;
    // May run past the end, so it is compared with < before a word is taken.
    std::size_t _next = 0;
};

} // namespace

std::shared_ptr<const EffectText> EffectText::Read(std::string_view text)
{
    // All that is kept is copied into strings, so the result outlives `text`.
    auto effect = std::make_shared<EffectText>();
    Reader(text, *effect).Read();
    return effect->techniques.empty() ? nullptr : effect;
}

} // namespace QRTInternal
