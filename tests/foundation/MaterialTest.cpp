/*
 * Exercises materials through their whole life: setting values, telling listeners of changes,
 * sharing textures, passing through a stream and handing parameters to an effect. Materials,
 * textures and reps are reference counted, so many tests check who still holds an object after
 * something else has let go of it. Streams are written, reset and then read, in that order. The
 * list of textures by path and the rendering style manager belong to the whole process, so the
 * tests that fill them empty them again. The effect test puts its own functions in place of
 * library entry points and runs through SecondProcess.
 */
#include "SecondProcess.h"
#include "card/DriverEntry.h"
#include "foundation/QRTVisPLMRenderingStyleManager.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTIShader.h"
#include "looks/QRTMappingOperator.h"
#include "looks/QRTMaterialNotification.h"
#include "reps3d/QRT3DRep.h"
#include "streams/QRTStreamer.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"

#include <gmock/gmock.h>

#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Records the type of each material notification it hears. Take hands the record over and leaves
// it empty, so every check sees just what came since the last one.
class Listener : public QRTEventSubscriber
{
public:
    explicit Listener(QRTGraphicMaterial& material)
    {
        AddCallback(&material, "QRTMaterialNotification", &Listener::Hear);
    }
    std::vector<int> Take() { return std::exchange(_heard, {}); }

private:
    void Hear(const char*, void*, QRTNotification* notification, void*, int)
    {
        // The cast relies on the subscription above, which names QRTMaterialNotification as the
        // event to hear.
        _heard.push_back(static_cast<QRTMaterialNotification*>(notification)->GetMaterialNotificationType());
    }
    std::vector<int> _heard;
};

QRTTexturePixelImage* MakeTexture(const char* path = nullptr)
{
    auto* const texture = new QRTTexturePixelImage(4, 4, QRTPixelsRGB);
    texture->SetPathName(path);
    return texture;
}

// All labels have the same size and path and differ just in their grey, so a lookup by path alone
// would mix them up.
QRTTexturePixelImage* MakeLabel(unsigned char grey)
{
    constexpr int Size = 256;
    const std::vector<unsigned char> pixels(Size * Size, grey);
    auto* const texture = new QRTTexturePixelImage(Size, Size, QRTPixelsGrey, pixels.data());
    texture->SetPathName("label.png");
    return texture;
}

/// As it comes from a scene.
QRTRef<QRTGraphicMaterial> ReadLabel(unsigned char grey)
{
    QRTStreamer stream;
    const auto written = QRTMake<QRTGraphicMaterial>(), read = QRTMake<QRTGraphicMaterial>();
    written->SetTextureImage(MakeLabel(grey));
    written->Stream(stream, 0);
    // Reset turns the stream from writing to reading; without it UnStream would not start at the
    // material just written.
    stream.Reset();
    read->UnStream(stream);
    return read;
}

int GetGrey(const QRTRef<QRTGraphicMaterial>& material)
{
    // One pixel is enough, because MakeLabel fills the whole picture with one value.
    return *material->GetTextureImage()->GetPixelsToRead();
}

} // namespace

TEST(Materials, KeepWhatIsInRange)
{
    const auto material = QRTMake<QRTGraphicMaterial>();
    float color[3];
    material->SetColor(QRTDiffuseColor, 2, -1, 0.5f);
    material->GetColor(QRTDiffuseColor, color[0], color[1], color[2]);
    EXPECT_THAT(color, ElementsAre(1, 0, 0.5f));
    material->SetCoefficient(QRTTransparency, 7);
    EXPECT_EQ(material->GetCoefficient(QRTTransparency), 1);

    material->SetTextureImageComponent(5);
    EXPECT_EQ(material->GetTextureImageComponent(), 0);
    material->SetTextureImage(MakeTexture());
    material->AddComposantInTextEnv(2);
    EXPECT_EQ(material->GetComposantNumber(), 4);
    material->AddComposantInTextEnv(3);
    // The second call gives 2 where the first gave 4, so a call sets the number anew and does not
    // add to it.
    EXPECT_EQ(material->GetComposantNumber(), 2);
}

