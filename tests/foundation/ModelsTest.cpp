#include "foundation/QRTModelForRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DGeomRep.h"
#include "tessellation/QRTLightModelForSubElement.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <gtest/gtest.h>

namespace {

struct Model : QRTModelForRep
{};

/// Two faces, one edge, and three smooth edges, which are lines here.
class Body : public QRT3DGeomRep
{
    QRTDeclareClassAs(Body, "QRTSurfacicRep", QRT3DGeomRep)
public:
    ~Body() override
    {
        // Each of the six primitives made below is released exactly once, two in this loop and
        // four after it. The cast gives both entries one type, as the loop's list needs.
        for (QRTGraphicPrimitive* primitive : {static_cast<QRTGraphicPrimitive*>(faces[0]), primitives[0]})
            primitive->Release();
        faces[1]->Release();
        edge->Release();
        primitives[1]->Release();
        primitives[2]->Release();
    }
    int GeomNumberOfFaces() const override { return 2; }
    QRT3DFaceGP* GeomFace(int i) const override { return faces[i]; }
    int GeomNumberOfEdges() const override { return 1; }
    QRT3DEdgeGP* GeomEdge(int) const override { return edge; }
    // Other element types count 0, so the numbering of parts meets no more than faces, the edge
    // and the smooth edges.
    int GeomNumberOfElt(QRTGeomType type) const override { return type == QRTGeomSmoothEdges ? 3 : 0; }
    QRTGraphicPrimitive* GeomElt(QRTGeomType, int i) const override { return primitives[i]; }

    QRT3DFaceGP* const faces[2] = {new QRT3DPlanarFaceGP, new QRT3DPlanarFaceGP};
    QRT3DEdgeGP* const edge = new QRT3DEdgeGP;
    QRTGraphicPrimitive* const primitives[3] = {new QRT3DLineGP, new QRT3DLineGP, new QRT3DLineGP};
};

/// A scene file with one body.
class File : public QRTVRXRep
{
public:
    Body* const body = new Body;

private:
    struct OneBody : QRTInternal::BodyLoader
    {
        explicit OneBody(QRTRep* body) : body(body) {}
        // The proxy is ignored, because the file has a single body to give.
        QRTRep* Read(const QRTVizSurfacicRepProxy&) override { return body; }
        QRTRep* body;
    };
    QRTRef<QRTInternal::BodyLoader> OpenBodies(HRESULT&) const override
    {
        return QRTRef<QRTInternal::BodyLoader>::Take(new OneBody(body));
    }
};

QRTRef<QRTGraphicPrimitive> Resolve(QRTRep& rep, int index)
{
    QRTLightModelForSubElement part;
    part.SetIndex(index);
    // Take adopts the reference that GetRepWeakRef hands out and gives it back at the end of this
    // statement. The primitive is adopted in the same way below, so the result keeps it alive.
    part.SetRepWeakRef(QRTRef<QRTRepWeakRef>::Take(rep.GetRepWeakRef()).Get());
    return QRTRef<QRTGraphicPrimitive>::Take(part.GetGraphicalObject());
}

} // namespace

TEST(Models, ARepLeadsToItsModel)
{
    Model model;
    QRT3DRep first, second;
    model.SetRep(&first);
    EXPECT_EQ(first.GetIdentificator()->GetId(), &model);
    model.SetRep(&second);
    // Null is ignored: the model stays with the second rep. Moving from the first to the second
    // had already cleared the first one's link.
    model.SetRep(nullptr);
    EXPECT_EQ(first.GetIdentificator()->GetId(), nullptr);
    EXPECT_EQ(second.GetIdentificator()->GetId(), &model);
    EXPECT_EQ(model.GiveRep(), &second);
}

TEST(Models, PartsOfABodyAreNumberedThrough)
{
    auto* const body = new Body;
    EXPECT_EQ(Resolve(*body, 1), body->faces[1]);
    EXPECT_EQ(Resolve(*body, 2), body->edge);
    // Faces come first (0 and 1), then the edge (2), then the smooth edges (3 to 5), so 5 is
    // smooth edge 5 - 2 - 1 = 2. Indices before or after these lead to null.
    EXPECT_EQ(Resolve(*body, 5), body->primitives[2]);
    EXPECT_EQ(Resolve(*body, 6), nullptr);
    EXPECT_EQ(Resolve(*body, -1), nullptr);
    QRT3DRep other;
    EXPECT_EQ(Resolve(other, 0), nullptr);
    body->Destroy();
}

TEST(Models, ABodyInItsLightFormIsLoadedFirst)
{
    auto* const file = new File;
    // Taken before the file ends, and used just until then.
    const Body& body = *file->body;
    auto* const proxy = new QRTVizSurfacicRepProxy;
    EXPECT_EQ(proxy->SwitchToFull(), nullptr) << "no file stands above it";
    file->AddChild(*proxy);
    file->SetUrl("scene");
    // Nobody has switched the proxy to its full form, so asking for a part must do the loading
    // through the file above it.
    EXPECT_EQ(Resolve(*proxy, 0), body.faces[0]);
    file->Destroy();
}

TEST(Models, PartsAreEqualByPrimitiveAndIndex)
{
    const auto line = QRTMake<QRT3DLineGP>();
    QRTModelForSubElement first, second;
    // Two separate objects get the same primitive and index; equality goes by these and not by the
    // address of the part.
    for (QRTModelForSubElement* part : {&first, &second}) {
        part->SetIndex(3);
        part->SetGraphicalObject(line.Get());
    }
    EXPECT_TRUE(first.IsEqual(&second));
    second.SetIndex(4);
    EXPECT_FALSE(first.IsEqual(&second));
    second.SetGraphicalObject(nullptr);
    EXPECT_EQ(second.GetGraphicalObject(), nullptr);
}
