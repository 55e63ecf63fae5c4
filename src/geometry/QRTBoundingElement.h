#pragma once

#include "basics/QRTVizBaseIUnknown.h"

class QRTStreamer;

/// Base of spheres and boxes round reps. It tells whether they end somewhere, and whether they must be measured again.
class QRTBoundingElement : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTBoundingElement, QRTVizBaseIUnknown)

public:
    int IsEmpty() const { return _extent == Nothing; }
    int IsInfinite() const { return _extent == Infinite; } ///< 1: all of it is without end
    /// 1: some of it is without end, and the rest has a size.
    int IsContain() const { return _extent == (Finite | Infinite); }
    int HasFinitePart() const { return (_extent & Finite) != 0; } ///< 1: something in it has a size
    int HasInfinitePart() const { return (_extent & Infinite) != 0; }
    int IsInvalid() const { return _invalid; }

    void SetEmpty() { SetExtent(Nothing); }
    void SetInfinite() { SetExtent(Infinite); }
    void SetInvalid() { _invalid = 1; }
    void SetValid() { _invalid = 0; }

    virtual void Stream(QRTStreamer& stream, int = 0) const;
    virtual void UnStream(QRTStreamer& stream);

protected:
    enum Extent { Nothing = 0, Finite = 1, Infinite = 2 }; // the last two may come together

    QRTBoundingElement() = default;
    explicit QRTBoundingElement(Extent extent) : _extent(extent) {}
    QRTBoundingElement(const QRTBoundingElement&) = default;
    QRTBoundingElement& operator=(const QRTBoundingElement&) = default;

    /// What either one reaches, and invalid when one of them is.
    void operator+=(const QRTBoundingElement& other)
    {
        _extent |= other._extent;
        _invalid |= other._invalid;
    }

private:
    void SetExtent(Extent extent)
    {
        _extent = extent;
        _invalid = 0;
    }

    // As wide and as signed as scene streams keep them.
    std::int32_t _extent : 3 = Nothing;
    std::int32_t _invalid : 2 = 0;
};
