// Whether all that a rep shows lies in a plane.

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTVizPrimitiveIteratorFactory.h"
#include "geometry/QRT4x4Matrix.h"
#include "opengl/Boxes.h"
#include "renders/QRTIsInPlaneSupportRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"

#include <gtest/gtest.h>

namespace {

/// Marks at two heights.
class Marks : public QRTDynamicGP
{
    QRTDeclareClass(Marks, QRTDynamicGP)
public:
    Marks(float first, float second) : points{4, 5, first, 6, 7, second} {}
    void ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*) override
    {
        render.ImmediateDraw3DMarker(points, 2, QRTSymbolCross);
    }

    const float points[6];
};

/// Knows that what is called Marks lies in the plane, if its first mark is above 10.
class Judge : public QRTVizPrimitiveIteratorFactory
{
public:
    struct Iterator : QRTVizPrimitiveIterator
    {
        explicit Iterator(float height) : height(height) {}
        HRESULT IsInPlane(const QRTMathPointf&, const QRTMathVectorf&) override
        {
            return height > 20 ? E_FAIL : height > 10 ? S_OK : E_NOTIMPL;
        }
        const float height;
    };
    QRTVizPrimitiveIterator* CreateIterator() override
    {
        return new Iterator(static_cast<Marks*>(static_cast<QRTBaseUnknown*>(GetImpl()))->points[2]);
    }
};

QRTGraphicPrimitive* MakeLine(float lastHeight)
{
    const float points[] = {0, 0, 2, 7, -3, 2.004f, 5, 5, lastHeight};
    return new QRT3DLineGP(points, 3, 1, QRT3DLineGP::Polyline);
}

} // namespace

TEST(InPlane, AllThatARepShowsIsAsked)
{
    const QRTVizBaseCodeExtensionID registration("Judge", "Marks", "QRTVizPrimitiveIteratorFactory",
                                                 []() -> QRTVizBaseCodeExtension* { return new Judge; });
    const struct
    {
        const char* what;
        std::vector<QRTGraphicPrimitive*> primitives;
        bool isInPlane;
    } cases[] = {
        {"nothing", {}, true},
        {"a line", {MakeLine(2)}, true},
        {"a line that leaves it", {MakeLine(2.006f)}, false},
        {"marks", {new Marks(2, 2)}, true},
        {"marks, one of them elsewhere", {new Marks(2, 3)}, true},
        {"marks elsewhere", {new Marks(3, 3)}, false},
        {"marks that are judged to lie there", {new Marks(11, 3)}, true},
        {"marks that are judged to lie elsewhere", {new Marks(21, 2), new Marks(2, 2)}, false},
    };
    const QRTSupport support(100, 100, nullptr);
    const QRTRepRender walk(support);
    const auto isInPlane = [&](QRT3DRep& rep) {
        QRTIsInPlaneSupportRender render(walk);
        render.SetPlane({0, 0, 1}, {100, 0, 2});
        rep.DrawShading(render, 1);
        return render.IsOnPlane() == 0;
    };
    for (const auto& [what, primitives, wanted] : cases) {
        auto* const rep = new QRT3DCustomRep;
        for (QRTGraphicPrimitive* const primitive : primitives)
            rep->AddGP(primitive, QRTGraphicAttributeSet());
        EXPECT_EQ(isInPlane(*rep), wanted) << what;
        rep->Destroy();
    }

    for (const auto make : {Boxes::MakeStoredBox, Boxes::MakePackedBox}) {
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*make());
        EXPECT_FALSE(isInPlane(*bag)) << "faces";
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 5)));
        EXPECT_TRUE(isInPlane(*bag)) << "what hangs below a matrix isn't visited";
        bag->Destroy();
    }
}
