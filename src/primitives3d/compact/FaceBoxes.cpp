/*
 * Finds quickly which parts of a large face a ray, a window, a slice or a ball may meet, by a tree
 * of boxes over blocks of triangles. Get keeps one tree for each face in a registry behind a lock,
 * and carries its making on by a slice of work at each call. Blocks follow the order of the
 * triangles, unless that is too scattered; then the triangles are sorted along a curve and
 * measured again. Searches go down from the single box on top, and give block numbers that
 * GetStart or GetTriangles turn into triangles. As the registry goes by addresses, Forget has to
 * drop what belongs to a face or buffer that ends.
 */
#include "primitives3d/compact/FaceBoxes.h"

#include "foundation/WorkSlice.h"
#include "geometry/OrderInSpace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/Lasting.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace QRTInternal {

namespace {

/// Looks at the clock now and then. Some work is done in any case.
class Pause
{
public:
    // Each call makes a new one, so a call gets on even when its time is already over: with 1024
    // steps the clock is first asked at the 1024th, after 1023 are done.
    explicit Pause(std::size_t steps) : _steps(steps) {}
    bool IsDue() { return ++_done % _steps == 0 && WorkSlice::IsOver(); }

private:
    std::size_t _steps, _done = 0;
};
constexpr std::size_t Triangles = 65536, Blocks = 1024;

} // namespace

// --- Who has some ----------------------------------------------------------------------------------------------------

struct FaceBoxes::Registry
{
    // What the boxes were made from. If any of it differs, Get starts anew.
    struct Entry
    {
        const QRTVizVertexBuffer* buffer;
        const float* vertices;
        unsigned vertexCount;
        std::unique_ptr<FaceBoxes> boxes;
    };
    std::atomic<std::size_t> count = 0; // most programs end their faces without a lock
    std::mutex lock;
    std::unordered_map<const QRTViz3DFace*, Entry> entries;
};

/// Faces may end after everything else.
FaceBoxes::Registry& FaceBoxes::GetRegistry()
{
    static Lasting<Registry> registry;
    return *registry;
}

// Null: there are no boxes for this face, as it has no vertices or too few triangles or blocks.
// Otherwise they may still be unfinished, and can be searched only once they are ready. The
// pointer holds until the entry is replaced or forgotten; other entries may come and go, as the
// map owns the boxes through pointers.
const FaceBoxes* FaceBoxes::Get(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    if (!vertices || face.GetNVert() < FromTriangles)
        return nullptr;
    Registry& registry = GetRegistry();
    const std::scoped_lock guard(registry.lock);
    Registry::Entry& entry = registry.entries[&face];
    const unsigned count = buffer.GetNumberOfVertices();
    // Values rewritten in the same array do not show here; Forget of the buffer drops the boxes
    // made from them.
    if (!entry.boxes || entry.buffer != &buffer || entry.vertices != vertices || entry.vertexCount != count) {
        entry = {&buffer, vertices, count, std::unique_ptr<FaceBoxes>(new FaceBoxes)};
        registry.count = registry.entries.size();
    }
    FaceBoxes& boxes = *entry.boxes;
    // This runs under the lock, so two threads never prepare the same boxes, but others wait for
    // the slice to end.
    if (!boxes.IsReady())
        WithTriangleLists(face, [&](const auto& lists) { boxes.Prepare(lists, vertices, FloatsOfVertex * count); });
    return boxes.IsReady() && boxes._levels.empty() ? nullptr : &boxes;
}

void FaceBoxes::Forget(const QRTViz3DFace& face)
{
    Registry& registry = GetRegistry();
    if (registry.count == 0)
        return;
    const std::scoped_lock guard(registry.lock);
    registry.entries.erase(&face);
    registry.count = registry.entries.size();
}

void FaceBoxes::Forget(const QRTVizVertexBuffer& buffer)
{
    Registry& registry = GetRegistry();
    if (registry.count == 0)
        return;
    const std::scoped_lock guard(registry.lock);
    // Several faces may share the buffer, so all entries are looked through.
    std::erase_if(registry.entries, [&](const auto& entry) { return entry.second.buffer == &buffer; });
    registry.count = registry.entries.size();
}

