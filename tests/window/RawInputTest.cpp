// 3D mice, as the free daemon and the kernel tell of them: a daemon of our own on a socket, and folders with a pipe.
#include "window/HidDevices.h"
#include "window/LoggingWindow.h"
#include "window/QRTRawInput.h"
#include "window/SpaceDaemon.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

using QRTInternal::HidDevices;
using QRTInternal::SpaceDaemon;

// Points the daemon's socket and both device folders into a temporary folder, then turns the
// messages of an undisplayed window into text in heard. Tests compare that text through
// ExpectToHear.
struct RawInput : testing::Test
{
    RawInput()
    {
        std::filesystem::create_directories(folder / "dev");
        std::filesystem::create_directories(folder / "classes");
        setenv("SPNAV_SOCKET", (folder / "socket").c_str(), 1);
        HidDevices::devices = folder / "dev";
        HidDevices::classes = folder / "classes";
        window.Create(nullptr, "", 0, 0, 0, 0, 1, false);
        window.notesPainting = false;
        window.onMessage = [this](const QRTMessage& message) {
            QRTRawReport report;
            if (message.message == QRTWindowMessage::InputDeviceChange)
                heard += message.wParam == 1 ? "came; " : "went; ";
            if (message.message == QRTWindowMessage::Input && source.read(message.lParam, report))
                heard += Describe(report);
            return 0;
        };
    }
    ~RawInput() override
    {
        // The source stops before its folder is removed, so the removal isn't heard as a device
        // that goes.
        source.stop(window.GetHandle());
        std::filesystem::remove_all(folder);
        unsetenv("SPNAV_SOCKET");
    }

    // The first byte is the report's number; the rest are pairs of bytes, lower one first. The
    // bytes 1, 5, 0, 0xFF, 0xFF give "1: 5 -1; ". The loop reads two bytes a turn, so the size has
    // to be odd: one byte and whole pairs.
    static std::string Describe(const QRTRawReport& report)
    {
        std::string text = std::to_string(report.bytes[0]) + ":";
        for (std::uint32_t i = 1; i < report.size; i += 2)
            text += " " + std::to_string(static_cast<std::int16_t>(report.bytes[i] | report.bytes[i + 1] << 8));
        return text + "; ";
    }

    /// Turns the loop until that was heard last; repeated reports count once.
    void ExpectToHear(const std::string& expected)
    {
        // Ten seconds are a limit for failures only; the loop ends as soon as the text fits.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        std::string told;
        while (!told.ends_with(expected) && std::chrono::steady_clock::now() < end) {
            QRTMessageLoop::RunOnce(10);
            // Cuts heard into items at each "; " and empties it, so the next call starts with what
            // comes later.
            for (std::size_t next; (next = heard.find("; ")) != std::string::npos; heard.erase(0, next + 2)) {
                const std::string item = heard.substr(0, next + 2);
                // An item equal to the one before it is dropped. Expected texts therefore can't
                // name the same item twice in a row.
                if (!told.ends_with(item))
                    told += item;
            }
        }
        EXPECT_TRUE(told.ends_with(expected)) << told << "\ninstead of " << expected;
    }

    // The process number keeps test processes that run at the same time out of each other's
    // folders.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("raw-input-" + std::to_string(getpid()));
    const QRTRawInputSource& source = *QRTGetSystemRawInput();
    std::string heard;
    // Declared last and so destroyed first: its handler uses heard and source.
    LoggingWindow window;
};

