/*
 * Checks the lines drawn around 3D bodies, first as bare geometry and later as what a render draws
 * in whole frames. The geometry tests make a small mesh, cylinder or pipe by hand and hand it to
 * an outline builder or to DrawnLines. Look sets the view, adds the surface and computes, in that
 * order, and Measure boils the result down to a count, a length and the points where lines meet.
 * Expected values come from plain geometry. The frame tests share OutlineFrame, whose Draw runs a
 * culling pass and then a logging render, so that a test can compare short strings.
 */
#include "foundation/OwnPrimitive.h"
#include "foundation/QRTLeafContent.h"
#include "frames/QRTVisualizationScheduler.h"
#include "outlines/KnownOutlines.h"
#include "outlines/QRT3DCurvedPipeOutlineBuilder.h"
#include "outlines/QRT3DCylinderOutlineBuilder.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/DrawnLines.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRTLeafLevels.h"
#include "reps3d/SharedOutlines.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <memory>
#include <numbers>

// Silhouettes

namespace {

using Point = std::array<float, 3>;

// What a test keeps of a result, held by value so that it stays usable after the builder has been
// cleared. The order of the lines is lost, which lets tests compare builders that find them in
// different orders.
struct Outline
{
    int count = 0;
    double length = 0;
    bool isClosed = true; ///< every point joins as many lines as lead away from it
    // Number of line ends at each point, keyed by coordinates in tenths, rounded to whole numbers.
    // Ends that differ by rounding fall together: 0.99999 and 1.00001 both give 10. Corners much
    // nearer to each other than a tenth would merge as well.
    std::map<Point, int> ends;
};

Outline Measure(QRTOutlineBuilder& builder)
{
    float* points = nullptr;
    int** owners = nullptr;
    Outline outline;
    builder.GetOutlines(&points, &outline.count, &owners);
    for (int i = 0; i < outline.count; ++i) {
        const QRTMathPointf a(points + 6 * i), b(points + 6 * i + 3);
        outline.length += std::sqrt((b - a) * (b - a));
        for (const QRTMathPointf& p : {a, b})
            ++outline.ends[{std::round(p.x * 10), std::round(p.y * 10), std::round(p.z * 10)}];
    }
    // Only parity is tested. A point where two or four lines end passes, while one or three lines
    // at a single point make the whole outline open. No lines at all count as closed, so isClosed
    // says little without a count or length beside it.
    for (const auto& [point, count] : outline.ends)
        outline.isClosed &= count % 2 == 0;
    return outline;
}

Outline Look(QRTOutlineBuilder& builder, QRT3DBoundingGP& surface, const QRTMathVectorf& sight,
             bool isPerspective = false)
{
    // The eye stands a hundred sight lengths behind the origin: a sight of {-1, -2, -3} puts it at
    // (100, 200, 300). The bodies therefore have to lie near the origin to be in front of it.
    const QRTMathPointf eye = QRTMathPointf() - sight * 100.f;
    builder.SetViewingParameters(eye.Data(), sight.Data(), isPerspective);
    builder.AddSurface(surface);
    builder.ComputeOutlines();
    // Measuring comes before clearing because it reads through pointers that the builder gave out.
    // Clearing afterwards lets the same builder take the next view without the lines of this one.
    const Outline outline = Measure(builder);
    builder.ClearOutlines();
    return outline;
}

/// From the origin to (1, 1, 1), as twelve triangles; or without its top.
std::unique_ptr<QRT3DFaceGP> MakeCube(int triangleCount = 12)
{
    float vertices[24];
    // The bits of a corner's number are its coordinates, lowest bit first: corner 5 is binary 101
    // and lies at (1, 0, 1). For i = 16 that is corner 5 and axis 1, and 5 >> 1 & 1 gives y = 0.
    for (int i = 0; i < 24; ++i)
        vertices[i] = static_cast<float>(i / 3 >> i % 3 & 1);
    // Two triangles for each side, wound so that their normals point outward: 0, 2, 1 gives (0, 0,
    // -1) for the bottom. The order matters, as callers cut the list short: ten triangles lack the
    // top, which comes last, and two leave the bottom alone.
    const int corners[] = {0, 2, 1, 1, 2, 3, 0, 1, 4, 1, 5, 4, 0, 4, 2, 2, 4, 6,
                           1, 3, 5, 3, 7, 5, 2, 6, 3, 3, 6, 7, 4, 5, 6, 5, 7, 6};
    int triangles[36];
    // The face takes offsets into the float array and not corner numbers, so corner 7 becomes 21.
    std::transform(std::begin(corners), std::end(corners), triangles, [](int corner) { return 3 * corner; });
    const float normal[] = {0, 0, 1};
    return std::make_unique<QRT3DFaceGP>(vertices, 24, normal, 3, triangles, triangleCount, nullptr, 0, nullptr,
                                         nullptr, 0, nullptr, nullptr, 0, 1);
}

} // namespace

