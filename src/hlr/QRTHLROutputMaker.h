#pragma once

#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPlane.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

class QRT2DBoundingBox;
class QRT3DBagRep;
class QRT3DCustomRep;
class QRT3DFilterBagRep;
class QRT3DRep;
class QRT4x4Matrix;
class QRTGraphicAttributeSet;
class QRTGraphicPrimitive;
class QRTHLRDisplayList;
class QRTVisFilter;

/// Takes the lines that an engine has found. The first number of the create operations tells to which part they belong: it is the
/// part's index in the display list. Parts of which no line is seen have no result. Points are copied.
class QRTHLROutputMaker
{
public:
    QRTHLROutputMaker() = default;
    QRTHLROutputMaker(const QRTHLROutputMaker&) = delete;
    QRTHLROutputMaker& operator=(const QRTHLROutputMaker&) = delete;
    virtual ~QRTHLROutputMaker() = default;

    /// `kind` tells how points are joined. 0: in pairs, 1: one after the other, 2: the last one also to the first.
    virtual void CreateOutputVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute,
                                     int kind, TessFlag status) = 0;
    virtual void CreateOutput2DVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute,
                                       const QRTMathPlane& plane, int kind, TessFlag status) = 0;
    virtual void CreateOutputNurbs(int, int order, const float* controlPoints, int controlCount, const float* knots,
                                   int knotCount, float start, float end, const float* weights,
                                   const float* bezierKnots, int bezierCount, const QRTMathPlane& plane,
                                   const QRTGraphicAttributeSet& attribute) = 0;
    /// The rep is shown as in other views.
    virtual void AddNonHandledRep(QRT3DRep* rep, const QRT4x4Matrix* position) = 0;
    virtual void AddNonHandledRep(int instance) = 0;
    virtual void StartNewResult() = 0; ///< what is created until StopCurrentResult belongs together
    virtual void StopCurrentResult() = 0;
    virtual void ActivateFilterOnCurrentResult(QRTVisFilter* filter) = 0;

    /// True: the engine is to call AddCutFace, for hatches and thick borders of sections. It does so before it hands over lines.
    virtual bool WantsCutFaces() const { return false; }
    /// Adds the face where a plane cuts one of the part's solids. The normal of the plane points into the part. The face comes
    /// whole, also where other parts hide it; only cuts with inner corners may divide it. All contours are closed, and the face
    /// is what an odd number of them surrounds; `sizes` counts the points of each. A solid that only touches the plane, as half a
    /// housing does in the parting plane, isn't cut.
    virtual void AddCutFace(int instance, const QRTMathPlane& plane, int contours, const int* sizes,
                            const float* points);

    void SetDisplayList(QRTHLRDisplayList* list) { _displayList = list; }
    /// The origin of lines in space: their points are relative to it, so that floats hold them exactly even kilometres from the
    /// scene's own origin.
    void SetOrigin(const QRTMathPointf& origin) { _origin = origin; }
    const QRTMathPointf& GetOrigin() const { return _origin; }
    /// Where the dashes of the next open line in space begin. That may be before its first point: the pattern goes on from there.
    void SetStartOfDashes(const QRTMathPointf& start) { _startOfDashes = start; }

protected:
    QRTHLRDisplayList* _displayList = nullptr; // not its own
    QRTMathPointf _origin;
    std::optional<QRTMathPointf> _startOfDashes;
};

/// Makes reps of the lines, below two bags of the caller. The reps of a result know their bounds once it has stopped.
class QRTHLRVisuOutputMaker : public QRTHLROutputMaker
{
public:
    void SetAssociatedHandledRep(QRT3DBagRep* bag) { _handled = bag; }
    /// Reps of the scene hang below this bag: empty it before it ends.
    void SetAssociatedNotHandledRep(QRT3DBagRep* bag) { _notHandled = bag; }

    void CreateOutputVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute, int kind,
                             TessFlag status) override;
    void CreateOutput2DVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute,
                               const QRTMathPlane& plane, int kind, TessFlag status) override;
    void CreateOutputNurbs(int, int order, const float* controlPoints, int controlCount, const float* knots,
                           int knotCount, float start, float end, const float* weights, const float* bezierKnots,
                           int bezierCount, const QRTMathPlane& plane,
                           const QRTGraphicAttributeSet& attribute) override;
    void AddNonHandledRep(QRT3DRep* rep, const QRT4x4Matrix* position) override;
    void AddNonHandledRep(int instance) override;
    void StartNewResult() override;
    void StopCurrentResult() override;
    void ActivateFilterOnCurrentResult(QRTVisFilter* filter) override;

protected:
    void AddLines(QRT3DCustomRep& lines, QRT3DBagRep& bag) const; ///< from the origin
    void LeaveResult();                                           ///< its lines in space have no bounds yet

private:
    void AddFlat(QRTGraphicPrimitive* primitive, const QRT2DBoundingBox& bounds,
                 const QRTGraphicAttributeSet& attribute, const QRTMathPlane& plane);

    QRT3DBagRep *_handled = nullptr, *_notHandled = nullptr;
    QRT3DFilterBagRep* _result = nullptr; // open now
    QRT3DCustomRep* _lines = nullptr;     // of it
};
