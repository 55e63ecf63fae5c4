/*
 * Builds scenes of many parts from a smaller stock of shared shapes, for benchmarks to draw and
 * cut. A maker turns sizes or a triangle count into a rep; the constructor puts these reps on a
 * shelf, hangs them in part bags and nests those under the root as the kind asks. The random
 * numbers come from one generator with a fixed seed, so one more or one fewer draw changes the
 * scene from there on. The camera takes its place from the root's bounding sphere, so the parts
 * must hang there first. While a section is on, a filter bag stands between view and root.
 */
#pragma once

#include "clipping/QRTVisClippingFilter.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

inline QRTGraphicAttributeSet GetLook(unsigned type, unsigned color)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(color);
    return look;
}

/// Of 12 triangles, with loops of edges.
struct Box
{
    // Each side gets four vertices of its own, 24 in all, because the sides that meet at a corner
    // need different normals there. Bit 0 of the corner number picks the end along the next axis
    // and bit 1 the end along the one after it: corner 2 of a side across x lies at -y and +z.
    Box(float width, float height, float depth) : half{width / 2, height / 2, depth / 2}
    {
        std::vector<float> places, normals;
        std::vector<int> triangles;
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {-1.f, 1.f}) {
                // Counts floats, not vertices, and so do the indices made from it. The second side
                // starts at 12, and its corner 3 is 12 + 9 = 21.
                const int first = static_cast<int>(places.size());
                for (int corner = 0; corner < 4; ++corner) {
                    float place[3], normal[3] = {};
                    place[axis] = side * half[axis];
                    place[(axis + 1) % 3] = (corner & 1 ? 1 : -1) * half[(axis + 1) % 3];
                    place[(axis + 2) % 3] = (corner & 2 ? 1 : -1) * half[(axis + 2) % 3];
                    normal[axis] = side;
                    places.insert(places.end(), place, place + 3);
                    normals.insert(normals.end(), normal, normal + 3);
                }
                for (const int corner : {0, 1, 2, 2, 1, 3})
                    triangles.push_back(first + 3 * corner);
                // The line goes round by corners 0, 1, 3, 2 and back to 0; in plain order it would
                // cross the side along its diagonals. Just the two sides across x get a loop.
                if (axis == 0)
                    loops.push_back({first, first + 3, first + 9, first + 6, first});
            }
        face =
            new QRT3DFaceGP(places.data(), static_cast<int>(places.size()), normals.data(),
                            static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                            nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
    }
    // The loop holds indices into the vertices of this box's face, so the edge belongs in the same
    // rep as that face. There are two loops, so i is 0 or 1.
    QRT3DEdgeGP* MakeEdge(std::size_t i)
    {
        return new QRT3DEdgeGP(face, nullptr, loops[i].data(), static_cast<int>(loops[i].size()));
    }
    // The radius is half the diagonal: 0.5 by 0.5 by 1 gives the root of 0.0625 + 0.0625 + 0.25,
    // about 0.61.
    QRT3DBoundingSphere GetSphere() const { return {{0, 0, 0}, std::hypot(half[0], half[1], half[2]), 0}; }

    const float half[3];
    // The box doesn't delete it. Whoever makes a box has to hand the face on.
    QRT3DFaceGP* face;
    std::vector<std::vector<int>> loops;
};

inline QRT3DCustomRep* MakeShape(float width, float height)
{
    Box box(width, height, 1);
    // The face goes in first, with the look that Assembly::MakeFaces later replaces as number 0.
    // The rims come after it.
    auto* const rep = new QRT3DCustomRep(box.face, GetLook(QRTGraphicAttributeSet::SolidType, 10));
    for (std::size_t i = 0; i < box.loops.size(); ++i)
        rep->AddGP(box.MakeEdge(i), GetLook(QRTGraphicAttributeSet::LineType, 248));
    rep->SetBoundingElement(box.GetSphere());
    return rep;
}

