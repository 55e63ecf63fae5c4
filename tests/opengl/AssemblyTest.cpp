/*
 * Builds random trees of bags around a few shared shapes, edits them, and compares a picture drawn
 * with leaf blocks with one that visits the leaves. Fill or FillWithRows makes the scene, Change
 * edits it, ChooseLit and Light select parts, and Draw culls, draws and reads one picture back.
 * One generator makes the random choices and is seeded with the number of the scene in most loops,
 * so the order of the calls that use it is part of the scene. Clear has to run before the next
 * Fill. Some tests move the eye or a cut, or count primitives.
 */
#include "Boxes.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "foundation/QRTRepPath.h"
#include "frames/QRTFrameData.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "opengl/gl/GL.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <random>
#include <string>
#include <utility>
#include <vector>

// Assemblies as CAD programs make them, edited at random. Leaves that are packed and drawn together give the same picture as a
// visit of each.

using namespace QRTInternal;

namespace {

constexpr int Size = 96;
using Pixels = std::vector<unsigned char>;

/// Where parts intersect, their depths may be the same in a pixel; then one wins by the order.
constexpr int AtIntersections = 8;

// Counts pixels, not bytes: a pixel differs when one of its three channels is off by more than
// Fading, so 100 against 108 is the same and 100 against 109 is not. The second picture must be at
// least as long as the first. Two empty ones count as equal.
int CountDifferences(const Pixels& a, const Pixels& b)
{
    constexpr int Fading = 8; // lines are a little fainter or stronger where another one shows beside them
    int count = 0;
    for (std::size_t i = 0; i < a.size(); i += 3)
        count +=
            !std::equal(&a[i], &a[i] + 3, &b[i], [](int one, int other) { return std::abs(one - other) <= Fading; });
    return count;
}

class Assembly : public testing::Test
{
protected:
    Assembly()
    {
        view.SetMain3DViewpoint(1);
        view.Set(QRTMathPointf(20, -30, 15), QRTMathDirectionf(-20, 30, -15), QRTMathDirectionf(0, 0, 1));
        // The way from the eye to the world's origin is sqrt(400 + 900 + 225) = 39.05 long, so
        // this focus puts the target near the middle of the scene.
        view.SetFocus(39);
        view.SetAngle(14);
        views.Append(&view);
        QRTSupport like(Size, Size, nullptr);
        for (QRTRef<QRTSupport>& support : supports)
            support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        for (int i = 0; i < 4; ++i) {
            // Red is 0, 0.3, 0.6 and 0.9. ResetMaterials repeats the colour of number 1, which is
            // (0.3, 0.8, 0.4).
            const float colour[] = {0.3f * static_cast<float>(i), 0.8f, 0.4f}, white[] = {1, 1, 1};
            auto* const material =
                new QRTGraphicMaterial(colour, colour, white, 0.5f, 0.4f, 0.7f, 0.5f, i == 3 ? 0.6f : 0, 0);
            material->SetMaterialPropertiesActivation(i > 0);
            material->AddReference();
            materials.push_back(material);
        }
    }
    ~Assembly() override
    {
        // The scene goes first, as its parts refer to the materials. Then each material loses the
        // reference taken in the constructor before it is destroyed.
        Clear();
        for (QRTGraphicMaterial* material : materials) {
            material->SubReference();
            material->Destroy();
        }
    }

    // Both ends are included: UpTo(3) gives 0 to 3. With -1 this would divide by zero, so a list
    // has to be filled before something is picked from it.
    int UpTo(int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); }
    bool OneIn(int count) { return UpTo(count - 1) == 0; }

    // One in eight of the surface and solid looks is transparent; types 0 and 1 stay opaque. The
    // thickness comes from the field, so that the looks of a scene share one width.
    QRTGraphicAttributeSet MakeLook(unsigned type)
    {
        QRTGraphicAttributeSet look;
        look.SetType(type);
        if (OneIn(2)) {
            look.SetColor(QRTGraphicAttributeSet::DirectColor);
            look.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
        } else {
            look.SetColor(static_cast<unsigned>(UpTo(20)));
        }
        if (type >= Surface && OneIn(8))
            look.SetTransparentMode(1);
        look.SetThickness(thickness);
        return look;
    }

