// Texts of effects: what the library reads in them, and what the files that come with it ask for.

#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTShaderManager.h"
#include "looks/QRTVisMaterialServices.h"
#include "reps3d/QRT3DBagRep.h"
#include "shared/EffectSource.h"
#include "shared/QRTEffectText.h"
#include "streams/QRTStreamer.h"
#include "system/QRTFiles.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>

using namespace QRTInternal;

namespace {

// Reads effect texts and checks what becomes of them: the parsed parameters and passes, the values
// that a shader keeps through copies, streams and scene files, and how an effect is found by the
// name of its file. Most of it rests on one sample text, given either straight to the reader or to
// a shader that holds it until Generate reads it. The last test takes no sample but goes through
// the folder of effects beside the library's data, so it depends on what is installed there.
const char* const Example = R"(
// A comment; with a semicolon
float4x4 wvp : WorldViewProjection;
float size < string UIWidget = "slider"; float UIMin = -1; float UIMax = 5; float UIStep = 0.5; > = 2.5;
float4 tint = {1, -0.5, 1e-2, 1};
samplerRECT map = sampler_state { MinFilter = Nearest; WrapS = ClampToBorder; };
float3 WAYS[2] = { {1, 2, 3}, {4, 5, 6} };
struct vertexIN { float4 Position : POSITION; };
struct vertexOUT { float4 Place : POSITION; float2 At : TEXCOORD0; };
struct pixelIN { float2 At : TEXCOORD0; float4 Pixel : WPOS; };
vertexOUT VS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.Place = mul(iWhole, IN.Position);
    OUT.At = IN.Position.xy;
    return OUT;
}
float4 PS(pixelIN IN, uniform float4 iTint, uniform samplerRECT iMap) : COLOR
{
    return float4(WAYS[1], 1.0) * lerp(iTint, texRECT(iMap, IN.Pixel.xy), frac(IN.At.x));
}
technique First
{
    pass p0
    {
        DepthMask = false;
        BlendEnable = true;
        BlendFunc = int2(SrcAlpha, One);
        VertexProgram = compile vp40 VS(wvp);
        FragmentProgram = compile fp40 PS(tint, map);
    }
}
technique Second { pass p0 { VertexProgram = compile arbvp1 VS(wvp); } }
)";

// Lets a unique_ptr end a shader through its own Destroy instead of delete.
struct EndShader
{
    void operator()(QRTIShader* shader) const { shader->Destroy(); }
};
using Shader = std::unique_ptr<QRTIShader, EndShader>;

// Hands over the text but doesn't read it: until the caller has called Generate the shader has no
// parameters.
Shader Make(const char* text)
{
    Shader shader(QRTShaderManager::CreateShader());
    shader->setBuffer(text, "example.fx");
    return shader;
}

} // namespace

TEST(Effects, AreTakenApart)
{
    const auto effect = EffectText::Read(Example);
    ASSERT_TRUE(effect);
    // The sample declares five names outside its functions, but wvp, which has a semantic, and the
    // array WAYS aren't counted. That leaves size, tint and map, in this order.
    ASSERT_EQ(effect->parameters.size(), 3u);
    EXPECT_EQ(effect->parameters[0].least, -1);
    EXPECT_EQ(effect->parameters[0].step, 0.5f);
    EXPECT_EQ(effect->parameters[1].value[1], -0.5f);
    EXPECT_TRUE(effect->parameters[2].isSharp);
    ASSERT_EQ(effect->techniques.size(), 2u);
    // The pass sets DepthMask but says nothing of a depth test. So the one is false and the other
    // has no value, which must not be taken for false.
    const EffectText::Pass& pass = effect->techniques[0].passes.at(0);
    EXPECT_EQ(pass.writesDepth, false);
    EXPECT_EQ(pass.testsDepth, std::nullopt);
    EXPECT_EQ(pass.destinationFactor, "One");
    EXPECT_EQ(pass.fragment.arguments, (std::vector<std::string>{"tint", "map"}));
    // Each text breaks off or is no effect at all. Reading may fail, but what it returns must have
    // at least one technique, since others take techniques[0] without asking.
    for (const char* damaged :
         {"", "technique", "technique T {", "float a = ", "float a <", "{{{", "technique T { pass", "float x[",
          "struct", "\"", "#", "technique T { pass p { VertexProgram = compile"})
        EXPECT_EQ(EffectText::Read(damaged) && EffectText::Read(damaged)->techniques.empty(), false) << damaged;
}