TEST(Materials, TellOfTheirOwnChangesAndThoseOfTheirMapping)
{
    const auto material = QRTMake<QRTGraphicMaterial>();
    Listener listener(*material);
    material->SetColor(static_cast<QRTColorType>(7), 0, 0, 0);
    EXPECT_THAT(listener.Take(), ElementsAre(QRTPropertiesChanged));

    auto* const mapping = new QRTMappingOperator;
    material->SetMappingOperator(mapping);
    EXPECT_THAT(listener.Take(), ElementsAre(QRTMappingChanged));
    // Setting the same mapping again is no change and must stay silent.
    material->SetMappingOperator(mapping);
    EXPECT_THAT(listener.Take(), IsEmpty());
    // The mapping is changed directly here, so the listener hears of it only if the material
    // passes on what its mapping reports.
    mapping->SendMaterialNotification(QRTMappingChanged);
    EXPECT_THAT(listener.Take(), ElementsAre(QRTMappingChanged));
}

TEST(Materials, EndWhenNobodyShowsThemAnyMore)
{
    auto* const material = new QRTGraphicMaterial;
    material->AddReference();
    // Destroy returns 1 while a reference is left, and the material must survive it, since the
    // next line still uses it. When the last reference is gone it returns 0, and the pointer must
    // not be used again.
    EXPECT_EQ(material->Destroy(), 1);
    material->SubReference();
    EXPECT_EQ(material->Destroy(), 0);
}

TEST(Materials, RepsShareMaterialAndTextureThroughAStream)
{
    auto* const texture = MakeTexture("shared by two materials");
    // Three reps will use two materials, and both materials use one texture. After reading, the
    // same pattern of shared pointers must come out, not merely equal values.
    QRTGraphicMaterial* const materials[] = {new QRTGraphicMaterial, new QRTGraphicMaterial};
    for (QRTGraphicMaterial* material : materials)
        material->SetTextureImage(texture);

    QRT3DRep written[3], read[3];
    written[0].SetGraphicMaterial(materials[0]);
    written[1].SetGraphicMaterial(materials[0]);
    written[2].SetGraphicMaterial(materials[1]);
    QRTStreamer stream;
    for (QRT3DRep& rep : written)
        rep.Stream(stream, 0);
    stream.Reset();
    for (QRT3DRep& rep : read)
        rep.UnStream(stream);

    EXPECT_FALSE(stream.IsCorrupted());
    ASSERT_TRUE(read[0].GetGraphicMaterial());
    EXPECT_EQ(read[0].GetGraphicMaterial(), read[1].GetGraphicMaterial());
    EXPECT_NE(read[0].GetGraphicMaterial(), read[2].GetGraphicMaterial());
    EXPECT_EQ(read[0].GetGraphicMaterial()->GetTextureImage(), read[2].GetGraphicMaterial()->GetTextureImage());
    EXPECT_EQ(read[0].GetGraphicMaterial()->GetTextureImage()->GetPathName(), "shared by two materials");
    // The reps let go of their materials before the list is emptied, and no texture of this test
    // is left there for the next one.
    for (QRT3DRep& rep : read)
        rep.SetGraphicMaterial(nullptr);
    QRTTexturePixelImage::EmptyList();
}

