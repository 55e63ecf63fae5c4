// Whole scene files: what is in them comes back, from disks and memory, and what is damaged harms nobody.

#include "Sandbox.h"
#include "Scenes.h"
#include "SecondProcess.h"
#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVRXContainer.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTVrxHeader.h"
#include "files/QRTWriteVrx.h"
#include "files/SceneProtocols.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "opengl/Boxes.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps2d/QRT2DImagePixelRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"
#include "tessellation/QRTVRXRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <array>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <limits>

#include <unistd.h>

namespace {

// googletest builds a fresh fixture object for each test, so sandbox and path belong to one test,
// which writes the same path over as often as it likes. sandbox has to stay declared before path:
// members are initialised in order of declaration, and path is asked from the sandbox.
struct SceneFiles : testing::Test
{
    const Sandbox sandbox;
    const std::string path = sandbox.Path("scene.vrx");

    // Binary mode keeps the bytes as they are. A file that can't be opened gives an empty string,
    // so two failed reads would compare equal; the tests therefore assert that a write succeeded
    // before they compare.
    std::string ReadBytes() const
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

TEST_F(SceneFiles, BringScenesBackWithCameraLightsAndComment)
{
    const OwnRep scene(MakeEverything3D(1));
    const auto header = QRTMake<QRTVrxHeader>();
    header->SetComment("a comment");
    const auto camera = QRTMake<QRT3DViewpoint>();
    camera->Set({1, 2, 3}, {0, 1, 0}, {0, 0, 1});
    camera->SetAngle(20);
    header->SetViewpoint(camera.Get());
    // The caller's light is destroyed right after it was handed to the header, and before the
    // header is written. Its position is still expected in the file, so the header must not depend
    // on the caller's hold.
    QRT3DLightSourceRep* const light =
        QRT3DLightSourceRep::CreateRep(QRTLightSourceType{}, QRTLightOfEye, {4, 5, 6}, {0, 0, 1}, 30);
    header->SetLightSources(&light, 1);
    light->Destroy();
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual, nullptr, header.Get()), 0u);

    QRTVrxHeader* found = nullptr;
    const OwnRep read(QRTReadVrx(path.c_str(), QRTVrxUsual, found));
    ASSERT_TRUE(read && found);
    // Describe gives class names with the children in parentheses, as in
    // "QRT3DBagRep(QRTSurfacicRep )", so equal texts mean trees of the same classes in the same
    // order.
    EXPECT_EQ(Describe(*read), Describe(*scene));
    const auto readHeader = QRTRef<QRTVrxHeader>::Take(found);
    const std::unique_ptr<char[]> comment(readHeader->GetComment());
    EXPECT_STREQ(comment.get(), "a comment");
    const auto readCamera = QRTRef<QRT3DViewpoint>::Take(readHeader->GetViewpoint());
    EXPECT_EQ(readCamera->GetOrigin(), camera->GetOrigin());
    EXPECT_FLOAT_EQ(readCamera->GetAngle(), 20);
    QRT3DLightSourceRep** lights = nullptr;
    int lightCount = 0;
    // The caller gets both the array and the lights in it, so each light is destroyed and the
    // array then goes with delete[].
    readHeader->GetLightSources(lights, lightCount);
    ASSERT_EQ(lightCount, 1);
    QRTMathPointf position;
    QRTMathDirectionf direction;
    lights[0]->GetLocationParameters(position, direction);
    EXPECT_EQ(position, QRTMathPointf(4, 5, 6));
    lights[0]->Destroy();
    delete[] lights;
    // The test gave the header no sag settings. A mode other than -1 in the file shows that they
    // were filled in while saving.
    int mode;
    float sag, second;
    readHeader->Get3DSagInformations(mode, sag, second);
    EXPECT_NE(mode, -1) << "the session's";

    // The same content gives the same bytes
    const std::string bytes = ReadBytes();
    // The second save goes over the first with the same arguments. Anything that differs from run
    // to run, such as a time or an address, would show here if it got into the file.
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual, nullptr, header.Get()), 0u);
    EXPECT_EQ(ReadBytes(), bytes);
}

TEST_F(SceneFiles, KeepWhatTheirCameraShows)
{
    // Lambdas without captures turn into plain function pointers, so a new kind of camera needs
    // just a name and a function that changes the camera made in the loop.
    const std::pair<const char*, void (*)(QRT3DViewpoint&)> kinds[] = {
        {"clipping distances",
         [](QRT3DViewpoint& camera) {
             camera.SetClippingValue(58, 100);
             camera.SetClippingMode(3);
         }},
        {"a shifted lens",
         [](QRT3DViewpoint& camera) {
             camera.SetProjectionDirectionAs({-20, 40, -30});
         }},
        {"a picture that turns later",
         [](QRT3DViewpoint& camera) {
             camera.SetProjectionType(QRTParallelProjection);
             camera.SetProjectionDirection({-20, 40, -30});
         }},
        {"a left-handed frame", [](QRT3DViewpoint& camera) { camera.SetIndirectAxisMode(); }},
    };
    // An empty bag is enough, as only the header is read back here.
    const OwnRep scene(MakeBag({}));
    for (const auto& [what, change] : kinds) {
        // A new camera for each kind keeps the changes from adding up. The upright gravity is set
        // on all of them and checked at the end, so it has to survive along with the change.
        const auto camera = QRTMake<QRT3DViewpoint>();
        camera->Set({30, -40, 30}, {-30, 40, -30}, {0, 0, 1});
        camera->SetGravityMode(QRTGravityUpright);
        change(*camera);
        const auto header = QRTMake<QRTVrxHeader>();
        header->SetViewpoint(camera.Get());
        ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual, nullptr, header.Get()), 0u);
        const auto found = QRTRef<QRTVrxHeader>::Take(QRTReadVrxHeader(path.c_str(), QRTVrxUsual));
        const auto read = QRTRef<QRT3DViewpoint>::Take(found->GetViewpoint());
        EXPECT_TRUE(read->ShowsSameAs(*camera)) << what;
        // The axes are compared beside ShowsSameAs, by the sum of the lengths of their three
        // differences. eye merely takes an output that GetComponents demands: the second call
        // overwrites it, and it is not compared.
        QRTMathVectorf x, y, z, readX, readY, readZ;
        QRTMathPointf eye;
        camera->GetMatrix().GetComponents(x, y, z, eye);
        read->GetMatrix().GetComponents(readX, readY, readZ, eye);
        EXPECT_LT((x - readX).Length() + (y - readY).Length() + (z - readZ).Length(), 1e-6f) << what;
        EXPECT_EQ(read->GetGravityMode(), QRTGravityUpright) << what;
    }
}