    /// Faces, edges and some levels of detail, each with a colour of its own. Changes of view and place cross the depths
    /// where levels change.
    QRTSurfacicRep* MakeBody()
    {
        // Both grow with the number of shapes that exist already, so the squares of different
        // bodies lie at different heights: the first has size 0.7 and z 0, the second 0.8 and 0.3.
        const float size = 0.7f + 0.1f * static_cast<float>(shapes.size()),
                    z = 0.3f * static_cast<float>(shapes.size());
        const auto makeSquare = [this](float side, float height) {
            const float fold = OneIn(2) ? 2 * side : 0; // from some places its outline runs across it
            // Raising the second corner tilts only the first triangle, the one that contains it,
            // so the two meet at an angle along the diagonal. The normals stay upright all the
            // same.
            const float points[] = {-side, -side, height, side,  -side, height + fold,
                                    side,  side,  height, -side, side,  height};
            const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
            // These are offsets into the floats, not vertex numbers: vertex n begins at 3 * n, so
            // 0, 6, 9 are vertices 0, 2 and 3. The rims count in the same way.
            const int triangles[] = {0, 3, 6, 0, 6, 9};
            constexpr char Copies = 5;
            return new QRT3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, Copies);
        };
        const auto makeLook = [this] { return new QRTGraphicAttributeSet(MakeLook(OneIn(3) ? Surface : Solid)); };
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        QRT3DFaceGP* const first = makeSquare(size, z);
        body->AddGeomFace(first, makeLook());
        if (OneIn(2))
            body->AddGeomFace(makeSquare(0.8f * size, z + 0.7f), makeLook());
        int rim[] = {0, 3, 6, 9, 0};
        body->AddGeomEdge(new QRT3DEdgeGP(first, nullptr, rim, 5));
        body->SetGeomEdgesAttribut(MakeLook(Line));
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0));
        for (int level = UpTo(3); level > 0; --level)
            body->AddLOD(makeSquare(0.9f * size, z + 0.1f * static_cast<float>(level)), makeLook(),
                         0.05f * static_cast<float>(1 + UpTo(9)));
        return body;
    }

    /// The light form of such a body, as scene files bring it.
    QRTVizSurfacicRepProxy* MakeLightBody()
    {
        QRTSurfacicRep* const body = MakeBody();
        body->SetEditMode(0);
        QRTVizSurfacicRepProxy* const light = QRTVizSurfacicRepProxy::CreateRep();
        light->BuildFrom(body, 1);
        body->Destroy();
        return light;
    }

    /// No two have a place in common, where the order would show.
    QRT3DCustomRep* MakeShape()
    {
        const float size = 0.7f + 0.1f * static_cast<float>(shapes.size()),
                    z = 0.3f * static_cast<float>(shapes.size());
        // Four corners and a tip one unit above z. The fourth corner is raised by half a unit, so
        // the base isn't flat.
        const float corners[] = {-size, -size, z, size, -size, z, size, size, z, -size, size, z + 0.5f, 0, 0, z + 1};
        const float line[] = {-size, size, z + 1, size, 0.9f * size, z};
        const float normals[] = {0, -1, 1, 1, 0, 1, 0, 1, 1, -1, 0, 1, 0, 0, 1};
        const int triangles[] = {0, 3, 12, 3, 6, 12, 6, 9, 12, 9, 0, 12};
        int rim[] = {0, 3, 6, 9, 0};
        auto* const face = new QRT3DFaceGP(corners, 15, normals, 15, triangles, 1 + UpTo(3), nullptr, 0, nullptr,
                                           nullptr, 0, nullptr, nullptr, 0, 5);
        auto* const shape = new QRT3DCustomRep(face, MakeLook(OneIn(3) ? Surface : Solid));
        // True three times out of four. Part 0 is the face; the edges and the line follow if they
        // are there, so a shape has one to three parts.
        if (UpTo(3))
            shape->AddGP(new QRT3DEdgeGP(face, nullptr, rim, 5), MakeLook(Line));
        if (OneIn(3))
            shape->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), MakeLook(Line));
        shape->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0));
        return shape;
    }

    void SetLook(QRTRep& rep)
    {
        constexpr unsigned Modes[] = {0, 4, 0x400, 0x404, 0x10, 0x40, 0x454, 0x1000, 0x1400, 0x1404};
        rep.SetGraphicAttributeSet(MakeLook(static_cast<unsigned>(UpTo(3))));
        rep.SetInheritanceMode(0);
        rep.SetInheritanceMode(Modes[UpTo(std::size(Modes) - 1)]);
    }
    void SetModel(QRTRep& rep) ///< what programs note about nearly every part
    {
        // Gives -1 to 4, while the tests switch layers 0 to 4, so a part with -1 has no entry that
        // they change.
        rep.SetLayerNumber(UpTo(5) - 1);
        rep.SetNamingContext(UpTo(3));
        if (!OneIn(3))
            return;
        rep.SetGraphicMaterial(OneIn(4) ? nullptr : materials[static_cast<std::size_t>(UpTo(3))]);
        rep.SetMaterialInheritance(UpTo(2));
    }
    QRT4x4Matrix MakePlace(float size)
    {
        // Steps of a ten-thousandth of size make it rare that two parts share a place. With size
        // 5, a draw of 15000 gives 2.5.
        const auto along = [&] { return size * static_cast<float>(UpTo(20000) - 10000) / 10000; };
        return QRT4x4Matrix(QRTMathVectorf(along(), along(), along()));
    }

    // With depth 0 a bag holds 1 to 41 parts, above that 1 to 4 bags, so depth 2 gives up to 4 * 4
    // * 41 = 656 parts. The shapes must exist before this is called.
    QRT3DBagRep* MakeBag(int depth)
    {
        auto* const bag = new QRT3DBagRep;
        // Chosen once and put into each part at depth 0, which gives the blocks many leaves alike.
        // One part in four gets a second shape, picked anew.
        QRT3DRep* const often = shapes[static_cast<std::size_t>(UpTo(static_cast<int>(shapes.size()) - 1))];
        const int count = 1 + UpTo(depth > 0 ? 3 : 40);
        for (int i = 0; i < count; ++i) {
            QRT3DBagRep* child = nullptr;
            if (depth > 0) {
                child = MakeBag(depth - 1);
            } else {
                child = new QRT3DBagRep;
                child->AddChild(*often);
                if (OneIn(4))
                    child->AddChild(*shapes[static_cast<std::size_t>(UpTo(static_cast<int>(shapes.size()) - 1))]);
            }
            child->SetMatrix(MakePlace(5));
            if (depth ? OneIn(5) : OneIn(4))
                SetLook(*child);
            SetModel(*child);
            bag->AddChild(*child);
            // Only bags get into reps, and Change relies on that when it casts them.
            reps.push_back(child);
        }
        return bag;
    }
    void Fill()
    {
        // Set before the shapes are made, because their looks read it.
        thickness = static_cast<unsigned>(OneIn(2) ? 1 : UpTo(3));
        const int shapeCount = 1 + UpTo(4);
        shelf = new QRT3DBagRep;
        for (int i = 0; i < shapeCount; ++i) {
            if (OneIn(2))
                shapes.push_back(MakeShape());
            else if (OneIn(2))
                shapes.push_back(MakeLightBody());
            else
                shapes.push_back(MakeBody());
            shelf->AddChild(*shapes.back());
            SetModel(*shapes.back());
        }
        root = MakeBag(UpTo(2));
        reps.push_back(root);
        view.AddRep(root);
    }
    // Puts a new root above the old one. Paths begin at the root, so FindPaths comes after this.
    // The old root stays in reps and can still be changed.
    void HangBelowLayerFilter()
    {
        auto* const filtered = new QRT3DFilterBagRep;
        filtered->AddChild(*root);
        view.RemoveRep(root);
        root = filtered;
        reps.push_back(root);
        view.AddRep(root);
        QRTLayerTable shown;
        shown.fill(1);
        // Here 0 hides a layer, the reverse of hiddenLayers, where 1 does.
        shown[static_cast<std::size_t>(UpTo(4))] = 0;
        const auto filter = QRTRef<QRTVisLayerFilter>::Take(QRTVisLayerFilter::Create(shown.data(), QRTLayersMerge));
        filtered->AddFilter(filter.Get());
    }
    // Draws twice and counts the second time, so that work done only at first sight stays out.
    // Draw sets and drops the context itself, so the query is begun and ended around it with calls
    // of its own. Reading the result waits until the card is done. OpenGL counts these primitives
    // before clipping and the depth test, so the number tells what was sent, not what shows.
    GLuint CountPrimitives(QRTSupport& support) ///< on the card, once it has seen them
    {
        Draw(support, true);
        GLuint query = 0, count = 0;
        support.SetContext();
        glGenQueries(1, &query);
        glBeginQuery(GL_PRIMITIVES_GENERATED, query);
        support.UnsetContext();
        Draw(support, true);
        support.SetContext();
        glEndQuery(GL_PRIMITIVES_GENERATED);
        glGetQueryObjectuiv(query, GL_QUERY_RESULT, &count);
        glDeleteQueries(1, &query);
        support.UnsetContext();
        return count;
    }

    /// Thousands of parts, side by side.
    void FillWithRows()
    {
        // 80 bags of 5 * 5 * 5 make 10000 parts.
        constexpr int Side = 5, BagCount = 80;
        constexpr float Gap = 3;
        // Gives the same parts in every call; a test that wants variety seeds again afterwards.
        // The caller sets root beforehand. Nothing is entered in reps, so Change can't be used on
        // such a scene.
        random.seed(1);
        shelf = new QRT3DBagRep;
        for (int i = 0; i < 4; ++i) {
            shapes.push_back(i % 2 ? static_cast<QRT3DRep*>(MakeBody()) : MakeShape());
            shelf->AddChild(*shapes.back());
        }
        // Counts along x, then y, then z: number 37 gives 2, 2 and 1, which with a gap of 3 is the
        // place (6, 6, 3).
        const auto getPlace = [](int number, float gap) {
            return QRT4x4Matrix(QRTMathVectorf(gap * static_cast<float>(number % Side),
                                               gap * static_cast<float>(number / Side % Side),
                                               gap * static_cast<float>(number / Side / Side)));
        };
        for (int i = 0; i < BagCount; ++i) {
            auto* const bag = new QRT3DBagRep;
            // A bag is 5 parts or 15 units wide, so the grid goes on evenly from one to the next.
            bag->SetMatrix(getPlace(i, Gap * Side));
            for (int k = 0; k < Side * Side * Side; ++k) {
                auto* const part = new QRT3DBagRep;
                part->AddChild(*shapes[static_cast<std::size_t>(UpTo(3))]);
                part->SetMatrix(getPlace(k, Gap));
                SetModel(*part);
                bag->AddChild(*part);
            }
            root->AddChild(*bag);
        }
        view.AddRep(root);
    }
    // Highlights go first, as they follow ways through the scene. The root goes before the shelf,
    // which still holds the shapes that the parts show. Exchanging the pointers with null means
    // that a second call, such as the one in the destructor, finds nothing to destroy.
    void Clear()
    {
        ClearLit();
        paths.clear();
        for (QRT3DBagRep** bag : {&root, &shelf})
            if (*bag)
                std::exchange(*bag, nullptr)->Destroy();
        shapes.clear();
        reps.clear();
        added.clear();
    }

    // Without a context the picture is empty. Culling comes before drawing, on the list that the
    // frame data gives back, so both work on the same viewpoints. The flag changes the culling
    // alone; drawing and reading are the same for both ways. The pixels are returned as a copy,
    // since the next call writes into the same image.
    Pixels Draw(QRTSupport& support, bool byTheBlock)
    {
        if (!support.SetContext())
            return {};
        QRTOutlineCullingRender culling(support);
        if (byTheBlock)
            culling.UseLeafBlocks();
        culling.SetLayersFilter(hiddenLayers.data());
        const auto frame = QRTMake<QRTFrameData>();
        list<QRTViewpoint> shown = views;
        frame->SetMainViewpointList(shown);
        shown = frame->GetMainViewpointList();
        culling.Draw(shown, 0, 0);
        support.Clear();
        std::unique_ptr<QRTDrawRender>(support.CreateDrawingRender())->Draw(shown, 0, 0);
        support.ResetDL(shown);
        support.GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        support.UnsetContext();
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
    }

    void ChangeShape(QRT3DRep& rep)
    {
        // Compares the exact class. A light body is neither of the two, so it stays as it is.
        if (rep.GetMetaObject() == QRT3DCustomRep::MetaObject()) {
            // The face gets a look for surfaces or solids, since Surface + OneIn(2) is 2 or 3, and
            // the other part gets one for lines.
            for (const int part : {0, 1 + UpTo(1)})
                static_cast<QRT3DCustomRep&>(rep).SetAttribut(part, MakeLook(part ? Line : Surface + OneIn(2)));
            return;
        }
        if (rep.GetMetaObject() != QRTSurfacicRep::MetaObject())
            return;
        auto& body = static_cast<QRTSurfacicRep&>(rep);
        if (OneIn(3))
            body.CleanLODs();
        else
            body.SetGeomFaceAttribut(0, MakeLook(Surface + OneIn(2)));
    }

    /// Ways to all leaves, but for those that come and go.
    void FindPaths(QRTRepPath way, QRTRep& rep)
    {
        // The way is a copy, so siblings don't see each other's additions. A shape that many parts
        // share gets one path for each of them.
        way.AddRep(rep);
        if (!rep.GetChildren())
            paths.push_back(way);
        else
            for (QRTRep* const child : *rep.GetChildren())
                FindPaths(way, *child);
    }
    /// Those that are highlighted, and a few of them in another way.
    void ChooseLit()
    {
        ClearLit();
        // A share of 1 selects all, 2 about half and 3 about a third. One in twenty of those is
        // filled the other way.
        const int share = 1 + UpTo(2), fills = UpTo(1);
        for (const QRTRepPath& way : paths)
            if (OneIn(share))
                Light(way, OneIn(20) ? !fills : fills);
    }
    void Light(const QRTRepPath& way, int fills, list<int> pieces = {})
    {
        auto* const path = new QRTRepPath(way);
        path->SetPSOFaceZ(fills);
        path->SetSubElementList(pieces);
        lit.push_back(new QRTVizBasePathElementRep(path, 0));
        // Gives up the reference from new; from here on the rep above has to keep the path alive.
        path->Release();
        lit.back()->SetHighlightMode(1, 0);
        view.AddRepForHighlight(lit.back());
    }
    void ClearLit()
    {
        // The view lets go of them before they are destroyed.
        view.EmptyHighlightBag();
        for (QRT3DRep* const rep : std::exchange(lit, {}))
            rep->Destroy();
    }

    // The materials outlive a scene, and Change edits these two, so without this a scene would
    // depend on those before it.
    void ResetMaterials()
    {
        materials[1]->SetColor(QRTDiffuseColor, 0.3f, 0.8f, 0.4f);
        materials[2]->SetCoefficient(QRTTransparency, 0);
    }

    // Makes one random edit and returns a word for it; joined in a failure message, the words tell
    // the history of a scene. The reps must not be empty, as one is picked even for edits that
    // don't use it.
    std::string Change()
    {
        QRTRep& rep = *reps[static_cast<std::size_t>(UpTo(static_cast<int>(reps.size()) - 1))];
        // 13 falls to the default, so some rounds draw again with nothing changed.
        switch (UpTo(13)) {
        case 0:
            SetLook(rep);
            return "look";
        case 1:
            if (OneIn(3)) {
                rep.SetLowlightMode(!rep.GetGraphicAttributeSet().IsLowlighted());
                return "lowlight";
            }
            rep.SetHighlightMode(!rep.GetGraphicAttributeSet().IsHighlighted(), 0);
            return "highlight";
        case 2:
            rep.SetShowMode(!rep.IsHidden(), 0);
            return "show";
        case 3:
            static_cast<QRT3DBagRep&>(rep).SetMatrix(MakePlace(5));
            return "move";
        case 4:
            rep.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
            return "colour";
        case 5:
            ChangeShape(*shapes[0]);
            return "shape";
        case 6:
            SetModel(rep);
            return "material";
        case 7:
            materials[1]->SetColor(QRTDiffuseColor, 0.1f * static_cast<float>(UpTo(10)), 0.5f, 0);
            materials[2]->SetCoefficient(QRTTransparency, OneIn(2) ? 0 : 0.5f);
            return "its colours";
        case 8:
            view.SetAngle(8 + 3 * static_cast<float>(UpTo(4)));
            return "view";
        case 9: {
            const float step = static_cast<float>(UpTo(20) - 10);
            // The vector is about 39 long, so the eye moves by step units along the sight, from 10
            // back to 10 ahead.
            view.SetOrigin(QRTMathPointf(20, -30, 15) + QRTMathVectorf(-20, 30, -15) * (step / 39));
            return "eye";
        }
        case 10: {
            auto* const part = new QRT3DBagRep;
            part->AddChild(*shapes[0]);
            part->SetMatrix(MakePlace(5));
            static_cast<QRT3DBagRep&>(rep).AddChild(*part);
            // The part isn't entered in reps, so no later edit can pick one that case 11 has
            // destroyed.
            added.emplace_back(static_cast<QRT3DBagRep*>(&rep), part);
            return "comes";
        }
        case 11: {
            if (added.empty())
                return "nothing";
            const auto [bag, part] = added.back();
            added.pop_back();
            bag->RemoveChild(*part);
            part->Destroy();
            return "goes";
        }
        case 12: {
            unsigned char& isHidden = hiddenLayers[static_cast<std::size_t>(UpTo(4))];
            isHidden = !isHidden;
            return "layer";
        }
        default:
            return "nothing";
        }
    }

    static constexpr unsigned Line = 1, Surface = 2, Solid = 3;
    std::mt19937 random;
    static inline unsigned nextScene = 1; // goes on, so that repeated tests see other scenes
    // Declared before the supports, which are made with it, and so destroyed after them.
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRT3DViewpoint view;
    list<QRTViewpoint> views;
    QRTRef<QRTSupport> supports[2];
    std::vector<QRTGraphicMaterial*> materials;
    unsigned thickness = 1; // of all lines: the widest one that is seen tells how far faces step back
    QRTLayerTable hiddenLayers{};
    std::vector<QRT3DRep*> shapes;
    std::vector<QRTRep*> reps;
    std::vector<QRTRepPath> paths;
    std::vector<QRT3DRep*> lit;                               // each shows one of them
    std::vector<std::pair<QRT3DBagRep*, QRT3DBagRep*>> added; // to which bag, and the part
    QRT3DBagRep* root = nullptr;
    QRT3DBagRep* shelf = nullptr; // holds the shapes that no part shows
};

} // namespace

