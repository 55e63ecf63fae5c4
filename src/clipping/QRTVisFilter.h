#pragma once

#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <atomic>

class QRTDmuAccess;
class QRTRepRender;
class QRTStreamer;
class QRTVisBeforeDrawData;
class QRTVisFilter;
class QRTVisFilterWeakRef;
class QRTVisFiltersStack;
class QRTVisPublisher;
class l_QRTVisFilter;

// What every class of filters declares.
#define QRTDeclareFilter(Class, Number)                                                                                \
public:                                                                                                                \
    static constexpr unsigned _s##Class##Type = Number;                                                                \
    static unsigned GetFilterType()                                                                                    \
    {                                                                                                                  \
        return _s##Class##Type;                                                                                        \
    }                                                                                                                  \
    int IsATypeOfFilter(unsigned type) const override                                                                  \
    {                                                                                                                  \
        return type == (Number) || QRTVisFilter::IsATypeOfFilter(type);                                                \
    }

/// Base of the filters that change how reps are drawn, such as sections. Create one, and add it to a QRT3DFilterBagRep.
/// The bag holds it from then on; the reference that came with it is yours to release.
class QRTVisFilter
{
    friend class QRTDmuAccess;

public:
    /// The numbers of the kinds. Other libraries get theirs from GetNewFilterID.
    enum Type : unsigned {
        Any,
        Mode2D,
        CircularScissor,
        Clipping,
        ClippingSections,
        Context,
        Layer,
        PolygonalScissor,
        RepViewMode
    };

    QRTVisFilter(const QRTVisFilter&) = delete;
    QRTVisFilter& operator=(const QRTVisFilter&) = delete;

    unsigned AddRef() { return ++_references; }
    unsigned Release();
    virtual int IsATypeOfFilter(unsigned type) const; ///< 1: it is of this kind, or of one that derives from it
    static unsigned GetFilterType() { return _sQRTVisFilterType; }
    static constexpr unsigned _sQRTVisFilterType = Any;
    static unsigned GetNewFilterID();

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack);
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack);
    void Update();
    HRESULT Publish(QRTVisPublisher& publisher); ///< S_OK whatever the letter answers; E_FAIL without one
    HRESULT Stream(QRTStreamer& streamer, int withTag);
    void UnStream(QRTStreamer& streamer);
    void DesactivateStreaming();
    QRTVisFilterWeakRef* GetWeakRef(); ///< the caller gets a reference

    /// What brings the filter up to date before the next frame, with a reference for the caller; null: nothing does.
    QRTVisBeforeDrawData* GiveUpdateData();

protected:
    QRTVisFilter() = default;
    virtual ~QRTVisFilter();

    void ActivateAutomaticUpdate();
    void SetLetter(l_QRTVisFilter* letter); ///< shares it
    l_QRTVisFilter* GetLetter() const { return _letter.Get(); }

private:
    static std::atomic<unsigned> _sVisFilterTypeCurrentID;

    QRTVisFilterWeakRef* _weakReference = nullptr;
    QRTRef<l_QRTVisFilter> _letter;
    QRTVisBeforeDrawData* _updateData = nullptr;
    std::atomic<unsigned> _references = 1;
};

/// Points to a filter without keeping it alive.
class QRTVisFilterWeakRef
{
public:
    static QRTVisFilterWeakRef* Create(QRTVisFilter* filter) { return new QRTVisFilterWeakRef(filter); }

    unsigned AddRef() { return ++_references; }
    unsigned Release();
    void KillRef() { _filter = nullptr; }
    QRTVisFilter* GiveFilter() const { return _filter; }

private:
    explicit QRTVisFilterWeakRef(QRTVisFilter* filter) : _filter(filter) {}

    std::atomic<QRTVisFilter*> _filter;
    std::atomic<unsigned> _references = 1;
};
