#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <vector>

class QRTViewpoint;

/// One more parent above the scenes of 3D viewpoints: it hears of every change there and notes which algorithms, by the
/// numbers that their support gives them, are out of date from then on. Those it doesn't watch are up to date.
class QRTUpdateWatcherRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTUpdateWatcherRep, QRT3DBagRep)
public:
    enum Mode : unsigned char { MainBags = 0, HighlightBags = 1 };

    QRTUpdateWatcherRep(const QRTList<QRTViewpoint>& viewpoints, unsigned char mode);

    void AddWatchedAlgo(int algorithm); ///< out of date at first
    unsigned char GetUpToDateFlag(unsigned algorithm) const;
    void SetUpToDateFlag(unsigned algorithm);

    void SetInvalid() override; ///< tells nobody
    void Destroy() override;    ///< the scenes stay

private:
    struct Watched
    {
        unsigned algorithm;
        bool isUpToDate;
    };
    std::vector<Watched> _watched;
};