TEST_F(Assembly, LooksAlikeHoweverItIsDrawn)
{
    constexpr int SceneCount = 20, ChangeCount = 8;
    for (int scene = 0; scene < SceneCount; ++scene) {
        Clear();
        const unsigned number = nextScene++;
        random.seed(number);
        view.SetOrigin(QRTMathPointf(20, -30, 15)); // a scene follows from its number alone
        view.SetAngle(14);
        ResetMaterials();
        hiddenLayers = {};
        if (OneIn(2))
            hiddenLayers[static_cast<std::size_t>(UpTo(4))] = 1;
        Fill();
        std::string changes;
        constexpr int Modes[] = {Shading | Edges,
                                 Shading,
                                 Edges,
                                 Shading | Edges | Outlines,
                                 Shading | Materials,
                                 Shading | Edges | Materials,
                                 Shading | Wireframe,
                                 Shading | Edges | SeeThrough,
                                 Shading | Edges | Outlines | HidingFaces};
        for (const QRTRef<QRTSupport>& support : supports) { // two windows
            const int mode = Modes[UpTo(std::size(Modes) - 1)];
            support->SetViewMode(FormOfView, 0);
            support->SetViewMode(mode, 1);
        }
        for (int i = 0; i < ChangeCount; ++i) {
            // The windows take turns at random, so one may have to catch up with several edits
            // made while the other was drawn.
            QRTSupport& support = *supports[UpTo(1)];
            const Pixels first = Draw(support, true); // a visit is rounded as the blocks that there are
            const Pixels expected = Draw(support, false);
            // The first picture is compared as it was drawn. Two more follow of the unchanged
            // scene, since a later frame may be put together in another way.
            for (int frame = 0; frame < 3; ++frame)
                ASSERT_LE(CountDifferences(frame ? Draw(support, true) : first, expected), AtIntersections)
                    << "scene " << number << ", mode " << support.GetViewMode() << ", frame " << frame << " after"
                    << changes;
            changes += " " + Change();
        }
    }
}

