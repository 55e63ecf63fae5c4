// Scenes written to files and memory, and read back.

#include "FullDisk.h"
#include "PlainCodec.h"
#include "Sandbox.h"
#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVRXContainer.h"
#include "files/QRTVRXSetting.h"
#include "files/QRTVizVRXDocument.h"
#include "files/QRTWriteVrx.h"
#include "mathematics/QRTGeometrySessionScale.h"
#include "reps3d/QRT3DPointRep.h"
#include "system/QRTHttpClient.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"
#include "tessellation/QRTVRXRep.h"

#include <gmock/gmock.h>

#include <memory>

namespace {

// Lets unique_ptr end a rep through Destroy() instead of delete. unique_ptr calls its deleter only
// for a pointer that is not null, so the result of a failed read can be wrapped without a test.
struct Destroyed
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Own = std::unique_ptr<Rep, Destroyed>;

// Counts the rep itself and everything below it, by recursion. A rep without a list of children
// counts as 1, so a bag with three empty bags gives 1 + 3 = 4. The argument must not be null.
int CountReps(QRTRep* rep)
{
    int count = 1;
    if (const list<QRTRep>* const children = rep->GetChildren())
        for (QRTRep* const child : *children)
            count += CountReps(child);
    return count;
}

struct Scenes : testing::Test
{
    // The root and its children are all empty bags, so CountReps gives children + 1 for the
    // result. Only the root is owned by the returned pointer; the children are handed over with
    // AddChild.
    static Own<QRT3DBagRep> MakeScene(int children = 3)
    {
        Own<QRT3DBagRep> scene(QRT3DBagRep::CreateRep());
        for (int i = 0; i < children; ++i)
            scene->AddChild(*QRT3DBagRep::CreateRep());
        return scene;
    }
    // Returns the path even when the write fails, as EXPECT_EQ does not stop the test. The scene
    // is a temporary that lives until the whole call has ended, so the pointer from get() stays
    // valid during the write.
    std::string Write(const char* name, int children = 3)
    {
        const std::string path = sandbox.Path(name);
        EXPECT_EQ(QRTWriteVrx(MakeScene(children).get(), path.c_str(), QRTVrxUsual), 0u);
        return path;
    }
    // Passes on the status of a read and checks on the way that a rep comes with status 0 and with
    // no other. The rep is destroyed before the return, so callers need to free nothing.
    static std::uint32_t ReadStatus(const std::string& path)
    {
        const vrxFileStatus found = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
        EXPECT_EQ(found.rep != nullptr, found.status == 0);
        const Own<QRT3DRep> rep(found.rep);
        return found.status;
    }

