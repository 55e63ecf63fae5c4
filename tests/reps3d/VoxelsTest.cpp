// Trees of voxels: where their cells are, what they meet, and how they are stored.

#include "Sandbox.h"
#include "files/QRTVRXContainer.h"
#include "foundation/QRTRepPath.h"
#include "primitives3d/QRTVizVoxelIterator.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTStorage.h"
#include "tessellation/QRTVRXRep.h"

#include <gmock/gmock.h>

#include <memory>

using testing::ElementsAre;

namespace {

// Reps end through Destroy, so the smart pointer must not call delete on them.
struct DestroyRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
using Voxels = std::unique_ptr<QRTVizVoxelRep, DestroyRep>;

// An inner list is one level, from the root down, with a byte for each cell whose bits say which
// of its eight children exist. {0x03}, {0x01, 0x80} is a root with children 0 and 1, of which the
// first has child 0 and the second child 7.
QRTVizPtrList<_QRTVizVoxelLevel> MakeLevels(const std::vector<std::vector<std::uint8_t>>& masks)
{
    QRTVizPtrList<_QRTVizVoxelLevel> levels;
    for (const auto& ofLevel : masks) {
        auto* const level = new _QRTVizVoxelLevel{.count = static_cast<std::uint32_t>(ofLevel.size())};
        level->masks = new std::uint8_t[ofLevel.size()];
        std::ranges::copy(ofLevel, level->masks);
        levels.Append(level);
    }
    return levels;
}
Voxels Make(const std::vector<std::vector<std::uint8_t>>& masks, const QRTMathPointf& center = {})
{
    return Voxels(new QRTVizVoxelRep(center, 8, MakeLevels(masks)));
}
// Counts the cell itself and those below it. The iterators of the children have to be released
// here, while the first one stays with the caller.
int CountCells(QRTVizVoxelIterator& cell)
{
    int count = 1;
    for (QRTVizVoxelIterator* const child : cell.GetChildIterators()) {
        count += CountCells(*child);
        child->Release();
    }
    return count;
}

TEST(Voxels, CutACubeIntoEight)
{
    QRTMathPointf center;
    float halfSize;
    ComputeChildPosition(0, {1, 2, 3}, 8, center, halfSize);
    EXPECT_EQ(center, QRTMathPointf(-3, -2, -1));
    EXPECT_EQ(halfSize, 4);
    // Children aren't numbered by one bit an axis: 7 lies at low x but high y and z, so it is at
    // (-3, 6, 7) and not at (5, 6, 7).
    ComputeChildPosition(7, {1, 2, 3}, 8, center, halfSize);
    EXPECT_EQ(center, QRTMathPointf(-3, 6, 7));

    const Voxels voxels = Make({{0x03}, {0x01, 0x80}});
    EXPECT_FLOAT_EQ(voxels->GetBoundingElement().GetRadius(), std::sqrt(3.f) * 8);
    QRTVizVoxelIterator root(*voxels->GetVoxelGP(), nullptr);
    // The root, its two children and one child of each: 1 + 2 + 2.
    EXPECT_EQ(CountCells(root), 5);
    unsigned cursors[] = {0, 0};
    // Child 1 is the second cell of its level, so the cursor there moves to 1, where the mask is
    // 0x80.
    root.ComputeNextCursors(1, cursors);
    EXPECT_THAT(cursors, ElementsAre(0, 1));
    // -1 asks for the deepest level, whose cells have half size 2: child 0 of the cell at (-4, -4,
    // -4) lies at -6 on each axis, and child 7 of the cell at (4, -4, -4) at (2, -2, -2).
    EXPECT_THAT(voxels->GetVoxelGP()->GetCells(-1), ElementsAre(-6, -6, -6, 2, -2, -2));
    EXPECT_THAT(voxels->GetVoxelGP()->GetCells(1), ElementsAre(-4, -4, -4, 4, -4, -4));
}

TEST(Voxels, MeetPlanesAndEachOther)
{
    // The leaf of corner reaches from -8 to 0 along each axis, and that of near from -7 to 1 along
    // x, so these two overlap.
    const Voxels corner = Make({{0x01}}), opposite = Make({{0x40}}), near = Make({{0x01}}, {1, 0, 0});
    // Planes are a, b, c, d with ax + by + cz + d = 0: these stand at x = -4, inside the leaf, and
    // at x = 9, outside. The shift by 13 puts the leaf between 5 and 13, where it meets the
    // second.
    const float throughLeaf[] = {1, 0, 0, 4}, beyond[] = {1, 0, 0, -9};
    EXPECT_EQ(Intersect(corner.get(), throughLeaf, 0, nullptr), 1);
    EXPECT_EQ(Intersect(corner.get(), beyond, 0, nullptr), 0);
    const QRT4x4Matrix moved(QRTMathVectorf{13, 0, 0});
    EXPECT_EQ(Intersect(corner.get(), beyond, 0, &moved), 1);
    EXPECT_EQ(Intersect(corner.get(), near.get(), 0, nullptr, nullptr), 1);
    const QRT4x4Matrix far(QRTMathVectorf{100, 0, 0});
    EXPECT_EQ(Intersect(corner.get(), opposite.get(), 0, nullptr, &far), 0);
    EXPECT_EQ(Intersect(corner.get(), nullptr, 0, nullptr, nullptr), -1);
    EXPECT_EQ(Intersect(static_cast<QRTVizVoxelRep*>(nullptr), beyond, 0, nullptr), -1);
}

TEST(Voxels, MeetNothingWhenTheirLevelsDoNotFit)
{
    const float plane[] = {1, 0, 0, 0};
    // In turn: eight children announced and one given, one announced and two given, two roots,
    // none announced and one given. A walk through such a tree ends at the root.
    for (const auto& masks : std::vector<std::vector<std::vector<std::uint8_t>>>{
             {{0xFF}, {0x01}}, {{0x01}, {0x01, 0x01}}, {{0x01, 0x01}}, {{0x00}, {0x01}}}) {
        const Voxels voxels = Make(masks);
        EXPECT_FALSE(voxels->GetVoxelGP()->IsWhole());
        EXPECT_EQ(Intersect(voxels.get(), plane, 0, nullptr), 0);
        QRTVizVoxelIterator root(*voxels->GetVoxelGP(), nullptr);
        EXPECT_EQ(CountCells(root), 1);
    }
    // These 65 levels do fit one another, with one cell and one child each, and still nothing is
    // met.
    std::vector<std::vector<std::uint8_t>> deep(65, {0x01});
    EXPECT_EQ(Intersect(Make(deep).get(), plane, 0, nullptr), 0);
}

TEST(Voxels, StandWhereTheBagsAboveTheirFilePutThem)
{
    struct File : QRTVRXRep
    {
        QRTRep* GetCullingRep() override { return voxels; }
        QRTVizVoxelRep* voxels = nullptr;
    };
    const Voxels voxels = Make({{0xFF}});
    auto* const file = new File;
    file->voxels = voxels.get();
    auto *const turned = QRT3DBagRep::CreateRep(), *const moved = QRT3DBagRep::CreateRep();
    moved->AddChild(*file);
    turned->AddChild(*moved);
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf{100, 0, 0}));
    // The inner bag's matrix works first: the cube moves to x = 100 and is then turned to y = 100.
    // The other way round it would end at x = 100.
    turned->SetMatrix(QRT4x4Matrix({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0})); // x becomes y

    QRTRepPath above;
    above.AddRep(*turned);
    const auto paths = GetVRXReps(above);
    ASSERT_EQ(paths.Size(), 1);
    EXPECT_EQ(paths[0]->Size(), 3);
    const float atY[] = {0, 1, 0, -100}, atX[] = {1, 0, 0, -100};
    EXPECT_EQ(Intersect(*paths[0], atY, 0), 1);
    EXPECT_EQ(Intersect(*paths[0], atX, 0), 0);
    EXPECT_EQ(Intersect(above, atX, 0), -1);
    paths[0]->Release();
    turned->Destroy();
}