/// As after a selection by a rectangle.
TEST_F(Assembly, LooksAlikeWhileManyPartsAreSelected)
{
    constexpr int SceneCount = 12, ChangeCount = 12;
    constexpr std::size_t Many = 300;
    constexpr int Modes[] = {Shading | Edges,     Shading, Shading | Edges | Materials,   Shading | Edges | Outlines,
                             Shading | Wireframe, Edges,   HidingFaces | Outlines | Edges};
    for (int scene = 0; scene < SceneCount; ++scene) {
        const unsigned number = nextScene++;
        random.seed(number);
        view.SetOrigin(QRTMathPointf(20, -30, 15));
        view.SetAngle(14);
        ResetMaterials();
        // Tries again until there are at least 300 ways, without seeding again, so that the failed
        // tries belong to the scene's number too. The Clear at the end of the outer loop empties
        // the paths; without it this loop would be skipped and the next scene would keep the old
        // parts.
        while (paths.size() < Many) {
            Clear();
            Fill();
            if (OneIn(2))
                HangBelowLayerFilter();
            FindPaths(QRTRepPath(), *root);
        }
        ChooseLit();
        QRTSupport& support = *supports[0];
        support.SetViewMode(FormOfView, 0);
        support.SetViewMode(Modes[OneIn(2) ? 0 : UpTo(std::size(Modes) - 1)], 1);
        std::string changes;
        for (int i = 0; i < ChangeCount; ++i) {
            const Pixels drawn = Draw(support, true);
            ASSERT_LE(CountDifferences(drawn, Draw(support, false)), AtIntersections)
                << "scene " << number << ", mode " << support.GetViewMode() << ", " << lit.size() << " selected, after"
                << changes;
            if (OneIn(4))
                ChooseLit();
            changes += " " + Change();
        }
        Clear();
    }
}

