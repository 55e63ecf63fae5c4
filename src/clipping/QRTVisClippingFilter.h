#pragma once

#include "clipping/QRTVisFilter.h"

struct QRTVisClippingPlanes;

/// Cuts away what lies behind planes: each has a point, a normal into the kept side, and two numbers that the library only
/// hands on. There are six at most. Solids are closed there, each in the colour that most of its surface has, so that one sees
/// through the cut face of a glass part; a texture gives its mean colour. Where two overlap the slimmer one lies on top, as a shaft in its wheel. Where
/// faces show or hide what lies behind them, views with lines have one where a part ends at the cut: `Shading` with `Edges` or
/// `Outlines`, `HidingFaces` and `WithoutHidden`. Wire frames and edges alone have none: lines just end there.
/// Clicks reach 0.005 over a plane, a twentieth of a pixel at most, so that they find what lies on it, but for faces of solids
/// that it takes away. On the face of a cut they name the body, none of its faces.
/// The planes move with the bag that has the filter: they stand in the frame of its parts.
///
///     const float point[] = {0, 0, 50}, kept[] = {0, 0, -1};
///     const int unused = 0;
///     QRTVisClippingFilter* const cut = QRTVisClippingFilter::Create(1, point, kept, &unused);
///     assembly->AddFilter(cut); // a QRT3DFilterBagRep: its parts are cut at a height of 50
class QRTVisClippingFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisClippingFilter, Clipping)

public:
    static QRTVisClippingFilter* Create(int count, const float* points, const float* normals, const int* values,
                                        const int* secondValues = nullptr);

    void SetClippingPlane(int count, const float* points, const float* normals, const int* values,
                          const int* secondValues = nullptr);

    /// What it gives lasts until the next change; null: not wanted.
    void GetClippingPlane(int* count, const float** points, const float** normals, const int** values,
                          const int** secondValues = nullptr) const;

private:
    QRTVisClippingFilter() = default;
    const QRTVisClippingPlanes& GetPlanes() const;
};
