// Hits and their lists, paths from identifiers, and scenes that are mapped onto each other.
#include "opengl/Boxes.h"
#include "picking/PickedView.h"

#include "picking/QRTDecodeFacesInSelectionTrapRender.h"
#include "picking/QRTDecodeRepPathFromIDs.h"
#include "picking/QRTRepMapping.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <span>

using testing::ElementsAre;

namespace {

std::vector<float> GetDepths(QRTPickPathList& list)
{
    std::vector<float> depths;
    for (const QRTPickPath* path : *list.GetPickPathList())
        depths.push_back(path->GetDeep());
    return depths;
}

void Add(QRTPickPathList& list, int zBuffer, float depth, float dimension, int priority = 11)
{
    auto* const path = new QRTPickPath;
    path->SetZBuffer(zBuffer);
    path->SetDeep(depth);
    path->SetDimension(dimension);
    path->SetPriority(priority);
    list += *path;
}

} // namespace

TEST(PickPath, IsAStackOfReps)
{
    QRT3DBagRep top, inner, other;
    QRTPickPath path;
    EXPECT_EQ(path.GetTopRep(), nullptr);
    path.Load(&top);
    path.Push();
    path.Load(&inner);
    EXPECT_EQ(path.Size(), 2);
    path.Load(&other);
    EXPECT_EQ(path.Size(), 2) << "in place of its neighbour";
    EXPECT_EQ(path[1], &other);
    path.Pop();
    EXPECT_EQ(path.Size(), 1);
    EXPECT_EQ(path.GetTopRep(), &top);

    path.Load(5);
    path.Load(6);
    EXPECT_EQ(path.GetCurrentSubElement(), 6);
    EXPECT_EQ(path.GetSubElementList().Size(), 1);
    path.Load(-1);
    EXPECT_FALSE(path.HasSubElement());
}

/// What copies have in common is kept once.
TEST(PickPath, ChangesLeaveCopiesAlone)
{
    const QRT4x4Matrix turn(QRTMathVectorf(0, 0, 1), QRTMathPointf());
    const auto place = [&](float x) { return turn * QRT4x4Matrix(QRTMathVectorf(x, 0, 0)); };
    const auto isAt = [&](const QRTPickPath& path, float x) {
        return std::ranges::equal(std::span(path.GetMatrix().GetMatrix(), 16), std::span(place(x).GetMatrix(), 16));
    };
    QRTPickPath first;
    first.SetMatrix(place(1));
    first.SetPriority(3);
    first.SetDirection({0, 0, 1});
    QRTPickPath second = first, third = first;
    second.SetMatrix(place(2));
    second.SetPriority(4);
    second.SetNormal({0, 1, 0});
    EXPECT_TRUE(isAt(first, 1));
    EXPECT_TRUE(isAt(second, 2));
    const QRT4x4Matrix& asked = second.GetMatrix();
    third = second;
    second.SetId(7);
    third.SetMatrix(QRT4x4Matrix());
    EXPECT_EQ(&second.GetMatrix(), &asked);
    EXPECT_TRUE(isAt(second, 2));
    EXPECT_TRUE(third.GetMatrix().IsIdentity());
    EXPECT_EQ(first.GetPriority(), 3);
    EXPECT_EQ(third.GetPriority(), 4);
    EXPECT_EQ(third.GetId(), 0);
    EXPECT_EQ(second.GetTangent(), QRTMathDirectionf(0, 0, 1)) << "as it was before";
    EXPECT_EQ(first.GetNormal(), QRTMathDirectionf(0, 0, 1));
}

TEST(PickPathList, SortsTheBestHitFirst)
{
    QRTPickPathList list;
    for (const float depth : {0.5f, 0.2f, 0.9f})
        Add(list, 1, depth, depth < 0.6f ? 2.f : 0.f);
    Add(list, 0, 0.7f, 1);
    list.SortGraphicAttributeSet(QRTPickByDepth);
    EXPECT_THAT(GetDepths(list), ElementsAre(0, 0.2f, 0.5f, 0.9f)) << "what has no depth lies before all";
    list.SortGraphicAttributeSet(QRTPickByDimension);
    EXPECT_THAT(GetDepths(list), ElementsAre(0, 0.9f, 0.2f, 0.5f)) << "points before surfaces";
    EXPECT_FALSE(list.GetOverlapInformation());

    list.SetMaxPickLimit(4);
    auto* const late = new QRTPickPath;
    list += *late;
    EXPECT_FALSE(list.IsContained(late)) << "it is full, and the path stays the caller's";
    late->Release();
}

