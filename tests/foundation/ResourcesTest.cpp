/*
 * Checks how shaders and textures are found on disk and how the effect cache shares and drops
 * them. A sandbox holds two folders, one for the user and one for the installation, and the
 * fixture points the settings at them before a test looks anything up. The tests write the files
 * themselves, so a lookup can be seen to fail before it succeeds.
 */
#include "Sandbox.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTNeonMap.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "looks/QRTVisMaterialServices.h"
#include "system/QRTUnicodeString.h"

#include <gtest/gtest.h>

namespace {

struct Resources : testing::Test
{
    Resources()
    {
        sandbox.Set("QRTUserSettingPath", sandbox.Path("user"));
        sandbox.Set("QRTGraphicPath", sandbox.Path("installed"));
        for (const char* folder : {"user", "installed"})
            std::filesystem::create_directories(sandbox.Path(folder));
    }
    void WritePicture(const std::string& name) const
    {
        const std::string path = sandbox.Write(name, "");
        EXPECT_EQ(QRTMake<QRTPixelImage>(4, 2, QRTPixelsRGB)->WriteToFile("BMP", path.c_str()), 0);
    }

    Sandbox sandbox;
};

// Gives back one reference. Where the cache or another caller still holds the object it lives on:
// the effect test lets go of its shared material twice.
template <class Held>
void LetGo(Held* held)
{
    held->SubReference();
    held->Destroy();
}

} // namespace

TEST_F(Resources, AreFoundInTheUsersFoldersThenInTheInstalledOnes)
{
    // Plain and WithRGBA are passed on as the second argument of FindTextureFullPath, so their
    // values matter.
    constexpr int Plain = 0, WithRGBA = 1, Effect = 2;
    const struct Case
    {
        const char* name;
        int kind;
        const char* file;
    } cases[] = {
        {"x\\y\\wood.bmp", Plain, "user/textures/y/wood.bmp"},
        {"x/y/steel.bmp", Plain, "installed/textures/steel.bmp"},
        {"y/brick.tga", WithRGBA, "user/textures/y/rgba/brick.rgba"},
        {"q/rgba/grass.rgba", WithRGBA, "user/textures/q/rgba/grass.rgba"},
        {"q/sand.dds", WithRGBA, "user/textures/q/sand.dds"},
        {"Own.fx", Effect, "user/materials/Own.fx"},
        {"fx/Blur.fx", Effect, "installed/cg/Blur.fx"},
    };
    // Files stay for the rows that follow. The rows show what a search may drop or change:
    // x/y/steel.bmp is found without its folders, and y/brick.tga as brick.rgba in a folder rgba.
    for (const Case& c : cases) {
        const auto find = [&](QRTString& name) {
            return c.kind == Effect ? QRTVisMaterialServices::FindShaderFullPath(name)
                                    : QRTVisMaterialServices::FindTextureFullPath(name, c.kind);
        };
        QRTString name = c.name;
        EXPECT_EQ(find(name), E_FAIL) << c.name;
        sandbox.Write(c.file, "content");
        EXPECT_EQ(find(name), S_OK) << c.name;
        EXPECT_STREQ(name, sandbox.Path(c.file).c_str());
        EXPECT_EQ(find(name), S_OK) << "a full path is taken as it is";
    }
    QRTString none;
    EXPECT_EQ(QRTVisMaterialServices::FindShaderFullPath(none), E_FAIL);
}

TEST_F(Resources, EffectsOfOneFileShareAMaterialWhileTheyLive)
{
    using Cache = QRTVisEffectResourceCache;
    Cache::RemoveUser();
    EXPECT_EQ(Cache::GetInstance(), nullptr);
    Cache::AddUser();
    Cache::AddUser();
    Cache& cache = *Cache::GetInstance();

    sandbox.Write("installed/cg/Glow.fx", "effect");
    EXPECT_EQ(cache.GetShader("Missing.fx", 1), nullptr);
    // With 0 callers share one material, with 1 they get a copy. Two successful calls with 0 give
    // two references, hence the two LetGo calls.
    QRTGraphicMaterial* const shared = cache.GetShader("Glow.fx", 0);
    ASSERT_TRUE(shared);
    EXPECT_EQ(cache.GetShader("Glow.fx", 0), shared);
    LetGo(shared);
    QRTGraphicMaterial* const copy = cache.GetShader("Glow.fx", 1);
    EXPECT_NE(copy, shared);
    cache.AddShaderFromString("Own", QRTUnicodeString("effect"));

    LetGo(shared);
    cache.PurgeUnused();
    EXPECT_TRUE(cache.HasShader("Glow.fx")) << "its copy is in use";
    EXPECT_FALSE(cache.HasShader("Own"));

    // While the cache is locked a purge leaves unused effects in place; Unlock makes up for it.
    cache.Lock();
    LetGo(copy);
    cache.PurgeUnused();
    EXPECT_TRUE(cache.HasShader("Glow.fx")) << "somebody changes environments";
    cache.Unlock();
    EXPECT_FALSE(cache.HasShader("Glow.fx"));
    EXPECT_TRUE(cache.HasShader("Missing.fx")) << "it is not looked for again";

    // One unlock more than there were locks; the cache still has to live until its second user
    // leaves.
    cache.Unlock();
    Cache::RemoveUser();
    EXPECT_TRUE(Cache::GetInstance());
    Cache::RemoveUser();
    EXPECT_EQ(Cache::GetInstance(), nullptr);
}

TEST_F(Resources, TexturesOfOneFileAreReadOnce)
{
    using Cache = QRTVisEffectResourceCache;
    Cache::AddUser();
    WritePicture("user/textures/noise.bmp");
    QRTTexturePixelImage* const noise = Cache::GetInstance()->GetTexture("noise.bmp");
    ASSERT_TRUE(noise);
    int width, height;
    noise->GetSize(width, height);
    EXPECT_EQ(std::pair(width, height), std::pair(4, 2));
    EXPECT_EQ(Cache::GetInstance()->GetTexture("noise.bmp"), noise);
    EXPECT_EQ(Cache::GetInstance()->GetTexture("missing.bmp"), nullptr);
    // Two calls gave the test two references. One goes here, the cache gives up its own when its
    // last user leaves, and 1 remains.
    noise->SubReference();
    Cache::RemoveUser();
    EXPECT_EQ(noise->GetReferenceNumber(), 1) << "it outlives the cache";
    LetGo(noise);
}

TEST_F(Resources, TheNeonMapReflectsItsPicture)
{
    // Made before the picture exists, so it has to do without one.
    const auto plain = QRTMake<QRTNeonMap>();
    EXPECT_EQ(plain->GetTextureImage(), nullptr);
    EXPECT_EQ(plain->GetCoefficient(QRTSpecularCoefficient), 0);
    WritePicture("installed/EnvMapNeons.bmp");
    const auto neon = QRTMake<QRTNeonMap>();
    EXPECT_TRUE(neon->GetTextureImage());
    EXPECT_EQ(neon->GetMappingFunction(), QRTMappingReflection);
}
