/*
 * Builds parts, pipes, dimensions and a brushed texture as ready reps for a 3D scene. MakePart
 * takes an outline, such as one from GetCircle or GetGear, and gathers triangles in a Mesh, which
 * hands them over as one face, while the edges become lines. MakePipe and MakeDimension compute
 * their points themselves and leave the bounding sphere to SetBounds. Place then puts a part
 * elsewhere through a bag. The calls share no state.
 */
#include "parts.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

namespace {

constexpr float Turn = 2 * std::numbers::pi_v<float>;

/// Collects triangles with a normal at each corner.
class Mesh
{
public:
    struct Corner
    {
        QRTMathPointf point;
        QRTMathVectorf normal;
    };
    void AddQuad(const Corner& a, const Corner& b, const Corner& c, const Corner& d)
    {
        // An index counts floats, not corners: the second quad starts at 12 and its triangles are
        // 12, 15, 18 and 12, 18, 21. Quads share no corners, since neighbors may need different
        // normals there.
        const int first = static_cast<int>(_vertices.size());
        for (const Corner* corner : {&a, &b, &c, &d}) {
            _vertices.insert(_vertices.end(), {corner->point.x, corner->point.y, corner->point.z});
            _normals.insert(_normals.end(), {corner->normal.x, corner->normal.y, corner->normal.z});
        }
        for (const int corner : {0, 1, 2, 0, 2, 3})
            _triangles.push_back(first + 3 * corner);
    }
    QRT3DFaceGP* MakeFace() const
    {
        const int floats = static_cast<int>(_vertices.size());
        constexpr char Copy = 1 | 4;
        return new QRT3DFaceGP(_vertices.data(), floats, _normals.data(), floats, _triangles.data(),
                               static_cast<int>(_triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, Copy);
    }

private:
    std::vector<float> _vertices, _normals;
    std::vector<int> _triangles;
};

QRTGraphicAttributeSet GetLook(unsigned type, Color color)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(color.red, color.green, color.blue, color.alpha);
    look.SetTransparentMode(color.alpha < 255);
    return look;
}

constexpr auto Line = QRTGraphicAttributeSet::LineType, Solid = QRTGraphicAttributeSet::SolidType;
constexpr Color Ink{25, 30, 40};

/// Custom reps never measure what they hold: without a bounding element they would count as being everywhere.
void SetBounds(QRT3DCustomRep& part, const std::vector<QRTMathPointf>& points, float margin)
{
    // The center is the mean of the points, not that of the smallest sphere, but the radius
    // reaches the farthest one, so all lie inside. Points at x 0, 0 and 9 give center 3 and radius
    // 6, plus the margin.
    QRTMathVectorf middle;
    for (const QRTMathPointf& point : points)
        middle += QRTMathVectorf(point) / static_cast<float>(points.size());
    float radius = 0;
    for (const QRTMathPointf& point : points)
        radius = std::max(radius, (QRTMathVectorf(point) - middle).Length());
    part.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(middle.x, middle.y, middle.z), radius + margin, 0));
}

QRTMathVectorf GetUnit(const QRTMathVectorf& vector)
{
    // The vector must not be zero, so neighboring points of a pipe and the two ends of a dimension
    // must differ.
    return vector / vector.Length();
}

QRTMathVectorf GetUnit(float x, float y)
{
    const float length = std::hypot(x, y);
    return {x / length, y / length, 0};
}

} // namespace

std::vector<QRTMathPoint2Df> GetCircle(float radius, int points)
{
    std::vector<QRTMathPoint2Df> circle;
    for (int i = 0; i < points; ++i)
        circle.push_back({radius * std::cos(i * Turn / points), radius * std::sin(i * Turn / points)});
    return circle;
}

