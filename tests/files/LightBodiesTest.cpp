/*
 * Builds small trees of light forms and checks when they give way to the bodies they stand for.
 * File hands out the loader, EvenBodies makes a Body or refuses, and the semantic level decides
 * whether a plain GetChildren is enough to start this. The number of openings shows when bodies
 * were asked for. The last tests make light forms straight from a body and check what the two
 * share, which also decides the order in which they may be destroyed.
 */
#include "foundation/QRTRender.h"
#include "foundation/QRTRepWeakRef.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DGeomRep.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <gmock/gmock.h>

// Bodies in their light form: made from a body, and replaced by it when somebody needs it

namespace {

constexpr float Corners[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};

/// A triangle with one of its edges, and a line beside it.
class Body : public QRT3DGeomRep
{
public:
    Body()
    {
        // The indices count floats, not points: the third corner starts at float 6 of Corners. In
        // the same way the edge runs from float 0 to float 3, that is from (0, 0, 0) to (1, 0, 0).
        const int triangle[] = {0, 3, 6};
        int edge[] = {0, 3};
        _face = new QRT3DFaceGP(Corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                                0, 1);
        _edge = new QRT3DEdgeGP(_face, nullptr, edge, 2);
        _line = new QRT3DLineGP(Corners, 3, 1, QRT3DLineGP::Polyline);
        _look.SetColor(7);
        SetGeomSag(0.5f);
        SetLayerNumber(12);
    }
    // The getters lend these primitives without adding a reference, so whoever keeps one longer
    // than the body needs a reference of its own.
    ~Body() override
    {
        _line->Release();
        _edge->Release();
        _face->Release();
    }
    int GeomNumberOfFaces() const override { return 1; }
    QRT3DFaceGP* GeomFace(int) const override { return _face; }
    QRTGraphicAttributeSet* GeomFaceAttribut(int) const override { return &_look; }
    int GeomNumberOfEdges() const override { return 1; }
    QRT3DEdgeGP* GeomEdge(int) const override { return _edge; }
    // The comparison serves as the count: one element for lines, none for any other type.
    int GeomNumberOfElt(QRTGeomType type) const override { return type == QRTGeomLines; }
    QRTGraphicPrimitive* GeomElt(QRTGeomType, int) const override { return _line; }
    QRTVizVertexBuffer* GetVertexBuffer() const override { return _face->GetVertexBuffer(); }

private:
    QRT3DFaceGP* _face;
    QRT3DEdgeGP* _edge;
    QRT3DLineGP* _line;
    // Mutable because the const getter has to hand out a pointer that isn't const.
    mutable QRTGraphicAttributeSet _look;
};

/// Brings a body for each even position.
struct EvenBodies : QRTInternal::BodyLoader
{
    QRTRep* Read(const QRTVizSurfacicRepProxy& lightForm) override
    {
        // Null means that this body can't be read, and its light form has to stay.
        return lightForm.GetRepPosInStreamer() % 2 ? nullptr : new Body;
    }
};

class File : public QRTVRXRep
{
public:
    // Counts the attempts to open, also those that fail because isThere is false.
    int openings = 0;
    bool isThere = true;

private:
    QRTRef<QRTInternal::BodyLoader> OpenBodies(HRESULT& result) const override
    {
        // The overridden method is const, but the count has to change all the same.
        ++const_cast<File*>(this)->openings;
        result = isThere ? S_OK : E_FAIL;
        return isThere ? QRTRef<QRTInternal::BodyLoader>::Take(new EvenBodies) : nullptr;
    }
};

struct LightBodies : testing::Test
{
    /// A scene is read without loading its bodies.
    LightBodies()
    {
        // The level is shared by all reps. It is low while the tree is built and full afterwards,
        // so the first GetChildren in a test is what loads.
        QRTRep::SetSemanticLevel(-1);
        for (int i = 0; i < 3; ++i) {
            lights.push_back(QRTVizSurfacicRepProxy::CreateRep());
            // EvenBodies goes by this position: 0 and 2 get a body, 1 doesn't.
            lights.back()->SetRepPosInStreamer(i);
            part->AddChild(*lights.back());
        }
        file->AddChild(*part);
        file->SetUrl("scene");
        QRTRep::SetSemanticLevel(6);
    }
    // The part and its light forms go with the file, so no test may destroy them itself.
    ~LightBodies() override { file->Destroy(); }

    File* const file = new File;
    QRT3DBagRep* const part = new QRT3DBagRep;
    std::vector<QRTVizSurfacicRepProxy*> lights;
};

} // namespace

TEST_F(LightBodies, AreReplacedWhereTheyStand)
{
    // Weak references, because a replaced light form must not be used any more: the first has to
    // lead to the new body, the second still to the light form that stayed.
    const QRTRep_WR first(lights[0]), second(lights[1]);
    // SafeGetChildren looks at the tree without loading, whatever the level.
    EXPECT_EQ(file->SafeGetChildren()->Size(), 1);
    EXPECT_EQ(file->openings, 0);
    file->GetChildren(); // at the full level that needs them all
    // The second call must not open the file again, although one light form is still left.
    file->GetChildren();
    EXPECT_EQ(file->openings, 1);

    const list<QRTRep>& bodies = *part->GetChildren();
    ASSERT_EQ(bodies.Size(), 3);
    // The one that stayed is now first, and the body of light form 0 comes after it. Code that
    // loads bodies can't count on the old positions.
    EXPECT_EQ(bodies[0], lights[1]) << "whose body can't be read";
    EXPECT_EQ(second.GiveRep(), lights[1]);
    EXPECT_EQ(bodies[1], first.GiveRep());
    EXPECT_TRUE(bodies[1]->IsAKindOf(QRT3DGeomRep::MetaObject()));
}