/// Jobs may have a label.png each, and hosts draw on copies of one.
TEST(Materials, ReadThePicturesThatWereSavedWhateverElseHasTheirPath)
{
    // The list now holds a picture with the path label.png and grey 10. Reading a label of grey 20
    // must not be answered with it just because the path matches.
    QRTTexturePixelImage* const ofFile = MakeLabel(10);
    QRTTexturePixelImage::AddList(ofFile);
    const auto first = ReadLabel(20), other = ReadLabel(10), same = ReadLabel(20);
    EXPECT_EQ(GetGrey(first), 20);
    EXPECT_EQ(GetGrey(other), 10);
    QRTTexturePixelImage &changed = *first->GetTextureImage(), &kept = *same->GetTextureImage();
    EXPECT_EQ(changed.GetPixelsToRead(), kept.GetPixelsToRead()) << "scenes share the pixels of what is alike";
    // The storage ID goes with the shared pixels, so setting it through one image shows in the
    // other.
    changed.SetStorageID(1000);
    EXPECT_EQ(kept.GetStorageID(), 1000u) << "and its texture on the card";
    QRTStreamer both;
    changed.StreamOnce(both);
    const unsigned length = both.GetLength();
    kept.StreamOnce(both);
    // The second image may add at most 2 to the length, far less than its 256 * 256 pixels, so it
    // is written as a reference to the first.
    EXPECT_LE(both.GetLength(), length + 2) << "in one file it stands once";
    both.ResetBuffer();
    *changed.GetPixelsToModify() = 30;
    // Asking for pixels to modify gives the image a copy of its own when others share them. The
    // write of 30 therefore reaches neither this image nor its storage ID.
    EXPECT_EQ(GetGrey(same), 20) << "each scene has its own picture";
    EXPECT_NE(changed.GetStorageID(), kept.GetStorageID());
    const unsigned char* const pixels = kept.GetPixelsToRead();
    // Nobody else shares these pixels by now, so they are handed out as they are and the pointer
    // stays the same.
    EXPECT_EQ(kept.GetPixelsToModify(), pixels) << "the last one needs no copy";
    EXPECT_EQ(GetGrey(ReadLabel(20)), 20);
    // Pictures read from scenes have not taken the place of the listed one, although they have its
    // path.
    EXPECT_EQ(QRTTexturePixelImage::GetImage("label.png", QRTModifiableImage), ofFile);
    QRTTexturePixelImage::EmptyList();
    EXPECT_EQ(QRTTexturePixelImage::GetImageFromList("label.png"), nullptr);

    std::vector<std::jthread> threads; // whose scenes change and end while others are read
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            // Four threads read equal labels 200 times each and so keep sharing and parting from
            // the same pixels. If a write of 50 reached shared pixels, another thread would read
            // 50 instead of 40. The vector joins its threads when the test ends.
            for (int k = 0; k < 200; ++k) {
                const auto read = ReadLabel(40);
                EXPECT_EQ(GetGrey(read), 40);
                *read->GetTextureImage()->GetPixelsToModify() = 50;
            }
        });
}

TEST(Materials, OutliveTheRepThatReadThemUntilTheStreamEnds)
{
    QRTStreamer stream;
    {
        QRT3DRep first, second;
        auto* const material = new QRTGraphicMaterial;
        material->SetCoefficient(QRTTransparency, 0.25f);
        for (QRT3DRep* rep : {&first, &second}) {
            rep->SetGraphicMaterial(material);
            rep->Stream(stream, 0);
        }
    }
    stream.Reset();
    auto* const dropped = new QRT3DRep;
    dropped->UnStream(stream);
    // The first rep read is gone before the second one is read. The second refers back to the same
    // material in the stream, so the stream itself has to keep the material alive in between.
    dropped->Destroy();
    QRT3DRep kept;
    kept.UnStream(stream);
    ASSERT_TRUE(kept.GetGraphicMaterial());
    EXPECT_EQ(kept.GetGraphicMaterial()->GetCoefficient(QRTTransparency), 0.25f);
}

