#pragma once

#include "foundation/QRTRepRender.h"

class QRTPickPathList;

/// Finds what lies under a window of a view: it is walked over the scene like a render that draws.
class QRTPickingRender : public QRTRepRender
{
    QRTDeclareClass(QRTPickingRender, QRTRepRender)
public:
    QRTPickingRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                     QRTPickPathList& list);
    ~QRTPickingRender() override;

    // The creator's options, before the walk
    void StopAfterFirstPick(int on) { _stopsAfterFirst = on; }
    void SetSubSubElementsMode(int mode) { _subSubElements = mode; }
    void UsePickingWindowSizeForFaces(int on) { _usesWindowForFaces = on; }

protected:
    struct Window // in pixels
    {
        float x, halfWidth, y, halfHeight;
    };
    QRTPickPathList& _list;
    Window _window;
    int _subSubElements = 0, _stopsAfterFirst = 0, _usesWindowForFaces = 0;
};
