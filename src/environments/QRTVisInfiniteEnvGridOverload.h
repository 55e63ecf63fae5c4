#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

/// Shows a grid where the caller wants it, together with the present ambiance. What isn't set is as in the ground of that ambiance.
class QRTVisInfiniteEnvGridOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvGridOverload* Create(const QRTMathPointf& origin, const QRTMathDirectionf& normal,
                                                 const QRTMathDirectionf& direction, float radius, int keepsGround);

    void SetPosition(const QRTMathPointf& origin, const QRTMathDirectionf& normal, const QRTMathDirectionf& direction,
                     float radius);
    void SetRadius(float radius) { Change(_radius, radius); }
    void SetDeltaPosition(const QRTMathVector2Df& shift) { Change(_shift, shift); }
    void SetFaddingStrength(unsigned strength) { Change(_fadingStrength, strength & 15); }
    void SetRadialFadding(unsigned ratio) { Change(_radialFading, ratio & 127); }
    void SetClippingMode(unsigned on) { Change(_isClipped, (on & 1) != 0); }
    /// How many main lines there are, and how many lines between two of them.
    void SetGridStepNum(unsigned count, unsigned subCount);
    /// The distance of the main lines, and how many lines there are between two of them.
    void SetGridStepSize(float size, unsigned subCount);
    /// 1: the grid has a ground of its own.
    void SetGroundActivation(unsigned on) { Change(_hasGround, (on & 1) != 0); }
    void SetColor(const QRTVisColor& grid, const QRTVisColor& subGrid, const QRTVisColor& ground);
    void SetLineType(std::uint8_t grid, std::uint8_t subGrid) { Change(_lineTypes, Pair{grid, subGrid}); }
    void SetWidth(std::uint8_t grid, std::uint8_t subGrid) { Change(_widths, Pair{grid, subGrid}); }

    void RestoreGroundActivation() { Change(_hasGround, std::nullopt); }
    void RestoreFaddingStrenght() { Change(_fadingStrength, std::nullopt); }
    void RestoreRadialFadding() { Change(_radialFading, std::nullopt); }
    void RestoreClippingMode() { Change(_isClipped, std::nullopt); }
    void RestoreGridNum() { Change(_steps, std::nullopt); }
    void RestoreColor() { Change(_colors, std::nullopt); }
    void RestoreLineType() { Change(_lineTypes, std::nullopt); }
    void RestoreWidth() { Change(_widths, std::nullopt); }

protected:
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override;

private:
    struct Steps
    {
        float size; // 0: by count
        unsigned count, subCount;
    };
    struct Colors
    {
        QRTVisColor grid, subGrid, ground;
    };
    struct Pair
    {
        std::uint8_t grid, subGrid;
    };

    explicit QRTVisInfiniteEnvGridOverload(bool keepsGround) : _keepsGround(keepsGround) {}
    template <class Field, class Value>
    void Change(Field& field, const Value& value)
    {
        field = value;
        SetModify();
    }

    const bool _keepsGround;
    QRTMathPointf _origin;
    QRTMathDirectionf _normal, _direction;
    float _radius = 0;
    QRTMathVector2Df _shift{1, 0};
    std::optional<unsigned> _fadingStrength, _radialFading;
    std::optional<bool> _isClipped, _hasGround;
    std::optional<Steps> _steps;
    std::optional<Colors> _colors;
    std::optional<Pair> _lineTypes, _widths;
};
