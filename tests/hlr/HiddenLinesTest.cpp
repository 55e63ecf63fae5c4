/*
 * Follows a scene on its way to the engines for hidden lines, and their results on the way back
 * into reps. Walk draws the fixture's view with a culling render, which fills a display list with
 * instances, while other tests fill such a list themselves. Clipping volumes decide whether a rep
 * enters the list whole, enters it together with what cuts it, or is left out. Output makers turn
 * arrays of points into reps below a bag that has to be set first. Reps added to the fixture's
 * view are ended by its destructor, so a test that ends one earlier has to remove it from the
 * view.
 */
#include "clipping/QRTVisClippingFilter.h"
#include "hlr/GatheredLines.h"
#include "hlr/QRTComputeHardHLR.h"
#include "hlr/QRTHLRCullingRender.h"
#include "hlr/QRTHLRPlaneView.h"
#include "opengl/Boxes.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "support/QRTSupport.h"
#include "tessellation/Cylinder.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <set>

// What engines for hidden lines are handed, and what becomes of their answers

namespace {

// A cylinder of radius 1 from z = -1 to 1. It reaches from x - 1 to x + 1, and the smallest sphere
// around it has a radius of about 1.41. The tests choose their distances by these numbers.
QRT3DCylinderRep* MakePart(float x = 0)
{
    return new QRT3DCylinderRep(QRTMathPointf(x, 0, -1), QRTMathPointf(x, 0, 1), 1);
}

QRT4x4Matrix MoveBy(float x, float y = 0, float z = 0)
{
    return QRT4x4Matrix(QRTMathVectorf(x, y, z));
}

struct RepEnd
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Owned = std::unique_ptr<Rep, RepEnd>;

/// Keeps what has a positive x.
QRTVisHLRClippingVolumeByPlanes* MakeHalf()
{
    QRTVizPtrList<QRTMathPlane> planes;
    planes.Append(new QRTMathPlane(QRTMathPoint(), QRTMathVector(1, 0, 0)));
    return new QRTVisHLRClippingVolumeByPlanes(planes, QRT3DBoundingSphere({0, 0, 0}, 10, 0), nullptr);
}

// Expects the call to succeed. The code starts as -1, so a volume that doesn't set it is noticed.
int See(const QRTVisHLRClippingVolume& volume, QRT3DRep& rep, float x, float y = 0)
{
    const QRT4x4Matrix position = MoveBy(x, y);
    int code = -1;
    EXPECT_EQ(volume.Visibility(&rep, &position, code), S_OK);
    return code;
}

class HiddenLines : public testing::Test
{
protected:
    HiddenLines()
    {
        view.SetMain3DViewpoint(1);
        view.Reframe(Size, Size, 3.6f, 1);
    }

    ~HiddenLines() override
    {
        // Loops over a copy, so that a rep which leaves the view while it is destroyed can't
        // disturb the loop.
        const list<QRTRep> shown = view.GetRepList();
        for (QRTRep* rep : shown)
            rep->Destroy();
    }

    // Gathers the instances of whatever the view shows now. The list returned belongs to the
    // render, and the next walk fills it anew, so a test has to read it before walking again.
    QRTHLRDisplayList& Walk()
    {
        list<QRTViewpoint> views;
        views.Append(&view);
        view.Reframe(Size, Size, 3.6f, 1);
        // Without this, a second walk would add to the instances of the first.
        render.ClearDLs();
        render.Draw(views, 0, 0);
        support.ResetDL(views);
        return *render.GetHLRDisplayList();
    }

