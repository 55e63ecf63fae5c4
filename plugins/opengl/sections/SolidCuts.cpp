#include "opengl/sections/SolidCuts.h"

#include "looks/ShadowChanges.h"
#include "opengl/sections/CutFrames.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>

namespace QRTInternal {

namespace {

std::uint64_t AddToHash(std::uint64_t hash, std::uint64_t value)
{
    constexpr std::uint64_t Spread = 0x9E3779B97F4A7C15;
    return std::rotl((hash ^ value) * Spread, 29);
}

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
    std::uint64_t hash = GetHash(solid.walls);
    for (const QRTSectionTree::Node& node : solid.cut.nodes)
        for (const double value : node.plane)
            hash = AddToHash(hash, std::bit_cast<std::uint64_t>(value));
    return hash;
}

} // namespace

bool SolidCuts::Known::IsOf(const Solid& other) const
{
    return solid.walls == other.walls && solid.ignoresNormals == other.ignoresNormals &&
           solid.isInwards == other.isInwards && AreSame(solid.cut, other.cut);
}

/// Its triangles are measured once for all cuts.
bool SolidCuts::Known::IsLarge() const
{
    constexpr unsigned Large = 1 << 12;
    return std::ranges::any_of(solid.walls,
                               [](const Wall& wall) { return wall.face && wall.face->GetNVert() > Large; });
}

SolidCuts::Sphere SolidCuts::Known::Measure() const
{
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

/// What a dragged plane leaves behind goes soon.
void SolidCuts::Begin()
{
    constexpr std::uint64_t Uses = 16;
    const std::uint32_t changes = vertexChanges;
    if (_vertexChanges != changes) {
        _vertexChanges = changes;
        _known.clear();
        _spheres.clear();
    }
    if (++_use % Uses == 0)
        std::erase_if(_known, [this](const auto& entry) { return entry.second.lastUse + Uses < _use; });
    _new.clear();
}

const SolidCuts::Faces& SolidCuts::Ask(const Solid& solid)
{
    const std::uint64_t hash = GetHash(solid);
    const auto [first, last] = _known.equal_range(hash);
    const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second.IsOf(solid); });
    Known& known = found != last ? found->second : _known.emplace(hash, Known{solid, {}, {}})->second;
    if (known.lastUse == 0) {
        _new.push_back(&known);
        if (const auto sphere = known.IsLarge() ? _spheres.find(GetHash(solid.walls)) : _spheres.end();
            sphere != _spheres.end())
            known.sphere = sphere->second;
    }
    known.lastUse = _use;
    return known.faces;
}

/// Reading faces changes nothing. Shapes may make their triangles when they are asked for, so that one thread has to do it.
void SolidCuts::Find()
{
    constexpr std::size_t AtOnce = 64;
    const auto shapes = std::ranges::partition(_new, [](const Known* known) {
        return std::ranges::none_of(known->solid.walls, [](const Wall& wall) { return wall.shape != nullptr; });
    });
    const std::size_t count = _new.size() - shapes.size();
    ForAll((count + AtOnce - 1) / AtOnce, [&](std::size_t some) {
        SectionFaceFinder finder;
        for (std::size_t i = some * AtOnce; i < std::min(count, (some + 1) * AtOnce); ++i)
            _new[i]->Find(finder);
    });
    SectionFaceFinder finder;
    for (Known* const known : shapes)
        known->Find(finder);
    for (const Known* const known : _new)
        if (known->IsLarge())
            _spheres[GetHash(known->solid.walls)] = known->sphere;
    _new.clear();
}

} // namespace QRTInternal
