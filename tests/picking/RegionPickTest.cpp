// What lies inside of a region, crosses it or lies outside.
#include "opengl/Boxes.h"
#include "picking/FlushCut.h"
#include "picking/PickedView.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickingInsidePolygonRender.h"
#include "picking/QRTPickingInsideRender.h"
#include "picking/QRTPickingNoInsideRender.h"
#include "picking/QRTPickingNoOutsideRender.h"
#include "picking/QRTPickingOutsideRender.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTLeafPacker.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <set>

namespace {

using Reps = std::set<const QRTRep*>;

// Collects the last rep of each path and checks on the way that it is a leaf and comes only once.
// The set is a copy, so it stays good after the next pick empties the list.
Reps GetLeaves(QRTPickPathList& hits)
{
    Reps leaves;
    for (const QRTPickPath* hit : *hits.GetPickPathList()) {
        EXPECT_TRUE(leaves.insert((*hit)[hit->Size() - 1]).second) << "each rep once";
        EXPECT_FALSE((*hit)[hit->Size() - 1]->GetChildren());
    }
    return leaves;
}

// Union of both. The left set comes by value, so the caller's own stays as it is.
Reps operator+(Reps a, const Reps& b)
{
    a.insert(b.begin(), b.end());
    return a;
}

// Kinds 0 to 5 give two boxes, a closed line, markers, a roof of triangles and a cylinder. Any
// other number gives the cylinder too, so callers take theirs modulo 6.
QRT3DRep* MakeLeaf(int kind)
{
    const auto custom = [](QRTGraphicPrimitive* primitive, unsigned type) {
        return new QRT3DCustomRep(primitive, Boxes::GetLook(type, 0, 0, 0));
    };
    const float line[] = {-5, -3, 0, 5, 3, 0, 5, -3, 0}, points[] = {-4, 0, 0, 4, 0, 0};
    float center[] = {0, 0, -2}, axis[] = {0, 0, 4};
    switch (kind) {
    case 0:
        return Boxes::MakePackedBox();
    case 1:
        return Boxes::MakeStoredBox();
    case 2:
        return custom(new QRT3DLineGP(line, 3, 1, QRT3DLineGP::ClosedPolyline), 1);
    case 3:
        return custom(new QRT3DMarkerGP(points, 2, QRTSymbolType{}, 1), 1);
    case 4:
        return custom(new Roof, 2);
    default:
        return custom(new QRT3DCylinderGP(center, axis, 4, 0.5f), 3);
    }
}

/// Leaves of all kinds, turned, scaled and strewn over the view.
Reps Strew(QRT3DBagRep& scene, int count)
{
    std::mt19937 random(7);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    Reps leaves;
    for (int i = 0; i < count; ++i) {
        auto* const bag = new QRT3DBagRep;
        const float scale = between(0.3f, 1.5f);
        const QRT4x4Matrix turn(QRTMathVectorf(between(-3, 3), between(-3, 3), between(-3, 3)), QRTMathPointf());
        const QRT4x4Matrix size({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {between(-45, 45), between(-35, 35), 0});
        bag->SetMatrix(turn * size);
        QRT3DRep* const leaf = MakeLeaf(i % 6);
        leaf->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        bag->AddChild(*leaf);
        scene.AddChild(*bag);
        leaves.insert(leaf);
    }
    return leaves;
}

/// Visits every part.
template <class Render>
struct PlainRegion : Render
{
    using Render::Render;
    // False says that the leaves were not dealt with in one go, so the parts are visited one by
    // one.
    bool DrawLeavesOf(QRTRep&, int) override { return false; }
    // Children must be of this type too. With children of the base type the shortcut would be back
    // further down, and the comparison would set it against itself.
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        return std::unique_ptr<QRTPickingRender>(new PlainRegion(*this));
    }
};

// All that a path tells, copied by value, so that hits of different picks can be compared after
// their list is gone. The reps are kept as addresses only.
struct Whole
{
    explicit Whole(const QRTPickPath& hit)
        : numbers{hit.GetDeep(), hit.GetDimension()},
          ranks{hit.GetPriority(), hit.GetZBuffer(), hit.GetId(), hit.GetFurtive(), hit.GetCurrentSubElement()}
    {
        for (int i = 0; i < hit.Size(); ++i)
            reps.push_back(hit[i]);
        const auto add = [this](const float* values, int count) {
            numbers.insert(numbers.end(), values, values + count);
        };
        add(hit.GetMatrix().GetMatrix(), 16);
        for (const QRTMathVectorf& v :
             {QRTMathVectorf(hit.GetIntersection()), QRTMathVectorf(hit.GetNormal()), QRTMathVectorf(hit.GetTangent())})
            add(&v.x, 3);
    }
    // Floats are compared exactly, so two ways of picking must arrive at equal numbers, not at
    // close ones.
    bool operator==(const Whole&) const = default;