    static constexpr int Size = 100;
    QRTSupport support{Size, Size, nullptr};
    QRT3DViewpoint view{{0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 1, 200, QRTParallelProjection, 50};
    // Declared after support, which has to exist when the render is built.
    QRTHLRCullingRender render{support};
};

} // namespace

TEST(HLRVolumes, OfPlanesKeepCutOrDrop)
{
    const Owned<QRT3DRep> part(MakePart());
    const auto half = QRTRef<QRTVisHLRClippingVolumeByPlanes>::Take(MakeHalf());
    // The plane lies at x = 0. At 5 the part reaches from 4 to 6 and stays, while at 0.5 it
    // reaches from -0.5 to 1.5 and is cut. At 1.2 it begins at 0.2, so the sphere alone can't
    // decide and the real shape has to be looked at.
    EXPECT_EQ(See(*half, *part, 5), QRTHLRWhole);
    EXPECT_EQ(See(*half, *part, -5), QRTHLRGone);
    EXPECT_EQ(See(*half, *part, 0.5f), QRTHLRCrossing);
    EXPECT_EQ(See(*half, *part, 1.2f), QRTHLRWhole); // though its sphere is cut
    EXPECT_EQ(See(*half, *part, -1.2f), QRTHLRGone);

    QRTVisFilter *filter = nullptr, *again = nullptr;
    QRT3DBoundingSphere sphere;
    half->ComputeEquivalentFilter(filter, sphere);
    half->ComputeEquivalentFilter(again, sphere);
    ASSERT_TRUE(filter);
    // The filter is made once and shared, but each call gives the caller a reference, hence the
    // two releases below.
    EXPECT_EQ(filter, again);
    int count = 0;
    // Null arrays ask for the number of planes alone.
    static_cast<QRTVisClippingFilter*>(filter)->GetClippingPlane(&count, nullptr, nullptr, nullptr);
    EXPECT_EQ(count, 1);
    filter->Release();
    again->Release();
}

TEST(HLRVolumes, OfProfilesKeepCutOrDrop)
{
    const float square[] = {-5, -5, 5, -5, 5, 5, -5, 5};
    const QRT3DBoundingSphere sphere({0, 0, 0}, 10, 0);
    QRT3DViewpoint parallel({0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 1, 100, QRTParallelProjection, 50);
    // Reads two floats for each point of the profile. It holds the viewpoint by reference, so
    // volumes made after the projection changes below see the new one.
    const auto make = [&](int count) {
        return QRTMake<QRTVisHLRClippingVolumeBy2DProfile>(static_cast<unsigned>(count), square, QRT4x4Matrix(), sphere,
                                                           parallel);
    };
    const Owned<QRT3DRep> part(MakePart());
    const auto volume = make(4);
    EXPECT_EQ(See(*volume, *part, 0), QRTHLRWhole);
    // The part is centred on the border x = 5 and so lies half outside. At x = 10 it begins at 9,
    // well beyond the border.
    EXPECT_EQ(See(*volume, *part, 5, 1), QRTHLRCrossing);
    EXPECT_EQ(See(*volume, *part, 10), QRTHLRGone);
    // The corner is 1.2 * 1.41 = 1.70 away, more than the sphere's radius, so the part lies
    // outside. But along either axis alone the sphere still reaches in, to 6.2 - 1.41 = 4.79. The
    // cautious answer is to cut, which costs time but loses nothing.
    EXPECT_EQ(See(*volume, *part, 6.2f, 6.2f), QRTHLRCrossing); // its sphere passes by the corner
    int code = -1;
    // Two points enclose no area. See can't be used here as it expects success. Even then the code
    // is set to crossing, so a caller who ignores the failure doesn't drop the part.
    EXPECT_EQ(make(2)->Visibility(part.get(), nullptr, code), E_FAIL);
    EXPECT_EQ(code, QRTHLRCrossing);

    float* vertices = nullptr;
    int count = 0;
    ASSERT_EQ(volume->ComputeVertex(vertices, count), S_OK);
    // The array is allocated for the caller. Holding it here leaves the raw pointer free for the
    // second call below.
    const std::unique_ptr<float[]> kept(vertices);
    ASSERT_EQ(count, 4);
    for (int i = 0; i < 4; ++i) {
        EXPECT_FLOAT_EQ(vertices[3 * i], square[2 * i]);
        // The profile is extruded as far as the sphere reaches, with four vertices at z = 10
        // followed by four at z = -10. The count names the vertices of one end, not all eight.
        EXPECT_FLOAT_EQ(vertices[3 * i + 2], 10);
        EXPECT_FLOAT_EQ(vertices[3 * (i + 4) + 2], -10);
    }
    const QRT3DViewpoint oblique({0, 30, 50}, {0, -0.5f, -1}, {0, 1, 0}, 1, 100, QRTParallelProjection, 50);
    // The same profile seen from a slanting direction. The matrix given with it decides where it
    // cuts, so the 8 * 3 = 24 floats have to agree.
    const auto seenAside = QRTMake<QRTVisHLRClippingVolumeBy2DProfile>(4u, square, QRT4x4Matrix(), sphere, oblique);
    ASSERT_EQ(seenAside->ComputeVertex(vertices, count), S_OK);
    EXPECT_TRUE(std::equal(vertices, vertices + 24, kept.get())); // it cuts the same
    delete[] vertices;
    parallel.SetProjectionType(QRTPerspectiveProjection);
    // With a perspective projection even a part in the middle of the profile is not reported as
    // whole.
    EXPECT_EQ(See(*make(4), *part, 0), QRTHLRCrossing);
}

TEST(HLRDisplayLists, LeaveOutWhatAVolumeTakesAway)
{
    const Owned<QRT3DRep> part(MakePart());
    QRTHLRDisplayList instances;
    EXPECT_EQ(instances.GetNbViews(), 1u);
    QRTVisHLRClippingVolume* const half = MakeHalf();
    // The list takes over one reference with each push. The volume is created with one, so a
    // second is needed for the second push.
    half->AddRef();
    instances.PushClippingVolume(half);
    instances.PushClippingVolume(half);
    for (const float x : {-5.f, 0.f, 5.f})
        instances.AddInstance(part.get(), MoveBy(x), {}, 0, nullptr, 3);
    // The part at -5 is gone, which leaves the one that is cut at index 0 and the whole one at
    // index 1.
    ASSERT_EQ(instances.NbInstances(), 2u);
    ASSERT_TRUE(instances.GetInstanceClippingVolume(0));
    // The same volume was pushed twice but is listed once, so the part isn't cut twice by it.
    EXPECT_EQ(instances.GetInstanceClippingVolume(0)->Size(), 1);
    EXPECT_FALSE(instances.GetInstanceClippingVolume(1));
    // The instances were added with view number 3, so numbers 0 to 3 have to be valid.
    EXPECT_EQ(instances.GetNbViews(), 4u);

    instances.SetInstanceClippedRep(0, MakePart());
    // The second clipped rep takes the place of the first.
    instances.SetInstanceClippedRep(0, MakePart());
    // Holds fewer flags than there are instances, and those without a flag stay. The whole part
    // moves to index 0 and must not inherit the clipped rep of the one removed.
    instances.RemoveInstances({true});
    ASSERT_EQ(instances.NbInstances(), 1u);
    EXPECT_FALSE(instances.GetInstanceClippedRep(0));
    instances.PopClippingVolume();
    instances.PopClippingVolume();
    // One pop more than there were pushes, which has to do nothing.
    instances.PopClippingVolume();
    // This place was dropped while the volumes were active, and now it is taken.
    instances.AddInstance(part.get(), MoveBy(-5), {}, 0, nullptr, 0);
    EXPECT_EQ(instances.NbInstances(), 2u);
}

TEST_F(HiddenLines, ListEachRepOnceAtEachPlace)
{
    QRT3DRep& part = *MakePart();
    // The third place is 0.0005 from the second and counts as the same, while the fourth is 0.01
    // away and stays. So three of the four remain.
    for (const float x : {0.f, 3.f, 3.0005f, 3.01f}) {
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(MoveBy(x));
        bag->AddChild(part);
        view.AddRep(bag);
    }
    const QRTHLRDisplayList& instances = Walk();
    ASSERT_EQ(instances.NbInstances(), 3u);
    std::set<float> places;
    // Elements 12 to 14 of the matrix hold the translation.
    for (unsigned i = 0; i < 3; ++i)
        places.insert(instances.GetInstancePosition(i).GetMatrix()[12]);
    EXPECT_EQ(places, (std::set<float>{0, 3, 3.01f}));
}

/// Without a view. Parts that lie in each other, and those of one body, too.
TEST(HLRDisplayLists, TakeAWholeAssembly)
{
    constexpr unsigned char Body = 2;
    constexpr unsigned Red = 4;
    const float points[] = {0, 0, 0}, normals[] = {1, 0, 0};
    const int values[] = {0};
    const Owned<QRT3DBagRep> scene(new QRT3DBagRep);
    // Places the group, adds it to the scene and returns it, so that its children can be added
    // afterwards.
    const auto addGroup = [&](QRT3DBagRep* group, const QRT4x4Matrix& place) -> QRT3DBagRep& {
        group->SetMatrix(place);
        scene->AddChild(*group);
        return *group;
    };
    // Moves everything along y, where no volume cuts. Each instance has to show this 1000, which
    // proves that the outer matrix reaches all depths.
    scene->SetMatrix(MoveBy(0, 1000));
    QRT3DRep* const twice = MakePart();
    scene->AddChild(*twice);
    QRT3DBagRep& red = addGroup(new QRT3DBagRep, MoveBy(1e6f, 0, 0));
    red.AddChild(*twice);
    red.SetColor(Red);
    red.SetInheritanceMode(QRTInheritance::Color);
    QRT3DBagRep& body = addGroup(new QRT3DSemanticBagRep(Body), MoveBy(2));
    QRTModelIdentificator model(std::int64_t{12});
    body.SetNewId(model);
    body.AddChild(*MakePart());
    body.AddChild(*new QRT3DLineRep(QRTMathPointf(), QRTMathPointf(0, 0, 1)));
    auto& cut = static_cast<QRT3DFilterBagRep&>(addGroup(new QRT3DFilterBagRep, MoveBy(3)));
    // The temporary reference ends with this statement, so the bag has to hold one of its own.
    cut.AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, points, normals, values)).Get());
    cut.AddChild(*MakePart());
    // Lies wholly behind the plane of the group's filter, so it must not become an instance.
    cut.AddChild(*MakePart(-5));
    QRT3DRep* const hidden = MakePart();
    hidden->SetShowMode(1, 0);
    scene->AddChild(*hidden);

    QRTHLRDisplayList instances;
    // The same rep as in the scene but at y = 0, so it is not taken for the one at y = 1000. It
    // stays at index 0, which is why the loop below begins at 1.
    instances.AddInstance(twice, {}, {}, 0, nullptr, 0);
    // Applies to the scene as a whole and is given in the coordinates outside it, unlike the
    // filter of the group, which moves with the group.
    instances.PushClippingVolume(MakeHalf());
    instances.AddAssembly(*scene);
    instances.PopClippingVolume();
    std::multiset<float> places;
    int redCount = 0, cutCount = 0;
    for (unsigned i = 1; i < instances.NbInstances(); ++i) {
        const float* const matrix = instances.GetInstancePosition(i).GetMatrix();
        places.insert(matrix[12]);
        EXPECT_EQ(matrix[13], 1000);
        redCount += instances.GetInstanceAttribute(i).GetColor() == Red;
        cutCount += instances.GetInstanceClippingVolume(i) != nullptr;
    }
    // The 2 occurs twice, for the cylinder and the line of the body. An assembly lists them
    // separately, whereas a walk through a view takes a body for one instance.
    EXPECT_EQ(places, (std::multiset<float>{0, 2, 2, 3, 1e6f}));
    EXPECT_EQ(redCount, 1);
    EXPECT_EQ(cutCount, 2); // one by each
}

