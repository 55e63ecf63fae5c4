// Files of named streams: what is written is there again, a save that ends early leaves the old file, damage ends nothing.

#include "Sandbox.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"

#include <gmock/gmock.h>

#include <random>

namespace {

using testing::ElementsAre;

// Writes trees of storages and streams into the sandbox or into memory, opens them again and
// compares the bytes. MakeContent produces the bytes, WriteStream and ReadStream pass them through
// in steps, and the fixture opens the roots. A change lasts only when the stream is closed and
// then each storage is committed from the inside out, the root last; the tests keep to that order
// or break it on purpose. The others try damaged files, other places to store the bytes, and sizes
// beyond two gigabytes.
std::string MakeContent(std::size_t size, unsigned seed = 1)
{
    std::string content(size, ' ');
    // The standard fixes the sequence of minstd_rand, so a size and a seed give the same bytes
    // each time, and a test can make the expected content anew.
    std::minstd_rand next(seed);
    for (char& c : content)
        c = static_cast<char>(next() >> 8);
    return content;
}

// The default step is the largest size_t, so the whole content goes into one Write; 300,000 bytes
// with a step of 5,000 take 60. Empty content makes no Write at all, only an empty stream.
void WriteStream(QRTStorage& storage, const char* name, const std::string& content, std::size_t step = ~std::size_t{0})
{
    QRTStream* const stream = storage.CreateStream(name);
    ASSERT_TRUE(stream) << name;
    for (std::size_t at = 0; at < content.size(); at += std::min(step, content.size() - at))
        ASSERT_EQ(stream->Write(content.data() + at, std::min(step, content.size() - at), nullptr), S_OK);
    EXPECT_EQ(stream->Close(), S_OK);
}

// Reads until a read brings less than a full step, so a size that is a multiple of the step ends
// with a read of 0 bytes. A missing stream gives "none" and a failed read leaves "failed" in the
// text, so either one spoils the comparison.
std::string ReadStream(QRTStorage& storage, const char* name, std::size_t step = 7777)
{
    QRTStream* const stream = storage.OpenStream(name);
    if (!stream)
        return "none";
    std::string content, part(step, ' ');
    for (std::uint64_t done = step; done == step;) {
        if (FAILED(stream->Read(part.data(), step, &done)))
            content += "failed";
        content.append(part, 0, done);
    }
    stream->Close();
    return content;
}

std::vector<std::string> List(const QRTStorage& storage)
{
    std::vector<std::string> names;
    for (const QRTStgElement& element : storage.GetElements())
        names.push_back(element.name.ConvertToString().ConvertToChar() + (":" + std::to_string(element.size)));
    return names;
}

struct Storages : testing::Test
{
    // Mode 0 reads. Mode 1 starts an empty tree, whose content takes the place of the old file at
    // Commit. The code is kept in "result", since a null return does not tell the reason.
    QRTStorage* Open(std::uint32_t mode, const std::string& name = "scene")
    {
        QRTStorage* storage;
        result = QRTStorage::OpenRootStg(sandbox.Path(name).c_str(), mode, storage);
        return storage;
    }
    void WriteTree(const std::string& name = "scene")
    {
        QRTStorage* const root = Open(1, name);
        ASSERT_TRUE(root);
        WriteStream(*root, "few", "abc");
        WriteStream(*root, "large", large, 5000);
        QRTStorage* const inner = root->CreateStorage("inner");
        WriteStream(*inner, "border", border);
        WriteStream(*inner, "empty", "");
        // The sizes run from 0 to 390 bytes, and the seed is the number in the name, so any of
        // these streams can be made again for comparison.
        for (int i = 0; i < 40; ++i)
            WriteStream(*inner, ("n" + std::to_string(i)).c_str(), MakeContent(i * 10, i));
        EXPECT_EQ(inner->Commit(), S_OK);
        inner->Close();
        EXPECT_EQ(root->Commit(), S_OK);
        root->Close();
    }

