// What large parts hide isn't drawn, and nothing is ever missing for that: scenes full of walls are edited at random, and
// their pictures compared with those that are drawn without occlusion culling.

#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "effects/QRTPassOcclusion.h"
#include "frames/QRTFrameData.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVPPriority.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <string>
#include <vector>

using namespace QRTInternal;

namespace {

constexpr int Size = 160;
using Pixels = std::vector<unsigned char>;
using enum QRTGraphicAttributeSet::Type;

// Keeps one viewpoint on a random scene that three supports draw into one shared image. Tests fill
// it with walls, which are large closed boxes round the origin, and parts, which are small boxes
// in groups; Change then alters one thing at a time. The vectors walls and parts merely point into
// the tree below root, so a test that destroys the children of root must clear both.
class Occluders : public testing::Test
{
protected:
    Occluders()
    {
        view.SetMain3DViewpoint(1);
        view.AddRep(root);
        QRTSupport like(Size, Size, nullptr);
        like.AddViewpoint(&view, 1);
        like.SetCullingPrecision(0);
        view.AddRef(); // that one takes it over
        for (QRTRef<QRTSupport>& support : supports)
            support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        Look(1, 0.5f);

        inset.SetMain3DViewpoint(1);
        inset.SetGLViewport(20, 10, 70, 80);
        inset.SetPriority(QRTVPPriorityLow1);
        inset.Set(QRTMathPointf(0, 0, 40), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        inset.SetFocus(40);
        inset.AddRep(aside);
    }
    ~Occluders() override
    {
        // The viewpoints are members and outlive this body, so the reps are taken out of them
        // before they are destroyed.
        view.RemoveRep(root);
        inset.RemoveRep(aside);
        root->Destroy();
        aside->Destroy();
        filter->Release();
    }

    // From 0 to most, both included. A most of -1 would divide by zero, so Change needs at least
    // one wall and one part.
    int UpTo(int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); }
    bool OneIn(int count) { return UpTo(count - 1) == 0; }
    // Between -size and size in steps of a thousandth: for a size of 12, a draw of 500 gives 12 *
    // -500 / 1000 = -6.
    float Along(float size) { return size * static_cast<float>(UpTo(2000) - 1000) / 1000; }

    QRTGraphicAttributeSet MakeLook(unsigned type)
    {
        QRTGraphicAttributeSet look;
        look.SetType(type);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
        return look;
    }

