/*
 * Declares a cutting letter that holds its planes by value and overrides how it is pushed,
 * streamed and published, and how it judges polygons.
 */
#pragma once

#include "clipping/CuttingLetter.h"
#include "clipping/QRTVisClippingPlanes.h"

/// What renders get of a filter that cuts by planes.
class l_QRTVisClippingFilter : public CuttingLetter
{
public:
    explicit l_QRTVisClippingFilter(const QRTVisClippingPlanes& planes = {});

    // The reference points into the letter, so it holds only as long as the letter lives.
    const QRTVisClippingPlanes& GetPlanes() const { return _planes; }

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList& replacement, QRTRepRender& render) override;
    HRESULT Publish(QRTVisPublisher& publisher) override;
    HRESULT Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

private:
    void SetPlanes();

    QRTVisClippingPlanes _planes;
};