    std::vector<const QRTRep*> reps;
    std::vector<float> numbers;
    std::vector<int> ranks;
};

// Keeps the order of the list, so two results are equal only if their hits come in the same order
// too.
std::vector<Whole> GetHits(QRTPickPathList& list)
{
    std::vector<Whole> hits;
    for (const QRTPickPath* hit : *list.GetPickPathList())
        hits.emplace_back(*hit);
    return hits;
}

} // namespace

/// Groups that were drawn know which of their parts do nothing but place a rep or two.
TEST(RegionPick, FindsWholePartsAsAVisitOfEachWould)
{
    PickedView view;
    std::mt19937 random(5);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    auto& scene = view.Add(new QRT3DBagRep);
    // Changes one property at random, or none: six of the twelve numbers have no case and leave
    // the rep alone.
    const auto change = [&](QRTRep& rep) {
        switch (random() % 12) {
        case 0:
            return rep.SetShowMode(!rep.IsHidden(), 0);
        case 1:
            return rep.SetPickMode(random() % 2);
        case 2:
            return rep.SetHighlightMode(random() % 2, 0);
        case 3:
            return rep.SetInheritanceMode(random() % 2 ? 4 : 0);
        case 4:
            return rep.SetLayerNumber(static_cast<int>(random() % 3));
        case 5: {
            QRTGraphicAttributeSet look = rep.GetGraphicAttributeSet();
            look.SetPriority(random() % 8);
            look.SetType(random() % 4);
            return rep.SetGraphicAttributeSet(look);
        }
        }
    };
    // Gives a bag one to three children, nested no deeper than depth. The lambda gets itself as an
    // argument to call itself, and needs its written return type because that call comes before
    // one could be deduced.
    const auto fill = [&](QRT3DBagRep& bag, int depth, auto& self) -> void {
        // A new number is drawn for each test. 0 <= n holds for every n, so no bag stays empty. A
        // second child comes with two numbers of three, a third with one of three after that, and
        // 3 <= n never holds.
        for (unsigned i = 0; i <= random() % 3; ++i) {
            if (depth && random() % 4 == 0) {
                auto* const inner = new QRT3DBagRep;
                self(*inner, depth - 1, self);
                bag.AddChild(*inner);
            } else {
                QRT3DRep* const leaf = MakeLeaf(static_cast<int>(random() % 6));
                leaf->SetBoundingElement({{between(-1, 1), 0, 0}, 6.2f, 0});
                bag.AddChild(*leaf);
            }
            change(*(*bag.GetChildren())[0]);
        }
    };
    std::vector<QRT3DBagRep*> groups;
    for (const int count : {20, 100, 1100}) {
        auto* const group = new QRT3DBagRep;
        const QRT4x4Matrix turn(QRTMathVectorf(between(-3, 3), 0, 0), QRTMathPointf());
        group->SetMatrix(turn * QRT4x4Matrix(QRTMathVectorf(between(-3, 3), between(-3, 3), 0)));
        for (int i = 0; i < count; ++i) {
            auto* const part = new QRT3DBagRep;
            if (random() % 5)
                part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, between(0, 3)), QRTMathPointf()) *
                                QRT4x4Matrix(QRTMathVectorf(between(-9, 9), between(-9, 9), 0)));
            // Replaces the matrix set above. One of its axes is zero, so it has no inverse. In the
            // group of 20 this falls on parts 4 and 13.
            if (i % 9 == 4)
                part->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 0, 0}, {0, 0, 1}, {})); // pressed flat
            fill(*part, 2, fill);
            group->AddChild(*part);
        }
        group->AddChild(*MakeLeaf(0));
        scene.AddChild(*group);
        // The result is dropped. The group is asked for its block before the edits below, so later
        // picks have to follow changes made after that.
        group->GetPacker().GetBlock(*group);
        groups.push_back(group);
    }

    std::size_t most = 0;
    // Each round compares the region picks with those that visit every part, then edits the scene
    // for the next one. Odd rounds use a window of 800 by 800 pixels, even ones 240 by 240.
    for (int round = 0; round < 16; ++round) {
        const QRTMathPointf at(between(-9, 9), between(-9, 9), 0);
        const float half = round % 2 ? 400 : 120;
        const std::vector<Whole> inside = GetHits(view.Pick<QRTPickingInsideRender>(at, half)),
                                 touched = GetHits(view.Pick<QRTPickingNoOutsideRender>(at, half));
        ASSERT_TRUE(inside == GetHits(view.Pick<PlainRegion<QRTPickingInsideRender>>(at, half))) << round;
        ASSERT_TRUE(touched == GetHits(view.Pick<PlainRegion<QRTPickingNoOutsideRender>>(at, half))) << round;
        most = std::max(most, inside.size());
        for (int edit = 0; edit < 30; ++edit) {
            QRT3DBagRep& group = *groups[random() % groups.size()];
            // Children 0 to 19 are bags in every group, even in the smallest, where child 20 is
            // the bare leaf without children. Each bag got at least one child from fill(), so its
            // first one can be changed as well.
            QRTRep& part = *(*group.GetChildren())[static_cast<int>(random() % 20)];
            change(part);
            change(*(*part.GetChildren())[0]);
        }
    }
    // Keeps the comparisons above from passing on lists that are nearly empty.
    EXPECT_GT(most, 500u);
}

