#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "frames/QRTFrameData.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <string>
#include <utility>
#include <vector>

// Assemblies in assemblies that are edited at random while frames are drawn. What their windows show in the end is what a window
// shows that never saw them before.

using namespace QRTInternal;

namespace {

constexpr int Size = 200;
using Pixels = std::vector<unsigned char>;

class EditedScene : public testing::Test
{
protected:
    EditedScene()
    {
        view.SetMain3DViewpoint(1);
        view.SetAngle(14);
        views.Append(&view);
        support = MakeSupport();
    }
    ~EditedScene() override
    {
        End();
        shelf->Destroy();
    }
    void End()
    {
        if (!root)
            return;
        view.RemoveRep(root);
        std::exchange(root, nullptr)->Destroy();
    }

    int UpTo(int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); }
    bool OneIn(int count) { return UpTo(count - 1) == 0; }

    // ---- Bodies and assemblies

    QRTGraphicAttributeSet MakeLook(unsigned type)
    {
        QRTGraphicAttributeSet look;
        look.SetType(type);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
        look.SetThickness(1);
        return look;
    }

    /// A bent sheet of 2 × side × side triangles, with its rim.
    QRTSurfacicRep* MakeBody(int side)
    {
        std::vector<float> points, normals;
        std::vector<int> triangles, rim;
        const int row = side + 1;
        for (int i = 0; i < row * row; ++i) {
            const float x = static_cast<float>(i % row) / static_cast<float>(side) - 0.5f,
                        y = static_cast<float>(i / row) / static_cast<float>(side) - 0.5f;
            points.insert(points.end(), {x, y, x * x - y * y});
            normals.insert(normals.end(), {0, 0, 1});
        }
        for (int i = 0; i < side * side; ++i) {
            const int corner = i / side * row + i % side;
            for (const int vertex : {corner, corner + 1, corner + row, corner + row, corner + 1, corner + row + 1})
                triangles.push_back(3 * vertex);
        }
        for (int i = 0; i <= side; ++i)
            rim.push_back(3 * i);
        auto* const face =
            new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                            static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                            nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(face, new QRTGraphicAttributeSet(MakeLook(Solid)));
        body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim.data(), static_cast<int>(rim.size())));
        body->SetGeomEdgesAttribut(MakeLook(Line));
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 0.8f, 0));
        return body;
    }
    /// With sides of its own, so that a section closes it.
    QRTSurfacicRep* MakeBox()
    {
        std::vector<float> points, normals;
        std::vector<int> triangles;
        const float half[] = {0.1f + 0.004f * static_cast<float>(UpTo(100)),
                              0.1f + 0.004f * static_cast<float>(UpTo(100)), 0.5f};
        for (int side = 0; side < 6; ++side) {
            const int axis = side / 2, first = static_cast<int>(points.size());
            const float ahead = side % 2 ? 1.f : -1.f;
            for (int corner = 0; corner < 4; ++corner) {
                float place[3], normal[3] = {};
                place[axis] = ahead * half[axis];
                place[(axis + 1) % 3] = (corner & 1 ? 1.f : -1.f) * half[(axis + 1) % 3];
                place[(axis + 2) % 3] = (corner & 2 ? 1.f : -1.f) * half[(axis + 2) % 3];
                normal[axis] = ahead;
                points.insert(points.end(), place, place + 3);
                normals.insert(normals.end(), normal, normal + 3);
            }
            for (const int corner : {0, 1, 2, 2, 1, 3})
                triangles.push_back(first + 3 * corner);
        }
        auto* const face =
            new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                            static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                            nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(face, new QRTGraphicAttributeSet(MakeLook(Solid)));
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 0.9f, 0));
        return body;
    }
    QRTSurfacicRep* MakeBody()
    {
        if (section)
            return MakeBox();
        constexpr int Sides[] = {1, 1, 2, 4, 13, 40}; // up to 3,200 triangles
        return MakeBody(Sides[UpTo(std::size(Sides) - 1)]);
    }

    QRT4x4Matrix MakePlace(float size)
    {
        const auto along = [&] { return size * static_cast<float>(UpTo(20000) - 10000) / 10000; };
        QRT4x4Matrix place(QRTMathVectorf(0, along(), along()), QRTMathPointf()); // a turn
        place.SetTranslation(QRTMathVectorf(along(), along(), along()));
        return place;
    }

    /// Holds a few things, most of them assemblies, down to some ten levels.
    QRT3DBagRep* MakeAssembly(int partCount, float size)
    {
        auto* const bag = new QRT3DBagRep;
        for (int left = partCount; left > 0;) {
            const int count = left < 3 ? 1 : std::min(left, 1 + UpTo(partCount / 2));
            QRT3DBagRep* const child = count == 1 ? new QRT3DBagRep : MakeAssembly(count, 0.6f * size);
            if (count == 1)
                child->AddChild(OneIn(3) ? *MakeBody() : *often[static_cast<std::size_t>(UpTo(3))]);
            child->SetMatrix(MakePlace(size));
            if (OneIn(4))
                SetColour(*child);
            bag->AddChild(*child);
            left -= count;
        }
        return bag;
    }

    QRT3DBagRep* MakeRoot() const
    {
        if (!section)
            return new QRT3DBagRep;
        auto* const cut = new QRT3DFilterBagRep;
        cut->AddFilter(section.Get());
        return cut;
    }
    void Fill(int partCount)
    {
        for (QRTSurfacicRep*& body : often) {
            body = MakeBody();
            shelf->AddChild(*body);
        }
        root = MakeRoot();
        constexpr int MostInGroup = 600;
        for (int left = partCount; left > 0; left -= MostInGroup) {
            QRT3DBagRep* const group = MakeAssembly(std::min(left, MostInGroup), 8);
            group->SetMatrix(MakePlace(12));
            root->AddChild(*group);
        }
        view.AddRep(root);
        if (section)
            MoveSection();
        const QRT3DBoundingSphere& all = root->GetBoundingElement();
        const float distance = 3 * all.GetRadius(); // some of it reaches beyond the picture
        view.Set(all.GetCenter() + QRTMathVectorf(0, -0.8f, 0.6f) * distance, QRTMathDirectionf(0, 0.8f, -0.6f),
                 QRTMathDirectionf(0, 0, 1));
        view.SetFocus(distance);
    }

    // ---- Edits

    /// Seen from in front of it.
    void MoveSection()
    {
        const QRT3DBoundingSphere& all = root->GetBoundingElement();
        const float share = static_cast<float>(UpTo(1000)) / 1000 - 0.5f;
        const QRTMathVectorf kept(0.1f, 0.9f, -0.3f);
        const QRTMathPointf place = all.GetCenter() + kept * (share * all.GetRadius());
        constexpr int Unused = 0;
        section->SetClippingPlane(1, place.Data(), kept.Data(), &Unused);
    }
    void SetColour(QRTRep& rep)
    {
        rep.SetColor(QRTGraphicAttributeSet::DirectColor);
        rep.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
        rep.SetInheritanceMode(OneIn(3) ? QRTInheritance::Color : QRTInheritance::Colors);
    }
    static void Find(QRT3DBagRep& bag, std::vector<QRT3DBagRep*>& bags, std::vector<QRT3DBagRep*>& above)
    {
        for (QRTRep* const child : *bag.GetChildren())
            if (child->GetChildren()) {
                bags.push_back(static_cast<QRT3DBagRep*>(child));
                above.push_back(&bag);
                Find(*bags.back(), bags, above);
            }
    }
    QRTSurfacicRep* FindBody(const QRT3DBagRep& bag)
    {
        for (QRTRep* const child : *bag.GetChildren())
            if (child->GetMetaObject() == QRTSurfacicRep::MetaObject())
                return static_cast<QRTSurfacicRep*>(child);
        return often[0];
    }

    /// Of one bag, below another. Whoever finds a kind of edit that was never tried adds it here.
    std::string Edit()
    {
        std::vector<QRT3DBagRep*> bags, above;
        Find(*root, bags, above);
        const auto choose = [&] { return static_cast<std::size_t>(UpTo(static_cast<int>(bags.size()) - 1)); };
        const std::size_t chosen = choose();
        QRT3DBagRep &bag = *bags[chosen], &outer = *above[chosen];
        QRTSurfacicRep& body = *FindBody(bag);
        if (section && OneIn(6)) {
            MoveSection();
            return "move the section";
        }
        switch (UpTo(13)) {
        case 0:
            bag.SetMatrix(MakePlace(4));
            return "move";
        case 1:
            for (int i = 0; i < 50; ++i)
                bags[choose()]->SetMatrix(MakePlace(2));
            return "move 50";
        case 2:
            bag.SetShowMode(!bag.IsHidden(), 0);
            return "show";
        case 3:
            SetColour(bag);
            return "colour";
        case 4:
            bag.SetHighlightMode(!bag.GetGraphicAttributeSet().IsHighlighted(), 0);
            return "highlight";
        case 5:
            bag.SetLowlightMode(!bag.GetGraphicAttributeSet().IsLowlighted());
            return "lowlight";
        case 6:
            outer.RemoveChild(bag);
            if (bag.GetNbParents() == 0)
                bag.Destroy();
            return "delete";
        case 7: {
            QRT3DBagRep& shared = *bags[choose()];
            if (bags.size() < 20000)
                bag.AddChild(shared); // refused where it would hold itself
            return "share";
        }
        case 8:
            body.SetGeomFaceAttribut(0, MakeLook(Solid));
            return "colour of a body";
        case 9:
            body.SetGeomEdgesAttribut(MakeLook(Line));
            return "colour of its edges";
        case 10: {
            QRTSurfacicRep* const remade = MakeBody();
            if (bag.GetChildren()->Contains(&body)) {
                bag.RemoveChild(body);
                if (body.GetNbParents() == 0)
                    body.Destroy();
            }
            bag.AddChild(*remade);
            return "remake a body";
        }
        case 11: {
            QRT3DBagRep* const added = MakeAssembly(1 + UpTo(60), 2);
            added->SetMatrix(MakePlace(4));
            bag.AddChild(*added);
            return "add";
        }
        case 12:
            body.SetShowMode(!body.IsHidden(), 0);
            return "show a body";
        default:
            view.SetAngle(5 + 3 * static_cast<float>(UpTo(4)));
            return "view";
        }
    }

    // ---- Pictures

    QRTRef<QRTSupport> MakeSupport() const
    {
        QRTSupport like(Size, Size, nullptr);
        auto made = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        made->SetViewMode(QRTViewMode::FormOfView, 0);
        made->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        return made;
    }
    Pixels Draw(QRTSupport& on)
    {
        if (!on.SetContext())
            return {};
        const auto frame = QRTMake<QRTFrameData>();
        list<QRTViewpoint> shown = views;
        frame->SetMainViewpointList(shown);
        shown = frame->GetMainViewpointList();
        std::unique_ptr<QRTCullingRender>(on.CreateCullingRender())->Draw(shown, 0, 0);
        on.Clear();
        std::unique_ptr<QRTDrawRender>(on.CreateDrawingRender())->Draw(shown, 0, 0);
        on.ResetDL(shown);
        on.GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        on.UnsetContext();
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
    }

    /// Bags of their own that hold the same bodies.
    QRTRep* Copy(QRTRep& rep) const
    {
        if (!rep.GetChildren())
            return &rep;
        const auto& bag = static_cast<const QRT3DBagRep&>(rep);
        QRT3DBagRep* const copy = &rep == root ? MakeRoot() : new QRT3DBagRep;
        copy->SetGraphicAttributeSet(bag.GetGraphicAttributeSet());
        copy->SetInheritanceMode(bag.GetInheritanceMode());
        if (bag.GetMatrix())
            copy->SetMatrix(*bag.GetMatrix());
        for (QRTRep* const child : *bag.GetChildren())
            copy->AddChild(*Copy(*child));
        return copy;
    }
    Pixels DrawAnew()
    {
        auto* const copy = static_cast<QRT3DBagRep*>(Copy(*root));
        view.RemoveRep(root);
        view.AddRep(copy);
        const Pixels drawn = Draw(*MakeSupport());
        view.RemoveRep(copy);
        copy->Destroy();
        view.AddRep(root);
        return drawn;
    }

    void Try(int partCount, int editCount)
    {
        Fill(partCount);
        std::string edits;
        for (int i = 0; i < editCount; ++i) {
            for (int count = 1 + UpTo(4); count > 0; --count)
                edits += Edit() + ", ";
            for (int frames = UpTo(3); frames > 0; --frames) // what rests is drawn in another way
                Draw(*support);
            const Pixels drawn = Draw(*support);
            constexpr int Often = 6, FewPixels = 8; // where depths are the same the order decides
            if (i % Often != Often - 1)
                continue;
            const Pixels expected = DrawAnew();
            int differences = 0;
            for (std::size_t k = 0; k < expected.size(); k += 3)
                differences += !std::equal(&drawn[k], &drawn[k] + 3, &expected[k]);
            ASSERT_LE(differences, FewPixels) << "after " << edits;
        }
    }

    static constexpr unsigned Line = 1, Solid = 3;
    std::mt19937 random;
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRT3DViewpoint view;
    list<QRTViewpoint> views;
    QRTRef<QRTSupport> support;
    QRT3DBagRep* root = nullptr;
    QRTRef<QRTVisClippingFilter> section;       ///< of the root. Null: there is none
    QRT3DBagRep* const shelf = new QRT3DBagRep; // holds what parts share
    QRTSurfacicRep* often[4] = {};
};

} // namespace

TEST_F(EditedScene, LooksAsANewOneWhereItIsSmall)
{
    constexpr int SceneCount = 10;
    for (unsigned scene = 0; scene < SceneCount; ++scene) {
        SCOPED_TRACE(scene);
        random.seed(scene);
        Try(20 << scene % 5, 24);
        if (HasFatalFailure())
            return;
        End();
    }
}

/// Solids are closed at the plane, which moves too.
TEST_F(EditedScene, LooksAsANewOneWhereItIsCut)
{
    constexpr float Point[] = {0, 0, 0}, Kept[] = {0, 1, 0};
    constexpr int Unused = 0, SceneCount = 8;
    for (unsigned scene = 0; scene < SceneCount; ++scene) {
        SCOPED_TRACE(scene);
        random.seed(scene);
        section = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, Point, Kept, &Unused));
        Try(30 << scene % 5, 24);
        if (HasFatalFailure())
            return;
        End();
    }
}

TEST_F(EditedScene, LooksAsANewOneWhereItIsLarge)
{
    random.seed(1);
    Try(10000, 24);
}
