/*
 * Names one vertex by its position in a vertex buffer and gives it a symbol, without storing
 * coordinates. The index is not checked when it is set, so FitsInto has to be asked with the
 * buffer before the vertex is read.
 */
#pragma once

#include "primitives3d/compact/QRTVizPrimitive.h"

#include <cstdint>

enum QRTSymbolType : std::int32_t;

/// One vertex of the current vertex buffer, drawn as a symbol. It has no record in streams.
class QRTVizIndexed3DMarker : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    QRTVizIndexed3DMarker() = default;
    QRTVizIndexed3DMarker(unsigned index, QRTSymbolType symbol) : _symbol(symbol), _index(index) {}

    void Get(unsigned& index, QRTSymbolType* symbol) const;
    void SetIndex(unsigned index) { _index = index; }
    void SetSymbolType(QRTSymbolType symbol) { _symbol = symbol; }

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Draw(QRTRender& render) override;
    bool FitsInto(const QRTVizVertexBuffer& buffer) const override;

private:
    // The same symbol that a default QRTViz3DMarker has.
    QRTSymbolType _symbol = static_cast<QRTSymbolType>(1);
    std::uint32_t _index = 0;
};
