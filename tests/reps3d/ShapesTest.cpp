/*
 * Draws ready-made shapes into a ShapeLog and compares the words with what a view mode should
 * bring out. Make gives a test a shape that is destroyed at the end of its scope; the test then
 * picks a mode, a level of detail or the visibility, and draws. Level and visibility stay set for
 * the draws that follow, so their order within a test matters. Other tests look at bounding
 * spheres, sags, planes and modes instead of drawings.
 */
#include "ShapeLog.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DArcCircleRep.h"
#include "reps3d/QRT3DAxisRep.h"
#include "reps3d/QRT3DAxisSystemRep.h"
#include "reps3d/QRT3DBoundingBoxRep.h"
#include "reps3d/QRT3DCloudOfPointsRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DPlanRep.h"
#include "reps3d/QRT3DPointRep.h"
#include "reps3d/QRTGroundRep.h"
#include "settings/QRTVisualizationSettings.h"

#include <gmock/gmock.h>

#include <numbers>

// Ready-made shapes: what they draw, in which view mode

namespace {

using enum QRTViewMode::Bit;
constexpr float Turn = 2 * std::numbers::pi_v<float>;

class Shapes : public testing::Test
{
protected:
    // Reps are given back through Destroy instead of delete, so unique_ptr needs a deleter of its
    // own.
    struct End
    {
        void operator()(QRTRep* rep) const { rep->Destroy(); }
    };
    template <class Rep, class... Arguments>
    static std::unique_ptr<Rep, End> Make(Arguments&&... arguments)
    {
        return std::unique_ptr<Rep, End>(new Rep(std::forward<Arguments>(arguments)...));
    }

    /// A straight tube along x, three points a ring.
    static QRT3DCurvedPipeGP* MakePipe()
    {
        // Two rings of three points with three coordinates make 18 floats. Both arrays come from
        // new and are not freed here, while start and end are gone once this returns.
        auto* const spine = new float[6]{0, 0, 0, 10, 0, 0};
        auto* const rings = new float[18]{0, 1, 0, 0, -1, 1, 0, -1, -1, 10, 1, 0, 10, -1, 1, 10, -1, -1};
        float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
        return new QRT3DCurvedPipeGP(spine, 2, rings, 3, start, end, 1);
    }

    QRTSupport support{100, 100, nullptr};
    ShapeLog log{support};
    const QRTMathPointf o{0, 0, 0}, top{0, 0, 10};
    const QRTMathDirectionf x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
};

} // namespace

TEST_F(Shapes, DrawTheirPrimitives)
{
    float points[] = {0, 0, 0, 1, 1, 1};
    QRT3DBoundingSphere sphere(o, 3, 0);
    // The prefix ofLines is expected for edges alone; a shape without one gives the same words in
    // three modes. With no mode set it draws nothing, and a path gives the same words as shading.
    const auto check = [&](const auto& rep, const std::string& expected, const std::string& ofLines = "") {
        for (const int mode : {int{Shading}, int{Edges}, Shading | Edges})
            EXPECT_EQ(log.Draw(*rep, mode), (mode == Edges ? ofLines : "") + expected)
                << rep->IsA() << " in view mode " << mode;
        EXPECT_EQ(log.Draw(*rep, 0), "") << rep->IsA() << " where nothing is shown";
        EXPECT_EQ(log.DrawPath(*rep, Shading), expected) << rep->IsA();
    };
    check(Make<QRT3DLineRep>(o, top), "line 2");
    check(Make<QRT3DPointRep>(o, static_cast<QRTSymbolType>(1)), "marks");
    check(Make<QRT3DCloudOfPointsRep>(points, 2, static_cast<QRTSymbolType>(1)), "marks");
    check(Make<QRT3DPlanRep>(o, x, y, 10.f), "QRT3DFixedPlanGP");
    check(Make<QRT3DArcCircleRep>(o, x * 1.f, 5.f, y * 1.f, 0.f, Turn, 0), "QRT3DArcEllipseGP");
    check(Make<QRT3DCuboidRep>(o, x * 1.f, y * 1.f, z * 1.f, 5), "flat flat flat flat flat flat", "in 6: ");
    check(Make<QRT3DCuboidRep>(o, x * 1.f, y * 0.f, z * 1.f, 5), "flat flat",
          "in 6: "); // without height two faces have an area
}