// --- Boxes -----------------------------------------------------------------------------------------------------------

static float GetArea(const BoxRound<QRTMathPointf>& box)
{
    // Half the surface, which is enough for comparing: 1 by 2 by 3 gives 2 + 6 + 3 = 11.
    const QRTMathVectorf size = box.GetSize();
    return size.x * size.y + size.y * size.z + size.z * size.x;
}

/// 0 inside.
static float GetDistance(const BoxRound<QRTMathPointf>& box, const QRTMathPointf& point)
{
    QRTMathVectorf way;
    // On each axis at most one difference is above 0: from a box between 0 and 1 a point at 3 is
    // max(-3, 2, 0) = 2 away.
    for (int axis = 0; axis < 3; ++axis)
        way[axis] = std::max({box.low[axis] - point[axis], point[axis] - box.high[axis], 0.f});
    return way.Length();
}

/// Keys tell where the triangles lie: their upper half is the place along a curve that fills the box of all, the lower half
/// the triangle.
struct FaceBoxes::Sort
{
    // Three passes of 10 bits cover the 30 bits above the triangle's number. Higher bits of a
    // place on the curve would not be sorted.
    static constexpr int BitsOfAxis = 10, Passes = 3, Buckets = 1 << BitsOfAxis;

    std::vector<std::uint64_t> keys, sorted;
    std::array<std::array<std::uint32_t, Buckets>, Passes> places{}; // first counts, then where the next key goes
    int pass = 0;
    std::size_t next = 0;

    static std::size_t GetBucket(std::uint64_t key, int pass)
    {
        // Pass 1, for example, shifts by 42 and keeps 10 bits.
        return key >> (32 + pass * BitsOfAxis) & (Buckets - 1);
    }
};

// Defined here, where Sort is complete, as the pointer to it needs that when it is destroyed.
FaceBoxes::FaceBoxes() = default;
FaceBoxes::~FaceBoxes() = default;

// Goes on at the step where the last call stopped, and runs into the next one as soon as a step is
// finished. All progress is in members, so a step that returns false loses nothing.
template <class Lists>
void FaceBoxes::Prepare(const Lists& lists, const float* vertices, unsigned floatCount)
{
    if (_step == Measuring) {
        if (!Measure(lists, vertices, floatCount))
            return;
        // So few blocks are not worth a tree. Done without levels is what makes Get answer null.
        if (_levels[0].size() < FromTriangles / BlockSize) {
            _levels.clear();
            _step = Done;
            return;
        }
        _step = IsStrewn() ? MakingKeys : Done;
        if (_step == Done)
            AddGroups();
    }
    if (_step == MakingKeys && MakeKeys(lists, vertices, floatCount))
        _step = Sorting;
    if (_step == Sorting && SortKeys())
        _step = MeasuringSorted;
    if (_step == MeasuringSorted && MeasureSorted(lists, vertices, floatCount)) {
        AddGroups();
        _step = Done;
    }
}

template <class Lists>
bool FaceBoxes::Measure(const Lists& lists, const float* vertices, unsigned floatCount)
{
    _levels.resize(1);
    std::vector<Box>& blocks = _levels[0];
    for (Pause pause(Blocks);;) {
        if (pause.IsDue())
            return false;
        // Taken before the cursor moves on. Pauses come only between blocks, so the cursor, the
        // starts and the boxes agree when the next call resumes.
        const TriangleCursor start = _next;
        Box box;
        std::size_t count = 0;
        lists.ForEachFrom(_next, BlockSize, [&](unsigned i, unsigned j, unsigned k, int) {
            ++count;
            for (const unsigned place : {i, j, k})
                if (place < floatCount)
                    box.Add(QRTMathPointf(vertices + place));
            return false;
        });
        if (count == 0)
            return true;
        // Where a block begins in the plain list its start follows from its number. Strips and
        // fans need the cursor itself, and GetStart relies on all plain blocks coming first.
        if (start.part != TriangleCursor::Triangles)
            _starts.push_back(start);
        else
            ++_plainBlocks;
        blocks.push_back(box);
    }
}

