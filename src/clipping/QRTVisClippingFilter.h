#pragma once

#include "clipping/QRTVisFilter.h"

struct QRTVisClippingPlanes;

/// A section by up to six planes. Each has a point, and a normal that points to the side that is kept. The planes stand in the
/// coordinates of the parts below the bag that has the filter, and move with that bag.
///
/// Solids are closed where a plane cuts them. The face of the cut has the colour that most of the solid's surface has, or the mean
/// colour of its texture; that of a glass part is transparent. Where two solids overlap, the slimmer one is seen, as a shaft in its
/// wheel. Views with faces and lines draw a line round the face of a cut. In wire frames, and in views that show edges alone, lines
/// just end at the plane.
///
/// A click on the face of a cut names the body, but none of its faces. Clicks also find what lies in the plane itself.
///
///     const float point[] = {0, 0, 50}, kept[] = {0, 0, -1};
///     const int unused = 0;
///     QRTVisClippingFilter* const cut = QRTVisClippingFilter::Create(1, point, kept, &unused);
///     assembly->AddFilter(cut); // a QRT3DFilterBagRep: its parts are cut at a height of 50
///     cut->Release();           // unless you keep it, to move it or to take it out
class QRTVisClippingFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisClippingFilter, Clipping)

public:
    static QRTVisClippingFilter* Create(int count, const float* points, const float* normals, const int* values,
                                        const int* secondValues = nullptr);

    /// The library doesn't use `values` and `secondValues`. It only keeps one of each for every plane.
    void SetClippingPlane(int count, const float* points, const float* normals, const int* values,
                          const int* secondValues = nullptr);

    /// The arrays stay valid until the planes change. Pass null for what you don't want to know.
    void GetClippingPlane(int* count, const float** points, const float** normals, const int** values,
                          const int** secondValues = nullptr) const;

private:
    QRTVisClippingFilter() = default;
    const QRTVisClippingPlanes& GetPlanes() const;
};
