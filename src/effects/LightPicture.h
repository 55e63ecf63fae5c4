#pragma once

#include "renders/QRTDrawRender.h"

class QRT3DViewpoint;
class QRTFrameData;
class QRTSupport;
class l_QRTVisInfiniteEnvironment;

namespace QRTInternal {

/// A square picture of a frame's surfaces as a light sees them, or several side by side; every part counts, however small. It is
/// drawn into a buffer of its own, or where the picture of the support will be. As long as it lives, the support reads from it.
class LightPicture
{
public:
    LightPicture(QRTSupport& support, const QRTFrameData& frame, int size, ///< in pixels; may turn out smaller
                 int columns = 1, int rows = 1);
    ~LightPicture();
    LightPicture(const LightPicture&) = delete;
    LightPicture& operator=(const LightPicture&) = delete;

    int GetSize() const { return _size; } ///< of each
    bool Begin(); ///< empty now. False: nothing can be drawn
    void Draw(QRT3DViewpoint& view, QRTDrawRender::QRTRenderMode mode, l_QRTVisInfiniteEnvironment* environment);

private:
    void Prepare(QRTRender& render) const;

    QRTSupport& _support;
    const QRTFrameData& _frame;
    int _size;
    const int _columns, _rows;
    bool _isOffScreen, _hasContext = false;
};

} // namespace QRTInternal