/// Accepts one client and says what it is told to, in pieces.
class Daemon
{
public:
    Daemon()
    {
        // The path starts as zeros and at most all but its last byte is copied into it, so it
        // stays terminated.
        sockaddr_un address = {AF_UNIX, {}};
        const std::string path = SpaceDaemon::GetSocketPath(), made = path + "-new";
        made.copy(address.sun_path, sizeof address.sun_path - 1);
        EXPECT_EQ(bind(_listener, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        EXPECT_EQ(listen(_listener, 4), 0);
        constexpr timeval Patience = {20, 0};
        // Bounds the accept below: after twenty seconds it returns -1 and the test fails instead
        // of hanging.
        setsockopt(_listener, SOL_SOCKET, SO_RCVTIMEO, &Patience, sizeof Patience);
        std::filesystem::rename(made, path); // who sees it finds it listening
    }
    ~Daemon()
    {
        close(_client);
        close(_listener);
        // Closing a socket leaves its file in the folder; a later Daemon and the source should
        // find the place empty.
        unlink(SpaceDaemon::GetSocketPath().c_str());
    }
    // Takes clients until one has sent the whole four-byte greeting; one that has hung up gives a
    // short read and the next is taken. An answer of 0 stands for silence: zero bytes are sent.
    void Accept(std::int32_t answer)
    {
        std::int32_t greeting = 0;
        do { // who only looks whether there is a daemon is gone already
            _client = accept(_listener, nullptr, nullptr);
            ASSERT_GE(_client, 0) << "nobody came";
        } while (recv(_client, &greeting, sizeof greeting, MSG_WAITALL) != sizeof greeting ||
                 send(_client, &answer, answer ? sizeof answer : 0, MSG_NOSIGNAL) < 0);
        EXPECT_EQ(greeting, 0x7FAA5501);
    }
    // Cuts the packet after 13 bytes and pauses, so the reader will usually get an incomplete
    // packet first and has to keep it until the rest arrives.
    void Say(const SpaceDaemon::Packet& packet)
    {
        const auto* const bytes = reinterpret_cast<const char*>(packet.data());
        send(_client, bytes, 13, MSG_NOSIGNAL);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        send(_client, bytes + 13, sizeof packet - 13, MSG_NOSIGNAL);
    }

private:
    const int _listener = socket(AF_UNIX, SOCK_STREAM, 0);
    int _client = -1;
};

} // namespace

TEST_F(RawInput, ComesFromTheDaemonWhileThereIsOne)
{
    QRTRawDevice device;
    EXPECT_EQ(source.list(&device, 1), 0);
    // Starting succeeds with no device present; the source then has to notice by itself that a
    // daemon comes.
    ASSERT_TRUE(source.start(1, 8, window.GetHandle()));
    {
        Daemon daemon;
        EXPECT_EQ(source.list(&device, 1), 1);
        daemon.Accept(0x7FAA5501);
        daemon.Say({SpaceDaemon::Device, 0x256F, 0xC631});
        // The second and third value of each triple change places and signs: 10, 20, 30 becomes 10
        // -30 -20, and 1, 2, 3 becomes 1 -3 -2. The last number, 16, isn't part of the report.
        daemon.Say({SpaceDaemon::Motion, 10, 20, 30, 1, 2, 3, 16});
        ExpectToHear("1: 10 -30 -20 1 -3 -2; ");
        daemon.Say({SpaceDaemon::Motion});
        // Bit 12 is 4096. Describe prints the lower 16 bits first, hence "3: 4096 0".
        daemon.Say({SpaceDaemon::ButtonDown, 0}); // this model's first button is bit 12
        ExpectToHear("1: 0 0 0 0 0 0; 3: 4096 0; ");
    }
    // The daemon ended with a button held. Motion and buttons are reported as zero before the
    // device goes, so nothing stays pressed in the program.
    ExpectToHear("1: 0 0 0 0 0 0; 3: 0 0; went; ");
    // The source was started once, above, and has to find this second daemon without another
    // start.
    Daemon old; // one that doesn't answer the greeting
    old.Accept(0);
    old.Say({SpaceDaemon::Motion, 1});
    ExpectToHear("came; 1: 1 0 0 0 0 0; ");
}

TEST_F(RawInput, ComesFromTheKernelWithoutADaemon)
{
    // Lays out a device as the source looks for it: the facts under the classes folder and, under
    // the same name in dev, a pipe in place of the device file.
    const auto addDevice = [&](const std::string& name, const char* model, const char* descriptor) {
        const auto facts = folder / "classes" / name / "device";
        std::filesystem::create_directories(facts);
        std::ofstream(facts / "uevent") << "DRIVER=hid-generic\nHID_ID=" << model << "\n";
        std::ofstream(facts / "report_descriptor") << descriptor;
        EXPECT_EQ(mkfifo((folder / "dev" / name).c_str(), 0600), 0);
    };
    // Both have the same model numbers and differ only in the descriptor, so the model alone can't
    // decide; just the second one counts.
    addDevice("hidraw0", "0003:0000256F:0000C635", "\x05\x01\x09\x06 a keyboard");
    addDevice("hidraw1", "0003:0000256F:0000C635", "\x05\x01\x09\x08 a 3D mouse");
    QRTRawDevice devices[2] = {};
    ASSERT_EQ(source.list(devices, 2), 1);
    EXPECT_EQ(devices[0].vendor, 0x256Fu);
    EXPECT_EQ(devices[0].product, 0xC635u);

    ASSERT_TRUE(source.start(1, 8, window.GetHandle()));
    // Opening a pipe for writing only waits until somebody has it open for reading. The loop isn't
    // turned here, so the source must get there without it.
    const int device = open((folder / "dev" / "hidraw1").c_str(), O_WRONLY);
    const std::uint8_t report[] = {1, 5, 0, 0xFF, 0xFF, 0, 0, 0, 0, 0, 0, 0, 0};
    ASSERT_EQ(write(device, report, sizeof report), static_cast<ssize_t>(sizeof report));
    ExpectToHear("1: 5 -1 0 0 0 0; ");
    // The facts go before the pipe is closed, so that the source can't find the device again when
    // it looks after the pipe's end.
    std::filesystem::remove_all(folder / "classes" / "hidraw1");
    close(device);
    ExpectToHear("1: 0 0 0 0 0 0; 3: 0 0; went; ");
}