/// A few of them, so that hardly any lies over another one. Edges of bodies leave a colour of their own.
TEST_F(Assembly, LooksAlikeWherePiecesAreSelected)
{
    constexpr int SceneCount = 8, OfParts = 60;
    view.Set(QRTMathPointf(30, -40, 25), QRTMathDirectionf(0.1f, 1, 0.1f), QRTMathDirectionf(0, 0, 1));
    view.SetAngle(20);
    QRTSupport& support = *supports[0];
    support.SetViewMode(FormOfView, 0);
    support.SetViewMode(Shading | Edges, 1);
    for (int scene = 0; scene < SceneCount; ++scene) {
        Clear();
        root = new QRT3DBagRep;
        FillWithRows();
        // Comes after FillWithRows, which seeds with 1. The parts are thus the same in each scene,
        // and what is selected differs: about 10000 / 60 = 167 of them.
        random.seed(nextScene++);
        FindPaths(QRTRepPath(), *root);
        for (const QRTRepPath& way : paths) {
            if (!OneIn(OfParts))
                continue;
            int piece = UpTo(2);
            list<int> pieces;
            pieces.Append(&piece);
            Light(way, UpTo(1), pieces);
            // The last step of a way is the shared shape, so the one before it is the part. A
            // change to the shape would show in thousands of places.
            QRTRep& part = *way[way.Size() - 2];
            if (OneIn(2))
                SetLook(part);
            part.SetHighlightMode(OneIn(4), 0);
        }
        const Pixels drawn = Draw(support, true);
        EXPECT_LE(CountDifferences(drawn, Draw(support, false)), AtIntersections) << scene;
        ClearLit();
        // More than 96 pixels must change when the selection goes, which shows that there was one
        // to compare.
        EXPECT_GT(CountDifferences(drawn, Draw(support, true)), Size) << scene;
    }
}