/// The blocks' areas added up tell whether triangles that follow each other lie together.
bool FaceBoxes::IsStrewn() const
{
    Box all;
    double area = 0;
    for (const Box& box : _levels[0]) {
        all.Add(box);
        area += GetArea(box);
    }
    constexpr double Strewn = 1000;
    // Sorting goes by numbers in the plain list, so one block that starts in a strip or fan rules
    // it out. No block is larger than the whole, so it takes more than 1000 blocks: 2000 that each
    // fill the whole box are strewn, 2000 that fill a quarter add up to 500 and are not.
    return _starts.empty() && area > Strewn * GetArea(all);
}

template <class Lists>
bool FaceBoxes::MakeKeys(const Lists& lists, const float* vertices, unsigned floatCount)
{
    if (!_sort) {
        _sort = std::make_unique<Sort>();
        _sort->keys.resize(lists.triangleCount);
    }
    Box all;
    for (const Box& box : _levels[0])
        all.Add(box);
    Sort& sort = *_sort;
    for (Pause pause(Triangles); sort.next < sort.keys.size(); ++sort.next) {
        // Asked before the key is made, so that a triangle is not counted twice in the places when
        // the work resumes.
        if (pause.IsDue())
            return false;
        // A triangle whose first corner lies beyond the buffer keeps place 0, and so comes to the
        // front.
        std::uint64_t key = 0;
        lists.UseTriangle(sort.next, [&](unsigned i, unsigned, unsigned, int) {
            if (i < floatCount)
                key = GetPlaceOnCurve(all, QRTMathPointf(vertices + i));
            return true;
        });
        key = key << 32 | sort.next;
        sort.keys[sort.next] = key;
        // How often a digit occurs does not depend on the order, so one walk counts for all
        // passes.
        for (int pass = 0; pass < Sort::Passes; ++pass)
            ++sort.places[pass][Sort::GetBucket(key, pass)];
    }
    // Turns counts into the first place of each bucket: 3, 0, 2 become 0, 3, 3.
    for (auto& places : sort.places) {
        std::uint32_t first = 0;
        for (std::uint32_t& place : places)
            first += std::exchange(place, first);
    }
    sort.sorted.resize(sort.keys.size());
    sort.next = 0;
    return true;
}

/// By the lowest digits first; equal ones keep their order.
bool FaceBoxes::SortKeys()
{
    Sort& sort = *_sort;
    Pause pause(Triangles);
    for (; sort.pass < Sort::Passes; ++sort.pass, sort.next = 0) {
        for (; sort.next < sort.keys.size(); ++sort.next) {
            if (pause.IsDue())
                return false;
            const std::uint64_t key = sort.keys[sort.next];
            // The place moves on with each key. It is kept in the members with the pass and the
            // next key, so a pass may stop anywhere.
            sort.sorted[sort.places[sort.pass][Sort::GetBucket(key, sort.pass)]++] = key;
        }
        // The result of each pass is the input of the next, and after the last one it lies in the
        // keys.
        sort.keys.swap(sort.sorted);
    }
    _order.assign(sort.keys.begin(), sort.keys.end()); // the lower halves
    _sort.reset();
    // These boxes belonged to the old order. MeasureSorted also takes their number as its
    // progress, so it has to start at 0.
    _levels[0].clear();
    return true;
}

template <class Lists>
bool FaceBoxes::MeasureSorted(const Lists& lists, const float* vertices, unsigned floatCount)
{
    std::vector<Box>& blocks = _levels[0];
    // The number of finished blocks tells where to go on; the last block may be short.
    for (Pause pause(Blocks); blocks.size() * BlockSize < _order.size();) {
        if (pause.IsDue())
            return false;
        const std::size_t first = blocks.size() * BlockSize;
        Box box;
        for (std::size_t i = first; i < std::min(first + BlockSize, _order.size()); ++i)
            lists.UseTriangle(_order[i], [&](unsigned a, unsigned b, unsigned c, int) {
                for (const unsigned place : {a, b, c})
                    if (place < floatCount)
                        box.Add(QRTMathPointf(vertices + place));
                return true;
            });
        blocks.push_back(box);
    }
    return true;
}

