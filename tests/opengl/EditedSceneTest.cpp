/*
 * Builds a scene from random bags and bodies, edits it in rounds, and after every sixth round
 * draws it twice: once with supports that saw the edits, once with a new support over a copy of
 * the bags. Try drives this: Fill makes the scene, EditOnce picks and runs one edit from a table,
 * DrawViews lets some frames pass, ComparePictures and ComparePicks judge. Random choices come
 * from one engine, so Seed has to come before Try, and an added or dropped draw changes what
 * follows. End has to run between two scenes, since Fill overwrites root and the shared bodies
 * without freeing them.
 */
#include "KeptPictures.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "plugins/Scenes.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTCharacterFont.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisPrintSupport.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

// Assemblies that are edited at random while a window and a picture show them. Both show in the end what a picture shows that
// never saw them before, and clicks find what is seen there. Each run edits in the same way. With --gtest_shuffle --gtest_repeat=1000
// each repetition does so in another, and for longer; --gtest_random_seed=N tries one of them again, and with QRT_KEEP_PICTURES it
// tells which parts a difference needs.

using namespace QRTInternal;

namespace {

// Side of the window and of the pictures in pixels. A Pixels list holds three bytes per pixel, row
// by row, so 200 × 200 × 3 = 120,000 of them.
constexpr int Size = 200;
using Pixels = std::vector<unsigned char>;

// Holds one scene at a time. A null root means that there is none, which End relies on when it is
// called twice.
class EditedScene : public testing::Test
{
protected:
    EditedScene()
    {
        // The background is plain black because Seen::Read takes colour 0 for a pixel where no
        // part is. A gradient there would give numbers that belong to no place, or to a wrong one.
        window->Create(nullptr);
        window->SetReferenceAxis(0);
        window->SetGraduatedBackground(0);
        window->SetBackgroundColor(0, 0, 0, 0);
        for (View& view : views) {
            view.camera.SetMain3DViewpoint(1);
            view.support.ActivateSprites(1);
        }
    }
    // A test that stops at a failure leaves its scene to this End. The shelf goes last, because
    // End still takes the shared bodies out of it.
    ~EditedScene() override
    {
        End();
        shelf->Destroy();
    }
    void End()
    {
        if (!root)
            return;
        // Highlights go first: their paths name root and bags below it, which are about to be
        // destroyed.
        while (!highlights.empty())
            EndHighlight();
        // Both viewpoints were given root in Fill and have to let go of it before it is destroyed.
        for (View& view : views)
            view.camera.RemoveRep(root);
        std::exchange(root, nullptr)->Destroy();
        // Takes out the first child until none is left. A body that a part laid aside on the shelf
        // still holds has another parent, so TakeOut leaves it alive at its own turn.
        while (shelf->GetChildren()->Size() > 0)
            TakeOut(*shelf, *(*shelf->GetChildren())[0]);
    }
    void Seed(unsigned scene)
    {
        // Without shuffling the repetition counts as 0, so scene 3 starts from the pair 0, 3 in
        // each run. With shuffling googletest's seed takes that place, and the same seed brings
        // back the same edits.
        const int repetition = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
        std::seed_seq seeds{static_cast<unsigned>(repetition), scene};
        random.seed(seeds);
    }

    // A number from 0 to most, both included: UpTo(3) gives 0, 1, 2 or 3. A most of -1 would
    // divide by zero, so callers that choose from a list need at least one entry. The engine's own
    // numbers are fixed by the C++ standard, while distributions may differ between libraries.
    int UpTo(int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); }
    // OneIn(1) is true each time, as UpTo(0) can only give 0.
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