std::vector<QRTMathPoint2Df> GetGear(int teeth, float pitchRadius, float toothHeight)
{
    // Where a tooth begins, rises, falls and ends, in parts of its pitch.
    constexpr struct
    {
        float place, height;
    } corners[] = {{0, -0.5f}, {0.25f, -0.5f}, {0.36f, 0}, {0.46f, 0.5f}, {0.7f, 0.5f}, {0.8f, 0}, {0.91f, -0.5f}};
    std::vector<QRTMathPoint2Df> gear;
    for (int tooth = 0; tooth < teeth; ++tooth)
        for (const auto& corner : corners) {
            // With 20 teeth a pitch is 18 degrees, so the corner at 0.25 of tooth 1 lies at 1.25 *
            // 18 = 22.5 degrees. Pitch radius 40 and tooth height 4 put the roots at 38 and the
            // tips at 42.
            const float angle = (tooth + corner.place) * Turn / teeth,
                        radius = pitchRadius + corner.height * toothHeight;
            gear.push_back({radius * std::cos(angle), radius * std::sin(angle)});
        }
    return gear;
}

QRT3DCustomRep* MakePart(const Profile& profile, Color color)
{
    const std::vector<QRTMathPoint2Df>& outline = profile.outline;
    const auto count = outline.size();
    const QRTMathVectorf up(0, 0, 1), down(0, 0, -1);
    Mesh mesh;
    std::vector<float> edges;
    const auto addEdge = [&](const QRTMathPointf& a, const QRTMathPointf& b) {
        edges.insert(edges.end(), {a.x, a.y, a.z, b.x, b.y, b.z});
    };
    float reach = 0;
    // Each step builds the slice between two outline points, and the modulo closes the ring. A ray
    // from the axis may meet the outline only once, and no point may lie on the axis, since the
    // hole's rim is found along that ray.
    for (std::size_t i = 0; i < count; ++i) {
        const QRTMathPoint2Df a = outline[i], b = outline[(i + 1) % count];
        reach = std::max(reach, std::hypot(a.x, a.y));
        const auto at = [](const QRTMathPoint2Df& p, float z) { return QRTMathPointf(p.x, p.y, z); };
        const auto inHole = [&](const QRTMathPoint2Df& p) {
            const QRTMathVectorf out = GetUnit(p.x, p.y);
            return QRTMathPoint2Df{out.x * profile.hole, out.y * profile.hole};
        };
        // Without a hole both fall on the axis, and the quads of top and bottom shrink to one
        // triangle, their second having no area.
        const QRTMathPoint2Df c = inHole(a), d = inHole(b);
        const QRTMathPointf aTop = at(a, profile.top), bTop = at(b, profile.top), aBottom = at(a, profile.bottom),
                            bBottom = at(b, profile.bottom);

        // The way from a to b turned clockwise points outwards only because the outline runs
        // counter-clockwise: (1, 0) to (0, 1) gives (1, 1), cut to length 1. A smooth outline
        // takes the direction from the axis, so neighboring quads share normals and show no
        // crease.
        const QRTMathVectorf side = GetUnit(b.y - a.y, a.x - b.x);
        const QRTMathVectorf aOut = profile.isSmooth ? GetUnit(a.x, a.y) : side,
                             bOut = profile.isSmooth ? GetUnit(b.x, b.y) : side;
        mesh.AddQuad({aBottom, aOut}, {bBottom, bOut}, {bTop, bOut}, {aTop, aOut});
        mesh.AddQuad({aTop, up}, {bTop, up}, {at(d, profile.top), up}, {at(c, profile.top), up});
        // Here b comes before a, so that the corners run counter-clockwise seen from below, as the
        // top's do from above.
        mesh.AddQuad({bBottom, down}, {aBottom, down}, {at(c, profile.bottom), down}, {at(d, profile.bottom), down});
        addEdge(aTop, bTop);
        addEdge(aBottom, bBottom);
        if (!profile.isSmooth)
            addEdge(aBottom, aTop);
        if (profile.hole > 0) {
            const QRTMathVectorf cIn = GetUnit(-a.x, -a.y), dIn = GetUnit(-b.x, -b.y);
            mesh.AddQuad({at(d, profile.bottom), dIn}, {at(c, profile.bottom), cIn}, {at(c, profile.top), cIn},
                         {at(d, profile.top), dIn});
            addEdge(at(c, profile.top), at(d, profile.top));
            addEdge(at(c, profile.bottom), at(d, profile.bottom));
        }
    }

    const QRTGraphicAttributeSet look = GetLook(Solid, color);
    auto* const part = new QRT3DCustomRep(mesh.MakeFace(), look);
    part->AddGP(new QRT3DLineGP(edges.data(), static_cast<int>(edges.size() / 3), 1, QRT3DLineGP::Segments),
                GetLook(Line, Ink));
    part->SetGraphicAttributeSet(look);
    // The sphere sits on the axis at half height and reaches the rims of both faces: reach 40 with
    // bottom 0 and top 60 gives center 30 and radius 50.
    const float middle = (profile.top + profile.bottom) / 2;
    part->SetBoundingElement(
        QRT3DBoundingSphere(QRTMathPointf(0, 0, middle), std::hypot(reach, profile.top - middle), 0));
    return part;
}