TEST(MappingOperator, LeavesTheShortestSideOut)
{
    const struct Case
    {
        const char* what;
        std::array<float, 3> corner;
        // The two sides that remain keep their order x, y, z, and each is scaled to 0..1. A point
        // at x / 2 and y / 4 gives (0.5, 0.25) when z is left out. In a cube all sides tie and x
        // goes, hence (0.25, 0.25). A side of length 0 gives 0 rather than a division by zero.
        std::array<float, 2> middle; // of a point at half of the first and a quarter of the other sides
    } cases[] = {
        {"z is the shortest", {10, 5, 2}, {0.5f, 0.25f}},   {"flat in x", {0, 5, 2}, {0.25f, 0.25f}},
        {"y is the shortest", {3e8f, 1, 2}, {0.5f, 0.25f}}, {"a cube", {1, 1, 1}, {0.25f, 0.25f}},
        {"a line along z", {0, 0, 4}, {0, 0.25f}},
    };
    auto* const mapping = new QRTMappingOperator;
    for (const Case& c : cases) {
        const auto [x, y, z] = c.corner;
        const float vertices[] = {0, 0, 0, x / 2, y / 4, z / 4, x, y, z};
        float result[9];
        mapping->ComputeTextureCoordinates(vertices, 3, nullptr, 0, nullptr, 0, result, nullptr);
        // The far corner has 1 in the second coordinate. The first may be 0 there, as for the line
        // along z, whose other sides are both flat.
        EXPECT_THAT(result, ElementsAre(0, 0, 0, c.middle[0], c.middle[1], 0, testing::Ge(0), 1, 0)) << c.what;
    }
    mapping->Destroy();
}

TEST(RenderingStyles, GiveTheirMaterialsBack)
{
    auto* const material = new QRTGraphicMaterial;
    material->AddReference();
    QRTVisPLMRenderingStyleManager& manager = *QRTVisPLMRenderingStyleManager::GetManager();
    // The array is handed over to the manager and not deleted here.
    auto* const styles = new QRTVisPLMRenderingStyleData[2];
    styles[1] = QRTVisPLMRenderingStyleData(material, {}, 3, 2);
    manager.SetRenderingStyles(0, styles, 2);
    // The style was built with 3 and 2, yet its getters answer 1 and 0.
    EXPECT_EQ(manager.GetRenderingStyle(0, 1)->GetEdgeVisibility(), 1);
    EXPECT_EQ(manager.GetRenderingStyle(0, 1)->GetFilterMode(), 0);
    EXPECT_EQ(manager.GetRenderingStyle(0, 2), nullptr);
    EXPECT_EQ(manager.GetRenderingStyle(4, 0), nullptr);
    // One reference is the test's own, the other that of the stored style; the temporary style has
    // given its own back. Replacing the array by null must bring the number down to 1.
    EXPECT_EQ(material->GetReferenceNumber(), 2);
    manager.SetRenderingStyles(0, nullptr, 0);
    EXPECT_EQ(material->GetReferenceNumber(), 1);
    QRTVisPLMRenderingStyleManager::Destroy();
    material->SubReference();
    material->Destroy();
}

// --- Effects, with a library of our own --------------------------------------------------------------------------------

namespace {

// Both constructors raise it and the destructor lowers it, so 0 at the end means that no effect is
// left over.
int livingEffects = 0;

/// Has one parameter, "Shininess". Texts that begin with "bad" can't be understood.
class Effect : public QRTIShader
{
public:
    Effect() { ++livingEffects; }
    // Written out so that copies are counted too. A copy does not take over isGenerated and starts
    // as not generated.
    Effect(const Effect& other) : text(other.text), shininess(other.shininess) { ++livingEffects; }
    ~Effect() override { --livingEffects; }
    static QRTIShader* Create() { return new Effect; }