    /// A closed box with a diagonal in it. Some are marked, also where they are hidden.
    QRT3DCustomRep* MakeBox(const QRTMathVectorf& half, bool isMarked)
    {
        // Sides share no corners, since each corner bears the normal of its side: 6 * 4 = 24
        // points and 12 triangles.
        std::vector<float> places, normals;
        std::vector<int> triangles;
        const float size[] = {half.x, half.y, half.z};
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {-1.f, 1.f}) {
                // Triangles count in floats, not in points: the second side starts at 12, and its
                // corners are 12, 15, 18 and 21.
                const int first = static_cast<int>(places.size());
                for (int corner = 0; corner < 4; ++corner) {
                    float place[3], normal[3] = {};
                    place[axis] = side * size[axis];
                    // The two low bits of corner choose the signs along the other two axes, so
                    // corner 2 is (-, +). The triangles 0 1 2 and 2 1 3 then meet in the diagonal
                    // from 1 to 2.
                    place[(axis + 1) % 3] = (corner & 1 ? 1.f : -1.f) * size[(axis + 1) % 3];
                    place[(axis + 2) % 3] = (corner & 2 ? 1.f : -1.f) * size[(axis + 2) % 3];
                    normal[axis] = side;
                    places.insert(places.end(), place, place + 3);
                    normals.insert(normals.end(), normal, normal + 3);
                }
                for (const int corner : {0, 1, 2, 2, 1, 3})
                    triangles.push_back(first + 3 * corner);
            }
        constexpr char Copies = 5;
        auto* const face =
            new QRT3DFaceGP(places.data(), static_cast<int>(places.size()), normals.data(),
                            static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                            nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
        auto* const box = new QRT3DCustomRep(face, MakeLook(SolidType));
        const float line[] = {-half.x, -half.y, -half.z, half.x, half.y, half.z}, middle[] = {0, 0, 0};
        // Runs from one corner to the opposite one inside the box, so the faces cover it unless
        // they are cut, see-through or not drawn.
        box->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Polyline), MakeLook(LineType));
        if (isMarked)
            box->AddGP(new QRT3DMarkerGP(middle, 1, QRTSymbolType(2), 1), MakeLook(PlainType));
        // The radius is half the diagonal, which takes in the corners: halves of 0.4, 0.3 and 0.5
        // give about 0.71.
        box->SetBoundingElement(QRT3DBoundingSphere({}, std::hypot(half.x, half.y, half.z), 0));
        if (OneIn(2))
            box->SetGraphicAttributeSet(MakeLook(SolidType));
        return box;
    }
    QRT3DBagRep* Place(QRTRep& rep, const QRTMathVectorf& place)
    {
        // The new bag has no parent yet; the caller has to put it into the tree.
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(rep);
        bag->SetMatrix(QRT4x4Matrix(place));
        return bag;
    }
    void AddHousing(const QRTMathVectorf& half)
    {
        walls.push_back(MakeBox(half, false));
        root->AddChild(*Place(*walls.back(), {}));
    }
    void AddGroup(int count, float size, const QRTMathVectorf& place, bool isMarked)
    {
        auto* const group = new QRT3DBagRep;
        group->SetMatrix(QRT4x4Matrix(place));
        // Two shapes serve the whole group, in turn, so one rep has many parents. Of 50 parts 25
        // show the second shape, the one that can be marked. A count below 2 would leave a shape
        // without a parent.
        QRT3DCustomRep* const shapes[] = {MakeBox({0.4f, 0.3f, 0.5f}, false), MakeBox({0.2f, 0.6f, 0.2f}, isMarked)};
        for (int i = 0; i < count; ++i) {
            parts.push_back(Place(*shapes[i % 2], {Along(size), Along(size), Along(size)}));
            parts.back()->SetInheritanceMode(0x404);
            parts.back()->SetGraphicAttributeSet(MakeLook(PlainType));
            group->AddChild(*parts.back());
        }
        root->AddChild(*group);
        // The group is a part too, so that Change can also move, hide or highlight it as a whole.
        parts.push_back(group);
    }

    void Look(float distance, float angle)
    {
        const QRTMathDirectionf sight(std::cos(angle), std::sin(angle), -0.4f);
        // The eye stands back from the origin against the sight, so the origin stays in the
        // middle. A distance of 0.1 puts it about 4 away, which may be inside a wall.
        view.Set(QRTMathPointf() - sight * (40.f * distance), sight, QRTMathDirectionf(0, 0, 1));
        view.SetFocus(40);
        view.SetAngle(22);
    }

    Pixels Draw(QRTSupport& support, short occlusion)
    {
        support.SetOcclusionMode(occlusion);
        support.Draw();
        // Copied at once, because the next draw of any of the supports goes to the same image.
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
    }
    /// Parts that a frame draws.
    std::size_t CountSeen(QRTSupport& support)
    {
        // Takes the steps of a frame one by one: the occlusion pass, which needs the context, then
        // the culling with its result, and in the end a count of what the culling let through.
        support.SetOcclusionMode(1);
        list<QRTViewpoint> views;
        views.Append(&view);
        const auto frame = QRTMake<QRTFrameData>();
        frame->SetMainViewpointList(views);
        frame->SetSubSupportData(support.GetLetter()->GetSubSupportData());
        support.SetContext();
        QRTMake<QRTPassOcclusion>(&support, "Occlusion")->Execute(frame.Get());
        support.UnsetContext();
        // The culling goes on with the list that the frame holds after the pass, not with the one
        // that was given to it.
        views = frame->GetMainViewpointList();
        const std::unique_ptr<QRTCullingRender> render(support.CreateCullingRender());
        render->UseOcclusion(frame->GetOcclusion());
        render->Draw(views, 0, 0);
        // Solids alone are counted, so a box is one leaf whatever lines and markers it has. The
        // count is read before ResetDL.
        const std::size_t count = views[0]->GetFilledDisplayList()[0]->GetLeafCount(QRTSolids);
        support.ResetDL(views);
        return count;
    }

    /// The lower left quarter of a picture that is twice as fine.
    static void ShowQuarter(QRTSupport& support)
    {
        // The whole becomes 320 by 320, of which the support shows 160 by 160 from (0, 0). That is
        // still the size of the image, so Draw can read it as before.
        support.SetWidthAndHeight(2 * Size, 2 * Size);
        support.SetMMInSupportUnit(2 * support.GetMMInSupportUnit());
        support.GetLetter()->SetAsSubSupport(1);
        support.GetLetter()->SetSubSupportPositionAndSize(0, 0, Size, Size);
    }

    std::string Change()
    {
        // All three are picked on each call, whether the chosen change uses them or not. The name
        // that is answered goes into the message of a failing comparison.
        QRT3DBagRep& part = *parts[static_cast<std::size_t>(UpTo(static_cast<int>(parts.size()) - 1))];
        QRT3DCustomRep& wall = *walls[static_cast<std::size_t>(UpTo(static_cast<int>(walls.size()) - 1))];
        QRTSupport& support = *supports[UpTo(2)];
        // Ten cases for twelve numbers: 10 and 11 both turn the view, which makes that twice as
        // likely as any other change.
        switch (UpTo(11)) {
        case 0: {
            QRTGraphicAttributeSet look = MakeLook(static_cast<unsigned>(UpTo(3)));
            look.SetTransparentMode(OneIn(2));
            // Replaces the look of the faces, while the diagonal keeps its own. A transparent wall
            // must no longer hide what is behind it.
            wall.SetAttribut(0, look);
            return "wall";
        }
        case 1:
            part.SetHighlightMode(!part.GetGraphicAttributeSet().IsHighlighted(), 0);
            return "highlight";
        case 2:
            part.SetShowMode(!part.IsHidden(), 0);
            return "show";
        case 3:
            part.SetMatrix(QRT4x4Matrix(QRTMathVectorf(Along(12), Along(12), Along(12))));
            return "move";
        case 4:
            part.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
            return "colour";
        case 5:
            // Half the time nothing changes here, though the name is answered all the same.
            if (OneIn(2))
                wall.SetShowMode(!wall.IsHidden(), 0);
            return "show wall";
        case 6: {
            const float point[] = {Along(5), Along(5), 0}, normal[] = {0.6f, 0.8f, 0};
            // The former plane goes first, so a support has at most one from here. It cuts in this
            // support alone, while the filter of the next case sits on root and cuts in all three.
            support.RemoveClippingPlane();
            if (OneIn(2))
                support.AddClippingPlane(1, point, normal, 0);
            return "plane";
        }
        case 7: {
            const float point[] = {Along(5), Along(5), 0}, normal[] = {-0.8f, 0.6f, 0};
            const int value = 0;
            root->RemoveFilter(filter);
            filter->Release();
            // Made even when it isn't added, so that filter can be taken out and released by the
            // next change or by the destructor.
            filter = QRTVisClippingFilter::Create(1, point, normal, &value);
            if (OneIn(2))
                root->AddFilter(filter);
            return "cut";
        }
        case 8: {
            constexpr int Modes[] = {Shading,
                                     Shading | Edges,
                                     Edges,
                                     Shading | Materials,
                                     Shading | Wireframe,
                                     Shading | Edges | SeeThrough};
            // Takes the former bits away first; the modes would add up otherwise, and Edges chosen
            // after Shading would still shade.
            support.SetViewMode(FormOfView, 0);
            support.SetViewMode(Modes[UpTo(std::size(Modes) - 1)], 1);
            return "mode";
        }
        case 9:
            view.SetProjectionType(OneIn(2) ? QRTParallelProjection : QRTPerspectiveProjection);
            return "projection";
        default:
            // An angle within 3 radians to either side is nearly a full turn. One time in four the
            // eye goes close, among the parts.
            Look(OneIn(4) ? 0.1f : 1, Along(3));
            return "turn";
        }
    }

    // The seed is fixed, so the same tests in the same order meet the same scenes; a test that
    // runs alone meets others.
    static inline std::mt19937 random{1}; // goes on, so that repeated tests see other scenes
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRT3DFilterBagRep* const root = new QRT3DFilterBagRep;
    QRTVisFilter* filter = QRTVisClippingFilter::Create(0, nullptr, nullptr, nullptr);
    QRT3DBagRep* const aside = new QRT3DBagRep;
    QRT3DViewpoint view, inset;
    // Declared after the image and the viewpoints, so that the supports, which use them, are
    // destroyed before them.
    QRTRef<QRTSupport> supports[3];
    std::vector<QRT3DCustomRep*> walls;
    std::vector<QRT3DBagRep*> parts;
};