/// Thousands of them lie side by side in memory.
TEST(RegionPick, HitsLiveAsLongAsSomebodyHoldsThem)
{
    // Each round keeps every 400th hit and starts one further on: 0 to 2800, 1 to 2801, 2 to 2802.
    // That makes 8 a round and 24 in all.
    constexpr int Count = 3000, OneIn = 400;
    PickedView view;
    auto& scene = view.Add(new QRT3DBagRep);
    Strew(scene, Count);
    std::vector<QRTRef<QRTPickPath>> kept;
    std::vector<Whole> known;
    for (int round = 0; round < 3; ++round) {
        // This is the view's own list, which the next pick empties. A window that reaches 1000
        // pixels to each side covers the whole view, so all 3000 leaves are expected.
        const QRTList<QRTPickPath>& hits = *view.Pick<QRTPickingNoOutsideRender>({0, 0, 0}, 1000).GetPickPathList();
        ASSERT_EQ(hits.Size(), Count);
        for (int i = round; i < Count; i += OneIn) {
            kept.emplace_back(hits[i]);
            known.emplace_back(*hits[i]);
        }
    }
    view.Reset();
    for (std::size_t i = 0; i < kept.size(); ++i)
        EXPECT_TRUE(Whole(*kept[i]) == known[i]) << i;

    // The last rep of a path is the leaf, the one before it is its bag. The bag leaves the scene
    // before it is destroyed, so that the scene keeps no pointer to it. The first path kept leads
    // through another bag and must stay valid.
    QRTRep& part = *(*kept.back())[kept.back()->Size() - 2];
    scene.RemoveChild(static_cast<QRT3DRep&>(part));
    part.Destroy();
    EXPECT_FALSE(kept.back()->IsValid());
    EXPECT_TRUE(kept.front()->IsValid());
}

// Each style is held against its opposite. A union equal to all would still let a rep be in both
// sets, but then the sizes would add up to 401 instead of 400.
TEST(RegionPick, StylesComplementEachOther)
{
    PickedView view;
    const Reps all = Strew(view.Add(new QRT3DBagRep), 400);
    for (const float half : {20.f, 80.f, 200.f}) {
        const Reps inside = GetLeaves(view.Pick<QRTPickingInsideRender>({3, 2, 0}, half));
        const Reps notInside = GetLeaves(view.Pick<QRTPickingNoInsideRender>({3, 2, 0}, half));
        const Reps outside = GetLeaves(view.Pick<QRTPickingOutsideRender>({3, 2, 0}, half));
        const Reps notOutside = GetLeaves(view.Pick<QRTPickingNoOutsideRender>({3, 2, 0}, half));
        EXPECT_EQ(inside + notInside, all) << half;
        EXPECT_EQ(inside.size() + notInside.size(), all.size()) << half;
        EXPECT_EQ(outside + notOutside, all) << half;
        EXPECT_EQ(outside.size() + notOutside.size(), all.size()) << half;
        // A union that adds nothing to the right set shows that the left one is part of it.
        EXPECT_EQ(inside + notOutside, notOutside) << "what is inside is not outside";
        EXPECT_GT(notOutside.size(), inside.size());
        EXPECT_GT(outside.size(), 0u);
    }
}