/// The same panes and lines show other colours in some of them.
TEST_F(Assembly, LooksAlikeInOneViewModeAfterAnother)
{
    constexpr int Side = 18, Often = 60;
    constexpr float Gap = 2;
    shelf = new QRT3DBagRep;
    root = new QRT3DBagRep;
    // Nothing has seeded or used the generator yet, so it starts from its default seed and gives
    // the same shape in each run.
    QRT3DCustomRep* const shape = MakeShape();
    shelf->AddChild(*shape);
    QRTGraphicAttributeSet look;
    look.SetType(Surface);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(170, 210, 220, 70);
    look.SetTransparentMode(1);
    shape->SetAttribut(0, look);
    look = {};
    look.SetType(Line);
    for (unsigned colour = 1; colour <= 5; ++colour) {
        const float z = 1 + 0.3f * static_cast<float>(colour), line[] = {-0.8f, -0.8f, z, 0.8f, 0.8f, z};
        look.SetColor(colour);
        shape->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), look);
    }
    for (int i = 0; i < Side * Side; ++i) {
        auto* const part = new QRT3DBagRep;
        part->AddChild(*shape);
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(Gap * static_cast<float>(i % Side - Side / 2),
                                                    Gap * static_cast<float>(i / Side - Side / 2), 0)));
        if (i % Often == 0) { // few parts that are lent a colour share a call with others
            part->SetColorRGBA(200, 40, 30, 255);
            part->SetInheritanceMode(QRTInheritance::Colors);
        }
        root->AddChild(*part);
    }
    view.AddRep(root);
    view.SetAngle(25);
    QRTSupport& support = *supports[0];
    // The first mode comes again at the end, to show that the others leave nothing behind.
    constexpr int Modes[] = {Shading | Edges, Shading, Shading | SeeThrough, Shading | Edges | HidingFaces,
                             Shading | Edges};
    for (const unsigned isLowlighted : {0, 1}) {
        root->SetLowlightMode(isLowlighted);
        for (const int mode : Modes) {
            support.SetViewMode(FormOfView, 0);
            support.SetViewMode(mode, 1);
            EXPECT_LE(CountDifferences(Draw(support, true), Draw(support, false)), AtIntersections)
                << mode << (isLowlighted ? ", lowlighted" : "");
        }
    }
}