TEST(Effects, KeepTheirValues)
{
    const Shader shader = Make(Example);
    EXPECT_EQ(shader->getNumParameters(), 0) << "not read yet";
    ASSERT_EQ(shader->Generate(), 1);
    EXPECT_EQ(shader->getParameter("wvp"), -1) << "the driver fills it";
    const int size = shader->getParameter("size"), tint = shader->getParameter("tint"),
              map = shader->getParameter("map");
    // Numbers here aren't those of the parsed text, in which size is parameter 0.
    EXPECT_EQ(size, 1);
    EXPECT_EQ(shader->getParameterType(map), QRTIShader::Text);
    shader->setParameterFloat(size, 4);
    // A single number for a float4 must change nothing: the second component is still -0.5 after
    // the way through the stream.
    shader->setParameterFloat(tint, 9); // of another kind
    shader->setParameterString(map, "AdvancedMap", 11);
    // The copy gets 7 before the first shader is written. That 4 is read later shows that both
    // don't share their values.
    const Shader copy(shader->Copy());
    copy->setParameterFloat(size, 7);

    QRTStreamer stream;
    EXPECT_EQ(shader->Stream(stream), S_OK);
    stream.Reset();
    const Shader read(QRTShaderManager::CreateShader());
    // This shader never called Generate, and is asked with the numbers of the other one. So the
    // stream must bring the parameters in the same order.
    ASSERT_EQ(read->UnStream(stream), S_OK);
    float value = 0, rest[4] = {};
    char* text = nullptr;
    read->getParameterFloat(size, value);
    read->getParameterColor(tint, rest[0], rest[1], rest[2], rest[3]);
    read->getParameterString(map, text);
    EXPECT_EQ(value, 4);
    EXPECT_EQ(rest[1], -0.5f);
    EXPECT_STREQ(text, "AdvancedMap");
    EXPECT_EQ(Make("no effect")->Generate(), 0);
}

/// Scenes tell where it lay on the machine that wrote them.
TEST(Effects, OfFilesAreFoundInEachInstallation)
{
    const Shader shader(QRTShaderManager::CreateShader());
    for (const char* const path : {"cg\\Glow.fx", "Glow.fx", "D:\\elsewhere\\cg\\Glow.fx", "/elsewhere/cg/Glow.fx"}) {
        // One shader takes all four names in turn. Both kinds of separators must be understood on
        // each platform, and the name of the file alone remains.
        shader->setFileName(path);
        EXPECT_EQ(shader->Generate(), 1) << path;
        EXPECT_STREQ(shader->GetFileName(), "Glow.fx");
    }
    // The effect before was found, and must not stand in for a file that doesn't exist.
    shader->setFileName("cg/none.fx");
    EXPECT_EQ(shader->Generate(), 0);
}

/// A file anywhere else on the machine that writes goes along; where it lay is nothing that a reader opens.
TEST(Effects, OfFilesGoAlongWithScenes)
{
    const std::string path = testing::TempDir() + "ownEffect.fx";
    // The stream is a temporary that closes at the end of this line, so the file is complete
    // before the shader opens it.
    std::ofstream(path) << Example;
    auto* const part = new QRT3DBagRep;
    part->SetGraphicMaterial(QRTVisMaterialServices::CreateShader(path.c_str(), 0));
    // Valid until the part is destroyed, as the part then holds the last reference.
    QRTGraphicMaterial& material = *part->GetGraphicMaterial();
    material.SubReference(); // the part's alone
    ASSERT_TRUE(material.IsShader());
    material.setParameterFloat(material.getParameter("size"), 4);
    material.setParameterString(material.getParameter("map"), "/elsewhere/map.png", 18);
    const std::string scene = testing::TempDir() + "effect.vrx";
    EXPECT_EQ(QRTWriteVrx(part, scene.c_str(), QRTVrxShowAndNoShow), 0u);
    part->Destroy();
    // Without the file the effect can come from the scene alone.
    std::filesystem::remove(path);

    QRTRep* const read = QRTReadVrx(scene.c_str(), QRTVrxUsual);
    ASSERT_TRUE(read && read->GetGraphicMaterial());
    const QRTGraphicMaterial& same = *read->GetGraphicMaterial();
    ASSERT_TRUE(same.IsShader());
    EXPECT_STREQ(same.GetFileName(), "ownEffect.fx");
    float size = 0;
    char* picture = nullptr;
    same.getParameterFloat(same.getParameter("size"), size);
    same.getParameterString(same.getParameter("map"), picture);
    EXPECT_EQ(size, 4);
    EXPECT_STREQ(picture, "map.png");
    read->Destroy();
    std::filesystem::remove(scene);
}

/// A text that the card refuses is found by the pictures of the driver; here each file must have what its technique calls.
TEST(Effects, ThatComeWithTheLibraryAreWhole)
{
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(QRTGetDataFolder()) / "cg")) {
        std::ifstream stream(file.path());
        // The empty braces are the iterator at the end of a stream, so this takes the whole file.
        const std::string text{std::istreambuf_iterator<char>(stream), {}};
        const auto effect = EffectText::Read(text);
        ASSERT_TRUE(effect) << file.path();
        for (const EffectText::Pass& pass : effect->techniques[0].passes)
            EXPECT_FALSE(EffectSource::Make(*effect, pass).fragment.empty()) << file.path();
        ++count;
    }
    // An empty folder would pass the loop without a single check.
    EXPECT_GE(count, 9);
}