/// One wouldn't see white lines on paper, and faces are white below a picture so that this keeps its colours.
TEST_F(Shapes, ThatShowAPictureHaveNoWhiteOutline)
{
    constexpr std::uint32_t White = 0xFFFFFFFF, Red = 0xFF0000FF;
    const std::uint32_t usual = QRTGraphicAttributeSet().GetColor();
    unsigned char grey[] = {90, 90, 90};
    struct Case
    {
        const char* what;
        std::uint32_t colour;
        bool hasPicture;
        // The look falls back to the usual entry where white and a picture come together; red with
        // a picture and white without one keep their direct colour.
        std::uint32_t entry;
    } cases[] = {
        {"a label", White, true, usual},
        {"a red part with a pattern", Red, true, QRTGraphicAttributeSet::DirectColor},
        {"a white part", White, false, QRTGraphicAttributeSet::DirectColor},
    };
    for (const Case& c : cases) {
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::SurfaceType);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(c.colour);
        // The corners are offsets into the floats. These arrays live for one round of the loop, so
        // the face is asked to copy its vertices.
        const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
        const int corners[] = {0, 3, 6};
        const auto rep =
            Make<QRT3DCustomRep>(new QRT3DFaceGP(points, 9, normal, 3, corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                                 nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                                 look);
        if (c.hasPicture)
            rep->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(1, 1, QRTPixelsRGB, grey),
                                                           QRTTextureReplace, QRTTextureNearest, QRTTextureNearest,
                                                           QRTMappingOfPrimitive, QRTTextureClamp, QRTTextureClamp));
        EXPECT_EQ(rep->GetOutlineLook().GetColor(), c.entry) << c.what;
    }
}

TEST_F(Shapes, CuboidsLieInsideTheirSphere)
{
    // A slanted cuboid, whose longest diagonal isn't the one from o to u + v + w = (1, 1, 1). Half
    // of that one is 0.87, but corner u = (4, 0, 0) lies 3.57 from its middle, so a sphere around
    // that diagonal would leave corners out.
    const QRTMathVectorf u(4, 0, 0), v(-3, 1, 0), w(0, 0, 1);
    const auto cuboid = Make<QRT3DCuboidRep>(o, u, v, w, 5);
    const QRT3DBoundingSphere& sphere = cuboid->GetBoundingElement();
    for (int corner = 0; corner < 8; ++corner) {
        // The three bits of corner choose u, v and w: 6 = 110 gives v + w = (-3, 1, 1).
        const QRTMathVectorf toCorner = u * (corner & 1) + v * (corner >> 1 & 1) + w * (corner >> 2);
        const QRTMathVectorf fromCentre = o + toCorner - sphere.GetCenter();
        EXPECT_LE(std::sqrt(fromCentre * fromCentre), sphere.GetRadius() * 1.0001f);
    }
}

TEST_F(Shapes, ArcsOfAFixedSizeHaveItsMillimetresRoundThem)
{
    const auto arc = Make<QRT3DArcCircleRep>(o, x * 1.f, 5.f, y * 1.f, 0.f, Turn, 0);
    const auto check = [&](const QRTMathPointf& centre, float radius, float millimetres) {
        const QRT3DBoundingSphere& sphere = arc->GetBoundingElement();
        EXPECT_EQ(sphere.GetCenter(), centre);
        EXPECT_EQ(sphere.GetRadius(), radius);
        EXPECT_EQ(sphere.GetRadiusMM(), millimetres);
    };
    check(o, 5, 0);
    // A fixed arc has its size in millimetres: the 5 moves from one radius of the sphere to the
    // other, and a size moves back when the arc is released. After Modify with 7 and 8 the larger
    // one counts.
    arc->FixArc(1);
    check(o, 0, 5);
    arc->Modify(top, 7, 8, 0, Turn);
    check(top, 0, 8);
    arc->FixArc(0);
    check(top, 8, 0);
}