/// Blocks come into the picture and leave it, whole or in part, and bodies change their level of detail.
TEST_F(Assembly, LooksAlikeWhileOneFliesThroughIt)
{
    constexpr int FrameCount = 24, Often = 4;
    root = new QRT3DBagRep;
    FillWithRows();
    QRTSupport& support = *supports[0];
    support.SetViewMode(FormOfView, 0);
    support.SetViewMode(Shading | Edges, 1);
    Pixels before(3 * Size * Size);
    for (int frame = 0; frame < FrameCount; ++frame) {
        // This runs from 0 to 23/24, so the eye goes from y = -60 to 26.25. Each frame is drawn by
        // the block but only every fourth is compared, so the blocks have to cope with three more
        // steps in between.
        const float way = static_cast<float>(frame) / FrameCount;
        view.SetAngle(20);
        view.Set(QRTMathPointf(30, 90 * way - 60, 25), QRTMathDirectionf(0.4f - 0.5f * way, 1, 0.1f),
                 QRTMathDirectionf(0, 0, 1));
        const Pixels drawn = Draw(support, true);
        if (frame % Often == 0) {
            ASSERT_LE(CountDifferences(drawn, Draw(support, false)), AtIntersections) << frame;
            ASSERT_GT(CountDifferences(drawn, before), Size * Size / 16) << frame; // there is something to see
            before = drawn;
        }
    }
}

/// Where thousands stay, a part that is gone keeps its place on the card for a while. What it showed has ended.
TEST(AssemblyInAWindow, GoesOnWithoutABody)
{
    constexpr int PartCount = 6000, PerRow = 100, FineSides = 200, WindowSize = 600;
    constexpr float Gap = 2.5f * Radius;
    const auto makeBody = [](int sideCount) {
        QRTSurfacicRep* const body = MakeCylinder(sideCount, false);
        for (int face = 0; face < body->GeomNumberOfFaces(); ++face)
            body->SetGeomFaceAttribut(face, Boxes::faceLook);
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, Height / 2), 1.5f * Radius, 0));
        return body;
    };
    auto* const scene = new QRT3DBagRep;
    QRTSurfacicRep *const often = makeBody(6), *const body = makeBody(FineSides); // drawn with a call of its own
    for (int i = 0; i < PartCount; ++i) {
        auto* const part = new QRT3DBagRep;
        // Rows begin at 1, which leaves the one at y = 0 to body, added below without a matrix.
        part->SetMatrix(QRT4x4Matrix(
            QRTMathVectorf(Gap * static_cast<float>(i % PerRow), Gap * static_cast<float>(1 + i / PerRow), 0)));
        part->AddChild(*often);
        scene->AddChild(*part);
    }
    scene->AddChild(*body);
    auto viewer = QRTMake<QRTViz3DWebViewer>("Assembly", WindowSize, WindowSize);
    viewer->Create(nullptr);
    viewer->AddRep(scene);
    viewer->Reframe();
    const auto draw = [&] {
        QRTSupport& window = *viewer->GetSupport();
        constexpr int FrameCount = 6; // what rests is drawn in another way
        for (int frame = 0; frame < FrameCount; ++frame)
            window.Draw();
        const auto image = QRTRef<QRTPixelImage>::Take(window.GrabPixelImage(0, 0, WindowSize, WindowSize, nullptr, 0));
        return Pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + WindowSize * WindowSize * 3);
    };
    const Pixels first = draw();
    // The new colour proves that body can be seen, so its removal has to show as well.
    body->SetGeomFaceAttribut(0, Boxes::GetLook(Boxes::faceLook.GetType(), 0, 90, 200));
    const Pixels recoloured = draw();
    EXPECT_NE(recoloured, first);
    scene->RemoveChild(*body);
    body->Destroy();
    EXPECT_NE(draw(), recoloured);
    viewer = {};
    scene->Destroy();
}

