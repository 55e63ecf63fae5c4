// What lies under a cursor, and in a region, of drawings.
#include "fonts/QRTFont.h"
#include "images/QRTPixelImage.h"
#include "mathematics/QRTMathTransformation.h"
#include "picking/PickedView.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingInsideRender.h"
#include "picking/QRTPickingNoInsideRender.h"
#include "picking/QRTPickingNoOutsideRender.h"
#include "picking/QRTPickingOutsideRender.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "renders/QRTCullingRender.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DImagePixelRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "support/PlainWindow.h"
#include "support/QRTSupport.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <set>

namespace {

/// A sheet of 800 by 600 pixels whose middle is the origin.
class Sheet
{
public:
    Sheet() : _support(800, 600, nullptr), _view(QRTMake<QRT2DViewpoint>()) {}
    // Runs while _view still exists. A rep is taken out of the view before it is destroyed, so the
    // view never holds a dead one.
    ~Sheet()
    {
        for (QRT2DRep* rep : _reps) {
            _view->RemoveRep(rep);
            rep->Destroy();
        }
    }

    // Keeps the rep for the destructor, so callers must not destroy it. Only what stands directly
    // in the view comes here; the rest is given to a bag with AddChild. The result has the type of
    // the argument, for filling a bag at once.
    template <class Rep>
    Rep& Add(Rep* rep)
    {
        _view->AddRep(rep);
        _reps.push_back(rep);
        return *rep;
    }
    // x and y are in the model, half is in pixels: the default 3 asks for a window of 6 by 6
    // pixels round the point, at any zoom.
    template <class Render = QRTPickingRender>
    QRTPickPathList& Pick(float x, float y, float half = 3)
    {
        const QRTMathPoint2Df pixel = GetPixel({x, y});
        return PickPixel<Render>(pixel.x, pixel.y, half);
    }
    // The result refers to the member hits, which the next pick overwrites. Take what is needed
    // from it, as GetLeaves does, before picking again.
    template <class Render = QRTPickingRender>
    QRTPickPathList& PickPixel(float x, float y, float half)
    {
        hits = QRTPickPathList();
        Render render(_support, x, y, half, half, hits);
        ::list<QRTViewpoint> views;
        views.Append(_view.Get());
        render.Draw(views, 0, 0);
        return hits;
    }

    QRTMathPoint2Df GetPixel(const QRTMathPoint2Df& point) const
    {
        QRTMathPoint2Df pixel;
        static_cast<const QRTViewpoint&>(*_view).ComputePixelFromModel(
            {point.x, point.y, 0}, pixel, 800, 600, _support.GetMMInSupportUnit(), _support.GetRatioWH());
        return pixel;
    }
    // Puts the point in the middle, so that PickPixel(400, 300) looks exactly there whatever the
    // zoom is.
    void LookAt(const QRTMathPoint2Df& point, float zoom)
    {
        _view->SetOrigin(point);
        _view->SetZoom(zoom);
    }
    QRT2DViewpoint& GetView() { return *_view; }
    void Draw() ///< from then on the sheet has pages
    {
        ::list<QRTViewpoint> views;
        views.Append(_view.Get());
        QRTCullingRender frame(_support);
        frame.UseLeafBlocks();
        frame.Draw(views, 0, 0);
        _support.ResetDL(views);
    }

    QRTPickPathList hits;

private:
    QRTSupport _support;
    QRTRef<QRT2DViewpoint> _view;
    std::vector<QRT2DRep*> _reps;
};

// The three pairs are where the x axis, the y axis and the origin go. A quarter turn with the
// shift 20, 10 takes (8, -4) to (4, 8) and then to (24, 18).
QRT3x3Matrix GetTurn(float angle, float x = 0, float y = 0)
{
    return {{std::cos(angle), std::sin(angle)}, {-std::sin(angle), std::cos(angle)}, {x, y}};
}

QRTGraphicPrimitive* MakeShape(int kind)
{
    // A box 16 wide and 8 high, as far as the kind shows it: 0 draws the lower, right and upper
    // side but not the left one, 1 fills it, 2 marks the two lower corners, and 3 draws the
    // outline from two opposite corners.
    const float points[] = {-8, -4, 8, -4, 8, 4, -8, 4};
    switch (kind) {
    case 0:
        return new QRT2DLineGP(points, 4, 1, QRT2DLineGP::Polyline);
    case 1:
        return new QRT2DPolygonGP(points, 4, 1);
    case 2:
        return new QRT2DMarkerGP(points, 2, QRTSymbolType{});
    default:
        return new QRT2DRectangleGP(points, points + 4, 0);
    }
}

// The last entry of a path is the rep that was hit, after the bags it lies in. A rep with two
// paths fails the test, since a set alone would hide it.
std::set<const QRTRep*> GetLeaves(QRTPickPathList& hits)
{
    std::set<const QRTRep*> leaves;
    for (const QRTPickPath* hit : *hits.GetPickPathList())
        EXPECT_TRUE(leaves.insert((*hit)[hit->Size() - 1]).second) << "each rep once";
    return leaves;
}

} // namespace

