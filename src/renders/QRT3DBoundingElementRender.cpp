/*
 * Runs the culling walk and notes on the way whether anything of the current group passes a test
 * or gets drawn. DrawRepresentation opens a group with a fresh _isSeen, the checks and draws set
 * it, and EndDrawRepresentation adds the sphere of a seen group and brings back the flag of the
 * group around it. The two calls must therefore pair up for each group. The sphere keeps growing
 * over several views, as BeginDraw doesn't reset it.
 */
#include "renders/QRT3DBoundingElementRender.h"

#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DRep.h"

namespace {

// Must answer the same at the start and the end of a representation, or the stack of flags gets
// out of step.
bool IsGroup(const QRTRep& rep)
{
    return rep.IsA3DRep() && rep.GetChildren();
}

} // namespace

// Hands the answer on unchanged, so the culling itself goes on as before.
int QRT3DBoundingElementRender::Note(int answer)
{
    _isSeen |= answer != 0;
    return answer;
}

int QRT3DBoundingElementRender::CountEntries() const
{
    int count = 0;
    for (int stream = 0; _displayList && stream < QRTStreamCount; ++stream)
        count += _displayList->GetNbElem(stream);
    return count;
}

void QRT3DBoundingElementRender::BeginDraw(QRTViewpoint& viewpoint, unsigned channel)
{
    QRTCullingRender::BeginDraw(viewpoint, channel);
    // Entries that are there already must not make the first leaf look seen.
    _entryCount = CountEntries();
}

int QRT3DBoundingElementRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    if (IsGroup(rep)) {
        _isOutsideSeen.push_back(_isSeen);
        _isSeen = false;
    }
    return QRTCullingRender::DrawRepresentation(rep, inside, state);
}

int QRT3DBoundingElementRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    if (IsGroup(rep)) {
        // A seen group doesn't mark its parent: if an outer group shows something only through an
        // inner one, the inner sphere alone is added.
        if (_isSeen) {
            QRT3DBoundingSphere sphere = static_cast<const QRT3DRep&>(rep).GetBoundingElement();
            sphere *= GetProduct();
            _sphere += sphere;
        }
        _isSeen = _isOutsideSeen.back();
        _isOutsideSeen.pop_back();
    } else if (const int count = CountEntries(); count != _entryCount) {
        // A leaf that changed the number of entries, say from 12 to 15, was drawn. The new number
        // is the base for the next leaf.
        _entryCount = count;
        _isSeen = true;
    }
    return QRTCullingRender::EndDrawRepresentation(rep, state);
}

void QRT3DBoundingElementRender::AddInstance(QRTRep* rep)
{
    _isSeen = true;
    QRTCullingRender::AddInstance(rep);
}

void QRT3DBoundingElementRender::DrawDynamicGP(QRTDynamicGP&)
{
    _isSeen = true;
}

int QRT3DBoundingElementRender::IsDrawable(float x, float y, float z)
{
    return Note(QRTCullingRender::IsDrawable(x, y, z));
}

int QRT3DBoundingElementRender::CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix* matrix, float tolerance)
{
    return Note(QRTCullingRender::CheckTriangleVersusBox(nine, matrix, tolerance));
}

int QRT3DBoundingElementRender::CheckTriangleStripVersusBox(const float* vertices, int length, const void* indices,
                                                            int indexType, const QRT4x4Matrix* matrix, float tolerance)
{
    return Note(QRTCullingRender::CheckTriangleStripVersusBox(vertices, length, indices, indexType, matrix, tolerance));
}

int QRT3DBoundingElementRender::CheckTriangleFanVersusBox(const float* vertices, int length, const void* indices,
                                                          int indexType, const QRT4x4Matrix* matrix, float tolerance)
{
    return Note(QRTCullingRender::CheckTriangleFanVersusBox(vertices, length, indices, indexType, matrix, tolerance));
}

int QRT3DBoundingElementRender::CheckPolylineVersusBox(const float* points, int count, int closed, const void* indices,
                                                       int indexType, int step, const QRT4x4Matrix* matrix,
                                                       float tolerance)
{
    return Note(
        QRTCullingRender::CheckPolylineVersusBox(points, count, closed, indices, indexType, step, matrix, tolerance));
}
