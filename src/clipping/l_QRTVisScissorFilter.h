#pragma once

#include "clipping/CuttingLetter.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "system/QRTRef.h"

class l_QRTVisClippingSectionsFilter;

/// A polygon in a plane, and what lies over and under it.
class l_QRTVisScissorFilter : public CuttingLetter
{
public:
    l_QRTVisScissorFilter();
    l_QRTVisScissorFilter(int count, const float* points, const QRT4x4Matrix& frame,
                          const QRTGraphicAttributeSet& look);
    ~l_QRTVisScissorFilter() override;

    int GetCount() const;
    const float* GetPoints() const { return _polygon.empty() ? nullptr : _polygon.data() + 1; }
    const QRT4x4Matrix& GetFrame() const { return _frame; }
    const QRTGraphicAttributeSet& GetLook() const { return _look; }
    void ShowBoundary(bool on); ///< before anybody has it

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList& replacement, QRTRepRender& render) override;
    HRESULT Publish(QRTVisPublisher& publisher) override;
    HRESULT Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

private:
    void SetPrism();
    bool ClosesSolids(const QRTRepRender& render) const override;
    bool NeedsScissor(const QRTRepRender& render) const;

    std::vector<float> _polygon; // as renders get it: the count, below 0 without a boundary, then x and y
    QRT4x4Matrix _frame;         // from its plane to the filter's space
    QRTGraphicAttributeSet _look;
    QRTRef<l_QRTVisClippingSectionsFilter> _solidCut; // the same as sections
};
