#pragma once

/// The options for clicks in a window.
class QRTPickOptions
{
public:
    QRTPickOptions() = default;
    virtual ~QRTPickOptions() = default;

    void GetSimplePickWindowSize(int& pixels) const; ///< as the settings tell it
    void SetSimplePickWindowSize(int) {}

    /// Which pieces of a primitive are hits of their own. 1: marks, 2: segments, 4: triangles; the numbers can be added. In
    /// drawings segments always are.
    void GetSubSubElementsModeForSimplePick(int& mode) const { mode = _subSubElements; }
    void SetSubSubElementsModeForSimplePick(int mode) { _subSubElements = mode; }

private:
    QRTPickOptions(const QRTPickOptions&) = default;
    QRTPickOptions& operator=(const QRTPickOptions&) = default;

    int _subSubElements = 0;
};
