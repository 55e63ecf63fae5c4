/*
 * Takes the host's EGL or GLX context off the calling thread and puts it back later. StepAside
 * fills a record of the thread with what was current, NoteOurs then enters the context that took
 * its place, and Return lets that go and plays the record back. The record is thread-local, so all
 * three must run on the same thread; just the count of threads is shared.
 */
#include "opengl/gl/HostContext.h"

#include <EGL/egl.h>
#include <GL/glx.h>

#include <atomic>
#include <type_traits>
#include <utility>

#include <dlfcn.h>

namespace QRTInternal {

namespace {

/// What a host needs to draw by GLX. Null until the process has loaded it: nobody else brings it in.
struct Glx
{
    decltype(&glXGetCurrentContext) getContext;
    decltype(&glXGetCurrentDisplay) getDisplay;
    decltype(&glXGetCurrentDrawable) getDrawable;
    decltype(&glXGetCurrentReadDrawable) getReadDrawable;
    decltype(&glXMakeContextCurrent) makeCurrent;

    // RTLD_NOLOAD finds a library only if the process has it already. A failed search isn't
    // remembered, so one that is loaded later is still found by a later call.
    static const Glx* Get()
    {
        for (const char* const name : {"libGLX.so.0", "libGL.so.1"})
            if (void* const library = dlopen(name, RTLD_LAZY | RTLD_NOLOAD)) {
                static const Glx functions(library); // and it stays loaded
                return functions.makeCurrent ? &functions : nullptr;
            }
        return nullptr;
    }

private:
    explicit Glx(void* library)
    {
        const auto find = [library](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
            return function != nullptr;
        };
        const bool hasAll = find(getContext, "glXGetCurrentContext") && find(getDisplay, "glXGetCurrentDisplay") &&
                            find(getDrawable, "glXGetCurrentDrawable") &&
                            find(getReadDrawable, "glXGetCurrentReadDrawable") &&
                            find(makeCurrent, "glXMakeContextCurrent");
        // This one pointer stands for the whole table: the search stops at the first name that is
        // missing and leaves the later pointers unset, so none may be read then.
        if (!hasAll)
            makeCurrent = nullptr;
    }
};

/// On one thread.
struct Current
{
    EGLContext ours = EGL_NO_CONTEXT;

    // The host's
    EGLenum api = EGL_NONE;
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLSurface drawSurface = EGL_NO_SURFACE, readSurface = EGL_NO_SURFACE;
    EGLContext context = EGL_NO_CONTEXT;

    Display* glxDisplay = nullptr;
    GLXDrawable glxDrawable = 0, glxReadDrawable = 0;
    GLXContext glxContext = nullptr;
};
thread_local Current current;

std::atomic<int> threadsWithOurs = 0;

} // namespace

int HostContext::CountThreadsWithOurs()
{
    return threadsWithOurs - (current.ours != EGL_NO_CONTEXT);
}

void HostContext::StepAside()
{
    // The record still holds the host's context here; filling it again would lose that.
    if (GetOurs())
        return;
    // Before the record is overwritten below: the count is corrected by what it says of ours.
    NoteOurs(nullptr);
    // Asked before another API is bound, as EGL answers for the one that is bound.
    const EGLContext context = eglGetCurrentContext();
    const EGLenum api = eglQueryAPI();
    eglBindAPI(EGL_OPENGL_API); // each thread begins with another one
    current = {.api = api};
    if (context != EGL_NO_CONTEXT) {
        current.context = context;
        current.display = eglGetCurrentDisplay();
        current.drawSurface = eglGetCurrentSurface(EGL_DRAW);
        current.readSurface = eglGetCurrentSurface(EGL_READ);
        return; // the next one takes its place
    }
    const Glx* const glx = Glx::Get();
    if (GLXContext const glxContext = glx ? glx->getContext() : nullptr) {
        current.glxContext = glxContext;
        current.glxDisplay = glx->getDisplay();
        current.glxDrawable = glx->getDrawable();
        current.glxReadDrawable = glx->getReadDrawable();
        glx->makeCurrent(current.glxDisplay, 0, 0, nullptr);
    }
}

void HostContext::NoteOurs(void* context)
{
    // Each comparison counts as 0 or 1: from none to one adds 1, from one to another adds 0, from
    // one to none takes 1 away.
    threadsWithOurs += (context != nullptr) - (current.ours != EGL_NO_CONTEXT);
    current.ours = context;
}

void* HostContext::GetOurs()
{
    // A noted context isn't enough: the host may have made its own current since.
    return current.ours != EGL_NO_CONTEXT && eglGetCurrentContext() == current.ours ? current.ours : nullptr;
}

void HostContext::Return()
{
    // If the host took over meanwhile, its context is current and must not be let go here.
    if (GetOurs())
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    NoteOurs(nullptr);
    // The record is emptied as it is read, so a second Return finds no context and no API to
    // restore.
    const Current host = std::exchange(current, {});
    if (host.context != EGL_NO_CONTEXT)
        eglMakeCurrent(host.display, host.drawSurface, host.readSurface, host.context);
    else if (host.glxContext)
        Glx::Get()->makeCurrent(host.glxDisplay, host.glxDrawable, host.glxReadDrawable, host.glxContext);
    if (host.api != EGL_NONE)
        eglBindAPI(host.api);
}

} // namespace QRTInternal