/// A turn moves a part by more, the farther it lies from the axis.
TEST_F(HiddenLines, ListPartsThatATurnMovesApart)
{
    // Radius times turn is how far the part moves: 1.8, 0.02, 0.0002 and 0.002. The last is ten
    // times the third and yet counts as one place, because floats near 20000 are themselves about
    // 0.002 apart. So no fixed angle and no fixed distance can decide this.
    struct Case
    {
        const char* what;
        float radius, turn;
        unsigned count;
    } cases[] = {
        {"nearly 2 mm apart", 2000, 0.0009f, 2},
        {"a fiftieth of a millimetre apart", 200, 0.0001f, 2},
        {"as near as a hair", 2, 0.0001f, 1},
        {"rounded apart", 20000, 1e-7f, 1},
    };
    for (const Case& c : cases) {
        QRT3DRep& part = *MakePart(c.radius);
        auto* const scene = new QRT3DBagRep;
        for (const float turn : {0.f, c.turn}) {
            auto* const bag = new QRT3DBagRep;
            // A turn about the z axis through the origin, given as a vector whose length is the
            // angle.
            bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, turn), QRTMathPointf()));
            bag->AddChild(part);
            scene->AddChild(*bag);
        }
        view.AddRep(scene);
        EXPECT_EQ(Walk().NbInstances(), c.count) << c.what;
        // The destructor ends what is still shown, so the scene has to leave the view before it is
        // ended here. It also leaves an empty view for the next case.
        view.RemoveRep(scene);
        scene->Destroy();
    }
}

