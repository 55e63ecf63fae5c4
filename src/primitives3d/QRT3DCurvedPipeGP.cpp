/*
 * Keeps a bent tube as rings of points round a spine, and turns it into indexed strips and fans.
 * GetVertices lays the points out, and the long Get adds normals and indices that rely on this
 * layout; GetTurn and ComputeTextureCoordinates read the surface back through SurfaceLists. The
 * turn is kept once it is known, and the card may hold the pipe too, so a change of the geometry
 * has to drop both: ComputeBox and UnStream do so, while assignment takes over the other pipe's
 * turn.
 */
#include "primitives3d/QRT3DCurvedPipeGP.h"

#include "card/QRTVisGPUStorageManager.h"
#include "geometry/CreateBoundingSphere.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ShadowChanges.h"
#include "primitives3d/DetailCulling.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/SolidGirth.h"
#include "primitives3d/TextureCoordinates.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <limits>

using namespace QRTInternal;

namespace {

constexpr std::uint32_t PipeSpace = 1; // of the storage on the card

} // namespace

// The order of the members matters: `_sections` takes its length from `_spine`, which must be
// filled first. With m = 3 and k = 4 they get 9 and 9 * 4 = 36 floats. A negative m or k leaves
// both empty. A radius of 0 is kept as an inverse of 0, so the normals of the wall become zero and
// not infinite.
QRT3DCurvedPipeGP::QRT3DCurvedPipeGP(float* spine, int m, float* sections, int k, float* startNormal, float* endNormal,
                                     float radius)
    : _spine(spine, spine + 3 * std::size_t(m < 0 || k < 0 ? 0 : m)),
      _sections(sections, sections + _spine.size() * std::max(k, 0)),
      _sectionSize(std::max(k, 0)),
      _inverseRadius(radius != 0 ? 1 / radius : 0)
{
    // Both arrays have been copied by now. The two normals are only read and stay the caller's.
    delete[] spine;
    delete[] sections;
    std::copy_n(startNormal, 3, _startNormal);
    std::copy_n(endNormal, 3, _endNormal);
    ComputeBox();
}

/// The storage on the card stays the other one's.
QRT3DCurvedPipeGP::QRT3DCurvedPipeGP(const QRT3DCurvedPipeGP& other) : QRT3DBoundingGP(other)
{
    *this = other;
}

// Copies all but `_storage`: this pipe keeps its own number, and ForgetOnCard resets what the card
// held under it.
QRT3DCurvedPipeGP& QRT3DCurvedPipeGP::operator=(const QRT3DCurvedPipeGP& other)
{
    // Without this, a pipe assigned to itself would lose what the card holds for nothing.
    if (this == &other)
        return *this;
    QRT3DBoundingGP::operator=(other);
    _spine = other._spine;
    _sections = other._sections;
    _textures = other._textures;
    _sectionSize = other._sectionSize;
    std::copy_n(other._startNormal, 3, _startNormal);
    std::copy_n(other._endNormal, 3, _endNormal);
    _inverseRadius = other._inverseRadius;
    _turn = other._turn.load();
    ForgetOnCard();
    return *this;
}

QRT3DCurvedPipeGP::~QRT3DCurvedPipeGP()
{
    if (StorageIDisValid())
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), PipeSpace);
}

// Unlike the destructor, it resets the storage and doesn't free it. A pipe without a valid number
// has nothing to reset, and doesn't count as a change for the shadows either.
void QRT3DCurvedPipeGP::ForgetOnCard()
{
    if (StorageIDisValid()) {
        QRTVisGPUStorageManager::sResetStorageInAllManagers(GetStorageID(), PipeSpace);
        ++shadowChanges;
    }
}

// --- Geometry --------------------------------------------------------------------------------------------------------

void QRT3DCurvedPipeGP::Get(float** spine, int* m, float** sections, int* k, float** startNormal, float** endNormal,
                            float* inverseRadius)
{
    *spine = _spine.empty() ? nullptr : _spine.data();
    *m = GetSpineCount();
    *sections = _sections.empty() ? nullptr : _sections.data();
    *k = _sectionSize;
    *startNormal = _startNormal;
    *endNormal = _endNormal;
    *inverseRadius = _inverseRadius;
}

