/*
 * Connects to the daemon's local socket and cuts the byte stream into packets. Open sends a
 * greeting; Read collects what has come, settles whether the daemon answered the greeting, and
 * hands out whole packets. The socket never blocks, so Read can empty it and return.
 */
#include "window/SpaceDaemon.h"

#include "system/QRTEnvironment.h"

#include <cerrno>
#include <cstring>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace QRTInternal {

namespace {

constexpr std::int32_t Greeting = 0x7FAA5501;
constexpr std::int32_t GreetingMask = ~0xFF; // the lowest byte is the version of the protocol

} // namespace

std::string SpaceDaemon::GetSocketPath()
{
    const char* const path = QRTGetEnv("SPNAV_SOCKET");
    return path ? path : "/var/run/spnav.sock";
}

bool SpaceDaemon::Open()
{
    Close();
    const std::string path = GetSocketPath();
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    // The closing zero must fit too, so a path as long as the array is refused.
    if (path.size() >= sizeof address.sun_path)
        return false;
    std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
    _socket = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (_socket < 0 || connect(_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        send(_socket, &Greeting, sizeof Greeting, MSG_NOSIGNAL) != sizeof Greeting) {
        Close();
        return false;
    }
    return true;
}

void SpaceDaemon::Close()
{
    if (_socket >= 0)
        close(_socket);
    _socket = -1;
    _isGreeted = false;
    _bytes.clear();
}

/// Old daemons don't answer the greeting: their first word begins a packet.
void SpaceDaemon::TakeGreeting()
{
    std::int32_t word;
    if (_isGreeted || _bytes.size() < sizeof word)
        return;
    // Set before the comparison, since only the first word can be an answer. If it isn't one, it
    // stays in _bytes as the start of a packet.
    _isGreeted = true;
    std::memcpy(&word, _bytes.data(), sizeof word);
    if ((word & GreetingMask) != (Greeting & GreetingMask))
        return;
    _bytes.erase(_bytes.begin(), _bytes.begin() + sizeof word);
    const Packet question = {Device};
    send(_socket, question.data(), sizeof question, MSG_NOSIGNAL);
}

bool SpaceDaemon::Read(std::vector<Packet>& packets)
{
    std::uint8_t bytes[1024];
    ssize_t count;
    while ((count = recv(_socket, bytes, sizeof bytes, 0)) > 0) {
        _bytes.insert(_bytes.end(), bytes, bytes + count);
        TakeGreeting();
        std::size_t taken = 0;
        // Of 70 bytes, 64 make two packets, and 6 wait for the next read.
        for (; _isGreeted && _bytes.size() - taken >= sizeof(Packet); taken += sizeof(Packet))
            std::memcpy(&packets.emplace_back(), _bytes.data() + taken, sizeof(Packet));
        _bytes.erase(_bytes.begin(), _bytes.begin() + taken);
    }
    // Everything is read when recv would have to wait. A count of 0 means that the daemon has
    // closed the connection.
    return count < 0 && (errno == EAGAIN || errno == EINTR);
}

} // namespace QRTInternal