TEST_F(HiddenLines, ListSheetsOfAModelInMetres)
{
    // The pitch is the same 0.0005 that counts as one place for parts of radius 1. Here the parts
    // are fifty times smaller and have to stay apart, so the tolerance has to follow their size.
    // This Size hides that of the fixture, but Walk still uses the fixture's.
    constexpr float Size = 0.02f, Pitch = 0.0005f;
    auto& sheet = *new QRT3DCylinderRep(QRTMathPointf(0, 0, 0), QRTMathPointf(0, 0, Pitch / 2), Size);
    auto* const scene = new QRT3DBagRep;
    for (const float height : {0.f, Pitch, 2 * Pitch}) {
        auto* const bag = new QRT3DBagRep;
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, height)));
        bag->AddChild(sheet);
        scene->AddChild(*bag);
    }
    view.AddRep(scene);
    EXPECT_EQ(Walk().NbInstances(), 3u);
    view.RemoveRep(scene);
    scene->Destroy();
}

TEST_F(HiddenLines, ListPartsOfEveryKind)
{
    float start[] = {0, 0, -1}, end[] = {0, 0, 1};
    auto* const pipe = new QRT3DCurvedPipeRep(1, 0.1f);
    // A path of two points with a ring of three points around each, which makes 2 * 3 * 3 = 18
    // floats.
    pipe->AddLOD(0, new QRT3DCurvedPipeGP(new float[6]{0, 0, 0, 0, 0, 3}, 2,
                                          new float[18]{1, 0, 0, 0, 1, 0, -1, -1, 0, 1, 0, 3, 0, 1, 3, -1, -1, 3}, 3,
                                          start, end, 1));
    std::set<QRTRep*> parts{Boxes::MakeStoredBox(), Boxes::MakePackedBox(), MakeCylinder(12, false), MakePart(), pipe};
    for (QRTRep* const rep : parts) {
        auto* const part = static_cast<QRT3DRep*>(rep);
        // Gives the parts the same bounds, however each of them was made.
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 8, 0));
        view.AddRep(part);
    }
    const QRTHLRDisplayList& instances = Walk();
    // Has to come before the loop, which empties the set.
    EXPECT_EQ(instances.NbInstances(), parts.size());
    for (unsigned i = 0; i < instances.NbInstances(); ++i)
        EXPECT_EQ(parts.erase(instances.GetInstanceRep(i)), 1u);
}