// Compares point by point in order, so a last ring that is turned by one point doesn't count as
// closed. With three rings, the last equal to the first, the pipe would only go there and back, so
// it takes four.
bool QRT3DCurvedPipeGP::IsClosed(const float* sections, int m, int k)
{
    constexpr float Near = 1e-3f; // in parts of a side
    if (m <= 3 || k < 3)
        return false;
    const float* const last = sections + 3 * std::size_t(k) * (m - 1);
    const float side = (QRTMathVectorf(sections + 3) - QRTMathVectorf(sections)).Length();
    // The comparison is negated so that a NaN makes the pipe open. With a side of 2, points may
    // lie 0.002 apart; with a side of 0 they must be equal.
    for (int i = 0; i < 3 * k; i += 3)
        if (!((QRTMathVectorf(last + i) - QRTMathVectorf(sections + i)).Length() <= Near * side))
            return false;
    return true;
}

void QRT3DCurvedPipeGP::ComputeBox()
{
    // Both are dropped before the test for emptiness, so a pipe without points doesn't keep an old
    // turn either.
    _turn = SolidTurn();
    ForgetOnCard();
    if (_sections.empty()) {
        ResetBounds();
        return;
    }
    // The points of the rings are enough for both bounds, since the wall runs straight between
    // them.
    float center[3], radius;
    CreateBoundingSphere(center, &radius, _sections.data(), static_cast<int>(_sections.size()), 0);
    SetSphereCenter(center);
    SetSphereRadius(radius);
    SetBox(_sections.data(), static_cast<int>(_sections.size()));
}

/// The first ring, the pairs of points between each two rings, the last ring.
void QRT3DCurvedPipeGP::GetVertices(int* allocated, float** vertices, int* count)
{
    *allocated = 1;
    *count = static_cast<int>(2 * _sections.size());
    // Ends and strips have their own copies of the points, because their normals differ. With m =
    // 3 and k = 4 that makes 4 + 16 + 4 = 24 vertices, or 72 floats.
    float* place = *vertices = *count ? new float[*count] : nullptr;
    if (!place)
        return;
    const std::size_t ring = 3 * std::size_t(_sectionSize);
    place = std::copy_n(_sections.begin(), ring, place);
    for (std::size_t next = ring; next < _sections.size(); next += ring)
        for (std::size_t i = 0; i < ring; i += 3) {
            place = std::copy_n(&_sections[next - ring + i], 3, place);
            place = std::copy_n(&_sections[next + i], 3, place);
        }
    std::copy_n(_sections.end() - static_cast<std::ptrdiff_t>(ring), ring, place);
}

