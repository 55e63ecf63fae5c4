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

/// One piece of geometry, such as a line or a face, which a rep draws. Several reps may share a primitive. It ends with the last
/// `Release`, once no frame reads it any more.
class QRTGraphicPrimitive : public QRTBaseUnknown
{
    QRTDeclareClass(QRTGraphicPrimitive, QRTBaseUnknown)
    friend class QRTDmuAccess;

public:
    QRTGraphicPrimitive() = default;
    QRTGraphicPrimitive(const QRTGraphicPrimitive& other); ///< copies the decoration, too
    QRTGraphicPrimitive& operator=(const QRTGraphicPrimitive& other);
    ~QRTGraphicPrimitive() override;

    static void* operator new(std::size_t size);
    static void* operator new(std::size_t size, void*, void*, int);
    static void operator delete(void* block);
    static void operator delete(void* block, void*, void*, int);

    // A derived class overrides only MetaClass and VizIsA, and has a line `using QRTGraphicPrimitive::IsAKindOf;`
    virtual int IsAKindOf(const QRTVizMetaClassList& kinds) const;
    virtual int IsAKindOf(const QRTVizMetaClass& kind) const;
    virtual const QRTVizMetaClass& MetaClass() const;
    virtual const char* VizIsA() const;

    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);
    virtual void Draw(QRTRender& render) = 0; ///< calls the one operation of the render that is for this kind
    virtual void ComputeTextureCoordinates(const QRTMappingOperator& mapping);
    virtual void Empty();
    /// Whether it is large enough to be drawn. 1: yes. Kinds that have to ask the render answer 0 where that is null.
    virtual int DetailCulling(QRTRender* render);
    virtual void ResetDLs(); ///< drops what the driver keeps for it
    /// Its compact form; null: there is none. With `created` 1 the caller ends it.
    virtual QRTVizPrimitive* GetVizPrimitive(int& created);
    virtual void SetVizPrimitive(QRTVizPrimitive* primitive, int owned);

    std::uint32_t AddRef() override;
    std::uint32_t Release() override;
    static void Destroy(QRTGraphicPrimitive* primitive); ///< ends it, once no frame reads it any more
    static void Skip(QRTStreamer& streamer);             ///< reads past the fields of this base class

    unsigned GetGeometricModelId() const { return _geometricModelId; }
    void SetGeometricModelId(unsigned id) { _geometricModelId = id; }

    // A decoration is bytes that an application attaches, up to 65,534
    /// E_FAIL: there is none. The caller ends the bytes by delete[].
    HRESULT GetDecoration(char*& data, int& size) const;
    void SetDecoration(const char* data, int size); ///< does nothing where there are too many bytes
    int IsDecoration() const { return _decoration != nullptr; }
    static const char* GetUnknownDecoration();

private:
    void CopyDecoration(const QRTGraphicPrimitive& other);
    void DropDecoration();

    std::uint32_t _geometricModelId = 0;
    char* _decoration = nullptr; // its size in two bytes, then its bytes; or the unknown one
};