QRT3DCustomRep* MakePipe(const std::vector<QRTMathPointf>& corners, float radius, float bend, Color color)
{
    constexpr int BendSteps = 12, RingPoints = 24;
    // Needs two corners or more and a bend above 0, or the points of a bend would coincide and
    // give no direction. Each straight must have room for the bends at its ends. Four corners make
    // 1 + 2 * 13 + 1 = 28 points.
    std::vector<QRTMathPointf> spine{corners.front()};
    for (std::size_t i = 1; i + 1 < corners.size(); ++i) {
        const QRTMathPointf corner = corners[i];
        const QRTMathVectorf back = GetUnit(corners[i - 1] - corner) * bend,
                             on = GetUnit(corners[i + 1] - corner) * bend;
        for (int step = 0; step <= BendSteps; ++step) {
            const float t = static_cast<float>(step) / BendSteps;
            // A parabola with the corner as control point, touching both straights a bend's length
            // from it. At a right angle with bend 20, t = 0.5 lies 5 along each, about 7 from the
            // corner.
            spine.push_back(corner + back * ((1 - t) * (1 - t)) + on * (t * t));
        }
    }
    spine.push_back(corners.back());

    const std::size_t count = spine.size();
    auto* const points = new float[3 * count]; // the primitive takes both over
    auto* const rings = new float[3 * count * RingPoints];
    float *point = points, *ring = rings;
    const auto append = [](float*& to, const QRTMathPointf& p) {
        for (const float coordinate : {p.x, p.y, p.z})
            *to++ = coordinate;
    };
    QRTMathVectorf side(0.3f, 0.5f, 0.8f); // any that is not the pipe's way; each ring takes it on from the last
    for (std::size_t i = 0; i < count; ++i) {
        const QRTMathVectorf way = GetUnit(spine[std::min(i + 1, count - 1)] - spine[i > 0 ? i - 1 : 0]);
        // Takes away what runs along the way, so that the ring stands square to the pipe: for way
        // (1, 0, 0) the first side becomes about (0, 0.53, 0.85). As side is carried on, point k
        // of one ring lies beside point k of the next and the tube doesn't twist.
        side = GetUnit(side - way * (side * way));
        const QRTMathVectorf other = side ^ way;
        append(point, spine[i]);
        for (int k = 0; k < RingPoints; ++k) {
            const float angle = k * Turn / RingPoints;
            append(ring, spine[i] + side * (radius * std::cos(angle)) + other * (radius * std::sin(angle)));
        }
    }
    QRTMathVectorf start = GetUnit(spine[0] - spine[1]), end = GetUnit(spine[count - 1] - spine[count - 2]);
    const QRTGraphicAttributeSet look = GetLook(Solid, color);
    auto* const part = new QRT3DCustomRep(
        new QRT3DCurvedPipeGP(points, static_cast<int>(count), rings, RingPoints, start.Data(), end.Data(), radius),
        look);
    part->SetGraphicAttributeSet(look);
    SetBounds(*part, spine, radius);
    return part;
}

