#pragma once

#include "mathematics/QRTMathTypes.h"
#include "system/QRTResult.h"

#include <atomic>
#include <vector>

class QRT3DBoundingSphere;
class QRT4x4Matrix;
class QRTGraphicAttributeSet;
class QRTRep;
class QRTRepRender;
class QRTStreamer;
class QRTVisFiltersStack;
class QRTVisPublisher;
class QRTVizIntList;

namespace QRTInternal {
struct KeptStretch;
}

/// What a filter does while it is pushed on a render. It never changes once it was pushed: setters of its filter make a
/// new one, so that a frame under way plays what it recorded.
///
/// Questions about geometry answer 0 for what stays whole, 1 for what goes, 2 for what was cut; then the replacement holds
/// what remains, in an array that the caller frees.
class l_QRTVisFilter
{
public:
    l_QRTVisFilter() = default;
    l_QRTVisFilter(const l_QRTVisFilter&) = delete;
    l_QRTVisFilter& operator=(const l_QRTVisFilter&) = delete;

    virtual unsigned AddRef();
    virtual unsigned Release(); ///< the last one ends it, once no frame reads it any more
    virtual void Push(QRTRepRender& render, QRTVisFiltersStack& stack);
    virtual void Pop(QRTRepRender& render, QRTVisFiltersStack& stack);

    // The walk. The base removes every rep
    virtual int IsFiltered(QRTRep& rep, QRTRepRender& render);
    virtual void FilterRepresentation(QRTRep& rep, QRTRepRender& render);
    virtual void EndFilterRepresentation(QRTRep& rep, QRTRepRender& render);

    virtual int IsPointFiltered(const QRTMathPointf& point, QRTRepRender& render);
    virtual int IsLineFiltered(const QRTMathPointf& a, const QRTMathPointf& b, QRTRepRender& render, float*& segments,
                               int& count);
    virtual int IsTriangleFiltered(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                                   QRTRepRender& render, float*& triangles, int& count);
    /// Also -1: this filter can't tell, and the polygon is to be looked at triangle by triangle.
    virtual int IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList& replacement, QRTRepRender& render);

    virtual void Update();
    virtual HRESULT Publish(QRTVisPublisher& publisher); ///< E_FAIL: it doesn't describe itself
    virtual ~l_QRTVisFilter();
    virtual HRESULT Stream(QRTStreamer& streamer, int withTag); ///< E_FAIL: it isn't kept
    virtual void UnStream(QRTStreamer& streamer);

    /// May it remove a part of what lies in this sphere?
    virtual bool MayCut(const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const;
    /// Does it remove all of the leaf, though that touch what stays?
    virtual bool RemovesWhole(const QRTRep& leaf, const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const;

    /// Tells what the filter leaves of a line in the render's coordinates. False: all of it.
    virtual bool CutLine(const QRTMathPoint& a, const QRTMathPoint& b, const QRTRepRender& render,
                         std::vector<QRTInternal::KeptStretch>& kept) const;

    /// May it treat anything below this bag on its own? False lets the bag answer for its leaves at once.
    virtual bool Concerns(const QRTRep& bag, const QRTRepRender& render) const;

    static const QRTGraphicAttributeSet& GetDimmedLook(); ///< the look of what stands back

    void DesactivateStreaming() { _isStreamed = false; }
    bool IsStreamed() const { return _isStreamed; }

protected:
    // The place of the push, for letters that ask it with PushWithPlace
    void PushWithPlace(QRTRepRender& render, QRTVisFiltersStack& stack);
    /// `toFilter` leads from the coordinates in which the render asks now to the filter's own. False: the render didn't push the
    /// filter.
    bool GetToFilter(const QRTRepRender& render, QRT4x4Matrix& toFilter) const;

    static HRESULT PublishName(QRTVisPublisher& publisher, const char* section); ///< and nothing more

private:
    std::atomic<unsigned> _references = 1;
    bool _isStreamed = true;
};