TEST_F(SceneFiles, TellWhetherTheSessionWouldTessellateAlike)
{
    const OwnRep scene(MakeBag({}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const auto header = QRTRef<QRTVrxHeader>::Take(QRTReadVrxHeader(path.c_str(), QRTVrxUsual));
    ASSERT_TRUE(header);
    // The header stays the same while the session changes, so each call compares the settings at
    // the time of saving with those of the moment.
    const auto compare = [&] { return CompareVrxHeaderWithSession(header.Get()); };
    EXPECT_EQ(compare(), S_OK);
    const float accuracy = QRTGet3DFixedAccuracy();
    QRTSet3DFixedAccuracy(2 * accuracy);
    EXPECT_EQ(compare(), E_FAIL);
    // Setting the accuracy back shows that the difference came from it alone, and keeps the
    // doubled value from the comparisons below.
    QRTSet3DFixedAccuracy(accuracy);
    EXPECT_EQ(compare(), S_OK);

    Sandbox variables;
    variables.Set("QRTVisEdgeSmoothness", "1");
    EXPECT_EQ(compare(), E_FAIL);
    // The variable stays set for both checks, and the header just claims to be older. With 1101329
    // the differing smoothness is no reason to fail, since such a header has no word on it. With
    // 1101219 the accuracy is unknown as well, and what can't be compared counts as different.
    header->SetVersionNumber(1101329);
    EXPECT_EQ(compare(), S_OK) << "it can't know";
    header->SetVersionNumber(1101219);
    EXPECT_EQ(compare(), E_FAIL) << "nor how fine it is";
}

TEST_F(SceneFiles, OfOlderVersionsAreWrittenAndRead)
{
    const OwnRep scene(MakeEverything3D(1));
    // Each version goes over the file of the one before. The description must equal that of the
    // whole scene, so a target version may not drop or replace a class of rep.
    for (const int version : {1101430, 1101600, 1101910}) {
        ASSERT_EQ(QRTWriteTargetReleaseVrx(scene.get(), path.c_str(), QRTVrxUsual, nullptr, QRTVizTargetVRX(version)),
                  0u);
        const OwnRep read(QRTReadVrx(path.c_str(), QRTVrxUsual));
        ASSERT_TRUE(read) << version;
        EXPECT_EQ(Describe(*read), Describe(*scene));
    }
}

TEST_F(SceneFiles, ShowLargeBodiesBeforeTheyAreRead)
{
    // The cylinder with 500 sides is large enough to get a light form, the one with 8 is not; the
    // description expected below shows a proxy for the first and a body for the second. Layer 7
    // and radius 15 are marks by which the full body is recognised at the end.
    auto* const large = MakeCylinder(500, false);
    large->SetLayerNumber(7);
    large->SetBoundingElement({{0, 0, 10}, 15, 0});
    const OwnRep scene(MakeBag({large, MakeCylinder(8, false)}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);

    // The file is opened by hand, container by container, because the test looks at single records
    // and at positions in streams, which QRTReadVrx doesn't show.
    QRTStorage* storage = nullptr;
    QRTStorage::OpenRootStg(path.c_str(), 0, storage);
    QRTVRXContainer root("MAIN", storage, QRTVrxRead | QRTVrxInMemory);
    QRTVRXContainer* const container = root.GetChildContainer("SceneGraph");
    QRTStreamer& streamer = *container->GetStreamer();
    streamer.SetLightSceneGraph(1);
    // Finds the codec by the name of the class and lets it read one record. rep goes in as null
    // for a new object, or as the light form whose full body is wanted, and comes out as what was
    // read. It travels as void*, so what goes in must have been a QRTRep* before, as it is cast
    // back to exactly that.
    const auto read = [](const char* className, QRTStreamer& from, void* rep = nullptr) {
        const auto codec = QRTRef<QRTProtocolDmuStream>::Take(static_cast<QRTProtocolDmuStream*>(
            QRTVizBaseCodeExtension::GetExt(QRTProtocolDmuStream::ClassID(), className)));
        codec->UnStream(from, rep);
        EXPECT_FALSE(from.IsCorrupted());
        return OwnRep(static_cast<QRTRep*>(rep));
    };
    // One byte stands before the record of the bag. It has to be consumed first, or the codec
    // would begin one byte too early.
    unsigned char code;
    streamer.ReadUChar(code);
    const OwnRep light = read("QRT3DBagRep", streamer);
    ASSERT_EQ(Describe(*light), "QRT3DBagRep(QRTVizSurfacicRepProxy QRTSurfacicRep )");
    auto& lightForm = static_cast<QRTVizSurfacicRepProxy&>(*(*light->GetChildren())[0]);
    ASSERT_EQ(lightForm.GetNbSets(), 1u);
    EXPECT_EQ(lightForm.GetSet(0u)->GetGeomType(), QRTVizFaces);
    // The light form must have enough vertices to show a shape, yet no more than 900. The full
    // body is checked further down against the vertex count of the original.
    EXPECT_GT(lightForm.GetVertexBuffer()->GetNumberOfVertices(), 20u);
    EXPECT_LE(lightForm.GetVertexBuffer()->GetNumberOfVertices(), 3 * 300u);
    EXPECT_GT(lightForm.GetSag(), 0);

    // Full bodies lie in a stream of their own, and the light form remembers where its body
    // begins. Without this jump the codec would read from wherever the stream stands.
    QRTStreamer& entries = *container->GetStreamer("SurfacicReps");
    entries.SetCurrentPosition(static_cast<unsigned>(lightForm.GetRepPosInStreamer()));
    // The cast to QRTRep* comes before the pointer turns into void*. A pointer to the derived
    // class may hold another address than its QRTRep part, and read casts back to QRTRep*.
    const OwnRep whole = read("QRTSurfacicRep", entries, static_cast<QRTRep*>(&lightForm));
    ASSERT_TRUE(whole);
    EXPECT_EQ(static_cast<QRTSurfacicRep&>(*whole).GetNumberOfVertices(), large->GetNumberOfVertices());
    EXPECT_EQ(whole->GetLayerNumber(), 7);
    EXPECT_FLOAT_EQ(static_cast<QRT3DRep&>(*whole).GetBoundingElement().GetRadius(), 15);
}

TEST_F(SceneFiles, DoNotGrowFromSaveToSave)
{
    const OwnRep scene(MakeEverything3D(1));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const std::string first = ReadBytes();
    const OwnRep read(QRTReadVrx(path.c_str(), QRTVrxUsual));
    ASSERT_EQ(QRTWriteVrx(read.get(), path.c_str(), QRTVrxUsual), 0u);
    // Sizes are compared here, not bytes. What a save adds to a scene that was read, such as one
    // more level of bags, would make the second file longer.
    EXPECT_EQ(ReadBytes().size(), first.size());
}

OwnRep MakeVersion(int number)
{
    // Number 0 has a cylinder with 200 sides and number 1 one with 250, so their files differ and
    // a mixture of the two would match neither.
    return OwnRep(MakeBag({MakeCylinder(200 + 50 * number, false), MakeEverything3D(1)}));
}

/// Saves the same two scenes by turns, until the alarm ends it in the middle of something.
const SecondProcess saver("saver", [] {
    // Both scenes are built before the alarm is set, so the time that is granted goes into saving
    // and not into making cylinders.
    const OwnRep versions[] = {MakeVersion(0), MakeVersion(1)};
    // ualarm takes microseconds, and an interval of 0 lets it ring once. SIGALRM ends a process
    // that doesn't handle it, which is the sole way out of the endless loop below.
    ualarm(static_cast<useconds_t>(std::atoi(std::getenv("AFTER"))), 0);
    for (int i = 0;; ++i)
        QRTWriteVrx(versions[i % 2].get(), std::getenv("SAVED"), QRTVrxUsual);
});

TEST_F(SceneFiles, AreWholeWheneverTheProcessEnds)
{
    // These are the two contents the file may have, made in this process. The comparison relies on
    // the second process writing the same bytes for the same scene.
    std::string contents[2];
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(QRTWriteVrx(MakeVersion(i).get(), path.c_str(), QRTVrxUsual), 0u);
        contents[i] = ReadBytes();
    }
    Sandbox variables;
    variables.Set("SAVED", path);
    // The time grows from 1 to 16501 microseconds, so the end falls into different stages of a
    // save. The 1 matters: ualarm(0) would set no alarm, and the saver would run for ever.
    for (int i = 0; i < 12; ++i) {
        variables.Set("AFTER", std::to_string(1 + 1500 * i));
        EXPECT_NE(saver.Run(), 0);
        // Version 1 is at the path before the first run, so a whole file is expected even if the
        // saver ended before its first save. A file that is cut short or half replaced equals
        // neither content.
        const std::string found = ReadBytes();
        EXPECT_TRUE(found == contents[0] || found == contents[1]) << i;
    }
}

TEST_F(SceneFiles, ComeBackFromMemoryToo)
{
    const OwnRep scene(MakeEverything3D(1));
    // The scene goes into three kinds of memory: a block with a whole file, an ILockBytes, and a
    // block with the bare scene graph. Both blocks are released with std::free, hence the
    // deleters.
    void* bytes = nullptr;
    int size = 0;
    ASSERT_EQ(QRTWriteVrx(scene.get(), bytes, size, QRTVrxUsual), 0u);
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    QRTILockBytes2* made = nullptr;
    QRTCreateMemILockBytes(nullptr, 0, made);
    const auto memory = QRTRef<QRTILockBytes2>::Take(made);
    ASSERT_EQ(QRTWriteTargetVRX(scene.get(), made, QRTVrxUsual, QRTVizTargetVRX(QRTDescribeVrx::GetCurrentVersion())),
              S_OK);
    void* stream = nullptr;
    int length = 0;
    ASSERT_EQ(QRTWriteSceneGraph(scene.get(), stream, length, QRTVrxWithCustomReps), S_OK);
    const std::unique_ptr<void, decltype(&std::free)> plain(stream, std::free);
    // found is declared last and so destroyed first: the reps are gone before the memory they were
    // read from is released.
    const OwnRep found[] = {OwnRep(QRTReadVrx(bytes, size)), OwnRep(QRTReadVrx(made)),
                            OwnRep(QRTReadSceneGraph(stream, length))};
    for (const OwnRep& read : found) {
        ASSERT_TRUE(read);
        EXPECT_EQ(Describe(*read), Describe(*scene));
    }
}

TEST_F(SceneFiles, HoldWhatIsShownInBothSpacesWhereThatIsAsked)
{
    QRT3DBagRep* const bag = MakeBag({MakeCylinder(6, false), MakeCylinder(8, false)});
    const OwnRep scene(bag);
    (*bag->GetChildren())[0]->SetShowFreeMode(1);
    // The first cylinder has been switched to the other space. A usual save leaves it out, which
    // gives one child, and QRTVrxShowFree keeps both.
    for (const auto& [setting, count] : {std::pair(QRTVrxUsual, 1), std::pair(QRTVrxShowFree, 2)}) {
        void *file = nullptr, *stream = nullptr;
        int size = 0, length = 0;
        EXPECT_EQ(QRTWriteVrx(bag, file, size, setting), 0u);
        EXPECT_EQ(QRTWriteSceneGraph(bag, stream, length, setting), S_OK);
        // The list and its reps live until the loop ends, so they are gone before the two blocks
        // are freed below.
        for (const OwnRep& read : {OwnRep(QRTReadVrx(file, size)), OwnRep(QRTReadSceneGraph(stream, length))}) {
            ASSERT_TRUE(read);
            EXPECT_EQ(read->GetChildren()->Size(), count) << setting;
        }
        std::free(file);
        std::free(stream);
    }
}

/// A rep of every class that has a record, and a body that is large enough for a light form.
OwnRep MakeEveryClass()
{
    // All 2 * 2 * 3 = 12 bytes of the picture are set, because files of this scene are compared
    // byte by byte and pixels left to chance could differ.
    const auto image = QRTMake<QRTPixelImage>(2, 2, QRTPixelsRGB);
    std::fill_n(image->GetPixelsToModify(), 2 * 2 * 3, static_cast<unsigned char>(77));
    const float position[] = {1, 2};
    auto* const sheet = MakeEverything2D();
    sheet->AddChild(*new QRT2DImagePixelRep(position, image.Get(), 0, 0, 0, 0));
    auto* const painted = MakeCylinder(77, false);
    auto* const material = new QRTGraphicMaterial;
    material->SetColor(QRTDiffuseColor, 0.1f, 0.7f, 0.3f);
    painted->SetGraphicMaterial(material);
    // Tests count on this order: OfThisFormAreReadForEver takes the first child for the bag that
    // is moved by (1, 2, 3). The description of the whole scene is also compared with that of each
    // stored file, so a class added here must be in those files too.
    return OwnRep(MakeBag({MakeEverything3D(1), painted, Boxes::MakePackedBox(), QRT3DFilterBagRep::CreateRep(),
                           QRT3DCurvedPipeRep::CreateRep(), QRTVRXRep::CreateRep(),
                           QRT2DTo3DRep::CreateRep(sheet, {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 0)}));
}

/// In every form there was, the newest last.
constexpr const char* StoredFiles[] = {QRT_TEST_SCENES "/every-class.vrx", QRT_TEST_SCENES "/every-class-2.vrx"};

std::string GetStored()
{
    // std::end(...)[-1] is the last entry, so a file of a newer form has to be appended to the
    // list for the tests to compare with it.
    std::ifstream file(std::end(StoredFiles)[-1], std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Files are read for decades. Where this fails because records got something new, the stored file must still be read: keep
/// it, and put one of the new form beside it, which STORE writes.
TEST_F(SceneFiles, OfThisFormAreReadForEver)
{
    const OwnRep scene = MakeEveryClass();
    if (const char* const place = std::getenv("STORE")) { // as it is from the second save on
        ASSERT_EQ(QRTWriteVrx(scene.get(), place, QRTVrxUsual), 0u);
        // The test below compares the stored file with what a scene that was read gives when it is
        // saved. The file is therefore read and saved once more, so that it is such a second save
        // itself.
        ASSERT_EQ(QRTWriteVrx(OwnRep(QRTReadVrx(place, QRTVrxUsual)).get(), place, QRTVrxUsual), 0u);
    }
    for (const char* file : StoredFiles) {
        const vrxFileStatus found = QRTReadVrxWithStatus(file, QRTVrxUsual);
        const OwnRep read(found.rep);
        ASSERT_TRUE(read) << file;
        EXPECT_EQ(found.status, 0u) << file;
        EXPECT_EQ(Describe(*read), Describe(*scene)) << file;
        auto& everything = static_cast<QRT3DBagRep&>(*(*read->GetChildren())[0]);
        QRTMathVectorf place;
        everything.GetMatrix()->GetTranslation(place);
        EXPECT_EQ(place, QRTMathVectorf(1, 2, 3)) << file;
        // Whatever form the scene came from, saving it must give the bytes of the newest stored
        // file. An older file thus has to end up with the same content as a new one.
        ASSERT_EQ(QRTWriteVrx(read.get(), path.c_str(), QRTVrxUsual), 0u);
        EXPECT_TRUE(ReadBytes() == GetStored()) << "records have changed since " << file;
    }
}

/// As hosts open files: from memory, and by and by.
void OpenDamaged(const std::string& path, const std::string& bytes, bool isOnDisk)
{
    // The result is not checked: a damaged file may give a rep or none, and the test passes as
    // long as the process survives. The const_cast is there because the reader takes a plain
    // char*.
    const OwnRep read(QRTReadVrx(const_cast<char*>(bytes.data()), static_cast<int>(bytes.size())));
    // Asking for the bounding element makes the reps that came through work with their damaged
    // numbers, which reading alone might not do.
    if (read)
        static_cast<QRT3DRep&>(*read).GetShowBoundingElement();
    if (!isOnDisk)
        return;
    // The temporary stream closes at the end of the statement, so the file is complete on disk
    // before it is opened.
    std::ofstream(path, std::ios::binary) << bytes;
    const OwnRep file(CreateSmartRep(path.c_str()));
    // CreateSmartRep must give a rep whatever the file holds. Its bodies are then loaded as well,
    // so that damage in them is reached; whether that succeeds is left open.
    ASSERT_TRUE(file);
    static_cast<QRTVRXRep&>(*file).SwitchToFull();
}

/// STEP=1 takes every single byte, and every length.
TEST_F(SceneFiles, MayHaveAnyByteAlteredAndEndAnywhere)
{
    const std::string whole = GetStored();
    const char* const wish = std::getenv("STEP");
    // Without STEP about a thousand places are tried: a file of 50000 bytes gives a step of 51 and
    // 981 places. STEP has to be 1 or more, since the loop doesn't advance with 0.
    const std::size_t step = wish ? std::strtoul(wish, nullptr, 10) : 1 + whole.size() / 1000;
    for (std::size_t i = 0; i < whole.size(); i += step) {
        const char old = whole[i];
        // The first value flips the top bit and one that changes with the place: for i = 3 the
        // mask is 0x88, which turns 0x41 into 0xC9. The second is a near miss, as for a count that
        // is off by one, and the others are extremes.
        const std::array altered = {static_cast<char>(old ^ (1 << i % 8 | 0x80)), static_cast<char>(old + 1), '\0',
                                    '\x7F', '\xFF'};
        for (std::size_t k = 0; k < altered.size(); ++k) {
            // A quick run tries one of the five values at each place, in turn: the eighth place, i
            // / step = 7, gets number 2, the zero. With STEP all five are tried. A value that
            // equals the old byte damages nothing and is skipped.
            if (altered[k] == old || (!wish && k != i / step % altered.size()))
                continue;
            std::string bytes = whole;
            bytes[i] = altered[k];
            // Each fourth place also goes through the disk, and the shortened files below do so
            // one place later, so the slower way is spread over the file.
            OpenDamaged(path, bytes, i / step % 4 == 0);
        }
        OpenDamaged(path, whole.substr(0, i), i / step % 4 == 1);
    }
}

/// A disk that was full leaves files of zeros.
TEST_F(SceneFiles, OfNothingButZerosAreRefusedBeforeTheyAreRead)
{
    sandbox.Write("scene.vrx", "");
    // Growing the file fills it with zeros, without a billion bytes having to be written from
    // here.
    std::filesystem::resize_file(path, 1'000'000'000);
    // Finds the line VmHWM, the most resident memory the process has had so far, in kilobytes. If
    // there is no such line the result is 0, which the check on before catches; otherwise 0 - 0
    // would pass the limit below.
    const auto getMost = [] {
        std::ifstream status("/proc/self/status");
        std::string word;
        while (status >> word && word != "VmHWM:") {
        }
        long kilobytes = 0;
        status >> kilobytes;
        return kilobytes;
    };
    // On Linux a 5 written here sets VmHWM back to the present resident size. An old high mark
    // would otherwise hide what the reads below take.
    std::ofstream("/proc/self/clear_refs") << 5; // what larger tests had before doesn't count
    const long before = getMost();
    ASSERT_GT(before, 0);
    for (const int isLight : {0, 1}) {
        QRTSetLightSceneGraph(isLight);
        const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
        EXPECT_NE(found.status, 0u);
        EXPECT_FALSE(found.rep);
    }
    // The setting holds for the whole process, so it is put back for the tests that follow.
    QRTSetLightSceneGraph(0);
    // 100'000 kilobytes are about a tenth of the file, so a reader that takes the file into memory
    // before it refuses it fails here.
    EXPECT_LT(getMost() - before, 100'000);
}

// Goes down the whole tree and counts a body once for each way that leads to it, so one that hangs
// in two bags counts twice. A reference lost on either side therefore lowers the sum.
int CountFaces(QRTRep& rep)
{
    const auto* const body = dynamic_cast<const QRTSurfacicRep*>(&rep);
    int count = body ? body->GeomNumberOfFaces() : 0;
    if (const auto* const children = rep.GetChildren())
        for (QRTRep* const child : *children)
            count += CountFaces(*child);
    return count;
}

TEST_F(SceneFiles, TellWhetherDamageTookSomething)
{
    // The same cylinder hangs in two bags, so the file has a body that is used twice, and damage
    // can hit either use.
    auto* const shape = MakeCylinder(8, false);
    const OwnRep scene(MakeBag({MakeBag({shape}), MakeBag({shape}), MakeCylinder(6, false)}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const int all = CountFaces(*scene);
    const std::string whole = ReadBytes();
    int incomplete = 0;
    for (std::size_t i = 0; i < whole.size(); i += 17) {
        std::string bytes = whole;
        bytes[i] ^= 0x41;
        std::ofstream(path, std::ios::binary) << bytes;
        const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
        const OwnRep read(found.rep);
        // Status 0 is a promise that no face is missing. With any other status there may be no rep
        // at all, but if there is one, the status must be 22, which marks a scene with gaps.
        if (found.status == 0) {
            ASSERT_TRUE(read) << i;
            EXPECT_EQ(CountFaces(*read), all) << "byte " << i;
        } else if (read) {
            EXPECT_EQ(found.status, 22u) << "byte " << i;
            ++incomplete;
        }
    }
    // Without this a reader that refuses each damaged file outright would pass.
    EXPECT_GT(incomplete, 0) << "what is whole is still read";
}

TEST_F(SceneFiles, TellOfDamagedBodiesWhenTheseAreLoaded)
{
    const OwnRep scene(MakeBag({MakeCylinder(500, false), MakeCylinder(400, false)}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const int all = CountFaces(*scene);
    const std::string whole = ReadBytes();
    int incomplete = 0;
    // Reading lightly leaves the large bodies in the file until SwitchToFull, so damage to them
    // can show that late. The loop uses no ASSERT, which would leave the test at once and skip the
    // reset below.
    QRTSetLightSceneGraph(1);
    for (std::size_t i = 0; i < whole.size(); i += 1 + whole.size() / 500) {
        std::string bytes = whole;
        bytes[i] ^= 0x41;
        std::ofstream(path, std::ios::binary) << bytes;
        const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
        const OwnRep read(found.rep);
        // Damage that was noticed on opening is the subject of the test before. Here it is about
        // files that seemed whole at first.
        if (!read || found.status)
            continue;
        auto& file = static_cast<QRTVRXRep&>(*read);
        const HRESULT result = file.SwitchToFull();
        // The second call must repeat the first result. A failure that turned into S_OK on the
        // next try would hide the missing bodies from whoever asks later.
        EXPECT_EQ(file.SwitchToFull(), result) << "byte " << i;
        if (result == S_OK)
            EXPECT_EQ(CountFaces(*read), all) << "byte " << i;
        else
            ++incomplete;
    }
    QRTSetLightSceneGraph(0);
    EXPECT_GT(incomplete, 0);
}

TEST_F(SceneFiles, TellOfDamagedBodiesThatCanBeRefined)
{
    const OwnRep scene(MakeBag({MakeCylinder(8, false), MakeCylinder(6, false)}));
    for (const _QRTVizUVRFormat format : {QRTUVBodies, QRTDmuBodies}) {
        QRTVizUVRStreamOptions options(format);
        void* made = nullptr;
        std::size_t size = 0;
        ASSERT_TRUE(SUCCEEDED(QRTWriteUVR(scene.get(), made, size, options)));
        const std::unique_ptr<void, decltype(&std::free)> block(made, std::free);
        const std::string whole(static_cast<const char*>(made), size);
        int incomplete = 0;
        for (std::size_t i = 0; i < size; i += 17) {
            std::string bytes = whole;
            bytes[i] ^= 0x41;
            QRTRep* found = nullptr;
            const HRESULT result = QRTReadUVR(bytes.data(), size, found);
            const OwnRep read(found);
            // Success allows two results: no rep, or a top with both of its children. A rep with
            // fewer must come with a failure, and those with a failure are counted as incomplete.
            if (SUCCEEDED(result))
                EXPECT_TRUE(!read || read->GetChildren()->Size() == 2)
                    << format << " " << i; // none: as without a scene
            else if (read)
                ++incomplete;
        }
        EXPECT_GT(incomplete, 0) << format;
    }
}

/// As a host saves what it read: the rep of the file stands above its body.
TEST_F(SceneFiles, OfRefinableBodiesMayBeginWithTheRepOfAnotherFile)
{
    const OwnRep scene(QRTVRXRep::CreateRep());
    scene->AddChild(*MakeCylinder(8, false));
    for (const _QRTVizUVRFormat format : {QRTUVBodies, QRTDmuBodies}) {
        QRTVizUVRStreamOptions options(format);
        ASSERT_TRUE(SUCCEEDED(QRTWriteUVR(scene.get(), path.c_str(), options)));
        QRTRep* found = nullptr;
        EXPECT_TRUE(SUCCEEDED(QRTReadUVR(path.c_str(), found))) << format;
        EXPECT_TRUE(OwnRep(found)) << format;
    }
}

TEST_F(SceneFiles, OfRefinableBodiesHoldTheirPictureOnce)
{
    constexpr int Side = 128;
    // One material with one picture serves all three bodies, and the file and the reps that are
    // read must keep it shared.
    auto* const material = new QRTGraphicMaterial;
    material->SetTextureImage(new QRTTexturePixelImage(Side, Side, QRTPixelsRGB));
    const OwnRep scene(MakeBag({MakeCylinder(6, false), MakeCylinder(8, false), MakeCylinder(10, false)}));
    for (QRTRep* const body : *scene->GetChildren())
        body->SetGraphicMaterial(material);
    for (const _QRTVizUVRFormat format : {QRTUVBodies, QRTDmuBodies}) {
        QRTVizUVRStreamOptions options(format);
        ASSERT_EQ(QRTWriteUVR(scene.get(), path.c_str(), options), S_OK);
        // The raw picture has 128 * 128 * 3 = 49152 bytes. Two raw copies come to 98304, which
        // reaches the limit, so there is room for one copy and the bodies.
        EXPECT_LT(ReadBytes().size(), 2u * Side * Side * 3) << format;
        QRTRep* found = nullptr;
        ASSERT_TRUE(SUCCEEDED(QRTReadUVR(path.c_str(), found))) << format;
        const OwnRep read(found);
        const auto getPicture = [&](int i) {
            const QRTGraphicMaterial* const ofBody = (*read->GetChildren())[i]->GetGraphicMaterial();
            return ofBody ? ofBody->GetTextureImage() : nullptr;
        };
        // The first picture must be there before the others are compared with it, as three missing
        // ones would be equal too. The comparison is between pointers, so equal copies don't pass.
        EXPECT_TRUE(getPicture(0)) << format;
        for (const int i : {1, 2})
            EXPECT_EQ(getPicture(i), getPicture(0)) << format;
    }
}

/// That of a scene that was read lightly is the rep of its file, which no other file begins with.
TEST_F(SceneFiles, KeepWhatTheirTopWasGiven)
{
    const OwnRep file(QRTVRXRep::CreateRep());
    file->AddChild(*MakeCylinder(8, false));
    // Saves the file rep as it is at the moment and reads it back. The changes below are made to
    // the same rep and add up: the last save has both the inheritance and the matrix.
    const auto save = [&] {
        EXPECT_EQ(QRTWriteVrx(file.get(), path.c_str(), QRTVrxUsual), 0u);
        return OwnRep(QRTReadVrx(path.c_str(), QRTVrxUsual));
    };
    // A top that was given nothing is left out of the file, and the body comes back as the top.
    EXPECT_STREQ(save()->IsA(), "QRTSurfacicRep") << "nothing: each save would add a level";
    file->SetMaterialInheritance(1);
    const OwnRep painted = save();
    EXPECT_TRUE(painted->GetGraphicMaterial() && painted->GetMaterialInheritance() == 1);
    static_cast<QRT3DBagRep&>(*file).SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 2, 3)));
    const OwnRep placed = save();
    // The top that is kept comes back as a plain bag and not as the rep of a file. The class is
    // asserted first because the cast below relies on it.
    ASSERT_STREQ(placed->IsA(), "QRT3DBagRep");
    EXPECT_TRUE(static_cast<QRT3DBagRep&>(*placed).GetMatrix());
}

// A folded strip of 2 * length triangles, kept as plain lists. Tests put bad numbers into points
// and normals before Make builds the body. They may shorten triangles afterwards, since
// ExpectSound takes the list as it then stands for the expected result.
struct Sheet
{
    explicit Sheet(int length)
    {
        points = {0, 0, 0}; // no triangle uses it
        // Indices count floats, not points. Pair i begins at 6 * i + 3, behind the spare point:
        // for i = 1 that is 9, with triangles (9, 15, 18) and (9, 18, 12). The last pair just
        // closes the strip, so length 4 gives 11 points and 8 triangles.
        for (int i = 0; i <= length; ++i) {
            const float x = static_cast<float>(i) / 10, z = static_cast<float>(i % 7);
            points.insert(points.end(), {x, 0, z, x, 20, z});
            if (const int first = 6 * i + 3; i < length)
                triangles.insert(triangles.end(), {first, first + 6, first + 9, first, first + 9, first + 3});
        }
        for (std::size_t i = 0; i < points.size(); i += 3)
            normals.insert(normals.end(), {0, 0, 1});
    }
    OwnRep Make() const
    {
        auto* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                                          static_cast<int>(normals.size()), triangles.data(),
                                          static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                          nullptr, nullptr, 0, 5),
                          new QRTGraphicAttributeSet);
        // The sphere is given by hand and not worked out from points, one of which may be no
        // number. It holds even the longest sheet used here, 50 by 20 by 6, whose corners are
        // about 27 from its centre.
        body->SetBoundingElement({{25, 10, 3}, 40, 0});
        return OwnRep(MakeBag({body}));
    }

    std::vector<float> points, normals;
    std::vector<int> triangles;
};

/// All triangles, and nothing among the numbers of the face that isn't one.
void ExpectSound(QRTRep* rep, const Sheet& sheet)
{
    // Follows the first child down to a body. If there is none, rep ends as null and the assertion
    // stops the check.
    while (rep && !dynamic_cast<QRTSurfacicRep*>(rep))
        rep = rep->GetChildren() && !rep->GetChildren()->IsEmpty() ? (*rep->GetChildren())[0] : nullptr;
    ASSERT_TRUE(rep);
    auto& body = static_cast<QRTSurfacicRep&>(*rep);
    ASSERT_EQ(body.GeomNumberOfFaces(), 1);
    auto& face = *body.GeomFace(0);
    const QRTInternal::SurfaceLists lists(face);
    EXPECT_EQ(lists.triangleCount, static_cast<int>(sheet.triangles.size() / 3));
    const auto isFinite = [](float number) { return std::isfinite(number); };
    EXPECT_TRUE(std::all_of(lists.vertices, lists.vertices + lists.vertexFloats, isFinite));
    EXPECT_TRUE(std::all_of(lists.normals, lists.normals + lists.normalFloats, isFinite));
    // A radius that is NaN fails here as well, because no comparison with NaN is true.
    EXPECT_LT(face.GetSphereRadius(), 100);
}

TEST_F(SceneFiles, KeepBodiesWithNormalsAndSpareVerticesThatAreNoNumbers)
{
    const float nan = std::nanf(""), infinite = std::numeric_limits<float>::infinity();
    for (const int length : {4, 500}) // the longer one has a light form
        for (const auto& [what, normal, spare] :
             {std::tuple("normal", nan, 0.f), std::tuple("long normal", infinite, 0.f), std::tuple("vertex", 0.f, nan),
              std::tuple("far vertex", 0.f, infinite)}) {
            SCOPED_TRACE(std::string(what) + " " + std::to_string(length));
            Sheet sheet(length);
            // Each case spoils one number, as the other one is set to the 0 it has already. Index
            // 6 is the x of the normal of a corner that triangles use; index 0 belongs to the
            // spare point, so all triangles are expected back.
            sheet.normals[6] = normal;
            sheet.points[0] = spare;
            const OwnRep scene = sheet.Make();
            ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
            const vrxFileStatus whole = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
            const OwnRep ofWhole(whole.rep);
            EXPECT_EQ(whole.status, 0u);
            ExpectSound(whole.rep, sheet);

            // The setting is on for this one read. Loading the bodies afterwards has to work
            // without it.
            QRTSetLightSceneGraph(1);
            const OwnRep light(QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual).rep);
            QRTSetLightSceneGraph(0);
            ASSERT_TRUE(light);
            EXPECT_EQ(static_cast<QRTVRXRep&>(*light).SwitchToFull(), S_OK);
            ExpectSound(light.get(), sheet);

            // These files go over the same path, so this has to come after SwitchToFull, which
            // still needs the bodies in the scene file.
            for (const _QRTVizUVRFormat format : {QRTUVBodies, QRTDmuBodies}) {
                QRTVizUVRStreamOptions options(format);
                QRTRep* read = nullptr;
                ASSERT_EQ(QRTWriteUVR(scene.get(), path.c_str(), options), S_OK);
                EXPECT_TRUE(SUCCEEDED(QRTReadUVR(path.c_str(), read))) << format;
                const OwnRep ofRefinable(read);
                if (format == QRTDmuBodies)
                    ExpectSound(read, sheet);
                else
                    EXPECT_TRUE(read && read->GetChildren()->Size() == 1);
            }
            QRTRep* read = nullptr;
            const QRTVizXMLStreamOptions options(QRTVizXMLForK);
            ASSERT_EQ(QRTWriteXML(scene.get(), path.c_str(), options), S_OK);
            EXPECT_EQ(QRTReadXML(path.c_str(), options, read), S_OK);
            ExpectSound(OwnRep(read).get(), sheet);
        }
}

/// The points of the edges of a body, the longest first.
std::vector<int> GetEdges(QRTRep* rep)
{
    // The same way down as in ExpectSound, but a tree without a body gives an empty list instead
    // of a failure. The sizes keep the order in which the body holds its edges.
    while (rep && !dynamic_cast<QRTSurfacicRep*>(rep))
        rep = rep->GetChildren() && !rep->GetChildren()->IsEmpty() ? (*rep->GetChildren())[0] : nullptr;
    auto* const body = static_cast<QRTSurfacicRep*>(rep);
    std::vector<int> sizes;
    for (int i = 0; body && i < body->GeomNumberOfEdges(); ++i)
        sizes.push_back(body->GeomEdge(i)->GetSize());
    return sizes;
}

TEST_F(SceneFiles, KeepWhateverElseABodyHasWhereACornerIsNoNumber)
{
    for (const int length : {4, 500}) { // the longer one has a light form
        SCOPED_TRACE(length);
        Sheet sheet(length);
        // This is the x of the first corner of the strip. Both triangles of the first pair, (3, 9,
        // 12) and (3, 12, 6), use it and no others do.
        sheet.points[3] = std::nanf("");
        const OwnRep scene = sheet.Make();
        auto& body = static_cast<QRTSurfacicRep&>(*(*scene->GetChildren())[0]);
        // The edge passes through the bad corner at 3. What is left on its two sides is 15, 9 and
        // 21, 27, 30, hence the edges of 3 and 2 points expected below.
        int places[] = {15, 9, 3, 21, 27, 30};
        body.AddGeomEdge(new QRT3DEdgeGP(body.GeomFace(0), nullptr, places, 6));
        // The body is built already; this removes the two triangles with the bad corner from what
        // ExpectSound expects.
        sheet.triangles.erase(sheet.triangles.begin(), sheet.triangles.begin() + 6);

        ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
        const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
        const OwnRep ofFound(found.rep);
        EXPECT_EQ(found.status, 0u) << "no view showed what is missing";
        ExpectSound(found.rep, sheet);
        EXPECT_THAT(GetEdges(found.rep), testing::ElementsAre(3, 2));

        QRTSetLightSceneGraph(1);
        const OwnRep light(QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual).rep);
        QRTSetLightSceneGraph(0);
        ASSERT_TRUE(light);
        EXPECT_EQ(static_cast<QRTVRXRep&>(*light).SwitchToFull(), S_OK);
        ExpectSound(light.get(), sheet);
        EXPECT_THAT(GetEdges(light.get()), testing::ElementsAre(3, 2));
    }
}

/// They are nowhere before they are saved, and after.
TEST_F(SceneFiles, KeepPartsWhosePlaceIsNoNumber)
{
    auto* const lost = MakeBag({MakeCylinder(6, false)});
    // The bag is moved by a vector whose x is no number, and the packed body below gets a corner
    // like that. Both must keep their place in the tree.
    lost->SetMatrix(QRT4x4Matrix(QRTMathVectorf(std::nanf(""), 0, 0)));
    auto* const packed = static_cast<QRTVizVertexBufferRep*>(Boxes::MakePackedBox());
    packed->GetVertexBuffer()->GetVertices()[0] = std::nanf("");
    const OwnRep scene(MakeBag({lost, MakeCylinder(8, false), packed}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
    const OwnRep read(found.rep);
    ASSERT_TRUE(read);
    EXPECT_EQ(found.status, 0u);
    EXPECT_EQ(Describe(*read), Describe(*scene));
    QRTMathVectorf place;
    static_cast<QRT3DBagRep&>(*(*read->GetChildren())[0]).GetMatrix()->GetTranslation(place);
    // The bad number itself must come back, not a 0 that would move the part to the origin. NaN
    // doesn't equal itself, so it takes isnan to see it.
    EXPECT_TRUE(std::isnan(place.x));
}

TEST_F(SceneFiles, WriteTheOtherTrianglesIntoXMLWhereACornerIsNoNumber)
{
    Sheet sheet(4);
    sheet.points[3] = std::nanf("");
    const OwnRep scene = sheet.Make();
    // Done after Make, so the body still has 8 triangles while 6 are expected back.
    sheet.triangles.erase(sheet.triangles.begin(), sheet.triangles.begin() + 6);
    const QRTVizXMLStreamOptions options(QRTVizXMLForK);
    QRTRep* read = nullptr;
    ASSERT_EQ(QRTWriteXML(scene.get(), path.c_str(), options), S_OK);
    EXPECT_EQ(QRTReadXML(path.c_str(), options, read), S_OK);
    ExpectSound(OwnRep(read).get(), sheet);
}

TEST_F(SceneFiles, ComeAsRepsThatLoadByAndBy)
{
    const OwnRep scene(MakeBag({MakeCylinder(500, false)}));
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const OwnRep file(CreateSmartRep(path.c_str())), missing(CreateSmartRep("/nowhere.vrx"));
    ASSERT_TRUE(file && missing);
    // Looks below the rep of the file anew at each call, so the same question shows the proxy
    // before SwitchToFull and the body in its stead after it.
    const auto getContent = [&] { return Describe(*(*static_cast<QRTVRXRep&>(*file).SafeGetChildren())[0]); };
    EXPECT_EQ(getContent(), "QRT3DBagRep(QRTVizSurfacicRepProxy )");
    EXPECT_EQ(static_cast<QRTVRXRep&>(*file).SwitchToFull(), S_OK);
    EXPECT_EQ(getContent(), "QRT3DBagRep(QRTSurfacicRep )");
    // A file that isn't there still gives a rep, whose list of children is empty rather than null.
    EXPECT_TRUE(static_cast<QRTVRXRep&>(*missing).SafeGetChildren()->IsEmpty());
}

/// As when somebody copies another one over it, which may have a body at the same place.
TEST_F(SceneFiles, StayWhenTheirBodiesAreLostWhichSavesElsewhereTell)
{
    const OwnRep scene(MakeBag({MakeCylinder(500, false)})), similar(MakeBag({MakeCylinder(400, false)}));
    const std::string other = sandbox.Path("other.vrx");
    for (const bool isCutShort : {true, false}) {
        SCOPED_TRACE(isCutShort);
        ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
        ASSERT_EQ(QRTWriteVrx(similar.get(), other.c_str(), QRTVrxUsual), 0u);
        // The file is made an hour older before it is opened, so the change below surely gives it
        // another time, however coarse the clock of the file system.
        std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) - std::chrono::hours(1));
        const OwnRep file(CreateSmartRep(path.c_str()));
        if (isCutShort)
            std::filesystem::resize_file(path, ReadBytes().size() / 2);
        else
            std::filesystem::copy_file(other, path, std::filesystem::copy_options::overwrite_existing);
        const std::string left = ReadBytes();
        // Saving over the file whose bodies are lost is refused with 34, and what is left there
        // stays untouched. Saving elsewhere does write a file, but returns 33, and does so again
        // on the second try.
        EXPECT_EQ(QRTWriteVrx(file.get(), path.c_str(), QRTVrxUsual), 34u);
        EXPECT_TRUE(ReadBytes() == left);
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(QRTWriteVrx(file.get(), other.c_str(), QRTVrxUsual), 33u);
        const OwnRep coarse(QRTReadVrx(other.c_str(), QRTVrxUsual));
        ASSERT_TRUE(coarse);
        EXPECT_EQ(QRTWriteVrx(coarse.get(), other.c_str(), QRTVrxUsual), 0u) << "nothing finer is lost any more";
    }

    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const OwnRep file(CreateSmartRep(path.c_str()));
    // The time changes but the content doesn't. The bodies must still be found, so a new time
    // alone may not count as a lost file.
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(QRTWriteVrx(file.get(), other.c_str(), QRTVrxUsual), 0u) << "only its time was set";
}

/// Of each body below, which tells them apart.
std::vector<int> CountCorners(QRTRep& rep)
{
    // The size of the first edge serves as the mark: a cylinder with 500 sides gives 501. A body
    // without edges can't be counted this way.
    if (const auto* const body = dynamic_cast<const QRTSurfacicRep*>(&rep))
        return {body->GeomEdge(0)->GetSize()};
    std::vector<int> all;
    if (const auto* const children = rep.GetChildren())
        for (QRTRep* const child : *children)
            std::ranges::copy(CountCorners(*child), std::back_inserter(all));
    return all;
}

/// As hosts put assemblies together.
TEST_F(SceneFiles, HaveTheBodiesOfLightFormsThatHungInOtherFiles)
{
    // All files go to the same path, so each is written over while a rep that came from it is
    // still in use. The counts below show that its bodies are nevertheless found.
    const auto readLightly = [&](int sideCount) {
        const OwnRep scene(MakeBag({MakeBag({MakeCylinder(sideCount, false)})}));
        EXPECT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
        return OwnRep(CreateSmartRep(path.c_str()));
    };
    const auto getGroup = [](QRTRep& file) -> QRTRep& {
        return *(*static_cast<QRTVRXRep&>(file).SafeGetChildren())[0];
    };
    const auto save = [&](QRTRep& scene) {
        EXPECT_EQ(QRTWriteVrx(&scene, path.c_str(), QRTVrxUsual), 0u);
        return CountCorners(*OwnRep(QRTReadVrx(path.c_str(), QRTVrxUsual)));
    };
    const OwnRep file = readLightly(500), other = readLightly(300);
    // release hands the rep of the file to the group, which holds it from then on.
    getGroup(*file).AddChild(*readLightly(400).release());
    EXPECT_THAT(save(*file), testing::UnorderedElementsAre(501, 401)) << "a file below another one";
    QRTRep& taken = getGroup(*other);
    // The group is added to its new parent before the old one lets go of it, so it is at no time
    // without one.
    getGroup(*file).AddChild(taken);
    other->RemoveChild(taken);
    // The first save has brought in the bodies of this file. A light group that is added
    // afterwards must still get its own, from the file it came from.
    EXPECT_THAT(save(*file), testing::UnorderedElementsAre(501, 401, 301)) << "a group below a file that is full";
}

} // namespace