// Adds levels until one box holds all. Rounding up keeps a last group that is not full: if groups
// had 8 members, 20 boxes would give 3 groups, and these 1. The level below must not be used after
// the new one is pushed, which may move it.
void FaceBoxes::AddGroups()
{
    while (_levels.back().size() > 1) {
        const std::vector<Box>& below = _levels.back();
        std::vector<Box> groups((below.size() + GroupSize - 1) / GroupSize);
        for (std::size_t i = 0; i < below.size(); ++i)
            groups[i / GroupSize].Add(below[i]);
        _levels.push_back(std::move(groups));
    }
}

// --- Rays ------------------------------------------------------------------------------------------------------------

namespace {

/// Whether a segment meets a box, both as middle and half size. No axis lies between them.
class SegmentTest
{
public:
    SegmentTest(const RaySegment& segment, float margin)
        : _middle(segment.from + (segment.to - segment.from) * 0.5f),
          _half((segment.to - segment.from) * 0.5f),
          _size(std::abs(_half.x), std::abs(_half.y), std::abs(_half.z)),
          _margin(margin)
    {}

    bool Meets(const BoxRound<QRTMathPointf>& box) const
    {
        // The margin widens the box on each side.
        const QRTMathVectorf size = box.GetSize() * 0.5f + QRTMathVectorf(_margin, _margin, _margin);
        const QRTMathVectorf way = _middle - box.GetMiddle();
        if (std::abs(way.x) > size.x + _size.x || std::abs(way.y) > size.y + _size.y ||
            std::abs(way.z) > size.z + _size.z)
            return false;
        // The axes of the box alone would let a slanting segment pass by a corner. Take one from
        // (0, 0, 0) to (4, 4, 0) and a box of half size 0.5 round (3.5, 0.5, 0): the distances of
        // 1.5 are within 2.5, but here z is -6, and only 2 is allowed.
        const QRTMathVectorf turned = way ^ _half;
        return std::abs(turned.x) <= size.y * _size.z + size.z * _size.y &&
               std::abs(turned.y) <= size.x * _size.z + size.z * _size.x &&
               std::abs(turned.z) <= size.x * _size.y + size.y * _size.x;
    }

private:
    QRTMathPointf _middle;
    QRTMathVectorf _half, _size;
    float _margin;
};

} // namespace

/// Boxes are as much wider as the test of a triangle may err, so that none is lost that a ray just touches.
void FaceBoxes::FindBlocks(std::span<const RaySegment> segments, std::vector<std::uint32_t>& blocks) const
{
    constexpr float Rounding = 1e-5f;
    const Box& all = _levels.back()[0];
    // Floats err in proportion to their size, so the margin grows with the distance from the
    // origin: coordinates up to 1000 and two ends 1000 away give 0.00001 * 3000 = 0.03.
    float largest = 0;
    for (int axis = 0; axis < 3; ++axis)
        largest = std::max({largest, std::abs(all.low[axis]), std::abs(all.high[axis])});
    std::vector<SegmentTest> tests;
    for (const RaySegment& segment : segments)
        tests.emplace_back(segment, Rounding * (largest + QRTMathVectorf(segment.from).Length() +
                                                QRTMathVectorf(segment.to).Length()));

    AddBlocks(
        [&](const Box& box) {
            // A block is added once, however many segments meet it.
            return std::ranges::any_of(tests, [&](const SegmentTest& test) { return test.Meets(box); });
        },
        blocks);
}

void FaceBoxes::FindBlocks(const QRT3DViewport& window, std::vector<std::uint32_t>& blocks) const
{
    // The window is asked about the ball round the box, with half the diagonal as its radius: 1.5
    // for 2 by 2 by 1. It may keep a block whose box lies outside.
    AddBlocks([&](const Box& box) { return !window.IsOutside(box.GetMiddle().Data(), 0.5f * box.GetSize().Length()); },
              blocks);
}

