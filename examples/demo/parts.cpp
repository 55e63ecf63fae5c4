/*
 * Builds parts by drawing a flat outline up between two heights, with an optional round hole along
 * the z axis. GetCircle and GetGear give outlines that run counter-clockwise round the origin;
 * MakePart walks such an outline side by side, gathers walls and lids in a Mesh and the drawn
 * lines in a list, and puts both into one rep. Place hangs a part below a bag with a matrix of its
 * own, so one part can stand in many places. An outline must go round the origin without a corner
 * on it, because the hole and the smooth normals follow the directions to its corners.
 */
#include "parts.h"

#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"

#include <cmath>
#include <numbers>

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
    // The corners run counter-clockwise as seen from the front. Each quad brings four points of
    // its own, so neighbours can meet in a sharp edge with different normals.
    void AddQuad(const Corner& a, const Corner& b, const Corner& c, const Corner& d)
    {
        const int first = static_cast<int>(_vertices.size());
        for (const Corner* corner : {&a, &b, &c, &d}) {
            _vertices.insert(_vertices.end(), {corner->point.x, corner->point.y, corner->point.z});
            _normals.insert(_normals.end(), {corner->normal.x, corner->normal.y, corner->normal.z});
        }
        // Indices count floats, not points: the second quad starts at 12 and gives the triangles
        // 12, 15, 18 and 12, 18, 21.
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

// x and y must not both be 0, as the length is a divisor.
QRTMathVectorf GetUnit(float x, float y)
{
    const float length = std::hypot(x, y);
    return {x / length, y / length, 0};
}

} // namespace

// The first point isn't repeated at the end, since MakePart joins the last one to it. Few points
// give a polygon: 6 make the head of a bolt.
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
        // Heights are parts of toothHeight, counted from the pitch radius: with a radius of 36 and
        // a height of 8 the corners lie at 32, 36 and 40.
        float place, height;
    } corners[] = {{0, -0.5f}, {0.25f, -0.5f}, {0.36f, 0}, {0.46f, 0.5f}, {0.7f, 0.5f}, {0.8f, 0}, {0.91f, -0.5f}};
    std::vector<QRTMathPoint2Df> gear;
    for (int tooth = 0; tooth < teeth; ++tooth)
        for (const auto& corner : corners) {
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
    for (std::size_t i = 0; i < count; ++i) {
        const QRTMathPoint2Df a = outline[i], b = outline[(i + 1) % count];
        reach = std::max(reach, std::hypot(a.x, a.y));
        const auto at = [](const QRTMathPoint2Df& p, float z) { return QRTMathPointf(p.x, p.y, z); };
        const auto inHole = [&](const QRTMathPoint2Df& p) {
            const QRTMathVectorf out = GetUnit(p.x, p.y);
            return QRTMathPoint2Df{out.x * profile.hole, out.y * profile.hole};
        };
        // These lie on the rim of the hole, in the same directions as a and b. Without a hole both
        // fall on the axis, and the lid quads shrink to triangles.
        const QRTMathPoint2Df c = inHole(a), d = inHole(b);
        const QRTMathPointf aTop = at(a, profile.top), bTop = at(b, profile.top), aBottom = at(a, profile.bottom),
                            bBottom = at(b, profile.bottom);

        // The side from a to b, turned a quarter to the right, points outwards only if the outline
        // runs counter-clockwise. From (1, 0) to (0, 1) it gives (1, 1) before scaling.
        const QRTMathVectorf side = GetUnit(b.y - a.y, a.x - b.x);
        const QRTMathVectorf aOut = profile.isSmooth ? GetUnit(a.x, a.y) : side,
                             bOut = profile.isSmooth ? GetUnit(b.x, b.y) : side;
        mesh.AddQuad({aBottom, aOut}, {bBottom, bOut}, {bTop, bOut}, {aTop, aOut});
        mesh.AddQuad({aTop, up}, {bTop, up}, {at(d, profile.top), up}, {at(c, profile.top), up});
        mesh.AddQuad({bBottom, down}, {aBottom, down}, {at(c, profile.bottom), down}, {at(d, profile.bottom), down});
        addEdge(aTop, bTop);
        addEdge(aBottom, bBottom);
        // A smooth wall gets no upright lines, which would show the flat pieces it is made of.
        if (!profile.isSmooth)
            addEdge(aBottom, aTop);
        if (profile.hole > 0) {
            const QRTMathVectorf cIn = GetUnit(-a.x, -a.y), dIn = GetUnit(-b.x, -b.y);
            // The wall of the hole faces the axis, so both its normals and its order of corners
            // are reversed.
            mesh.AddQuad({at(d, profile.bottom), dIn}, {at(c, profile.bottom), cIn}, {at(c, profile.top), cIn},
                         {at(d, profile.top), dIn});
            addEdge(at(c, profile.top), at(d, profile.top));
            addEdge(at(c, profile.bottom), at(d, profile.bottom));
        }
    }

    constexpr unsigned Line = 1, Solid = 3;
    const QRTGraphicAttributeSet look = GetLook(Solid, color);
    auto* const part = new QRT3DCustomRep(mesh.MakeFace(), look);
    part->AddGP(new QRT3DLineGP(edges.data(), static_cast<int>(edges.size() / 3), 1, QRT3DLineGP::Segments),
                GetLook(Line, {25, 30, 40}));
    part->SetGraphicAttributeSet(look);
    const float middle = (profile.top + profile.bottom) / 2;
    // No corner is farther than reach from the axis or than half the height from the middle, so
    // this sphere holds them all. A reach of 24 between 16 and 24 gives a radius of about 24.3.
    part->SetBoundingElement(
        QRT3DBoundingSphere(QRTMathPointf(0, 0, middle), std::hypot(reach, profile.top - middle), 0));
    return part;
}

QRT3DBagRep* Place(QRT3DRep* part, const QRTMathVectorf& position, float turn)
{
    auto* const bag = new QRT3DBagRep;
    const float c = std::cos(turn), s = std::sin(turn);
    // The part turns counter-clockwise about its own z axis, by an angle in radians, and is then
    // moved to the position.
    bag->SetMatrix(QRT4x4Matrix({c, s, 0}, {-s, c, 0}, {0, 0, 1}, position));
    bag->AddChild(*part);
    return bag;
}
