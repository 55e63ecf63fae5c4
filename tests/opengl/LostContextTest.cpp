/*
 * Stands in for three EGL functions, so that a test can have the driver lose its contexts at will.
 * The wrappers pass calls on to the real library and note the contexts made; LoseAll marks these
 * as lost, after which binding one fails and the next error read names the loss. The test draws a
 * scene, loses the contexts twice, and expects the same pixels from supports old and new.
 */
#include "Boxes.h"
#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <EGL/egl.h>
#include <gtest/gtest.h>

#include <mutex>
#include <set>
#include <utility>
#include <vector>

#include <dlfcn.h>

// The card sleeps, or is reset: it refuses all contexts that there were. The driver asks through these functions here.

namespace {

std::mutex mutex;
// A handle stands in at most one of the two: LoseAll moves it from made to lost, and a new context
// that gets an old handle leaves lost again.
std::set<EGLContext> made, lost;
// Per thread, as EGL's own error is: set by the thread's last eglMakeCurrent, and cleared when
// eglGetError reports it.
thread_local bool isRefused = false;

template <class Function>
Function* FindNext(Function*, const char* name)
{
    // RTLD_NEXT skips the definitions here; an ordinary lookup could find the wrapper itself,
    // which would then call itself without end.
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

std::size_t LoseAll() ///< answers how many there were
{
    const std::lock_guard lock(mutex);
    const std::size_t count = made.size();
    // Leaves made empty, so the next call counts just the contexts made since; above 0 in the
    // test's second round means that new ones were made.
    lost.merge(made);
    return count;
}

} // namespace

extern "C" {
EGLContext eglCreateContext(EGLDisplay display, EGLConfig config, EGLContext partner, const EGLint* wanted)
{
    static const auto next = FindNext(&eglCreateContext, "eglCreateContext");
    const EGLContext context = next(display, config, partner, wanted);
    const std::lock_guard lock(mutex);
    if (context) {
        made.insert(context);
        lost.erase(context); // another one stood there
    }
    return context;
}

EGLBoolean eglMakeCurrent(EGLDisplay display, EGLSurface drawn, EGLSurface read, EGLContext context)
{
    static const auto next = FindNext(&eglMakeCurrent, "eglMakeCurrent");
    {
        const std::lock_guard lock(mutex);
        // Null never gets into lost, so unbinding still passes.
        isRefused = lost.contains(context);
    }
    return isRefused ? EGL_FALSE : next(display, drawn, read, context);
}

EGLint eglGetError()
{
    static const auto next = FindNext(&eglGetError, "eglGetError");
    return std::exchange(isRefused, false) ? EGL_CONTEXT_LOST : next();
}
}

/// Faces, edges, pictures on them and smooth pixels come back, in supports that there were and in new ones.
TEST(LostContexts, AreMadeAnew)
{
    constexpr int Width = 120, Height = 90;
    auto* const scene = new QRT3DBagRep;
    scene->AddChild(*Boxes::MakePackedBox());
    scene->AddChild(*Boxes::MakeCutOut({255, 0, 255}));
    const auto view = QRTMake<QRT3DViewpoint>();
    view->SetMain3DViewpoint(1);
    view->AddRep(scene);
    view->Set({10, -30, 20}, {-1, 3, -2}, {0, 0, 1});
    view->SetAngle(20);
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto makeSupport = [&] {
        QRTSupport like(Width, Height, nullptr);
        view->AddRef(); // for the support
        like.AddViewpoint(view.Get(), 1);
        like.SetBackgroundColor(0.2f, 0.3f, 0.4f);
        auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
        support->SetAntiAliasingMode(1);
        return support;
    };
    const auto draw = [&](QRTSupport& support) {
        support.Draw();
        const unsigned char* const pixels = image->GetPixelsToRead();
        // A copy, since the supports share one image and the next draw overwrites it.
        return std::vector(pixels, pixels + 3 * Width * Height);
    };
    const QRTRef<QRTSupport> first = makeSupport(), second = makeSupport();
    const std::vector<unsigned char> before = draw(*first);
    EXPECT_EQ(draw(*second), before);
    EXPECT_GT(std::set(before.begin(), before.end()).size(), 10u) << "there is something to see";
    // The second round also loses the contexts that replaced the first ones.
    for (int time = 0; time < 2; ++time) {
        EXPECT_GT(LoseAll(), 0u);
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_EQ(draw(*first), before) << frame;
        EXPECT_EQ(draw(*makeSupport()), before);
        EXPECT_EQ(draw(*second), before);
    }
    view->RemoveRep(scene);
    scene->Destroy();
}
