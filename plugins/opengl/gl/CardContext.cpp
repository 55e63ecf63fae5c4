#include "opengl/gl/CardContext.h"

#include "opengl/gl/CardFacts.h"
#include "opengl/gl/Fences.h"
#include "opengl/gl/GL.h"
#include "opengl/gl/HostContext.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <X11/Xlib.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <sys/mman.h>
#include <unistd.h>

namespace QRTInternal {

namespace {

/// Drivers that run short while they start crash, or remember for good that there is no card. So nobody asks them then.
bool HasRoomForDriver()
{
    constexpr std::size_t Space = std::size_t(2) << 30; // of addresses: a software driver has a stack for each core
    constexpr int Descriptors = 8;
    void* const space = mmap(nullptr, Space, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (space == MAP_FAILED)
        return false;
    munmap(space, Space);
    int opened[Descriptors];
    for (int& descriptor : opened)
        descriptor = open("/dev/null", O_RDONLY | O_CLOEXEC);
    for (const int descriptor : opened)
        if (descriptor >= 0)
            close(descriptor);
    return opened[Descriptors - 1] >= 0;
}

bool Offers(const char* extensions, const char* name)
{
    return extensions && std::strstr(extensions, name);
}

std::atomic<bool> isOver = false;
std::atomic<std::thread::id> endingThread; // none: the process doesn't end

/// Drivers take themselves down when the process ends, whoever still draws. So nobody begins any more, and who has begun
/// gets some time to finish.
void EndDrawing()
{
    constexpr int LongestWait = 2000; // milliseconds
    endingThread = std::this_thread::get_id();
    isOver = true;
    for (int waited = 0; HostContext::CountThreadsWithOurs() > 0 && waited < LongestWait; ++waited)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

/// The one display of the process, and a context that is never current, for the others to share with.
struct CardDisplay
{
    /// Null where there is no OpenGL 3.3, or too little memory for it; that may pass. Contexts may end after everything
    /// else of this library, so an open one is never taken down.
    static CardDisplay* Open(void* window);
    static CardDisplay& Get() { return *opened; } ///< for who has a context

    EGLDisplay display = EGL_NO_DISPLAY;
    std::atomic<EGLContext> shared = EGL_NO_CONTEXT;
    std::atomic<std::uint32_t> generation = 0; ///< of what the contexts share; the card loses all of it at once
    void* native = nullptr;                    ///< the display of the window system, if it is one

    explicit CardDisplay(void* window)
    {
        if (window && Open(EGL_PLATFORM_X11_KHR, window)) {
            native = window;
            return;
        }
        if (Open(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY))
            return;
        const auto queryDevices = reinterpret_cast<PFNEGLQUERYDEVICESEXTPROC>(eglGetProcAddress("eglQueryDevicesEXT"));
        EGLDeviceEXT devices[16];
        EGLint count = 0;
        if (queryDevices && queryDevices(16, devices, &count))
            for (EGLint i = 0; i < count; ++i)
                if (Open(EGL_PLATFORM_DEVICE_EXT, devices[i]))
                    return;
    }

    EGLContext MakeContext() const { return MakeContext(shared); }

    /// Contexts of that generation are lost: what comes now shares nothing with them.
    void BeginAnew(std::uint32_t lost)
    {
        static std::mutex mutex;
        const std::lock_guard lock(mutex);
        if (lost != generation)
            return;
        const EGLContext made = MakeContext(EGL_NO_CONTEXT);
        if (!made)
            return;
        eglDestroyContext(display, shared.exchange(made));
        ++generation;
    }

private:
    EGLContext MakeContext(EGLContext partner) const
    {
        EGLint wanted[] = {EGL_CONTEXT_MAJOR_VERSION,
                           3,
                           EGL_CONTEXT_MINOR_VERSION,
                           3,
                           EGL_CONTEXT_OPENGL_PROFILE_MASK,
                           EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
#ifndef NDEBUG
                           EGL_CONTEXT_OPENGL_DEBUG,
                           EGL_TRUE,
#endif
                           EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY,
                           EGL_LOSE_CONTEXT_ON_RESET,
                           EGL_NONE};
        const EGLenum api = eglQueryAPI();
        eglBindAPI(EGL_OPENGL_API);
        EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, partner, wanted);
        if (!context) { // it doesn't tell
            wanted[std::size(wanted) - 3] = EGL_NONE;
            context = eglCreateContext(display, EGL_NO_CONFIG_KHR, partner, wanted);
        }
        eglBindAPI(api);
        return context;
    }

    static inline std::atomic<CardDisplay*> opened = nullptr;

    bool Open(EGLenum platform, void* where)
    {
        display = eglGetPlatformDisplay(platform, where, nullptr);
        if (display != EGL_NO_DISPLAY && eglInitialize(display, nullptr, nullptr)) {
            const char* const extensions = eglQueryString(display, EGL_EXTENSIONS);
            if (Offers(extensions, "EGL_KHR_surfaceless_context") && Offers(extensions, "EGL_KHR_no_config_context"))
                shared = MakeContext();
            if (shared != EGL_NO_CONTEXT)
                return true;
            eglTerminate(display);
        }
        display = EGL_NO_DISPLAY;
        return false;
    }
};

CardDisplay* CardDisplay::Open(void* window)
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds Rest{100}; // a frame asks more than once
    static std::mutex mutex;
    static Clock::time_point nextTry;
    if (opened)
        return opened;
    const std::lock_guard lock(mutex);
    if (opened || Clock::now() < nextTry)
        return opened;
    nextTry = Clock::now() + Rest;
    if (!HasRoomForDriver())
        return nullptr;
    auto display = std::make_unique<CardDisplay>(window);
    if (display->shared != EGL_NO_CONTEXT) {
        opened = display.release();
        std::atexit(EndDrawing);                                 // after the driver's own, so it is called before that
        pthread_atfork(nullptr, nullptr, [] { isOver = true; }); // the driver's threads are not in the child
    }
    return opened;
}

#ifndef NDEBUG
thread_local int lenientCount = 0;

/// Errors of ours end the program, so that tests see them.
void APIENTRY Complain(GLenum, GLenum type, GLuint, GLenum, GLsizei, const GLchar* message, const void*)
{
    if (type != GL_DEBUG_TYPE_ERROR)
        return;
    std::fprintf(stderr, "OpenGL: %s\n", message);
    if (lenientCount == 0)
        std::abort();
}
#endif

/// A swap never comes back when the X server has ended.
bool IsConnected(void* native)
{
    pollfd socket{ConnectionNumber(static_cast<::Display*>(native)), 0, 0};
    return poll(&socket, 1, 0) == 0;
}

/// A configuration whose pixels are those of the window.
EGLConfig FindConfiguration(EGLDisplay display, void* native, std::uint64_t window)
{
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(static_cast<::Display*>(native), window, &attributes))
        return nullptr;
    const auto visual = static_cast<EGLint>(XVisualIDFromVisual(attributes.visual));
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_WINDOW_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
    EGLConfig configurations[256];
    EGLint count = 0;
    eglChooseConfig(display, wanted, configurations, 256, &count);
    for (EGLint i = 0; i < count; ++i) {
        EGLint own = 0;
        eglGetConfigAttrib(display, configurations[i], EGL_NATIVE_VISUAL_ID, &own);
        if (own == visual)
            return configurations[i];
    }
    return nullptr;
}

} // namespace