    Sandbox sandbox;
    HRESULT result = S_OK;
    const std::string large = MakeContent(300'000), border = MakeContent(4096);
};

TEST_F(Storages, KeepStreamsOfAnySize)
{
    WriteTree();
    QRTStorage* const root = Open(0);
    ASSERT_TRUE(root) << result;
    EXPECT_THAT(List(*root), ElementsAre("few:3", "inner:0", "large:300000"));
    EXPECT_EQ(ReadStream(*root, "few"), "abc");
    EXPECT_EQ(ReadStream(*root, "large"), large);
    // A name is found whatever its case. The step makes this one read of 200,000 bytes and one of
    // 100,000.
    EXPECT_EQ(ReadStream(*root, "LARGE", 200'000), large) << "names differ by more than case";
    QRTStorage* const inner = root->OpenStorage("inner");
    ASSERT_TRUE(inner);
    EXPECT_EQ(ReadStream(*inner, "border"), border);
    EXPECT_EQ(ReadStream(*inner, "empty"), "");
    EXPECT_EQ(ReadStream(*inner, "n39"), MakeContent(390, 39));
    // The root was opened for reading, so nothing new can be made even in an inner storage.
    EXPECT_EQ(inner->CreateStream("new"), nullptr);
    EXPECT_EQ(root->OpenStream("inner"), nullptr);
    root->Close(); // and `inner` with it

    const std::string first = sandbox.Read("scene");
    WriteTree();
    EXPECT_EQ(sandbox.Read("scene"), first) << "equal content, equal bytes";
}

TEST_F(Storages, ChangeNothingUntilTheyAreCommitted)
{
    WriteTree();
    const std::string before = sandbox.Read("scene");
    QRTStorage* root = Open(1);
    WriteStream(*root, "large", MakeContent(50'000, 9));
    root->Close();
    EXPECT_EQ(sandbox.Read("scene"), before);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(sandbox.folder), {}), 1) << "nothing is left beside it";

    root = Open(1);
    // Closed without a commit, so it leaves nothing behind and its name can go to a stream below.
    root->CreateStorage("lost")->Close();
    QRTStorage* const kept = root->CreateStorage("kept");
    WriteStream(*kept, "a", "1");
    kept->Commit();
    // This stream comes after the commit of "kept", which is not committed again. The root's
    // commit therefore takes "a" along but not "b".
    WriteStream(*kept, "b", "2");
    EXPECT_EQ(root->CreateStream("KEPT"), nullptr);
    EXPECT_EQ(ReadStream(*kept, "a"), "1") << "what was closed can be read";
    WriteStream(*root, "lost", "its name is free");
    root->Commit();
    root->Close();
    root = Open(0);
    EXPECT_THAT(List(*root), ElementsAre("kept:0", "lost:16"));
    EXPECT_THAT(List(*root->OpenStorage("kept")), ElementsAre("a:1"));
    root->Close();
}

TEST_F(Storages, LetSeveralStreamsGrowShrinkAndSkip)
{
    const std::string a = MakeContent(200'000, 2), b = MakeContent(200'000, 3);
    QRTStorage* root = Open(1);
    QRTStream *const first = root->CreateStream("a"), *const second = root->CreateStream("b"),
                     *const gaps = root->CreateStream("gaps");
    // The streams take turns, so that each has to grow while the other has already taken space
    // behind it.
    for (std::size_t at = 0; at < a.size(); at += 1000) {
        first->Write(a.data() + at, 1000, nullptr);
        second->Write(b.data() + at, 1000, nullptr);
    }
    std::uint64_t position;
    // Four bytes at 199,998 pass the end at 200,000 and make the stream 200,002 long. The replace
    // on the expected text further down grows it in the same way.
    for (const int place : {199'990, 199'998, 100'000}) {
        first->Seek(place, 0, nullptr);
        first->Write("here", 4, nullptr);
    }
    gaps->Write(a.data(), 10'000, nullptr);
    // Cut to 5,000 and written again from 9,000 on: the 4,000 bytes between must read as zeros,
    // not as what stood there before the cut.
    gaps->SetSize(5'000);
    gaps->Seek(9'000, 0, &position);
    gaps->Write("end", 3, nullptr);
    second->SetSize(100);
    for (QRTStream* const stream : {first, second, gaps})
        EXPECT_EQ(stream->Close(), S_OK);
    root->Commit();
    root->Close();
    root = Open(0);
    std::string changed = a;
    for (const std::size_t place : {199'990, 199'998, 100'000})
        changed.replace(place, 4, "here");
    EXPECT_EQ(ReadStream(*root, "a"), changed);
    EXPECT_EQ(ReadStream(*root, "b"), b.substr(0, 100));
    EXPECT_EQ(ReadStream(*root, "gaps"), a.substr(0, 5'000) + std::string(4'000, '\0') + "end");
    root->Close();
}

/// What the streams took and did not fill is cut off, or lies between them.
TEST_F(Storages, TakeLittleMoreThanTheirStreams)
{
    for (const std::size_t size : {500'000, 1'000'000, 2'000'000, 5'000'000}) {
        QRTStorage* const root = Open(1);
        QRTStream *const first = root->CreateStream("first"), *const behind = root->CreateStream("behind");
        // The stream grows in whole pieces of 300,000, so a size of 500,000 really writes 600,000
        // bytes, with 10,000 more in the second stream. The bound for that case is 1,000,000.
        for (std::size_t done = 0; done < size; done += large.size())
            first->Write(large.data(), large.size(), nullptr);
        behind->Write(large.data(), 10'000, nullptr);
        for (QRTStream* const stream : {first, behind})
            EXPECT_EQ(stream->Close(), S_OK);
        root->Commit();
        root->Close();
        EXPECT_LT(sandbox.Read("scene").size(), 1.2 * size + 400'000) << size;
    }
}

TEST_F(Storages, TellWhyTheyDoNotOpen)
{
    WriteTree();
    sandbox.Write("text", std::string(5'000, 'x'));
    sandbox.Write("short", "x");
    std::string broken = sandbox.Read("scene");
    // The beginning stays intact, so the file is still recognised as a storage and must be
    // reported as damaged, not as something else.
    broken.resize(10'000);
    sandbox.Write("broken", broken);
    const std::pair<const char*, HRESULT> cases[] = {
        {"missing", QRTStgNotFound}, {"text", QRTStgNoStorage}, {"short", QRTStgNoStorage}, {"broken", QRTStgDamaged}};
    for (const auto& [name, expected] : cases) {
        EXPECT_EQ(Open(0, name), nullptr);
        EXPECT_EQ(result, expected) << name;
    }
    EXPECT_EQ(Open(1, "no/such/folder"), nullptr);
    EXPECT_EQ(result, QRTStgAccessDenied);
}

/// Every byte of a small file in turn: it may tell something else, but it ends.
TEST_F(Storages, SurviveDamage)
{
    QRTStorage* root = Open(1);
    WriteStream(*root, "large", MakeContent(5'000));
    QRTStorage* const inner = root->CreateStorage("inner");
    WriteStream(*inner, "few", "abc");
    inner->Commit();
    root->Commit();
    root->Close();
    std::string bytes = sandbox.Read("scene");
    // Below 512 and from 9,280 on each byte is tried, and from 512 to 9,216 every 64th, which
    // keeps the run short.
    for (std::size_t i = 0; i < bytes.size(); i = i < 512 || i > 9'216 ? i + 1 : i + 64)
        for (const char flip : {'\x01', '\x80', '\xFF'}) {
            bytes[i] = static_cast<char>(bytes[i] ^ flip);
            QRTILockBytes2* memory;
            QRTCreateMemILockBytes(bytes.data(), bytes.size(), memory);
            // The code returned is ignored, because damage may be noticed here, later or not at
            // all. Only "root" tells whether there is something to read.
            if (QRTStorage::OpenRootStg(memory, 0, root); root) {
                ReadStream(*root, "large");
                if (QRTStorage* const storage = root->OpenStorage("inner"))
                    ReadStream(*storage, "few");
                root->Close();
            }
            memory->Release();
            // The same XOR a second time restores the byte, so there is one damaged byte at a
            // time.
            bytes[i] = static_cast<char>(bytes[i] ^ flip);
        }
}

TEST_F(Storages, StandInMemoryAndOnFilesOfTheHost)
{
    for (const bool isFile : {false, true}) {
        QRTILockBytes2* bytes;
        if (isFile)
            QRTCreateFileILockBytes2(sandbox.Path("host").c_str(), bytes);
        else
            QRTCreateMemILockBytes(nullptr, 0, bytes);
        EXPECT_EQ(bytes->Open(), E_FAIL) << "nothing is there";
        QRTStorage* root;
        // The bytes outlive the root: it is closed and a second one is opened on the same object,
        // which the test itself releases at the end.
        ASSERT_EQ(QRTStorage::OpenRootStg(bytes, 1, root), S_OK);
        WriteStream(*root, "large", large);
        EXPECT_EQ(root->Commit(), S_OK);
        root->Close();
        ASSERT_EQ(QRTStorage::OpenRootStg(bytes, 0, root), S_OK);
        EXPECT_EQ(ReadStream(*root, "large"), large);
        root->Close();
        void* block;
        std::size_t size;
        // On a file the call fails but must still set size and block, as both are used below. The
        // block belongs to the caller, who gives it back with free.
        EXPECT_EQ(QRTGetMemFromILockBytes(bytes, block, size), isFile ? E_FAIL : S_OK);
        EXPECT_EQ(size > large.size(), !isFile);
        std::free(block);
        bytes->Release();
    }
}

TEST_F(Storages, PassTwoGigabytes)
{
    // One mebibyte above 2^31, so a size or position held in a signed 32-bit number would turn
    // negative.
    constexpr std::uint64_t Size = 0x80100000;
    QRTStorage* root = Open(1);
    QRTStream* stream = root->CreateStream("huge"); // sparse: nobody writes all of it
    ASSERT_EQ(stream->SetSize(Size), S_OK);
    stream->Seek(Size - 5, 0, nullptr);
    // The five bytes include the closing null, so the text read back can be compared as a C
    // string.
    stream->Write("end.", 5, nullptr);
    stream->Close();
    WriteStream(*root, "behind", border);
    ASSERT_EQ(root->Commit(), S_OK);
    root->Close();
    // Everything beside the large stream, "behind" included, may take a 500th of its size, about
    // 4.3 million bytes.
    EXPECT_LT(std::filesystem::file_size(sandbox.Path("scene")), Size + Size / 500);
    root = Open(0);
    ASSERT_TRUE(root) << result;
    // The expected order is neither alphabetical nor that of "few", "large" and "inner" above,
    // which were made in another order than they are listed: shorter names come first.
    EXPECT_THAT(List(*root), ElementsAre("huge:" + std::to_string(Size), "behind:4096"));
    stream = root->OpenStream("huge");
    char last[5] = {};
    // The 2 counts from the end, so -5 lands on the first byte of the text written above.
    stream->Seek(-5, 2, nullptr);
    stream->Read(last, 5, nullptr);
    EXPECT_STREQ(last, "end.");
    EXPECT_EQ(ReadStream(*root, "behind"), border);
    root->Close();
}

} // namespace
