/*
 * Holds a voxel tree as one array of masks for each level, and draws it, streams it, lists its
 * cells and tests it for intersections. Cells have no links to their children: each bit set in a
 * mask stands for the next cell of the level below, in the order of a depth-first walk. AddLevel
 * therefore needs the levels from the root down and checks their counts as they arrive. Drawing,
 * listing and intersecting go ahead only when IsWhole holds. The tree owns its levels and deletes
 * them.
 */
#include "primitives3d/QRTVizVoxelGP.h"

#include "files/QRTSceneServices.h"
#include "files/QRTVRXContainer.h"
#include "foundation/QRTRender.h"
#include "primitives3d/QRTVizVoxelIterator.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

namespace {

// Both arrays belong to the level and must come from new[], or be null.
void Delete(_QRTVizVoxelLevel* level)
{
    delete[] level->masks;
    delete[] level->values;
    delete level;
}

} // namespace

QRTVizVoxelGP::QRTVizVoxelGP() = default;

QRTVizVoxelGP::QRTVizVoxelGP(const QRTMathPointf& center, float halfSize,
                             const QRTVizPtrList<_QRTVizVoxelLevel>& levels)
    : _center(center), _halfSize(halfSize), _levelCount(levels.Size())
{
    // The level count is the size of the list, nulls included. AddLevel skips a null, so such a
    // tree stays short of its count and isn't whole.
    for (_QRTVizVoxelLevel* const level : levels)
        AddLevel(level);
}

QRTVizVoxelGP::~QRTVizVoxelGP()
{
    std::ranges::for_each(_levels, Delete);
}

/// Each cell stands for a bit of the level above.
void QRTVizVoxelGP::AddLevel(_QRTVizVoxelLevel* level)
{
    if (!level)
        return;
    // The root level has exactly one cell. Below it, the bits set above are counted: masks
    // 00000101 and 10000000 call for three cells here.
    std::uint64_t expected = 1;
    if (_levels.Size() > 0) {
        const _QRTVizVoxelLevel& above = *_levels[_levels.Size() - 1];
        expected = above.masks
                       ? std::accumulate(above.masks, above.masks + above.count, std::uint64_t{0},
                                         [](std::uint64_t sum, std::uint8_t mask) { return sum + std::popcount(mask); })
                       : 0;
    }
    // One misfit makes _fits false for good. The level is appended all the same, so that the
    // destructor frees it. The limit on levels also bounds the depth of the recursive walks.
    _fits = _fits && level->count == expected && (level->masks || !expected) && GetCurrentNbLevels() < MostLevels;
    _levels.Append(level);
}

void QRTVizVoxelGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    constexpr std::uint32_t ChoosesLevel = 1, Shows = 1 << 7, Flag = 1 << 8;
    constexpr int LevelShift = 21, LevelMask = 0x1FF, EveryLevel = -1;
    constexpr float UsualSize = 2;
    if (!IsWhole())
        return;
    // Without a support object the mode is 0, which draws every level. If a level is chosen but
    // Shows isn't set, nothing is drawn.
    const std::uint32_t mode = render.GetSupport() ? render.GetSupport()->GetOGLRenderDrawMode().bits : 0;
    if (!(mode & ChoosesLevel))
        render.ImmediateDrawVoxelTree(this, EveryLevel, 1, UsualSize);
    else if (mode & Shows) {
        // The level stands in bits 21 to 29: level 5 is 5 << 21, or 10485760.
        const int level = static_cast<int>(mode >> LevelShift & LevelMask);
        render.ImmediateDrawVoxelTree(this, level, (mode & Flag) != 0, static_cast<float>(level));
    }
}

// --- Cells -------------------------------------------------------------------------------------------------------------

