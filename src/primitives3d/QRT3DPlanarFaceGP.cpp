/*
 * Streams and draws a flat face. Draw takes the index lists from the compact face, lets the render
 * test one vertex with the normal, and hands over the face only if that test passes or there is no
 * normal.
 */
#include "primitives3d/QRT3DPlanarFaceGP.h"

#include "foundation/QRTRender.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

void QRT3DPlanarFaceGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(GetCompactFace() ? QRTRecordTag::PlanarFace3D : QRTRecordTag::NoRecord);
    QRT3DFaceGP::Stream(streamer, 0);
}

void QRT3DPlanarFaceGP::Draw(QRTRender& render)
{
    QRTViz3DFace* const face = GetCompactFace();
    const QRTVizVertexBuffer* const buffer = GetVertexBuffer();
    if (!face || !buffer)
        return;
    void *triangles, *strips, *fans;
    unsigned triangleCount, stripCount, fanCount, indexType;
    unsigned *stripLengths, *fanLengths;
    face->Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, indexType, 0);
    // Any vertex will do for the test, since all lie in one plane, so the first list that isn't
    // empty serves.
    const void* const indices = triangleCount ? triangles : stripCount ? strips : fanCount ? fans : nullptr;
    if (!indices)
        return;
    if (const float* const normal = face->GetNormal()) {
        const QRTInternal::PackedIndices first{const_cast<void*>(indices), indexType, 1};
        // Packed indices count vertices, the others count floats: a packed 5 begins at float 15,
        // an unpacked 15 at the same place.
        const unsigned place = first.Get(0) * (face->IsPacked() ? 3 : 1);
        if (!render.IsSeen(buffer->GetVertices() + place, normal))
            return;
    }
    TellStorageIsUsed(render);
    render.Draw3DPlanarFace(*this);
}
