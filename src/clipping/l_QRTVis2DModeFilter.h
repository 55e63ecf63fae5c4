#pragma once

#include "clipping/l_QRTVisFilter.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPlane.h"

class l_QRTVis2DModeFilter : public l_QRTVisFilter
{
public:
    l_QRTVis2DModeFilter(const QRTMathPlane& plane, QRTVis2DModeType type) : _plane(plane), _type(type) {}

    const QRTMathPlane& GetPlane() const { return _plane; }
    QRTVis2DModeType GetType() const { return _type; }

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsFiltered(QRTRep&, QRTRepRender&) override { return 0; }
    HRESULT Publish(QRTVisPublisher& publisher) override;
    bool Concerns(const QRTRep&, const QRTRepRender&) const override { return false; }

private:
    const QRTMathPlane _plane;
    const QRTVis2DModeType _type;
};