/// What lies beyond it isn't drawn, and comes back. These bodies are open, so pictures are compared when it lies between them.
TEST_F(Assembly, LooksAlikeWhileACutMovesThroughIt)
{
    constexpr int FrameCount = 16, Often = 4, Unused[2] = {};
    auto* const scene = new QRT3DFilterBagRep;
    root = scene;
    FillWithRows();
    QRTSupport& support = *supports[0];
    support.SetViewMode(FormOfView, 0);
    support.SetViewMode(Shading | Edges, 1);
    view.SetAngle(20);
    view.Set(QRTMathPointf(30, -40, 25), QRTMathDirectionf(0.1f, 1, 0.1f), QRTMathDirectionf(0, 0, 1));
    const float points[] = {0, 0, 0, 40, 0, 0}, normals[] = {0, 1, 0, -1, 0, 0};
    auto* const cut = QRTVisClippingFilter::Create(2, points, normals, Unused);
    scene->AddFilter(cut);
    Pixels before(3 * Size * Size);
    for (int frame = 0; frame < FrameCount; ++frame) {
        // Runs from 1.5 up to 37.5 at frame 8 and back again. The compared frames 0, 4, 8 and 12
        // give 1.5, 19.5, 37.5 and 19.5, each halfway between rows that are 3 apart. Frame 1, at
        // 6, cuts right through a row.
        const float y = 1.5f + 4.5f * static_cast<float>(frame < FrameCount / 2 ? frame : FrameCount - frame);
        const float moved[] = {0, y, 0, 40, 0, 0};
        cut->SetClippingPlane(2, moved, normals, Unused);
        const Pixels drawn = Draw(support, true);
        if (frame % Often == 0) {
            EXPECT_LE(CountDifferences(drawn, Draw(support, false)), AtIntersections) << frame;
            EXPECT_GT(CountDifferences(drawn, before), Size * Size / 8) << frame;
            before = drawn;
        }
    }
    // The filter leaves the scene before our reference to it goes. The scene itself ends in Clear.
    scene->RemoveFilter(cut);
    cut->Release();
}

/// The spheres of all cards in a pile reach the plane that meets one of them. Selected ones are closed together.
TEST_F(Assembly, IsClosedWhereACutMeetsIt)
{
    constexpr int Count = 200, Unused = 0;
    constexpr float Step = 0.01f;
    auto* const scene = new QRT3DFilterBagRep;
    root = scene;
    // The cards are much thinner than the distance between them, so a level plane meets one of
    // them at most.
    QRT3DRep* const card = Boxes::MakePackedBoxOf({1, 1, Step / 8});
    // The pile is 2 high and the spheres have a radius of 6, so each reaches the middle plane.
    // Spheres alone can't tell which cards lie beyond it.
    card->SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
    for (int i = 0; i < Count; ++i) {
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, Step * static_cast<float>(i))));
        place->AddChild(*card);
        scene->AddChild(*place);
    }
    view.AddRep(root);
    QRTSupport& support = *supports[0];
    support.SetViewMode(FormOfView, 0);
    support.SetViewMode(Shading | Edges, 1);
    // The first plane, at 10, is beyond the spheres, which end at 1.99 + 6 = 7.99, so it meets
    // none. The middle one is at 0.01 * 200 / 2 = 1.
    const float above[] = {0, 0, 10}, middle[] = {0, 0, Step * Count / 2}, down[] = {0, 0, -1};
    const auto cut = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, above, down, &Unused));
    scene->AddFilter(cut.Get());
    const GLuint all = CountPrimitives(support);
    cut->SetClippingPlane(1, middle, down, &Unused);
    const GLuint half = CountPrimitives(support);
    // The cards on one side are gone, and closing the cut may take some primitives of its own.
    // Were each card kept whose sphere meets the plane, the number would stay near all.
    EXPECT_GT(half, all / 2);
    EXPECT_LT(half, all * 2 / 3);
    FindPaths(QRTRepPath(), *root);
    for (const QRTRepPath& way : paths)
        Light(way, 1);
    // What the highlights add. They too must be dropped beyond the plane; if each card came again,
    // this would be nearer to twice half.
    const GLuint selected = CountPrimitives(support) - half;
    EXPECT_GT(selected, half / 2);
    EXPECT_LT(selected, half * 5 / 4);
    struct Case
    {
        int mode, fills;
    };
    for (const auto& [mode, fills] : {Case{Shading | Edges, 0},
                                      {Shading | Edges | Outlines, 1},
                                      {Shading | Wireframe, 1},
                                      {HidingFaces | Outlines | Edges, 0}}) {
        support.SetViewMode(FormOfView, 0);
        support.SetViewMode(mode, 1);
        ClearLit();
        for (const QRTRepPath& way : paths)
            Light(way, fills);
        const Pixels packed = Draw(support, true);
        EXPECT_TRUE(view.GetBagOfHighlights().GetRestless().empty()) << "they are visited, mode " << mode;
        if (!(mode & HidingFaces)) { // there visits leave gaps in lines that lie close together
            EXPECT_LE(CountDifferences(packed, Draw(support, false)), AtIntersections) << "mode " << mode;
        }
    }
    scene->RemoveFilter(cut.Get());
}

/// Highlighted ones come twice, so that they cover others in the same place.
TEST_F(Assembly, HiddenLinesAreDrawnOnceWhenNothingIsHighlightedAnyMore)
{
    root = new QRT3DBagRep;
    FillWithRows();
    QRTSupport& support = *supports[0];
    support.SetViewMode(FormOfView, 0);
    support.SetViewMode(HidingFaces | HiddenEdges, 1);
    const GLuint before = CountPrimitives(support);
    // One bag, 125 of the 10000 parts. Once its highlight is gone the count must be exactly what
    // it was, so no second set may stay behind.
    QRTRep* const group = (*root->GetChildren())[0];
    group->SetHighlightMode(1, 0);
    EXPECT_GT(CountPrimitives(support), before);
    group->SetHighlightMode(0, 0);
    EXPECT_EQ(CountPrimitives(support), before);
}
