/*
 * Puts a grid with a given position into the data of an ambiance. The setters store their values,
 * and Overload later writes them into the plane that GetGridPlane gives. Position and radius are
 * written each time; what is optional is written only if it was set, with clipping as the
 * exception.
 */
#include "environments/QRTVisInfiniteEnvGridOverload.h"

#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"

#include <cmath>

// Used as a mask of the low twelve bits: 4095 stays 4095, 4096 becomes 0 and 5000 becomes 904.
static constexpr unsigned MostLines = 4095;

QRTVisInfiniteEnvGridOverload* QRTVisInfiniteEnvGridOverload::Create(const QRTMathPointf& origin,
                                                                     const QRTMathDirectionf& normal,
                                                                     const QRTMathDirectionf& direction, float radius,
                                                                     int keepsGround)
{
    auto* const overload = new QRTVisInfiniteEnvGridOverload(keepsGround != 0);
    overload->SetPosition(origin, normal, direction, radius);
    return overload;
}

void QRTVisInfiniteEnvGridOverload::SetPosition(const QRTMathPointf& origin, const QRTMathDirectionf& normal,
                                                const QRTMathDirectionf& direction, float radius)
{
    _origin = origin;
    _normal = normal;
    _direction = direction;
    _radius = radius;
    SetModify();
}

void QRTVisInfiniteEnvGridOverload::SetGridStepNum(unsigned count, unsigned subCount)
{
    // A size of 0 goes with a count here, and a count of 0 with a size in SetGridStepSize. Both
    // fill the same record, so the later call replaces the earlier one.
    Change(_steps, Steps{0, count & MostLines, subCount & MostLines});
}

void QRTVisInfiniteEnvGridOverload::SetGridStepSize(float size, unsigned subCount)
{
    // The sign is dropped: -2.5 gives steps of 2.5.
    Change(_steps, Steps{std::abs(size), 0, subCount & MostLines});
}

void QRTVisInfiniteEnvGridOverload::SetColor(const QRTVisColor& grid, const QRTVisColor& subGrid,
                                             const QRTVisColor& ground)
{
    Change(_colors, Colors{grid, subGrid, ground});
}

void QRTVisInfiniteEnvGridOverload::Overload(QRTVisInfiniteEnvironmentExtendedData& data) const
{
    QRTVisPlaneEnvExtendedData& plane = data.GetGridPlane();
    // This comes before `_hasGround` is applied, so an explicit choice wins if the grid lies in
    // this same plane.
    if (!_keepsGround)
        data.plane._groundActivation = 0;
    plane._positionMode = QRTVisPlaneEnvData::QRTVisPositionManualWithZBuffer;
    plane._origin = _origin;
    plane._baseRadius = _radius;
    plane._normal = _normal;
    plane._direction = _direction;
    plane._backgroundGeneration = plane._lightColorActivation = 0;
    plane._backFaceActivation = plane._gridActivation = 1;
    plane.gridShift = _shift;
    // Unlike the fading values below, which keep those of the plane, clipping is switched off when
    // it wasn't set.
    plane.isClipped = _isClipped.value_or(false);
    // value_or takes a reference, which can't bind to a bit-field; the copy made by `unsigned{}`
    // works for one too.
    plane._fadingStrength = _fadingStrength.value_or(unsigned{plane._fadingStrength});
    plane._radialRatioFading = _radialFading.value_or(unsigned{plane._radialRatioFading});
    if (_steps) {
        plane._gridNum = _steps->count;
        plane._subGridNum = _steps->subCount;
        plane.gridStep = _steps->size;
    }
    if (_hasGround)
        plane._groundActivation = *_hasGround;
    if (_colors) {
        // The colour mode changes only along with the colours, so without them the plane keeps its
        // own mode.
        plane._colorMode = QRTVisPlaneEnvData::QRTVisBiColorManual;
        plane._gridCol = _colors->grid;
        plane._subGridCol = _colors->subGrid;
        plane._color = _colors->ground;
    }
    if (_widths) {
        plane.gridWidth = _widths->grid;
        plane.subGridWidth = _widths->subGrid;
    }
    if (_lineTypes) {
        plane.gridLineType = _lineTypes->grid;
        plane.subGridLineType = _lineTypes->subGrid;
    }
}
