#pragma once

#include "opengl/gl/DrawState.h"

#include <cstdint>
#include <memory>

namespace QRTInternal {

/// Where a context shows its pictures: a window of the display that the process draws on.
struct NativeWindow
{
    void* display = nullptr;
    std::uint64_t window = 0; ///< 0: nothing to show in
};

/// A rendering context. All contexts of the process stand on one display and share buffers, textures and programs; it is
/// the display of the first context that asks, or none. Contexts are current without a surface: pictures are drawn into
/// framebuffers of their own.
class CardContext
{
public:
    /// Null where the machine has no OpenGL 3.3.
    static std::unique_ptr<CardContext> Create(void* display);
    ~CardContext();
    CardContext(const CardContext&) = delete;
    CardContext& operator=(const CardContext&) = delete;

    /// What an extension of the current context adds; null without it.
    template <class Function>
    static Function Find(const char* extension, const char* name)
    {
        return reinterpret_cast<Function>(FindFunction(extension, name));
    }

    /// The driver can't be used any more: the process ends, or it is the forked child of one that drew. Contexts are no
    /// longer made nor current, and what belongs to them is left alone.
    static bool IsOver();

    bool MakeCurrent(); ///< on this thread; the host's own one steps aside …
    bool IsLost() const
    {
        return _isLost;
    } ///< the last MakeCurrent found: its card slept or was reset. Another one may be made
    bool IsCurrent() const;
    static void Release(); ///< … and comes back

    /// At its end this thread has the context again that it had before, ours or the host's.
    class Kept
    {
    public:
        Kept();
        ~Kept();
        Kept(const Kept&) = delete;
        Kept& operator=(const Kept&) = delete;

    private:
        void* _context;
        DrawState* _state;
    };

    /// While it lives, what this thread asks of the card does nothing. So ends what belonged to a lost context: others may have its
    /// names by now.
    class Nowhere
    {
    public:
        Nowhere();
        ~Nowhere();
        Nowhere(const Nowhere&) = delete;
        Nowhere& operator=(const Nowhere&) = delete;

    private:
        void* _context;
    };

    /// While it lives, errors that this thread makes are told, but end no program: what a host wrote may be wrong.
    class Lenient
    {
    public:
        Lenient();
        ~Lenient();
        Lenient(const Lenient&) = delete;
        Lenient& operator=(const Lenient&) = delete;
    };

    /// While the context is current: binds the window's own picture, runs `draw` and shows what it drew. False: this window
    /// cannot be drawn into.
    template <class Draw>
    bool Show(const NativeWindow& window, Draw draw)
    {
        if (!BindWindow(window))
            return false;
        draw();
        SwapWindow();
        return true;
    }
    void ForgetWindow(); ///< the window goes

private:
    using AnyFunction = void (*)();

    CardContext() = default;
    static AnyFunction FindFunction(const char* extension, const char* name);
    bool BindWindow(const NativeWindow& window);
    void SwapWindow();

    void* _context = nullptr;
    DrawState _state;              ///< that it has now …
    bool _hasState = false;        ///< … or is yet to get
    std::uint32_t _generation = 0; ///< of all that contexts share
    bool _isLost = false;
    void* _surface = nullptr;
    std::uint64_t _window = 0; ///< of the surface, or of the one that could not be made
};

} // namespace QRTInternal