    QRTIShader* Copy() override { return new Effect(*this); }
    void Init() override {}
    void ReleaseShader() override {}
    const char* GetPathName() override { return text.c_str(); }
    const char* GetFileName() override { return text.c_str(); }
    int getParameter(const char* name) override { return std::string(name) == "Shininess" ? 1 : -1; }
    int getNumParameters() override { return 1; }
    int getParameterType(int) override { return Float; }
    const char* getParameterName(int) override { return "Shininess"; }
    void getParameterFloat(int, float& value) override { value = shininess; }
    void getParameterFloatMinMaxStep(int, float&, float&, float&) override {}
    void getParameterFloatMinMaxStep(int, float&, float&, float&, char**, char**) override {}
    void setParameterFloat(int, float value) override { shininess = value; }
    void getParameterColor(int, float&, float&, float&, float&) override {}
    void setParameterColor(int, float, float, float, float) override {}
    void getParameterMatrix(int, float*) override {}
    void setParameterMatrix(int, const float*) override {}
    void getParameterString(int, char*&) override {}
    void setParameterString(int, const char*, int) override {}
    void setFileName(const char* path) override { text = path; }
    // Stores the outcome and returns it, so Generated gives the same answer until the next call.
    int Generate() override { return isGenerated = !text.starts_with("bad"); }
    int Generated() override { return isGenerated; }
    void updateLightModel() override {}
    void setBuffer(const char* buffer, const char*) override { text = buffer; }
    void setBuffer(const char* buffer) override { text = buffer; }
    const char* getBuffer() override { return text.c_str(); }
    HRESULT Stream(QRTStreamer&) override { return S_OK; }
    HRESULT UnStream(QRTStreamer&) override { return S_OK; }
    void setShaderManualEnvironmentMap(int) override {}
    int HasAutomaticEnvironmentMap() override { return 0; }
    // Effects delete themselves, so they have to come from new, as in Create and Copy.
    void Destroy() override { delete this; }

    // Serves as path, file name and buffer at once, which is why the test can ask for the file
    // name to see the buffer it set last.
    std::string text;
    float shininess = 0;
    bool isGenerated = false;
};

std::uint16_t HasExtension(const char*)
{
    return 1;
}

void PlayEffectLibrary()
{
    // The casts to void pointers drop the signatures, so the compiler can't check that these
    // functions fit the way they are called. Both entries are set before the first material is
    // made.
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_IsOpenGLExtensionPresent",
                     reinterpret_cast<void*>(HasExtension));
    QRTSetEntryPoint("QRTVisShader", "CreateShader", reinterpret_cast<void*>(Effect::Create));
}

const SecondProcess effects("effects", [] {
    PlayEffectLibrary();
    {
        const auto material = QRTMake<QRTGraphicMaterial>();
        EXPECT_EQ(material->getNumParameters(), 0);
        material->setShaderBuffer("good");
        material->setShaderBuffer("better");
        // Two buffers were set, but one effect is alive: the second did not leave the first
        // behind.
        EXPECT_EQ(livingEffects, 1);
        EXPECT_EQ(material->IsShader(), nullptr) << "not read yet";
        ASSERT_TRUE(material->GenerateShader());
        EXPECT_STREQ(material->GetFileName(), "better");

        float shininess = 0;
        // Set on the material, read back from the effect: the coefficient reaches the parameter
        // named Shininess.
        material->SetCoefficient(QRTShininess, 0.75f);
        EXPECT_EQ(material->getParameterFloat(material->getParameter("Shininess"), shininess), 1);
        EXPECT_EQ(shininess, 0.75f);

        const auto copy = QRTMake<QRTGraphicMaterial>(*material);
        // Copying a material copies its effect, so the two can part: switching the copy to
        // QRTNoShader ends just the copy's effect.
        EXPECT_EQ(livingEffects, 2);
        copy->setShaderMode(QRTNoShader);
        EXPECT_EQ(livingEffects, 1);
        material->setShaderBuffer("bad");
        EXPECT_EQ(material->GenerateShader(), nullptr);
        // A texture path ending in .cgfx is enough to give the material an effect again, after the
        // bad text had left it without one.
        material->SetTextureImage(MakeTexture("metal.cgfx"));
        EXPECT_TRUE(material->IsShader());
    }
    // The inner block has ended both materials by now, which must have taken their effects with
    // them.
    EXPECT_EQ(livingEffects, 0);
});

} // namespace

TEST(Materials, HandTheirParametersToAnEffect)
{
    EXPECT_EQ(effects.Run(), 0);
}
