// Containers of scene files: a tree of named streams, written and read, in a file or without it.

#include "Sandbox.h"
#include "files/QRTVRXContainer.h"
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTStorage.h"

#include <gmock/gmock.h>

namespace {

// Each test gets a sandbox of its own, in which Write makes the file "scene" and Read opens it
// again.
struct Containers : testing::Test
{
    QRTStorage* Open(std::uint32_t mode)
    {
        QRTStorage* storage;
        QRTStorage::OpenRootStg(sandbox.Path("scene").c_str(), mode, storage);
        return storage;
    }
    std::unique_ptr<QRTVRXContainer> Read()
    {
        return std::make_unique<QRTVRXContainer>("MAIN", Open(0), QRTVrxRead | QRTVrxInMemory);
    }
    void Write(std::uint32_t mode)
    {
        // The root lives until the end of Write, so its file is let go before Read opens it.
        QRTVRXContainer root("MAIN", Open(1), QRTVrxWrite | mode);
        root.SetVersion(7);
        root.GetStreamer()->WriteULong(1234);
        QRTVRXContainer* const child = root.CreateChildContainer("SceneGraph");
        ASSERT_TRUE(child);
        // Asking for a name again gives the same child, not a second one. The loop below relies on
        // the same for streamers: each call has to go on where the last one stopped.
        EXPECT_EQ(root.CreateChildContainer("SceneGraph"), child);
        for (unsigned i = 0; i < 100'000; ++i)
            child->CreateStreamer("Numbers")->WriteULong(i);
        auto* const added = new QRTVRXContainer("Added");
        // Once registered, the container belongs to the root, and nobody deletes it here. The
        // second one of this name is refused and lives on the stack, so the root must not hold on
        // to it.
        EXPECT_EQ(root.RegisterChildContainer(added), S_OK);
        added->SetVersion(3);
        added->GetStreamer()->WriteString("text");
        QRTVRXContainer again("Added");
        EXPECT_EQ(root.RegisterChildContainer(&again), E_FAIL);
        EXPECT_EQ(root.Commit(), S_OK);
    }
    // Without a streamer the result is ~0, which tells a missing stream from one that is there but
    // yields 0.
    static unsigned ReadNumber(QRTStreamer* streamer)
    {
        unsigned number = ~0u;
        if (streamer)
            streamer->ReadULong(number);
        return number;
    }

    Sandbox sandbox;
};

TEST_F(Containers, AreReadAsTheyWereWritten)
{
    // Both ways of writing must give a file that reads the same.
    for (const std::uint32_t mode : {QRTVrxDirect, QRTVrxInMemory}) {
        Write(mode);
        const auto root = Read();
        EXPECT_EQ(root->GetVersion(), 7u);
        EXPECT_EQ(root->GetVRXVersion(), static_cast<unsigned>(QRTDescribeVrx::GetCurrentVersion()));
        EXPECT_EQ(ReadNumber(root->GetStreamer()), 1234u);
        // A container opened for reading can neither be committed nor get new children, and a
        // missing child is null rather than made on demand.
        EXPECT_EQ(root->Commit(), E_FAIL);
        EXPECT_EQ(root->CreateChildContainer("new"), nullptr);
        EXPECT_EQ(root->GetChildContainer("missing"), nullptr);
        QRTVRXContainer* const child = root->GetChildContainer("SceneGraph");
        ASSERT_TRUE(child);
        EXPECT_EQ(child->GetRootContainer(), root.get());
        QRTStreamer* const numbers = child->GetStreamer("Numbers");
        ASSERT_TRUE(numbers);
        // Each number takes four bytes, so number 90000 starts at byte 360000. The jump back to
        // byte 20 shows that positions already passed can be read again.
        numbers->SetCurrentPosition(4 * 90'000);
        EXPECT_EQ(ReadNumber(numbers), 90'000u);
        numbers->SetCurrentPosition(4 * 5);
        EXPECT_EQ(ReadNumber(numbers), 5u);
        EXPECT_EQ(root->GetChildContainer("Added")->GetVersion(), 3u);
        EXPECT_EQ(child->GetStreamer(), nullptr) << "nobody wrote its content";
    }
}

TEST_F(Containers, CanLeaveTheirFile)
{
    Write(QRTVrxDirect);
    auto root = Read();
    QRTVRXContainer* const child = root->GetChildContainer("SceneGraph");
    EXPECT_EQ(root->Detach(), E_FAIL) << "it has no father";
    EXPECT_EQ(child->Detach(), S_OK);
    EXPECT_EQ(root->GetChildCount(), 0);
    // From here on the root no longer needs the file, which is why its number can still be read
    // after the file is removed.
    EXPECT_EQ(root->MakeStandalone(0, 1), S_OK);
    std::filesystem::remove(sandbox.Path("scene"));
    EXPECT_EQ(ReadNumber(root->GetStreamer()), 1234u);
    root.reset();
    // The child outlives the root but wasn't made standalone. Its streamer is still there and safe
    // to ask, yet it yields 0.
    EXPECT_EQ(ReadNumber(child->GetStreamer("Numbers")), 0u);
    // Detach took the child out of its father's ownership, so it has to be deleted here.
    delete child;
}

/// Before containers told their version, and with the bytes of the other order.
TEST_F(Containers, ReadOlderHeaders)
{
    // The first byte tells the byte order, 1 or 0, and the next four hold the version 5 in that
    // order. The lengths are given because the strings contain zeros. The last header ends after
    // its first byte, so its version reads as 0 and its streamer counts as corrupted.
    const std::pair<std::string, unsigned> cases[] = {{std::string("\1\5\0\0\0", 5), 1101310},
                                                      {std::string("\0\0\0\0\5", 5), 1101310},
                                                      {std::string("\1", 1), 1101310}};
    for (const auto& [header, version] : cases) {
        QRTStorage* const storage = Open(1);
        // The stream is written by hand under the root's name, since a container would put today's
        // header in front.
        QRTStream* const stream = storage->CreateStream("MAIN");
        stream->Write(header.data(), header.size(), nullptr);
        stream->Close();
        storage->Commit();
        storage->Close();
        const auto root = Read();
        EXPECT_EQ(root->GetVRXVersion(), version);
        EXPECT_EQ(root->GetVersion(), header.size() > 1 ? 5u : 0u);
        EXPECT_EQ(root->GetStreamer()->GetConversion(), header[0] != 1);
        EXPECT_EQ(root->GetStreamer()->IsCorrupted(), header.size() == 1);
    }
}

TEST(ContainerPaths, AreParsedNameByName)
{
    // A separator at either end adds no name, but two in a row enclose an empty one.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"/MAIN//SceneGraph/", {"MAIN", "", "SceneGraph"}}, {"a", {"a"}}, {"", {}}};
    for (const auto& [text, expected] : cases) {
        QRTVRXContainerPath* const path = QRTVRXContainerPath::ParsePath(text, "/");
        std::vector<std::string> names;
        for (int i = 0; i < path->Size(); ++i)
            names.push_back((*path)[i].ConvertToString().ConvertToChar());
        EXPECT_EQ(names, expected) << text;
        path->Release();
    }
}

} // namespace
