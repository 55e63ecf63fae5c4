/*
 * Finds vertices whose mean normal would make flat parts look round, and gives those parts normals
 * of their own. KeepPartsFlat runs two searches over the same Corners: MeanNormals looks for long
 * flat triangles beside short ones, Folds for two flat parts that meet. The first has to write its
 * normals before the second starts, as Folds judges a vertex by its neighbours' normals too. Where
 * a fold needs two normals, a vertex is added and triangles are renumbered, so the caller's lists
 * change along with the buffer.
 */
#include "tessellation/MeanNormals.h"

#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "tessellation/FloatArrays.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace QRTInternal {

namespace {

constexpr double MuchMore = 4;

/// The triangles of all faces, from each of their corners.
class Corners
{
public:
    struct Corner
    {
        struct Side
        {
            std::size_t to;
            QRTMathVector way;
        };
        std::size_t at;
        std::array<Side, 2> sides;
        QRTMathVector normal; // of the triangle
        double angle;
        unsigned& number; // of the vertex, as the face keeps it
    };

    Corners(const float* points, std::span<std::vector<unsigned>> faces) : _points(points), _faces(faces) {}

    template <class Use>
    void ForEach(Use use) const
    {
        for (std::vector<unsigned>& face : _faces)
            for (std::size_t i = 0; i + 2 < face.size(); i += 3) {
                // Copied first, because use may change a number through the reference. The next
                // corner would otherwise look up a new vertex, for which _points has no entry.
                const std::size_t numbers[] = {face[i], face[i + 1], face[i + 2]};
                for (std::size_t k = 0; k < 3; ++k) {
                    const std::size_t at = numbers[k], next = numbers[(k + 1) % 3], last = numbers[(k + 2) % 3];
                    const QRTMathVector toNext = GetWay(at, next), toLast = GetWay(at, last), normal = toNext ^ toLast;
                    // This is the sine and the dot product the cosine, both times the lengths of
                    // the sides, so atan2 gives the angle: (1, 0, 0) and (0, 1, 0) give 1 and 0, a
                    // right angle. Zero means no area, hence no normal, and the corner is left
                    // out.
                    const double length = normal.Length();
                    if (length > 0)
                        use(Corner{at,
                                   {{{next, toNext}, {last, toLast}}},
                                   normal / length,
                                   std::atan2(length, toNext * toLast),
                                   face[i + k]});
                }
            }
    }

private:
    QRTMathVector GetWay(std::size_t from, std::size_t to) const
    {
        return PointAt(_points + Dimension * to) - PointAt(_points + Dimension * from);
    }

    const float* const _points;
    const std::span<std::vector<unsigned>> _faces;
};

// --- Folds -----------------------------------------------------------------------------------------------------------

/// Vertices between two flat parts. The surface would bend on beyond a neighbour if it were round.
class Folds
{
public:
    Folds(const Corners& corners, std::vector<float>& normals)
        : _corners(corners), _normals(normals), _vertices(normals.size() / Dimension)
    {}

    bool IsFold(std::size_t vertex) const { return _vertices[vertex].IsFold(); }
    bool Find()
    {
        _corners.ForEach([this](const Corners::Corner& corner) {
            Vertex& vertex = _vertices[corner.at];
            const QRTMathVector normal = GetNormal(corner.at);
            for (const auto& [to, way] : corner.sides) {
                // Here is how far the neighbour lies off the plane of this vertex's normal, there
                // the same way measured along the neighbour's normal. On a unit sphere, 60 degrees
                // apart, they are -0.5 and 0.5: opposite signs and like size, so it is round. If
                // the neighbour has the normal of a flat part that ends at this vertex, there is
                // about 0, and the vertex can be a fold.
                const double here = way * normal, there = way * GetNormal(to);
                const bool bends = std::abs(here) > Seen * way.Length();
                vertex.bends |= bends;
                vertex.isRound |= bends && here * there < 0 && std::abs(there) * MuchMore > std::abs(here);
            }
            // Triangles may run either way, so their normals are turned to the side of the
            // vertex's normal before they are compared.
            vertex.Add(corner.normal * normal < 0 ? -corner.normal : corner.normal, normal);
        });
        return std::ranges::any_of(_vertices, &Vertex::IsFold);
    }

