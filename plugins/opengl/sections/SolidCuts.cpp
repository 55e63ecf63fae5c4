/*
 * Finds the faces that close cut solids and keeps them, so that a later view with the same solid
 * and cut takes them as they are. Begin sets up the lookup by hash, Ask returns a known entry or
 * queues a new one, and Find works out the queued ones, spread over threads. What Ask returned for
 * a new one holds its faces only after Find. That has to run before the next Begin, which empties
 * the queue while the entries stay known.
 */
#include "opengl/sections/SolidCuts.h"

#include "looks/ShadowChanges.h"
#include "opengl/sections/CutFrames.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <utility>

namespace QRTInternal {

namespace {

// Goes by the addresses of faces and shapes alone. Buffers are left to the comparison in IsOf.
std::uint64_t GetHash(const std::vector<SolidCuts::Wall>& walls)
{
    std::uint64_t hash = walls.size();
    for (const auto& [face, buffer, shape] : walls)
        for (const void* const part : {static_cast<const void*>(face), static_cast<const void*>(shape)})
            hash = AddToHash(hash, std::bit_cast<std::uintptr_t>(part));
    return hash;
}

std::uint64_t GetHash(const SolidCuts::Solid& solid)
{
    // From 0 to 3: inwards alone gives 2, both flags give 3.
    const std::uint64_t kind = solid.ignoresNormals + 2 * solid.isInwards;
    return AddToHash(GetHash(solid.walls), GetHashOfCut(solid.cut) + kind);
}

} // namespace

// Different solids may share a hash, and an entry may have been given to another solid since its
// number was noted, so everything is compared.
bool SolidCuts::Known::IsOf(const Solid& other) const
{
    return solid.walls == other.walls && solid.ignoresNormals == other.ignoresNormals &&
           solid.isInwards == other.isInwards && AreSame(solid.cut, other.cut);
}

std::size_t SolidCuts::Known::CountCorners() const
{
    std::size_t count = 0;
    for (const Wall& wall : solid.walls)
        count += wall.face ? wall.face->GetNVert() : 0;
    return count;
}

// The sphere round the box of all finite corners: a box from 0 to 2 along each axis gives the
// middle 1, 1, 1 and a radius of about 1.73. Without such a corner the radius is 0, and Find then
// leaves the faces empty.
SolidCuts::Sphere SolidCuts::Known::Measure() const
{
    // Inside out, so that the first point sets both, and low stays above high if none comes.
    QRTMathPoint low(3e38, 3e38, 3e38), high(-3e38, -3e38, -3e38);
    const auto add = [&](const float* p) {
        const QRTMathPoint point(p[0], p[1], p[2]);
        if (!std::isfinite(point.x + point.y + point.z))
            return;
        low = QRTMathPoint::GetMinimum(low, point);
        high = QRTMathPoint::GetMaximum(high, point);
    };
    for (const auto& [face, buffer, shape] : solid.walls) {
        if (shape) {
            ForEachTriangle(*shape, [&](const float* a, const float* b, const float* c, int) {
                for (const float* const point : {a, b, c})
                    add(point);
                return false;
            });
            continue;
        }
        const float* const vertices = buffer->GetVertices();
        // Corners count floats, not vertices, and so does this end. Without vertices it is 0, and
        // none is read.
        const unsigned end = vertices ? FloatsOfVertex * buffer->GetNumberOfVertices() : 0;
        ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
            for (const unsigned corner : {i, j, k})
                if (corner < end)
                    add(vertices + corner);
            return false;
        });
    }
    return low.x > high.x ? Sphere{{}, 0} : Sphere{low + (high - low) / 2, (high - low).Length() / 2};
}

void SolidCuts::Known::Find(SectionFaceFinder& finder)
{
    faces.all.clear(); // of a former one
    // Walls that were measured for another cut bring their sphere along.
    if (sphere.radius < 0)
        sphere = Measure();
    if (!(sphere.radius > 0))
        return;
    SolidTurn turn;
    turn.ignoresNormals = solid.ignoresNormals;
    turn.isInwards = solid.isInwards;
    finder.Find({sphere.middle, sphere.radius, turn,
                 [&](SolidCutter& cutter) {
                     for (const auto& [face, buffer, shape] : solid.walls)
                         shape ? cutter.Add(*shape) : cutter.Add(*face, *buffer);
                 }},
                solid.cut, faces.all);
}

