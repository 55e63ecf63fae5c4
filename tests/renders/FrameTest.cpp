#include "foundation/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <map>

// A frame from the scene to the driver's render: culled, recorded and played.

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes down what a driver would draw: the place of each face along x, its colour, and what cuts it.
class Log : public QRTDrawRender
{
public:
    using Lines = std::vector<std::string>;

    explicit Log(const QRTSupport& support) : QRTDrawRender(support), _lines(std::make_shared<Lines>()) {}

    void Draw3DFace(QRT3DFaceGP& face) override { AddPrimitive("face", face.GetSphereCenter()); }
    void Draw3DLine(QRT3DLineGP& line) override { AddPrimitive("line", line.GetPoints()); }
    void SetForeground(const int& index) override { Add("color " + std::to_string(index)); }
    void DrawClippingPlanes(float*) override { Add("planes"); }
    void DrawClippingPlanesPass2(float*) override { Add("again"); }
    void EndDrawClippingPlanes(float*) override { Add("end"); }
    void SetRepViewMode(QRTVizElementType, int mode) override { Add("mode " + std::to_string(mode)); }

    Lines Take() { return std::exchange(*_lines, {}); }

protected:
    std::unique_ptr<QRTDrawRender> CreateLevel() const override { return std::unique_ptr<Log>(new Log(*this)); }

private:
    Log(const Log&) = default;
    void Add(const std::string& line) { _lines->push_back(line); }
    void AddPrimitive(const char* kind, const float* local)
    {
        // The eye stands at z = 100 over the origin and looks down.
        const QRT3DViewpoint& view = *Get3DViewpoint();
        const QRTMathPointf inEye = view.GetInverseMatrix() * QRTMathPointf(local);
        Add(std::string(kind) + ' ' + std::to_string(std::lround(inEye.x)));
    }

    std::shared_ptr<Lines> _lines; // of all levels
};

QRT3DFaceGP* MakeFace(float x = 0)
{
    const float vertices[] = {x - 1, -1, 0, x + 1, -1, 0, x + 1, 1, 0, x - 1, 1, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return new QRT3DFaceGP(vertices, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           1);
}

QRTGraphicAttributeSet Look(unsigned type, unsigned color = 10)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(color);
    return look;
}
constexpr unsigned Solid = 3, Line = 1;

QRT3DCustomRep* MakeLeaf(float x, unsigned color = 10, unsigned type = Solid)
{
    auto* const leaf = new QRT3DCustomRep(MakeFace(x), Look(type, color));
    leaf->SetGraphicAttributeSet(Look(type, color));
    leaf->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x, 0, 0), 1.5f, 0));
    return leaf;
}

QRT3DBagRep* MakeBag(std::initializer_list<QRTRep*> children, const QRTMathVectorf& translation = {})
{
    auto* const bag = new QRT3DBagRep;
    for (QRTRep* child : children)
        bag->AddChild(*child);
    if (translation.x != 0)
        bag->SetMatrix(QRT4x4Matrix(translation));
    return bag;
}

struct Frame : testing::Test
{
    Frame()
    {
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(100);
        views.Append(&camera);
    }
    ~Frame() override
    {
        for (QRTRep* rep : scene)
            rep->Destroy();
    }

    void Show(QRT3DRep* rep)
    {
        camera.AddRep(rep);
        scene.Append(rep);
    }
    Log::Lines Draw()
    {
        const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
        culling->Draw(views, 0, 0);
        entries.clear();
        for (const QRTPooledDisplayList* displayList : camera.GetFilledDisplayList())
            for (int stream = 0; stream < QRTStreamCount; ++stream)
                for (int i = 0; i < displayList->GetNbElem(stream); ++i)
                    entries[stream].push_back(*displayList->GetTypes(stream, i));
        Log log(support);
        log.Draw(views, 0, 0);
        support.ResetDL(views);
        return log.Take();
    }

    QRTSupport support{400, 400, nullptr};
    QRT3DViewpoint camera;
    list<QRTViewpoint> views;
    list<QRTRep> scene;
    std::map<int, std::vector<unsigned>> entries;
};

} // namespace

TEST_F(Frame, DrawsWhatIsSeenWhereItStands)
{
    Show(MakeBag({MakeLeaf(0), MakeLeaf(2, 11), MakeLeaf(1000)}, {5, 0, 0}));
    Show(MakeLeaf(-3, 11));
    Show(MakeLeaf(-4, 12, Line));
    EXPECT_THAT(Draw(), ElementsAre("color 10", "face 5", "color 11", "face 7", "face -3", "color 12", "face -4"));
    EXPECT_EQ(entries.size(), 2u);
    EXPECT_THAT(entries[QRTSolids], ElementsAre(QRTPushMatrix4, QRTMaterial, QRTColorWord, QRTLookWord, QRTDrawFace3D,
                                                QRTColorWord, QRTLookWord, QRTDrawFace3D, QRTPopMatrix, QRTDrawFace3D));
}

TEST_F(Frame, KeepsNestedMatricesApart)
{
    QRT3DBagRep* deepest = MakeBag({MakeLeaf(0)}, {1, 0, 0});
    for (int i = 1; i < 50; ++i)
        deepest = MakeBag({deepest}, {i % 2 ? -1.f : 1.f, 0, 0});
    Show(deepest);
    Show(MakeLeaf(7));
    EXPECT_THAT(Draw(), ElementsAre("color 10", "face 0", "face 7"));

    QRT3DBagRep* const tooDeep = MakeBag({deepest}, {3, 0, 0});
    Show(MakeBag({tooDeep, MakeLeaf(1)}, {1, 0, 0}));
    EXPECT_EQ(Draw().back(), "face 2");
}