TEST_F(HiddenLines, TellWhatCutsAPartAndWhatItInherits)
{
    const float points[] = {0, 0, 0}, normals[] = {1, 0, 0};
    const int values[] = {0};
    auto* const cut = new QRT3DFilterBagRep;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, points, normals, values));
    cut->AddFilter(filter.Get());
    for (const float x : {-5.f, 0.f, 5.f})
        cut->AddChild(*MakePart(x));
    // The bag passes its thickness on to the parts inside it. The part added to the view beside it
    // must get neither the thickness nor the cut.
    cut->SetThickness(7);
    cut->SetInheritanceMode(QRTInheritance::LineWidth);
    view.AddRep(cut);
    view.AddRep(MakePart(-7));
    const QRTHLRDisplayList& instances = Walk();
    ASSERT_EQ(instances.NbInstances(), 3u); // the first of the bag is gone
    int cutCount = 0, thickCount = 0;
    for (unsigned i = 0; i < 3; ++i) {
        cutCount += instances.GetInstanceClippingVolume(i) != nullptr;
        const bool isThick = instances.GetInstanceGasInheritanceMode(i) == QRTHLRDisplayList::Thickness;
        thickCount += isThick;
        // The inheritance mode and the attribute have to agree, as a reader of the list may look
        // at either.
        EXPECT_EQ(isThick, instances.GetInstanceAttribute(i).GetThickness() == 7);
    }
    // Of the two parts left in the bag the one at 0 is cut, while the one at 5 is whole and needs
    // no volume. Both are thick.
    EXPECT_EQ(cutCount, 1);
    EXPECT_EQ(thickCount, 2);
}