    /// Answers at which old vertices the new ones stand.
    std::vector<std::size_t> Separate()
    {
        // Nothing may go through the corners after this: they know no points for the numbers that
        // it writes into the faces.
        std::vector<std::size_t> places;
        std::vector<unsigned> ofSecond(_vertices.size());
        for (std::size_t i = 0; i < _vertices.size(); ++i) {
            const Vertex& vertex = _vertices[i];
            if (!vertex.IsFold())
                continue;
            Store(vertex.parts[0], &_normals[Dimension * i]);
            if (vertex.count < 2)
                continue;
            // With 100 vertices and folds of two parts at 7 and 20, the new numbers are 100 and
            // 101, and places is {7, 20}. The numbers begin behind the old vertices, so 0 is free
            // to mean none.
            ofSecond[i] = static_cast<unsigned>(_vertices.size() + places.size());
            places.push_back(i);
            for (int k = 0; k < 3; ++k)
                _normals.push_back(static_cast<float>(vertex.parts[1][k]));
        }
        _corners.ForEach([&](const Corners::Corner& corner) {
            if (ofSecond[corner.at] > 0 && _vertices[corner.at].IsInSecond(corner.normal))
                corner.number = ofSecond[corner.at];
        });
        return places;
    }

private:
    static constexpr double Seen = 1e-3; // a sine

    struct Vertex
    {
        std::array<QRTMathVector, 2> parts; // the normals of flat parts
        std::uint8_t count = 0;
        bool bends = false, isRound = false;

        bool IsFold() const { return bends && !isRound; }
        // Collects two directions; a triangle that matches neither makes the vertex round. The
        // tolerance grows with the fold: at a right angle the mean normal is 45 degrees off, a
        // sine of 0.707, so normals within a sine of 0.07 count as one part. Seen keeps it from
        // vanishing where the turn is tiny.
        void Add(const QRTMathVector& ofTriangle, const QRTMathVector& normal)
        {
            constexpr double Same = 0.1; // of the turn to the vertex's normal
            const double most = std::max(Same * (ofTriangle ^ normal).Length(), Seen);
            for (std::size_t i = 0; i < count; ++i)
                if ((ofTriangle ^ parts[i]).Length() < most)
                    return;
            if (count < parts.size())
                parts[count++] = ofTriangle;
            else
                isRound = true;
        }
        bool IsInSecond(const QRTMathVector& ofTriangle) const
        {
            return std::abs(ofTriangle * parts[1]) > std::abs(ofTriangle * parts[0]);
        }
    };

    QRTMathVector GetNormal(std::size_t vertex) const { return VectorAt(&_normals[Dimension * vertex]); }

    const Corners& _corners;
    std::vector<float>& _normals;
    std::vector<Vertex> _vertices;
};

// --- Long flat parts beside bends ------------------------------------------------------------------------------------

class MeanNormals
{
public:
    MeanNormals(const Corners& corners, const std::vector<float>& normals)
        : _corners(corners), _normals(normals), _vertices(normals.size() / Dimension)
    {}

    /// Whether there are flat parts that the normals would bend.
    bool Find()
    {
        _corners.ForEach([this](const Corners::Corner& corner) {
            Vertex& vertex = _vertices[corner.at];
            vertex.byAngle += corner.angle * corner.normal;
            vertex.byCount += corner.normal;
            vertex.bend = std::max(vertex.bend, GetBend(corner));
        });
        // Needs a pass of its own, as the greatest bend of a vertex is known only after the first
        // one.
        _corners.ForEach([this](const Corners::Corner& corner) {
            Vertex& vertex = _vertices[corner.at];
            const double bend = GetBend(corner);
            // With a greatest bend of 0.8, corners above 0.4 belong to the long flat part and
            // those below 0.2 to the short facets. Anything between rules the vertex out, and so
            // does a bend of 0. Long triangles show more bend because the distance from the plane
            // grows with the length of a side.
            if (bend * 2 > vertex.bend)
                vertex.ofFlat += corner.angle * corner.normal;
            else if (bend * MuchMore < vertex.bend)
                vertex.ofShort += corner.angle * corner.normal;
            else
                vertex.isFlat = false;
        });
        for (std::size_t i = 0; i < _vertices.size(); ++i)
            _vertices[i].Judge(GetNormal(i));
        if (std::ranges::none_of(_vertices, &Vertex::isFlat))
            return false;
        std::vector<float> normals = _normals;
        // A trial on a copy: no vertex is marked as bent yet, so all candidates get their flat
        // normal, and Folds sees the neighbours as they would become. _normals has to stay as it
        // is, since GetBend goes on measuring with it.
        Change(normals);
        Folds folds(_corners, normals);
        folds.Find();
        _corners.ForEach([&](const Corners::Corner& corner) { // its flat part goes on being flat
            Vertex& vertex = _vertices[corner.at];
            if (!vertex.isFlat || GetBend(corner) * 2 <= vertex.bend)
                return;
            // The part has to be flat up to its other end. The neighbour may not lie off its plane
            // by more than a quarter of the bend, nor may a neighbour's normal that is going to
            // stay lean that much. Neighbours are asked for isFlat, not isBent, so the order of
            // the corners doesn't matter.
            for (const auto& [to, way] : corner.sides)
                if (std::abs(way * vertex.ofFlat) * MuchMore > vertex.bend ||
                    (!_vertices[to].isFlat && !folds.IsFold(to) &&
                     std::abs(way * GetNormal(to)) * MuchMore > vertex.bend))
                    vertex.isBent = true;
        });
        return std::ranges::any_of(_vertices, &Vertex::IsToChange);
    }

