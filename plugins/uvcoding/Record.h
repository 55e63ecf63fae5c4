#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "streams/QRTStreamer.h"

#include <cstdint>
#include <vector>

// What a body or wire is in a stream, as plain values. Each record has one Exchange, which writes it and reads it back, so
// that both agree:
//
//     body    deviation · second quality · sag · points · normals · UV · textures · sets · levels
//     set     kind · one look or one for each · primitives
//     wire    deviation · sag · line · ends · looks
//
// Numbers are the compact ones of scene streams, floats stand as they are; a list begins with its length.

namespace QRTInternal {

struct GeometryRecord
{
    enum Kind : std::uint8_t { None, Line, Circle, Plane, Cylinder, Cone, Sphere, Torus, KindCount };
    std::uint8_t kind = None;
    std::vector<float> values; ///< center, axis, radii; two points; an equation
};

struct PrimitiveRecord
{
    enum Kind : std::uint8_t {
        Face,
        PlainEdge, // kinds of edges, by what they know of their curve
        ExactEdge,
        StraightEdge,
        EdgeWithTangents,
        EdgeWithShortTangents,
        EdgeWithPolarTangents,
        PlainLine, // and of wires
        ExactLine,
        LineWithTangents,
        LineWithPolarTangents,
        Marker,
        VertexMarker,
        KindCount
    };
    std::uint8_t kind = Face;
    unsigned id = 0;
    std::vector<unsigned> indices;  ///< corners of triangles; points of an edge, as in its first face; a vertex
    std::vector<unsigned> inSecond; ///< of an edge; empty: the same
    std::vector<unsigned> others;   ///< edges of a face, the two faces of an edge: numbers from 1 on, 0 is none
    std::vector<float> points;      ///< of lines and markers
    std::vector<float> directions;  ///< tangents; the normal of a flat face
    GeometryRecord geometry;
    unsigned form = 0; ///< a line's kind, a marker's symbol, a face's refinement level
};

struct SetRecord
{
    std::uint8_t kind = 0;
    std::vector<QRTGraphicAttributeSet> looks; ///< one, or one for each
    std::vector<PrimitiveRecord> primitives;
};

struct LevelRecord
{
    std::vector<unsigned> corners;
    QRTGraphicAttributeSet look;
    float sag = 0;
};

struct BodyRecord
{
    float deviation = 0, secondQuality = 0, sag = 0;
    std::vector<float> points, normals, uv, textures;
    unsigned textureDimension = 0;
    std::vector<SetRecord> sets;
    std::vector<LevelRecord> levels;
};

struct WireRecord
{
    float deviation = 0, sag = 0;
    std::vector<PrimitiveRecord> parts; ///< the wire and its ends, as far as they are there
    std::vector<std::uint8_t> roles;    ///< 0 the wire, 1 its first point, 2 the last one
    QRTGraphicAttributeSet wireLook, pointLook;
};

/// Writes a record, or reads it: the same calls in the same order.
class RecordExchange
{
public:
    RecordExchange(QRTStreamer& streamer, bool isReading) : _streamer(streamer), _isReading(isReading) {}

    template <class... Values>
    void operator()(Values&... values)
    {
        (Exchange(values), ...);
    }
    bool IsWhole() const { return !_streamer.IsCorrupted(); }

private:
    void Exchange(std::uint8_t& value) { _isReading ? _streamer.ReadUChar(value) : _streamer.WriteUChar(value); }
    void Exchange(unsigned& value) { _isReading ? _streamer.ReadUInt(value) : _streamer.WriteUInt(value); }
    void Exchange(float& value) { _isReading ? _streamer.ReadFloat(value) : _streamer.WriteFloat(value); }
    void Exchange(QRTGraphicAttributeSet& look)
    {
        unsigned words[] = {look.GetLookWord(), look.GetColorWord()};
        Exchange(words[0]);
        Exchange(words[1]);
        look = QRTGraphicAttributeSet(words[0], words[1]);
    }
    void Exchange(std::vector<float>& values)
    {
        ExchangeLength(values, sizeof(float));
        const auto count = static_cast<int>(values.size());
        if (count > 0)
            _isReading ? _streamer.ReadFloat(values.data(), count) : _streamer.WriteFloat(values.data(), count);
    }
    template <class Value>
    void Exchange(std::vector<Value>& values)
    {
        ExchangeLength(values, 1);
        for (Value& value : values)
            if (IsWhole())
                Exchange(value);
    }

    void Exchange(GeometryRecord& r) { (*this)(r.kind, r.values); }
    void Exchange(PrimitiveRecord& r)
    {
        (*this)(r.kind, r.id, r.indices, r.inSecond, r.others, r.points, r.directions, r.geometry, r.form);
    }
    void Exchange(SetRecord& r) { (*this)(r.kind, r.looks, r.primitives); }
    void Exchange(LevelRecord& r) { (*this)(r.corners, r.look, r.sag); }

    /// No more elements than bytes are left: a damaged length takes no memory.
    template <class Value>
    void ExchangeLength(std::vector<Value>& values, std::size_t leastBytes)
    {
        auto length = static_cast<unsigned>(values.size());
        Exchange(length);
        if (_isReading)
            values.resize(_streamer.HasBytes(static_cast<std::int64_t>(leastBytes * length)) ? length : 0);
    }

    QRTStreamer& _streamer;
    bool _isReading;
};

inline void Exchange(RecordExchange& exchange, BodyRecord& r)
{
    exchange(r.deviation, r.secondQuality, r.sag, r.points, r.normals, r.uv, r.textures, r.textureDimension, r.sets,
             r.levels);
}
inline void Exchange(RecordExchange& exchange, WireRecord& r)
{
    exchange(r.deviation, r.sag, r.parts, r.roles, r.wireLook, r.pointLook);
}

} // namespace QRTInternal
