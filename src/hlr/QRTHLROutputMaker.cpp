/*
 * Turns the lines that an engine finds into reps below the bags of the caller. StartNewResult
 * hangs a filter bag, with one rep for lines in space, in the handled bag. The create operations
 * fill it until StopCurrentResult measures the lines in space and forgets the pointers; without an
 * open result they do nothing. Flat lines and curves get a rep of their own, placed on their
 * plane. Reps that aren't turned into lines go to the other bag, whether a result is open or not.
 */
#include "hlr/QRTHLROutputMaker.h"

#include "geometry/CreateBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "hlr/QRTHLRDisplayList.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps2d/PointBox.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"

#include <vector>

namespace {

// Tells primitives to copy their points, so the engine may reuse its buffers after a create call.
constexpr int Copy = 1;

// Encloses the points of all lines in one sphere. The cast holds because CreateOutputVectors puts
// only QRT3DLineGP into this rep. The sphere is relative to the origin, as the points are: the
// matrix that moves them lies on a bag above the rep.
QRT3DBoundingSphere Measure(const QRT3DCustomRep& lines)
{
    std::vector<float> all;
    for (int i = 0; i < lines.GetGPSize(); ++i) {
        const auto& line = static_cast<const QRT3DLineGP&>(*lines.GetGP(i));
        all.insert(all.end(), line.GetPoints(), line.GetPoints() + 3 * std::size_t(line.GetNbPoints()));
    }
    if (all.empty())
        return {};
    float center[3], radius;
    CreateBoundingSphere(center, &radius, all.data(), static_cast<int>(all.size()), 0);
    return {QRTMathPointf(center), radius, 0};
}

} // namespace

void QRTHLROutputMaker::AddCutFace(int, const QRTMathPlane&, int, const int*, const float*) {}

void QRTHLRVisuOutputMaker::StartNewResult()
{
    if (!_handled)
        return;
    _result = QRT3DFilterBagRep::CreateRep();
    _lines = QRT3DCustomRep::CreateRep();
    AddLines(*_lines, *_result);
    _handled->AddChild(*_result);
}

void QRTHLRVisuOutputMaker::AddLines(QRT3DCustomRep& lines, QRT3DBagRep& bag) const
{
    // The origin is read when a result starts, so a later SetOrigin doesn't move the open one.
    // With the origin (1000, 0, 0) a point told as (1, 2, 3) appears at (1001, 2, 3).
    if (_origin == QRTMathPointf()) {
        bag.AddChild(lines);
        return;
    }
    QRT3DBagRep* const placed = QRT3DBagRep::CreateRep();
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(_origin)));
    placed->AddChild(lines);
    bag.AddChild(*placed);
}

void QRTHLRVisuOutputMaker::StopCurrentResult()
{
    // Measured only here, when all lines have come. There is no rep if StartNewResult had no bag
    // to fill.
    if (_lines)
        _lines->SetBoundingElement(Measure(*_lines));
    LeaveResult();
}

void QRTHLRVisuOutputMaker::LeaveResult()
{
    _result = nullptr;
    _lines = nullptr;
}

void QRTHLRVisuOutputMaker::ActivateFilterOnCurrentResult(QRTVisFilter* filter)
{
    if (_result)
        _result->AddFilter(filter);
}

void QRTHLRVisuOutputMaker::CreateOutputVectors(int, int count, const float* points,
                                                const QRTGraphicAttributeSet& attribute, int kind, TessFlag status)
{
    if (!_lines)
        return;
    auto* const line = new QRT3DLineGP(points, count, Copy, kind);
    line->SetTessStatus(status);
    _lines->AddGP(line, attribute);
}

void QRTHLRVisuOutputMaker::CreateOutput2DVectors(int, int count, const float* points,
                                                  const QRTGraphicAttributeSet& attribute, const QRTMathPlane& plane,
                                                  int kind, TessFlag status)
{
    if (!_result)
        return;
    auto* const line = new QRT2DLineGP(points, count, Copy, kind);
    line->SetTessStatus(status);
    AddFlat(line, QRTInternal::GetPointBox(points, count), attribute, plane);
}

void QRTHLRVisuOutputMaker::CreateOutputNurbs(int, int order, const float* controlPoints, int controlCount,
                                              const float* knots, int knotCount, float start, float end,
                                              const float* weights, const float* bezierKnots, int bezierCount,
                                              const QRTMathPlane& plane, const QRTGraphicAttributeSet& attribute)
{
    if (!_result)
        return;
    auto* const curve =
        new QRT2DNurbsGP(order, controlPoints, controlCount, knots, knotCount, start, end, weights, Copy);
    if (bezierKnots && bezierCount)
        curve->SetBezierKnots(bezierKnots, bezierCount);
    // With positive weights a curve stays within the hull of its control points, so their box
    // encloses it, though often not tightly.
    AddFlat(curve, QRTInternal::GetPointBox(controlPoints, controlCount), attribute, plane);
}

void QRTHLRVisuOutputMaker::AddFlat(QRTGraphicPrimitive* primitive, const QRT2DBoundingBox& bounds,
                                    const QRTGraphicAttributeSet& attribute, const QRTMathPlane& plane)
{
    auto* const flat = new QRT2DCustomRep(primitive, attribute);
    flat->SetBoundingElement(bounds);
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*flat);
    // A point (u, v) lands at the plane's origin + u * first direction + v * second direction.
    // This hangs in the result itself, not below the bag with the matrix, so _origin isn't added.
    _result->AddChild(*QRT2DTo3DRep::CreateRep(drawing, QRTMathPointf(plane.GetOrigin()),
                                               QRTMathDirectionf(plane.GetFirstDirection()),
                                               QRTMathDirectionf(plane.GetSecondDirection()), QRT2DTo3DRep::Fixed));
}

void QRTHLRVisuOutputMaker::AddNonHandledRep(QRT3DRep* rep, const QRT4x4Matrix* position)
{
    if (!_notHandled || !rep)
        return;
    // The matrix goes on a bag of its own, since the rep belongs to the scene and a matrix set on
    // it would move it there too.
    auto* const placed = new QRT3DBagRep;
    if (position)
        placed->SetMatrix(*position);
    placed->AddChild(*rep);
    _notHandled->AddChild(*placed);
}

void QRTHLRVisuOutputMaker::AddNonHandledRep(int instance)
{
    // With 3 instances only 0 to 2 pass. The test for negative numbers must come before the casts
    // to unsigned.
    if (!_displayList || instance < 0 || static_cast<unsigned>(instance) >= _displayList->NbInstances())
        return;
    QRTRep* const rep = _displayList->GetInstanceRep(static_cast<unsigned>(instance));
    if (rep->IsA3DRep())
        AddNonHandledRep(static_cast<QRT3DRep*>(rep),
                         &_displayList->GetInstancePosition(static_cast<unsigned>(instance)));
}