/// A thousand parts lie under the cursor; the last one is in front.
TEST(PickPathList, KeepsTheBestOfTooMany)
{
    PickedView view;
    auto& scene = view.Add(new QRT3DBagRep);
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
    for (int i = 0; i < 700; ++i) {
        auto* const part = new QRT3DBagRep;
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, static_cast<float>(i) / 20)));
        part->AddChild(*box);
        scene.AddChild(*part);
    }
    QRTPickPathList& hits = view.Pick({0.5f, 0.2f, 0});
    EXPECT_EQ(hits.GetPathCount(), 1000);
    hits.SortGraphicAttributeSet(QRTPickByDepth);
    EXPECT_EQ((*(*hits.GetPickPathList())[0])[1], (*scene.GetChildren())[699]);
}

TEST(PickPathList, KeepsFacesNextToTheirEdges)
{
    PickedView view;
    const float points[] = {-10, -10, 0, 10, -10, 0, 10, 10, 0, -10, 10, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const rep = new QRT3DCustomRep;
    QRT3DFaceGP* faces[2];
    for (QRT3DFaceGP*& face : faces) {
        face = new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                               0, 1);
        rep->AddGP(face, Boxes::faceLook);
    }
    const int line[] = {0, 3};
    auto* const edge = new QRT3DEdgeGP;
    const std::uint32_t places[] = {static_cast<std::uint32_t>(line[0]), static_cast<std::uint32_t>(line[1])};
    edge->SetVizPrimitive(new QRTViz3DEdge(places, 2, 2, 1), 0);
    edge->SetBoundingGPs(faces[1], nullptr);
    rep->AddGP(edge, Boxes::edgeLook);
    rep->SetBoundingElement({{0, 0, 0}, 15, 0});
    view.Add(rep);

    QRTPickPathList& hits = view.Pick({3, -9.9f, 0});
    ASSERT_EQ(hits.GetPathCount(), 3);
    hits.SelectFacesFromConnectedEdges();
    ASSERT_EQ(hits.GetPathCount(), 2);
    EXPECT_EQ((*hits.GetPickPathList())[0]->GetCurrentSubElement(), 1);
    EXPECT_EQ((*hits.GetPickPathList())[1]->GetCurrentSubElement(), 2);
}

TEST(RepPathFromIDs, LeadsThroughRepsWithoutIdentifiers)
{
    QRT3DBagRep root, first, second, inner;
    root.AddChild(first);
    root.AddChild(second);
    second.AddChild(inner);
    first.SetGeometricModelId(7);
    second.SetGeometricModelId(7);
    inner.SetGeometricModelId(9);
    auto* const leaf = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
    leaf->SetGeometricModelId(12);
    inner.AddChild(*leaf);
    leaf->GetGP(1)->SetGeometricModelId(100);
    leaf->GetGP(4)->SetGeometricModelId(101);

    const struct
    {
        std::vector<std::uint32_t> ids;
        std::vector<const QRTRep*> reps;
    } cases[] = {
        {{7}, {&root, &first}},
        {{7, 5}, {&root, &first}},
        {{8}, {}},
        {{}, {}},
    };
    const std::uint32_t elements[] = {101, 100};
    for (const auto& c : cases) {
        QRTPickPath path;
        QRTDecodeRepPathFromIDs(path, &root, static_cast<int>(c.ids.size()), c.ids.data(), 2, elements);
        std::vector<const QRTRep*> reps;
        for (int i = 0; i < path.Size(); ++i)
            reps.push_back(path[i]);
        EXPECT_EQ(reps, c.reps) << c.ids.size();
    }
    const std::uint32_t ids[] = {9, 12};
    QRTPickPath path;
    QRTDecodeRepPathFromIDs(path, &inner, 2, ids, 2, elements);
    EXPECT_EQ(path.Size(), 2);
    ASSERT_EQ(path.GetSubElementList().Size(), 2);
    EXPECT_EQ(*path.GetSubElementList()[0], 1);
    EXPECT_EQ(*path.GetSubElementList()[1], 4);
    inner.RemoveChild(*leaf);
    leaf->Destroy();
}