TEST_F(HiddenLines, CutAlongTheSamePlaneInStretchedGroups)
{
    const float points[] = {0, 0, 0}, normals[] = {1, 1, 0};
    const int values[] = {0};
    auto* const cut = new QRT3DFilterBagRep;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, points, normals, values));
    cut->AddFilter(filter.Get());
    // Stretches x by 4, so that a plane which is slanted to the axes changes its direction.
    cut->SetMatrix(QRT4x4Matrix({4, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}));
    cut->AddChild(*MakePart());
    view.AddRep(cut);
    const QRTHLRDisplayList& instances = Walk();
    ASSERT_EQ(instances.NbInstances(), 1u);
    auto* const volume = static_cast<QRTVisHLRClippingVolumeByPlanes*>((*instances.GetInstanceClippingVolume(0))[0]);
    QRTVizPtrList<QRTMathPlane> planes;
    QRT3DBoundingSphere sphere;
    const int* identifiers;
    volume->GetDefinition(planes, sphere, identifiers);
    ASSERT_EQ(planes.Size(), 1);
    // The point is (1, -1, 0) after stretching. The normal has to become (1/4, 1, 0), for which
    // 4/4 - 1 = 0. Treated like a point it would be (4, 1, 0), and the result would be far from 0.
    EXPECT_NEAR(planes[0]->SignedDistanceTo({4, -1, 0}), 0, 1e-6); // where the matrix brings a point of the plane
}

TEST_F(HiddenLines, TakeABodyForOneInstance)
{
    constexpr unsigned char Body = 2;
    auto* const body = new QRT3DSemanticBagRep(Body);
    QRTModelIdentificator model(std::int64_t{12});
    // The bag is given a number as its identifier, and the one instance has to carry that number
    // instead of anything from its two parts.
    body->SetNewId(model);
    body->AddChild(*MakePart());
    body->AddChild(*MakePart(4));
    view.AddRep(body);
    const QRTHLRDisplayList& instances = Walk();
    ASSERT_EQ(instances.NbInstances(), 1u);
    ASSERT_TRUE(instances.GetInstanceModelId(0));
    EXPECT_EQ(instances.GetInstanceModelId(0)->GetIntId(), 12);
    EXPECT_TRUE(render.HasLeftOut()); // so the view is drawn by depth
}

/// Views that show nothing take no number, and those inside others have none of their own.
TEST_F(HiddenLines, NumberTheViewsOfSheets)
{
    // Answers to the class name of the background of a sheet's view, so a bag identified by it can
    // stand for such a view without a real drawing.
    struct SheetView : QRTBaseUnknown
    {
        QRTDeclareClassAs(SheetView, "QRT2DLayoutViewBackground", QRTBaseUnknown)
    } model;
    // Adds a bag for a view of the sheet, either inside another one or, without a parent, directly
    // to the viewpoint.
    const auto addView = [&](QRT3DBagRep* parent) {
        auto* const sheetView = new QRT3DBagRep;
        QRTModelIdentificator identificator(&model);
        sheetView->SetNewId(identificator);
        if (parent)
            parent->AddChild(*sheetView);
        else
            view.AddRep(sheetView);
        return sheetView;
    };
    addView(nullptr)->AddChild(*MakePart(1));
    // Stays empty, so the next view gets number 2 and not 3.
    addView(nullptr);
    QRT3DBagRep* const outer = addView(nullptr);
    addView(outer)->AddChild(*MakePart(2));
    outer->AddChild(*MakePart(3));
    view.AddRep(MakePart(4));
    const QRTHLRDisplayList& instances = Walk();
    std::map<float, unsigned> numbers;
    // The parts are told apart by the x at which they were made, since the order of the instances
    // is left open.
    for (unsigned i = 0; i < instances.NbInstances(); ++i)
        numbers[static_cast<QRT3DCylinderRep*>(instances.GetInstanceRep(i))->GetBoundingElement().GetCenter().x] =
            instances.GetInstanceViewNumber(i);
    // The parts at 2 and 3 share the number of the outer view, and the one at 4 lies in no view
    // and has 0. With the numbers 0, 1 and 2 there are three views.
    EXPECT_EQ(numbers, (std::map<float, unsigned>{{1, 1}, {2, 2}, {3, 2}, {4, 0}}));
    EXPECT_EQ(instances.GetNbViews(), 3u);
}

