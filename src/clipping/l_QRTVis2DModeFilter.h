#pragma once

#include "clipping/l_QRTVisFilter.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPlane.h"

/// What renders get of the filter for work in a plane: a rep is dimmed or left out by where it lies.
class l_QRTVis2DModeFilter : public l_QRTVisFilter
{
public:
    l_QRTVis2DModeFilter(const QRTMathPlane& plane, QRTVis2DModeType type) : _plane(plane), _type(type) {}

    const QRTMathPlane& GetPlane() const { return _plane; }
    QRTVis2DModeType GetType() const { return _type; }

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsFiltered(QRTRep& rep, QRTRepRender& render) override;
    void FilterRepresentation(QRTRep& rep, QRTRepRender& render) override;
    void EndFilterRepresentation(QRTRep& rep, QRTRepRender& render) override;
    HRESULT Publish(QRTVisPublisher& publisher) override;
    bool Concerns(const QRTRep& bag, const QRTRepRender& render) const override;

private:
    enum class Place { InPlane, Elsewhere, ChildrenDecide };

    Place Find(QRTRep& rep, const QRTRepRender& render) const;
    bool Dims(const QRTRepRender& render) const; ///< all but what lies in the plane
    bool Removes(const QRTRepRender& render) const;

    const QRTMathPlane _plane; // where the filter is pushed
    const QRTVis2DModeType _type;
};