    // Points and normals are flat lists of x, y, z. Triangles and line hold positions in such a
    // list, not vertex numbers, so vertex 4 is written as 12. The caller puts the body under a
    // parent or destroys it.
    QRTSurfacicRep* MakeBody(const std::vector<float>& points, const std::vector<float>& normals,
                             const std::vector<int>& triangles, std::vector<int> line)
    {
        // The lists belong to the caller and are gone when it returns, while the body lives on, so
        // the face mustn't go on pointing into them.
        constexpr char Copies = 5;
        const auto count = [](const auto& list) { return static_cast<int>(list.size()); };
        auto* const face =
            new QRT3DFaceGP(points.data(), count(points), normals.data(), count(normals), triangles.data(),
                            count(triangles) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(face, new QRTGraphicAttributeSet(MakeLook(Solid)));
        // The edge gets the face and positions in its points instead of points of its own.
        body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, line.data(), count(line)));
        body->SetGeomEdgesAttribut(MakeLook(Line));
        // The farthest point of both shapes lies within this sphere: a corner of a sheet is 0.71
        // from the middle, and a cube of side 1, which encloses the plates, has its corners at
        // 0.87. Points that move later need a new sphere, as in PullPoints.
        body->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 0.9f, 0));
        return body;
    }
    /// A bent sheet of 2 × side × side triangles, with its rim.
    QRTSurfacicRep* MakeSheet(int side)
    {
        std::vector<float> points, normals;
        std::vector<int> triangles, rim;
        // A row has one point more than cells. With side 2 it has 3, and point 5 is the third of
        // the second row: x = 2 / 2 - 0.5 = 0.5, y = 1 / 2 - 0.5 = 0, z = 0.25.
        const int row = side + 1;
        for (int i = 0; i < row * row; ++i) {
            const float x = static_cast<float>(i % row) / static_cast<float>(side) - 0.5f,
                        y = static_cast<float>(i / row) / static_cast<float>(side) - 0.5f;
            points.insert(points.end(), {x, y, x * x - y * y});
            normals.insert(normals.end(), {0, 0, 1});
        }
        for (int i = 0; i < side * side; ++i) {
            // The first point of cell i, which skips the last point of each row. With side 2, cell
            // 3 begins at 3 / 2 × 3 + 3 % 2 = 4 and gives the triangles 4, 5, 7 and 7, 5, 8.
            const int corner = i / side * row + i % side;
            for (const int vertex : {corner, corner + 1, corner + row, corner + row, corner + 1, corner + row + 1})
                triangles.push_back(3 * vertex);
        }
        // The line runs along the first row of points only, where y is -0.5. With side 2 it is 0,
        // 3, 6.
        for (int i = 0; i <= side; ++i)
            rim.push_back(3 * i);
        return MakeBody(points, normals, triangles, rim);
    }
    /// Plates one above the other, each side of which has 2 × parts × parts triangles: these bodies are closed, so one may cut them.
    QRTSurfacicRep* MakePlates(int count, int parts)
    {
        std::vector<float> points, normals;
        std::vector<int> triangles, edges;
        const float step = 1 / static_cast<float>(count);
        const int row = parts + 1;
        for (int plate = 0; plate < count; ++plate)
            for (int side = 0; side < 6; ++side) {
                // Sides 0 and 1 look along x, 2 and 3 along y, 4 and 5 along z. The axes u and v
                // follow in cyclic order, so u × v points along the positive axis. The points of
                // this side begin at first, since all sides of all plates share one list.
                const int across = side / 2, u = (across + 1) % 3, v = (across + 2) % 3,
                          first = static_cast<int>(points.size() / 3);
                const float end = side % 2 ? 0.5f : -0.5f;
                for (int i = 0; i < row * row; ++i) { // counter-clockwise as seen from outside
                    float point[3];
                    point[across] = end;
                    // The factor 2 × end is 1 or -1. It mirrors u on the negative sides, which
                    // turns their triangles round to face outwards without a second order of
                    // corners.
                    point[u] = 2 * end * (static_cast<float>(i % row) / static_cast<float>(parts) - 0.5f);
                    point[v] = static_cast<float>(i / row) / static_cast<float>(parts) - 0.5f;
                    // Squeezes the cube into the plate's share of the height and leaves gaps. With
                    // two plates the step is 0.5: the first reaches from -0.4 to -0.1, the second
                    // from 0.1 to 0.4. It reads the z set above, whichever of the three
                    // assignments set it, so it has to come after them.
                    point[2] = step * (static_cast<float>(plate) + 0.5f + 0.6f * point[2]) - 0.5f;
                    points.insert(points.end(), point, point + 3);
                    for (int axis = 0; axis < 3; ++axis)
                        normals.push_back(axis != across ? 0 : 2 * end);
                }
                for (int i = 0; i < parts * parts; ++i) {
                    const int corner = first + i / parts * row + i % parts;
                    for (const int vertex :
                         {corner, corner + 1, corner + row + 1, corner, corner + row + 1, corner + row})
                        triangles.push_back(3 * vertex);
                }
                // Only the first side of the first plate gets a line, closed by repeating its
                // first corner. With 5 parts a row has 6 points, and the line is 0, 15, 105, 90,
                // 0.
                if (plate == 0 && side == 0)
                    edges = {0, 3 * parts, 3 * (row * row - 1), 3 * parts * row, 0};
            }
        return MakeBody(points, normals, triangles, edges);
    }
    // Needs isClosed, which Fill sets first. Bodies for often take one of the first two sizes,
    // which are alike: 2 triangles for a sheet, 12 for a plate. Thousands of parts may show them,
    // so they have to stay small.
    QRTSurfacicRep* MakeBody(bool isOften = false)
    {
        // Up to 3,200 triangles. Of plates thinner than a pixel rounding decides which are seen
        constexpr int Sides[] = {1, 1, 2, 4, 13, 40}, Plates[] = {1, 1, 2, 5, 1, 1}, Parts[] = {1, 1, 1, 1, 5, 14};
        const int size = UpTo(isOften ? 1 : std::size(Sides) - 1);
        return isClosed ? MakePlates(Plates[size], Parts[size]) : MakeSheet(Sides[size]);
    }

    // The numbers lie between -size and size in steps of a ten-thousandth of it: with size 4, a
    // draw of 15,000 gives 2. The same size scales the turn and the shift.
    QRT4x4Matrix MakePlace(float size)
    {
        const auto along = [&] { return size * static_cast<float>(UpTo(20000) - 10000) / 10000; };
        QRT4x4Matrix place(QRTMathVectorf(0, along(), along()), QRTMathPointf()); // a turn
        place.SetTranslation(QRTMathVectorf(along(), along(), along()));
        return place;
    }

    /// Holds a few things, most of them assemblies, down to some ten levels. Some stand in two places.
    QRT3DBagRep* MakeAssembly(int partCount, float size)
    {
        auto* const bag = new QRT3DBagRep;
        QRT3DBagRep* former = nullptr;
        for (int left = partCount; left > 0;) {
            // How many of the parts still to place go into this child. For 20 parts it is 1 to 11.
            // From 3 parts on, 1 + partCount / 2 is less than partCount, so the recursion ends;
            // below 3 a child is a single part.
            const int count = left < 3 ? 1 : std::min(left, 1 + UpTo(partCount / 2));
            QRT3DBagRep* const child = count == 1 ? new QRT3DBagRep : MakeAssembly(count, 0.6f * size);
            // A body of its own for one part in rarity, else one of the four shared ones, which
            // Fill must have made before.
            if (count == 1)
                child->AddChild(OneIn(rarity) ? *MakeBody() : *often[static_cast<std::size_t>(UpTo(3))]);
            else if (former && OneIn(4))
                child->AddChild(*former);
            // The neighbour made just before may go into the next assembly as well and then stands
            // in two places. The child is new and held by nobody yet, so no bag can come to hold
            // itself. These second places aren't counted in left.
            former = child;
            child->SetMatrix(MakePlace(size));
            if (OneIn(4))
                SetColour(*child);
            bag->AddChild(*child);
            left -= count;
        }
        return bag;
    }

    /// Parts beside each other, a few of which have a body of their own.
    QRT3DBagRep* MakeFlat(int partCount, float size)
    {
        // In contrast to MakeAssembly nothing here is coloured or shared as a bag, so one bag
        // holds all the parts directly.
        auto* const bag = new QRT3DBagRep;
        for (int i = 0; i < partCount; ++i) {
            auto* const part = new QRT3DBagRep;
            part->AddChild(OneIn(rarity) ? *MakeBody() : *often[static_cast<std::size_t>(UpTo(3))]);
            part->SetMatrix(MakePlace(size));
            bag->AddChild(*part);
        }
        return bag;
    }

    // What a scene is made of. The parts are counted before any stand in a second place. Closed
    // scenes are made of plates and get a section, the others are made of sheets and stay uncut.
    struct Kind
    {
        int partCount;
        bool isFlat, isClosed;
    };
    void Fill(const Kind& kind)
    {
        // These four are read by MakeBody, MakeAssembly and the edits, so they have to be set
        // before anything is built.
        isClosed = kind.isClosed;
        isFewParts = kind.partCount < 100;
        mostBags = std::max(1000, 3 * kind.partCount);
        // Own bodies stay few where parts are many: 6,000 parts have about 20 of them, 20 parts
        // about 7.
        rarity = kind.partCount < 1000 ? 3 : 300;
        // The shelf is a parent that these bodies keep as long as the scene lasts. Without it
        // TakeOut would destroy one with the last part that shows it, and later edits would still
        // reach for it through often.
        for (QRTSurfacicRep*& body : often) {
            body = MakeBody(true);
            shelf->AddChild(*body);
        }
        root = new QRT3DFilterBagRep;
        constexpr int MostInGroup = 600;
        // Nested scenes come in groups of at most 600 parts: 6,000 make ten. A flat one is a
        // single group, so the first step brings left to 0.
        for (int left = kind.partCount; left > 0; left -= kind.isFlat ? kind.partCount : MostInGroup) {
            QRT3DBagRep* const group =
                kind.isFlat ? MakeFlat(kind.partCount, 20) : MakeAssembly(std::min(left, MostInGroup), 8);
            group->SetMatrix(MakePlace(12));
            root->AddChild(*group);
        }
        // Cut places the plane by the bounding sphere of root, so the groups have to be in it.
        if (isClosed)
            Cut();
        const QRT3DBoundingSphere& all = root->GetBoundingElement();
        const float distance = 3 * all.GetRadius(); // some of it reaches beyond the picture
        // Both cameras stand at the same place. The offset (0, -0.8, 0.6) has length 1 and the
        // view direction is its opposite, so with the focus at the same distance they aim at the
        // middle of the scene.
        for (View& view : views) {
            view.camera.AddRep(root);
            view.camera.Set(all.GetCenter() + QRTMathVectorf(0, -0.8f, 0.6f) * distance,
                            QRTMathDirectionf(0, 0.8f, -0.6f), QRTMathDirectionf(0, 0, 1));
            view.camera.SetFocus(distance);
            view.camera.SetAngle(14);
            SetViewMode(view, QRTViewMode::Shading | QRTViewMode::Edges);
        }
    }

    // ---- Edits

    void SetColour(QRTRep& rep)
    {
        rep.SetColor(QRTGraphicAttributeSet::DirectColor);
        rep.SetColorRGBA(UpTo(255), UpTo(255), UpTo(255), 255);
        rep.SetInheritanceMode(OneIn(3) ? QRTInheritance::Color : QRTInheritance::Colors);
    }
    /// Those that only group: bags of other kinds count as parts.
    static QRT3DBagRep* AsGroup(QRTRep* rep)
    {
        // Compares the exact type, so a class derived from QRT3DBagRep gives null. That also keeps
        // root, a filter bag, out of the groups that are edited.
        return rep->GetMetaObject() == QRT3DBagRep::MetaObject() ? static_cast<QRT3DBagRep*>(rep) : nullptr;
    }
    // Fills two lists of equal length: above[i] holds bags[i]. A bag comes before what it holds,
    // which Highlight relies on. One that stands in two places is listed twice, with all below it,
    // so the length counts places and not bags.
    static void Find(QRT3DBagRep& bag, std::vector<QRT3DBagRep*>& bags, std::vector<QRT3DBagRep*>& above)
    {
        for (QRTRep* const child : *bag.GetChildren())
            if (QRT3DBagRep* const inner = AsGroup(child)) {
                bags.push_back(inner);
                above.push_back(&bag);
                Find(*inner, bags, above);
            }
    }
    // Looks at the direct children only and gives the first body, or null for a bag that holds
    // just assemblies, texts or other kinds.
    static QRTSurfacicRep* FindBody(const QRT3DBagRep& bag)
    {
        for (QRTRep* const child : *bag.GetChildren())
            if (child->GetMetaObject() == QRTSurfacicRep::MetaObject())
                return static_cast<QRTSurfacicRep*>(child);
        return nullptr;
    }
    static void TakeOut(QRT3DBagRep& bag, QRTRep& child)
    {
        // Takes away one parent and destroys the child only when that was the last. Afterwards the
        // child may be gone, so callers mustn't use it again unless they know of another parent.
        bag.RemoveChild(child);
        if (child.GetNbParents() == 0)
            child.Destroy();
    }

    // What one edit works on: bag is a random one, outer holds it. The lists describe the scene
    // before the edit and are out of date once bags come or go. The body is the first one in the
    // bag, or often[0] if it has none.
    struct Chosen
    {
        std::vector<QRT3DBagRep*> bags, above;
        QRT3DBagRep &bag, &outer;
        QRTSurfacicRep& body;
    };
    // The name goes into the trace of a failure. The scene is handed over as an argument because
    // one table serves all fixtures.
    struct Edit
    {
        const char* name;
        std::function<void(EditedScene&, Chosen&)> work;
    };
    /// Whoever finds a kind of edit that was never tried adds it here.
    static std::span<const Edit> GetEdits()
    {
        using Scene = EditedScene;
        // EditOnce draws a row by its number, so adding, removing or moving one leads a known seed
        // to other edits.
        static const Edit Edits[] = {
            // Places
            {"move", [](Scene& scene, Chosen& chosen) { chosen.bag.SetMatrix(scene.MakePlace(4)); }},
            {"move 50",
             [](Scene& scene, Chosen& chosen) {
                 for (int i = 0; i < 50; ++i)
                     scene.ChooseFrom(chosen.bags)->SetMatrix(scene.MakePlace(2));
             }},
            {"view", [](Scene& scene,
                        Chosen&) { scene.ChooseView().camera.SetAngle(5 + 3 * static_cast<float>(scene.UpTo(4))); }},
            {"section",
             [](Scene& scene, Chosen&) {
                 if (scene.isClosed)
                     scene.Cut();
             }},
            // Looks
            {"show", [](Scene&, Chosen& chosen) { chosen.bag.SetShowMode(!chosen.bag.IsHidden(), 0); }},
            {"colour", [](Scene& scene, Chosen& chosen) { scene.SetColour(chosen.bag); }},
            {"highlight",
             [](Scene&, Chosen& chosen) {
                 chosen.bag.SetHighlightMode(!chosen.bag.GetGraphicAttributeSet().IsHighlighted(), 0);
             }},
            {"lowlight",
             [](Scene&, Chosen& chosen) {
                 chosen.bag.SetLowlightMode(!chosen.bag.GetGraphicAttributeSet().IsLowlighted());
             }},
            {"sprite", [](Scene&, Chosen& chosen) { chosen.bag.SetAsSprite(!chosen.bag.IsASprite()); }},
            {"view mode of a part",
             [](Scene& scene, Chosen& chosen) {
                 // Half of these edits only put the part back to the form of its view. Wireframe
                 // is left out because the light is turned off for a whole view, in SetViewMode,
                 // and a single part would stay lit.
                 chosen.bag.SetViewMode(QRTViewMode::FormOfView, 0, 0);
                 if (scene.OneIn(2))
                     chosen.bag.SetViewMode(scene.ChooseViewMode() & ~QRTViewMode::Wireframe, 1, 0);
             }},
            {"view mode", [](Scene& scene, Chosen&) { SetViewMode(scene.ChooseView(), scene.ChooseViewMode()); }},
            {"layer", [](Scene& scene, Chosen& chosen) { chosen.bag.SetLayerNumber(scene.UpTo(3)); }},
            {"layers", [](Scene& scene, Chosen&) { scene.ShowLayers(); }},
            {"highlight by a path", [](Scene& scene, Chosen& chosen) { scene.Highlight(chosen); }},
            {"end a highlight",
             [](Scene& scene, Chosen&) {
                 if (!scene.highlights.empty())
                     scene.EndHighlight();
             }},
            // Bodies
            {"show a body", [](Scene&, Chosen& chosen) { chosen.body.SetShowMode(!chosen.body.IsHidden(), 0); }},
            {"colour of a body",
             [](Scene& scene, Chosen& chosen) { chosen.body.SetGeomFaceAttribut(0, scene.MakeLook(Solid)); }},
            {"colour of its edges",
             [](Scene& scene, Chosen& chosen) { chosen.body.SetGeomEdgesAttribut(scene.MakeLook(Line)); }},
            {"remake a body",
             [](Scene& scene, Chosen& chosen) {
                 QRTSurfacicRep* const remade = scene.MakeBody();
                 // Without a body in the bag, chosen.body is the shared often[0], which isn't a
                 // child here. A shared body that is taken out lives on, as the shelf holds it.
                 if (FindBody(chosen.bag))
                     TakeOut(chosen.bag, chosen.body);
                 chosen.bag.AddChild(*remade);
             }},
            {"pull its points", [](Scene& scene, Chosen& chosen) { scene.PullPoints(chosen.body); }},
            // Parts
            {"delete", [](Scene&, Chosen& chosen) { TakeOut(chosen.outer, chosen.bag); }},
            {"delete, and undo it",
             [](Scene& scene, Chosen& chosen) {
                 // RemoveChild alone leaves the bag alive even without a parent, where TakeOut
                 // would destroy it. The frames between let the views notice that it is gone.
                 chosen.outer.RemoveChild(chosen.bag);
                 scene.DrawViews();
                 chosen.outer.AddChild(chosen.bag);
             }},
            {"lay aside",
             [](Scene& scene, Chosen& chosen) {
                 // The shelf takes the bag before the assembly lets go, so it has a parent all the
                 // while.
                 scene.shelf->AddChild(chosen.bag);
                 chosen.outer.RemoveChild(chosen.bag);
             }},
            {"bring back",
             [](Scene& scene, Chosen& chosen) {
                 // The shelf isn't empty, as Fill put four bodies there first. If the last child
                 // is one of those, nothing was laid aside and the edit does nothing. TakeOut then
                 // leaves the bag to its new parent.
                 const QRTList<QRTRep>& aside = *scene.shelf->GetChildren();
                 if (QRT3DBagRep* const last = AsGroup(aside[aside.Size() - 1])) {
                     chosen.bag.AddChild(*last);
                     TakeOut(*scene.shelf, *last);
                 }
             }},
            {"into another assembly",
             [](Scene& scene, Chosen& chosen) {
                 // The bag leaves its old place only when the new one took it. An assembly refuses
                 // a bag that holds it, and then the scene stays as it was.
                 if (SUCCEEDED(scene.ChooseFrom(chosen.bags)->AddChild(chosen.bag)))
                     chosen.outer.RemoveChild(chosen.bag);
             }},
            {"share",
             [](Scene& scene, Chosen& chosen) {
                 // Sharing an assembly repeats the places of all that it holds, so a few such
                 // edits in a row could double the scene again and again. The limit counts places,
                 // as Find does.
                 if (static_cast<int>(chosen.bags.size()) < scene.mostBags)
                     chosen.bag.AddChild(*scene.ChooseFrom(chosen.bags)); // refused where it would hold itself
             }},
            {"add",
             [](Scene& scene, Chosen& chosen) {
                 QRT3DBagRep* const added = scene.MakeAssembly(1 + scene.UpTo(60), 2);
                 added->SetMatrix(scene.MakePlace(4));
                 chosen.bag.AddChild(*added);
             }},
            {"add a text", [](Scene& scene, Chosen& chosen) { chosen.bag.AddChild(*scene.MakeText()); }},
            {"add a sheet",
             [](Scene&, Chosen& chosen) {
                 chosen.bag.AddChild(*QRT2DTo3DRep::CreateRep(MakeEverything2D(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 1));
             }},
            {"add other kinds of parts",
             [](Scene& scene, Chosen& chosen) {
                 QRT3DBagRep* const added = MakeEverything3D(1);
                 (*added->GetChildren())[0]->SetPickMode(1); // voxels are seen as dots, and picked as cubes
                 // Each child gets a second parent before added is destroyed, and so outlives it.
                 // The loop changes the children of chosen.bag and not the list it walks through.
                 for (QRTRep* const child : *added->GetChildren())
                     if (!AsGroup(child)) // it holds bodies in one place
                         chosen.bag.AddChild(*scene.MakePart(*child));
                 added->Destroy();
             }},
            {"add levels",
             [](Scene& scene, Chosen& chosen) {
                 // The two levels are different random bodies, not one body in two finenesses, so
                 // a picture with the wrong level tends to show.
                 auto* const levels = new QRT3DLodRep;
                 for (const float sag : {0.01f, 0.3f})
                     levels->AddLod(scene.MakeBody(), sag);
                 chosen.bag.AddChild(*scene.MakePart(*levels));
             }},
            // Files and paper
            {"save and read", [](Scene&, Chosen& chosen) { SaveAndRead(chosen.outer, chosen.bag); }},
            {"print",
             [](Scene& scene, Chosen&) {
                 // Only checks that a picture comes out. What printing leaves behind in the view's
                 // support shows in the comparisons that follow.
                 QRTVisPrintSupport printer;
                 printer.SetWhiteBackgroundMode(scene.OneIn(2));
                 EXPECT_TRUE(QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(scene.ChooseView().support, 1.5f)));
             }},
        };
        return Edits;
    }
    std::string EditOnce()
    {
        // The lists are made anew for each edit, as the one before may have destroyed what they
        // name.
        std::vector<QRT3DBagRep*> bags, above;
        Find(*root, bags, above);
        // Deletions may have emptied the scene. New parts then go directly under root, without a
        // group.
        if (bags.empty()) {
            root->AddChild(*MakeAssembly(20, 8));
            return "begin anew";
        }
        std::size_t place = static_cast<std::size_t>(UpTo(static_cast<int>(bags.size()) - 1));
        // A shared body has the shelf as a parent besides its part, so a single parent means that
        // no other part shows it.
        const auto hasOwnBody = [](const QRT3DBagRep* bag) {
            const QRTSurfacicRep* const body = FindBody(*bag);
            return body && body->GetNbParents() == 1;
        };
        // Walks back to the nearest bag before it with a body of its own, and stops at the first
        // bag if there is none. In a large scene only one part in 300 has one, which an even
        // choice would seldom meet.
        if (OneIn(2)) // parts that are few among many
            while (place > 0 && !hasOwnBody(bags[place]))
                --place;
        QRTSurfacicRep* const body = FindBody(*bags[place]);
        Chosen chosen{bags, above, *bags[place], *above[place], body ? *body : *often[0]};
        const std::span<const Edit> edits = GetEdits();
        const Edit& edit = edits[static_cast<std::size_t>(UpTo(static_cast<int>(edits.size()) - 1))];
        // From here on the references in chosen may lead to destroyed bags, so only the name is
        // used.
        edit.work(*this, chosen);
        return edit.name;
    }
    void PullPoints(QRTSurfacicRep& body)
    {
        // Edit mode has to be on before the points are written in place.
        body.SetEditMode(1);
        // From 0.5 to 1.5 in steps of 0.1: a draw of 3 gives 0.8. Pulls of one body multiply, so
        // two of 1.5 make it 2.25 times as long.
        const float longer = 0.5f + static_cast<float>(UpTo(10)) / 10;
        float reach = 0;
        for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
            int allocated, count;
            float* vertices;
            body.GeomFace(i)->GetVertices(&allocated, &vertices, &count);
            // The count is of floats, not of points, hence the steps of three.
            for (float* point = vertices; point != vertices + count; point += 3) {
                point[0] *= longer;
                reach = std::max(reach, std::hypot(point[0], point[1], point[2]));
            }
            // Comes after the points are written: nothing else here tells the vertex buffer that
            // they changed.
            body.GeomFace(i)->GetVertexBuffer()->ResetStorage();
        }
        // Takes the farthest point of all faces, since the 0.9 of MakeBody no longer holds after a
        // pull. Too small a sphere could make the body vanish at the border of a picture.
        body.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), reach, 0));
        // The other half stays in edit mode, so later frames and edits meet bodies in both states.
        if (OneIn(2))
            body.SetEditMode(0);
    }
    /// In the window, until it is ended: its part may go before.
    void Highlight(const Chosen& chosen)
    {
        // The way is collected upwards, from the bag to root. One pass from the end of the lists
        // is enough, because what holds a bag is listed before it. Where a bag stands in several
        // places, the pass settles on one of them.
        std::vector<QRT3DBagRep*> way{&chosen.bag, &chosen.outer};
        for (std::size_t i = chosen.bags.size(); i-- > 0;)
            if (chosen.bags[i] == way.back())
                way.push_back(chosen.above[i]);
        auto* const path = new QRTRepPath;
        // The path wants root first, so the way is added backwards.
        for (std::size_t i = way.size(); i-- > 0;)
            path->AddRep(*way[i]);
        if (FindBody(chosen.bag) && OneIn(2)) { // its face alone
            int face = 0;
            QRTList<int> faces;
            faces.Append(&face);
            path->AddRep(chosen.body);
            path->SetSubElementList(faces);
            path->SetPSOFaceZ(OneIn(2));
        }
        highlights.push_back(new QRTVizBasePathElementRep(path, 0));
        path->Release();
        highlights.back()->SetHighlightMode(1, 0);
        window->GetMain3DViewpoint()->AddRepForHighlight(highlights.back());
    }
    // Ends the newest highlight and needs one to be there. The viewpoint lets go of it before it
    // is destroyed.
    void EndHighlight()
    {
        window->GetMain3DViewpoint()->RemoveRepFromHighlight(highlights.back());
        window->GetMain3DViewpoint()->EndRemoveRepsFromHighlight();
        highlights.back()->Destroy();
        highlights.pop_back();
    }
    void ShowLayers()
    {
        // Hides one of the layers 0 to 3, the ones that the edit "layer" gives to parts, and shows
        // the rest of the 1,024.
        std::vector<unsigned char> shown(1024, 1);
        shown[static_cast<std::size_t>(UpTo(3))] = 0;
        layers->Modify(shown.data(), QRTLayersReplace);
        // A filter that root already has is changed in place by Modify. Half the time it is then
        // taken out, which shows all layers again.
        if (!root->HasFilter(layers.Get()))
            root->AddFilter(layers.Get());
        else if (OneIn(2))
            root->RemoveFilter(layers.Get());
    }

    QRT3DBagRep* ChooseFrom(const std::vector<QRT3DBagRep*>& bags)
    {
        return bags[static_cast<std::size_t>(UpTo(static_cast<int>(bags.size()) - 1))];
    }
    int ChooseViewMode()
    {
        using enum QRTViewMode::Bit;
        constexpr int Modes[] = {
            Shading | Edges, Shading,      Shading | Edges | Outlines, Edges, Shading | Materials, HidingFaces | Edges,
            Wireframe,       WithoutHidden};
        // The slow mode has to stay last in the table: scenes of 100 parts or more draw from 0 to
        // 6 and so leave out entry 7.
        return Modes[UpTo(static_cast<int>(std::size(Modes)) - (isFewParts ? 1 : 2))]; // exact lines take long
    }
    /// Has a place of its own: where faces lie in each other rounding decides which is seen.
    QRT3DBagRep* MakePart(QRTRep& rep)
    {
        auto* const part = new QRT3DBagRep;
        part->AddChild(rep);
        part->SetMatrix(MakePlace(4));
        return part;
    }
    QRT3DRep* MakeText()
    {
        auto* const text = new QRT3DCustomRep(
            new QRT3DAnnotationTextGP({}, QRTUnicodeString(Text), QRTAnchorBottom, 0, 0), MakeLook(Line));
        text->SetBoundingElement(QRT3DBoundingSphere({}, 0, 15));
        return text;
    }
    /// Moves the section, or takes it out and in. Its planes are seen from in front: from the side, one shows many borders in one row
    /// of pixels.
    void Cut()
    {
        const QRT3DBoundingSphere& all = root->GetBoundingElement();
        // From -0.5 to 0.5, so the plane passes within about half a radius of the middle and cuts
        // through the scene instead of missing it.
        const float share = static_cast<float>(UpTo(1000)) / 1000 - 0.5f;
        const QRTMathVectorf kept(0.1f, 0.9f, -0.3f);
        const QRTMathPointf place = all.GetCenter() + kept * (share * all.GetRadius());
        // The cameras look along (0, 0.8, -0.6). The first normal is about 19 degrees from that,
        // the second about 65, so both planes turn their faces to the picture.
        const float points[] = {place.x, place.y, place.z, all.GetCenter().x, place.y, place.z},
                    normals[] = {kept.x, kept.y, kept.z, 0.9f, 0.3f, -0.3f};
        constexpr int Unused[] = {0, 0};
        // OneIn(3) adds 1 when it is true: a third of the sections have both planes, the others
        // read only the first half of the lists.
        section->SetClippingPlane(1 + OneIn(3), points, normals, Unused);
        // The filter outlives the scenes, so a new root doesn't have it until its first cut. After
        // that one cut in four takes it out, and the next puts it back.
        if (!root->HasFilter(section.Get()))
            root->AddFilter(section.Get());
        else if (OneIn(4))
            root->RemoveFilter(section.Get());
    }
    static void SaveAndRead(QRT3DBagRep& outer, QRT3DBagRep& bag)
    {
        void* bytes = nullptr;
        int size = 0;
        ASSERT_EQ(QRTWriteVrx(&bag, bytes, size, QRTVrxShowAndNoShow), 0u);
        // The writer hands over a block that the caller frees. This does so on the early returns
        // of the assertions too.
        const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
        QRT3DRep* const read = QRTReadVrx(bytes, size);
        ASSERT_TRUE(read);
        // Only after reading has succeeded does the old bag go, so a failure leaves the scene
        // whole. If the bag also stands elsewhere, only this place gets the new one.
        TakeOut(outer, bag);
        outer.AddChild(*read);
    }

    // ---- Pictures

    struct View
    {
        QRT3DViewpoint& camera;
        QRTSupport& support;
    };
    View& ChooseView() { return views[UpTo(1)]; }
    /// Wireframes aren't lit: the triangles of two faces have a side in one place, and either may be drawn first.
    static void SetViewMode(const View& view, int mode)
    {
        view.support.DisableLighting((mode & QRTViewMode::Wireframe) != 0);
        // Clears the old form first, as bits that the new mode doesn't have would otherwise stay
        // on.
        view.support.SetViewMode(QRTViewMode::AnyForm, 0);
        view.support.SetViewMode(mode, 1);
    }
    static Pixels Draw(QRTSupport& support)
    {
        support.Draw();
        const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
        support.GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
    }
    QRTRef<QRTSupport> MakePicture() const
    {
        // This support only serves as a pattern for the one that draws into image, and ends here.
        // Runs while the members are being set up, so camera and image have to be declared before
        // picture.
        QRTSupport like(Size, Size, nullptr);
        camera->AddRef(); // for the support
        like.AddViewpoint(camera.Get(), 1);
        return QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    }
    void DrawViews()
    {
        for (View& view : views) {
            view.support.SetUpdateSpritesMapsFlag(1);
            // May be no frame at all, so a view can meet the edits of several rounds at once,
            // while the other has drawn them one round at a time.
            for (int frames = UpTo(2); frames > 0; --frames) // what rests is drawn in another way
                view.support.Draw();
        }
    }

    /// The way down to each place of a part, and its number. A picture of places has so many steps of colour there.
    using Places = std::map<std::vector<const QRTRep*>, int>;

    /// Bags of their own that hold the same bodies.
    static QRT3DBagRep* CopyChildren(const QRT3DBagRep& bag, QRT3DBagRep& copy)
    {
        // The copy came with the children of the original. They are taken out and put back as
        // copies where they only group, so the new picture meets bags that no support has drawn.
        // Bodies get one parent more instead.
        copy.Empty();
        for (QRTRep* const child : *bag.GetChildren()) {
            const QRT3DBagRep* const group = AsGroup(child);
            copy.AddChild(group ? *CopyChildren(*group, *new QRT3DBagRep(*group)) : *child);
        }
        return &copy;
    }
    static bool IsText(QRTRep& rep)
    {
        auto* const custom = As<QRT3DCustomRep>(&rep);
        return custom && custom->GetGPSize() == 1 && As<QRT3DAnnotationTextGP>(custom->GetGP(0));
    }
    /// Texts are also clicked between their letters.
    QRT3DRep* MakeFrame(int colour) const
    {
        int width, height, descent;
        window->GetSupport()->GetCharacterFont()->GetStringSize(QRTUnicodeString(Text), &width, &height, &descent, 0);
        const auto frame = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        // Writes the lowest byte of the number as red, the next as green, the highest as blue, in
        // the order that Seen::Read puts together. Place 1 has colour 641 and gives 129, 2, 0.
        for (int i = 0; i < 3 * width * height; ++i)
            frame->GetPixelsToModify()[i] = static_cast<unsigned char>(colour >> 8 * (i % 3));
        QRTGraphicAttributeSet look;
        look.SetType(Line);
        auto* const rep = new QRT3DCustomRep(new QRT3DImagePixelGP({}, frame.Get(), 0, height / 2), look);
        rep->SetBoundingElement(QRT3DBoundingSphere({}, 0, 15));
        return rep;
    }
    QRT3DBagRep* CopyInColours(const QRT3DBagRep& bag, QRT3DBagRep& copy, std::vector<const QRTRep*> way,
                               Places& places) const
    {
        // Takes away what would change the colour of a part: inheritance, highlights, sprites and
        // view modes. What the copies keep, such as their matrices, still decides where parts are
        // seen. The way comes by value, so what a deeper level adds to it doesn't come back up.
        copy.Empty();
        copy.SetInheritanceMode(0);
        copy.SetHighlightMode(0, 0);
        copy.SetLowlightMode(0);
        copy.SetAsSprite(0);
        copy.SetViewMode(QRTViewMode::FormOfView, 0, 0);
        way.push_back(&bag);
        for (QRTRep* const child : *bag.GetChildren()) {
            if (const QRT3DBagRep* const group = AsGroup(child)) {
                copy.AddChild(*CopyInColours(*group, *new QRT3DBagRep(*group), way, places));
                continue;
            }
            way.push_back(child);
            // Keys are made of the parts of the scene, not of their copies, because picks find the
            // former. The right side is worked out before the entry is made, so places count from
            // 1 and 0 is left for the background. The third has 3 × 641 = 1,923, which is red 131,
            // green 7, blue 0. Three bytes are enough for 26,173 places.
            const int colour = ColourStep * (places[way] = static_cast<int>(places.size()) + 1);
            way.pop_back();
            // The child may be shared and can't take a colour itself, so a bag of its own for this
            // place hands the colour down.
            auto* const part = new QRT3DBagRep;
            part->SetColor(QRTGraphicAttributeSet::DirectColor);
            part->SetColorRGBA(colour & 255, colour >> 8 & 255, colour >> 16, 255);
            part->SetInheritanceMode(QRTInheritance::Color);
            part->AddChild(IsText(*child) ? *MakeFrame(colour) : *child);
            copy.AddChild(*part);
        }
        return &copy;
    }
    /// The picture shows this copy in place of the scene, and ends it.
    Pixels DrawAnew(const View& view, QRTSupport& like, QRT3DBagRep* copy)
    {
        // The viewpoint belongs to a view that goes on, so root has to be back in it before
        // returning. The new support ends with the line that draws, before the copy is taken out
        // and destroyed.
        view.camera.RemoveRep(root);
        view.camera.AddRep(copy);
        const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
        const Pixels drawn = Draw(*QRTRef<QRTSupport>::Take(createSupport(&like, image.Get())));
        view.camera.RemoveRep(copy);
        copy->Destroy();
        view.camera.AddRep(root);
        return drawn;
    }
    Pixels DrawAnew(const View& view)
    {
        return DrawAnew(view, view.support, CopyChildren(*root, *new QRT3DFilterBagRep(*root)));
    }

    /// Pixels in patches with a colour that the other picture has nowhere near. Where two parts lie in one place the
    /// order decides, and numbers that are rounded otherwise move single pixels of lines.
    static int CountDifferences(const Pixels& drawn, const Pixels& expected)
    {
        const auto at = [](int x, int y) { return static_cast<std::size_t>(y * Size + x); };
        const auto forEachNear = [](int x, int y, auto visit) {
            for (int row = std::max(y - 1, 0); row <= std::min(y + 1, Size - 1); ++row)
                for (int column = std::max(x - 1, 0); column <= std::min(x + 1, Size - 1); ++column)
                    visit(column, row);
        };
        const auto isAlike = [](const unsigned char* a, const unsigned char* b) {
            constexpr int Shade = 24;
            // Colours are alike when no channel differs by more than 24: 100 and 124 are, 100 and
            // 125 aren't.
            return std::equal(a, a + 3, b, [](int one, int other) { return std::abs(one - other) <= Shade; });
        };
        const auto hasNear = [&](const Pixels& pixels, int x, int y, const unsigned char* colour) {
            bool isFound = false;
            forEachNear(x, y, [&](int column, int row) { isFound |= isAlike(colour, &pixels[3 * at(column, row)]); });
            return isFound;
        };
        std::vector<bool> differs(Size * Size);
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x) {
                const unsigned char *const a = &drawn[3 * at(x, y)], *const b = &expected[3 * at(x, y)];
                // A pixel differs only if its two colours aren't alike and at least one of them is
                // missing around this place in the other picture. A line that moved by one pixel
                // is found on both sides and doesn't count.
                differs[at(x, y)] = !isAlike(a, b) && !(hasNear(expected, x, y, a) && hasNear(drawn, x, y, b));
            }
        int count = 0;
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x) {
                int patch = 0;
                forEachNear(x, y, [&](int column, int row) { patch += differs[at(column, row)]; });
                // Counts the pixel only if its square of nine, itself included, has at least three
                // that differ. Single ones and pairs drop out.
                count += differs[at(x, y)] && patch > 2;
            }
        return count;
    }
    /// Takes out what the difference doesn't need.
    void Reduce(QRT3DBagRep& bag, const std::function<bool()>& differs)
    {
        // Tries to do without all children at once, then without halves, quarters and so on: 8
        // children are tried in steps of 8, 4, 2 and 1. What the difference needs is put back, and
        // the groups that remain are then reduced in the same way.
        for (int step = bag.GetChildren()->Size(); step > 0; step /= 2)
            for (int first = 0; first < bag.GetChildren()->Size();) {
                std::vector<QRTRep*> taken;
                for (int i = first; i < std::min(first + step, bag.GetChildren()->Size()); ++i)
                    taken.push_back((*bag.GetChildren())[i]);
                for (QRTRep* const child : taken)
                    bag.RemoveChild(*child);
                // The difference is still there without them, so they go for good, except those
                // that stand elsewhere too. The next children have moved up to first, which
                // therefore stays.
                if (differs()) {
                    for (QRTRep* const child : taken)
                        if (child->GetNbParents() == 0)
                            child->Destroy();
                    continue;
                }
                for (QRTRep* const child : taken)
                    bag.AddChild(*child);
                first += step;
            }
        for (QRTRep* const child : std::vector<QRTRep*>(bag.GetChildren()->begin(), bag.GetChildren()->end()))
            if (QRT3DBagRep* const inner = AsGroup(child))
                Reduce(*inner, differs);
    }

    /// Takes long: only for those who look at it.
    void Reduce(const std::function<bool()>& differs)
    {
        if (std::getenv("QRT_KEEP_PICTURES"))
            Reduce(*root, differs);
    }

    void ComparePictures(const View& view)
    {
        // The edited view is drawn first, while root is still in its viewpoint and nothing has
        // been swapped.
        const Pixels drawn = Draw(view.support), expected = DrawAnew(view);
        const int differences = CountDifferences(drawn, expected);
        if (differences > FewPixels) {
            // The pictures are kept before Reduce, which changes the scene for good.
            KeepPicture(drawn, Size, "edited");
            KeepPicture(expected, Size, "anew");
            Reduce([&] {
                // The scene changes between these frames as it does between edits, so the flag is
                // set as in DrawViews.
                view.support.SetUpdateSpritesMapsFlag(1);
                return CountDifferences(Draw(view.support), DrawAnew(view)) > FewPixels;
            });
            KeepPicture(Draw(view.support), Size, "reduced");
            KeepPicture(DrawAnew(view), Size, "reducedanew");
            puts(Describe(*root).c_str());
        }
        // Judges the count taken before reducing. The view has to be an element of views, since
        // its number comes from its address: 0 is the picture, 1 the window.
        EXPECT_LE(differences, FewPixels) << "view " << &view - views << ", mode " << view.support.GetViewMode();
    }

    /// The window, with parts in the colours of their places.
    class Seen
    {
    public:
        Seen(EditedScene& scene)
        {
            // Works on a copy of the window's support, so the window keeps its mode and its light.
            // Without light the colours arrive as they were given, which Read depends on.
            const View& view = scene.views[1];
            QRTSupport like(view.support);
            like.SetViewMode(QRTViewMode::AnyForm, 0);
            like.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
            like.DisableLighting(1);
            const QRT3DFilterBagRep& root = *scene.root;
            // The copy is made, and places filled, before DrawAnew takes root out of the
            // viewpoint.
            drawn = scene.DrawAnew(view, like, scene.CopyInColours(root, *new QRT3DFilterBagRep(root), {}, places));
        }
        int Read(int x, int y) const
        {
            const unsigned char* const pixel = &drawn[static_cast<std::size_t>(3 * (y * Size + x))];
            const int colour = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
            // Only multiples of 641 are places: 1,923 gives 3, 1,924 is Unclear. Mixed colours at
            // borders and the lines of edges are mostly sorted out in this way.
            return colour % ColourStep == 0 ? colour / ColourStep : Unclear;
        }

        std::string Tell(int place) const
        {
            // A search through all places, which is fine for messages. The background and Unclear
            // aren't in the map and are told as nothing.
            const auto known = std::ranges::find(places, place, &Places::value_type::second);
            return std::string(known != places.end() ? known->first.back()->IsA() : "nothing") + " " +
                   std::to_string(place);
        }

        Places places;
        Pixels drawn;
    };
    // The count is only of the clicks that could be judged, and isMissed measures the misses
    // against it.
    struct Clicks
    {
        int count = 0, missCount = 0;
        std::string misses;
    };
    Clicks Click()
    {
        const Seen seen(*this);
        // Ten columns and ten rows, at 5, 24 and so on up to 176. The border leaves room for the
        // square read around each point.
        constexpr int Border = 5, Step = 19;
        Clicks clicks;
        for (int y = Border; y < Size - Border; y += Step)
            for (int x = Border; x < Size - Border; x += Step) {
                const int place = seen.Read(x, y);
                bool isWithin = place != Unclear;
                // Reads the 5 × 5 pixels around the point, which must all show one place. For i =
                // 7 that is the pixel straight above, at x + 0, y - 1.
                for (int i = 0; i < 25; ++i) // else the click may meet a neighbour's edge
                    isWithin &= seen.Read(x + i % 5 - 2, y + i / 5 - 2) == place;
                if (!isWithin)
                    continue;
                const std::set<int> clicked = Pick(QRTPickSimple, x, y, 0.1f, seen.places);
                if (clicked.contains(Unclear))
                    continue;
                ++clicks.count;
                if (clicked == std::set<int>{place})
                    continue;
                ++clicks.missCount;
                clicks.misses += " (" + std::to_string(x) + ", " + std::to_string(y) + "): " + seen.Tell(place) +
                                 " is seen, " + seen.Tell(clicked.empty() ? 0 : *clicked.begin()) + " found";
            }
        return clicks;
    }
    /// What ends in a rectangle before the background, and isn't found there. What fills it needn't be.
    std::string FindMissed(int middleX, int middleY)
    {
        const Seen seen(*this);
        // The pixels read lie 5 within the rectangle that is picked: 50 × 50 of its 60 × 60.
        constexpr int Reach = 5; // of a marker, of which picks only know the place
        constexpr int Few = 4;
        std::map<int, int> ends;
        // Counts for each place the pixels whose left neighbour is background. A place needs four
        // of them to be expected among the hits, so stray pixels ask for nothing.
        for (int y = middleY - HalfSide + Reach; y < middleY + HalfSide - Reach; ++y)
            for (int x = middleX - HalfSide + Reach; x < middleX + HalfSide - Reach; ++x)
                ends[seen.Read(x, y)] += seen.Read(x - 1, y) == 0;
        const std::set<int> found = Pick(QRTPickNotOutside, middleX, middleY, HalfSide, seen.places);
        std::string missed;
        for (const auto& [way, place] : seen.places)
            if (ends[place] >= Few && !found.contains(place))
                missed += " " + seen.Tell(place);
        return missed;
    }
    /// Clicks and a rectangle in the window find what is seen there, while faces hide what lies behind them.
    void ComparePicks()
    {
        // The edits may have left a mode in which faces don't hide what is behind them, while Seen
        // draws shaded ones. The window keeps this mode until an edit chooses another.
        SetViewMode(views[1], QRTViewMode::Shading | QRTViewMode::Edges);
        const auto isMissed = [](const Clicks& clicks) { // of texts in one place either may be found
            // Allows one miss and one more for each 20 clicks: of 60 clicks 4 may miss, 5 are too
            // many.
            return clicks.missCount > 1 + clicks.count / 20;
        };
        const Clicks clicks = Click();
        EXPECT_FALSE(isMissed(clicks)) << "of " << clicks.count << " clicks" << clicks.misses;
        // From 30 to 169, so the rectangle of 60 × 60 stays within the picture.
        const int x = HalfSide + UpTo(Size - 2 * HalfSide - 1), y = HalfSide + UpTo(Size - 2 * HalfSide - 1);
        const std::string missed = FindMissed(x, y);
        EXPECT_EQ(missed, "") << "round " << x << ", " << y;
        if (!isMissed(clicks) && missed.empty())
            return;
        KeepPicture(Seen(*this).drawn, Size, "picked");
        // Reduces by the check that failed, and by the rectangle if both did. That one is tried
        // again at the same place.
        Reduce([&] { return missed.empty() ? isMissed(Click()) : !FindMissed(x, y).empty(); });
        KeepPicture(Seen(*this).drawn, Size, "reducedpicked");
        puts((Click().misses + FindMissed(x, y) + "\n" + Describe(*root)).c_str());
    }
    /// The places of the best hit, or of all hits of a rectangle. 0: nothing is there.
    std::set<int> Pick(QRTPickingStyle style, int x, int y, float halfSide, const Places& places)
    {
        QRTPickPathList hits;
        hits.SetMaxPickLimit(100000);
        // Aims at the middle of the pixel. Picks count y from the bottom, pixels from the top, so
        // row 0 becomes 199.5.
        window->Pick(style, static_cast<float>(x) + 0.5f, static_cast<float>(Size - y) - 0.5f, halfSide, halfSide,
                     hits);
        std::set<int> found;
        for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
            std::vector<const QRTRep*> way;
            auto place = places.end();
            // Lengthens the way by one step until it is a known place. A hit may lead further down
            // than places do, and what is below a body doesn't matter here. A path that meets no
            // known place counts as 0.
            while (place == places.end() && static_cast<int>(way.size()) < hit->Size()) {
                way.push_back((*hit)[static_cast<int>(way.size())]);
                place = places.find(way);
            }
            if (style != QRTPickSimple) {
                found.insert(place != places.end() ? place->second : 0);
                continue;
            }
            const bool isOverPicture = hit->Size() > 0 && !hit->GetZBuffer(); // in no order
            // A click only looks at the first hit and returns within the loop. A rectangle
            // collects the places of all its hits.
            return {isOverPicture ? Unclear : place != places.end() ? place->second : 0};
        }
        return found;
    }

    void Try(const Kind& kind, int editCount)
    {
        Fill(kind);
        if (GTEST_FLAG_GET(shuffle))
            editCount *= 5;
        std::string edits;
        // Stops at the first failure: later rounds would compare a scene that Reduce may have
        // taken apart.
        for (int i = 0; i < editCount && !HasFailure(); ++i) {
            // One to five edits before the views may draw. All names since the start are kept, as
            // a difference may come from an early one.
            for (int count = 1 + UpTo(4); count > 0; --count)
                edits += EditOnce() + ", ";
            DrawViews();
            constexpr int Often = 6;
            // Compares in rounds 5, 11, 17 and so on, counted from 0, so an editCount below 6
            // would check nothing. 18 rounds compare three times, or 15 times when shuffled.
            if (i % Often != Often - 1)
                continue;
            SCOPED_TRACE("after " + edits);
            for (const View& view : views)
                ComparePictures(view);
            ComparePicks();
        }
    }

    static constexpr unsigned Line = 1, Solid = 3;
    static constexpr const char* Text = "Hub 8";
    static constexpr int FewPixels = 10; ///< more is a part or a look
    // Places count from 1 and the background is 0, so -1 can't be mistaken for either.
    static constexpr int ColourStep = 641, Unclear = -1, HalfSide = 30;
    std::mt19937 random;
    // The order of these members matters: picture is made from image and camera, and views refers
    // to all of them.
    const QRTRef<QRTViz3DWebViewer> window = QRTMake<QRTViz3DWebViewer>("Edited", Size, Size);
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    const QRTRef<QRT3DViewpoint> camera = QRTMake<QRT3DViewpoint>();
    const QRTRef<QRTSupport> picture = MakePicture();
    // Seen, ComparePicks and the highlights are about the window, which has to stay second.
    View views[2] = {{*camera, *picture}, {*window->GetMain3DViewpoint(), *window->GetSupport()}};
    QRT3DFilterBagRep* root = nullptr;
    bool isClosed = false, isFewParts = true;
    int mostBags = 0;
    int rarity = 1; ///< of parts with a body of their own: one in so many
    const QRTRef<QRTVisClippingFilter> section =
        QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(0, nullptr, nullptr, nullptr));
    const QRTRef<QRTVisLayerFilter> layers = QRTRef<QRTVisLayerFilter>::Take(
        QRTVisLayerFilter::Create(std::vector<unsigned char>(1024, 1).data(), QRTLayersReplace));
    // Owned here until EndHighlight. They may outlive the parts that they name, but not root.
    std::vector<QRTVizBasePathElementRep*> highlights;
    // Not in any view. Edits also lay bags aside here, behind the four bodies.
    QRT3DBagRep* const shelf = new QRT3DBagRep; // holds what parts share
    // Held by the shelf, and valid from Fill until End.
    QRTSurfacicRep* often[4] = {};
};

} // namespace

TEST_F(EditedScene, LooksAsANewOneWhereItIsSmall)
{
    constexpr int SceneCount = 5;
    for (unsigned scene = 0; scene < SceneCount; ++scene) {
        SCOPED_TRACE(scene);
        Seed(scene);
        // Scenes of 20, 40, 80, 160 and 320 parts, of which the first, third and fifth are closed
        // and cut. Only the first three have fewer than 100 parts and may be drawn with exact
        // lines.
        Try({.partCount = 20 << scene, .isFlat = false, .isClosed = scene % 2 == 0}, 18);
        if (HasFailure())
            return;
        // Makes room for the next Fill. After a failure the destructor does this.
        End();
    }
}

TEST_F(EditedScene, LooksAsANewOneWhereItIsLarge)
{
    for (const bool isFlat : {true, false}) {
        SCOPED_TRACE(isFlat);
        Seed(isFlat);
        // The flat scene is made of sheets without a section, the nested one of plates with one.
        // Six rounds are just enough for one comparison.
        Try({.partCount = 6000, .isFlat = isFlat, .isClosed = !isFlat}, 6);
        if (HasFailure())
            return;
        End();
    }
}