TEST(FacesInTrap, AreHitAtTheirNearestVertex)
{
    PickedView view;
    QRT3DRep& box = view.Add(Boxes::MakePackedBox());
    box.SetBoundingElement({{0, 0, 0}, 6.2f, 0});
    QRTPickPathList& hits = view.Pick<QRTDecodeFacesInSelectionTrapRender>({5, 3, 2}, 10);
    ASSERT_EQ(hits.GetPathCount(), 4) << "all but two have a corner there";
    std::vector<int> numbers;
    for (const QRTPickPath* hit : *hits.GetPickPathList())
        numbers.push_back(hit->GetCurrentSubElement());
    EXPECT_THAT(numbers, ElementsAre(0, 1, 3, 5));
    EXPECT_EQ((*hits.GetPickPathList())[1]->GetIntersection(), QRTMathPointf(5, 3, 2));
    EXPECT_EQ(view.Pick<QRTDecodeFacesInSelectionTrapRender>({0, 0, 2}, 10).GetPathCount(), 0);
}

TEST(RepMapping, GivesTheColourOfWhatLiesThere)
{
    QRT3DBagRep reference, mapped;
    auto* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
    reference.AddChild(*box);
    const auto addFace = [&](float height) {
        const float points[] = {0, 0, height, 1, 0, height, 0, 1, height}, normal[] = {0, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* const rep = new QRT3DCustomRep(
            new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
            Boxes::edgeLook);
        mapped.AddChild(*rep);
        return rep;
    };
    QRTRep *const near = addFace(2.4f), *const farAway = addFace(3);

    QRTRepMapping mapping;
    mapping.DoColorMapping(1);
    EXPECT_EQ(mapping.DoMapping(&reference, nullptr), E_FAIL);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(mapping.DoMapping(&reference, &mapped), S_OK);
        const ::list<QRTRep>*pickedReps, *mappedReps;
        const ::list<int>*pickedElements, *mappedElements;
        mapping.GetMapping(&pickedReps, &pickedElements, &mappedReps, &mappedElements);
        ASSERT_EQ(pickedReps->Size(), 1);
        EXPECT_EQ((*pickedReps)[0], box);
        EXPECT_EQ((*mappedReps)[0], near);
        EXPECT_EQ(*(*mappedElements)[0], -1);
        EXPECT_EQ(near->GetGraphicAttributeSet().GetColorWord(), Boxes::faceLook.GetColorWord());
        EXPECT_EQ(near->GetGraphicAttributeSet().GetColor(), QRTGraphicAttributeSet::DirectColor);
    }
    reference.RemoveChild(*box);
    box->Destroy();
    for (QRTRep* rep : {near, farAway}) {
        mapped.RemoveChild(*rep);
        rep->Destroy();
    }
}

/// Bodies of triangles that don't say how exact they are, where the bags above them put them.
TEST(RepMapping, FindsEachFaceOfABodyInItsPlace)
{
    QRT3DBagRep reference, mapped;
    auto *const referenceBag = QRT3DBagRep::CreateRep(), *const mappedBag = QRT3DBagRep::CreateRep();
    for (const auto& [scene, bag] : {std::pair(&reference, referenceBag), {&mapped, mappedBag}}) {
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeStoredBox());
        auto* const body = new QRTSurfacicRep;
        for (int i = 0; i < 6; ++i) {
            auto* const face = static_cast<QRT3DFaceGP*>(box->GetGP(0));
            box->RemoveGP(face);
            body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
        }
        box->Destroy();
        body->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
        bag->AddChild(*body);
        scene->AddChild(*bag);
    }
    referenceBag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 0, 0)));

    QRTRepMapping mapping;
    const auto countFound = [&] {
        EXPECT_EQ(mapping.DoMapping(&reference, &mapped), S_OK);
        const ::list<QRTRep>*pickedReps, *mappedReps;
        const ::list<int>*pickedElements, *mappedElements;
        mapping.GetMapping(&pickedReps, &pickedElements, &mappedReps, &mappedElements);
        for (int i = 0; i < pickedElements->Size(); ++i)
            EXPECT_EQ(*(*pickedElements)[i], *(*mappedElements)[i]);
        return pickedReps->Size();
    };
    EXPECT_EQ(countFound(), 0) << "it lies beside the other";
    mappedBag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 0, 0)));
    EXPECT_EQ(countFound(), 6);

    reference.RemoveChild(*referenceBag);
    mapped.RemoveChild(*mappedBag);
    referenceBag->Destroy();
    mappedBag->Destroy();
}
