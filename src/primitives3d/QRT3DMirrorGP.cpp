/*
 * Hands the mirror straight to the render, without the planar face's checks.
 */
#include "primitives3d/QRT3DMirrorGP.h"

#include "foundation/QRTRender.h"

void QRT3DMirrorGP::Draw(QRTRender& render)
{
    render.Draw3DMirror(*this);
}