QRT3DCustomRep* MakeDimension(const QRTMathPointf& from, const QRTMathPointf& to, const QRTMathVectorf& aside)
{
    constexpr float Overhang = 1.08f, HeadLength = 7, HeadWidth = 2, Gap = 5;
    const QRTMathVectorf way = GetUnit(to - from), across = GetUnit(aside);
    const QRTMathPointf start = from + aside, end = to + aside;
    std::vector<float> lines;
    const auto addLine = [&](const QRTMathPointf& a, const QRTMathPointf& b) {
        lines.insert(lines.end(), {a.x, a.y, a.z, b.x, b.y, b.z});
    };
    addLine(from, from + aside * Overhang);
    addLine(to, to + aside * Overhang);
    addLine(start, end);
    for (const float width : {-HeadWidth, HeadWidth}) {
        addLine(start, start + way * HeadLength + across * width);
        addLine(end, end - way * HeadLength + across * width);
    }
    const QRTGraphicAttributeSet look = GetLook(Line, Ink);
    auto* const part = new QRT3DCustomRep(
        new QRT3DLineGP(lines.data(), static_cast<int>(lines.size() / 3), 1, QRT3DLineGP::Segments), look);
    const std::string length = std::to_string(std::lround((to - from).Length()));
    // The text stands 5 beyond the line. Anchored by its bottom when aside goes up, and by its top
    // otherwise, it grows away from the line.
    part->AddGP(new QRT3DAnnotationTextGP(start + (end - start) * 0.5f + across * Gap, QRTUnicodeString(length.c_str()),
                                          aside.z > 0 ? QRTAnchorBottom : QRTAnchorTop, 0, 0),
                look);
    part->SetGraphicAttributeSet(look);
    SetBounds(*part, {from, to, from + aside * Overhang, to + aside * Overhang}, HeadLength);
    return part;
}

QRTGraphicMaterial* MakeBrushedMetal()
{
    constexpr int Size = 256;
    constexpr float Width = 160; // of the picture on the surface
    std::vector<unsigned char> pixels;
    std::uint32_t chance = 1;
    for (int y = 0; y < Size; ++y) {
        int shade = 215;
        for (int x = 0; x < Size; ++x) {
            chance = chance * 1664525 + 1013904223;
            // Four strokes a row, each 64 pixels long and 1 high. The top 8 bits, 0 to 255, become
            // shades from 195 to 254: the very first are 60, and 195 + 60 * 60 / 256 makes 209.
            if (x % 64 == 0) // a stroke of the brush
                shade = 195 + static_cast<int>(chance >> 24) * 60 / 256;
            pixels.insert(pixels.end(), 3, static_cast<unsigned char>(shade));
        }
    }
    auto* const material = new QRTGraphicMaterial(new QRTTexturePixelImage(Size, Size, QRTPixelsRGB, pixels.data()),
                                                  QRTTextureModulate, QRTTextureLinear, QRTTextureTrilinear,
                                                  QRTMappingInScene, QRTTextureRepeat, QRTTextureRepeat);
    // S takes only x and T only y, so points above each other get the same shade. One picture
    // covers 160 by 160, which makes a stroke 40 long and 0.625 wide.
    material->SetPlanar(QRTComponentS, 1 / Width, 0, 0, 0);
    material->SetPlanar(QRTComponentT, 0, 1 / Width, 0, 0);
    return material;
}

QRT3DBagRep* Place(QRT3DRep* part, const QRTMathVectorf& position, float turn)
{
    auto* const bag = new QRT3DBagRep;
    const float c = std::cos(turn), s = std::sin(turn);
    // The first three columns are where the part's axes go: it is turned counter-clockwise round
    // its own z, in radians, and then moved. A quarter turn brings (1, 0, 0) to position + (0, 1,
    // 0).
    bag->SetMatrix(QRT4x4Matrix({c, s, 0}, {-s, c, 0}, {0, 0, 1}, position));
    bag->AddChild(*part);
    return bag;
}