/// No corner of theirs lies in the window, and no edge goes along them.
TEST(RegionPick, RoundShapesAreTouchedBetweenTheirEnds)
{
    constexpr int Points = 8;
    float start[] = {-40, 0, 0}, way[] = {80, 0, 0}, back[] = {-1, 0, 0}, on[] = {1, 0, 0};
    auto* const spine = new float[6]{-40, 0, 0, 40, 0, 0}; // the pipe takes both over
    auto* const rings = new float[2 * 3 * Points];
    // The first 8 points form a ring at x = -40, the other 8 the same ring at x = 40, in steps of
    // 45 degrees. Point 10 has i % 8 = 2, so 90 degrees, and lies at (40, 0, 2).
    for (int i = 0; i < 2 * Points; ++i) {
        const float angle = static_cast<float>(i % Points) * std::numbers::pi_v<float> * 2 / Points;
        rings[3 * i] = i < Points ? -40.f : 40.f;
        rings[3 * i + 1] = 2 * std::cos(angle);
        rings[3 * i + 2] = 2 * std::sin(angle);
    }
    std::vector<float> normals;
    std::vector<int> triangles;
    // The radius is 2, so half of y and z is a normal of length 1 that points away from the axis.
    for (int i = 0; i < 2 * Points; ++i)
        normals.insert(normals.end(), {0, rings[3 * i + 1] / 2, rings[3 * i + 2] / 2});
    // Two triangles for each side of the tube. Indices count floats, three to a point. After point
    // 7 comes 0 again, which closes the ring: points 7, 15, 0 and 0, 15, 8 become 21, 45, 0 and 0,
    // 45, 24.
    for (int i = 0; i < Points; ++i) {
        const int next = (i + 1) % Points;
        for (const int vertex : {i, i + Points, next, next, i + Points, next + Points})
            triangles.push_back(3 * vertex);
    }
    // The tube needs its own copies, since the pipe takes over rings and the vector of normals
    // ends with this test.
    constexpr char Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    auto* const tube = new QRT3DFaceGP(rings, 6 * Points, normals.data(), 6 * Points, triangles.data(), 2 * Points,
                                       nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copy);
    for (QRTGraphicPrimitive* const shape :
         std::initializer_list<QRTGraphicPrimitive*>{tube, new QRT3DCylinderGP(start, way, 2, 0.2f),
                                                     new QRT3DCurvedPipeGP(spine, 2, rings, Points, back, on, 2)}) {
        PickedView view;
        auto& rep = view.Add(new QRT3DCustomRep(shape, Boxes::GetLook(3, 0, 0, 0)));
        // The ends reach sqrt(40 * 40 + 2 * 2), about 40.05, from the middle, so 41 holds them.
        rep.SetBoundingElement({{0, 0, 0}, 41, 0});
        const auto touches = [&](const QRTMathPointf& at) {
            return view.Pick<QRTPickingNoOutsideRender>(at, 10).GetPathCount();
        };
        // The shape runs through the window and out on both sides, so it is neither inside nor
        // outside, and both negated styles report it.
        EXPECT_EQ(touches({3, 0, 0}), 1);
        EXPECT_EQ(touches({3, 5, 0}), 0) << "beside it";
        EXPECT_EQ(view.Pick<QRTPickingOutsideRender>({3, 0, 0}, 10).GetPathCount(), 0);
        EXPECT_EQ(view.Pick<QRTPickingOutsideRender>({3, 5, 0}, 10).GetPathCount(), 1);
        EXPECT_EQ(view.Pick<QRTPickingInsideRender>({3, 0, 0}, 10).GetPathCount(), 0);
        EXPECT_EQ(view.Pick<QRTPickingNoInsideRender>({3, 0, 0}, 10).GetPathCount(), 1);
    }
}

namespace {

struct SelfDrawnPane : QRTDynamicGP
{
    explicit SelfDrawnPane(const std::array<float, 12>& corners) : corners(corners) {}
    void ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*) override
    {
        float* const c = corners.data();
        render.ImmediateDrawTriangle(c, c + 3, c + 6);
        render.ImmediateDrawTriangle(c, c + 6, c + 9);
    }
    std::array<float, 12> corners;
};

// Ways to build the same pane. Failure messages print the kind as a number, from 0 for Mesh to 5
// for Picture.
enum PaneKind { Mesh, BodyWithEdges, Packed, CustomFace, SelfDrawn, Picture };

/// Flat and upright to the eye. One of its diagonals goes through the middle.
QRT3DRep* MakePane(PaneKind kind, float width, float height, const PickedView& view)
{
    // Corners go round from the lower left, and the normal points at the camera. Indices count
    // floats, so 0, 3, 6 and 9 are the four corners.
    const float x = width / 2, y = height / 2, up[] = {0, 0, 1};
    const std::array<float, 12> corners = {-x, -y, 0, x, -y, 0, x, y, 0, -x, y, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    if (kind == SelfDrawn)
        return new QRT3DCustomRep(new SelfDrawnPane(corners), Boxes::faceLook);
    if (kind == Picture) {
        // A picture is sized in pixels, so the pane's size is projected first. The height goes in
        // negative because pixel rows count downwards, which keeps size.y above zero.
        const auto size = view.GetPixel({width, -height, 0}) - view.GetPixel({0, 0, 0});
        const auto image = QRTMake<QRTPixelImage>(static_cast<int>(size.x), static_cast<int>(size.y), QRTPixelsRGB);
        return new QRT3DCustomRep(new QRT3DImagePixelGP({0, 0, 0}, image.Get(), 0, 0), Boxes::faceLook);
    }
    if (kind == Packed) {
        // Corners in zigzag: a strip makes 0 1 3 and 1 3 2 of them, which fill the rectangle. In
        // the order 0 1 2 3 the two halves would overlap.
        constexpr std::uint8_t strip[] = {0, 1, 3, 2};
        constexpr unsigned length = 4;
        auto** const faces =
            new QRTVizPrimitive* [1] { new QRTViz3DFace(nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, 0, up, 1) };
        auto** const sets =
            new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(1, faces, &Boxes::faceLook, QRTVizFaces, 0) };
        const auto buffer = QRTRef<QRTVizVertexBuffer>::Take(
            new QRTVizOptimizedVertexBuffer(4, 0, corners.data(), nullptr, nullptr, 0, nullptr, nullptr));
        return QRTVizVertexBufferRep::CreateRep(buffer.Get(), 1, sets);
    }
    // The corners are a local array, so the face must copy them to outlive this call.
    auto* const face = new QRT3DFaceGP(corners.data(), 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                       nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    if (kind == CustomFace)
        return new QRT3DCustomRep(face, Boxes::faceLook);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
    if (kind == BodyWithEdges) {
        // The first corner comes again at the end to close the loop.
        int border[] = {0, 3, 6, 9, 0};
        body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, border, 5));
        body->SetGeomEdgesAttribut(Boxes::edgeLook);
    }
    return body;
}

} // namespace