/// With two coarser levels of detail. Where they come differs from body to body.
inline QRTSurfacicRep* MakeBody(float width, float height)
{
    Box box(width, height, 1);
    QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
    // Makes a new look at each call, as the face and the levels are handed theirs by pointer.
    const auto makeLook = [] { return new QRTGraphicAttributeSet(GetLook(QRTGraphicAttributeSet::SolidType, 10)); };
    body->AddGeomFace(box.face, makeLook());
    for (std::size_t i = 0; i < box.loops.size(); ++i)
        body->AddGeomEdge(box.MakeEdge(i));
    body->SetGeomEdgesAttribut(GetLook(QRTGraphicAttributeSet::LineType, 248));
    body->SetBoundingElement(box.GetSphere());
    // The levels are boxes 0.9 and 0.8 deep instead of 1, without edges. The last argument grows
    // with the level and the front: 0.25 and 0.5 for a body of 0.5 by 0.5.
    for (const float level : {1.f, 2.f})
        body->AddLOD(Box(width, height, 1 - 0.1f * level).face, makeLook(), level * width * height);
    return body;
}

/// The same box over one vertex buffer.
inline QRTVizVertexBufferRep* MakePackedBody(float width, float height)
{
    // The bits of a corner number give its end along x, y and z: 5 is 1 + 4, so it lies at +x, -y
    // and +z. Eight corners do for six sides, since a normal belongs to a whole strip here. The
    // rows of Normals must therefore stay in the order of these strips.
    constexpr std::uint8_t Corners[6][4] = {{0, 2, 1, 3}, {4, 5, 6, 7}, {0, 1, 4, 5},
                                            {2, 6, 3, 7}, {0, 4, 2, 6}, {1, 3, 5, 7}}; // strips
    constexpr float Normals[6][3] = {{0, 0, -1}, {0, 0, 1}, {0, -1, 0}, {0, 1, 0}, {-1, 0, 0}, {1, 0, 0}};
    constexpr std::uint8_t Loops[2][5] = {{0, 2, 6, 4, 0}, {1, 3, 7, 5, 1}};
    constexpr unsigned Length = 4;
    float places[24];
    for (int i = 0; i < 8; ++i) {
        places[3 * i] = (i & 1 ? 0.5f : -0.5f) * width;
        places[3 * i + 1] = (i & 2 ? 0.5f : -0.5f) * height;
        places[3 * i + 2] = i & 4 ? 0.5f : -0.5f;
    }
    auto** const faces = new QRTVizPrimitive*[6];
    for (int i = 0; i < 6; ++i)
        faces[i] = new QRTViz3DFace(nullptr, 0, Corners[i], 1, &Length, nullptr, 0, nullptr, 0, Normals[i], 1);
    auto** const edges = new QRTVizPrimitive*[2];
    for (int i = 0; i < 2; ++i)
        edges[i] = new QRTViz3DEdge(Loops[i], 5, 0, 1, 1, 1, 0);
    const QRTGraphicAttributeSet faceLook = GetLook(QRTGraphicAttributeSet::SolidType, 10),
                                 edgeLook = GetLook(QRTGraphicAttributeSet::LineType, 248);
    auto** const sets = new QRTVizPrimitiveSet*[2];
    sets[0] = new QRTVizSimplePrimitiveSet(6, faces, &faceLook, QRTVizFaces, 0);
    sets[1] = new QRTVizSimplePrimitiveSet(2, edges, &edgeLook, QRTVizEdges, 0);
    auto* const buffer = new QRTVizOptimizedVertexBuffer(8, 0, places, nullptr, nullptr, 0, nullptr, nullptr);
    QRTVizVertexBufferRep* const rep = QRTVizVertexBufferRep::CreateRep(buffer, 2, sets);
    // Drops this function's own reference, and not before CreateRep has been handed the buffer.
    buffer->Release();
    rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, std::hypot(width, height, 1.f) / 2, 0));
    return rep;
}