TEST(HLRPlaneViews, ComputeOnceTheyHaveAViewAndAList)
{
    // Counts the calls instead of computing, so the test sees when ComputeHLR lets one through.
    struct View : QRTHLRPlaneView
    {
        void PerformHLR() override { ++calls; }
        int calls = 0;
    } view;
    struct Maker : QRTHLRVisuOutputMaker
    {
        const QRTHLRDisplayList* GetDisplayList() const { return _displayList; }
    };
    QRT3DViewpoint viewpoint;
    auto* const maker = new Maker;
    view.SetOutputMaker(maker);
    auto* const instances = new QRTHLRDisplayList;
    view.SetDisplayList(instances);
    // Setting the same list again must not give up its last reference before a new one is taken.
    view.SetDisplayList(instances);
    view.ComputeHLR();
    // There is a list but no viewpoint yet, so nothing may be computed.
    EXPECT_EQ(view.calls, 0);
    view.SetViewPoint(&viewpoint);
    view.ComputeHLR();
    EXPECT_EQ(view.calls, 1);
    // The view passes its list on to the maker, which needs it to make sense of the results.
    EXPECT_EQ(maker->GetDisplayList(), instances);
    view.SetDisplayList(nullptr);
    view.ComputeHLR();
    // Without a list the call does nothing again, although the viewpoint is still there.
    EXPECT_EQ(view.calls, 1);
    view.SetOutputMaker(nullptr);
}

TEST(HLROutputMakers, MakeRepsOfResults)
{
    const Owned<QRT3DBagRep> lines(new QRT3DBagRep), others(new QRT3DBagRep);
    const Owned<QRT3DRep> part(MakePart());
    QRTHLRVisuOutputMaker maker;
    maker.SetAssociatedHandledRep(lines.get());
    maker.SetAssociatedNotHandledRep(others.get());
    const float points[] = {0, 0, 0, 1, 1, 1};
    maker.CreateOutputVectors(0, 2, points, {}, QRT3DLineGP::Segments, QRTTessCurve);
    // No result was started, so these vectors have nowhere to go and are left out.
    EXPECT_TRUE(lines->GetChildren()->IsEmpty());
    for (int i = 0; i < 2; ++i) {
        maker.StartNewResult();
        maker.CreateOutputVectors(0, 2, points, {}, QRT3DLineGP::Segments, QRTTessCurve);
        // The points are given in the plane, whose origin is (1, 2, 3), so this segment runs from
        // (1, 2, 3) to (2, 3, 3).
        maker.CreateOutput2DVectors(0, 2, points, {}, QRTMathPlane(QRTMathPoint(1, 2, 3), QRTMathVector(0, 0, 1)),
                                    QRT3DLineGP::Segments, QRTTessOrdinary);
        maker.StopCurrentResult();
    }
    ASSERT_EQ(lines->GetChildren()->Size(), 2);
    // From (0, 0, 0) to (2, 3, 3): what shows them knows how far they reach
    const QRT3DBoundingSphere& bounds = lines->GetBoundingElement();
    // Half the diagonal is the root of 4 + 9 + 9, divided by two, or about 2.35, and the middle is
    // (1, 1.5, 1.5). The bounds may be somewhat larger, but they have to be there.
    ASSERT_TRUE(bounds.HasFinitePart() && !bounds.HasInfinitePart());
    EXPECT_LT(bounds.GetRadius(), 3);
    EXPECT_LT((bounds.GetCenter() - QRTMathPointf(1, 1.5f, 1.5f)).Length(), 1);
    const list<QRTRep>& result = *(*lines->GetChildren())[1]->GetChildren();
    // A result keeps its lines in space and its lines in a plane as two reps, in the order of the
    // calls.
    ASSERT_EQ(result.Size(), 2);
    const auto& line = static_cast<QRT3DLineGP&>(*static_cast<QRT3DCustomRep*>(result[0])->GetGP(0));
    EXPECT_EQ(line.GetTessStatus(1), QRTTessCurve);
    ASSERT_TRUE(static_cast<QRT2DTo3DRep*>(result[1])->GetMatrix());
    // The height of the plane is in the matrix and not in the points.
    EXPECT_EQ(static_cast<QRT2DTo3DRep*>(result[1])->GetMatrix()->GetMatrix()[14], 3);

    const QRT4x4Matrix position = MoveBy(5);
    maker.AddNonHandledRep(part.get(), &position);
    // The new child holds the part at its position. It is emptied next, because the part has an
    // owner in this test.
    ASSERT_EQ(others->GetChildren()->Size(), 1);
    (*others->GetChildren())[0]->Empty();
}

