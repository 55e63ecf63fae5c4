/*
 * Walks through a rep with culling, size limits and matrices switched off, so that derived classes
 * get its primitives whatever the view.
 */
#pragma once

#include "foundation/QRTDynamicGP.h"
#include "looks/ViewModes.h"
#include "renders/UnculledRender.h"

namespace QRTInternal {

/// Gets all primitives of a rep at their finest, wherever they lie, in one and the same order.
class LeafReader : public UnculledRender
{
public:
    using UnculledRender::DrawPrimitiveSet;
    using UnculledRender::IsInside;

    int IsInside(const QRT2DBoundingBox&) override { return 1; }
    int IsInside(const QRT3DBoundingSphere&) override { return 1; }
    int IsToSmall(const QRT2DBoundingBox&) override { return 0; }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    void PushReference() override {}
    void PopReference() override {}
    // No matrix is kept, so primitives arrive in their own coordinates, not in those of the scene.
    QRTRender* PushMatrix(const QRT3x3Matrix&) override { return this; }
    QRTRender* PushMatrix(const QRT4x4Matrix&) override { return this; }
    void PopMatrix(QRTRender*) override {}
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override { DrawPrimitiveSet(set, nullptr, nullptr); }
    void DrawDynamicGP(QRTDynamicGP& primitive) override { primitive.ImmediateDraw(*this, nullptr, nullptr); }

protected:
    explicit LeafReader(const QRTSupport& support) : UnculledRender(support)
    {
        constexpr int All = -1;
        // All bits go off first, so that Shading is the only mode left, whatever the base class
        // had set.
        SetViewMode(All, 0);
        SetViewMode(Shading, 1);
    }
};

} // namespace QRTInternal