bool CardContext::IsOver()
{
    if (!isOver)
        return false;
    // What else this thread wants to do would meet globals that are gone.
    const std::thread::id ending = endingThread;
    if (ending != std::thread::id() && ending != std::this_thread::get_id())
        std::this_thread::sleep_for(std::chrono::seconds(1));
    return true;
}

std::unique_ptr<CardContext> CardContext::Create(void* native)
{
    if (IsOver())
        return nullptr;
    const CardDisplay* const display = CardDisplay::Open(native);
    const std::uint32_t generation = display ? display->generation.load() : 0;
    void* const made = display && !isOver ? display->MakeContext() : EGL_NO_CONTEXT;
    if (!made)
        return nullptr;
    std::unique_ptr<CardContext> context(new CardContext);
    context->_context = made;
    context->_generation = generation;
    return context;
}

CardContext::~CardContext()
{
    ForgetWindow();
    if (DrawState* const state = CardState::Note(nullptr); state != &_state)
        CardState::Note(state);
    if (_context && !isOver)
        eglDestroyContext(CardDisplay::Get().display, _context);
}

CardContext::AnyFunction CardContext::FindFunction(const char* extension, const char* name)
{
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (GLint i = 0; i < count; ++i)
        if (std::strcmp(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, static_cast<GLuint>(i))),
                        extension) == 0)
            return eglGetProcAddress(name);
    return nullptr;
}