TEST_F(LightBodies, StayUntilTheirFileIsThere)
{
    file->isThere = false;
    // While the file is missing, a light form returns itself. The failure isn't remembered, so the
    // same call succeeds once the file is there.
    EXPECT_EQ(file->SwitchToFull(), E_FAIL);
    EXPECT_EQ(lights[0]->SwitchToFull(), lights[0]);
    file->isThere = true;
    EXPECT_NE(lights[0]->SwitchToFull(), lights[0]);
}

TEST_F(LightBodies, TellWhetherTheirTexturesFit)
{
    // One light form that doesn't fit is enough for the whole file to say 0.
    lights[1]->SetIsValidTC(0);
    EXPECT_EQ(file->GetIsValidTC(), 0);
    EXPECT_EQ(file->GetIsValidTC(), 0) << "whoever asks again hears the same";
}

TEST_F(LightBodies, ServeRendersThatNeedNoMore)
{
    const QRTSupport support(100, 100, nullptr);
    QRTRender render(support);
    render.SetSemanticLevel(-1);
    // With all view modes cleared, the light forms are enough to draw from and nothing is opened.
    render.SetViewMode(~0, 0);
    file->Draw(render, 0);
    EXPECT_EQ(file->openings, 0);
    render.SetViewMode(4, 1); // hidden lines
    file->Draw(render, 0);
    EXPECT_EQ(file->openings, 1);
    // Drawing at another level must leave the shared one as it was.
    EXPECT_EQ(QRTRep::GetSemanticLevel(), 6);
}

TEST(LightBody, DrawsKindsOfEdgesAsItsBodyDoes)
{
    const int triangle[] = {0, 3, 6};
    int side[] = {0, 3};
    auto* const face =
        new QRT3DFaceGP(Corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, side, 2));
    // This edge comes without a look of its own, so it has to take the one set below for the edges
    // of the body. The light form keeps smooth edges in its set of blended ones.
    body->AddGeomElt(QRTGeomSmoothEdges, new QRT3DEdgeGP(face, nullptr, side, 2), nullptr);
    QRTGraphicAttributeSet look;
    look.SetThickness(5);
    look.SetLineType(3);
    body->SetGeomEdgesAttribut(look);
    auto* const light = QRTVizSurfacicRepProxy::CreateFrom(*body);
    const QRTGraphicAttributeSet* const found = light->GetSet(QRTVizBlendedEdges)->GetGraphicAttributeSet();
    EXPECT_EQ(found->GetThickness(), 5u);
    EXPECT_EQ(found->GetLineType(), 3u);
    light->Destroy(); // with the body
}

TEST(LightBody, HasThePrimitivesOfItsBody)
{
    for (const int isCopied : {0, 1}) {
        SCOPED_TRACE(isCopied);
        auto* const body = new Body;
        auto* const light = QRTVizSurfacicRepProxy::CreateRep();
        light->BuildFrom(body, isCopied);
        // The second call asks for the other way of building, but finds all three sets there and
        // must change nothing, so the checks below still follow the first call.
        light->BuildFrom(body, !isCopied); // has it all
        ASSERT_EQ(light->GetNbSets(), 3u);
        EXPECT_EQ(light->GetSet(0u)->GetGeomType(), QRTVizFaces);
        EXPECT_EQ(light->GetSet(1u)->GetGeomType(), QRTVizEdges);
        EXPECT_EQ(light->GetSet(2u)->GetGeomType(), static_cast<int>(QRTGeomLines));
        int isNew;
        // The primitive is the body's own unless it was copied. The vertex buffer is the same one
        // in both cases.
        EXPECT_EQ(light->GetSet(0u)->GetPrimitive(0) == body->GeomFace(0)->GetVizPrimitive(isNew), !isCopied);
        EXPECT_EQ(light->GetSet(0u)->GetGraphicAttributeSet(0)->GetColor(), 7u);
        EXPECT_EQ(light->GetVertexBuffer(), body->GetVertexBuffer());
        EXPECT_EQ(light->GetSag(), 0.5f);
        EXPECT_EQ(light->GetLayerNumber(), 12);
        if (isCopied) { // it may outlive the body
            body->Destroy();
            light->Destroy();
        } else {
            // Without copies the light form uses primitives of the body, so it has to go first.
            light->Destroy();
            body->Destroy();
        }
    }
}

TEST(LightBody, WantsItsTextureLaidAnewOnceItIsFiner)
{
    // Built with copies, because the body ends with this function while the light form is
    // returned.
    const auto make = [] {
        auto* const light = QRTVizSurfacicRepProxy::CreateRep();
        Body body;
        light->BuildFrom(&body, 1);
        light->SetIsValidTC(1);
        return light;
    };
    QRTVizSurfacicRepProxy *const light = make(), *const finer = make();
    // Only the geometry changes hands: the flag falls back to 0, since the old texture coordinates
    // were for another shape, and the finer one is still destroyed here.
    light->TakeGeometryOf(*finer);
    EXPECT_EQ(light->GetIsValidTC(), 0);
    finer->Destroy();
    light->Destroy();
}
