#pragma once

#include "system/QRTBaseUnknown.h"

#include <cstddef>

class QRTDmuAccess;
class QRTMappingOperator;
class QRTRender;
class QRTStreamer;
class QRTVizMetaClass;
class QRTVizMetaClassList;
class QRTVizPrimitive;

/// A leaf of the scene graphs: one piece of geometry that a render is asked to draw. Primitives are shared by counting;
/// the last `Release` ends them, once no frame reads them any more.
class QRTGraphicPrimitive : public QRTBaseUnknown
{
    QRTDeclareClass(QRTGraphicPrimitive, QRTBaseUnknown)
    friend class QRTDmuAccess;

public:
    QRTGraphicPrimitive() = default;
    QRTGraphicPrimitive(const QRTGraphicPrimitive& other); ///< with a decoration of its own
    QRTGraphicPrimitive& operator=(const QRTGraphicPrimitive& other);
    ~QRTGraphicPrimitive() override;

    static void* operator new(std::size_t size) noexcept;
    static void* operator new(std::size_t size, void*, void*, int) noexcept;
    static void operator delete(void* block);
    static void operator delete(void* block, void*, void*, int);

    // Kinds override MetaClass and VizIsA alone, and say `using QRTGraphicPrimitive::IsAKindOf`.
    virtual int IsAKindOf(const QRTVizMetaClassList& kinds) const;
    virtual int IsAKindOf(const QRTVizMetaClass& kind) const;
    virtual const QRTVizMetaClass& MetaClass() const;
    virtual const char* VizIsA() const;

    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);
    virtual void Draw(QRTRender& render) = 0; ///< calls exactly one operation of the render
    virtual void ComputeTextureCoordinates(const QRTMappingOperator& mapping);
    virtual void Empty();
    virtual int DetailCulling(QRTRender* render);           ///< 1; kinds that ask their render answer 0 without one
    virtual void ResetDLs();                                ///< gives up what a driver keeps for it
    virtual QRTVizPrimitive* GetVizPrimitive(int& created); ///< null, created 0. Not 0: the caller destroys it
    virtual void SetVizPrimitive(QRTVizPrimitive* primitive, int owned);

    std::uint32_t AddRef() override;
    std::uint32_t Release() override;
    static void Destroy(QRTGraphicPrimitive* primitive); ///< now, or after the frames that may still read it
    static void Skip(QRTStreamer& streamer);             ///< over the fields of this base

    unsigned GetGeometricModelId() const { return _geometricModelId; }
    void SetGeometricModelId(unsigned id) { _geometricModelId = id; }

    // Bytes that an application attaches, 65,534 at most. "Unknown" is a decoration without known bytes.
    HRESULT GetDecoration(char*& data, int& size) const; ///< E_FAIL: none. The caller calls delete[]
    void SetDecoration(const char* data, int size);      ///< a size out of range changes nothing
    int IsDecoration() const { return _decoration != nullptr; }
    static const char* GetUnknownDecoration();

private:
    void CopyDecoration(const QRTGraphicPrimitive& other);
    void DropDecoration();

    std::uint32_t _geometricModelId = 0;
    char* _decoration = nullptr; // its size in two bytes, then its bytes; or the unknown one
};