void FaceBoxes::FindBlocks(const PlaneSlice& slice, std::vector<std::uint32_t>& blocks) const
{
    const QRTMathVectorf& normal = slice.normal;
    AddBlocks(
        [&](const Box& box) {
            const QRTMathVectorf half = box.GetSize() * 0.5f, middle = box.GetMiddle() - QRTMathPointf();
            // The right side adds how far the box extends along the normal: 0.6 + 0.8 = 1.4 for a
            // normal of (0.6, 0.8, 0) and half sizes of 1. Offset and reach have to be in the
            // scale of the normal, which is not made a unit here.
            return std::abs(normal * middle + slice.offset) <= slice.reach + std::abs(normal.x) * half.x +
                                                                   std::abs(normal.y) * half.y +
                                                                   std::abs(normal.z) * half.z;
        },
        blocks);
}

// Nearest boxes first, and equal ones by number. No triangle with valid corners is nearer than its
// box, so a search may end at the first box farther away than what it has found.
std::vector<std::pair<float, std::uint32_t>> FaceBoxes::FindBlocksAround(const QRTMathPointf& point, float reach) const
{
    std::vector<std::uint32_t> blocks;
    AddBlocks([&](const Box& box) { return GetDistance(box, point) <= reach; }, blocks);
    std::vector<std::pair<float, std::uint32_t>> sorted;
    for (const std::uint32_t block : blocks)
        sorted.emplace_back(GetDistance(_levels[0][block], point), block);
    std::ranges::sort(sorted);
    return sorted;
}

// The block whose box begins first along the sight; there must be at least one. The lesser product
// on each axis picks the nearest corner: a box from 0 to 2 on all axes, seen along (1, 0, -1),
// gives 0 + 0 - 2 = -2.
std::uint32_t FaceBoxes::FindFirst(const std::vector<std::uint32_t>& blocks, const QRTMathVectorf& sight) const
{
    return *std::ranges::min_element(blocks, {}, [&](std::uint32_t block) {
        const Box& box = _levels[0][block];
        float way = 0;
        for (int axis = 0; axis < 3; ++axis)
            way += std::min(sight[axis] * box.low[axis], sight[axis] * box.high[axis]);
        return way;
    });
}

// Appends to the blocks, in ascending order, those whose boxes pass the test. A group that fails
// is left out with all below it, so a test that a box passes must also be passed by each larger
// box round it.
template <class Meets>
void FaceBoxes::AddBlocks(Meets meets, std::vector<std::uint32_t>& blocks) const
{
    const auto visit = [&](const auto& self, std::size_t level, std::size_t i) -> void {
        if (!meets(_levels[level][i]))
            return;
        if (level == 0) {
            blocks.push_back(static_cast<std::uint32_t>(i));
            return;
        }
        const std::size_t end = std::min((i + 1) * GroupSize, _levels[level - 1].size());
        for (std::size_t below = i * GroupSize; below < end; ++below)
            self(self, level - 1, below);
    };
    visit(visit, _levels.size() - 1, 0);
}

// Only for boxes in the order of the lists. After sorting, a block is a run in the new order, and
// GetTriangles has to be asked.
TriangleCursor FaceBoxes::GetStart(std::uint32_t block) const
{
    if (block >= _plainBlocks)
        return _starts[block - _plainBlocks];
    TriangleCursor start;
    start.list = static_cast<unsigned>(block * BlockSize);
    return start;
}

std::vector<std::uint32_t> FaceBoxes::GetTriangles(const std::vector<std::uint32_t>& blocks) const
{
    std::vector<std::uint32_t> triangles;
    for (const std::size_t block : blocks)
        triangles.insert(triangles.end(), _order.begin() + static_cast<std::ptrdiff_t>(block * BlockSize),
                         _order.begin() +
                             static_cast<std::ptrdiff_t>(std::min((block + 1) * BlockSize, _order.size())));
    // Back into the order of the list, as the curve had mixed them.
    std::ranges::sort(triangles);
    return triangles;
}

} // namespace QRTInternal