/// Symbols in each other, turned, mirrored, stretched and slanted, of which one moves now and then.
TEST(DrawingPick, FindsTheSameOnceTheSheetWasDrawn)
{
    // Both runs start the generator with the same seed and ask for numbers in the same order, so
    // they build and move the same scene; only the calls of Draw differ. Anything random added for
    // one run alone would make the lists incomparable.
    const auto pick = [](bool isDrawn) {
        std::mt19937 random(5);
        const auto getNumber = [&](float most) { return most * static_cast<float>(random() % 1000) / 1000; };
        // On average one symbol in three is slanted, and one in two is mirrored and shortened to
        // 0.7. The shift, taken before the slant, lies within half of far to either side: 300
        // gives -150 to just under 150.
        const auto place = [&](QRT2DBagRep& symbol, float far) {
            const QRT3x3Matrix slant({1, 0}, {random() % 3 ? 0 : 0.4f, random() % 2 ? 1.f : -0.7f}, {});
            symbol.SetMatrix(slant * GetTurn(getNumber(6), getNumber(far) - far / 2, getNumber(far) - far / 2));
        };
        Sheet sheet;
        QRT2DBagRep& all = sheet.Add(new QRT2DBagRep);
        // Pointers differ from run to run, so a leaf is noted by the order of its making.
        std::map<const QRTRep*, std::size_t> numbers;
        std::vector<QRT2DBagRep*> symbols;
        for (int i = 0; i < 100; ++i) {
            QRT2DBagRep* bag = &all;
            // Three symbols in each other, each with a leaf of its own: 100 rounds make 300 of
            // both. The inner ones are placed closer, so they stay near their parent.
            for (const float far : {300.f, 20.f, 10.f}) {
                auto* const symbol = new QRT2DBagRep;
                place(*symbol, far);
                bag->AddChild(*symbol);
                symbols.push_back(symbol);
                bag = symbol;
                auto* const leaf = new QRT2DCustomRep(MakeShape(static_cast<int>(random() % 4)), {});
                numbers.emplace(leaf, numbers.size());
                bag->AddChild(*leaf);
            }
        }
        std::vector<std::size_t> found;
        const auto note = [&](QRTPickPathList& hits) {
            for (const QRTPickPath* hit : *hits.GetPickPathList())
                found.push_back(numbers.at((*hit)[hit->Size() - 1]));
            // An end mark: leaves have the numbers 0 to 299, so 300 tells where one pick ends and
            // the next begins. Without it a hit that moves to the next pick would go unnoticed.
            found.push_back(numbers.size());
        };
        for (int i = 0; i < 200; ++i) {
            // A frame comes before picks 0, 20, 40 and so on. The symbols moved in between are not
            // drawn again, so picking has to see the moves although the last frame didn't.
            if (isDrawn && i % 20 == 0)
                sheet.Draw();
            const float x = getNumber(300) - 150, y = getNumber(300) - 150;
            note(sheet.Pick(x, y));
            note(sheet.Pick<QRTPickingInsideRender>(x, y, 30));
            note(sheet.Pick<QRTPickingNoOutsideRender>(x, y, 30));
            note(sheet.Pick<QRTPickingOutsideRender>(x, y, 30));
            place(*symbols[random() % symbols.size()], 100);
        }
        return found;
    };
    const std::vector<std::size_t> found = pick(false);
    // 800 of them are end marks. The rest are hits, without which the comparison would prove
    // little.
    EXPECT_GT(found.size(), 5000u);
    EXPECT_TRUE(pick(true) == found);
}

TEST(DrawingPick, FindsLinesMarkersAndAreas)
{
    // Places are given before the turn. At (8, -4) the lower and the right side of the line meet,
    // which makes two paths for one rep. The dimension is 0 for a marker, 1 for a line and 2 for
    // an area.
    const struct
    {
        const char* what;
        int kind;
        float x, y;
        int hits;
        float dimension;
    } cases[] = {
        {"a line", 0, 0, -4, 1, 1},
        {"beside it", 0, 0, 0, 0, 0},
        {"two of its segments", 0, 8, -4, 2, 1},
        {"a filled polygon", 1, 0, 0, 1, 2},
        {"outside of it", 1, 0, 10, 0, 0},
        {"a marker", 2, 8, -4, 1, 0},
        {"between markers", 2, 0, -4, 0, 0},
        {"the outline of a rectangle", 3, 8, 0, 1, 1},
        {"its empty middle", 3, 0, 0, 0, 0},
    };
    for (const float angle : {0.f, 0.7f, 1.5707963f})
        for (const auto& c : cases) {
            Sheet sheet;
            auto& bag = sheet.Add(new QRT2DBagRep);
            bag.SetMatrix(GetTurn(angle, 20, 10));
            auto* const rep = new QRT2DCustomRep(MakeShape(c.kind), {});
            bag.AddChild(*rep);
            const QRTMathPoint2Df at = GetTurn(angle, 20, 10) * QRTMathPoint2Df(c.x, c.y);
            QRTPickPathList& hits = sheet.Pick(at.x, at.y);
            EXPECT_EQ(hits.GetPathCount(), c.hits) << c.what << ", turned by " << angle;
            // A wrong count has failed above; this keeps an empty list from being indexed.
            if (hits.GetPathCount() == 0 || c.hits == 0)
                continue;
            const QRTPickPath& hit = *(*hits.GetPickPathList())[0];
            EXPECT_EQ(hit[1], rep);
            EXPECT_EQ(hit.GetDimension(), c.dimension) << c.what;
            EXPECT_LT(std::hypot(hit.GetGlobalIntersection().x - at.x, hit.GetGlobalIntersection().y - at.y), 0.01f)
                << c.what << ", turned by " << angle;
        }
}

