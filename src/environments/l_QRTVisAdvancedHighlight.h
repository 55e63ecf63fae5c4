#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisAdvancedHighlightData.h"

/// The highlight of a frame that is drawn as an effect on the picture.
class l_QRTVisAdvancedHighlight : public QRTVizBaseIUnknown
{
public:
    static l_QRTVisAdvancedHighlight* Create(const QRTVisAdvancedHighlightData& data)
    {
        return new l_QRTVisAdvancedHighlight(data);
    }
    const QRTVisAdvancedHighlightData& GetData() const { return _data; }
    void Activate(unsigned on) { _isActive = on; }
    int IsActive() const { return _isActive; }
    virtual void CleanAfterDraw() {}

private:
    explicit l_QRTVisAdvancedHighlight(const QRTVisAdvancedHighlightData& data) : _data(data) {}

    const QRTVisAdvancedHighlightData _data;
    unsigned _isActive = 0;
};
