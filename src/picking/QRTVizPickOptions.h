#pragma once

#include "picking/QRTPickOptions.h"

#include <memory>

class QRTEPickingAlgo;

/// The options for clicks in a window, and the algorithm that finds the parts.
class QRTVizPickOptions : public QRTPickOptions
{
public:
    QRTVizPickOptions();
    ~QRTVizPickOptions() override;

    void GetPickingAlgo(QRTEPickingAlgo*& algorithm) const { algorithm = _algorithm.get(); }
    void SetPickingAlgo(QRTEPickingAlgo* algorithm); ///< takes it over; null changes nothing

private:
    std::unique_ptr<QRTEPickingAlgo> _algorithm;
};