    Sandbox sandbox;
    // The tests steer the codec through its static members version, failsAfter and recordsWritten.
    // These do not belong to this object, so a test that changes version or failsAfter sets it
    // back itself.
    PlainCodec codec;
};

TEST_F(Scenes, ComeBackFromFiles)
{
    const std::string path = Write("scene.vrx");
    QRTVrxHeader* header = nullptr;
    const Own<QRT3DRep> read(QRTReadVrx(path.c_str(), QRTVrxUsual, header));
    ASSERT_TRUE(read);
    // The root and its three children.
    EXPECT_EQ(CountReps(read.get()), 4);
    ASSERT_TRUE(header);
    EXPECT_EQ(header->GetVersionNumber(), QRTDescribeVrx::GetCurrentVersion());
    // The read hands out the header as a plain pointer with a reference that belongs to the
    // caller.
    header->Release();
    EXPECT_EQ(QRTCheckVrxType(path.c_str()), 1);

    // The header can also be had without reading the scene, and again has to be released here.
    header = QRTReadVrxHeader(path.c_str(), QRTVrxUsual);
    ASSERT_TRUE(header);
    header->Release();
}

/// In a program without a window, too.
TEST_F(Scenes, TellTheBoxOfTheirMarks)
{
    const Own<QRT3DBagRep> scene = MakeScene(0);
    scene->AddChild(*QRT3DPointRep::CreateRep({1, 2, 3}, QRTSymbolCross));
    scene->AddChild(*QRT3DPointRep::CreateRep({4, 5, 6}, QRTSymbolCross));
    const auto header = QRTMake<QRTVrxHeader>();
    // The box is asked of the header, which works it out from the scene that it was given, with no
    // file involved.
    header->SetRep(scene.get());
    QRTMathPointf low, high;
    ASSERT_EQ(header->GetBoundingBox(low, high), 1);
    // The corners are the smallest and the largest coordinates of the two points. The crosses
    // drawn there add no margin.
    EXPECT_EQ(low, QRTMathPointf(1, 2, 3));
    EXPECT_EQ(high, QRTMathPointf(4, 5, 6));
}

TEST_F(Scenes, ComeBackFromMemory)
{
    // The writer allocates the block and sets both the pointer and the size.
    void* bytes = nullptr;
    int size = 0;
    ASSERT_EQ(QRTWriteVrx(MakeScene().get(), bytes, size, QRTVrxUsual), 0u);
    // The block came from the writer and goes back with std::free. It must outlive all the reads
    // below, which work on the same bytes.
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    EXPECT_EQ(QRTCheckVrxType(bytes, size), 1);
    const Own<QRT3DRep> read(QRTReadVrx(bytes, size));
    ASSERT_TRUE(read);
    EXPECT_EQ(CountReps(read.get()), 4);

    QRTILockBytes2* made = nullptr;
    QRTCreateMemILockBytes(bytes, size, made);
    // Take adopts the reference that the creation gave, without adding one. As memory is declared
    // after block, it is released before the bytes are freed.
    const auto memory = QRTRef<QRTILockBytes2>::Take(made);
    EXPECT_TRUE(Own<QRT3DRep>(QRTReadVrx(made)));

    // Damage anywhere ends the read, nothing else
    auto* const content = static_cast<unsigned char*>(bytes);
    // One byte at a time is inverted, at every seventh position. XOR with 0xFF undoes itself, so
    // the second one restores the byte and each round starts from the intact content. Whether a
    // scene comes back is left open, since a changed byte may still leave something readable; if
    // one does, it is destroyed.
    for (int i = 0; i < size; i += 7) {
        content[i] ^= 0xFF;
        const Own<QRT3DRep> damaged(QRTReadVrx(bytes, size));
        content[i] ^= 0xFF;
    }
    // The content is cut to 0, 101, 202 bytes and so on, and here too the outcome is not checked.
    for (int shorter = 0; shorter < size; shorter += 101)
        const Own<QRT3DRep> cut(QRTReadVrx(bytes, shorter));
}

TEST_F(Scenes, SavesThatEndEarlyKeepTheOldFile)
{
    const std::string path = Write("scene.vrx");
    // The whole content is kept for comparison, so that a file only partly replaced would be
    // noticed too.
    const std::string before = sandbox.Read("scene.vrx");
    PlainCodec::recordsWritten = 0;
    // The codec gives up after two records, in the middle of a scene of six reps, and the writer
    // reports this as 19.
    PlainCodec::failsAfter = 2;
    EXPECT_EQ(QRTWriteVrx(MakeScene(5).get(), path.c_str(), QRTVrxUsual), 19u);
    // Set back before the next case, so that its failure comes from the disk and not from the
    // codec.
    PlainCodec::failsAfter = -1;
    EXPECT_TRUE(sandbox.Read("scene.vrx") == before);
    {
        // The braces end the life of full right after this write, so the disk is full for no other
        // step of the test.
        const FullDisk full(2000);
        EXPECT_NE(QRTWriteVrx(MakeScene(2000).get(), path.c_str(), QRTVrxUsual), 0u);
    }
    EXPECT_TRUE(sandbox.Read("scene.vrx") == before);
    // Each wrong argument has its own status: 1 without a scene, 5 without a path, 2 for a folder
    // that does not exist.
    EXPECT_EQ(QRTWriteVrx(nullptr, path.c_str(), QRTVrxUsual), 1u);
    EXPECT_EQ(QRTWriteVrx(MakeScene().get(), static_cast<const char*>(nullptr), QRTVrxUsual), 5u);
    EXPECT_EQ(QRTWriteVrx(MakeScene().get(), sandbox.Path("missing/scene.vrx").c_str(), QRTVrxUsual), 2u);
}

TEST_F(Scenes, OfOtherVersionsAndScalesAreRefused)
{
    const int current = QRTDescribeVrx::GetCurrentVersion();
    // The codec now marks files as one version newer than the program knows. Writing still
    // succeeds, and it is the reader that refuses with 15.
    PlainCodec::version = current + 1;
    EXPECT_EQ(ReadStatus(Write("new.vrx")), 15u);
    PlainCodec::version = 0;

    const std::string standard = Write("standard.vrx");
    // The session scale is static and holds for every later read and write. It therefore changes
    // only after the file is written, and goes back to 1 as soon as the refusal is seen.
    QRTGeometrySessionScale::SetSessionScale(0.001);
    EXPECT_EQ(ReadStatus(standard), 18u);
    QRTGeometrySessionScale::SetSessionScale(1);

    const std::string scaled = sandbox.Path("scaled.vrx");
    // Writes a root with one bag for each scale and returns the writer's status. The calls share
    // one path, so a call that succeeds replaces the file of the one before, and a refused one
    // leaves it there to be read.
    const auto writeScaled = [&](std::initializer_list<float> scales, QRTVizTargetVRX target) {
        const Own<QRT3DBagRep> scene(QRT3DBagRep::CreateRep());
        for (const float scale : scales) {
            auto* const bag = QRT3DBagRepWithToleranceScale::CreateRep();
            bag->SetToleranceScale(scale);
            scene->AddChild(*bag);
        }
        return QRTWriteTargetReleaseVrx(scene.get(), scaled.c_str(), QRTVrxUsual, nullptr, target);
    };
    constexpr QRTVizTargetVRX BeforeScales{1101500};
    const QRTVizTargetVRX now{current};
    // Writing a single scale works, whichever it is. Reading under session scale 1 then fails,
    // with 20 for 0.001 and with 19 for 2.
    EXPECT_EQ(writeScaled({0.001f}, now), 0u);
    EXPECT_EQ(ReadStatus(scaled), 20u);
    EXPECT_EQ(writeScaled({2, 2}, now), 0u);
    EXPECT_EQ(ReadStatus(scaled), 19u);
    // Two different scales in one scene cannot both match a session, so the writer itself refuses.
    // The 19 that follows comes from the file with {2, 2}, which is still in place.
    EXPECT_EQ(writeScaled({2, 3}, now), 21u) << "nobody could read it";
    EXPECT_EQ(ReadStatus(scaled), 19u) << "the old file stays";

    // The header tells how it is read
    const auto header = QRTRef<QRTVrxHeader>::Take(QRTReadVrxHeader(scaled.c_str(), QRTVrxUsual));
    ASSERT_TRUE(header);
    float scale = 0;
    // Here 0 means success. The header could be read although the scene was refused, and the scale
    // it tells is the one under which the same file reads with status 0.
    EXPECT_EQ(header->GetToleranceScale(scale), 0);
    QRTGeometrySessionScale::SetSessionScale(scale);
    EXPECT_EQ(ReadStatus(scaled), 0u);
    QRTGeometrySessionScale::SetSessionScale(1);

    // For the older target the same mixed scales are written, and they are read without complaint.
    EXPECT_EQ(writeScaled({2, 3}, BeforeScales), 0u);
    EXPECT_EQ(ReadStatus(scaled), 0u);
    // Now the file claims the current version while its scales still differ. The writer goes by
    // the target and lets it pass, so this time the reader has to find the mixture, with 21.
    PlainCodec::version = current; // as if it had been written for today
    EXPECT_EQ(writeScaled({2, 3}, BeforeScales), 0u);
    EXPECT_EQ(ReadStatus(scaled), 21u);
    PlainCodec::version = 0;

    const std::string old = sandbox.Path("old.vrx");
    EXPECT_EQ(QRTWriteTargetReleaseVrx(MakeScene().get(), old.c_str(), QRTVrxUsual, nullptr, BeforeScales), 0u);
    // A target this old is refused with 31. The file written just before stays, which is why the
    // read at the end still gives 0.
    EXPECT_EQ(QRTWriteTargetReleaseVrx(MakeScene().get(), old.c_str(), QRTVrxUsual, nullptr, QRTVizTargetVRX{1101429}),
              31u);
    // Writing for an older target must not leave its version behind as the current one.
    EXPECT_EQ(QRTDescribeVrx::GetCurrentVersion(), current);
    EXPECT_EQ(ReadStatus(old), 0u);
}

TEST_F(Scenes, TellWhatIsWrongWithThem)
{
    EXPECT_EQ(ReadStatus(sandbox.Path("missing.vrx")), 1u);
    EXPECT_EQ(ReadStatus(sandbox.Write("text.txt", "something else")), 1u);
    // A file whose only byte is 1 gets another status than the text above: 17 instead of 1. The
    // plain stream built in a later test begins with this byte too.
    EXPECT_EQ(ReadStatus(sandbox.Write("empty.vrx", "\1")), 17u);
    // The check of bytes in memory accepts a first byte of 3 and turns down octal 310, which is
    // 200. For a path without a file the answer is -1, so the three results must be kept apart.
    EXPECT_EQ(QRTCheckVrxType("\3abc", 4), 1);
    EXPECT_EQ(QRTCheckVrxType("\310abc", 4), 0);
    EXPECT_EQ(QRTCheckVrxType(sandbox.Path("missing.vrx").c_str()), -1);

    const std::string path = sandbox.Path("parts.vrx");
    // Builds a file by hand from empty containers with the given names, which the ordinary writer
    // would not do. Each call writes to the same path again.
    const auto writeParts = [&](unsigned version, std::initializer_list<const char*> names) {
        QRTStorage* storage;
        QRTStorage::OpenRootStg(path.c_str(), 1, storage);
        QRTVRXContainer main("MAIN", storage, QRTVrxWrite | QRTVrxInMemory);
        main.SetVersion(version);
        for (const char* const name : names)
            main.CreateChildContainer(name);
        // The commit has to come before main leaves the scope, because the caller reads the file
        // right after the return.
        EXPECT_EQ(main.Commit(), S_OK);
        return path;
    };
    // Without the header or without the scene graph the status is 4. With all three parts there
    // but empty it is 6, and the same parts with version 0 give 5.
    EXPECT_EQ(ReadStatus(writeParts(1, {"Describe", "SceneGraph"})), 4u);
    EXPECT_EQ(ReadStatus(writeParts(1, {"Describe", "Header"})), 4u);
    EXPECT_EQ(ReadStatus(writeParts(1, {"Describe", "Header", "SceneGraph"})), 6u);
    EXPECT_EQ(ReadStatus(writeParts(0, {"Describe", "Header", "SceneGraph"})), 5u);
}

// The light form is a setting of the whole program, so it is switched on for this one read and
// then put back. Any former value other than 1 comes back as 0. The caller owns the result, which
// may be null.
static QRT3DRep* ReadLightly(const std::string& path)
{
    const int former = QRTGetLightSceneGraph();
    QRTSetLightSceneGraph(1);
    QRT3DRep* const read = QRTReadVrx(path.c_str(), QRTVrxUsual);
    QRTSetLightSceneGraph(former == 1);
    return read;
}

TEST_F(Scenes, OfPlainStreamsAndDrawingsAreRead)
{
    // byte order, reserved bytes, version, scale, scene
    QRTStreamer stream;
    stream.WriteUChar(1);
    for (int i = 0; i < 100; ++i)
        stream.WriteUChar(0);
    stream.WriteLong(QRTDescribeVrx::GetCurrentVersion());
    stream.WriteFloat(0);
    stream.WriteClassName("QRT2DBagRep");
    stream.WriteLong(2);
    stream.WriteLong(0);
    stream.WriteLong(0);
    // The length must be given, as the content is full of zero bytes: built from the pointer
    // alone, the string would end after the first byte.
    const std::string content(stream.GetBuffer(), stream.GetLength());
    const Own<QRT3DRep> read(QRTReadVrx(content.data(), static_cast<int>(content.size())));
    ASSERT_TRUE(read);
    // The bag was written as a 2D rep but comes back below a QRT2DTo3DRep, and this additional rep
    // is part of the count of 4.
    EXPECT_STREQ(read->IsA(), "QRT2DTo3DRep");
    EXPECT_EQ(CountReps(read.get()), 4);

    const std::string path = sandbox.Write("plain.vrx", content);
    EXPECT_EQ(ReadStatus(path), 0u);
    const Own<QRT3DRep> light(ReadLightly(path));
    ASSERT_TRUE(light);
    EXPECT_STREQ(light->IsA(), "QRTVRXRep");
    // One more than before, because the QRTVRXRep that stands for the file is now on top.
    EXPECT_EQ(CountReps(light.get()), 5);
    QRTDescribeVrx* describe = nullptr;
    int format = 0;
    // The size reported is one byte less than that of the file.
    EXPECT_EQ(QRTReadVrxInfo(path.c_str(), describe, format), static_cast<int>(content.size()) - 1);
    EXPECT_EQ(format, 1);
    ASSERT_TRUE(describe);
    EXPECT_EQ(describe->GetReadVersionNumber(), QRTDescribeVrx::GetCurrentVersion());
    describe->Release();

    // Static, so that the transport below can use it without a capture, and so that a new value
    // reaches the transport already set.
    static std::string served;
    served = content;
    // Without a transport a web address reads like a missing file, with status 1.
    EXPECT_EQ(ReadStatus("http://host/scene"), 1u);
    QRTHttpClient::SetTransport([](const char*, std::string& out) {
        out = served;
        return true;
    });
    EXPECT_EQ(ReadStatus("http://host/scene"), 0u);
    // The transport still reports success, but an answer without content is no scene.
    served = "";
    EXPECT_EQ(ReadStatus("http://host/scene"), 1u);
    // The transport is static as well and would otherwise stay set for the tests that follow.
    QRTHttpClient::SetTransport(nullptr);
}

TEST_F(Scenes, ComeFromSeveralFilesAtOnce)
{
    std::vector<std::string> names;
    std::vector<const char*> paths;
    // Entries 3, 8, 13 and 18 have no file. Scene i has i children, so the count of i + 1 below
    // also shows that the results stand in the order of the paths.
    for (int i = 0; i < 20; ++i)
        names.push_back(i % 5 == 3 ? sandbox.Path("missing") : Write(("scene" + std::to_string(i)).c_str(), i));
    // The pointers are taken only when names is complete. While it grows, its strings may move and
    // pointers into them would dangle.
    for (const std::string& name : names)
        paths.push_back(name.c_str());
    QRTVrxHeader** headers = nullptr;
    // Both arrays belong to the caller, and so does each rep and each header in them. The arrays
    // go with delete[], the reps with Destroy and the headers with Release.
    const std::unique_ptr<QRT3DRep*[]> reps(QRTReadVrx(paths.data(), 20, QRTVrxUsual, headers));
    for (int i = 0; i < 20; ++i) {
        const Own<QRT3DRep> rep(reps[i]);
        EXPECT_EQ(rep != nullptr, i % 5 != 3);
        EXPECT_EQ(headers[i] != nullptr, i % 5 != 3);
        if (rep) {
            EXPECT_EQ(CountReps(rep.get()), i + 1);
        }
        if (headers[i])
            headers[i]->Release();
    }
    delete[] headers;
    const std::unique_ptr<vrxFileStatus[]> statuses(QRTReadVrxWithStatus(paths.data(), 4, QRTVrxUsual));
    // Files 0 to 2 exist and number 3 does not, so the four hold one failure. The temporary Own
    // destroys each rep after the comparison.
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(Own<QRT3DRep>(statuses[i].rep) ? 0u : 1u, statuses[i].status);
}

TEST_F(Scenes, StandBelowTheirFileInLightForm)
{
    const std::string path = Write("scene.vrx");
    const Own<QRT3DRep> read(ReadLightly(path));
    ASSERT_TRUE(read);
    // An assertion, because the casts below are valid only for this class.
    ASSERT_STREQ(read->IsA(), "QRTVRXRep");
    EXPECT_EQ(static_cast<QRTVRXRep*>(read.get())->GetUrl(), path);
    // The only child is the root of the scene; its own three bags lie one level lower.
    EXPECT_EQ(static_cast<QRTVRXRep*>(read.get())->SafeGetChildren()->Size(), 1);
}

/// What an application keeps in "Voxels" and "K2_ZEP": a number each.
struct NumberContainer : QRTIVRXContainer
{
    // Writes into the streamer of the container that it is given, where NumberReader finds the
    // number again.
    HRESULT Stream(QRTVRXContainer* container, QRTBaseUnknown*, QRTRep*) override
    {
        container->GetStreamer()->WriteLong(7);
        return S_OK;
    }
    // Succeeds without touching the answer, so the value of the caller stands.
    HRESULT IsShowAndNoShowRequired(QRTBaseUnknown*, QRTRep*, int&) override { return S_OK; }
};
struct NumberReader : QRTIUVRContainerUnstream
{
    // Static, because the test never holds the reader itself: the factory creates it and the
    // loading function uses it.
    static inline int found = 0;
    HRESULT UnStream(QRTVRXContainer* container, QRTBaseUnknown*, QRTRep*) override
    {
        container->GetStreamer()->ReadLong(found);
        return S_OK;
    }
};

TEST_F(Scenes, HaveContainersOfTheApplicationBesideThem)
{
    // Declares a component with the name of the container. The two dictionary entries then tie the
    // writing and the reading interface to a factory each.
    auto* const voxels =
        fct_RetrieveMetaObject("Voxels", QRTOrdinaryClass, QRTBaseUnknown::MetaObject(), "QRTNull", "Kestrova", 0);
    QRTFillDictionary(voxels, QRTIVRXContainer::MetaObject(),
                      [](QRTBaseUnknown*) -> QRTBaseUnknown* { return new NumberContainer; });
    QRTFillDictionary(voxels, QRTIUVRContainerUnstream::MetaObject(),
                      [](QRTBaseUnknown*) -> QRTBaseUnknown* { return new NumberReader; });
    // Opens the same file for writing with mode 1 and for reading with mode 0, and chooses the
    // container's flags to match.
    const auto open = [&](std::uint32_t mode) {
        QRTStorage* storage;
        QRTStorage::OpenRootStg(sandbox.Path("scene").c_str(), mode, storage);
        return std::make_unique<QRTVRXContainer>("MAIN", storage, QRTVrxInMemory | (mode ? QRTVrxWrite : QRTVrxRead));
    };
    // The container to write into is the one argument that cannot be left out; the call below
    // succeeds with the other three null.
    EXPECT_EQ(QRTFetchApplicativeContainers(nullptr, nullptr, nullptr, nullptr), E_INVALIDARG);
    {
        // The inner block closes the written container and its file before the file is opened
        // again for reading.
        const auto main = open(1);
        EXPECT_EQ(QRTFetchApplicativeContainers(nullptr, main.get(), nullptr, nullptr), S_OK);
        EXPECT_EQ(main->Commit(), S_OK);
    }
    const auto main = open(0);
    QRTListValQRTUnicodeString others;
    // A list restricts the loading to the names in it. "Voxels" is not among them, so its reader
    // does not run and the number stays 0 until the call without a list.
    others.Append("K2_ZEP");
    EXPECT_EQ(QRTLoadApplicativeContainers(nullptr, nullptr, main.get(), &others), S_OK);
    EXPECT_EQ(NumberReader::found, 0);
    EXPECT_EQ(QRTLoadApplicativeContainers(nullptr, nullptr, main.get()), S_OK);
    EXPECT_EQ(NumberReader::found, 7);

    const auto document = QRTMake<QRTVizVRXDocument>(sandbox.Path("scene").c_str());
    // The file holds a container but no scene, and the document still gives access to the
    // container.
    EXPECT_EQ(document->GiveRep(), nullptr);
    void* found = nullptr;
    ASSERT_EQ(document->QueryInterface(IID_QRTIVRXDocument, &found), S_OK);
    // QueryInterface returned a counted reference, which Take adopts so that it is released at the
    // end.
    const auto offered = QRTRef<QRTIVRXDocument>::Take(static_cast<QRTIVRXDocument*>(found));
    // The container is handed over to the caller and has no father, so it must be readable by
    // itself.
    const std::unique_ptr<QRTVRXContainer> alone(offered->GetVRXContainer(QRTUnicodeString("Voxels"), 0));
    ASSERT_TRUE(alone);
    EXPECT_EQ(alone->GetFatherContainer(), nullptr);
    int number = 0;
    alone->GetStreamer()->ReadLong(number);
    EXPECT_EQ(number, 7);
    EXPECT_EQ(offered->GetVRXContainer(QRTUnicodeString("K2_ZEP"), 0), nullptr);
}

TEST_F(Scenes, KeepHiddenPartsWhereTheApplicationAsksForThem)
{
    struct Asking : NumberContainer
    {
        // Overrides the neutral answer of NumberContainer with a clear yes.
        HRESULT IsShowAndNoShowRequired(QRTBaseUnknown*, QRTRep*, int& answer) override
        {
            answer = 1;
            return S_OK;
        }
    };
    auto* const component =
        fct_RetrieveMetaObject("K1K2_QMW", QRTOrdinaryClass, QRTBaseUnknown::MetaObject(), "QRTNull", "Kestrova", 0);
    QRTFillDictionary(component, QRTIVRXContainer::MetaObject(),
                      [](QRTBaseUnknown*) -> QRTBaseUnknown* { return new Asking; });
    const Own<QRT3DBagRep> scene = MakeScene();
    QRTVRXSetting setting(0);
    // The scene has no identifier yet, so there is no model to ask about. SetNewId below ties it
    // to one, and the same call then succeeds.
    EXPECT_EQ(QRTApplicativeContainersVRXSettingsOverride(scene.get(), &setting), E_FAIL) << "it shows no model";
    QRTBaseUnknown model;
    QRTModelIdentificator identificator(&model);
    scene->SetNewId(identificator);
    // The component's yes counts only with the flag WithKLV. WithoutKLV comes first, so its 0 is
    // not compared after a 1 has been left in the shared setting.
    for (const auto& [flag, expected] : {std::pair{QRTVRXSetting::WithoutKLV, 0}, {QRTVRXSetting::WithKLV, 1}}) {
        setting.SetKLVOverrideFlag(flag);
        EXPECT_EQ(QRTApplicativeContainersVRXSettingsOverride(scene.get(), &setting), S_OK);
        EXPECT_EQ(setting.GetShowAndNoShowFlag(), expected);
    }
}

TEST_F(Scenes, AreDocuments)
{
    const auto document = QRTMake<QRTVizVRXDocument>(Write("scene.vrx").c_str());
    QRT3DRep* const scene = document->GiveRep();
    ASSERT_TRUE(scene);
    // The document keeps its scene and gives the same one each time, so the result is not wrapped
    // in Own here.
    EXPECT_EQ(document->GiveRep(), scene);
    EXPECT_EQ(document->GetVRXContainer(QRTUnicodeString("K2_ZEP"), 0), nullptr);
    // A document without a path can be made and asked; it just has nothing to give.
    const auto none = QRTMake<QRTVizVRXDocument>(static_cast<const char*>(nullptr));
    EXPECT_EQ(none->GiveRep(), nullptr);
    EXPECT_EQ(none->GetVRXContainer(QRTUnicodeString("Voxels"), 0), nullptr);
}

TEST_F(Scenes, TooDeepAreNotWritten)
{
    Own<QRT3DBagRep> scene(QRT3DBagRep::CreateRep());
    // Each round puts the scene so far below a new bag. release() gives up the old root before the
    // new one takes its place, so nothing is destroyed twice. In the end 1001 bags stand one below
    // the other.
    for (int i = 0; i < 1000; ++i) {
        QRT3DBagRep* const above = QRT3DBagRep::CreateRep();
        above->AddChild(*scene.release());
        scene.reset(above);
    }
    // The writer's 20 is for depth, whereas a reader's 20 in the test of scales is for a scale.
    // Nothing may be left at the path either.
    EXPECT_EQ(QRTWriteVrx(scene.get(), sandbox.Path("deep.vrx").c_str(), QRTVrxUsual), 20u);
    EXPECT_EQ(QRTFileAccess(sandbox.Path("deep.vrx").c_str(), 0), -1);
}

TEST_F(Scenes, AreStreamsWithoutContainersToo)
{
    void* bytes = nullptr;
    int size = 0;
    // These functions answer with an HRESULT and not with the numbers of QRTWriteVrx.
    EXPECT_EQ(QRTWriteSceneGraph(nullptr, bytes, size, QRTVrxUsual), E_FAIL);
    ASSERT_EQ(QRTWriteSceneGraph(MakeScene().get(), bytes, size, QRTVrxUsual), S_OK);
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    const Own<QRTRep> read(QRTReadSceneGraph(bytes, size));
    ASSERT_TRUE(read);
    EXPECT_EQ(CountReps(read.get()), 4);
    // Stricter than the test in memory above: every shorter length, from 0 to one byte less than
    // the whole, must give no scene at all.
    for (int shorter = 0; shorter < size; ++shorter)
        EXPECT_FALSE(Own<QRTRep>(QRTReadSceneGraph(bytes, shorter)));
}

} // namespace
