#pragma once

#include <cstdint>

/// A full list has all streams, a reduced one only those of 2D views.
enum DisplayListType : std::int32_t { QRTFullDisplayList, QRTReducedDisplayList };

/// What a frame draws of one view.
class QRTDisplayList
{
public:
    explicit QRTDisplayList(DisplayListType type = QRTFullDisplayList) : _type(type) {}
    QRTDisplayList(const QRTDisplayList&) = delete;
    QRTDisplayList& operator=(const QRTDisplayList&) = delete;

    void Reset() {}
    DisplayListType GetDisplayListType() const { return _type; }

private:
    DisplayListType _type;
};