/// Also those that came before the filter. All others become one rep.
TEST(HLROutputMakers, CutAllLinesOfAResultByItsFilter)
{
    const Owned<QRT3DBagRep> lines(new QRT3DBagRep);
    const float points[] = {0, 0, 0, 1, 1, 1};
    const int values[] = {0};
    // The last three floats of the same array serve as the normal, (1, 1, 1).
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, points, points + 3, values));
    QRTInternal::GatheredLines maker;
    maker.SetAssociatedHandledRep(lines.get());
    // No result is stopped here, so starting the next one, or AddTo for the last, has to be enough
    // to complete it.
    for (const bool isFiltered : {false, true, false}) {
        maker.StartNewResult();
        maker.CreateOutputVectors(0, 2, points, {}, QRT3DLineGP::Segments, QRTTessCurve);
        if (isFiltered)
            maker.ActivateFilterOnCurrentResult(filter.Get());
    }
    maker.AddTo(*lines);
    // One child holds the lines under the filter, and the other gathers those of the first and
    // third results.
    ASSERT_EQ(lines->GetChildren()->Size(), 2);
    const QRTRep& filtered = *(*lines->GetChildren())[0];
    EXPECT_EQ(static_cast<QRT3DCustomRep*>((*filtered.GetChildren())[0])->GetGPSize(), 1);
    const auto& gathered = static_cast<QRT3DCustomRep&>(*(*lines->GetChildren())[1]);
    // Two segments of two points each in one primitive, rather than a primitive for each result.
    EXPECT_EQ(static_cast<QRT3DLineGP*>(gathered.GetGP(0))->GetNbPoints(), 4);
}

TEST(HardHLR, DoesNothingWithoutAViewer)
{
    QRT3DViewpoint viewpoint;
    QRTComputeHardHLR visibility(&viewpoint, nullptr, nullptr);
    // The callback has to be accepted even though there is no viewer to draw with.
    visibility.Compute(1, 0, [](QRTRep*, QRTGraphicPrimitive*, QRT4x4Matrix*, void*) -> unsigned { return 1; });
    float* depths;
    unsigned char* pixels;
    QRTGraphicPrimitive** operands;
    int *opcodes, count;
    visibility.GetResult(&depths, &pixels, &operands, &opcodes, &count);
    // The variables have no values before the call, so GetResult has to set them even when nothing
    // was computed.
    EXPECT_FALSE(depths || pixels || count);
    // Starts with 1, so the zeros expected below must have been written by the call.
    float width = 1, height = 1;
    QRTComputeHardHLR::GetWidthAndHeight(width, height);
    EXPECT_EQ(width + height, 0);
}