TEST_F(Shapes, CylindersSuitTheirSizeAndTheView)
{
    const auto cylinder = Make<QRT3DCylinderRep>(o, top, 2.f);
    EXPECT_EQ(log.Draw(*cylinder, Shading), "cylinder");
    const std::string edges = log.Draw(*cylinder, Edges);
    EXPECT_THAT(edges, testing::MatchesRegex("ring ([0-9]+) ring ([0-9]+)"));
    EXPECT_EQ(log.Draw(*cylinder, Shading | Edges), edges + " cylinder");
    EXPECT_EQ(log.Draw(*cylinder, Outlines), "cylinder outline");
    EXPECT_EQ(log.Draw(*cylinder, WithoutHidden), "outline");
    // Hidden edges bring a second pass in type 7: edges, body and outline are each drawn as usual
    // and then once more after "in 7".
    EXPECT_EQ(log.Draw(*cylinder, Edges | Outlines | HiddenEdges),
              edges + " in 7: " + edges + " cylinder in 7: cylinder outline in 7: outline");
    log.level = 3; // too small: its axis
    EXPECT_EQ(log.Draw(*cylinder, Shading | Edges), "line 2");
    constexpr int LinesAlone = HidingFaces | Shading | Edges | Outlines;
    EXPECT_EQ(log.Draw(*cylinder, LinesAlone), "line 2");
    EXPECT_EQ(log.Draw(*cylinder, LinesAlone | HiddenEdges), "in 7: in 7: line 2 line 2");
    EXPECT_THAT(log.DrawPath(*cylinder, LinesAlone), testing::HasSubstr("in 42: line 2")) << "it covers that";

    EXPECT_NEAR(cylinder->GetBoundingElement().GetCenter().z, 5, 1e-5);
    // In a ring of 16 sides, half a side spans Turn / 32, and the middle of a side lies 2 * (1 -
    // cos 11.25°) = 0.038 inside the circle.
    EXPECT_NEAR(cylinder->GeomSag(), 2 * (1 - std::cos(Turn / 32)), 1e-5);
    // A sag that is passed in replaces the computed one. With 1, half the radius of 2, level 1 is
    // already the axis.
    float sag = 1;
    cylinder->Modify(o, top, 2, &sag);
    EXPECT_EQ(cylinder->GeomSag(), 1);
    log.level = 1; // half the radius leaves one body
    EXPECT_EQ(log.Draw(*cylinder, Shading), "line 2");

    const auto flat = Make<QRT3DCylinderRep>(o, o, 2.f), empty = Make<QRT3DCylinderRep>();
    EXPECT_EQ(log.Draw(*flat, Shading | Edges) + log.DrawPath(*flat, Shading) + log.Draw(*empty, Shading), "");
}

TEST_F(Shapes, PipesDrawTheLevelsTheyWereGiven)
{
    const auto pipe = Make<QRT3DCurvedPipeRep>(1.f, 1.f);
    EXPECT_FLOAT_EQ(pipe->GetSag(0), 0.1f);
    EXPECT_EQ(log.Draw(*pipe, Shading | Edges), "");
    const float axis[] = {0, 0, 0, 10, 0, 0};
    pipe->AddLOD(0, MakePipe());
    // The last level gets an axis and those between stay empty, so level 1 draws nothing rather
    // than a neighbour.
    pipe->AddLOD(pipe->GetNbSags() - 1, new QRT3DLineGP(axis, 2, 1, QRT3DLineGP::Segments));
    EXPECT_EQ(log.Draw(*pipe, Shading | Edges), "ring 3 ring 3 pipe");
    log.level = 1; // isn't here
    EXPECT_EQ(log.Draw(*pipe, Shading | Edges), "");
    log.level = pipe->GetNbSags() - 1;
    EXPECT_EQ(log.Draw(*pipe, Shading | Edges), "line 2");
}

TEST_F(Shapes, PathsLieOverTheScene)
{
    const auto cylinder = Make<QRT3DCylinderRep>(o, top, 2.f);
    // The mode is global, so it is put back at the end. EXPECT lets the test go on after a
    // failure, which ASSERT would not, so that line is still reached.
    const int mode = QRTGetNoZBufferSelectionMode();
    QRTSetNoZBufferSelectionMode(1);
    // With the mode on, the path shows the shaded body; with it off, the two rings instead.
    EXPECT_EQ(log.DrawPath(*cylinder, Shading), "in 42: in 42: in 3: cylinder in 47:");
    QRTSetNoZBufferSelectionMode(0);
    EXPECT_THAT(log.DrawPath(*cylinder, Shading), testing::MatchesRegex("in 42: ring .* ring .* in 42: in 47:"));
    QRTSetNoZBufferSelectionMode(mode);
}