int CountDifferences(const Pixels& a, const Pixels& b)
{
    // Counts pixels, not bytes: one that differs in three channels is one difference. Both
    // pictures must have the same size.
    int count = 0;
    for (std::size_t i = 0; i < a.size(); i += 3)
        count += !std::equal(&a[i], &a[i] + 3, &b[i]);
    return count;
}

} // namespace

TEST_F(Occluders, PartsInAClosedHousingAreNotDrawn)
{
    AddHousing({10, 10, 10});
    // One group in each eighth of the housing: centres at 4 and parts up to 2 away stay below 7
    // with their own size, well within the 10 of the walls.
    for (int i = 0; i < 8; ++i)
        AddGroup(50, 2, {i & 1 ? 4.f : -4.f, i & 2 ? 4.f : -4.f, i & 4 ? 4.f : -4.f}, i == 0);
    // Half of the one marked group of 50, as AddGroup marks every second part.
    constexpr unsigned MarkedCount = 25;
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        for (int turn = 0; turn < 8; ++turn) {
            Look(1, 0.8f * static_cast<float>(turn));
            EXPECT_EQ(CountSeen(*supports[0]), 1u + MarkedCount) << "the housing, and what is marked over it";
        }
    }
    const auto page = QRTRef<QRTSupport>::Take(createSupport(supports[0].Get(), image.Get()));
    EXPECT_EQ(page->GetOcclusionMode(), 1) << "as in the view of which it is a picture";
    ShowQuarter(*page);
    EXPECT_EQ(CountSeen(*page), 1u + MarkedCount);
    QRTGraphicAttributeSet glass = MakeLook(SolidType);
    glass.SetTransparentMode(1);
    walls[0]->SetAttribut(0, glass);
    // Eight groups of 50. The housing itself has left the count, as it is no longer among the
    // solids.
    EXPECT_EQ(CountSeen(*supports[0]), 400u) << "and the housing isn't solid";
}