/// No corner of theirs lies in the window, and edges aren't drawn. What fills it has no border there.
TEST(RegionPick, SurfacesAreTouchedBetweenTheirCorners)
{
    struct Case
    {
        const char* what;
        float width, height;
        QRTMathPointf at;
        bool isTouched;
    };
    // A pane reaches half its size from the origin. One of 80 by 40 has its upper border at y =
    // 20, in the middle of the window there. One of 80 by 1 ends at y = 0.5 and misses the window
    // at y = 6. In the last case only the diagonal between two triangles crosses the window, and
    // that must not count as a border.
    for (const Case& c : {Case{"it crosses the window", 80, 1, {3, 0, 0}, true},
                          {"its border does", 80, 40, {3, 20, 0}, true},
                          {"beside it", 80, 1, {3, 6, 0}, false},
                          {"it fills the window", 80, 40, {0, 0, 0}, false}})
        for (const PaneKind kind : {Mesh, BodyWithEdges, Packed, CustomFace, SelfDrawn, Picture}) {
            PickedView view;
            // The corners of the largest pane lie sqrt(40 * 40 + 20 * 20), about 44.7, from the
            // middle.
            view.Add(MakePane(kind, c.width, c.height, view)).SetBoundingElement({{0, 0, 0}, 45, 0});
            // The argument only carries the type of the render. The render is built here and not
            // by Pick(), because its view mode has to be set before it draws.
            const auto count = [&]<class Render>(std::type_identity<Render>) {
                const QRTMathPoint2Df pixel = view.GetPixel(c.at);
                Render render(view.support, pixel.x, pixel.y, 10, 10, view.Reset());
                render.SetViewMode(QRTViewMode::Edges, 0);
                return view.PickWith(render).GetPathCount();
            };
            EXPECT_EQ(count(std::type_identity<QRTPickingNoOutsideRender>()), c.isTouched) << c.what << " " << kind;
            EXPECT_EQ(count(std::type_identity<QRTPickingOutsideRender>()), !c.isTouched) << c.what << " " << kind;
        }
}

/// Cuts take all of them with the point where they stand, or leave them whole, as one sees.
TEST(RegionPick, PicturesGoWithTheirPoint)
{
    const float point[] = {0, 0, 0}, kept[] = {1, 0, 0};
    constexpr int value = 0;
    // The plane goes through the origin and keeps what has x above 0, so the picture at -1 goes
    // and the one at 1 stays.
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &value));
    const auto image = QRTMake<QRTPixelImage>(300, 100, QRTPixelsRGB);
    for (const float x : {-1.f, 1.f}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.AddFilter(filter.Get());
        auto* const rep = new QRT3DCustomRep(new QRT3DImagePixelGP({x, 0, 0}, image.Get(), 0, 0), Boxes::faceLook);
        rep->SetBoundingElement({{0, 0, 0}, 20, 0});
        scene.AddChild(*rep);
        const int count = x > 0;
        // Both ends lie 13 from x = 1. The left one is well within the side cut away, yet the
        // picture must be found there too.
        for (const float end : {-12.f, 14.f}) { // of the one that stays
            EXPECT_EQ(view.Pick({end, 0, 0}).GetPathCount(), count) << end;
            EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>({end, 0, 0}, 20).GetPathCount(), count) << end;
        }
        // A picture that was cut away is not reported as outside either.
        EXPECT_EQ(view.Pick<QRTPickingOutsideRender>({5, 40, 0}, 100).GetPathCount(), count);
        // The filter serves both rounds and outlives this view, so it is taken off before the view
        // destroys the bag.
        scene.EmptyFilters();
    }
}

