#pragma once

#include "window/CWnd.h"
#include "window/UserInput.h"

#include <memory>

namespace QRTInternal {

class MessageQueue;

/// The connection to the X server. Drawing has a connection of its own: what drawing threads read from their socket would
/// otherwise hide input from the sleeping loop. A window closes with the server; the process goes on.
class XDisplay
{
public:
    static XDisplay* Get(); ///< opened on first use; null without a server
    static int GetDescriptor();
    static void ReadEvents(MessageQueue& queue); ///< what has come, at most that
    static bool HasEvents();                     ///< some have come and are not read
    static bool HasWindows();

    void* GetDrawing() const;                         ///< the connection that rendering contexts stand on
    bool Open(WindowState& window, const char* name); ///< false: the server is gone
    bool Wrap(WindowState& window, std::uint64_t xWindow);
    void Close(WindowState& window);
    void Move(const WindowState& window, int w, int h);
    void Erase(const WindowState& window);
    void Flush();
    bool IsVisible(const WindowState& window);
    void PutPicture(const WindowState& window, const std::uint8_t* rgba, int w, int h);
    void SetCursor(const WindowState& window, QRTPointerShape shape);
    void SetFocus(WindowState& window);
    void Grab(const WindowState& window);
    void Ungrab();
    Place GetOrigin(const WindowState& window); ///< on the screen
    bool GetPointer(Place& out);

    bool GetMeasures(int& width, int& height, int& widthMM, int& heightMM) const;
    int CountButtons() const;
    int GetTextDensity() const; ///< pixels an inch that the desktop wants for texts; 0: it doesn't say

private:
    struct Connection;
    explicit XDisplay(std::unique_ptr<Connection> connection);
    ~XDisplay() = delete; // lives as long as the process

    const std::unique_ptr<Connection> _connection;
};

} // namespace QRTInternal