// Works out normals and indices from places in the array of GetVertices, so a change of the order
// there must be made here too. Lists that aren't filled keep the null and 0 of the base class.
void QRT3DCurvedPipeGP::Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                            int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths,
                            int** fans, int* nbFans, int** fanLengths)
{
    QRT3DBoundingGP::Get(allocated, vertices, nbVertexCoords, normals, nbNormalCoords, triangles, nbTriangles, strips,
                         nbStrips, stripLengths, fans, nbFans, fanLengths);
    *allocated = 1;
    if (_sections.empty())
        return;
    GetVertices(allocated, vertices, nbVertexCoords);
    *nbNormalCoords = *nbVertexCoords;
    const int k = _sectionSize, stripCount = GetSpineCount() - 1, vertexCount = *nbVertexCoords / 3;

    float* normal = *normals = new float[*nbNormalCoords];
    for (int i = 0; i < k; ++i)
        normal = std::copy_n(_startNormal, 3, normal);
    // In a strip the even points lie on the nearer ring and the odd ones on the next. With k = 4,
    // vertex 13 has pair 9 and section 9 / 8 + 1 = 2. Its normal has length 1 only if it is one
    // radius away from that point of the spine.
    for (int i = k; i < vertexCount - k; ++i) {
        const int pair = i - k, section = pair / (2 * k) + pair % 2;
        for (int axis = 0; axis < 3; ++axis)
            *normal++ = ((*vertices)[3 * i + axis] - _spine[3 * section + axis]) * _inverseRadius;
    }
    for (int i = 0; i < k; ++i)
        normal = std::copy_n(_endNormal, 3, normal);

    const int length = 2 * k + 2; // the first two close the ring
    if (stripCount > 0) {
        *nbStrips = stripCount;
        *stripLengths = new int[stripCount];
        *strips = new int[std::size_t(stripCount) * length];
        int* index = *strips;
        for (int strip = 0; strip < stripCount; ++strip) {
            (*stripLengths)[strip] = length;
            // With k = 4, i = 8 and 9 wrap to 0 and 1. Strip 1 begins at vertex 4 + 8 = 12, so its
            // first index is 36.
            for (int i = 0; i < length; ++i)
                *index++ = 3 * (k + 2 * k * strip + i % (2 * k));
        }
    }
    // The rings may differ a little, which would leave a gap, so the odd points of the last strip
    // are overwritten. With m = 5 and k = 4 there are 40 vertices, and these are 29, 31, 33 and
    // 35. The vertices of the ends stay in the array, but no fan uses them.
    if (IsClosed(_sections.data(), GetSpineCount(), k)) {
        for (int i = 0; i < k; ++i) // the very same points
            std::copy_n(*vertices + 3 * i, 3, *vertices + 3 * (vertexCount - 3 * k + 2 * i + 1));
        return;
    }
    *nbFans = 2;
    *fanLengths = new int[2]{k, k};
    *fans = new int[2 * std::size_t(k)];
    // The second fan runs backwards, so that both ends turn the same way, each seen from outside.
    // With 24 vertices and k = 4 it is 69, 66, 63, 60.
    for (int i = 0; i < k; ++i) {
        (*fans)[i] = 3 * i;
        (*fans)[k + i] = 3 * (vertexCount - 1 - i);
    }
}

SolidTurn QRT3DCurvedPipeGP::GetTurn() const
{
    // Two threads may both find it unknown and do the work twice, but they store the same result.
    if (const SolidTurn known = _turn; known.isKnown)
        return known;
    const SurfaceLists lists(const_cast<QRT3DCurvedPipeGP&>(*this)); // reads only
    const auto get = [](const float* at) { return QRTMathVector(QRTMathVectorf(at)); };
    double volume = 0; // as seen from the first vertex, so that little is lost
    bool areSomeAlong = false, areSomeAgainst = false;
    GetTriangleLists(lists).ForEach([&](unsigned i, unsigned j, unsigned k, int) {
        const auto place = [&](unsigned at) { return get(lists.vertices + at) - get(lists.vertices); };
        const QRTMathVector a = place(i), b = place(j), c = place(k), area = (b - a) ^ (c - a);
        // `area` is twice the area of the triangle, so each product is six times the volume of a
        // tetrahedron; hence the division by 6 below. Triangles that face outwards add up to a
        // positive sum.
        volume += area * a;
        for (const unsigned corner : {i, j, k}) {
            const double along = area * get(lists.normals + corner);
            areSomeAlong |= along > 0;
            areSomeAgainst |= along < 0;
        }
        return false;
    });
    const double radius = _spine.empty() ? 0 : (get(_sections.data()) - get(_spine.data())).Length();
    SolidTurn turn{.isKnown = true,
                   .turnsAlong = !areSomeAgainst,
                   .turnsAgainst = areSomeAgainst && !areSomeAlong,
                   .girth = SolidGirth::GetOfRod(radius, std::abs(volume) / 6)};
    // With corners on both sides the normals can't decide, so the sign of the volume does.
    // Products of 0, from flat triangles or zero normals, count for neither side.
    if (areSomeAlong && areSomeAgainst) {
        turn.ignoresNormals = true;
        turn.isInwards = volume < 0;
    }
    _turn = turn;
    return turn;
}

// --- Textures --------------------------------------------------------------------------------------------------------

void QRT3DCurvedPipeGP::GetTextureCoordinates(float** coordinates, int* dimension) const
{
    GetTextureCoordinates(coordinates);
    *dimension = TextureDimension;
}

void QRT3DCurvedPipeGP::GetTextureCoordinates(float** coordinates) const
{
    *coordinates = _textures.empty() ? nullptr : const_cast<float*>(_textures.data());
}

