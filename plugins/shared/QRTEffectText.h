#pragma once

#include "images/QRTTextureTypes.h"
#include "looks/QRTIShader.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace QRTInternal {

/// A text in the effect language, taken apart. The effect library reads its parameters, drivers make programs of it.
struct EffectText
{
    enum class Filled { WorldViewProjection, World, View, Projection }; ///< by the driver

    struct Parameter ///< numbered from 1; what the driver fills is none
    {
        std::string name, type;
        QRTIShader::ParameterType kind = QRTIShader::NoParameter;
        std::array<float, 16> value{};
        std::string text; ///< of a texture: its name
        float least = 0, greatest = 1, step = 0.1f;
        bool isSharp = false; ///< of a texture: without filter
        QRTTextureWrapping wrapS{}, wrapT{};
    };
    struct Call
    {
        std::string function;
        std::vector<std::string> arguments;
    };
    struct Pass ///< what isn't given stays as the render has it
    {
        std::optional<bool> testsDepth, writesDepth, blends;
        std::string depthTest, sourceFactor, destinationFactor;
        Call vertex, fragment;
    };
    struct Technique
    {
        std::string name;
        std::vector<Pass> passes;
    };

    std::vector<Parameter> parameters;
    std::vector<std::pair<std::string, Filled>> filled;
    std::vector<Technique> techniques;
    std::string code; ///< structures, constants and functions, as they stand

    static std::shared_ptr<const EffectText> Read(std::string_view text); ///< null: no technique
};

/// The words of a text, without its comments.
struct EffectWords
{
    struct Word
    {
        std::string_view text; ///< of a string: with its quotes
        std::size_t at;        ///< in the source
    };

    explicit EffectWords(std::string_view text);

    std::string source; ///< with blanks in place of comments
    std::vector<Word> words;
    /// The place of the bracket that closes the one at `open`; the last word when there is none.
    std::size_t FindEnd(std::size_t open) const;
    std::string GetText(std::size_t first, std::size_t last) const; ///< both with it
};

} // namespace QRTInternal
