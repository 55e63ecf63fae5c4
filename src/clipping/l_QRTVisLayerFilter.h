#pragma once

#include "clipping/QRTVisFiltersStack.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/l_QRTVisFilter.h"

/// The table of a layer filter. It stands in the render while it is pushed, so the walk never asks the letter.
class l_QRTVisLayerFilter : public l_QRTVisFilter
{
public:
    static l_QRTVisLayerFilter* Create(const unsigned char shown[1024], QRTVisFilterMergeMode mode);

    const QRTLayerTable& GetTable() const; ///< as it was built
    QRTVisFilterMergeMode GetMode() const { return _mode; }
    l_QRTVisLayerFilter* Updated(const unsigned char shown[1024]) const; ///< a new one, or null: updates are ignored

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    HRESULT Publish(QRTVisPublisher& publisher) override;
    HRESULT Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    bool Concerns(const QRTRep& bag, const QRTRepRender& render) const override;

private:
    void Build(const QRTLayerTable& hidden, unsigned mode); ///< an unknown mode counts as the first

    QRTLayerTable _hidden, _hiddenAtFirst;
    QRTVisFilterMergeMode _mode = QRTLayersReplace;
};
