#pragma once

#include "clipping/QRTVisFilter.h"

/// Gives all reps below it a view mode of their own. Only views with QRTViewMode::RepsDecide show it.
class QRTVisRepViewModeFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisRepViewModeFilter, RepViewMode)

public:
    static QRTVisRepViewModeFilter* Create(int mode);

    int SetRepViewMode(int mode); ///< answers the mode that it has now, without bits that exclude each other
    void GetRepViewMode(int& mode) const;

private:
    QRTVisRepViewModeFilter() = default;
};