TEST(Voxels, GoThroughStreams)
{
    const Voxels voxels = Make({{0x03}, {0x01, 0x80}}, {1, 2, 3});
    QRTStreamer written;
    voxels->StreamProxy(written);
    // Cuts the stream shorter by one byte each time; the tree has to come out whole from the full
    // length and from no shorter one.
    for (unsigned length = written.GetLength(); length > 0; --length) {
        QRTStreamer streamer(written.GetBuffer(), static_cast<int>(length));
        const Voxels read(new QRTVizVoxelRep);
        read->UnStreamProxy(streamer);
        EXPECT_EQ(read->GetVoxelGP()->IsWhole() && !streamer.IsCorrupted(), length == written.GetLength());
        if (length < written.GetLength())
            continue;
        EXPECT_EQ(read->GetVoxelGP()->GetCenter(), QRTMathPointf(1, 2, 3));
        EXPECT_EQ(read->GetVoxelGP()->GetLevels()[1]->masks[1], 0x80);
        EXPECT_EQ(read->GetVoxelGP()->GetLevels()[1]->values[1], 0) << "missing values are zeros";
    }
}

TEST(Voxels, AreReadFromSceneFiles)
{
    const Sandbox sandbox;
    const std::string path = sandbox.Path("scene");
    const Voxels voxels = Make({{0x03}, {0x01, 0x80}}, {1, 2, 3});
    for (const bool isCounted : {false, true}) {
        QRTStorage* storage = nullptr;
        QRTStorage::OpenRootStg(path.c_str(), 1, storage);
        QRTVRXContainer root("MAIN", storage, QRTVrxWrite | QRTVrxInMemory);
        QRTVRXContainer* const container =
            root.CreateChildContainer("Applicative Containers")->CreateChildContainer("Voxels");
        // Version 1 has the number of trees before them, version 0 a single tree without a number,
        // so the loop below writes two trees or one.
        container->SetVersion(isCounted);
        if (isCounted)
            container->GetStreamer()->WriteInt(2);
        for (int i = 0; i <= isCounted; ++i)
            voxels->Stream(*container->GetStreamer(), 0);
        ASSERT_EQ(root.Commit(), S_OK);
        const auto all = QRTReadVoxels(path.c_str());
        EXPECT_EQ(all.Size(), isCounted ? 2 : 1);
        for (QRTVizVoxelRep* const read : all) {
            EXPECT_TRUE(read->GetVoxelGP()->IsWhole());
            // A tree from a file gets a sphere of 3 * 8 = 24, wider than the 13.86 of one built in
            // memory.
            EXPECT_FLOAT_EQ(read->GetBoundingElement().GetRadius(), 24);
            read->Destroy();
        }
        EXPECT_TRUE(isCounted || Voxels(QRTReadVoxel(path.c_str()))->GetVoxelGP()->IsWhole());
    }
    EXPECT_EQ(QRTReadVoxel(nullptr), nullptr);
    EXPECT_EQ(QRTReadVoxel("/missing"), nullptr);
}

} // namespace