/// With its two rims.
inline QRT3DCustomRep* MakeTube(int triangleCount)
{
    constexpr float Turn = 6.2831853f;
    // A ring has two triangles for each side, so 10,000 triangles give 50 sides and 100 rings. The
    // lower bounds keep small counts a tube: 10 triangles give 5 sides and one ring. Division
    // rounds down, so the result can fall somewhat short of the count.
    const int sides = std::max(5, static_cast<int>(std::sqrt(triangleCount / 4.f))),
              rings = std::max(1, triangleCount / 2 / sides);
    std::vector<float> places, normals;
    std::vector<int> triangles, rims[2];
    // Goes row by row from z = -0.5 to 0.5, with one row more than there are rings. A row doesn't
    // repeat its first vertex at the seam.
    for (int i = 0; i < sides * (rings + 1); ++i) {
        const float angle = Turn * static_cast<float>(i % sides) / static_cast<float>(sides), x = std::cos(angle),
                    y = std::sin(angle);
        places.insert(places.end(),
                      {0.4f * x, 0.4f * y, static_cast<float>(i / sides) / static_cast<float>(rings) - 0.5f});
        normals.insert(normals.end(), {x, y, 0});
    }
    for (int i = 0; i < sides * rings; ++i) {
        // The last vertex of a row joins the first of the same row, not of the next one. With 5
        // sides, 9 is followed by 5.
        const int next = i % sides + 1 < sides ? i + 1 : i + 1 - sides;
        for (const int corner : {i, next, i + sides, i + sides, next, next + sides})
            triangles.push_back(3 * corner);
    }
    // Runs one step past the last side, where the remainder brings back the first vertex and
    // closes the rim.
    for (int i = 0; i <= sides; ++i) {
        rims[0].push_back(3 * (i % sides));
        rims[1].push_back(3 * (i % sides + sides * rings));
    }
    auto* const face =
        new QRT3DFaceGP(places.data(), static_cast<int>(places.size()), normals.data(),
                        static_cast<int>(normals.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
                        nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
    auto* const rep = new QRT3DCustomRep(face, GetLook(QRTGraphicAttributeSet::SolidType, 10));
    for (std::vector<int>& rim : rims)
        rep->AddGP(new QRT3DEdgeGP(face, nullptr, rim.data(), static_cast<int>(rim.size())),
                   GetLook(QRTGraphicAttributeSet::LineType, 248));
    // The farthest points are the rims, at the root of 0.16 + 0.25, about 0.64, whatever the
    // triangle count.
    rep->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 0.65f, 0));
    return rep;
}

/// A cube of parts before the eye. Even ones stand in three levels of bags, the deepest with a hundred parts.
class Assembly
{
public:
    // Decides both who makes the shapes and how the parts are nested. Simple and the two kinds of
    // bodies share the even nesting.
    enum Kind {
        Simple,
        Bodies,
        PackedBodies, ///< of shapes
        Uneven,       ///< bags of two to twenty things, ten deep, many in several places; up to 10,000 triangles a part
        Chains,       ///< of 200 bags in each other, each with a part
        OneBody       ///< of so many triangles
    };