TEST_F(Occluders, HideNothingThatIsSeen)
{
    constexpr int SceneCount = 6, ChangeCount = 25;
    inset.AddRef();
    supports[1]->AddViewpoint(&inset, 1); // it comes first, so that the other one has no maps
    // The three supports now differ: a plain one, one with a second viewpoint, and one that shows
    // a quarter.
    ShowQuarter(*supports[2]);
    aside->AddChild(*Place(*MakeBox({5, 5, 1}, false), {3, 0, 5}));
    for (int i = 0; i < 20; ++i)
        aside->AddChild(*Place(*MakeBox({1, 1, 1}, false), {Along(10), Along(10), Along(3)}));
    for (int scene = 0; scene < SceneCount; ++scene) {
        // Goes on until the list is empty, so it relies on Destroy taking a child out of its
        // parent.
        while (root->GetChildren()->Size())
            (*root->GetChildren())[0]->Destroy();
        // The pointers in both vectors ended with the children.
        walls.clear();
        parts.clear();
        for (int i = 0; i < 3; ++i)
            AddHousing({1 + std::abs(Along(9)), 1 + std::abs(Along(9)), 1 + std::abs(Along(9))});
        for (int i = 0; i < 4; ++i)
            AddGroup(30, 3, {Along(10), Along(10), Along(10)}, OneIn(4));
        std::string changes;
        for (int i = 0; i < ChangeCount; ++i) {
            for (const QRTRef<QRTSupport>& support : supports) {
                // Both pictures come from the same support in the same state, so that occlusion
                // culling is their one difference. The scene as it was built is compared before
                // the first change.
                const Pixels expected = Draw(*support, 0), drawn = Draw(*support, 1);
                ASSERT_LE(CountDifferences(drawn, expected), 4) << "scene " << scene << " after" << changes;
            }
            // The text starts anew with a scene, but the view, modes, planes and filter that
            // earlier changes left stay in force.
            changes += " " + Change();
        }
    }
}

/// As a division by zero in a host makes them.
TEST_F(Occluders, PartsWithoutAPlaceTakeNothingElseAway)
{
    // The last is finite, but its square is too large for a float.
    constexpr float Odd[] = {NAN, INFINITY, -1e38f};
    AddHousing({3, 3, 3});
    AddGroup(30, 4, {0, 0, 0}, true);
    // The inner bag gets the odd places, so they also have to pass through the bag around it.
    QRT3DBagRep& part = *Place(*MakeBox({0.4f, 0.3f, 0.5f}, false), {});
    root->AddChild(*Place(part, {}));
    QRTSupport& support = *supports[0];
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const int mode : {int{Shading}, int{WithoutHidden}}) {
            view.SetProjectionType(projection);
            support.SetViewMode(FormOfView, 0);
            support.SetViewMode(mode, 1);
            // 1 hides the part. The picture without it is what must come out, as a part without a
            // place can't be seen.
            part.SetShowMode(1, 0);
            const Pixels expected = Draw(support, 0);
            part.SetShowMode(0, 0);
            for (const float odd : Odd)
                for (const QRTMathVectorf& place : {QRTMathVectorf(odd, 0, 0), {0, odd, 0}, {0, 0, odd}}) {
                    // The last odd place stays until the next round, where the part is hidden
                    // again before the expected picture is drawn.
                    part.SetMatrix(QRT4x4Matrix(place));
                    EXPECT_LE(CountDifferences(Draw(support, 1), expected), 4) << odd << " in mode " << mode;
                }
        }
}
