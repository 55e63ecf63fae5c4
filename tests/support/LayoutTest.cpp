// How a picture larger than the card's is cut into tiles, and what a support leaves behind when it is copied.
#include "support/PlainWindow.h"
#include "support/VisSupportData.h"
#include "support/VisSupportLayout.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Checks how a layout cuts a picture into tiles, and how a snapshot carries the settings of one
// support to another. GetTiles turns a whole layout into one string that a table can hold.
// StartDraw has to succeed first, otherwise the result is "none"; then each NextTile must succeed
// before GetTileLayout is asked, and its failure ends the walk. A tile reads as position and size,
// followed by a letter for each side with an overlap, in the fixed order l, r, b, t.
std::string GetTiles(VisSupportLayout& layout)
{
    std::string tiles;
    if (FAILED(layout.StartDraw()))
        return "none";
    while (SUCCEEDED(layout.NextTile())) {
        int x, y, width, height, left, right, bottom, top;
        layout.GetTileLayout(x, y, width, height, left, right, bottom, top);
        tiles += (tiles.empty() ? "" : ", ") + std::to_string(x) + " " + std::to_string(y) + " " +
                 std::to_string(width) + "x" + std::to_string(height);
        for (const auto& [overlap, side] : {std::pair(left, 'l'), {right, 'r'}, {bottom, 'b'}, {top, 't'}})
            if (overlap)
                tiles += side;
    }
    return tiles;
}

} // namespace

TEST(Layouts, CoverThePictureWithTiles)
{
    // Without overlaps the last tile is moved back rather than made smaller: 1000 - 524 = 476 and
    // 700 - 524 = 176. With them each overlapping side takes 104 from the tile, which leaves 420
    // with one such side and 316 with two; the last column then starts at 1000 - 420 = 580.
    const struct
    {
        const char* what;
        int width, height, tile, overlaps;
        const char* tiles;
    } cases[] = {
        {"one is enough", 300, 200, 524, 1, "0 0 300x200"},
        {"the last ones end with the picture", 1000, 700, 524, 0,
         "0 0 524x524, 476 0 524x524, 0 176 524x524, 476 176 524x524"},
        {"with overlaps", 1000, 700, 524, 1,
         "0 0 420x420rt, 420 0 316x420lrt, 580 0 420x420lt, 0 280 420x420rb, 420 280 316x420lrb, 580 280 420x420lb"},
        {"narrower than a tile", 300, 1200, 524, 1,
         "0 0 300x420t, -120 420 420x316lbt, -120 736 420x316lbt, -120 780 420x420lb"},
        {"no picture", 0, 200, 524, 0, "none"},
        {"more than anybody waits for", 1 << 30, 1 << 30, 524, 0, "none"},
    };
    for (const auto& c : cases) {
        VisSupportLayout layout(c.width, c.height);
        layout.SetTileSize(c.tile, c.tile);
        layout.SetTileOverlapMode(c.overlaps);
        EXPECT_EQ(GetTiles(layout), c.tiles) << c.what;
    }

    VisSupportLayout layout(100, 600);
    EXPECT_EQ(layout.SetTileSize(-1, 10), E_FAIL);
    layout.SetTileOverlapMode(1);
    layout.SetTileSize(100, 600);
    layout.SetZoom(2);
    EXPECT_EQ(GetTiles(layout), "none") << "the overlaps are wider than the tile";
    EXPECT_EQ(layout.SetZoom(0), E_FAIL);
}

TEST(SupportSnapshots, KeepTheViewsAndLookOfASupport)
{
    QRTSupport support(640, 480, nullptr);
    const auto camera = QRTMake<QRT3DViewpoint>();
    // The support takes over the reference it is given, so a second one is made and detached while
    // camera keeps its own.
    support.AddViewpoint(QRTRef(camera).Detach(), 1);
    support.SetStereoMode(1, 0.8f);
    support.SetViewMode(8, 1);
    const float points[3] = {1, 2, 3}, normals[3] = {0, 0, 1};
    support.AddClippingPlane(1, points, normals, 1);
    {
        VisSupportData data(support);
        data.AddClippingPlane(7, points, normals, 0);
        // Taken while data still has the viewpoint, to show later that the two have separate
        // lists.
        const VisSupportData copy(data);
        QRTSupport other(10, 10, nullptr);
        data.InitSupport(other);
        // Called twice on purpose: each call adds clones of the viewpoints to those already there,
        // so one camera becomes two.
        data.InitSupport(other);
        EXPECT_EQ(other.GetListOfViewpoint().Size(), 2) << "clones";
        EXPECT_NE(other.GetListOfViewpoint()[0], camera.Get());
        EXPECT_EQ(other.GetViewMode(), support.GetViewMode());
        // Both stereo and width are filled by two different calls, so each value must be checked
        // before the next call overwrites it.
        int stereo;
        float width, height, *outPoints, *outNormals;
        other.GetStereoMode(&stereo, &width);
        EXPECT_EQ(stereo, 1);
        EXPECT_EQ(other.IsClipped(&outPoints, &outNormals, &stereo), 1);
        EXPECT_EQ(outPoints[2], 3);
        other.GetWidthAndHeight(width, height);
        // The support was made 10 by 10, so the size too comes from the snapshot.
        EXPECT_EQ(width, 640);

        data.RemoveViewpoint(camera.Get());
        // RemoveViewpoint only takes the viewpoint off the list. The reference that data held
        // passes to the caller, who has to release it.
        camera->Release();
        EXPECT_TRUE(data.GetListOfViewpoint().IsEmpty());
        EXPECT_EQ(copy.GetListOfViewpoint().Size(), 1);
    }
    // One reference is camera's, one the support's and one comes from this AddRef. A higher number
    // would mean that a snapshot had kept one.
    EXPECT_EQ(camera->AddRef(), 3u) << "one is the support's";
    camera->Release();
}