TEST_F(Shapes, CurvesHaveALineForEachSag)
{
    const auto curve = Make<QRT3DCurveRep>();
    const float points[9] = {};
    curve->SetBoundingElement(QRT3DBoundingSphere(o, 1, 0));
    // A local, so the curve must neither keep nor delete it; -1 is no level, and the line is
    // turned down.
    QRT3DPolylineGP refused(points, 2, 1);
    curve->AddWireframeLOD(-1, &refused, 1);
    curve->AddWireframeLOD(0, new QRT3DPolylineGP(points, 3, 1), 0.1f);
    // 7 lies past the end, and the line becomes the next level, 1, as the draw below shows.
    curve->AddWireframeLOD(7, new QRT3DPolylineGP(points, 2, 1), 0.5f);
    EXPECT_EQ(log.Draw(*curve, Shading), "line 3");
    log.level = 1;
    EXPECT_EQ(log.Draw(*curve, Shading), "line 2");
    QRT3DPolylineGP* line;
    float sag;
    curve->GetWireframeLOD(2, line, sag);
    EXPECT_TRUE(!line && sag == 0);
}

TEST_F(Shapes, AxisSystemsShowTheirPlanes)
{
    const auto system = Make<QRT3DAxisSystemRep>(o, x, y, z);
    EXPECT_EQ(log.Draw(*system, Shading), "marks QRT3DFixedArrowGP QRT3DFixedArrowGP QRT3DFixedArrowGP "
                                          "QRT3DFixedPlanGP QRT3DFixedPlanGP QRT3DFixedPlanGP");
    // Two directions give a single plane without marks or arrows. With three, the planes have
    // getters of their own and GetPlane gives null.
    const auto plane = Make<QRT3DAxisSystemRep>(o, x, y);
    EXPECT_EQ(log.Draw(*plane, Shading), "QRT3DFixedPlanGP");
    EXPECT_TRUE(plane->GetPlane() && !plane->GetOrigin() && system->GetXZPlane() && !system->GetPlane());
}

TEST_F(Shapes, AGroundIsSeenFromAbove)
{
    const auto ground = Make<QRTGroundRep>(o, z, 10.f, 1, 0, 5, 0, 0);
    EXPECT_EQ(log.Draw(*ground, Shading), "flat line 22 line 22");
    EXPECT_EQ(log.Draw(*ground, Edges), "line 22 line 22");
    EXPECT_EQ(ground->GetNewOrigin(), QRTMathPointf(0, 0, -10));
    ground->Translate(2);
    ground->Translate(3);
    // Translate replaces the earlier shift and doesn't add to it: -10 + 3 = -7, where adding 2 and
    // 3 would give -5.
    EXPECT_EQ(ground->GetNewOrigin(), QRTMathPointf(0, 0, -7));
    EXPECT_EQ(ground->GetBoundingElement().GetRadius(), 30);
    ground->SetHighlightMode(1, 0);
    EXPECT_EQ(log.Draw(*ground, Shading), "line 22 line 22");
    log.isSeen = 0;
    EXPECT_EQ(log.Draw(*ground, Shading), "");

    // The log still answers that nothing is seen, yet this ground draws, and so does its copy.
    const auto always = Make<QRTGroundRep>(o, QRTMathDirectionf(1, 1, 1), 10.f, 1, 1, 0, 1, 1);
    EXPECT_EQ(log.Draw(*always, Shading), "flat line 22 line 22 line 4");
    const auto copy = Make<QRTGroundRep>(*always);
    EXPECT_EQ(log.Draw(*copy, Shading), "flat line 22 line 22 line 4");
}

/// A mode brings those along that it needs, and takes them with it.
TEST_F(Shapes, HaveViewAndPickModesOfTheirOwn)
{
    QRT3DRep rep;
    int flag = 1;
    EXPECT_EQ(rep.ViewMode(-1, &flag), 0);
    EXPECT_EQ(flag, 0);
    // Hiding faces needs shading, edges and outlines and switches them on. Without shading it
    // can't stand, so it goes as well below, while edges and outlines stay.
    rep.SetViewMode(QRTViewMode::HidingFaces, 1, 0);
    EXPECT_EQ(rep.ViewMode(-1, &flag), QRTViewMode::HidingFaces | Shading | Edges | QRTViewMode::Outlines);
    rep.SetViewMode(Shading, 0, 0);
    EXPECT_EQ(rep.ViewMode(-1, &flag), Edges | QRTViewMode::Outlines);

    // 3 is modes 1 and 2 together, and 31 asks for the five lowest bits. Mode 4 throws both out,
    // and taking 4 away doesn't bring them back.
    rep.SetRepPickMode(3, 1);
    EXPECT_EQ(rep.GetRepPickMode(31), 3);
    rep.SetRepPickMode(4, 1);
    EXPECT_EQ(rep.GetRepPickMode(31), 4) << "which goes with no other";
    rep.SetRepPickMode(4, 0);
    EXPECT_EQ(rep.GetRepPickMode(31), 0);
}