TEST(Outlines, OfACubeAreAHexagonOrASquare)
{
    QRTOutlineBuilder builder;
    const auto cube = MakeCube();
    for (int turn = 0; turn < 2; ++turn) { // the second time the edges are known
        // Along the diagonal three sides face the eye and three face away, with six edges of
        // length 1 between them. From the front only the four edges around one square remain.
        const Outline corner = Look(builder, *cube, {-1, -1, -1}), front = Look(builder, *cube, {0, 0, -1});
        EXPECT_EQ(corner.count, 6);
        EXPECT_EQ(front.count, 4);
        EXPECT_NEAR(corner.length, 6, 1e-5);
        EXPECT_TRUE(corner.isClosed && front.isClosed);
        // With perspective the eye is at (100, 200, 300), beyond three sides of the cube, so there
        // are six edges again.
        EXPECT_EQ(Look(builder, *cube, {-1, -2, -3}, true).count, 6);
    }
    // Without its top the free borders show from every side
    QRTOutlineBuilder ofOpenCube;
    EXPECT_EQ(Look(ofOpenCube, *MakeCube(10), {0, 0, -1}).count, 4);
}

TEST(Outlines, OfASingleLookAreThoseOfMany)
{
    for (const int triangleCount : {12, 10, 2}) { // whole, without its top, one side alone
        const auto cube = MakeCube(triangleCount);
        // Both builders live through all four views of a body, so the first can reuse what it
        // knows of the edges while the second is told before each look that it is the only one.
        // Comparing ends as well as count catches a result with the right number of lines in the
        // wrong places.
        QRTOutlineBuilder keepsEdges, looksOnce;
        for (const QRTMathVectorf& sight : {QRTMathVectorf(-1, -1, -1), {0, 0, -1}, {3, -1, 2}, {-1, -2, 0.5f}}) {
            looksOnce.SetLooksOnce(true);
            const Outline expected = Look(keepsEdges, *cube, sight, true),
                          outline = Look(looksOnce, *cube, sight, true);
            EXPECT_EQ(outline.count, expected.count) << triangleCount;
            EXPECT_EQ(outline.ends, expected.ends) << triangleCount;
        }
    }
}

/// Who comes back gets what was found then, unless the body has changed, which nobody tells.
TEST(Outlines, OfASecondLookAreTheFirstOnes)
{
    const QRTMathVectorf sight(-1, -2, -3);
    const QRTInternal::KnownOutlines& known = QRTInternal::KnownOutlines::Get();
    // The store of known outlines is shared by the whole process and may hold entries from earlier
    // tests, so only the growth is checked.
    const std::size_t knownBefore = known.GetCount();
    std::vector<std::unique_ptr<QRT3DFaceGP>> cubes;
    // The first two cubes are equal but separate objects, the third is taller. Three looks should
    // thus add two entries: one for the height 1, which the second cube finds again, and one for
    // the height 2.
    for (const float top : {1.f, 1.f, 2.f}) {
        const auto& cube = cubes.emplace_back(MakeCube());
        float* const vertices = cube->GetVertexBuffer()->GetVertices();
        // Floats 14, 17, 20 and 23 are the z coordinates of corners 4 to 7, the top. They are
        // written straight into the vertex buffer, so no call announces the change.
        for (int i = 14; i < 24; i += 3)
            vertices[i] = top;
        QRTOutlineBuilder builder;
        builder.SetLooksOnce(true, true);
        builder.SetViewingParameters(QRTMathPointf().Data(), sight.Data(), 0);
        builder.AddSurface(*cube);
        builder.ComputeOutlines();
        float* points = nullptr;
        int** owners = nullptr;
        int count = 0;
        builder.GetOutlines(&points, &count, &owners);
        ASSERT_EQ(count, 6);
        float highest = 0;
        for (int i = 0; i < count; ++i) {
            highest = std::max({highest, points[6 * i + 2], points[6 * i + 5]});
            // A known outline was found for another face, yet its lines have to be credited to the
            // cube that asks now.
            EXPECT_TRUE(builder.IsOutlineOf(i, cube.get())) << cubes.size();
        }
        // The highest point tells whether the lines belong to this shape: an outline taken over
        // from the cubes of height 1 would give 1 here in place of 2.
        EXPECT_EQ(highest, top) << cubes.size();
    }
    EXPECT_EQ(known.GetCount(), knownBefore + 2);
}

