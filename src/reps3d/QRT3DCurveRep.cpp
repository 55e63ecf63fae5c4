/*
 * Keeps polylines and their sags in two vectors, which must stay equally long as an index means
 * the same level in both.
 */
#include "reps3d/QRT3DCurveRep.h"

#include "reps3d/ShapeDrawing.h"

void QRT3DCurveRep::AddWireframeLOD(int i, QRT3DPolylineGP* line, float sag)
{
    if (!line || i < 0)
        return;
    // With two levels, index 1 replaces the second one, while 2 and 7 both become 2 and append.
    const auto place = std::min<std::size_t>(i, _levels.size());
    if (place == _levels.size()) {
        _levels.emplace_back();
        _sags.push_back(sag);
    }
    _levels[place].reset(line);
    _sags[place] = sag;
}

void QRT3DCurveRep::GetWireframeLOD(int i, QRT3DPolylineGP*& line, float& sag) const
{
    const bool isHere = 0 <= i && i < static_cast<int>(_levels.size());
    line = isHere ? _levels[i].get() : nullptr;
    sag = isHere ? _sags[i] : 0;
}

void QRT3DCurveRep::DrawShading(QRTRender& render, int)
{
    if (!IsDrawableNow(render))
        return;
    const int count = static_cast<int>(_levels.size()),
              level = render.Get3DLODNumber(GetBoundingElement(), count, _sags.data());
    const QRTInternal::ShapeVisit visit;
    // A level outside the range draws nothing, as with an empty curve.
    if (0 <= level && level < count)
        QRTInternal::DrawShape(render, *this, _levels[level].get());
}