    // Needs at least one shape, because parts choose theirs by a remainder of that count. The even
    // nesting rounds the part count down to whole groups of 10,000, so 25,000 become 20,000;
    // Chains rounds it down to whole chains of 200. With OneBody the first number counts
    // triangles.
    Assembly(int partCount, int shapeCount, Kind kind = Simple)
    {
        constexpr int InBag = 100, MaterialCount = 300, LayerCount = 1000;
        std::vector<QRTGraphicMaterial*> materials;
        for (int i = 0; i < MaterialCount; ++i) {
            const float share = static_cast<float>(i) / MaterialCount, colour[] = {share, 1 - share, 0.5f};
            materials.push_back(new QRTGraphicMaterial(colour, colour, colour, 0.5f, 0.4f, 0.7f, share, 0, 0));
            materials.back()->SetMaterialPropertiesActivation(i % 2);
        }
        for (int i = 0; i < shapeCount; ++i) {
            // There are a hundred sizes, from 0.5 to 0.59 each way, and then they repeat: shapes
            // 37 and 137 are both 0.57 wide and 0.53 high.
            const float width = 0.5f + 0.01f * static_cast<float>(i % 10),
                        height = 0.5f + 0.01f * static_cast<float>(i / 10 % 10);
            // Uneven raises the triangle count by equal factors from 10 to just under 10,000: of
            // 100 tubes, number 50 is asked for about 316.
            if (kind == OneBody) {
                shapes.push_back(MakeTube(partCount));
                // The triangle count has been used, so from here it means one part. The shape
                // count of 1 also ends this loop.
                partCount = shapeCount = 1;
            } else if (kind == Uneven)
                shapes.push_back(
                    MakeTube(static_cast<int>(std::pow(10, 1 + 3.f * static_cast<float>(i) / shapeCount))));
            else if (kind == Simple || kind == Chains)
                shapes.push_back(MakeShape(width, height));
            else if (kind == Bodies)
                bodies.push_back(MakeBody(width, height));
            else
                bodies.push_back(MakePackedBody(width, height));
            // One list stays empty for any given kind, which tells where the new shape went. The
            // shelf takes it even if no part will pick it, so the destructor can reach it.
            shelf->AddChild(bodies.empty() ? static_cast<QRT3DRep&>(*shapes.back()) : *bodies.back());
        }
        std::mt19937 random(1);
        int number = 0;
        // The shape may be shared, so colour, material, layer and place are set on a bag that
        // belongs to this part alone.
        const auto makePart = [&] {
            auto* const part = new QRT3DBagRep;
            // With enough shapes part n gets shape n, and no two parts share one.
            const std::size_t shape = shapeCount < partCount ? random() % static_cast<unsigned>(shapeCount)
                                                             : static_cast<std::size_t>(number);
            part->AddChild(bodies.empty() ? static_cast<QRT3DRep&>(*shapes[shape]) : *bodies[shape]);
            part->SetColor(QRTGraphicAttributeSet::DirectColor);
            part->SetColorRGBA(MakeColour(random()), MakeColour(random()), MakeColour(random()), 255);
            part->SetInheritanceMode(QRTInheritance::Colors);
            part->SetGraphicMaterial(materials[random() % MaterialCount]);
            part->SetMaterialInheritance(1);
            part->SetLayerNumber(static_cast<int>(random() % LayerCount));
            part->SetNamingContext(1);
            // Gives the place within a hundred, as the bags above add theirs. Chains and
            // MakeUneven replace this matrix afterwards.
            part->SetMatrix(QRT4x4Matrix(GetPlace(number % InBag)));
            ++number;
            parts.push_back(part);
            return part;
        };
        if (kind == OneBody)
            root->AddChild(*makePart());
        if (kind == Uneven)
            root->AddChild(*MakeUneven(partCount, makePart, random));
        // Zero skips the even nesting below for the kinds that nest in their own way.
        const int evenCount = kind == Uneven || kind == Chains || kind == OneBody ? 0 : partCount;
        for (int group = 0; kind == Chains && group < partCount / ChainLength; ++group) {
            // The first bag of a chain stands in a grid 30 wide; each later one lies 2 further
            // along z than the bag it hangs in. Chain 31 starts at (2, 2, 0), and its last bag is
            // at z = 398.
            QRT3DBagRep* outer = root;
            for (int i = 0; i < ChainLength; ++i) {
                auto* const inner = new QRT3DBagRep;
                const QRTMathVectorf step(0, 0, 2);
                inner->SetMatrix(
                    QRT4x4Matrix(i ? step : QRTMathVectorf(static_cast<float>(group % 30), group / 30, 0) * 2));
                outer->AddChild(*inner);
                inner->AddChild(*makePart());
                parts.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0.1f, 0, 0)));
                outer = inner;
            }
        }
        // GetPlace takes a number apart by hundreds, so the matrices of group, bag and part add up
        // to the place of the part's full number.
        for (int group = 0; group < evenCount / InBag / InBag; ++group) {
            auto* const outer = new QRT3DBagRep;
            outer->SetMatrix(QRT4x4Matrix(GetPlace(group * InBag * InBag)));
            for (int i = 0; i < InBag; ++i) {
                auto* const inner = new QRT3DBagRep;
                inner->SetMatrix(QRT4x4Matrix(GetPlace(i * InBag)));
                for (int k = 0; k < InBag; ++k)
                    inner->AddChild(*makePart());
                outer->AddChild(*inner);
            }
            root->AddChild(*outer);
        }
        view.SetMain3DViewpoint(1);
        view.AddRep(root);
        views.Append(&view);
        Look(1);
    }
    // A copy would destroy the same bags a second time, and its views would still point to the
    // first one's view.
    Assembly(const Assembly&) = delete;
    Assembly& operator=(const Assembly&) = delete;
    ~Assembly()
    {
        // Brings the root back directly under the view, where the next line takes it out. Without
        // a section it returns at once.
        SetSection(false);
        view.RemoveRep(root);
        // A housing that is switched off hangs in no bag, so ending the root wouldn't reach it.
        if (housing)
            SetHousing(true); // and it ends with the others
        root->Destroy();
        cuttable->Destroy();
        shelf->Destroy();
    }

    /// From outside, with this part of the scene's width in the picture.
    void Look(float share, float angle = 0.4f)
    {
        const QRT3DBoundingSphere all = root->GetBoundingElement();
        const float distance = 4 * all.GetRadius();
        // At angle 0 the eye looks along -y and somewhat down; a growing angle turns it towards
        // -x.
        const QRTMathVectorf sight(-std::sin(angle), -std::cos(angle), -0.3f);
        const QRTMathDirectionf direction(sight.x, sight.y, sight.z);
        view.Set(all.GetCenter() - QRTMathVectorf(direction.x, direction.y, direction.z) * distance, direction,
                 QRTMathDirectionf(0, 0, 1));
        // Share 1 gives about 16.7 degrees. From four radii away, a tangent of 0.3 reaches 1.2
        // radii, a little more than the sphere.
        view.SetAngle(std::atan(share * 0.3f) * 180 / 3.14159f);
        view.SetFocus(distance);
    }

    QRT3DBagRep* const root = new QRT3DBagRep;
    /// Of glass, or solid.
    void MakeFaces(bool ofGlass)
    {
        QRTGraphicAttributeSet look = GetLook(QRTGraphicAttributeSet::SolidType, 10);
        look.SetTransparentMode(ofGlass);
        // Parts share these shapes, so one change here shows in each part that holds the shape.
        // Bodies keep their look.
        for (QRT3DCustomRep* shape : shapes)
            shape->SetAttribut(0, look);
    }

    /// A closed box round all parts.
    void SetHousing(bool isOn)
    {
        // Built at the first call, even one that switches it off. The size comes from GetPlace,
        // not from the parts' matrices, so it suits the even nesting. For 10,000 parts the last
        // places are 48, 38 and 38, which gives a box of 50 by 40 by 40 that starts at -1.
        if (!housing) {
            QRTMathVectorf size;
            for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
                const QRTMathVectorf place = GetPlace(i);
                size = {std::max(size.x, place.x), std::max(size.y, place.y), std::max(size.z, place.z)};
            }
            constexpr float Gap = 2;
            housing = new QRT3DBagRep;
            housing->AddChild(*MakeShape(1, 1));
            housing->SetMatrix(
                QRT4x4Matrix({size.x + Gap, 0, 0}, {0, size.y + Gap, 0}, {0, 0, size.z + Gap}, size / 2));
        }
        // Taken out in either case, so that switching it on twice doesn't hang it there twice.
        root->RemoveChild(*housing);
        if (isOn)
            root->AddChild(*housing);
    }

    /// By a plane that stands askew, through the middle. It keeps what lies before it.
    void SetSection(bool isOn)
    {
        // Asking for a section that is already on leaves its plane where MoveSection has put it.
        if (isOn == static_cast<bool>(cut))
            return;
        if (!isOn) {
            // The filter must leave the bag before cut lets go of it, and the root must leave the
            // bag before the view takes it directly.
            cuttable->RemoveFilter(cut.Get());
            cuttable->RemoveChild(*root);
            view.RemoveRep(cuttable);
            view.AddRep(root);
            cut = nullptr;
            return;
        }
        const QRTMathPointf middle = root->GetBoundingElement().GetCenter();
        constexpr int Unused = 0;
        cut = QRTRef<QRTVisClippingFilter>::Take(
            QRTVisClippingFilter::Create(1, middle.Data(), SectionNormal.Data(), &Unused));
        cuttable->AddFilter(cut.Get());
        // The root leaves the view before it returns inside the cuttable bag, so the view doesn't
        // hold it twice.
        view.RemoveRep(root);
        cuttable->AddChild(*root);
        view.AddRep(cuttable);
    }
    // Needs a section, as cut is used without a test. Share 0 is the middle, and a positive share
    // moves the plane along SectionNormal, mostly towards -y.
    void MoveSection(float share) ///< of the radius, from there on
    {
        const QRT3DBoundingSphere all = root->GetBoundingElement();
        const QRTMathPointf place = all.GetCenter() + SectionNormal * (share * all.GetRadius());
        constexpr int Unused = 0;
        cut->SetClippingPlane(1, place.Data(), SectionNormal.Data(), &Unused);
    }

    std::vector<QRT3DCustomRep*> shapes;
    std::vector<QRT3DRep*> bodies; // in their place
    // In the order they were made. An uneven assembly can hold fewer than were asked for, since a
    // bag in several places counts its parts at each.
    std::vector<QRT3DBagRep*> parts;
    QRT3DBagRep* const shelf = new QRT3DBagRep; // holds the shapes that no part shows
    QRT3DBagRep* housing = nullptr;
    QRT3DFilterBagRep* const cuttable = new QRT3DFilterBagRep; // round the root, while there is a section
    // Also tells whether there is a section.
    QRTRef<QRTVisClippingFilter> cut;
    QRT3DViewpoint view;
    list<QRTViewpoint> views;