void QRT3DCurvedPipeGP::SetTextureCoordinates(float* coordinates, int dimension)
{
    // Anything unfit is ignored, and the coordinates set before stay. With m = 3, k = 4 and a
    // dimension of 2, the array must have 24 * 2 = 48 floats.
    if (1 <= dimension && dimension <= TextureDimension && !_sections.empty() && coordinates)
        _textures = WidenTextureCoordinates(coordinates, dimension, 2 * _sections.size() / 3);
}

void QRT3DCurvedPipeGP::ComputeTextureCoordinates(const QRTMappingOperator& mapping)
{
    if (_sections.empty())
        return;
    const QRTInternal::SurfaceLists lists(*this);
    // Three coordinates for each vertex take as many floats as the vertices do.
    _textures.resize(lists.vertexFloats);
    mapping.ComputeTextureCoordinates(lists.vertices, lists.vertexFloats / 3, lists.normals, lists.normalFloats / 3,
                                      nullptr, 0, _textures.data());
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT3DCurvedPipeGP::Draw(QRTRender& render)
{
    render.Draw3DCurvedPipe(*this);
}

int QRT3DCurvedPipeGP::DetailCulling(QRTRender* render)
{
    return QRTInternal::IsSurfaceInSight(*this, render);
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT3DCurvedPipeGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::CurvedPipe3D);
    QRT3DBoundingGP::Stream(streamer, 0);
    const auto write = [&](const std::vector<float>& values) {
        streamer.WriteFloat(values.data(), static_cast<int>(values.size()));
    };
    // UnStream reads in this very order. The counts are in points and come before their arrays.
    streamer.WriteInt(GetSpineCount());
    write(_spine);
    streamer.WriteInt(_sectionSize);
    write(_sections);
    streamer.WriteFloat(_startNormal, 3);
    streamer.WriteFloat(_endNormal, 3);
    streamer.WriteFloat(_inverseRadius);
    streamer.WriteInt(static_cast<int>(_textures.size() / 3));
    write(_textures);
}

void QRT3DCurvedPipeGP::UnStream(QRTStreamer& streamer)
{
    _turn = SolidTurn();
    ForgetOnCard();
    QRT3DBoundingGP::UnStream(streamer);
    // Clears first, so a list that can't be read ends up empty. The limit of 715827882 points
    // keeps the number of floats within an int, and memory is taken only after HasBytes has
    // agreed.
    const auto read = [&](std::vector<float>& values, std::int64_t points) {
        constexpr std::int64_t MostPoints = std::numeric_limits<int>::max() / 3;
        values.clear();
        if (points > MostPoints)
            streamer.SetCorrupted();
        if (points < 0 || points > MostPoints || !streamer.HasBytes(3 * points * static_cast<int>(sizeof(float))))
            return;
        values.resize(3 * points);
        streamer.ReadFloat(values.data(), static_cast<int>(values.size()));
    };
    int spineCount = 0, textureCount = 0;
    streamer.ReadInt(spineCount);
    read(_spine, spineCount);
    streamer.ReadInt(_sectionSize);
    // The product is taken in 64 bits, as it may not fit an int. A negative ring size is sorted
    // out first, since two negative counts would give a positive product.
    read(_sections, _sectionSize < 0 ? -1 : std::int64_t{spineCount} * _sectionSize);
    streamer.ReadFloat(_startNormal, 3);
    streamer.ReadFloat(_endNormal, 3);
    streamer.ReadFloat(_inverseRadius);
    streamer.ReadInt(textureCount);
    const auto sectionPoints = static_cast<std::int64_t>(_sections.size() / 3);
    // `read` passes over negative counts in silence, so they are refused here. 12 points in the
    // rings go with 24 texture points or none.
    if (spineCount < 0 || _sectionSize < 0 || (textureCount != 0 && textureCount != 2 * sectionPoints))
        streamer.SetCorrupted();
    // The ring size goes too, because the other methods count on `_sections` having that many
    // points for each point of the spine.
    if (streamer.IsCorrupted()) {
        _spine.clear();
        _sections.clear();
        _textures.clear();
        _sectionSize = 0;
        return;
    }
    read(_textures, textureCount);
}