void QRTVizVoxelGP::GetChildPosition(const QRTMathPointf& center, float halfSize, int child, QRTMathPointf& childCenter,
                                     float& childHalfSize)
{
    // The order is that of the mask bits: 0 to 3 go round the lower half in z, 4 to 7 the upper
    // one. With a centre at the origin and a half size of 4, child 6 lies at (2, 2, 2) with a half
    // size of 2.
    constexpr float Signs[8][3] = {{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                                   {-1, -1, 1},  {1, -1, 1},  {1, 1, 1},  {-1, 1, 1}};
    childHalfSize = halfSize / 2;
    childCenter = center;
    // Other numbers leave the parent's centre, though the size is still halved.
    if (0 <= child && child < 8)
        childCenter += childHalfSize * QRTMathVectorf(Signs[child]);
}

// What the recursion shares: the depth at which cells are collected, the next unread mask of each
// level, and the centres found so far.
struct QRTVizVoxelGP::CellWalk
{
    unsigned level;
    std::vector<std::uint32_t> cursors;
    std::vector<float> centers;
};

std::vector<float> QRTVizVoxelGP::GetCells(int level) const
{
    // Starts with the depth of the leaves, one below the last masks. In a tree of 3 levels, -1 and
    // 7 both give depth 3.
    CellWalk walk = {_levelCount, std::vector<std::uint32_t>(_levelCount), {}};
    if (level >= 0)
        walk.level = std::min(walk.level, static_cast<unsigned>(level));
    if (IsWhole())
        AddCells(walk, 0, _center, _halfSize);
    // A member isn't moved out by a plain return, so without std::move the vector would be copied.
    return std::move(walk.centers);
}

void QRTVizVoxelGP::AddCells(CellWalk& walk, unsigned depth, const QRTMathPointf& center, float halfSize) const
{
    if (depth == walk.level) {
        walk.centers.insert(walk.centers.end(), center.Data(), center.Data() + 3);
        return;
    }
    // Reading a mask moves this level's cursor on by one. Children must be visited in bit order
    // with none left out, or later cells would get the masks of others.
    const unsigned mask = _levels[static_cast<int>(depth)]->masks[walk.cursors[depth]++];
    // rest & (rest - 1) clears the lowest bit set: 00001010 gives child 1, then child 3.
    for (unsigned rest = mask; rest; rest &= rest - 1) {
        QRTMathPointf childCenter;
        float childHalfSize;
        GetChildPosition(center, halfSize, std::countr_zero(rest), childCenter, childHalfSize);
        AddCells(walk, depth + 1, childCenter, childHalfSize);
    }
}

void ComputeChildPosition(int child, const QRTMathPointf& center, float halfSize, QRTMathPointf& childCenter,
                          float& childHalfSize)
{
    QRTVizVoxelGP::GetChildPosition(center, halfSize, child, childCenter, childHalfSize);
}

int QRTVizVoxelGP::Intersection(QRTVizVoxelGP* a, QRTVizVoxelGP* b, float tolerance, const QRT4x4Matrix* placementA,
                                const QRT4x4Matrix* placementB)
{
    if (!a || !b)
        return -1;
    QRTVizVoxelIterator first(*a, placementA), second(*b, placementB);
    return first.Intersect(&second, tolerance);
}

int QRTVizVoxelGP::Intersection(QRTVizVoxelGP* tree, const float* plane, float tolerance, const QRT4x4Matrix* placement)
{
    return tree && plane ? QRTVizVoxelIterator(*tree, placement).Intersect(plane, tolerance) : -1;
}

// --- Streams -----------------------------------------------------------------------------------------------------------

void QRTVizVoxelGP::StreamCube(QRTStreamer& streamer) const
{
    // The order is a contract with UnStreamCube, which reads the centre and half size as four
    // floats in one go.
    streamer.WriteFloat(_center.Data(), 3);
    streamer.WriteFloat(_halfSize);
    streamer.WriteUInt(_levelCount);
}

void QRTVizVoxelGP::UnStreamCube(QRTStreamer& streamer)
{
    float cube[4];
    streamer.ReadFloat(cube, 4);
    streamer.ReadUInt(_levelCount);
    _center = QRTMathPointf(cube);
    _halfSize = cube[3];
    if (_levelCount <= MostLevels)
        return;
    // The count is set to 0 as well, so that UnStream doesn't look for any levels.
    streamer.SetCorrupted();
    _levelCount = 0;
}

/// Readers expect values wherever they may stand: missing ones are zeros.
void QRTVizVoxelGP::StreamLevel(QRTStreamer& streamer, int i) const
{
    const _QRTVizVoxelLevel& level = *_levels[i];
    // A level without masks is written as an empty one, whatever its count says.
    const std::uint32_t count = level.masks ? level.count : 0;
    streamer.WriteUInt(count);
    streamer.WriteData(level.masks, count);
    // Levels past the tree's count have masks alone, except the first. UnstreamLevel makes the
    // same choice with hasValues, and the two must agree or all that follows is read from the
    // wrong place.
    if (i != 0 && static_cast<unsigned>(i) >= _levelCount)
        return;
    const std::vector<std::uint16_t> zeros(level.values ? 0 : count);
    streamer.WriteUShort(level.values ? level.values : zeros.data(), static_cast<int>(count));
}

_QRTVizVoxelLevel* QRTVizVoxelGP::UnstreamLevel(QRTStreamer* streamer, unsigned i) const
{
    if (!streamer)
        return nullptr;
    auto level = std::make_unique<_QRTVizVoxelLevel>();
    const bool hasValues = i == 0 || i < _levelCount;
    std::uint32_t count = 0;
    streamer->ReadUInt(count);
    // A cell takes one byte for its mask and two for its value, so 1000 cells with values need
    // 3000 bytes. If they aren't there, an empty level is returned and nothing is allocated for
    // the arrays.
    if (count == 0 || !streamer->HasBytes(std::int64_t{count} * (hasValues ? 3 : 1)))
        return level.release();
    level->count = count;
    level->masks = new std::uint8_t[count];
    streamer->ReadData(level->masks, count);
    if (hasValues) {
        level->values = new std::uint16_t[count];
        streamer->ReadUShort(level->values, static_cast<int>(count));
    }
    return level.release();
}

void QRTVizVoxelGP::StreamProxy(QRTStreamer& streamer)
{
    StreamCube(streamer);
    // The number of levels held is written apart from the tree's count, as the two may differ.
    streamer.WriteUInt(GetCurrentNbLevels());
    for (int i = 0; i < _levels.Size(); ++i)
        StreamLevel(streamer, i);
}

void QRTVizVoxelGP::UnStreamProxy(QRTStreamer& streamer)
{
    UnStreamCube(streamer);
    std::uint32_t held = 0;
    streamer.ReadUInt(held);
    for (std::uint32_t i = 0; i < held && !streamer.IsCorrupted(); ++i)
        AddLevel(UnstreamLevel(&streamer, i));
}

void QRTVizVoxelGP::Stream(QRTStreamer& streamer)
{
    StreamCube(streamer);
    QRTVRXContainer* const container = streamer.GetContainer();
    const unsigned count = std::min(_levelCount, GetCurrentNbLevels());
    // Without a container only the cube is written.
    for (unsigned i = 0; container && i < count; ++i)
        if (QRTVRXContainer* const level = container->CreateChildContainer(("Level" + std::to_string(i)).c_str()))
            if (QRTStreamer* const content = level->GetStreamer())
                StreamLevel(*content, static_cast<int>(i));
}

void QRTVizVoxelGP::UnStream(QRTStreamer& streamer)
{
    UnStreamCube(streamer);
    QRTVRXContainer* const container = streamer.GetContainer();
    // A level whose container is missing is passed over, so fewer levels are added than the count
    // asks for.
    for (unsigned i = 0; container && i < _levelCount; ++i)
        if (QRTVRXContainer* const level = container->GetChildContainer(("Level" + std::to_string(i)).c_str())) {
            QRTStreamer* const content = level->GetStreamer();
            if (content)
                content->SetCurrentPosition(0); // other trees read it too
            if (content && content == level->GetStreamer(level->GetName()))
                QRTSkipContainerStreamHeader(*content); // old containers have one stream
            AddLevel(UnstreamLevel(content, i));
        }
}
