#pragma once

#include "clipping/QRTVisFilter.h"

/// Shows, hides or dims parts by their place in the model.
class QRTVisContextFilter : public QRTVisFilter
{
public:
    int IsATypeOfFilter(unsigned type) const override { return type == Context || QRTVisFilter::IsATypeOfFilter(type); }
    static unsigned GetFilterType() { return _sQRTVisContextFilterType; }
    static constexpr unsigned _sQRTVisContextFilterType = Context;
};