private:
    static constexpr int ChainLength = 200;
    static inline const QRTMathVectorf SectionNormal{0.1f, -0.99f, 0.05f};

    struct Known
    {
        QRT3DBagRep* bag;
        int partCount, depth;
    };

    // Fills a new bag with children until they account for partCount parts, and calls itself for
    // those with more than one. MakePart is copied at each level, but it captures by reference, so
    // the numbering of parts goes on across them.
    template <class MakePart>
    QRT3DBagRep* MakeUneven(int partCount, MakePart makePart, std::mt19937& random, int depth = 10)
    {
        auto* const bag = new QRT3DBagRep;
        const auto upTo = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
        // Room grows with the number of parts: 1000 of them spread over a cube 20 wide, from -10
        // to 10.
        const float size = 2 * std::cbrt(static_cast<float>(partCount));
        const int width = 2 + upTo(18);
        for (int left = partCount; left > 0;) {
            // The counts average about partCount / width, so a bag gets roughly width children. At
            // depth 1 each child is a single part, however many are left, which ends the
            // recursion.
            int count = depth > 1 ? std::min(left, 1 + upTo(2 * partCount / width)) : 1;
            auto* child = static_cast<QRT3DBagRep*>(nullptr);
            const Known again = _known.empty() ? Known{} : _known[random() % _known.size()];
            // The bag used again goes into a new one, because the matrix set below would otherwise
            // move it in its other places too. That costs one level, so its own depth must be at
            // least two less than this one. It may not hold more parts than are left, or left
            // would fall below zero.
            if (count > 1 && again.bag && again.depth + 1 < depth && again.partCount <= left &&
                4 * again.partCount > count) {
                child = new QRT3DBagRep;
                child->AddChild(*again.bag);
                count = again.partCount;
            } else if (count > 1) {
                child = MakeUneven(count, makePart, random, depth - 1);
                // About one in three is kept for reuse, and not until it is complete, so a bag
                // can't end up inside itself.
                if (upTo(2) == 0)
                    _known.push_back({child, count, depth - 1});
            } else {
                child = makePart();
            }
            const auto along = [&] { return size * (static_cast<float>(upTo(1000)) / 1000 - 0.5f); };
            child->SetMatrix(QRT4x4Matrix(QRTMathVectorf(along(), along(), along())));
            bag->AddChild(*child);
            left -= count;
        }
        return bag;
    }
    std::vector<Known> _known; // may stand in other places, too

    static int MakeColour(unsigned random) { return static_cast<int>(random % 256); }
    /// What hangs together lies together: each level of bags is a box of boxes, 5 by 5 by 4, turned each time.
    static QRTMathVectorf GetPlace(int number)
    {
        // 12345 splits into part 45, inner 23 and outer 1. Then x = 0 + 15 + 25, y = 4 + 0 + 0 and
        // z = 1 + 4 + 0, which gives (80, 8, 10) at a spacing of 2. A million parts fill a cube of
        // 100 each way.
        const int part = number % 100, inner = number / 100 % 100, outer = number / 10000;
        const int x = part % 5 + 5 * (inner % 5) + 25 * (outer % 4);
        const int y = part / 5 % 5 + 5 * (inner / 5 % 4) + 20 * (outer / 4 % 5);
        const int z = part / 25 + 4 * (inner / 20) + 20 * (outer / 20);
        return {2 * static_cast<float>(x), 2 * static_cast<float>(y), 2 * static_cast<float>(z)};
    }
};