void SolidCuts::BeginView()
{
    _isViewNew = true;
}

void SolidCuts::Begin()
{
    const std::uint32_t changes = vertexChanges;
    if (std::exchange(_vertexChanges, changes) != changes) {
        _spheres.clear();
        // Edited vertices keep their addresses, so hashes wouldn't tell. At 0 an entry is left out
        // of the lookup and is free for TakeOldest.
        std::ranges::fill(_lastViews, 0);
    }
    _new.clear();
    _next = 0;
    _numbers.Clear();
    for (std::uint32_t i = 0; i < _known.size(); ++i)
        if (_lastViews[i] > 0)
            _numbers[_hashes[i]] = i;
}

/// What a dragged plane leaves behind goes soon.
std::uint32_t SolidCuts::TakeOldest()
{
    constexpr std::uint64_t Views = 1;
    // In view 7 entries of views 6 and 7 stay, and one of view 5 is taken.
    while (_next < _known.size() && _lastViews[_next] + Views >= _view && _lastViews[_next] > 0)
        ++_next;
    if (_next == _known.size()) {
        // A deque that grows at its end moves no entry: references from Ask and pointers in _new
        // stay valid.
        _known.emplace_back();
        _hashes.push_back(0);
        _lastViews.push_back(0);
    }
    // Stepping past it keeps two solids from getting one entry before the next Begin.
    return _next++;
}

const SolidCuts::Faces& SolidCuts::Ask(const Solid& solid)
{
    _view += std::exchange(_isViewNew, false); // those without cuts don't count
    const std::uint64_t hash = GetHash(solid);
    std::uint32_t& number = _numbers[hash];
    const bool isNew = number == NumberTable::Absent || !_known[number].IsOf(solid);
    if (isNew)
        number = TakeOldest();
    Known& known = _known[number];
    _lastViews[number] = _view;
    if (!isNew)
        return known.faces;
    _hashes[number] = hash;
    known.solid = solid;
    known.sphere = {};
    _new.push_back(&known);
    return known.faces;
}

/// Reading faces changes nothing. Shapes may make their triangles when they are asked for, so that one thread has to do it.
void SolidCuts::Find()
{
    constexpr std::size_t Large = 1 << 8, // corners: so large ones are measured once for all cuts
        WorthAThread = 1 << 13;
    std::vector<Known*> large;
    std::vector<std::size_t> ends;
    std::size_t corners = 0;
    const auto shapes = std::ranges::partition(_new, [](const Known* known) {
        return std::ranges::none_of(known->solid.walls, [](const Wall& wall) { return wall.shape != nullptr; });
    });
    const std::size_t count = _new.size() - shapes.size();
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t own = _new[i]->CountCorners();
        if (own > Large) {
            large.push_back(_new[i]);
            if (const auto sphere = _spheres.find(GetHash(_new[i]->solid.walls)); sphere != _spheres.end())
                _new[i]->sphere = sphere->second;
        }
        constexpr std::size_t OfAnyCut = 64;
        corners += own + OfAnyCut;
        if (corners < WorthAThread && i + 1 < count)
            continue;
        // Each end is one past the last solid of its share. 100 solids of 64 corners count 128
        // each, so the ends are 64 and 100.
        ends.push_back(i + 1);
        corners = 0;
    }
    _finders.resize(CountProcessors());
    std::atomic<std::size_t> next = 0;
    ForAll(std::min(_finders.size(), ends.size()), [&](std::size_t number) {
        for (std::size_t some; (some = next++) < ends.size();)
            for (std::size_t i = some > 0 ? ends[some - 1] : 0; i < ends[some]; ++i)
                _new[i]->Find(_finders[number]);
    });
    for (Known* const known : shapes)
        known->Find(_finders.front());
    // Written once the threads are done, for later cuts through the same walls.
    for (const Known* const known : large)
        _spheres[GetHash(known->solid.walls)] = known->sphere;
    _new.clear();
}

} // namespace QRTInternal