/// A thousand equal screws keep one outline, though each has faces of its own.
TEST(Outlines, OfEqualBodiesAreKeptOnce)
{
    // Makes a body that differs from its siblings in one respect: the height of the single corner
    // (1, 1, 1), whose z is float 23, the colour, or the number of triangles. The rep takes over
    // the cube and is released through Destroy, hence the deleter.
    const auto keep = [](float top, int red = 0, int triangleCount = 12) {
        auto cube = MakeCube(triangleCount);
        cube->GetVertexBuffer()->GetVertices()[23] = top;
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::SolidType);
        look.SetColorRGBA(red, 0, 0, 255);
        return std::unique_ptr<QRT3DCustomRep, void (*)(QRTRep*)>(new QRT3DCustomRep(cube.release(), look),
                                                                  [](QRTRep* rep) { rep->Destroy(); });
    };
    // With areAllOutlined set, a body yields two pieces, and the outline is the last of them.
    const auto getOutline = [](const QRT3DCustomRep& rep) {
        QRTLeafContent content;
        content.areAllOutlined = true;
        EXPECT_TRUE(rep.GetLeafContent(content));
        EXPECT_EQ(content.pieces.size(), 2);
        return content.pieces.back();
    };
    auto screw = keep(1), twin = keep(1, 200);
    const auto higher = keep(2), open = keep(1, 0, 10);
    const QRTLeafPiece outline = getOutline(*screw), ofTwin = getOutline(*twin);
    // Colour belongs to the look and not to the shape, so the red twin shares the primitive but
    // keeps its own look. One moved corner or a missing top is enough for a primitive of its own.
    EXPECT_EQ(outline.primitive, ofTwin.primitive);
    EXPECT_FALSE(outline.look == ofTwin.look);
    EXPECT_NE(outline.primitive, getOutline(*higher).primitive);
    EXPECT_NE(outline.primitive, getOutline(*open).primitive);

    const auto last = keep(1);
    QRT3DBoundingGP* const faces[] = {static_cast<QRT3DBoundingGP*>(last->GetGP(0))};
    // A weak pointer watches the shared outline without keeping it alive. The body used for the
    // search has the same shape as the first two but was never asked for its own outline, so it
    // doesn't hold one either.
    const std::weak_ptr<QRTInternal::DrawnLines> kept = QRTInternal::SharedOutlines::Get().Find(faces, true);
    EXPECT_EQ(kept.lock().get(), outline.primitive);
    // The outline has to live as long as one of its users: it survives the first body and goes
    // with the second. The pieces fetched above are still in scope then and don't count as users.
    screw.reset();
    EXPECT_FALSE(kept.expired());
    twin.reset();
    EXPECT_TRUE(kept.expired());
}

/// A grid whose ends meet but for rounding, as do its corners at the poles: neither shows. Strips have triangles
/// without an area there.
TEST(Outlines, OfABallAreOneRing)
{
    constexpr int Columns = 16, Rows = 8;
    std::vector<float> vertices;
    std::vector<int> triangles, strips;
    // A strip takes two corners for each of the 17 points of a row, 34 in all. The 17th point
    // repeats the first, because the strip has to come round to where it began.
    const std::vector<int> stripLengths(Rows, 2 * (Columns + 1));
    for (int row = 0; row <= Rows; ++row)
        for (int column = 0; column <= Columns; ++column) {
            // Angles come from the float value of pi, so sin(down) in the last row is about -9e-8
            // and not 0. The corners at that pole, like the last and first columns, therefore meet
            // only roughly, and have to be matched with a tolerance.
            const float around = 2 * std::numbers::pi_v<float> * column / Columns,
                        down = std::numbers::pi_v<float> * row / Rows, width = 10 * std::sin(down);
            vertices.insert(vertices.end(), {width * std::cos(around), width * std::sin(around), 10 * std::cos(down)});
            const int a = 3 * (row * (Columns + 1) + column), b = a + 3, c = a + 3 * (Columns + 1), d = c + 3;
            if (row < Rows && column < Columns)
                triangles.insert(triangles.end(), {a, c, d, a, d, b});
            if (row < Rows)
                strips.insert(strips.end(), {a, c});
        }
    const int size = static_cast<int>(vertices.size()), triangleCount = static_cast<int>(triangles.size() / 3);
    const float normal[] = {0, 0, 1};
    // The scale multiplies the vertices in place and adds up over the turns. That works because
    // the first two are 1; a turn added after the one with 1000 would start from the enlarged
    // ball.
    for (const auto& [asStrips, scale] : {std::pair(false, 1.f), {true, 1.f}, {false, 1000.f}}) {
        for (float& coordinate : vertices)
            coordinate *= scale;
        QRT3DFaceGP ball(vertices.data(), size, normal, 3, triangles.data(), asStrips ? 0 : triangleCount,
                         strips.data(), asStrips ? Rows : 0, stripLengths.data(), nullptr, 0, nullptr, nullptr, 0, 1);
        QRTOutlineBuilder builder;
        // Columns are 22.5 degrees apart and this sight points to 11.3 degrees, close to the
        // middle between two of them. The facets between 90 and 112.5 degrees are thus seen almost
        // edge on, where rounding could easily make the outline jump from column to column.
        const Outline outline = Look(builder, ball, {1, 0.2f, 0}); // along two columns
        EXPECT_TRUE(outline.isClosed) << asStrips << scale;
        // Sixteen chords of 3.90 make 62.4 against 62.8 for a true circle. The tolerance of 4
        // leaves room for a few detours but not for a line down the seam, which would add about
        // 31.
        EXPECT_NEAR(outline.length / scale, 20 * std::numbers::pi, 4) << asStrips << scale;

        QRT3DBoundingGP* const surfaces[] = {&ball};
        const QRTInternal::OwnPrimitive<QRTInternal::DrawnLines> lines(
            QRTInternal::DrawnLines::MakeOutline(surfaces, false));
        // There is one entry for each point, not for each line. The ball is centred on the origin,
        // so a direction leads outward exactly if its product with the point's position is
        // positive.
        for (std::size_t i = 0; i < lines->GetBeside().size(); ++i)
            EXPECT_GT(QRTMathVectorf(lines->GetBeside()[i].first) *
                          (QRTMathPointf(lines->GetPoints() + 3 * i) - QRTMathPointf()),
                      0)
                << "it steps aside to where nothing covers it " << asStrips;

        QRTLeafView view;
        view.isPerspective = false;
        view.sight = {1, 0.2f, 0};
        const QRTInternal::OwnPrimitive<QRTInternal::DrawnLines> part(lines->MakePartSeenFrom(view));
        const QRTInternal::OwnPrimitive<QRT3DLineGP> seen(lines->GetSeenOutline(view));
        // The part may hold more than what is finally seen but must not lose a line of it. It also
        // has to stay below a quarter of all points, or choosing it would save little.
        EXPECT_GE(part->GetNbPoints(), seen->GetNbPoints()) << asStrips;
        EXPECT_LT(part->GetNbPoints(), lines->GetNbPoints() / 4) << asStrips;
    }
}

