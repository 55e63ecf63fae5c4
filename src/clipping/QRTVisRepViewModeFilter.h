#pragma once

#include "clipping/QRTVisFilter.h"

/// Has the reps below it drawn in a view mode of their own, in views whose mode has QRTViewMode::RepsDecide.
class QRTVisRepViewModeFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisRepViewModeFilter, RepViewMode)

public:
    static QRTVisRepViewModeFilter* Create(int mode);

    int SetRepViewMode(int mode); ///< answers the mode that is kept: bits that exclude each other are sorted out
    void GetRepViewMode(int& mode) const;

private:
    QRTVisRepViewModeFilter() = default;
};