/// The current context.
static bool WasReset()
{
    static const auto getStatus =
        reinterpret_cast<PFNGLGETGRAPHICSRESETSTATUSARBPROC>(eglGetProcAddress("glGetGraphicsResetStatusARB"));
    static const bool isKnown = getStatus && CardFacts::Ask().HasExtension("GL_ARB_robustness");
    return isKnown && getStatus() != GL_NO_ERROR;
}

bool CardContext::MakeCurrent()
{
    if (isOver && !IsCurrent())
        return false;
    HostContext::StepAside();
    CardDisplay& display = CardDisplay::Get();
    bool done = eglMakeCurrent(display.display, EGL_NO_SURFACE, EGL_NO_SURFACE, _context);
    _isLost = display.generation != _generation || (done ? WasReset() : eglGetError() == EGL_CONTEXT_LOST);
    if (_isLost) {
        eglMakeCurrent(display.display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        display.BeginAnew(_generation);
        done = false;
    }
    HostContext::NoteOurs(done ? _context : nullptr);
    CardState::Note(done ? &_state : nullptr);
    if (done && !std::exchange(_hasState, true))
        CardState::Renew();
#ifndef NDEBUG
    if (done) {
        glEnable(GL_DEBUG_OUTPUT);
        glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
        glDebugMessageCallback(Complain, nullptr);
    }
#endif
    return done;
}

bool CardContext::IsCurrent() const
{
    return eglGetCurrentContext() == _context;
}

void CardContext::Release()
{
    CardState::Note(nullptr);
    HostContext::Return();
}

CardContext::Lenient::Lenient()
{
#ifndef NDEBUG
    ++lenientCount;
#endif
}

CardContext::Lenient::~Lenient()
{
#ifndef NDEBUG
    --lenientCount;
#endif
}

CardContext::Nowhere::Nowhere() : _context(HostContext::GetOurs())
{
    if (_context)
        eglMakeCurrent(CardDisplay::Get().display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

CardContext::Nowhere::~Nowhere()
{
    if (_context)
        eglMakeCurrent(CardDisplay::Get().display, EGL_NO_SURFACE, EGL_NO_SURFACE, _context);
}

CardContext::Kept::Kept() : _context(HostContext::GetOurs()), _state(CardState::Note(nullptr))
{
    CardState::Note(_state);
}

CardContext::Kept::~Kept()
{
    CardState::Note(_context ? _state : nullptr);
    if (_context) {
        eglMakeCurrent(CardDisplay::Get().display, EGL_NO_SURFACE, EGL_NO_SURFACE, _context);
        HostContext::NoteOurs(_context);
    } else {
        HostContext::Return();
    }
}

bool CardContext::BindWindow(const NativeWindow& window)
{
    const CardDisplay& display = CardDisplay::Get();
    if (!window.window || window.display != display.native || !IsConnected(display.native))
        return false;
    if (_window != window.window) {
        ForgetWindow();
        _window = window.window;
        if (EGLConfig configuration = FindConfiguration(display.display, display.native, _window))
            _surface = eglCreatePlatformWindowSurface(display.display, configuration, &_window, nullptr);
    }
    if (!_surface || !eglMakeCurrent(display.display, _surface, _surface, _context))
        return false;
    eglSwapInterval(display.display, 0); // a frame never waits for the screen
    BindFrame(GL_DRAW_FRAMEBUFFER, 0);
    glDrawBuffer(GL_BACK); // there was none when the context first became current
    return true;
}

void CardContext::SwapWindow()
{
    const CardDisplay& display = CardDisplay::Get();
    if (IsConnected(display.native))
        eglSwapBuffers(display.display, _surface);
    eglMakeCurrent(display.display, EGL_NO_SURFACE, EGL_NO_SURFACE, _context);
}

void CardContext::ForgetWindow()
{
    if (_surface && !isOver)
        eglDestroySurface(CardDisplay::Get().display, _surface);
    _surface = nullptr;
    _window = 0;
}

} // namespace QRTInternal