/// Several threads work on them. Rings have saddles on their inner side.
TEST(Outlines, OfALargeBodyAreThoseOfItsLumps)
{
    // Each ring has 60 * 24 * 2 = 2880 triangles, the body 17280. The rings are 160 high and stand
    // 1000 apart, so they share no point, and the body's lines must be exactly those of the rings
    // taken one by one.
    constexpr int Lumps = 6, Around = 60, Across = 24;
    using Line = std::array<float, 14>; // both ends, what lies beside, and the saddle
    const auto addLines = [](const QRTInternal::OwnPrimitive<QRTInternal::DrawnLines>& lines, std::vector<Line>& to) {
        for (std::size_t i = 0; i < lines->GetBeside().size() / 2; ++i) {
            // The new entry starts as zeros, so a line without a saddle has zeros in its last
            // three places and still compares properly. Floats 0 to 5 are the ends, 6 to 10 what
            // lies beside, 11 to 13 the saddle.
            Line& line = to.emplace_back();
            std::copy_n(lines->GetPoints() + 6 * i, 6, line.begin());
            const auto& [first, second] = lines->GetBeside()[2 * i + 1];
            std::copy_n(second, 2, std::copy_n(first, 3, line.begin() + 6));
            // Saddles are matched to lines by index, and their list may be shorter than that of
            // the lines.
            if (i < lines->GetSaddles().size()) {
                const QRTInternal::SaddleEdge& saddle = lines->GetSaddles()[i];
                std::ranges::copy(std::array{saddle.along, saddle.across, saddle.step}, line.begin() + 11);
            }
        }
        return lines->GetSaddles().size();
    };
    std::vector<std::unique_ptr<QRT3DFaceGP>> rings;
    std::vector<QRT3DBoundingGP*> body;
    std::vector<Line> ofLumps, ofBody;
    std::size_t saddleCount = 0;
    for (int lump = 0; lump < Lumps; ++lump) {
        std::vector<float> vertices;
        std::vector<int> triangles;
        for (int i = 0; i < Around; ++i)
            for (int j = 0; j < Across; ++j) {
                const float around = 2 * std::numbers::pi_v<float> * i / Around,
                            across = 2 * std::numbers::pi_v<float> * j / Across, radius = 300 + 80 * std::cos(across);
                vertices.insert(vertices.end(), {radius * std::cos(around), radius * std::sin(around),
                                                 80 * std::sin(across) + 1000 * lump});
                // The remainders close the ring both ways without repeated vertices: after i = 59
                // comes row 0, and after j = 23 comes column 0.
                const int next = (i + 1) % Around * Across, beside = (j + 1) % Across, a = 3 * (i * Across + j),
                          b = 3 * (next + j), c = 3 * (next + beside), d = 3 * (i * Across + beside);
                triangles.insert(triangles.end(), {a, b, c, a, c, d});
            }
        const float normal[] = {0, 0, 1};
        rings.push_back(std::make_unique<QRT3DFaceGP>(vertices.data(), static_cast<int>(vertices.size()), normal, 3,
                                                      triangles.data(), static_cast<int>(triangles.size() / 3), nullptr,
                                                      0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1));
        body.push_back(rings.back().get());
        saddleCount += addLines(QRTInternal::OwnPrimitive<QRTInternal::DrawnLines>(QRTInternal::DrawnLines::MakeOutline(
                                    std::span<QRT3DBoundingGP* const>(body).last(1), false)),
                                ofLumps);
    }
    // Without this check the comparison below would also pass if no saddles were found in either
    // case.
    EXPECT_GT(saddleCount, 0);
    EXPECT_EQ(
        addLines(QRTInternal::OwnPrimitive<QRTInternal::DrawnLines>(QRTInternal::DrawnLines::MakeOutline(body, false)),
                 ofBody),
        saddleCount);
    // The order of the lines may depend on how the work was shared out, so both lists are sorted
    // first. The floats are then compared exactly, without a tolerance.
    std::ranges::sort(ofLumps);
    std::ranges::sort(ofBody);
    EXPECT_TRUE(ofBody == ofLumps);
}

