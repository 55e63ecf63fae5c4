#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <vector>

class QRTViewpoint;

/// Hears of every change in the scenes of 3D viewpoints, as another group above them. It notes which algorithms of a support have
/// to work again. The support gives each algorithm a number.
class QRTUpdateWatcherRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTUpdateWatcherRep, QRT3DBagRep)
public:
    enum Mode : unsigned char { MainBags = 0, HighlightBags = 1 };

    QRTUpdateWatcherRep(const QRTList<QRTViewpoint>& viewpoints, unsigned char mode);

    void AddWatchedAlgo(int algorithm); ///< the algorithm has to work at first
    unsigned char GetUpToDateFlag(unsigned algorithm) const;
    void SetUpToDateFlag(unsigned algorithm);

    void SetInvalid() override; ///< notes the change
    void Destroy() override;    ///< doesn't end the scenes

private:
    struct Watched
    {
        unsigned algorithm;
        bool isUpToDate;
    };
    std::vector<Watched> _watched;
};