TEST(DrawingPick, FindsNothingBetweenSeparateSegments)
{
    // Four points as two separate dashes. Joined up, they would pass through (50, 25), the middle
    // between (100, 0) and (0, 50), and closed through (0, 25): the two places where nothing may
    // be found.
    const float dashes[] = {0, 0, 100, 0, 0, 50, 100, 50};
    const auto makeDrawing = [&] {
        auto* const drawing = new QRT2DBagRep;
        drawing->AddChild(*new QRT2DCustomRep(new QRT2DLineGP(dashes, 4, 1, QRT2DLineGP::Segments), {}));
        return drawing;
    };
    Sheet sheet;
    sheet.Add(makeDrawing());
    PickedView view;
    view.Add(new QRT2DTo3DRep(makeDrawing(), {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
    for (const auto& [x, y, found] : {std::tuple{50.f, 0.f, 1}, {50, 50, 1}, {50, 25, 0}, {0, 25, 0}}) {
        EXPECT_EQ(sheet.Pick(x, y).GetPathCount(), found) << x << ", " << y;
        EXPECT_EQ(view.Pick({x, y, 0}, 1).GetPathCount(), found) << x << ", " << y << " in space";
    }
}

/// Floats have steps of half a millimetre there, which are some pixels here.
TEST(DrawingPick, IsExactKilometresFromTheOrigin)
{
    constexpr float Zoom = 2;
    for (const float angle : {0.f, 0.7f}) {
        std::vector<int> found[3];
        // Both far values lie between 2^22 and 2^23 in size, where neighbouring floats are 0.5
        // apart. They and their halves are whole numbers that a float holds exactly, so the
        // placing itself loses nothing.
        for (const float far : {0.f, 5242880.f, -7340032.f}) {
            Sheet sheet;
            auto &site = sheet.Add(new QRT2DBagRep), *const detail = new QRT2DBagRep;
            const QRT3x3Matrix turn = GetTurn(angle), place(QRTMathVector2Df(far, far / 2));
            site.SetMatrix(turn);
            site.AddChild(*detail);
            detail->SetMatrix(place);
            for (int kind = 0; kind < 3; ++kind)
                detail->AddChild(*new QRT2DCustomRep(MakeShape(kind), {}));

            // In double, since the turned place is no longer exact in float. seen is what the
            // viewpoint can hold of it, and middle is that rounded point taken back into the site:
            // the shape must be hit there and not at its exact origin.
            const QRTMathPoint2D exact = turn.GetTransformation() * QRTMathPoint2D(far, far / 2);
            const QRTMathPoint2Df seen(exact);
            const QRTMathPoint2D middle = turn.GetTransformation().GetInverse() * QRTMathPoint2D(seen);
            sheet.LookAt(seen, Zoom);
            const QRTPickPath* const hit = (*sheet.PickPixel(400, 300, 1).GetPickPathList())[0];
            ASSERT_TRUE(hit) << far;
            EXPECT_NEAR(hit->GetIntersection().x, middle.x - far, 0.001) << far << ", turned by " << angle;
            EXPECT_NEAR(hit->GetIntersection().y, middle.y - far / 2, 0.001) << far << ", turned by " << angle;
            std::vector<int>& all = found[far > 0 ? 1 : far < 0 ? 2 : 0];
            // Only without a turn, when seen is exact and the counts must agree pixel for pixel:
            // 67 columns by 40 rows. Turned, the rounding of seen moves the picture by parts of a
            // unit.
            for (float x = 300; angle == 0 && x < 500; x += 3)
                for (float y = 240; y < 360; y += 3)
                    all.push_back(sheet.PickPixel(x, y, 1).GetPathCount());
        }
        EXPECT_EQ(found[0], found[1]);
        EXPECT_EQ(found[0], found[2]);
    }
}

TEST(DrawingPick, FindsTextsAsThemselves)
{
    QRTSupport::MakeCharacterFont();
    Sheet sheet;
    const float first[] = {-90, -50}, second[] = {20, 30};
    const auto makeText = [](const float* place) {
        return new QRT2DAnnotationTextRep(place, QRTUnicodeString("NOTE"), QRTAnchorBottomLeft, 0, 0, nullptr, nullptr);
    };
    // A line of a single point at the foot of the first text. It must not take the place of the
    // text as the best hit.
    sheet.Add(new QRT2DCustomRep(new QRT2DLineGP(first, 1, 1, QRT2DLineGP::Polyline), {}));
    const QRT2DRep* const texts[] = {&sheet.Add(makeText(first)), &sheet.Add(makeText(second))};
    for (int i = 0; i < 2; ++i) {
        const float* const place = i ? second : first;
        const QRTPickPath* const best = (*sheet.Pick(place[0] + 1, place[1] + 1).GetPickPathList())[0];
        ASSERT_TRUE(best) << i;
        EXPECT_EQ((*best)[best->Size() - 1], texts[i]) << i;
    }

    // In a turned group, where they are upright, also without bounds, as files may have them, and beside a shape far away
    for (const bool hasBounds : {false, true}) {
        // The group without bounds stands at (90, 50), the one with a far shape at (90, -50), and
        // the first is still on the sheet in the second round. The place picked is 6 to the right
        // and 3 up from the group's origin, along the axes of the sheet.
        auto &turned = sheet.Add(new QRT2DBagRep), *const group = new QRT2DBagRep;
        turned.SetMatrix(GetTurn(0.7f, 90, hasBounds ? -50 : 50));
        turned.AddChild(*group);
        const float origin[] = {0, 0};
        auto* const text = makeText(origin);
        group->AddChild(*text);
        if (hasBounds) {
            auto* const shape = new QRT2DCustomRep(MakeShape(0), {});
            shape->SetBoundingElement(QRT2DBoundingBox(-80, -70, -80, -70));
            group->AddChild(*shape);
        } else {
            text->ResetBoundingElement();
        }
        EXPECT_EQ(sheet.Pick(96, hasBounds ? -47 : 53).GetPathCount(), 1) << hasBounds;
    }
}

/// Those with a size in the model turn with their group, those of a fixed size stand upright in it.
TEST(DrawingPick, FindsImagesWhereTheyAreSeen)
{
    constexpr float Corner[] = {0, 0};
    const auto image = QRTMake<QRTPixelImage>(40, 20, QRTPixelsRGB);
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    // The extra 0.1 keeps the sides from lying along the axes. The mirror is applied after the
    // turn.
    for (const int quarters : {0, 1, 2, 3})
        for (const bool isMirrored : {false, true}) {
            Sheet sheet;
            auto& group = sheet.Add(new QRT2DBagRep);
            const QRT3x3Matrix matrix = QRT3x3Matrix({isMirrored ? -1.f : 1.f, 0}, {0, 1}, {}) *
                                        GetTurn(static_cast<float>(quarters) * std::numbers::pi_v<float> / 2 + 0.1f);
            group.SetMatrix(matrix);
            const auto add = [&](QRT2DImagePixelGP::ZoomMode mode) {
                auto* const rep = new QRT2DImagePixelRep(Corner, image.Get(), mode, 0, 0, 0);
                group.AddChild(*rep);
                return rep;
            };
            const std::string what = std::to_string(quarters) + (isMirrored ? " mirrored" : "");
            QRT2DRep* const sized = add(QRT2DImagePixelGP::Averaged);
            for (const float zoom : {0.5f, 1.f, 50.f}) {
                // Brings the place into the middle and picks there, so the three zooms need no
                // places of their own.
                const auto count = [&](float x, float y) {
                    const QRTMathPoint2Df at = matrix * QRTMathPoint2Df(x, y);
                    sheet.LookAt(at, zoom);
                    return sheet.PickPixel(400, 300, 1).GetPathCount();
                };
                // Just within the four corners, then just beyond the four sides: what can be hit
                // must be neither a box round the turned image nor cut short.
                for (const auto& [x, y] : {std::pair{2, 2}, {38, 2}, {2, 18}, {38, 18}})
                    EXPECT_EQ(count(x, y), 1) << what << ", " << zoom << ": " << x << ", " << y;
                for (const auto& [x, y] : {std::pair{-3, 10}, {43, 10}, {20, -3}, {20, 23}})
                    EXPECT_EQ(count(x, y), 0) << what << ", " << zoom << ": " << x << ", " << y;
                sheet.LookAt(matrix * QRTMathPoint2Df(20, 10), zoom);
                // 30 units reach past the corners, which are 22.4 from the middle, the root of 20
                // * 20 + 10 * 10, so the image lies inside at any turn. A tenth of that, 3 units,
                // stays within the image: it isn't inside then, but it isn't outside, either.
                const float half = 30 * zoom * QRTSupport(1, 1, nullptr).GetMMInSupportUnit();
                EXPECT_EQ(sheet.PickPixel<QRTPickingInsideRender>(400, 300, half).GetPathCount(), 1) << what << zoom;
                EXPECT_EQ(sheet.PickPixel<QRTPickingInsideRender>(400, 300, half / 10).GetPathCount(), 0)
                    << what << zoom;
                EXPECT_EQ(sheet.PickPixel<QRTPickingNoOutsideRender>(400, 300, half / 10).GetPathCount(), 1) << what;
            }
            group.RemoveChild(*sized);
            sized->Destroy();

            add(QRT2DImagePixelGP::FixedSize);
            sheet.LookAt({0, 0}, 1);
            // In pixels from the corner, straight up and to the right, whatever the matrix is.
            // Pixels count downwards, hence 300 - y.
            for (const auto& [x, y, found] :
                 {std::tuple{2, 2, 1}, {38, 2, 1}, {38, 18, 1}, {43, 10, 0}, {-3, 10, 0}, {20, -3, 0}, {20, 23, 0}})
                EXPECT_EQ(sheet.PickPixel(400 + x, 300 - y, 1).GetPathCount(), found) << what << ": " << x << ", " << y;
        }
}

TEST(DrawingPick, FindsImagesOnPlanesInSpace)
{
    constexpr float Corner[] = {0, 0};
    const auto image = QRTMake<QRTPixelImage>(40, 20, QRTPixelsRGB);
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    auto* const rep = new QRT2DImagePixelRep(Corner, image.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0);
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*rep);
    PickedView view;
    view.Add(new QRT2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
    for (const QRTMathPointf& eye : {QRTMathPointf(20, 10, 150), {-30, -60, 40}, {90, 50, 30}, {20, -90, -110}}) {
        view.camera->Set(eye, QRTMathDirectionf(QRTMathPointf(20, 10, 0) - eye), {0.1f, 1, 0.2f});
        for (const auto& [x, y, found] : {std::tuple{1, 1, 1},
                                          {39, 1, 1},
                                          {39, 19, 1},
                                          {1, 19, 1},
                                          {-1, 10, 0},
                                          {41, 10, 0},
                                          {20, -1, 0},
                                          {20, 21, 0}}) {
            const QRTMathPointf at(static_cast<float>(x), static_cast<float>(y), 0);
            QRTPickPathList& hits = view.Pick(at, 1);
            ASSERT_EQ(hits.GetPathCount(), found) << eye.x << ": " << x << ", " << y;
            if (found) {
                EXPECT_LT((*hits.GetPickPathList())[0]->GetGlobalIntersection().DistanceTo(at), 0.5f);
            }
        }
        const auto middle = QRTMathPointf(20, 10, 0);
        EXPECT_EQ(view.Pick<QRTPickingInsideRender>(middle, 299).GetPathCount(), 1) << eye.x;
        EXPECT_EQ(view.Pick<QRTPickingInsideRender>(middle, 20).GetPathCount(), 0) << eye.x;
    }
}

/// A label hardly stands above its part, and what a drawing shows later covers the rest in its plane.
TEST(DrawingPick, ClicksFindTheUppermostOfAreasInSpace)
{
    // Pairs of opposite corners: the part from (0, 0) to (10, 8) and the label from (2, 2) to (8,
    // 6) within it.
    constexpr float Corners[][2] = {{0, 0}, {10, 8}, {2, 2}, {8, 6}};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    GivePlainWindowsToViewers();
    for (const float lift : {0.001f, 0.f}) {
        QRT2DRep* areas[2];
        auto* const scene = new QRT3DBagRep;
        QRT2DBagRep* drawing = nullptr;
        for (const int i : {0, 1}) {
            auto* const area = new QRT2DCustomRep(new QRT2DRectangleGP(Corners[2 * i], Corners[2 * i + 1], 1), look);
            area->SetBoundingElement({0, 10, 0, 8});
            areas[i] = area;
            // With a lift the label gets a drawing of its own, that much higher. Without one it
            // becomes the later child of the part's drawing, where the order alone decides what
            // covers what.
            if (i == 0 || lift > 0)
                scene->AddChild(*new QRT2DTo3DRep(drawing = new QRT2DBagRep, {0, 0, static_cast<float>(i) * lift},
                                                  {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
            drawing->AddChild(*area);
        }
        auto viewer = QRTMake<QRTViz3DWebViewer>("Layers", 600, 400);
        viewer->Create(nullptr);
        viewer->AddRep(scene);
        QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        int wrong = 0;
        for (int side = 0; side < 36; ++side) {
            const float angle = static_cast<float>(side) * std::numbers::pi_v<float> / 18;
            const QRTMathDirectionf sight(std::cos(angle), std::sin(angle), side % 2 ? -0.4f : -1.5f);
            camera.Set(QRTMathPointf(5, 4, 0) - QRTMathVectorf(sight) * 30, sight, {0, 0, 1});
            camera.SetTarget({5, 4, 0});
            for (const QRTMathPointf& place : {QRTMathPointf(5, 4.03f, lift), {4, 3.2f, lift}, {6.5f, 3, lift}})
                for (const float window : {0.01f, 4.f}) {
                    QRTMathPoint2Df pixel;
                    camera.ComputePixelFromModel(place, pixel, 600, 400, viewer->GetMMInSupportUnit(), 1);
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickWithoutBackground, pixel.x, pixel.y, window, window, hits);
                    const QRTPickPath* const first = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
                    // No hit counts as wrong, too. The sum covers 36 sides, 3 places and 2
                    // windows, 216 picks for each lift.
                    wrong += !first || (*first)[first->Size() - 1] != areas[1];
                }
        }
        EXPECT_EQ(wrong, 0) << lift;
        viewer = {};
        scene->Destroy();
    }
}

/// As lines; and where an editor has marked a part of them, as characters, with the place for its caret.
TEST(DrawingPick, FindsStrokesAndCharactersOfTexts)
{
    constexpr float Place[] = {5, 7}, Height = 20;
    constexpr int CaretShift = 16;
    for (const float angle : {0.f, 30.f}) {
        Sheet sheet;
        const auto version = QRTFont::sGetVisuFontCurrentVersion();
        auto* const text = new QRT2DGeometricTextGP(Place, QRTUnicodeString("HHH"), Height, 0, 3, 1, nullptr, 0, angle,
                                                    -10000, 1, 0, 0, version);
        sheet.Add(new QRT2DCustomRep(text, {}));
        int hits = 0;
        constexpr int Samples = 60;
        const QRTMathVector2Df along(std::cos(angle * 0.0174533f), std::sin(angle * 0.0174533f)), up(-along.y, along.x);
        // Takes places along and above the base line of the text, so the checks are the same for
        // both angles.
        const auto pick = [&](float x, float y) -> QRTPickPathList& {
            return sheet.Pick(Place[0] + along.x * x + up.x * y, Place[1] + along.y * x + up.y * y);
        };
        for (int i = 0; i < Samples; ++i) {
            // A quarter of the height is below the crossbar of an H, so a row of picks meets stems
            // and the gaps between them.
            hits += pick(i, Height / 4).GetPathCount();
            EXPECT_EQ(pick(i, -Height / 2).GetPathCount(), 0) << i;
        }
        EXPECT_GT(hits, 5) << angle; // six stems
        // The whole boxes of the characters would be hit far more often: this shows that only
        // strokes count.
        EXPECT_LT(hits, Samples / 2) << angle;

        // From here on the area of a character counts, also between its strokes. Three characters
        // have four borders, so metrics->base has one entry more than there are letters.
        text->SetApplicativePickingRectangle(-100, 200, 0, Height);
        const auto* const metrics = text->GetApplicativeMetrics();
        ASSERT_TRUE(metrics);
        ASSERT_EQ(metrics->base.size(), 4u);
        for (int i = 0; i < 3; ++i)
            for (const bool isRight : {false, true}) {
                const float part = isRight ? 0.7f : 0.3f;
                const QRTMathPoint2Df foot = metrics->base[i] + (metrics->base[i + 1] - metrics->base[i]) * part,
                                      place = foot + (metrics->top[i] - metrics->base[i]) * 0.5f;
                const QRTPickPath* const hit = (*sheet.Pick(place.x, place.y, 1).GetPickPathList())[0];
                ASSERT_TRUE(hit) << i << isRight;
                // The lower 16 bits are the character, those above are the place of the caret: the
                // right half of character 1 has its caret at 2 and the id 2 * 65536 + 1 = 131073.
                EXPECT_EQ(hit->GetId(), (i + isRight) << CaretShift | i) << i << isRight;
            }
        text->ResetApplicativePickingRectangle();
        EXPECT_EQ(pick(-10, Height / 4).GetPathCount(), 0);
    }
}

TEST(DrawingPick, FencesHideWhatLiesOutsideOfThem)
{
    Sheet sheet;
    const float outer[] = {-50, -50, 50, -50, 50, 50, -50, 50}, inner[] = {-10, -10, 10, -10, 10, 10, -10, 10},
                line[] = {-100, 0, 100, 0};
    // innerFence becomes a child of fence, so its line is cut by both, the other by the outer one
    // only. At 30 the outer line alone is left, and at 70, where both lines would still run, none.
    auto& fence = sheet.Add(new QRT2DScissorBagRep(4, outer, 1));
    auto* const innerFence = new QRT2DScissorBagRep(4, inner, 1);
    for (QRT2DScissorBagRep* bag : {innerFence, &fence}) {
        bag->ActivateScissor(1);
        bag->AddChild(*new QRT2DCustomRep(new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), {}));
    }
    fence.AddChild(*innerFence);
    EXPECT_EQ(sheet.Pick(0, 0).GetPathCount(), 2);
    EXPECT_EQ(sheet.Pick(30, 0).GetPathCount(), 1);
    EXPECT_EQ(sheet.Pick(70, 0).GetPathCount(), 0);

    // What stays of the lines reaches over the border of a small region, and ends within a large one
    const float pixels = sheet.GetPixel({1, 0}).x - sheet.GetPixel({0, 0}).x;
    // The visible parts reach 10 and 50 to either side. A region of 5 contains neither, one of 30
    // the inner part, one of 70 both; what isn't wholly inside is counted.
    for (const auto& [half, count] : {std::pair(5.f, 2), std::pair(30.f, 1), std::pair(70.f, 0)})
        EXPECT_EQ(sheet.Pick<QRTPickingNoInsideRender>(0, 0, half * pixels).GetPathCount(), count) << half;
}

/// Where none of its own sides is left, too. On sheets and on planes in space.
TEST(DrawingPick, RectanglesFindWhatFencesLeaveOfAnArea)
{
    // The right side of the triangle passes x 25 at y -20. A region of 6 units round (28, -20)
    // begins at x 22 and meets it. Round (35, -20) it begins at 29, while the triangle reaches
    // only to 28 at the region's lower border.
    const float triangle[] = {-30, -30, 30, -30, 0, 30}, leftHalf[] = {-50, -50, 0, -50, 0, 50, -50, 50},
                area[] = {-40, -40, 40, -40, 40, 40, -40, 40};
    const struct
    {
        const char* what;
        float x, y;
        int found, foundOnTheLeft;
    } cases[] = {
        {"over a slanted side", 28, -20, 1, 0},
        {"beside it", 35, -20, 0, 0},
        {"over the lower side", -10, -35, 1, 1},
        {"below it", -10, -38, 0, 0},
    };
    const auto makeFences = [&] {
        auto* const half = new QRT2DScissorBagRep(4, leftHalf, 0);
        auto* const fence = new QRT2DScissorBagRep(3, triangle, 0);
        fence->ActivateScissor(1);
        fence->AddChild(*new QRT2DCustomRep(new QRT2DPolygonGP(area, 4, 1), {}));
        half->AddChild(*fence);
        return half;
    };
    Sheet sheet;
    auto& half = sheet.Add(makeFences());
    const float reach = 6 * (sheet.GetPixel({1, 0}).x - sheet.GetPixel({0, 0}).x);
    PickedView view;
    auto* const halfInSpace = makeFences();
    view.Add(new QRT2DTo3DRep(halfInSpace, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
    const float reachInSpace = 6 * (view.GetPixel({1, 0, 0}).x - view.GetPixel({0, 0, 0}).x);
    for (const bool isHalf : {false, true}) {
        half.ActivateScissor(isHalf);
        halfInSpace->ActivateScissor(isHalf);
        for (const auto& c : cases) {
            SCOPED_TRACE(std::string(c.what) + (isHalf ? ", on the left" : ""));
            const int found = isHalf ? c.foundOnTheLeft : c.found;
            // There is one area, so the two kinds of region must share it out: found by one, it is
            // missing from the other.
            EXPECT_EQ(sheet.Pick<QRTPickingNoOutsideRender>(c.x, c.y, reach).GetPathCount(), found);
            EXPECT_EQ(sheet.Pick<QRTPickingOutsideRender>(c.x, c.y, reach).GetPathCount(), 1 - found);
            const QRTMathPointf at(c.x, c.y, 0);
            EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>(at, reachInSpace).GetPathCount(), found);
            EXPECT_EQ(view.Pick<QRTPickingOutsideRender>(at, reachInSpace).GetPathCount(), 1 - found);
        }
    }
}

/// On planes in space as on sheets: none of its sides lies in them. Texts are areas, too.
TEST(DrawingPick, RectanglesWithinAnAreaFindIt)
{
    const float corner[] = {-40, -40}, area[] = {-40, -40, 40, -40, 40, 40, -40, 40};
    auto* const text = new QRT2DGeometricTextGP(corner, QRTUnicodeString("HHH"), 50, 0, 3, 1, nullptr, 0, 0, -10000, 1,
                                                0, 0, QRTFont::sGetVisuFontCurrentVersion());
    for (const auto& [what, shape] :
         {std::pair<const char*, QRTGraphicPrimitive*>("polygon", new QRT2DPolygonGP(area, 4, 1)), {"text", text}}) {
        auto* const drawing = new QRT2DBagRep;
        drawing->AddChild(*new QRT2DCustomRep(shape, {}));
        PickedView view;
        view.Add(new QRT2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
        // -45 lies to the left of the shapes, which begin at -40, so found is 1 for the first x
        // and 0 for the second.
        for (const float x : {5.f, -45.f}) {
            const int found = x > -40;
            EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>({x, -25, 0}).GetPathCount(), found) << what << ": " << x;
            EXPECT_EQ(view.Pick<QRTPickingOutsideRender>({x, -25, 0}).GetPathCount(), 1 - found) << what << ": " << x;
        }
    }
}

/// Also where a part of the fence lies behind the eye.
TEST(DrawingPick, FencesHideItOnPlanesInSpaceToo)
{
    // What the fence leaves runs from x -500 to 20 and from y -10 to 10, while the area and the
    // line go far beyond it. So (10, 5) finds the area only, (10, 15) is above the fence, and 30
    // is past its end.
    const float corners[] = {-500, -10, 20, -10, 20, 10, -500, 10}, area[] = {-600, -50, 600, -50, 600, 50, -600, 50},
                line[] = {-600, 0, 600, 0};
    auto* const fence = new QRT2DScissorBagRep(4, corners, 1);
    fence->ActivateScissor(1);
    fence->AddChild(*new QRT2DCustomRep(new QRT2DPolygonGP(area, 4, 1), {}));
    fence->AddChild(*new QRT2DCustomRep(new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), {}));
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*fence);
    PickedView view;
    view.Add(new QRT2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
    const auto count = [&](float x, float y) { return view.Pick({x, y, 0}, 1).GetPathCount(); };
    const auto check = [&](const char* from) {
        EXPECT_EQ(count(10, 0), 2) << from;
        EXPECT_EQ(count(10, 5), 1) << from;
        EXPECT_EQ(count(10, 15), 0) << from;
        EXPECT_EQ(count(30, 0), 0) << from;
        EXPECT_EQ(count(30, 5), 0) << from;
    };
    check("above");
    view.camera->SetProjectionType(QRTParallelProjection);
    check("above, without perspective");
    view.camera->SetProjectionType(QRTPerspectiveProjection);
    // Low over the drawing, looking towards growing x: the corners at x -500 are behind the eye,
    // where a plain perspective division would put them in wrong places.
    view.camera->Set({-30, 3, 20}, {2, 0, -1}, {0, 0, 1});
    check("on it");
}

/// But for filled areas.
TEST(DrawingPick, FindsNothingOutsideOfThePartThatIsClickable)
{
    constexpr float angle = 0.7f;
    for (int kind = 0; kind < 4; ++kind) {
        Sheet sheet;
        auto& bag = sheet.Add(new QRT2DBagRep);
        bag.SetMatrix(GetTurn(angle, 20, 10));
        bag.AddChild(*new QRT2DCustomRep(MakeShape(kind), {}));
        // Near (28.7, 12.1): a place that the line, the polygon, the markers and the outline
        // share, so one pick serves the four kinds.
        const QRTMathPoint2Df corner = GetTurn(angle, 20, 10) * QRTMathPoint2Df(8, -4);
        for (const bool isWithin : {true, false}) {
            // The clickable part ends 9 beyond the corner, or else at a default point, which has
            // to leave the corner out.
            sheet.GetView().CreateClippedViewport({-100, -100},
                                                  isWithin ? corner + QRTMathVector2Df(9, 9) : QRTMathPoint2Df());
            EXPECT_EQ(sheet.Pick(corner.x, corner.y).GetPathCount() > 0, isWithin) << kind;
            constexpr int Polygon = 1;
            // The middle of the shape is hit only if it is filled, and then with either viewport.
            EXPECT_EQ(sheet.Pick(20, 10).GetPathCount(), kind == Polygon) << kind;
        }
    }
}

TEST(DrawingPick, OfLinesInOnePlaceTheUppermostOneComesFirst)
{
    Sheet sheet;
    auto& scene = sheet.Add(new QRT2DBagRep);
    const float line[] = {-50, 0, 50, 0};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    // Each round puts one more line on top of the others; after the sort the newest must lead,
    // however many lie below it. Eleven rounds try lists of different lengths.
    for (int count = 1; count < 12; ++count) {
        QRT2DRep* const last = new QRT2DCustomRep(new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), look);
        scene.AddChild(*last);
        QRTPickPathList& hits = sheet.Pick(20, 0);
        hits.SortGraphicAttributeSet(QRTPickByDepth);
        const QRTPickPath& first = *(*hits.GetPickPathList())[0];
        EXPECT_EQ(first[first.Size() - 1], last) << count;
    }
}

TEST(DrawingPick, RegionsComplementEachOther)
{
    Sheet sheet;
    auto& scene = sheet.Add(new QRT2DBagRep);
    std::mt19937 random(5);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    std::set<const QRTRep*> all;
    for (int i = 0; i < 300; ++i) {
        auto* const bag = new QRT2DBagRep;
        bag->SetMatrix(GetTurn(between(-3, 3), between(-90, 90), between(-70, 70)));
        auto* const rep = new QRT2DCustomRep(MakeShape(i % 4), {});
        bag->AddChild(*rep);
        scene.AddChild(*bag);
        all.insert(rep);
    }
    for (const float half : {10.f, 60.f, 150.f}) {
        const auto inside = GetLeaves(sheet.Pick<QRTPickingInsideRender>(5, 3, half));
        const auto notInside = GetLeaves(sheet.Pick<QRTPickingNoInsideRender>(5, 3, half));
        const auto outside = GetLeaves(sheet.Pick<QRTPickingOutsideRender>(5, 3, half));
        const auto notOutside = GetLeaves(sheet.Pick<QRTPickingNoOutsideRender>(5, 3, half));
        // Each shape belongs to exactly one of each pair, so the sizes add up to 300. What is
        // wholly inside can't be outside, which the last check in the loop demands.
        EXPECT_EQ(inside.size() + notInside.size(), all.size()) << half;
        EXPECT_EQ(outside.size() + notOutside.size(), all.size()) << half;
        for (const QRTRep* rep : all) {
            EXPECT_NE(inside.contains(rep), notInside.contains(rep));
            EXPECT_NE(outside.contains(rep), notOutside.contains(rep));
            EXPECT_TRUE(!inside.contains(rep) || notOutside.contains(rep));
        }
        EXPECT_GT(notOutside.size(), inside.size());
    }
}

/// Slanted by one matrix, or by several that turn and stretch.
TEST(DrawingPick, WindowsStayUprightOverSlantedGroups)
{
    std::mt19937 random(3);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    int found = 0, missed = 0;
    for (int i = 0; i < 400; ++i) {
        // Odd rounds slant in the inner matrix. In even ones it only turns, and the slant comes
        // from the outer matrix, which stretches what was turned by 2 and 0.4. In every third
        // round the outer one turns, too, before it stretches.
        const QRT3x3Matrix inner = i % 2 ? QRT3x3Matrix({1, 0}, {between(-2, 2), 1}, {}) : GetTurn(between(0, 6)),
                           outer = QRT3x3Matrix({2, 0}, {0, 0.4f}, {}) * GetTurn(i % 3 ? 0 : between(0, 6));
        Sheet sheet;
        QRT2DBagRep& bag = sheet.Add(new QRT2DBagRep);
        auto* const child = new QRT2DBagRep;
        bag.SetMatrix(outer);
        child->SetMatrix(inner);
        bag.AddChild(*child);
        child->AddChild(*new QRT2DCustomRep(MakeShape(3), {}));

        constexpr float Half = 8;
        const QRTMathPoint2Df window(between(0, 30), between(0, 15)), cursor = sheet.GetPixel(window);
        const QRTMathPoint2Df corners[] = {{-8, -4}, {8, -4}, {8, 4}, {-8, 4}, {-8, -4}};
        // The window is a square along the axes of the screen, so the larger of the two distances
        // decides whether a point is in it: 7 across and 3 up is within 8, 9 across and 0 up
        // isn't.
        float nearest = 1000; // of the outline, in pixels along the sides of the window
        for (int side = 0; side < 4; ++side)
            for (float along = 0; along <= 1; along += 0.01f) {
                const QRTMathPoint2Df point = corners[side] + (corners[side + 1] - corners[side]) * along;
                const QRTMathVector2Df way = sheet.GetPixel(outer * (inner * point)) - cursor;
                nearest = std::min(nearest, std::max(std::abs(way.x), std::abs(way.y)));
            }
        // Too close to call: the outline is sampled in hundredths of a side, and the border of a
        // pick may round differently.
        if (std::abs(nearest - Half) < 1)
            continue;
        const bool isIn = nearest < Half;
        ++(isIn ? found : missed);
        // The rectangle isn't filled, so a window in its empty middle counts as a miss.
        EXPECT_EQ(sheet.Pick(window.x, window.y, Half).GetPathCount() > 0, isIn) << i;
        EXPECT_EQ(sheet.Pick<QRTPickingNoOutsideRender>(window.x, window.y, Half).GetPathCount() > 0, isIn) << i;
    }
    // Enough rounds have to fall on either side, or one answer for everything could pass.
    EXPECT_GT(std::min(found, missed), 50);
}
