/*
 * Sets up a small offscreen context through EGL or GLX, makes it current on the calling thread and
 * gives it a viewport that is easy to recognise. The constructors do the work and leave their
 * handles empty when a step fails; Make then asks IsCurrent and hands out a painter only if its
 * context really became current. Afterwards IsCurrent tells whether context and surface are still
 * bound, and HasItsState whether the viewport and the framebuffer binding are as they were left.
 */
#include "HostPainter.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/glx.h>

#include <algorithm>

namespace {

// Four different numbers, so that swapped components show up. A new context on the 16 by 16
// surface would start with 0, 0, 16, 16 instead.
constexpr int Viewport[] = {1, 2, 3, 4};

class EglPainter : public HostPainter
{
public:
    EglPainter() : _display(eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr))
    {
        const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_NONE};
        const EGLint size[] = {EGL_WIDTH, 16, EGL_HEIGHT, 16, EGL_NONE};
        const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
        EGLConfig configuration;
        EGLint count = 0;
        eglBindAPI(EGL_OPENGL_ES_API);
        if (eglInitialize(_display, nullptr, nullptr) && eglChooseConfig(_display, wanted, &configuration, 1, &count) &&
            count == 1) {
            _surface = eglCreatePbufferSurface(_display, configuration, size);
            _context = eglCreateContext(_display, configuration, EGL_NO_CONTEXT, version);
            eglMakeCurrent(_display, _surface, _surface, _context);
            SetState();
        }
    }
    ~EglPainter() override
    {
        // The context is released while OpenGL ES is still the bound API, because eglMakeCurrent
        // acts on the current context of the bound API. The API is switched only afterwards.
        eglMakeCurrent(_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(_display, _context);
        eglDestroySurface(_display, _surface);
        eglBindAPI(EGL_OPENGL_API);
    }
    bool IsCurrent() const override
    {
        // The first test matters after a failed construction: with nothing current, EGL_NO_CONTEXT
        // and EGL_NO_SURFACE would equal the empty members.
        return _context && eglGetCurrentContext() == _context && eglGetCurrentSurface(EGL_DRAW) == _surface &&
               eglQueryAPI() == EGL_OPENGL_ES_API;
    }

private:
    EGLDisplay _display;
    EGLSurface _surface = EGL_NO_SURFACE;
    EGLContext _context = EGL_NO_CONTEXT;
};

class GlxPainter : public HostPainter
{
public:
    explicit GlxPainter(Display* display) : _display(display)
    {
        const int wanted[] = {GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_RENDER_TYPE, GLX_RGBA_BIT, 0};
        const int size[] = {GLX_PBUFFER_WIDTH, 16, GLX_PBUFFER_HEIGHT, 16, 0};
        int count = 0;
        GLXFBConfig* const found = glXChooseFBConfig(display, DefaultScreen(display), wanted, &count);
        if (count) {
            _buffer = glXCreatePbuffer(display, found[0], size);
            _context = glXCreateNewContext(display, found[0], GLX_RGBA_TYPE, nullptr, 1);
            glXMakeContextCurrent(display, _buffer, _buffer, _context);
            SetState();
        }
        XFree(found);
    }
    ~GlxPainter() override
    {
        glXMakeContextCurrent(_display, 0, 0, nullptr);
        glXDestroyContext(_display, _context);
        glXDestroyPbuffer(_display, _buffer);
        // The painter owns the connection that Make opened. It is closed last, as the calls above
        // still need it.
        XCloseDisplay(_display);
    }
    bool IsCurrent() const override
    {
        return _context && glXGetCurrentContext() == _context && glXGetCurrentDrawable() == _buffer &&
               glXGetCurrentReadDrawable() == _buffer;
    }

private:
    Display* const _display;
    GLXPbuffer _buffer = 0;
    GLXContext _context = nullptr;
};

} // namespace

std::unique_ptr<HostPainter> HostPainter::Make(Way way)
{
    std::unique_ptr<HostPainter> painter;
    if (way == Way::Egl)
        painter = std::make_unique<EglPainter>();
    else if (Display* const display = XOpenDisplay(nullptr))
        painter = std::make_unique<GlxPainter>(display);
    // A constructor can't return a failure, so it is recognised here by what is current.
    if (painter && !painter->IsCurrent())
        painter.reset();
    return painter;
}

void HostPainter::SetState()
{
    glViewport(Viewport[0], Viewport[1], Viewport[2], Viewport[3]);
}

bool HostPainter::HasItsState() const
{
    // Zeros differ from the expected viewport, so a query that writes nothing counts as a changed
    // state.
    int viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    int buffer = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &buffer);
    return std::equal(viewport, viewport + 4, Viewport) && buffer == 0;
}
