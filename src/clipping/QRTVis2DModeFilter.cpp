#include "clipping/QRTVis2DModeFilter.h"

#include "clipping/l_QRTVis2DModeFilter.h"
#include "foundation/QRTRepRender.h"

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVis2DModeFilter* QRTVis2DModeFilter::Create(const QRTMathPlane& plane, QRTVis2DModeType type)
{
    auto* const filter = new QRTVis2DModeFilter;
    filter->Set(plane, type);
    return filter;
}

void QRTVis2DModeFilter::Set(const QRTMathPlane& plane, QRTVis2DModeType type)
{
    auto* const letter = new l_QRTVis2DModeFilter(plane, type);
    SetLetter(letter);
    letter->Release();
}

const QRTMathPlane& QRTVis2DModeFilter::GetPlane() const
{
    return static_cast<l_QRTVis2DModeFilter*>(GetLetter())->GetPlane();
}

void QRTVis2DModeFilter::SetPlane(const QRTMathPlane& plane)
{
    Set(plane, Get2DModeType());
}

QRTVis2DModeType QRTVis2DModeFilter::Get2DModeType() const
{
    return static_cast<l_QRTVis2DModeFilter*>(GetLetter())->GetType();
}

void QRTVis2DModeFilter::Set2DModeType(QRTVis2DModeType type)
{
    Set(GetPlane(), type);
}

// --- Its letter ------------------------------------------------------------------------------------------------------

void l_QRTVis2DModeFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (_type == QRT2DModeOff)
        return;
    render.Set2DMode(_type);
    l_QRTVisFilter::Push(render, stack);
}

void l_QRTVis2DModeFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (_type == QRT2DModeOff)
        return;
    render.Set2DMode(QRT2DModeOff);
    l_QRTVisFilter::Pop(render, stack);
}

HRESULT l_QRTVis2DModeFilter::Publish(QRTVisPublisher& publisher)
{
    return PublishName(publisher, "QRTVis2DModeFilter");
}