    // KeepPartsFlat passes the very list that _normals refers to. That works because only
    // _vertices is read here, but Find would measure with other normals afterwards.
    void Change(std::vector<float>& normals) const
    {
        for (std::size_t i = 0; i < _vertices.size(); ++i)
            if (_vertices[i].IsToChange())
                Store(_vertices[i].ofFlat, &normals[Dimension * i]);
    }

private:
    struct Vertex
    {
        QRTMathVector byAngle, byCount; // means of the triangles' normals
        QRTMathVector ofFlat, ofShort;  // and those of the triangles that the normal bends most, and little
        double bend = 0;                // the greatest distance of a neighbour from the plane that the normal tells
        bool isFlat = true, isBent = false;

        bool IsToChange() const { return isFlat && !isBent; }
        // Keeps a candidate only if its normal really is a mean. With parts 30 degrees apart, turn
        // is 0.5, and the normal has to be within a sine of 0.05 of the mean by angle or by count.
        // Any other normal is left as the host gave it.
        void Judge(const QRTMathVector& normal)
        {
            constexpr double Smallest = 1e-3, Same = 0.1; // of the turn between both parts
            for (QRTMathVector* const mean : {&byAngle, &byCount, &ofFlat, &ofShort})
                mean->Normalize();
            if (ofFlat * normal < 0)
                ofFlat = -ofFlat; // triangles may run either way
            const double turn = (ofFlat ^ ofShort).Length();
            isFlat &=
                turn > Smallest && std::min((normal ^ byAngle).Length(), (normal ^ byCount).Length()) < Same * turn;
        }
    };

    QRTMathVector GetNormal(std::size_t vertex) const { return VectorAt(&_normals[Dimension * vertex]); }
    double GetBend(const Corners::Corner& corner) const
    {
        const QRTMathVector normal = GetNormal(corner.at);
        return std::max(std::abs(corner.sides[0].way * normal), std::abs(corner.sides[1].way * normal));
    }

    const Corners& _corners;
    const std::vector<float>& _normals;
    std::vector<Vertex> _vertices;
};

} // namespace

QRTRef<QRTVizVertexBuffer> KeepPartsFlat(QRTVizVertexBuffer* vertices, std::span<std::vector<unsigned>> faces)
{
    const QRTRef<QRTVizVertexBuffer> own(vertices);
    if (!own || !own->GetNormals() || own->GetNumberOfNormals() < own->GetNumberOfVertices())
        return own;
    const std::size_t count = own->GetNumberOfVertices();
    const Corners corners(own->GetVertices(), faces);
    std::vector<float> normals(own->GetNormals(), own->GetNormals() + Dimension * count);
    MeanNormals means(corners, normals);
    const bool hasLongParts = means.Find();
    if (hasLongParts)
        means.Change(normals);
    Folds folds(corners, normals);
    const bool hasFolds = folds.Find();
    if (!hasLongParts && !hasFolds)
        return own;

    // Separate also appends the normals of the new vertices, so only the other arrays still have
    // to be brought to the same length.
    const std::vector<std::size_t> added = hasFolds ? folds.Separate() : std::vector<std::size_t>();
    // Old values come first, then those of the added places: with 100 vertices and {7, 20},
    // entries 100 and 101 repeat 7 and 20. Several arrays follow one another whole, all tangents
    // before all binormals.
    const auto copy = [&](std::initializer_list<const float*> arrays, std::size_t dimension) {
        std::vector<float> copies;
        for (const float* const values : arrays) {
            copies.insert(copies.end(), values, values + dimension * count);
            for (const std::size_t place : added)
                copies.insert(copies.end(), values + dimension * place, values + dimension * (place + 1));
        }
        return copies;
    };
    const auto orNull = [](const std::vector<float>& values) { return values.empty() ? nullptr : values.data(); };
    const std::size_t textureDimension = own->GetNumberOfTextureCoordinates();
    const std::vector<float> none, points = copy({own->GetVertices()}, Dimension),
                                   textures = own->HasTextures() ? copy({own->GetTextures()}, textureDimension) : none,
                                   uv = own->HasUV() ? copy({own->GetUV()}, 2) : none,
                                   tangents = own->HasTangents() && own->HasBinormals()
                                                  ? copy({own->GetTangents(), own->GetBinormals()}, Dimension)
                                                  : none;
    const auto total = static_cast<unsigned>(count + added.size());
    const auto changed = QRTRef<QRTVizVertexBuffer>::Take(
        new QRTVizOptimizedVertexBuffer(total, total, points.data(), normals.data(), orNull(textures),
                                        static_cast<int>(textureDimension), orNull(uv), orNull(tangents)));
    return changed->GetNormals() ? changed : own; // no memory
}

} // namespace QRTInternal
