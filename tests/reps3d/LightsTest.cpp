/*
 * Checks light sources as a render gets to see them: a rep is drawn into a render that only notes
 * the primitives handed to it, and the tests read the parameters back from there. Setters are then
 * called on the rep, and the primitive is looked at again. Copying, shadow textures and streaming
 * are checked on the objects directly, without a render.
 */
#include "foundation/QRTRender.h"
#include "images/QRTTexturePixelImage.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// Keeps the lights that it is asked to switch on.
class LightRender : public QRTRender
{
public:
    using QRTRender::QRTRender;
    void DrawLightSource(QRT3DLightSourceGP& light) override { lights.push_back(&light); }
    std::vector<QRT3DLightSourceGP*> lights;
};

// Gives null unless the rep hands over exactly one light. The render dies on return but noted only
// the address, so the result is good for as long as the primitive itself.
QRT3DLightSourceGP* GetPrimitive(QRT3DLightSourceRep& rep)
{
    const QRTSupport support(10, 10, nullptr);
    LightRender render(support);
    rep.DrawShading(render, 0);
    return render.lights.size() == 1 ? render.lights[0] : nullptr;
}

} // namespace

TEST(LightSources, TakeOnlyAnglesThatAConeCanHave)
{
    QRT3DLightSourceRep light;
    // The parameters are copies that the getter overwrites, so the result is what the light kept,
    // not what it was given. One light serves all the calls: 120 is refused and leaves the 45 from
    // before, while the exponent beside it is still taken.
    const auto set = [&](float angle, float exponent) {
        light.SetSpotLightParameters(angle, exponent);
        light.GetSpotLightParameters(angle, exponent);
        return std::vector{angle, exponent};
    };
    EXPECT_THAT(set(45, 2), ElementsAre(45, 2));
    EXPECT_THAT(set(120, 3), ElementsAre(45, 3));
    EXPECT_THAT(set(360, 1), ElementsAre(360, 1));
    EXPECT_THAT(set(90, -1), ElementsAre(90, -1));
    EXPECT_THAT(set(30, 5), ElementsAre(30, -1)) << "a negative exponent stays";
}

TEST(LightSources, HandTheirParametersToTheRender)
{
    const float red[] = {1, 0, 0, 1}, pair[] = {8, 9};
    QRT3DLightSourceRep light(QRTSpotLight, QRTLightOfScene, {1, 2, 3}, {0, 0, 1}, {0, 1, 0}, {1, 0, 0}, red, red, red,
                              60, 2, 30, 1, 0.5f, 0.25f, 4, 5, 6, 7, pair);
    EXPECT_TRUE(light.GetGraphicAttributeSet().IsShowFree());
    const QRT3DLightSourceGP* const first = GetPrimitive(light);
    ASSERT_TRUE(first);
    QRTLightSourceType type;
    QRTLightSourceMode mode;
    QRTMathPointf position;
    QRTMathDirectionf direction, up, right;
    float values[10], given[2];
    first->Get(type, mode, position, direction, up, right, &values[0], &values[1], &values[2], &values[3], &values[4],
               &values[5], &values[6], &values[7], &values[8], &values[9], given);
    EXPECT_THAT(values, ElementsAre(60, 2, 30, 1, 0.5f, 0.25f, 4, 5, 6, 7));
    EXPECT_THAT(given, ElementsAre(8, 9));
    EXPECT_EQ(up, QRTMathDirectionf(0, 1, 0));

    light.SetType(QRTSpotLight);
    light.SetApplicativeMode(3);
    // The same address shows that the primitive was kept, and the mode has changed in it.
    EXPECT_EQ(GetPrimitive(light), first);
    EXPECT_EQ(first->GetApplicativeMode(), 3u);
    light.SetLocationParameters({4, 5, 6}, {0, 1, 0});
    GetPrimitive(light)->Get(type, mode, position, direction, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(position, QRTMathPointf(4, 5, 6));
}

TEST(LightSources, CopiesHaveAShadowOfTheirOwn)
{
    QRT3DLightSourceRep light;
    auto* const texture = new QRTTexturePixelImage(2, 2, QRTPixelsRGB);
    light.SetShadowTexture(texture);
    light.SetActive(0);
    const QRT3DLightSourceRep copy(light);
    ASSERT_TRUE(copy.GetShadowTextureToModify());
    // The copy has a texture of its own with a single reference, and it is active although its
    // source was switched off.
    EXPECT_NE(copy.GetShadowTextureToModify(), texture);
    EXPECT_EQ(copy.GetShadowTextureToModify()->GetReferenceNumber(), 1);
    EXPECT_TRUE(copy.IsActive());
    // Releasing the old texture before taking the new one would end it here, as they are the same
    // object.
    light.SetShadowTexture(texture); // the same once more: it must live on
    EXPECT_EQ(texture->GetReferenceNumber(), 1);
}

TEST(LightSources, ComeBackFromAStream)
{
    QRT3DLightSourceGP light(QRTPointLight, QRTLightOfScene, {1, 2, 3}, {0, 1, 0}, 45, 2, 1, 0.5f, 0.25f);
    QRTStreamer stream;
    light.Stream(stream, 0);
    stream.Reset();
    QRT3DLightSourceGP read;
    read.UnStream(stream);
    EXPECT_EQ(read.Get().type, QRTPointLight);
    EXPECT_EQ(read.Get().mode, QRTLightOfScene);
    EXPECT_EQ(read.Get().position, QRTMathPointf(1, 2, 3));
    EXPECT_EQ(read.Get().cutOffAngle, 45);
    EXPECT_THAT(read.Get().attenuation, ElementsAre(1, 0.5f, 0.25f));
    EXPECT_EQ(read.Get().innerAngle, 180) << "it isn't streamed";
}
