/*
 * Turns the messages a window receives into a readable log that tests can compare as one string.
 * OnMessage describes each message, appends it to the log and then lets onMessage or the base
 * class answer. Listen runs the message loop until the log matches, then hands it over and empties
 * it, so each call starts from what has arrived since the last one.
 */
#pragma once

#include "window/CWnd.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTScreen.h"

#include <chrono>
#include <functional>
#include <string>
#include <utility>

/// Writes down what it hears, in words.
class LoggingWindow : public CWnd
{
public:
    // Virtual calls made from this body still reach OnMessage of this class, so the window has to
    // be destroyed here and not left to the base class.
    ~LoggingWindow() override
    {
        onMessage = nullptr; // what it refers to may have ended before
        DestroyWindow();
    }

    std::string TakeLog() { return std::exchange(log, {}); }

    /// Turns the loop until the window has heard that much, and a little longer for what should not come. A display takes
    /// its time on a busy machine.
    std::string Listen(const std::string& expected)
    {
        // Mouse buttons serve as the sign of a display. Without one the deadline has passed at
        // once, and only the four short turns below run.
        const bool hasDisplay = QRTGetMouseButtonCount() > 0;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(hasDisplay ? 10 : 0);
        // The whole log has to match, so one unexpected entry makes this wait until the deadline.
        while (log != expected && std::chrono::steady_clock::now() < end)
            QRTMessageLoop::RunOnce(10);
        // Whatever arrives in these turns is part of the result, so surplus messages show up in
        // the caller's comparison.
        for (int turn = 0; turn < 4; ++turn)
            QRTMessageLoop::RunOnce(hasDisplay ? 10 : 0);
        return TakeLog();
    }

    std::string log;
    // If false, paintings stay out of the log altogether.
    bool notesPainting = true;
    std::function<std::int64_t(const QRTMessage&)> onMessage; // not set: the default answer

protected:
    std::int64_t OnMessage(const QRTMessage& message) override
    {
        // A display may ask for more than one painting, and the default answer to it clears the window.
        const std::string heard = Describe(message);
        // Successive paintings merge into one entry: size, paint, paint gives "size 300,200;
        // paint". The entry is written before the answer, so messages caused by answering follow
        // it.
        if (heard != "erase" && (heard != "paint" || (notesPainting && !log.ends_with(heard))))
            log += (log.empty() ? "" : "; ") + heard;
        return onMessage ? onMessage(message) : CWnd::OnMessage(message);
    }

private:
    static std::string Describe(const QRTMessage& message)
    {
        namespace Message = QRTWindowMessage;
        const auto word = static_cast<std::uint32_t>(message.wParam);
        const std::string point = " " + std::to_string(message.GetX()) + "," + std::to_string(message.GetY());
        // The low 16 bits tell what is held during a mouse message; 0 adds nothing, 1 gives " with
        // 1".
        const std::string held = word & 0xFFFF ? " with " + std::to_string(word & 0xFFFF) : "";
        const std::string key = " " + std::to_string(word) + (message.lParam & Message::KeyRepeats ? " again" : "");
        switch (message.message) {
        case Message::Create:
            return "create";
        case Message::Destroy:
            return "destroy";
        case Message::Size:
            return "size" + point;
        case Message::Paint:
            return "paint";
        case Message::EraseBackground:
            return "erase";
        case Message::KillFocus:
            return "focus lost";
        case Message::Activate:
            return word ? "active" : "inactive";
        case Message::ActivateApplication:
            return word ? "application active" : "application inactive";
        case Message::Timer:
            return "timer" + key;
        case Message::MouseMove:
            return "move" + point + held;
        case Message::MouseLeave:
            return "leave";
        case Message::LeftDown:
            return "left" + point + held;
        case Message::LeftUp:
            return "left up" + point + held;
        case Message::LeftDoubleClick:
            return "left double" + point + held;
        case Message::MiddleDown:
            return "middle" + point + held;
        case Message::MiddleUp:
            return "middle up" + point + held;
        case Message::RightDown:
            return "right" + point + held;
        case Message::RightUp:
            return "right up" + point + held;
        case Message::ContextMenu:
            return "menu";
        case Message::MouseWheel:
            // The upper 16 bits are a signed turn: 0xFF88 reads as -120, which the cast to 16 bits
            // preserves.
            return "wheel " + std::to_string(static_cast<std::int16_t>(word >> 16)) + point + held;
        case Message::KeyDown:
            return "key" + key;
        case Message::KeyUp:
            return "key up" + key;
        case Message::SystemKeyDown:
            return "alt key" + key;
        case Message::SystemKeyUp:
            return "alt key up" + key;
        case Message::Character:
            return "character" + key;
        default:
            // Messages without a name keep their number, so they still show in a comparison.
            return "message " + std::to_string(message.message) + key;
        }
    }
};