// The line slants through the plane z = 0 by a hair: one end is 0.0001 above it, the other as far
// below. It must still be found inside the window, whichever of the two types the look of its bag
// has.
TEST(RegionPick, LinesOnThePlaneOfACutAreNotCut)
{
    const float point[] = {0, 0, 0}, up[] = {0, 0, 1}, line[] = {-5, 0, 1e-4f, 5, 0, -1e-4f};
    constexpr int value = 0;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, up, &value));
    for (const unsigned type : {0, 3}) { // of the bag
        PickedView view;
        auto& cut = view.Add(new QRT3DFilterBagRep);
        auto* const onPlane =
            new QRT3DCustomRep(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), Boxes::GetLook(1, 0, 0, 0));
        onPlane->SetBoundingElement({{0, 0, 0}, 6, 0});
        cut.AddChild(*onPlane);
        cut.SetGraphicAttributeSet(Boxes::GetLook(type, 0, 0, 0));
        cut.AddFilter(filter.Get());
        EXPECT_TRUE(GetLeaves(view.Pick<QRTPickingInsideRender>({0, 0, 0}, 250)).contains(onPlane)) << type;
        cut.EmptyFilters();
    }
}

/// Two parts meet where they are cut. The upper one is gone, though its lower face lies in the plane.
TEST(RegionPick, PartsThatOnlyTouchTheCutAreGone)
{
    const float point[] = {0, 0, 0.1f}, kept[] = {0, 0, -1}, line[] = {-1, 0, 0.1f, 1, 0, 0.1f};
    constexpr int value = 0;
    // The same cut made another way: the profile runs along z = 0.1, and the section built from it
    // must give the same results as the plane.
    const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 1, 0}, -1));
    profile->SetPolygon(2, line);
    auto* const section = QRTVisClippingSectionsFilter::Create();
    section->AddClippingGeom(profile.Get());
    for (const auto& filter : {QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &value)),
                               QRTRef<QRTVisFilter>::Take(section)}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        scene.AddFilter(filter.Get());
        std::vector<QRT3DRep*> boxes;
        // The boxes are 4 high. The one at 2.1 reaches from 0.1 to 4.1 and only touches the plane.
        // The one at -1.9 reaches from -3.9 to 0.1 and stays, with its top in the plane.
        for (const float z : {2.1f, -1.9f}) {
            auto* const part = new QRT3DBagRep;
            part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, z)));
            boxes.push_back(Boxes::MakeStoredBox());
            boxes.back()->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            part->AddChild(*boxes.back());
            scene.AddChild(*part);
        }
        const Reps lower = {boxes[1]};
        for (const QRTPickPath* hit : *view.Pick({0.3f, 0.6f, 0.1f}, 1).GetPickPathList())
            EXPECT_EQ((*hit)[hit->Size() - 1], boxes[1]);
        // The loop above would pass on an empty list as well. This reads the same list, before the
        // next pick empties it.
        EXPECT_GT(view.hits.GetPathCount(), 0);
        EXPECT_EQ(GetLeaves(view.Pick<QRTPickingNoOutsideRender>({0, 0, 0}, 250)), lower);
        EXPECT_EQ(GetLeaves(view.Pick<QRTPickingInsideRender>({0, 0, 0}, 250)), lower);
        scene.EmptyFilters();
        EXPECT_EQ(GetLeaves(view.Pick<QRTPickingNoOutsideRender>({0, 0, 0}, 250)).size(), 2);
    }
}

/// … and so is a shoulder of a part that stays elsewhere.
TEST(RegionPick, ShouldersThatOnlyTouchTheCutAreGone)
{
    using namespace FlushCut;
    // Each way to cut is tried with the plane on the shoulder and slightly off it, 18 scenes in
    // all. What is expected depends on way alone, so a gap of 0.004 must still count as touching.
    for (const By by : {ByFilter, BySection, ByView})
        for (const float over : {0.f, 0.001f, 0.004f})
            for (const float way : {1.f, -1.f}) {
                PickedView view;
                auto& scene = view.Add(new QRT3DFilterBagRep);
                scene.AddChild(*MakeStep(false));
                Add(by, Shoulder + over * way, way, scene, view);
                const auto isTouched = [&](float x, float y) {
                    return view.Pick<QRTPickingNoOutsideRender>({x, y, Shoulder}, 4).GetPathCount() > 0;
                };
                EXPECT_EQ(isTouched(3, 3), way < 0) << "an edge, by " << by << " " << over;
                EXPECT_EQ(isTouched(5, 3), way < 0) << "a corner, by " << by << " " << over;
                EXPECT_FALSE(isTouched(3, 0.6f)) << "covered, by " << by << " " << over;
                EXPECT_TRUE(isTouched(1, 2.7f)) << "what stands on it, by " << by << " " << over;
                // Clears filters and view planes alike, whichever of them made the cut. The edge
                // must then be found in every scene.
                scene.EmptyFilters();
                view.support.RemoveClippingPlane();
                EXPECT_TRUE(isTouched(3, 3));
            }
}

