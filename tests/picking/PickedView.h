/*
 * Sets up what a picking test needs: a support, a camera that holds the reps, and one list of
 * hits. A point of the model is projected to its pixel, and a render built around that pixel draws
 * the camera's view and fills the list. All picks of a view share this list and hand it out by
 * reference, so a result has to be read or copied before the next pick.
 */
#pragma once

#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRender.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

/// Told in triangles alone, as a host's own primitive may be.
struct Roof : QRTDynamicGP
{
    void ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*) override
    {
        float left[] = {-5, -5, 0}, right[] = {5, -5, 0}, far[] = {0, 5, 0}, top[] = {0, 0, 5};
        render.ImmediateDrawTriangle(left, right, top);
        render.ImmediateDrawTriangle(right, far, top);
        render.ImmediateDrawTriangle(left, right, far);
    }
};

/// A view of 800 by 600 pixels that looks down at the origin from a height of 100, and picks in it.
class PickedView
{
public:
    static constexpr float Width = 800, Height = 600;

    explicit PickedView(QRTProjectionType projection = QRTPerspectiveProjection)
        : support(static_cast<int>(Width), static_cast<int>(Height), nullptr),
          camera(QRTMake<QRT3DViewpoint>(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1),
                                         QRTMathDirectionf(0, 1, 0), 1.f, 200.f, projection, 100.f))
    {
        camera->SetMain3DViewpoint(1);
    }
    ~PickedView()
    {
        // Removal shortens the list, so index 0 is the next rep until none is left. Each rep
        // leaves the camera before it is destroyed, or the camera would keep a pointer to it.
        while (!camera->GetRepList().IsEmpty()) {
            auto* const rep = static_cast<QRT3DRep*>(camera->GetRepList()[0]);
            camera->RemoveRep(rep);
            rep->Destroy();
        }
    }

    template <class Rep>
    Rep& Add(Rep* rep) ///< the view's from now on
    {
        camera->AddRep(rep);
        return *rep;
    }

    QRTMathPoint2Df GetPixel(const QRTMathPointf& point) const
    {
        QRTMathPoint2Df pixel;
        camera->ComputePixelFromModel(point, pixel, Width, Height, support.GetMMInSupportUnit(), support.GetRatioWH());
        return pixel;
    }

    // Half the window's side in pixels: 4 makes it 8 by 8.
    template <class Render = QRTPickingRender>
    QRTPickPathList& Pick(const QRTMathPointf& at, float half = 4)
    {
        const QRTMathPoint2Df pixel = GetPixel(at);
        return PickWith(Render(support, pixel.x, pixel.y, half, half, Reset()));
    }
    // Returns hits whatever the render was given, so a render built by the caller must write to
    // the list it gets from Reset().
    template <class Render>
    QRTPickPathList& PickWith(Render&& render)
    {
        ::list<QRTViewpoint> views;
        views.Append(camera.Get());
        render.Draw(views, 0, 0);
        return hits;
    }
    QRTPickPathList& Reset()
    {
        hits = QRTPickPathList();
        return hits;
    }

    QRTSupport support;
    QRTRef<QRT3DViewpoint> camera;
    QRTPickPathList hits;
};