/// One lies right upon the other, as a layer of paint does.
TEST(Outlines, OfTwoSheetsAreThoseOfBoth)
{
    // The sheets are two triangles only 0.0005 apart. If their corners were taken for the same
    // points, their borders would pair up and vanish; kept apart, they give three lines each.
    const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 5e-4f, 1, 0, 5e-4f, 0, 1, 5e-4f}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 9, 12, 15};
    QRT3DFaceGP sheets(vertices, 18, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    QRTOutlineBuilder builder;
    EXPECT_EQ(Look(builder, sheets, {0, 0, -1}).count, 6);
}

/// Flat faces have such triangles where corners of openings stand in a row, here on both sides of it. Rounding turns them anyhow.
TEST(Outlines, DontRunAlongSlivers)
{
    const QRTMathPointf origin(30, -70, 110);
    const QRTMathVectorf way(0.3f, 0.7f, 0.2f), aside(0.7f, -0.3f, 0.1f), sight = way ^ aside;
    std::vector<float> vertices;
    // Corners 0 to 3 stand in a row along one line, while 4 and 5 lie four steps to either side of
    // it. The uneven origin and directions keep the row from being exactly straight in floats.
    for (const auto& [along, across] : {std::pair(0, 0), {1, 0}, {2, 0}, {3, 0}, {1, -4}, {1, 4}}) {
        const QRTMathPointf point = origin + way * float(along) + aside * float(across);
        vertices.insert(vertices.end(), point.Data(), point.Data() + 3);
    }
    // The first two triangles, 0 1 3 and 0 3 2, use only corners of the row and are the slivers.
    // The other four are the real surface, two on each side.
    const int triangles[] = {0, 3, 9, 0, 9, 6, 0, 6, 15, 6, 9, 15, 3, 0, 12, 9, 3, 12};
    const float normal[] = {0, 0, 1};
    // Whole, the face has four outer borders. Without its last triangle, 3 1 4, it has the borders
    // 0-5, 5-3, 0-4 and 4-1 and the stretch from 1 to 3, which counts as two lines because corner
    // 2 lies on it.
    for (const auto& [triangleCount, lineCount] : {std::pair(6, 4), {5, 6}}) { // the last one fills an opening
        QRT3DFaceGP face(vertices.data(), static_cast<int>(vertices.size()), normal, 3, triangles, triangleCount,
                         nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
        for (const bool once : {false, true})
            for (const QRTMathVectorf& from : {sight, -sight, sight + way}) {
                QRTOutlineBuilder builder;
                builder.SetLooksOnce(once);
                const Outline outline = Look(builder, face, from);
                EXPECT_EQ(outline.count, lineCount) << once;
                EXPECT_TRUE(outline.isClosed) << once;
            }
    }
}

/// Of a saddle. As if they weren't there.
TEST(Outlines, LeaveOutDamagedTriangles)
{
    // Offset of the vertex at x = 4, y = 4, in floats: 3 * 36 = 108. It lies inside the grid,
    // where six triangles meet.
    constexpr int Side = 8, Damaged = 3 * (4 * Side + 4);
    std::vector<float> vertices;
    std::vector<int> all, sound;
    for (int x = 0; x < Side; ++x)
        for (int y = 0; y < Side; ++y) {
            vertices.insert(vertices.end(), {1.f * x, 1.f * y, 0.02f * (x * x - y * y)});
            const int a = 3 * (x * Side + y), b = a + 3 * Side;
            // The last row and column only supply vertices, as no cell starts there. Triangles
            // that use the damaged vertex go into one list but not the other, which leaves 92 of
            // 98.
            for (const std::array<int, 3>& triangle : {std::array{a, b, b + 3}, {a, b + 3, a + 3}})
                if (x + 1 < Side && y + 1 < Side) {
                    all.insert(all.end(), triangle.begin(), triangle.end());
                    if (std::ranges::find(triangle, Damaged) == triangle.end())
                        sound.insert(sound.end(), triangle.begin(), triangle.end());
                }
        }
    const auto getLines = [&](const std::vector<int>& triangles) {
        QRT3DFaceGP face(vertices.data(), static_cast<int>(vertices.size()), nullptr, 0, triangles.data(),
                         static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                         1);
        QRT3DBoundingGP* const surfaces[] = {&face};
        const QRTInternal::OwnPrimitive<QRTInternal::DrawnLines> lines(
            QRTInternal::DrawnLines::MakeOutline(surfaces, false));
        // Points are copied out because lines and face end with this call. A NaN among them would
        // make the comparison fail, since it never equals itself.
        return std::vector(lines->GetPoints(), lines->GetPoints() + 3 * lines->GetNbPoints());
    };
    // This is computed while the vertices are still whole. The damage can't reach it later,
    // because the sound triangles don't use that vertex.
    const std::vector<float> expected = getLines(sound);
    for (const float value : {NAN, INFINITY}) {
        vertices[Damaged + 1] = value;
        EXPECT_EQ(getLines(all), expected) << value;
    }
}

/// Of a ring: its two borders. None of its triangles counts as too small to have sides.
TEST(Outlines, AreAsManyInMetresAsInMillimetres)
{
    constexpr int Steps = 48;
    for (const float unit : {1.f, 0.001f}) {
        std::vector<float> vertices;
        std::vector<int> strip;
        for (int i = 0; i <= Steps; ++i)
            for (const float radius : {2 * unit, 9 * unit}) {
                // The remainder sends the last step back to angle 0, so the ring closes on exactly
                // equal points. The sides along the inner border are about 0.26 long, or 0.00026
                // with the small unit, and a fixed limit on size could drop them.
                const float angle = 6.2831853f * static_cast<float>(i % Steps) / Steps;
                strip.push_back(static_cast<int>(vertices.size()));
                vertices.insert(vertices.end(), {radius * std::cos(angle), radius * std::sin(angle), 0});
            }
        const int length = static_cast<int>(strip.size());
        QRT3DFaceGP face(vertices.data(), static_cast<int>(vertices.size()), nullptr, 0, nullptr, 0, strip.data(), 1,
                         &length, nullptr, 0, nullptr, nullptr, 0, 1);
        QRT3DBoundingGP* const surfaces[] = {&face};
        const QRTInternal::OwnPrimitive<QRTInternal::DrawnLines> lines(
            QRTInternal::DrawnLines::MakeOutline(surfaces, false));
        // Two borders of 48 lines with two points each make 192. Lines between flat neighbours
        // must not appear.
        EXPECT_EQ(lines->GetNbPoints(), 2 * 2 * Steps) << unit;
    }
}

TEST(Outlines, OfACylinderAreTwoLinesAndTwoArcs)
{
    constexpr float Radius = 2, Length = 10;
    float base[] = {0, 0, 0}, axis[] = {0, 0, Length};
    QRT3DCylinderGP cylinder(base, axis, Radius, 0.001f);
    QRT3DCylinderOutlineBuilder builder;
    constexpr double Circle = 2 * std::numbers::pi * Radius;
    for (const QRTMathVectorf& sight : {QRTMathVectorf(1, 0, 0), {0.3f, 0.8f, 0}, {1, 0, -1}, {-1, 2, 1}}) {
        const Outline outline = Look(builder, cylinder, sight);
        EXPECT_TRUE(outline.isClosed);
        // Lengths are measured in space and not as seen, so slanted views give the same sum: half
        // a circle at each end and two sides, 12.57 + 20 = 32.57.
        EXPECT_NEAR(outline.length, Circle + 2 * Length, 0.4) << sight.x;
    }
    // Along the axis the sides are seen edge on and a single circle of 12.57 is left.
    for (const float z : {1.f, -1.f}) {
        const Outline end = Look(builder, cylinder, {0, 0, z});
        EXPECT_TRUE(end.isClosed);
        EXPECT_NEAR(end.length, Circle, 0.05);
    }
}

/// From whichever end it is given.
TEST(Outlines, OfACylinderHasItsWidestPlacesAsSides)
{
    float base[] = {0, 0, 0}, unused[6], *ring = nullptr, *normals = nullptr;
    int count = 0;
    for (const float height : {10.f, -10.f}) {
        float axis[] = {0, 0, height};
        // The coarse tolerance of 0.1 makes the ring a visible polygon, so its widest corner
        // depends on the direction of the look.
        QRT3DCylinderGP cylinder(base, axis, 2, 0.1f);
        cylinder.Get(&ring, &count, &normals, unused, unused + 3);
        for (float at = 0; at < 6; at += 0.1f) {
            // The vector aside is level and at right angles to the sight, so the product with it
            // tells how far out a point appears. It has no z, and either end of a side line would
            // give the same width.
            const QRTMathVectorf sight(std::cos(at), std::sin(at), -0.5f), aside(std::sin(at), -std::cos(at), 0);
            QRT3DCylinderOutlineBuilder builder;
            builder.SetViewingParameters(base, sight.Data(), false);
            builder.AddSurface(cylinder);
            builder.ComputeOutlines();
            float widest = 0, width = 0;
            for (int i = 0; i < count; ++i)
                widest = std::max(widest, aside * QRTMathVectorf(ring + 3 * i));
            // Lines with a zero outward are passed over. The sides have to sit on the widest
            // corner itself, not merely near it.
            for (int i = 0; i < builder.GetOutlineCount(); ++i)
                if (const auto line = builder.GetOutline(i); line.outward * line.outward > 0)
                    width = std::max(width, aside * QRTMathVectorf(line.ends));
            EXPECT_NEAR(width, widest, 1e-4) << height << ' ' << at;
        }
    }
}

/// Lines step aside where a steep face beside them would cover half of them. One looks squarely at a bar with the section of a T,
/// whose foot hides the inner corners: their dashes lie under the lines before them. Turned inside out a bar shows its far edges.
TEST(Outlines, StayInTheirPlaceInTheCornersOfABarThatIsSeenSquarely)
{
    constexpr float Section[][2] = {{-4, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 6}, {-1, 6}, {-1, 1}, {-4, 1}};
    constexpr int Corners = std::size(Section);
    std::vector<float> points;
    for (const float z : {0.f, 20.f})
        for (const auto& [x, y] : Section)
            points.insert(points.end(), {x, y, z});
    // Six triangles fill the section: two for the foot's full width, two for the middle and two
    // for the stem. One end takes them in reverse order so that both ends face outward.
    const int end[] = {0, 1, 2, 0, 2, 3, 0, 3, 6, 0, 6, 7, 3, 4, 5, 3, 5, 6};
    std::vector<int> triangles;
    for (int i = 0; i < static_cast<int>(std::size(end)); i += 3) {
        triangles.insert(triangles.end(), {end[i], end[i + 2], end[i + 1]});
        triangles.insert(triangles.end(), {end[i] + Corners, end[i + 1] + Corners, end[i + 2] + Corners});
    }
    for (int i = 0; i < Corners; ++i) {
        const int next = (i + 1) % Corners;
        triangles.insert(triangles.end(), {i, next, next + Corners, i, next + Corners, i + Corners});
    }
    for (int& corner : triangles)
        corner *= 3;
    for (const bool isInsideOut : {false, true}) {
        // Swapping two corners of each triangle flips its facing. It happens once, in place,
        // before both views of the second turn, so the order false, true matters.
        for (std::size_t i = 0; isInsideOut && i < triangles.size(); i += 3)
            std::swap(triangles[i], triangles[i + 1]);
        for (const float ahead : {1.f, -1.f}) {
            const QRTMathVectorf sight(0, ahead, 0);
            const QRTMathPointf eye = QRTMathPointf() - sight * 100.f;
            QRTOutlineBuilder builder;
            builder.SetViewingParameters(eye.Data(), sight.Data(), false);
            builder.AddTesselation(points.data(), triangles.data(), static_cast<int>(triangles.size() / 3), nullptr,
                                   nullptr, 0, nullptr, nullptr, 0, nullptr);
            builder.ComputeOutlines();
            int aside = 0;
            for (int i = 0; i < builder.GetOutlineCount(); ++i) {
                const auto line = builder.GetOutline(i);
                // Only lines that run along the bar count, which are those whose ends differ in z.
                // A nonzero outward marks a line that steps aside.
                aside += line.ends[2] != line.ends[5] && line.outward * line.outward > 0;
            }
            EXPECT_EQ(aside > 0, isInsideOut) << ahead;
        }
    }
}

/// Whichever way its rings turn.
TEST(Outlines, OfAPipeAreClosed)
{
    constexpr int Ring = 16;
    constexpr float Bend = 10, Radius = 1, Turn = 2 * std::numbers::pi_v<float>;
    const auto makePipe = [](int sections, bool isTurned, float turn) {
        auto* const spine = new float[3 * sections];
        auto* const rings = new float[3 * sections * Ring];
        for (int s = 0; s < sections; ++s) {
            // The last section lies exactly at the full turn, hence the division by one less than
            // their number. The vector out points from the centre of the bend to the spine and
            // spans the ring together with the z axis.
            const float at = turn * s / (sections - 1), out[] = {std::cos(at), std::sin(at)};
            const QRTMathPointf centre(Bend * out[0], Bend * out[1], 0);
            std::copy_n(centre.Data(), 3, spine + 3 * s);
            for (int i = 0; i < Ring; ++i) {
                const float c = Radius * std::cos(Turn * i / Ring), h = Radius * std::sin(Turn * i / Ring);
                const QRTMathPointf point = centre + QRTMathVectorf(c * out[0], c * out[1], h);
                // Turned rings hold the same points in reverse order, so the outline has to come
                // out the same although the winding is opposite.
                std::copy_n(point.Data(), 3, rings + 3 * (s * Ring + (isTurned ? Ring - 1 - i : i)));
            }
        }
        // Both directions point out of the pipe: at the start against the way the spine runs, at
        // the end along it.
        float start[] = {0, -1, 0}, end[] = {-std::sin(turn), std::cos(turn), 0};
        return std::unique_ptr<QRT3DCurvedPipeGP>(
            new QRT3DCurvedPipeGP(spine, sections, rings, Ring, start, end, Radius));
    };
    for (const int sections : {9, 3}) {
        const auto pipe = makePipe(sections, false, Turn / 4), turned = makePipe(sections, true, Turn / 4);
        QRT3DCurvedPipeOutlineBuilder builder;
        const Outline above = Look(builder, *pipe, {0, 0, -1});
        EXPECT_TRUE(above.isClosed);
        // The arcs have radii 11 and 9, together 20 * pi / 2 = 31.4, and the ends add 6.3. With
        // three sections each arc is only two chords, which makes the sum about 0.84 shorter, just
        // within the tolerance.
        EXPECT_NEAR(above.length, Turn / 4 * 2 * Bend + 2 * Turn / 2 * Radius, 0.9); // two arcs, and half of each end
        for (float at = 0; at < Turn; at += 0.3f)
            for (const float height : {-1.1f, 0.f, 0.3f}) {
                const QRTMathVectorf sight(std::cos(at), std::sin(at), height);
                const Outline outline = Look(builder, *pipe, sight);
                EXPECT_TRUE(outline.isClosed) << at << ' ' << height;
                EXPECT_TRUE(Look(builder, *turned, sight).ends == outline.ends) << at << ' ' << height;
            }
    }
    // Of the 33 sections the last repeats the first, so the pipe closes upon itself. Its outline
    // is then two full circles, and no fans are expected to cap it.
    const auto whole = makePipe(33, false, Turn); // it has no ends
    QRT3DCurvedPipeOutlineBuilder builder;
    const Outline above = Look(builder, *whole, {0, 0, -1});
    EXPECT_TRUE(above.isClosed);
    EXPECT_NEAR(above.length, Turn * 2 * Bend, 0.9);
    EXPECT_EQ(QRTInternal::SurfaceLists(*whole).fanCount, 0);
}

// --- In frames -----------------------------------------------------------------------------------------------------------

namespace {

using enum QRTViewMode::Bit;

// Draws nothing and notes each call as a word instead. For lines the number of points is noted
// too, and each entry ends with a space, which expected strings have to include.
class Log : public QRTDrawRender
{
public:
    explicit Log(const QRTSupport& support) : QRTDrawRender(support) {}
    void Draw3DFace(QRT3DFaceGP&) override { log += "face "; }
    void Draw3DCylinder(QRT3DCylinderGP&, int) override { log += "cylinder "; }
    void Draw3DLine(QRT3DLineGP& line) override { log += "line " + std::to_string(line.GetNbPoints()) + ' '; }
    void SetRepViewMode(QRTVizElementType, int mode) override { log += "mode " + std::to_string(mode) + ' '; }
    std::string log;
};

// Holds one camera that looks down from (0, 0, 100) at the origin, and one rep. The destructor
// destroys the rep without testing for null, so each test has to call Show once.
struct OutlineFrame : testing::Test
{
    OutlineFrame()
    {
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(100);
        views.Append(&camera);
    }
    ~OutlineFrame() override { rep->Destroy(); }

    std::string Draw(int viewMode)
    {
        // All bits are cleared first, since modes from an earlier Draw in the same test would
        // otherwise add up.
        support.SetViewMode(~0, 0);
        support.SetViewMode(viewMode, 1);
        QRTVisualizationScheduler::LockCachedDestructions(); // as every frame does: outlines live as long
        const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
        // Culling runs before the logged draw on the same views, and the display lists are reset
        // only after both, while destructions are still locked.
        culling->Draw(views, 0, 0);
        Log log(support);
        log.Draw(views, 0, 0);
        support.ResetDL(views);
        QRTVisualizationScheduler::UnlockCachedDestructions();
        return log.log;
    }
    void Show(QRT3DRep* shown)
    {
        rep = shown;
        camera.AddRep(rep);
    }

    QRTSupport support{400, 400, nullptr};
    QRT3DViewpoint camera;
    list<QRTViewpoint> views;
    QRT3DRep* rep = nullptr;
};

} // namespace

TEST_F(OutlineFrame, OutlinesShowOutlinesInPlaceOfSurfaces)
{
    Show(new QRT3DCylinderRep(QRTMathPointf(-5, 0, 0), QRTMathPointf(5, 0, 0), 2));
    EXPECT_EQ(Draw(Shading), "cylinder ");
    EXPECT_THAT(Draw(Outlines), testing::MatchesRegex("line [0-9]+ "));
    // The second frame repeats the first, now that the outline may already be there, and must
    // still give lines and no cylinder.
    EXPECT_THAT(Draw(Outlines), testing::MatchesRegex("line [0-9]+ "));
}

TEST_F(OutlineFrame, RepsMayHaveAViewModeOfTheirOwn)
{
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const leaf = new QRT3DCustomRep(MakeCube().release(), look);
    // The sphere has to enclose the cube, whose farthest corner is 1.73 from the origin, or
    // culling might drop it.
    leaf->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 2, 0));
    Show(leaf);
    EXPECT_EQ(Draw(Shading | RepsDecide), "face ");
    leaf->SetViewMode(Wireframe, 1, 1);
    // The rep's own mode is set just before its face and taken back with -1 right after, so it
    // can't leak to whatever is drawn next.
    EXPECT_EQ(Draw(Shading | RepsDecide), "mode 129 face mode -1 ");
    EXPECT_EQ(Draw(Shading), "face "); // it needs the permission of the view …
    leaf->SetViewMode(Wireframe, 1, 0);
    EXPECT_EQ(Draw(Shading), "mode 129 face mode -1 "); // … unless it says so
}