/// In groups of any size. One part is whole, another one is cut, and all others are gone.
TEST(RegionPick, PlanesOfTheViewCutAsFiltersDo)
{
    const float point[] = {0, 0, 0}, kept[] = {1, 0, 0};
    constexpr int value = 0;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &value));
    for (const int count : {4, 20}) {
        PickedView view;
        auto& scene = view.Add(new QRT3DFilterBagRep);
        auto* const group = new QRT3DBagRep;
        for (int i = 0; i < count; ++i) {
            auto* const part = new QRT3DBagRep;
            // Part 0 is cut through at x = 0, part 1 spans 10 to 20 and stays whole, and the
            // others span -20 to -10 and are gone. So one lies inside and two are not outside,
            // among 4 parts as among 20.
            part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i < 2 ? 15.f * static_cast<float>(i) : -15.f, 0, 0)));
            QRT3DRep* const box = Boxes::MakeStoredBox();
            // Corners of a box of 10 by 6 by 4 lie sqrt(25 + 9 + 4), about 6.16, from its middle,
            // so 6.2 just holds it.
            box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            part->AddChild(*box);
            group->AddChild(*part);
        }
        scene.AddChild(*group);
        group->GetPacker().GetBlock(*group);
        const auto countHits = [&] {
            return std::pair(view.Pick<QRTPickingInsideRender>({0, 0, 0}, 250).GetPathCount(),
                             view.Pick<QRTPickingNoOutsideRender>({0, 0, 0}, 250).GetPathCount());
        };
        scene.AddFilter(filter.Get());
        EXPECT_EQ(countHits(), std::pair(1, 2)) << count;
        scene.EmptyFilters();
        view.support.AddClippingPlane(1, point, kept, 0);
        EXPECT_EQ(countHits(), std::pair(1, 2)) << count;
        view.support.RemoveClippingPlane();
    }
}

/// They are seen whole where something of them lies in the box, though not where only their bounds do.
TEST(RegionPick, ABoxLeavesWhatIsSeen)
{
    constexpr float outwards[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1}; // 20 wide
    float points[18];
    std::ranges::transform(outwards, points, [](float side) { return 10 * side; });
    for (const auto make : {Boxes::MakeStoredBox, Boxes::MakePackedBox}) // 10 by 6 by 4
        for (const auto& [z, count] : {std::pair(0.f, 1), {11.f, 1}, {13.f, 0}, {17.f, 0}}) {
            PickedView view;
            QRT3DRep* const box = make();
            box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            auto& place = view.Add(new QRT3DBagRep);
            place.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, z)));
            place.AddChild(*box);
            view.support.SetBoxPointAndNormal(6, points, outwards);
            EXPECT_EQ(view.Pick<QRTPickingInsideRender>({0, 0, 0}, 250).GetPathCount(), count) << z;
            EXPECT_EQ(view.Pick<QRTPickingNoOutsideRender>({0, 0, 0}, 250).GetPathCount(), count) << z;
        }
}

/// Cut by two planes, with three numbers each.
static void AddBoxBetween(PickedView& view, const float* points, const float* kept)
{
    const int values[2] = {};
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(2, points, kept, values));
    auto& bag = view.Add(new QRT3DFilterBagRep);
    bag.AddFilter(filter.Get());
    QRT3DRep& box = *Boxes::MakeStoredBox();
    box.SetBoundingElement({{0, 0, 0}, 7, 0});
    bag.AddChild(box);
}

/// Of a slice between two planes no corner is left.
TEST(RegionPick, CutsHaveABorder)
{
    // The first plane keeps what is below z = 1, the second what is above 0.9. The box's own
    // corners at z = -2 and 2 are all cut away.
    const float points[] = {0, 0, 1, 0, 0, 0.9f}, kept[] = {0, 0, -1, 0, 0, 1};
    PickedView view;
    AddBoxBetween(view, points, kept);
    const auto isHit = [&](const QRTMathPointf& at) {
        return view.Pick<QRTPickingNoOutsideRender>(at, 4).GetPathCount() > 0;
    };
    // The box ends at x = 5 and y = -3, so these two points lie on borders of the slice.
    EXPECT_TRUE(isHit({5, 0.3f, 1}));
    EXPECT_TRUE(isHit({1, -3, 1}));
    EXPECT_FALSE(isHit({2, 0.3f, 1})) << "covered, as by any surface";
    EXPECT_FALSE(isHit({7, 0.3f, 1})) << "beside it";
}

/// Of a box that two planes cut nothing else lies in the window.
TEST(RegionPick, CutsHaveAnEdgeWhereTheyMeet)
{
    // Both planes go through the origin. Together they keep z <= -|x|, a ridge whose top runs
    // along y at x = 0 and z = 0, from -3 to 3 where the box ends.
    const float points[6] = {}, kept[] = {-1, 0, -1, 1, 0, -1};
    PickedView view;
    AddBoxBetween(view, points, kept);
    const auto isHit = [&](const QRTMathPointf& at) {
        return view.Pick<QRTPickingNoOutsideRender>(at, 2).GetPathCount() > 0;
    };
    EXPECT_TRUE(isHit({0, 0.3f, 0}));
    EXPECT_FALSE(isHit({1, 0.3f, -1})) << "beside it, on a face";
    // Only 0.1 past the end, so the window of 4 by 4 pixels still reaches it.
    EXPECT_TRUE(isHit({0, 3.1f, 0})) << "its end";
    EXPECT_FALSE(isHit({0, 4, 0})) << "beyond the box";
}

