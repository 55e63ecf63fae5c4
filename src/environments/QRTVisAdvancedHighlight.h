#pragma once

#include "environments/l_QRTVisAdvancedHighlight.h"
#include "system/QRTRef.h"

/// How a support highlights parts by an effect on the picture. Frames under way keep what they began with.
class QRTVisAdvancedHighlight : public QRTVizBaseIUnknown
{
public:
    static QRTVisAdvancedHighlight* Create(const QRTVisAdvancedHighlightData& data)
    {
        return new QRTVisAdvancedHighlight(data);
    }
    const QRTVisAdvancedHighlightData& GetData() const { return _data; }
    void SetData(const QRTVisAdvancedHighlightData& data)
    {
        _data = data;
        _letter = nullptr;
    }
    l_QRTVisAdvancedHighlight* GenerateLetter() ///< the letter of the next frame, which stays this object's
    {
        if (!_letter)
            _letter = QRTRef<l_QRTVisAdvancedHighlight>::Take(l_QRTVisAdvancedHighlight::Create(_data));
        return _letter.Get();
    }

private:
    explicit QRTVisAdvancedHighlight(const QRTVisAdvancedHighlightData& data) : _data(data) {}

    QRTVisAdvancedHighlightData _data;
    QRTRef<l_QRTVisAdvancedHighlight> _letter;
};
