#include "card/DriverEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "renders/QRTDisplayList.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "system/QRTLibraries.h"

#include <gtest/gtest.h>

// How a display list is played: what is cut comes more than once, runs come together

namespace {

/// This program's driver takes edges and faces in runs. It is asked once, so this stands before everything else.
[[maybe_unused]] const bool takesRuns = [] {
    constexpr int Present = 0, EdgeRuns = 4, FaceRuns = 5;
    const auto answer =
        +[](std::int32_t code) -> std::int64_t { return code == Present || code == EdgeRuns || code == FaceRuns; };
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_DrawMenb", reinterpret_cast<void*>(answer));
    return true;
}();

class Log : public QRTDrawRender
{
public:
    explicit Log(const QRTSupport& support) : QRTDrawRender(support) {}

    std::string Play(QRTDisplayList& displayList, QRTVizElementType stream = QRTSolids)
    {
        DrawDL(displayList, stream);
        return std::exchange(log, {});
    }
    void FilterDialogs() { FilterDialog(1); }

    void Draw3DFace(QRT3DFaceGP& face) override { Add("face" + std::to_string(std::lround(*face.GetSphereCenter()))); }
    void Draw3DFaces(QRT3DFaceGP**, int count, int*) override { Add(std::to_string(count) + " faces"); }
    void Draw3DEdges(QRT3DEdgeGP**, int count, int) override { Add(std::to_string(count) + " edges"); }
    void Draw3DLine(QRT3DLineGP&) override { Add("line"); }
    void DrawClippingPlanes(float*) override { Add("planes"); }
    void DrawClippingPlanesPass2(float*) override { Add("again"); }
    void EndDrawClippingPlanes(float*) override { Add("end"); }
    void DrawClippingSections(l_QRTVisClippingSectionsFilter*) override { Add("sections"); }
    int IsClippingSectionsPass2Activated() override { return 1; }
    void DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter*) override { Add("again"); }
    void EndDrawClippingSections(l_QRTVisClippingSectionsFilter*) override { Add("end"); }
    void SetRepViewMode(QRTVizElementType, int mode) override { Add("mode " + std::to_string(mode)); }
    void SetAlphaTransparency(int on) override { Add("alpha " + std::to_string(on)); }

private:
    void Add(const std::string& word) { log += (log.empty() ? "" : ", ") + word; }
    std::string log;
};

struct Player : testing::Test
{
    static std::unique_ptr<QRT3DFaceGP> MakeFace(float x)
    {
        const float vertices[] = {x - 1, 0, 0, x + 1, 0, 0, x, 0, 0}, normal[] = {0, 0, 1};
        const int triangle[] = {0, 3, 6};
        return std::make_unique<QRT3DFaceGP>(vertices, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                             nullptr, nullptr, 0, 1);
    }
    void AddFace(int i) { displayList.AddGeometry(QRTSolids, faces[i].get(), QRTDrawFace3D); }
    void AddState(std::uint32_t opcode, std::uint64_t value) { displayList.AddState(QRTSolids, value, opcode); }

    /// Three faces between clipping planes, the middle one in a view mode of its own.
    void CutFaces(int planeCount)
    {
        std::memcpy(planes, &planeCount, sizeof planeCount);
        AddState(QRTClippingPlanes, QRTDisplayList::AsValue(planes));
        AddFace(1);
        AddState(QRTRepViewMode, 5);
        AddFace(2);
        AddState(QRTRepViewMode, static_cast<std::uint32_t>(-1));
        AddFace(3);
        AddState(QRTEndClippingPlanes, QRTDisplayList::AsValue(planes));
    }

    const std::unique_ptr<QRT3DFaceGP> faces[4] = {MakeFace(0), MakeFace(1), MakeFace(2), MakeFace(3)};
    float planes[49] = {};
    QRTSupport support{10, 10, nullptr};
    QRTDisplayList displayList;
    Log log{support};
};

} // namespace

TEST_F(Player, WhatPlanesCutIsDrawnTwice)
{
    CutFaces(1);
    const std::string inner = "face1, mode 5, face2, mode -1, face3";
    EXPECT_EQ(log.Play(displayList), "planes, " + inner + ", again, " + inner + ", end");
}

TEST_F(Player, BehindSeveralPlanesViewModesComeAfterwards)
{
    CutFaces(2);
    EXPECT_EQ(log.Play(displayList), "planes, face1, face3, again, face1, face3, end, "
                                     "mode 5, planes, face2, again, face2, end, mode -1");
}

/// Each way of cutting plays its content more than once.
TEST_F(Player, BehindPlanesAndSectionsViewModesComeAfterwards)
{
    constexpr int PlaneCount = 2;
    std::memcpy(planes, &PlaneCount, sizeof PlaneCount);
    AddState(QRTClippingPlanes, QRTDisplayList::AsValue(planes));
    AddState(QRTClippingSections, 0);
    for (const int face : {1, 2}) {
        AddState(QRTRepViewMode, 4 + face);
        AddFace(face);
        AddState(QRTRepViewMode, static_cast<std::uint32_t>(-1));
    }
    AddFace(3);
    AddState(QRTEndClippingSections, 0);
    AddState(QRTEndClippingPlanes, QRTDisplayList::AsValue(planes));
    const auto getCut = [](const std::string& inner) {
        const std::string sections = "sections, " + inner + ", again, " + inner + ", end";
        return "planes, " + sections + ", again, " + sections + ", end";
    };
    EXPECT_EQ(log.Play(displayList),
              getCut("face3") + ", mode 5, " + getCut("face1") + ", mode -1, mode 6, " + getCut("face2") + ", mode -1");
}

TEST_F(Player, RunsOfFacesAndEdgesComeTogether)
{
    const float points[6] = {};
    QRT3DLineGP line(points, 2, 1, QRT3DLineGP::Segments);
    AddFace(1);
    AddFace(2);
    displayList.AddGeometry(QRTSolids, faces[3].get(), QRTDrawPlanarFace3D);
    displayList.AddGeometry(QRTSolids, &line, QRTDrawLine3D);
    AddFace(1);
    displayList.AddGeometry(QRTSolids, faces[0].get(), QRTDrawEdge3D); // only counted
    displayList.AddGeometry(QRTSolids, faces[0].get(), QRTDrawEdge3D);
    EXPECT_EQ(log.Play(displayList), "3 faces, line, face1, 2 edges");
}

TEST_F(Player, StateAloneIsNotPlayed)
{
    AddState(QRTRepViewMode, 5);
    EXPECT_EQ(log.Play(displayList), "");
}

TEST_F(Player, DialogsAreDrawnHalfTransparentOrNotAtAll)
{
    AddFace(1);
    displayList.AddDialogState(1);
    AddFace(2);
    displayList.AddDialogState(0);
    displayList.Finish();
    EXPECT_EQ(log.Play(displayList), "face1, alpha 1, face2, alpha 0");
    log.FilterDialogs();
    EXPECT_EQ(log.Play(displayList), "face1");
}