// Corners alone can't tell whether a box lies inside a polygon with notches, because a notch may
// cut into a side between them.
TEST(RegionPick, PolygonsMayHaveNotches)
{
    PickedView view;
    auto& scene = view.Add(new QRT3DBagRep);
    const auto add = [&](float x, float y) {
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, y, 0)));
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        bag->AddChild(*box);
        scene.AddChild(*bag);
        return box;
    };
    const QRTRep *const left = add(-15, 0), *const low = add(0, -15), *const inNotch = add(15, 12);
    QRTRep* const crossing = add(0, 0); // its corners are inside, a side of it crosses a thin notch

    const auto pick = [&](std::initializer_list<QRTMathPointf> corners) {
        std::vector<float> polygon;
        for (const QRTMathPointf& corner : corners) {
            const QRTMathPoint2Df pixel = view.GetPixel(corner);
            // The polygon counts y from the bottom, pixels count it from the top, so 200 becomes
            // 400.
            polygon.insert(polygon.end(), {pixel.x, PickedView::Height - pixel.y});
        }
        return GetLeaves(view.PickWith(QRTPickingInsidePolygonRender(
            view.support, 400, 300, 400, 300, polygon.data(), static_cast<int>(polygon.size() / 2), view.Reset())));
    };
    EXPECT_EQ(pick({{-30, -30, 0}, {30, -30, 0}, {30, 30, 0}, {-30, 30, 0}}), (Reps{left, low, inNotch, crossing}));
    // The notch is 2 wide at y = 30 and ends in a point at (0, -1). At y = 3, the upper side of
    // the box in the middle, it is still about 0.26 wide and keeps that box out.
    EXPECT_EQ(pick({{-30, -30, 0}, {30, -30, 0}, {30, 30, 0}, {1, 30, 0}, {0, -1, 0}, {-1, 30, 0}, {-30, 30, 0}}),
              (Reps{left, low, inNotch}));
    // An L that holds what is left of x = -8 or below y = -8. The box at (15, 12) lies between the
    // outermost corners, yet in the notch.
    EXPECT_EQ(pick({{-30, -30, 0}, {30, -30, 0}, {30, -8, 0}, {-8, -8, 0}, {-8, 30, 0}, {-30, 30, 0}}),
              (Reps{left, low}));
    // Two corners enclose no area and find nothing, and neither does an empty polygon.
    EXPECT_EQ(pick({{-30, -30, 0}, {30, 30, 0}}), Reps{});
    EXPECT_EQ(pick({}), Reps{});
}

// Picks each scene twice, once with the bounding spheres in use and once by geometry alone. Both
// must find the same leaves in either projection, for random polygons whose sides may cross each
// other.
TEST(RegionPick, PolygonsKnowByBoundsWhatGeometryWouldTell)
{
    struct ByGeometry : QRTPickingInsidePolygonRender
    {
        using QRTPickingInsidePolygonRender::QRTPickingInsidePolygonRender;
        // The same answer for every sphere, even one far away, so bounds settle nothing and the
        // geometry has to.
        Place FindPlace(const QRT3DBoundingSphere&) override { return Crossing; }
        // A child of the base type would go by bounds again.
        std::unique_ptr<QRTPickingRender> MakeChild() const override { return std::make_unique<ByGeometry>(*this); }
    };
    std::mt19937 random(11);
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        PickedView view(projection);
        const Reps all = Strew(view.Add(new QRT3DBagRep), 400);
        std::size_t found = 0;
        for (const int corners : {3, 5, 8, 30}) {
            std::vector<float> polygon;
            // Even positions are x below 800, odd ones y below 600.
            for (int i = 0; i < 2 * corners; ++i)
                polygon.push_back(static_cast<float>(random() % (i % 2 ? 600 : 800)));
            const auto pick = [&]<class Render>(std::type_identity<Render>) {
                return GetLeaves(
                    view.PickWith(Render(view.support, 400, 300, 400, 300, polygon.data(), corners, view.Reset())));
            };
            const Reps byBounds = pick(std::type_identity<QRTPickingInsidePolygonRender>());
            EXPECT_EQ(byBounds, pick(std::type_identity<ByGeometry>())) << corners << " corners";
            found += byBounds.size();
        }
        // Summed over the four polygons, so the comparisons can't all have been between empty
        // sets.
        EXPECT_GT(found, 10u);
    }
}
