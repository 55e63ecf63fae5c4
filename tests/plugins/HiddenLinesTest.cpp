// Views without hidden lines, exactly.
#include "files/SceneProtocols.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLROutputMaker.h"
#include "hlr/QRTHLRPlaneView.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <chrono>
#include <ctime>
#include <map>
#include <numbers>
#include <random>
#include <set>
#include <span>

using testing::DoubleNear;

namespace {

// Draws small scenes with the engine for hidden lines and compares the lengths of what is seen and
// hidden with lengths worked out by hand. A test describes bodies as prisms and adds them to the
// fixture, which makes a rep of each and keeps the description at the same index. Draw then builds
// a view, a viewpoint and a display list, lets the view compute, and returns what an output maker
// noted down meanwhile. Parts are told by their index in the fixture, results by the order in
// which the engine starts them, counted from 1. Who draws several scenes in one test must destroy
// the reps and clear both lists together, or indices no longer agree.
struct Line
{
    std::vector<QRTMathPointf> points;
    QRTGraphicAttributeSet look;
    // Counts the calls of StartNewResult up to this line, so it differs from the part as soon as a
    // part shows nothing: the third part may well be result 2.
    unsigned result;
    // Where the pattern of dashes begins, which may lie far before the first point if the line
    // goes on with the dashes of another one. It is the origin if the engine gave none.
    QRTMathPointf startOfDashes;
    int part;

    // Adds up the stretches between neighbouring points, in the scene and not as they appear in
    // the picture. One point or none gives 0, and a closed line must repeat its first point to
    // count its last side.
    double GetLength() const
    {
        double length = 0;
        for (std::size_t i = 1; i < points.size(); ++i)
            length += points[i].DistanceTo(points[i - 1]);
        return length;
    }
    // The engine marks hidden lines by line type 2. A test that gives a part dashes of its own
    // must therefore take another type, or its seen lines would count as hidden.
    bool IsHidden() const { return look.GetLineType() == 2; }
};

// One closed border of a cut face, either an outer one or that of a hole. The last point needn't
// repeat the first one, since the area closes the ring by itself.
struct CutContour
{
    int part;
    QRTMathPlane plane;
    std::vector<QRTMathPoint> points;

    // Half the sum of the cross products of neighbours, taken along the normal, which must have
    // length 1. For a square of side 10 round the origin each side gives 10 * 5 = 50, together
    // 200, and so an area of 100. The sense of the contour doesn't matter, so holes come out
    // positive too.
    double GetArea() const
    {
        QRTMathVector sum;
        for (std::size_t i = 0; i < points.size(); ++i)
            sum += (points[i] - plane.GetOrigin()) ^ (points[(i + 1) % points.size()] - plane.GetOrigin());
        return std::abs(sum * plane.GetNormal()) / 2;
    }
};

struct Drawing
{
    // Adds up either seen or hidden lines, never both. Result 0 stands for all results, which
    // can't be confused with a real one because lines get a result from 1 on once the engine has
    // started one.
    double GetLength(bool areHidden = false, unsigned result = 0) const
    {
        double length = 0;
        for (const Line& line : lines)
            if (line.IsHidden() == areHidden && (result == 0 || line.result == result))
                length += line.GetLength();
        return length;
    }

    std::vector<Line> lines;
    // Indices of instances that the engine handed back as not drawn by it.
    std::vector<int> left;
    std::vector<CutContour> contours;
};

// Takes the place of an output that draws: it copies what it is given, so that a test can look at
// it after the view is gone. Draw moves the notes out before it takes the maker from the view.
class Notes : public QRTHLROutputMaker
{
public:
    // Points come as x, y, z in a row, count of them, so point i begins at float 3 * i. The line
    // belongs to the latest result that was started.
    void CreateOutputVectors(int part, int count, const float* points, const QRTGraphicAttributeSet& look, int,
                             TessFlag) override
    {
        Line line{{}, look, results, _startOfDashes.value_or(QRTMathPointf()), part};
        for (int i = 0; i < count; ++i)
            line.points.emplace_back(points + 3 * i);
        drawing.lines.push_back(line);
    }
    // Lines that came this way, as those of curves below, would be missing from the lengths. The
    // tests measure what comes through CreateOutputVectors.
    void CreateOutput2DVectors(int, int, const float*, const QRTGraphicAttributeSet&, const QRTMathPlane&, int,
                               TessFlag) override
    {}
    void CreateOutputNurbs(int, int, const float*, int, const float*, int, float, float, const float*, const float*,
                           int, const QRTMathPlane&, const QRTGraphicAttributeSet&) override
    {}
    void AddNonHandledRep(QRT3DRep*, const QRT4x4Matrix*) override {}
    void AddNonHandledRep(int instance) override { drawing.left.push_back(instance); }
    void StartNewResult() override { ++results; }
    void StopCurrentResult() override {}
    void ActivateFilterOnCurrentResult(QRTVisFilter*) override {}
    bool WantsCutFaces() const override { return wantsCutFaces; }
    // The points of all contours follow each other in one array, and sizes tells how many belong
    // to each. The pointer moves on within the inner loop: with sizes 4 and 3 the second contour
    // begins at float 12.
    void AddCutFace(int part, const QRTMathPlane& plane, int contours, const int* sizes, const float* points) override
    {
        for (const int size : std::span(sizes, static_cast<std::size_t>(contours))) {
            CutContour& contour = drawing.contours.emplace_back(CutContour{part, plane, {}});
            for (int i = 0; i < size; ++i, points += 3)
                contour.points.emplace_back(points[0], points[1], points[2]);
        }
    }

    bool wantsCutFaces = false;
    Drawing drawing;
    unsigned results = 0;
};

/// A prism that stands on a regular polygon round the z axis. Its rims and its sharp edges are lines.
class Prism
{
public:
    // Corners lie at odd multiples of half a side's angle. With four sides these are 45, 135, 225
    // and 315 degrees, so the faces are square to the axes, and a radius of 10 / sqrt(2) makes a
    // box 10 wide. With another start the lengths that tests expect of cubes would be wrong.
    Prism(int sides, float radius, float bottom, float top, bool isRound)
    {
        for (int i = 0; i < sides; ++i) {
            const double angle = std::numbers::pi * (2 * i + 1) / sides;
            const float x = radius * static_cast<float>(std::cos(angle)),
                        y = radius * static_cast<float>(std::sin(angle));
            // Each corner takes six floats, its lower point and then its upper one. Tests that
            // write points of their own over these must keep this order, or the triangles and
            // lines no longer fit.
            points.insert(points.end(), {x, y, bottom, x, y, top});
        }
        // Gives the index of the first float of a point, not the number of the point: corner i has
        // 6 * i below and 6 * i + 3 above. The remainder leads the last side back to corner 0.
        const auto place = [&](int i, int isTop) { return 3 * (2 * (i % sides) + isTop); };
        const auto addLine = [&](int from, int to) { lines.insert(lines.end(), {from, to}); };
        for (int i = 0; i < sides; ++i) {
            const int a = place(i, 0), b = place(i + 1, 0), c = place(i + 1, 1), d = place(i, 1);
            // Both triangles of a side run counterclockwise when seen from outside. For the first
            // side of a cube the cross product of its edges points along y, away from the axis.
            triangles.insert(triangles.end(), {a, b, c, a, c, d});
            // Each end is a fan round corner 0, which begins once two more corners are known: four
            // sides give two triangles. The lower fan runs the other way round than the upper one,
            // so that it looks down.
            if (i > 1)
                triangles.insert(triangles.end(), {place(0, 0), place(i, 0), place(i - 1, 0), place(0, 1),
                                                   place(i - 1, 1), place(i, 1)});
            addLine(a, b);
            addLine(d, c);
            // A round prism has the lines of its rims but none along its sides. What is seen of
            // these must be an outline that the engine finds itself.
            if (!isRound)
                addLine(a, d);
        }
    }

    // Drops the triangles whose three corners lie exactly at this height, and leaves points and
    // lines as they are. Heights are compared as floats without tolerance, so it must be the very
    // value that the prism was made with.
    void RemoveEnd(float height) ///< its triangles
    {
        std::vector<int> others;
        for (auto corner = triangles.begin(); corner != triangles.end(); corner += 3)
            if (std::any_of(corner, corner + 3, [&](int place) { return points[place + 2] != height; }))
                others.insert(others.end(), corner, corner + 3);
        triangles = others;
    }

    // Makes a new rep, which the caller has to destroy. Faces come first and lines after them, and
    // a kind of face that has no triangles is left out. So in a plain prism primitive 0 is the
    // faces and primitive 1 the lines, and tests that change an attribute by its index count on
    // this.
    QRT3DCustomRep* MakeRep() const
    {
        // Without normals one upward vector stands for all points. So these bodies say nothing
        // about being round, and the engine has to judge by their facets.
        const std::vector<float> normal = normals.empty() ? std::vector<float>{0, 0, 1} : normals;
        // The vectors belong to the prism or to this call, and end before the rep does. Hence the
        // rep is asked to copy points and normals.
        constexpr int Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
        QRTGraphicAttributeSet look;
        auto* const rep = new QRT3DCustomRep;
        const auto addFace = [&](const std::vector<int>& corners) {
            if (!corners.empty())
                rep->AddGP(new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), normal.data(),
                                           static_cast<int>(normal.size()), corners.data(),
                                           static_cast<int>(corners.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, Copy),
                           look);
        };
        // The look is shared by all calls of addFace and changed in between, so each setting must
        // be taken back before the next face. Otherwise the solid faces would be glass as well.
        look.SetTransparentMode(1);
        addFace(glass);
        look.SetTransparentMode(0);
        addFace(triangles);
        look.SetType(QRTGraphicAttributeSet::SurfaceType);
        addFace(skins);
        look.SetType(QRTGraphicAttributeSet().GetType());
        // Lines are indices into the points, but the primitive takes coordinates, so they are
        // written out here, three floats for each end.
        std::vector<float> ends;
        for (const int place : lines)
            ends.insert(ends.end(), points.begin() + place, points.begin() + place + 3);
        const auto add = [&](std::size_t first, std::size_t count, int kind) {
            rep->AddGP(new QRT3DLineGP(ends.data() + 3 * first, static_cast<int>(count), 1, kind), look);
        };
        // All pairs go into one primitive, and it is added even if there are no lines.
        if (!areLinesApart)
            add(0, lines.size(), QRT3DLineGP::Segments);
        // Here each pair becomes a primitive of its own. The engine then has to find out by itself
        // that such edges go on in each other, which matters where dashes run round corners.
        for (std::size_t i = 0; i < lines.size() && areLinesApart; i += 2)
            add(i, 2, QRT3DLineGP::Polyline);
        return rep;
    }

    // Three floats for each point, and as many for its normal if there are normals.
    std::vector<float> points, normals; // of each point, or none
    // Both hold indices of floats, that is three times the number of a point. Triangles take three
    // of them each and lines two.
    std::vector<int> triangles, lines;
    std::vector<int> glass, skins; // triangles too; the latter belong to no solid
    bool areLinesApart = false;    // each is an edge of its own
};

/// A prism with a hole of as many sides.
Prism MakeRing(int sides, float inner, float outer, float bottom, float top)
{
    Prism ring(sides, outer, bottom, top, true);
    const Prism hole(sides, inner, bottom, top, true);
    // The points of the hole are put behind those of the outer prism. What refers to them must be
    // moved by the floats that were there before, 6 * sides of them.
    const int shift = static_cast<int>(ring.points.size());
    ring.points.insert(ring.points.end(), hole.points.begin(), hole.points.end());
    for (const int place : hole.lines)
        ring.lines.push_back(shift + place);
    // The ends of the full prism would cover the hole, so walls and ends are built anew. The lines
    // stay, since the outer rims are the same.
    ring.triangles.clear();
    for (int i = 0; i < sides; ++i) {
        const int a = 6 * i, b = 6 * ((i + 1) % sides), c = shift + a, d = shift + b;
        // Eight triangles for each sector: two each of the outer wall, the inner wall, the upper
        // ring and the lower ring. The inner wall runs the other way round than the outer one
        // because it looks towards the axis.
        ring.triangles.insert(ring.triangles.end(),
                              {a,     b,     b + 3, a,     b + 3, a + 3, c, d + 3, d, c, c + 3, d + 3,
                               a + 3, b + 3, d + 3, a + 3, d + 3, c + 3, a, d,     b, a, c,     d});
    }
    return ring;
}

/// A solid that a closed profile, of radius and height, makes on its way round the z axis. Every second facet is wider than others.
Prism MakeTurned(const std::vector<std::pair<float, float>>& profile, int sides, double widest)
{
    // Serves just to have an object to fill, as a prism can't be made without sides. Its points,
    // triangles and lines are thrown away at once.
    Prism turned(sides, 1, 0, 1, true);
    turned.points.clear();
    turned.triangles.clear();
    turned.lines.clear();
    const int rows = static_cast<int>(profile.size());
    // Rows wrap as well as sides, so the last point of the profile is joined to the first one and
    // must not repeat it. The profile has to run counterclockwise, with the radius to the right
    // and the height upwards, or the facets look inwards.
    const auto place = [&](int row, int i) { return 3 * (row % rows * sides + i % sides); };
    for (int row = 0; row < rows; ++row)
        for (int i = 0; i < sides; ++i) {
            // Two neighbouring facets share widest + 1 steps, of which the first takes widest and
            // the second one. With 24 sides and a widest of 2 corners lie at steps 0, 2, 3, 5 of
            // 36 in all, so facets are 20 and 10 degrees wide in turn. Unless widest is 1 the
            // number of sides must be even, or the round doesn't close in this pattern.
            const double steps = i / 2 * (widest + 1) + i % 2 * widest,
                         angle = 4 * std::numbers::pi * steps / (sides * (widest + 1));
            const auto [radius, height] = profile[static_cast<std::size_t>(row)];
            turned.points.insert(turned.points.end(), {radius * static_cast<float>(std::cos(angle)),
                                                       radius * static_cast<float>(std::sin(angle)), height});
            const int a = place(row, i), b = place(row, i + 1), c = place(row + 1, i + 1), d = place(row + 1, i);
            turned.triangles.insert(turned.triangles.end(), {a, b, c, a, c, d});
            // Each point of the profile gets a rim, also where the surface is smooth, and at
            // radius 0 it has no length. A test that wants outlines alone clears the lines.
            turned.lines.insert(turned.lines.end(), {a, b});
        }
    return turned;
}

/// A round wire that is wound round the z axis, from 0 upwards. Without a pitch it is a ring.
Prism MakeCoil(float radius, float wire, int sides, int steps, double pitch = 0, int turns = 1)
{
    Prism coil(3, 1, 0, 1, true);
    coil.points.clear();
    coil.triangles.clear();
    coil.lines.clear();
    // A ring closes on its first row. A spring has an end, and so needs one row more than it has
    // steps: 8 turns of 24 steps are 193 rows.
    const int rows = turns * steps + (pitch > 0 ? 1 : 0);
    for (int i = 0; i < rows; ++i)
        for (int k = 0; k < sides; ++k) {
            const double along = 2 * std::numbers::pi * i / steps, round = 2 * std::numbers::pi * k / sides;
            // The section is a circle in a plane through the axis, and isn't tilted with the
            // pitch. Point k and the one half the sides further on lie opposite each other.
            const double out = radius + wire * std::cos(round);
            for (const double value :
                 {out * std::cos(along), out * std::sin(along), wire * std::sin(round) + pitch * i / steps})
                coil.points.push_back(static_cast<float>(value));
            const auto place = [&](int row, int side) { return 3 * (row % rows * sides + side % sides); };
            const int a = place(i, k), b = place(i + 1, k), c = place(i + 1, k + 1), d = place(i, k + 1);
            // The last row of a spring has no next one. Without this check the wrapped index would
            // join its end to its start right through the coil. The ends stay open.
            if (pitch == 0 || i + 1 < rows)
                coil.triangles.insert(coil.triangles.end(), {a, b, c, a, c, d});
        }
    return coil;
}

// Appends the first prism to the second one. Indices are moved by the floats that the body already
// has, so this count is taken before its points grow. Glass, skins and normals are not taken over.
void Join(const Prism& other, Prism& body)
{
    const int first = static_cast<int>(body.points.size());
    body.points.insert(body.points.end(), other.points.begin(), other.points.end());
    for (const int place : other.triangles)
        body.triangles.push_back(first + place);
    for (const int place : other.lines)
        body.lines.push_back(first + place);
}

// Holds the scene and the settings for the next drawing. A test sets members, calls Draw, and may
// change them and draw again; the engine is kept in between, so that later drawings can show what
// it remembers.
class HiddenLines : public testing::Test
{
protected:
    // Edge of the cubes. Expected lengths are mostly written as multiples of it, so that one can
    // count edges.
    static constexpr float Side = 10;

    // Ends the reps that a test has left. The engine is a member and therefore still there while
    // they end.
    ~HiddenLines() override
    {
        for (QRTRep* rep : _reps)
            rep->Destroy();
    }

    /// A cube round the origin, moved.
    void AddCube(const QRTMathVectorf& place, unsigned view = 0)
    {
        // The radius reaches to the corners, so half the diagonal, 10 / sqrt(2), gives edges of
        // 10.
        Add(Prism(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false), QRT4x4Matrix(place), view);
    }
    // Rep and description get the same index, which is also the number of the part in the lines
    // that come out. The points stay where they are in the prism; its position goes to the display
    // list separately.
    void Add(const Prism& prism, const QRT4x4Matrix& position = {}, unsigned view = 0)
    {
        _reps.push_back(prism.MakeRep());
        _instances.push_back({prism, position, view});
    }
    // The picture is one white pixel whose alpha is the opacity. As a pattern it is mapped in the
    // scene and repeats, like a material; else it is mapped by the primitive and ends with it,
    // like a label.
    void ShowPicture(unsigned char opacity, bool isPattern = false) ///< on the last one
    {
        unsigned char white[] = {255, 255, 255, opacity};
        const QRTMappingFunction mapping = isPattern ? QRTMappingInScene : QRTMappingOfPrimitive;
        const QRTTextureWrapping wrapping = isPattern ? QRTTextureRepeat : QRTTextureClamp;
        static_cast<QRT3DRep*>(_reps.back())
            ->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(1, 1, QRTPixelsRGBA, white),
                                                        QRTTextureReplaceAll, QRTTextureNearest, QRTTextureNearest,
                                                        mapping, wrapping, wrapping));
    }

    // Draws what was added, from the eye along the sight. Mode 0x40, which a test below names
    // HiddenToo, brings hidden lines as well; with 0 there are seen ones alone. There must be at
    // least one rep, because the engine is asked for through the first one.
    Drawing Draw(const QRTMathPointf& eye, const QRTMathDirectionf& sight, bool isPerspective = false, int mode = 0)
    {
        _engine = QRTRef<QRTVizBaseCodeExtension>::Take(
            QRTVizBaseCodeExtension::GetExt(QRTProtocolHLRPlaneView::ClassID(), _reps.front()));
        if (!_engine) {
            ADD_FAILURE() << "no engine";
            return {};
        }
        const std::unique_ptr<QRTHLRPlaneView> view(
            static_cast<QRTProtocolHLRPlaneView*>(_engine.Get())->CreatePlaneView());
        const auto viewpoint =
            QRTMake<QRT3DViewpoint>(eye, sight, QRTMathDirectionf(0, 0, 1), 1.0f, 10000.0f,
                                    isPerspective ? QRTPerspectiveProjection : QRTParallelProjection, 1.0f);
        auto* const list = new QRTHLRDisplayList;
        if (cuts.Size() > 0)
            list->PushClippingVolume(new QRTVisHLRClippingVolumeByPlanes(cuts, {QRTMathPointf(), 1000, 0}, nullptr));
        cuts.RemoveAll();
        // Two floats make one corner of the profile. Unlike the planes it stays for later drawings
        // until the test changes or clears it.
        if (!profile.empty())
            list->PushClippingVolume(new QRTVisHLRClippingVolumeBy2DProfile(static_cast<unsigned>(profile.size() / 2),
                                                                            profile.data(), QRT4x4Matrix(),
                                                                            {QRTMathPointf(), 20, 0}, *viewpoint));
        for (std::size_t i = 0; i < _instances.size(); ++i) {
            // A part beyond the end of looks takes the common one, so a test may name looks for
            // the first parts and leave out the rest.
            const QRTGraphicAttributeSet& look = i < looks.size() ? looks[i] : lent;
            // The flag for the colour is set just where the look differs from a new one. A part
            // with a default look is thus drawn in its own colours rather than in those of an
            // empty look.
            list->AddInstance(_reps[i], _instances[i].position, look,
                              lentOpacity | (look == QRTGraphicAttributeSet() ? 0 : LentColor), nullptr,
                              _instances[i].view);
        }
        auto* const maker = new Notes;
        maker->wantsCutFaces = wantsCutFaces;
        view->SetViewPoint(viewpoint.Get());
        view->SetDisplayList(list);
        view->SetOutputMaker(maker);
        view->SetViewMode(mode);
        view->SetSizeOfDots(sizeOfDots);
        view->SetReachOfThinLines(reach);
        // The time counts from here, so building the scene isn't part of it. With the usual hour
        // the deadline plays no role.
        view->SetDeadline(std::chrono::steady_clock::now() + patience);
        // Must be asked after the list and the viewpoint are set and before the computation, or
        // the answer would say nothing about whether this drawing needed one. If the test doesn't
        // ask, it stays false.
        knewPlaces = asksFirst && view->KnowsPlaces();
        // The view has to agree first that it no longer needs the reps. The list is emptied while
        // they are destroyed, so that the destructor doesn't end them a second time, and the lines
        // must then be found without them.
        if (endsParts && view->LeaveScene())
            for (QRTRep* rep : std::exchange(_reps, {}))
                rep->Destroy();
        view->ComputeHLR();
        // Taken out while the view still holds the maker; after SetOutputMaker(nullptr) the
        // pointer must not be used.
        Drawing drawing = std::move(maker->drawing);
        view->SetDisplayList(nullptr);
        view->SetOutputMaker(nullptr);
        return drawing;
    }

    /// Of all lines in this plane, seen from above.
    double GetLengthAtX(float x)
    {
        double length = 0;
        // The temporary drawing lives until the loop ends because its member is named directly in
        // the loop's head. A function that returned a reference to the lines would leave them
        // dangling. Cuts are used up with each call.
        for (const Line& line : Draw({0, 0, 100}, {0, 0, -1}).lines)
            for (std::size_t i = 1; i < line.points.size(); ++i)
                if (const QRTMathPointf& from = line.points[i - 1], &to = line.points[i];
                    std::max(std::abs(from.x - x), std::abs(to.x - x)) < 1e-3f)
                    length += from.DistanceTo(to);
        return length;
    }

    struct Instance
    {
        // What the rep was made from. Tests use it again as a shape, or to compute for themselves
        // where its triangles lie. For reps that weren't made from a prism it is a mere
        // placeholder.
        Prism prism;
        QRT4x4Matrix position;
        unsigned view;
    };
    QRTVizPtrList<QRTMathPlane> cuts; // the next drawing takes them over
    std::vector<float> profile;       // x, y pairs, seen along the line of sight
    double sizeOfDots = 0, reach = 0;
    std::chrono::milliseconds patience{std::chrono::hours(1)};
    bool endsParts = false; // before the engine draws them
    bool asksFirst = false, knewPlaces = false;
    bool wantsCutFaces = false;
    static constexpr unsigned LentColor = QRTHLRDisplayList::Color;
    unsigned lentOpacity = 0;                  // to all parts
    QRTGraphicAttributeSet lent;               // the same
    std::vector<QRTGraphicAttributeSet> looks; // or to each of the first ones
    std::vector<Instance> _instances;
    std::vector<QRTRep*> _reps;
    QRTRef<QRTVizBaseCodeExtension> _engine; // keeps what it knows from drawing to drawing
};

TEST_F(HiddenLines, ACubeShowsNineOfItsEdges)
{
    AddCube({});
    for (const bool isPerspective : {false, true}) {
        const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -30}, isPerspective, 0x40);
        // From this corner three faces are seen, and with them nine of the twelve edges. The other
        // three meet in the far corner and are hidden, in both projections.
        EXPECT_THAT(drawing.GetLength(), DoubleNear(9 * Side, 0.01));
        EXPECT_THAT(drawing.GetLength(true), DoubleNear(3 * Side, 0.01));
    }
}

TEST_F(HiddenLines, LinesKeepTheirColourWhereTheirPartHasNone)
{
    constexpr unsigned Red = 4;
    AddCube({});
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(Red);
    // Primitive 1 of the cube is its lines. The part itself is given a default look, so no colour
    // is lent to it and that of the lines has to come through.
    static_cast<QRT3DCustomRep*>(_reps[0])->SetAttribut(1, look);
    for (const Line& line : Draw({50, 40, 30}, {-50, -40, -30}).lines)
        EXPECT_EQ(line.look.GetColor(), Red);
}

/// These may light up over them. Where two sides meet the later one gives a pixel its depth.
TEST_F(HiddenLines, LinesRunAsTheirEdges)
{
    Add(Prism(24, Side / 2, -Side / 2, Side / 2, true));
    for (const float x : {-50.f, 50.f})
        for (const Line& line : Draw({x, 40, 30}, {-x, -40, -30}).lines)
            for (std::size_t i = 1; i < line.points.size(); ++i) {
                const QRTMathPointf &from = line.points[i - 1], &to = line.points[i];
                // Upright outlines have no sense to check. Of the level pieces the cross product
                // must be positive, so they run counterclockwise round the axis, as the rims of
                // the prism were given, and from whichever side one looks.
                EXPECT_TRUE(from.z != to.z || from.x * to.y > from.y * to.x) << x;
            }
}

TEST_F(HiddenLines, PartsHideWhatLiesBehindThemInTheSameView)
{
    AddCube({});
    AddCube({0, -30, 0});
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear(4 * Side, 0.01)); // they lie upon each other
    const Drawing both = Draw({0, 100, 0}, {0, -1, 0}, false, 0x40);
    EXPECT_THAT(both.GetLength(), DoubleNear(4 * Side, 0.01));
    EXPECT_EQ(both.GetLength(true), 0);
    AddCube({Side / 2, -60, 0});
    // The third cube reaches from x = 0 to 10, so half of it lies behind the first. Its left side
    // is hidden, 10 long. The hidden halves of its upper and lower edge lie right behind seen ones
    // and don't count.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}, false, 0x40).GetLength(true), DoubleNear(Side, 0.01));
    // What is left of the third cube are two halves of 5 and its right side, together 20. It is
    // result 2 because the second cube shows nothing and gets no result.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(false, 2), DoubleNear(2 * Side, 0.01));
    AddCube({0, -90, 0}, 2);
    // A part in another view isn't hidden by those before it, so its whole square of 40 is there.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(false, 3), DoubleNear(4 * Side, 0.01));
}

/// Also beside parts of which nothing is seen.
TEST_F(HiddenLines, TellWhoseTheyAre)
{
    constexpr float Apart = 3 * Side;
    AddCube({});
    Add(Prism(4, 1, -1, 1, false), QRT4x4Matrix(QRTMathVectorf(0, -Apart, 0)));
    AddCube({Apart, 0, 0});
    const Drawing drawing = Draw({0, 100, 0}, {0, -1, 0});
    EXPECT_THAT(drawing.GetLength(), DoubleNear(8 * Side, 0.01));
    // The small prism is number 1 and lies entirely behind the first cube. A number that counted
    // just what is seen would call the cube beside it 1; it must be 2.
    for (const Line& line : drawing.lines)
        EXPECT_EQ(line.part, line.points.front().x > Side ? 2 : 0);
}

TEST_F(HiddenLines, PartsAsSmallAsALineAreDots)
{
    AddCube({});
    // Three lie before the cube and three behind it, added in turn, so that the order in which
    // they came can't stand for the order in depth.
    for (const float y : {25.f, -30.f, 30.f, -20.f, 20.f, -25.f}) // before it and behind it, in one line of sight
        Add(Prism(6, 0.5f, -1, 1, false), QRT4x4Matrix(QRTMathVectorf(0, y, 0)));
    for (const bool isPerspective : {false, true}) {
        sizeOfDots = isPerspective ? 0.05 : 2.5;
        const Drawing drawing = Draw({0, 100, 0}, {0, -1, 0}, isPerspective);
        EXPECT_THAT(drawing.GetLength(false, 1), DoubleNear(4 * Side, 0.01));
        // A dot is a line as long as the part, which is 2 high. Those before the cube are results
        // 2 to 4.
        for (const unsigned before : {2, 3, 4})
            EXPECT_THAT(drawing.GetLength(false, before), DoubleNear(2, 0.01));
        // One outline of the cube and three dots. A line more would be a part behind the cube that
        // shows through.
        EXPECT_EQ(drawing.lines.size(), 4u);
    }
}

/// The outline of a fillet ends where the surface bends away from under it. Its facets are bent there in many places.
TEST_F(HiddenLines, OutlinesOfHollowRoundingsEndOnce)
{
    constexpr int Sides = 48, Rows = 6;
    Prism spool(Sides, 1, 0, 1, true);
    spool.points.clear();
    spool.triangles.clear();
    spool.lines.clear();
    const auto place = [](int row, int i) { return 3 * (row * Sides + i % Sides); };
    for (int row = 0; row <= Rows + 1; ++row)
        for (int i = 0; i < Sides; ++i) {
            // Rows 0 to 6 run through a quarter of a circle, from radius 14 at height 0 to radius
            // 10 at height 4. The row after them keeps this radius and goes up to 20 as a straight
            // wall, hence the limit on the angle.
            const double angle = std::numbers::pi / 2 * std::min(row, Rows) / Rows,
                         turn = 2 * std::numbers::pi * i / Sides, radius = 14 - 4 * std::sin(angle),
                         height = row > Rows ? 20 : 4 - 4 * std::cos(angle);
            for (const double value : {radius * std::cos(turn), radius * std::sin(turn), height})
                spool.points.push_back(static_cast<float>(value));
            if (row > 0)
                spool.triangles.insert(spool.triangles.end(),
                                       {place(row - 1, i), place(row - 1, i + 1), place(row, i + 1), place(row - 1, i),
                                        place(row, i + 1), place(row, i)});
            if (row == 0 && i > 1)
                spool.triangles.insert(spool.triangles.end(), {place(0, 0), place(0, i), place(0, i - 1)});
            if (row > Rows && i > 1)
                spool.triangles.insert(spool.triangles.end(), {place(row, 0), place(row, i - 1), place(row, i)});
        }
    Add(spool);
    sizeOfDots = 0.05;
    constexpr double Rims = 129.4, OfFillet = 1; // on each side
    // An upper bound, as an outline that breaks up over the facets of the fillet shows in extra
    // pieces. From both sides the facets lie differently to the eye.
    for (const float side : {-1.f, 1.f})
        EXPECT_LT(Draw({100 * side, 200, 100}, {-100 * side, -200, -100}).GetLength(), Rims + 2 * OfFillet);
}

TEST_F(HiddenLines, OutlinesOfACoarseBossReachItsFoot)
{
    constexpr float Foot = 10, Top = 18;
    constexpr int Sides = 20;
    Add(MakeTurned({{9, 0}, {28, 0}, {28, Foot}, {18, Foot}, {18, Top}, {9, Top}}, Sides, 1));
    double upright = 0;
    // Picks lines that start or end exactly at the top and have their other end lower: these are
    // the outlines of the boss. Its rims are level and fall out.
    for (const Line& line : Draw({90, 60, 70}, {-9, -6, -5}).lines)
        if (const QRTMathPointf& from = line.points.front(), &to = line.points.back();
            std::max(from.z, to.z) == Top && std::min(from.z, to.z) < Top)
            upright += line.GetLength();
    // Two sides of 18 - 10 = 8 each. An outline that ended at a corner of a facet before the foot
    // would make it less.
    EXPECT_NEAR(upright, 2 * (Top - Foot), 0.01);
}

/// The pipe is seen from before its branch, which is as wide; the cone below the neck bends by less than most edges do.
TEST_F(HiddenLines, OutlinesAreWholeWhereAPipeHasABranchOrANeckBegins)
{
    constexpr int Sides = 32, Quarter = Sides / 4;
    constexpr double Radius = 10, Length = 30;
    using Point = std::array<double, 3>;
    Prism body(3, 1, 0, 1, true);
    const auto clear = [&] {
        body.points.clear();
        body.normals.clear();
        body.triangles.clear();
        body.lines.clear();
    };
    /// getEnds(cosine, sine): both ends of a straight line on a surface, and the normal there.
    const auto addSurface = [&](int begin, int end, auto getEnds) {
        // Each facet gets four points of its own, so neighbours share none. That the surface goes
        // on smoothly can be told just from places and normals that agree.
        for (int i = begin; i < end; ++i) {
            const int a = static_cast<int>(body.points.size()), b = a + 3, c = a + 6, d = a + 9;
            body.triangles.insert(body.triangles.end(), {a, c, d, a, d, b});
            for (const int k : {i, i + 1}) {
                const double angle = 2 * std::numbers::pi * k / Sides;
                const auto [from, to, normal] = getEnds(std::cos(angle), std::sin(angle));
                for (const Point& point : {from, to}) {
                    body.points.insert(body.points.end(), point.begin(), point.end());
                    body.normals.insert(body.normals.end(), normal.begin(), normal.end());
                }
            }
        }
    };
    // Draws the body in both projections and adds up the pieces that run upright on the cylinder
    // of radius 10. Other lines, as those of the branch, are left out by their place. Afterwards
    // the scene is empty again for the next body.
    const auto expectUpright = [&](const QRTMathDirectionf& sight, double length) {
        Add(body);
        for (const bool isPerspective : {false, true}) {
            double upright = 0;
            for (const Line& line : Draw(QRTMathPointf() - sight * 200, sight, isPerspective).lines)
                for (std::size_t i = 1; i < line.points.size(); ++i)
                    if (const QRTMathPointf& from = line.points[i - 1], &to = line.points[i];
                        std::hypot(from.x - to.x, from.y - to.y) < 1e-3 &&
                        std::abs(std::hypot(from.x, from.y) - Radius) < 1e-3)
                        upright += std::abs(from.z - to.z);
            EXPECT_NEAR(upright, length, 0.01) << isPerspective;
        }
        std::exchange(_reps, {}).front()->Destroy();
        _instances.clear();
    };

    clear();
    for (const double up : {1, -1}) {
        // The pipe is left open where the branch leaves it: for positive x a wall begins at height
        // 10 * x rather than at 0. Both cylinders have radius 10, so they meet in just this curve.
        addSurface(0, Sides, [&](double x, double y) {
            return std::array<Point, 3>{{{Radius * x, Radius * y, up * Radius * std::max(x, 0.0)},
                                         {Radius * x, Radius * y, up * Length},
                                         {x, y, 0}}};
        });
        addSurface(-Quarter, Quarter, [&](double x, double y) {
            return std::array<Point, 3>{
                {{Radius * x, Radius * y, up * Radius * x}, {Length, Radius * y, up * Radius * x}, {0, y, up * x}}};
        });
    }
    // Two outlines, each from -30 to 30, make 120. They lie close to x = 0, where the curve of the
    // branch begins, and would lose a piece if facets there were taken for an edge.
    expectUpright({1, 0.05f, 0.5f}, 4 * Length);

    clear();
    for (const auto& [lower, upper, bottom, top] : {std::array{2 * Radius, 2 * Radius, -Length, -10.0},
                                                    {2 * Radius, Radius, -10, 5},
                                                    {Radius, Radius, 5, Length}})
        addSurface(0, Sides, [&](double x, double y) {
            // The normal of the cone leans up by its rise. From radius 20 to 10 over a height of
            // 15 the rise is 2 / 3; for both cylinders it is 0 and the normal is level.
            const double rise = (lower - upper) / (top - bottom), length = std::hypot(1, rise);
            return std::array<Point, 3>{
                {{lower * x, lower * y, bottom}, {upper * x, upper * y, top}, {x / length, y / length, rise / length}}};
        });
    // The neck goes from 5 to 30, so two outlines of 25 are expected. Pieces on the cone or the
    // wide cylinder have another radius and don't count.
    expectUpright({1, 0.05f, -0.8f}, 2 * (Length - 5));
}

/// The rim stands out over the wall by hardly more than its facets lie off the surface.
TEST_F(HiddenLines, OutlinesOfARoundRimAreWhole)
{
    constexpr double Radius = 100, Height = 84, Thickness = 2.1;
    for (const auto& [steps, whole] : {std::pair(10, 1213.7), std::pair(20, 1266.5)}) {
        std::vector<std::pair<float, float>> pot{{0.f, 0.f}, {98.2f, 0.f}};
        for (int i = 0; i <= steps; ++i) {
            // The arc goes from -30 to 210 degrees round the point at radius 100 and height 84.
            // Its widest place is 102.1, while the wall ends at 101.8, so the rim stands out by
            // about 0.3.
            const double angle = std::numbers::pi * (8.0 * i / steps - 1) / 6;
            pot.emplace_back(static_cast<float>(Radius + Thickness * std::cos(angle)),
                             static_cast<float>(Height + Thickness * std::sin(angle)));
        }
        pot.insert(pot.end(), {{98.2f, 4.f}, {0.f, 4.f}});
        Prism turned = MakeTurned(pot, 96, 1);
        turned.lines.clear();
        Add(turned);
        // The rims were cleared, so this is the length of outlines alone. A gap makes it shorter
        // and a doubled piece longer; the tolerance of 1 is small against more than 1200. Both
        // numbers hold for their own division of the arc.
        EXPECT_NEAR(Draw({0, -300, 300}, {0, 1, -1}).GetLength(), whole, 1) << steps;
        std::exchange(_reps, {}).front()->Destroy();
        _instances.clear();
    }
}

/// Facets of a twisted face make steps behind each other where its outline ends on it, as on blades of turbines.
TEST_F(HiddenLines, OutlinesOfABladeEndOnce)
{
    constexpr double Quarter = std::numbers::pi / 2;
    for (const int along : {24, 96}) {
        const int across = along / 3;
        Prism blade(4, 1, 0, 1, true);
        blade.points.clear();
        blade.triangles.clear();
        blade.lines.clear();
        for (int i = 0; i <= along; ++i)
            for (int j = 0; j <= across; ++j) {
                const double s = double{1} * i / along, h = double{1} * j / across, out = 1 - std::cos(Quarter * s),
                             up = std::sin(Quarter * s), radius = (6 + 24 * out) * (1 - h) + (21 + 9 * out) * h,
                             height = 52 - 20 * up * (1 - h) - 16.5 * up * h,
                             angle = 5.24 + 0.66 * s * s + 0.9 * (1 - s) * (1 - s) + (0.6 - 0.35 * h) / radius;
                for (const double value : {radius * std::cos(angle), radius * std::sin(angle), height})
                    blade.points.push_back(static_cast<float>(value));
                // Points lie in rows of across + 1, so the next row begins 3 * (across + 1) floats
                // further on. The last row and column have points but start no facets.
                const int a = 3 * (i * (across + 1) + j), b = a + 3, d = a + 3 * (across + 1), c = d + 3;
                if (i < along && j < across)
                    blade.triangles.insert(blade.triangles.end(), {a, b, c, a, c, d});
            }
        Add(blade);
        constexpr double WithoutSteps = 84.8;
        // The same bound holds for the coarse and the fine division. Steps that show as short
        // lines would add to the length, and a fine division makes more of them.
        EXPECT_LT(Draw({-31, -59, 136}, {0.5f, 0.4f, -1}).GetLength(), WithoutSteps) << along;
        std::exchange(_reps, {}).front()->Destroy();
        _instances.clear();
    }
}

/// A railway of ten kilometres is drawn with all its bolts.
TEST_F(HiddenLines, LinesOfNearPartsDontDependOnWhatLiesFarOff)
{
    constexpr float Far = 1e7f;
    AddCube({});
    Add(Prism(4, 1, -1, 1, false)); // in the cube
    AddCube({Far, -Far, -Far});
    for (const bool isPerspective : {false, true}) {
        sizeOfDots = isPerspective ? 0.001 : 0.1;
        // Between floats near 1e7 there is a gap of 1. Had the scene one common precision, the
        // edges of the near cube could not come out to 0.01.
        const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -30}, isPerspective);
        EXPECT_THAT(drawing.GetLength(false, 1), DoubleNear(9 * Side, 0.01));
        EXPECT_EQ(drawing.GetLength(false, 3), 0) << "what lies in the cube has no lines";
    }
}

TEST_F(HiddenLines, SheetsOfATowerShowNarrowStepsAndThinEdges)
{
    constexpr float Thin = 0.01f;
    AddCube({});
    AddCube({0, -Side, Thin});
    Add(Prism(4, Side / std::numbers::sqrt2_v<float>, 0, Thin, false), QRT4x4Matrix(QRTMathVectorf(2 * Side, 0, 0)));
    // In the second round a cube at height 1000 joins those that are there. The tiny steps below
    // must come out the same although the scene has become a hundred times as high.
    for (const float height : {0.f, 1000.f}) {
        AddCube({0, 0, height});
        const Drawing drawing = Draw({0, 100, 0}, {0, -1, 0}, false, 0x40);
        // The second cube is raised by 0.01, so its upper edge shows and its lower one lies behind
        // the first cube. The tolerance of 0.03 leaves room for upright pieces of 0.01.
        EXPECT_THAT(drawing.GetLength(false, 2), DoubleNear(Side, 3 * Thin)) << "its upper edge, " << height;
        EXPECT_THAT(drawing.GetLength(true, 2), DoubleNear(Side, 3 * Thin)) << "its lower edge, " << height;
        // The plate is 10 wide and 0.01 thick: 20.02 all round. Without its two short sides it
        // would be 20, which the tolerance of 0.005 doesn't let pass.
        EXPECT_THAT(drawing.GetLength(false, 3), DoubleNear(2 * (Side + Thin), Thin / 2)) << height;
    }
}

/// A rope that its position makes as long as it must be.
TEST_F(HiddenLines, PartsHideWhatIsFarLongerThanThick)
{
    constexpr float Length = 28000;
    AddCube({});
    // The prism is 1 high and its position stretches it by 28000, so it reaches from there below
    // up to 0. Its facets are thousands of times longer than wide.
    Add(Prism(12, 1, -1, 0, true), QRT4x4Matrix(QRTMathVectorf(1, 0, 0), QRTMathVectorf(0, 1, 0),
                                                QRTMathVectorf(0, 0, Length), QRTMathVectorf(0, -30, 0)));
    for (const bool isPerspective : {false, true}) {
        const Drawing drawing = Draw({0, 100, 0}, {0, -1, 0}, isPerspective);
        // Two outlines of 28000, less what the cube hides. The bound is generous there, as the
        // points are checked one by one below.
        EXPECT_GT(drawing.GetLength(false, 2), 2 * Length - 4 * Side);
        for (const Line& line : drawing.lines)
            for (const QRTMathPointf& point : line.points)
                EXPECT_LT(point.z, line.result == 2 ? -Side / 2 + 0.01f : Side) << isPerspective;
    }
}

TEST_F(HiddenLines, GlassHidesNothing)
{
    AddCube({});
    AddCube({Side / 2, 30, 0}); // before the other one
    // The cube in front is whole, 40. Of the other one the left side and the left halves of two
    // edges remain, 20.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear(6 * Side, 0.01));
    QRTGraphicAttributeSet glass;
    glass.SetTransparentMode(1);
    static_cast<QRT3DCustomRep*>(_reps.back())->SetAttribut(0, glass);
    // Through glass its right side is seen too, 10 more.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear(7 * Side, 0.01)); // they share two lines half way

    static_cast<QRT3DCustomRep*>(_reps.back())->SetAttribut(0, {});
    // Four pixels, of which one is opaque and three are clear. Such a picture makes the faces
    // see-through like a net.
    const unsigned char net[] = {90, 90, 90, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    _reps.back()->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(2, 2, QRTPixelsRGBA, net),
                                                            QRTTextureModulateAll, QRTTextureNearest, QRTTextureNearest,
                                                            QRTMappingOfPrimitive, QRTTextureRepeat, QRTTextureRepeat));
    for (const bool isNet : {false, true}) {
        // The part's picture counts only with inheritance switched on: then it is seen through,
        // 70, and without it the cube hides as before, 60.
        _reps.back()->SetMaterialInheritance(isNet);
        EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear((isNet ? 7 : 6) * Side, 0.01)) << isNet;
    }
}

/// Through a window one sees what lies in a box, and the wall behind it, which hides the rest of the scene.
TEST_F(HiddenLines, EachFaceOfGlassIsSeenThroughByItself)
{
    constexpr unsigned Opaque = QRTHLRDisplayList::Opaque, Glass = QRTHLRDisplayList::Glass;
    constexpr float CutAt = 3;
    // The small box in the middle has sides of 2, so an outline of 8. The cube beyond is shifted
    // by half its width, and half of it shows beside the box, 20. Seen through the box it would be
    // 40, but two halves of 5 lie on edges of the box and leave 30.
    constexpr double Inner = 8, Half = 2 * Side, WithoutShared = 3 * Side;
    struct Case
    {
        const char* what;
        bool hasWindow; // or else one opaque wall, in the same place
        float eye;      // the side of the box: 1 is that of this wall
        unsigned lent;
        bool isCut; // and one looks at the cut
        double within, beyond;
    } cases[] = {
        {"through the window", true, 1, 0, false, Inner, Half},
        {"at the wall behind the window", true, -1, 0, false, 0, Half},
        {"at the only wall", false, 1, 0, false, 0, Half},
        {"through glass at the only wall", false, -1, 0, false, Inner, Half},
        {"through a window that is to be opaque", true, 1, Opaque, false, 0, Half},
        {"through a wall that is to be glass", false, 1, Glass, false, Inner, WithoutShared},
        {"at a cut through walls", true, 1, 0, true, 0, Half},
        {"at a cut through glass", false, 1, 0, true, Inner, WithoutShared},
    };
    for (const Case& c : cases) {
        Prism box(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
        // The first six indices are the two triangles of the side between 45 and 135 degrees,
        // which is the wall at y = 5.
        const auto endOfWall = box.triangles.begin() + 6; // which looks along the y axis
        box.glass.assign(box.triangles.begin(), endOfWall);
        box.triangles.erase(box.triangles.begin(), endOfWall);
        // Exchanged, this one wall is opaque and the rest is glass.
        if (!c.hasWindow)
            std::swap(box.glass, box.triangles);
        Add(box);
        Add(Prism(4, std::numbers::sqrt2_v<float>, -1, 1, false), QRT4x4Matrix(QRTMathVectorf(-3, 0, 0)));
        AddCube({Side / 2, -30 * c.eye, 0});
        lentOpacity = c.lent;
        // Keeps what lies below y = 3, so the wall at 5 is taken away and the eye looks at the cut
        // itself.
        if (c.isCut)
            cuts.Append(new QRTMathPlane({0, CutAt, 0}, {0, -1, 0}));
        double within = 0, beyond = 0;
        // Lines of the box lie at a depth of exactly 5, or of 3 in the cut, and are skipped. The
        // small box lies within a depth of 1, the cube beyond at 25 or more, so 10 parts them.
        for (const Line& line : Draw({0, 100 * c.eye, 0}, {0, -c.eye, 0}).lines)
            if (const float depth = std::abs(line.points[0].y); depth != Side / 2 && depth != CutAt)
                (depth < Side ? within : beyond) += line.GetLength();
        EXPECT_NEAR(within, c.within, 0.01) << c.what;
        EXPECT_NEAR(beyond, c.beyond, 0.01) << c.what;
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

TEST_F(HiddenLines, RimsOfHolesAreSeenAroundBoltsWithOtherSides)
{
    Add(Prism(24, 10, -5, 0, true));
    Add(Prism(17, 10, -20, 1, true)); // its corners stand out of the other one
    std::vector<Line> rims;
    // Pieces of the rim of the first prism, which alone has its upper end at 0. There must be one,
    // though corners of the bolt stand out over the sides of the hole and could break it up.
    for (const Line& line : Draw({50, 0, 50}, {-1, 0, -1}).lines)
        if (line.result == 1 && std::ranges::all_of(line.points, [](const QRTMathPointf& p) { return p.z == 0; }))
            rims.push_back(line);
    ASSERT_EQ(rims.size(), 1u);
    EXPECT_GT(rims[0].GetLength(), 9 * std::numbers::pi); // what lies before the bolt
}

/// Half of it, in one line, though its sides lie below those of the shaft, and above them, and also where a cut leaves little
/// of these.
TEST_F(HiddenLines, RimsOfHolesAreSeenUpToTheOutlineOfTheirShaft)
{
    constexpr float Radius = 10;
    struct Case
    {
        int ofHole, ofShaft;
        float height;
        bool isPerspective, isCut;
    };
    std::vector<Case> cases;
    for (const auto& [ofHole, ofShaft] : {std::pair(12, 36), {12, 17}, {18, 12}, {24, 48}, {48, 12}, {64, 72}})
        for (const float height : {15.f, 40.f, 80.f})
            for (const bool isPerspective : {false, true})
                for (const bool isCut : {false, true})
                    cases.push_back({ofHole, ofShaft, height, isPerspective, isCut});
    for (const auto& [ofHole, ofShaft, height, isPerspective, isCut] : cases) {
        Add(MakeRing(ofHole, Radius, 2 * Radius, -3, 3));
        // Turned by 0.1, so that corners of shaft and hole don't fall together even where their
        // numbers of sides have much in common.
        Add(Prism(ofShaft, Radius, -20, 20, true), QRT4x4Matrix(QRTMathVectorf(0, 0, 0.1f), QRTMathPointf()));
        // Leaves what is above 2, so of the plate, which ends at 3, a layer of 1 remains.
        if (isCut)
            cuts.Append(new QRTMathPlane({0, 0, 2}, {0, 0, 1}));
        int count = 0;
        double length = 0;
        for (const Line& line : Draw({500, 70, 10 * height}, {-50, -7, -height}, isPerspective).lines) {
            // Both rims of the plate lie at height 3. The limit of 11 picks that of the hole,
            // since the outer one has radius 20.
            const bool isRim = line.result == 1 && std::ranges::all_of(line.points, [](const QRTMathPointf& p) {
                                   return p.z == 3 && std::hypot(p.x, p.y) < 1.1f * Radius;
                               });
            const bool isCorner = line.GetLength() < Radius / 20; // that stands out of the shaft
            if (isRim && !isCorner) {
                ++count;
                length += line.GetLength();
            }
        }
        EXPECT_EQ(count, 1) << ofHole << ' ' << ofShaft << ' ' << height << isPerspective << isCut;
        // Half of the circle, 31.4. The tolerance of 2.5 covers what the corners of one polygon
        // take from or add to the other.
        EXPECT_NEAR(length, std::numbers::pi * Radius, Radius / 4)
            << ofHole << ' ' << ofShaft << ' ' << height << isPerspective << isCut;
        for (QRTRep* const rep : _reps)
            rep->Destroy();
        _reps.clear();
        _instances.clear();
    }
}

/// As a lens in its rim, and a plug in a conical seat: corners of the one lie behind facets of the other.
TEST_F(HiddenLines, RimsOfWhatFillsAHoleAreWholeHoweverItWasDivided)
{
    constexpr float Radius = 10;
    for (const float cone : {0.f, 2.f})
        for (const auto& [ofHole, ofPlug] : {std::pair(24, 36), {64, 72}, {36, 24}})
            for (const bool isPerspective : {false, true}) {
                std::vector<double> lengths;
                for (const double widest : {1, 2, 4}) {
                    // The hole gets facets of different width while the plug stays the same. What
                    // is seen of the plug may hardly depend on that.
                    Add(MakeTurned({{Radius - cone, -3}, {2 * Radius, -3}, {2 * Radius, 3}, {Radius + cone, 3}}, ofHole,
                                   widest));
                    Add(MakeTurned({{0, -3}, {Radius - cone, -3}, {Radius, 0}, {0, 0}}, ofPlug, 1),
                        QRT4x4Matrix(QRTMathVectorf(0, 0, 0.1f), QRTMathPointf()));
                    lengths.push_back(Draw({500, 70, 600}, {-50, -7, -60}, isPerspective).GetLength(false, 2));
                    for (QRTRep* const rep : std::exchange(_reps, {}))
                        rep->Destroy();
                    _instances.clear();
                }
                // Shows first that there is a rim at all, at least 80 percent of its half.
                // Otherwise three equal lengths of nothing would pass the comparison that follows.
                EXPECT_GT(lengths[0], std::numbers::pi * Radius * 0.8);
                EXPECT_THAT(lengths, testing::Each(DoubleNear(lengths[0], Radius / 5)))
                    << cone << ' ' << ofHole << ' ' << ofPlug << isPerspective;
            }
}

/// Seen from the corner, the far edge of the lower one runs right behind the diagonal of a face.
TEST_F(HiddenLines, ABlockHidesTheEdgeBelowItSeenFromTheCorner)
{
    for (int i = 0; i < 50; ++i) {
        // Fifty places, since floats round differently at each, and the edge lies so close to a
        // diagonal that this may decide.
        const QRTMathVectorf place = QRTMathVectorf(5, 6.1f, -1.2f) * static_cast<float>(i);
        const float length = 2.5f; // of the lower one, by that of the upper one
        AddCube(place);
        // Stretched to 25 and shifted by -7.5, the lower block reaches from -20 to 5 along x, so
        // its right side is flush with that of the cube.
        Add(_instances[0].prism,
            QRT4x4Matrix(QRTMathVectorf(length, 0, 0), QRTMathVectorf(0, 1, 0), QRTMathVectorf(0, 0, 1),
                         place + QRTMathVectorf((1 - length) * Side / 2, 0, -Side)));
        const Drawing drawing = Draw(QRTMathPointf(100, 100, 100) + place, {-1, -1, -1});
        // The cube shows 90. Of the lower block 95 more are seen: 15 beside the cube in front, 35
        // at its foot, three uprights of 10, its left upper edge of 10, and 5 of the far one. Of
        // that far edge the cube hides the 10 next to it, which is the stretch behind the
        // diagonal.
        EXPECT_THAT(drawing.GetLength(), DoubleNear((11 + 3 * length) * Side, 0.01)) << i;
        for (QRTRep* const rep : _reps)
            rep->Destroy();
        _reps.clear();
        _instances.clear();
    }
}

/// The leading edge of a tailplane: its upper and lower halves overlap a hair behind it, so that slivers of both show there. Those
/// of one side hide nothing of the other one.
TEST_F(HiddenLines, SliversHideNothingBeyondTheirEnds)
{
    constexpr float Tip = 1300, Sweep = 120;
    for (const float overlap : {0.f, 0.001f, 0.014f, 0.1f}) {
        for (const float up : {1.f, -1.f})
            for (const float right : {1.f, -1.f}) {
                Prism half(4, 1, 0, 1, false);
                // Eight points in the order of a prism with four sides, one at the root and one at
                // the tip for each corner. Signs mirror the half up and down and to both sides.
                // The last pair reaches over the middle by the overlap, into the other half.
                half.points = {
                    0,           0,       0,           Sweep,   Tip * right,   0,         144,         0,
                    24 * up,     210,     Tip * right, 15 * up, 146,           0,         22 * up,     212,
                    Tip * right, 13 * up, 2,           0,       -overlap * up, Sweep + 2, Tip * right, -overlap * up};
                // Just the leading edge is a line, and both halves of one side have it in the same
                // place.
                half.lines = {0, 3};
                Add(half);
            }
        for (const bool isPerspective : {false, true}) {
            double length = 0;
            for (const Line& line : Draw({-3000, 0, 0}, {1, 0, 0}, isPerspective).lines)
                if (std::ranges::all_of(line.points, [](const QRTMathPointf& p) { return std::abs(p.z) < 0.2f; }))
                    length += line.GetLength();
            // Two sides of hypot(120, 1300), about 1305.5 each. The edge that upper and lower half
            // share counts once, and slivers may neither cut it nor make it longer.
            EXPECT_NEAR(length, 2 * std::hypot(Sweep, Tip), 1) << overlap << isPerspective;
        }
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

/// As they do when they were placed flush, in floats.
TEST_F(HiddenLines, PartsThatLieAHairInOthersShowTheirEdges)
{
    constexpr float Hair = 0.0005f, Sheet = 0.05f;
    // Sunk by a hair of 0.0005 the cube still shows its nine edges, as if it stood on the plate.
    // Sunk by 0.05 its two lower edges are really covered, and seven remain.
    for (const auto& [depth, seen] : {std::pair(Hair, 9), {Sheet, 7}}) {
        AddCube({});
        Add(Prism(4, 2 * Side, -2 * Side, depth - Side / 2, false)); // it stands on this one
        for (const bool isPerspective : {false, true})
            EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}, isPerspective).GetLength(false, 1),
                        DoubleNear(seen * Side, 0.2))
                << depth << isPerspective;
        for (QRTRep* const rep : _reps)
            rep->Destroy();
        _reps.clear();
        _instances.clear();
    }
}

/// Far from the origin of the scene floats round parts apart that lie on each other, at each angle otherwise.
TEST_F(HiddenLines, PartsThatStandOnOthersShowTheirEdgesFarFromTheOrigin)
{
    for (const float distance : {12e3f, 1e6f})
        for (const bool isPerspective : {false, true})
            for (int angle = 0; angle < 360; angle += 10) {
                // The whole scene grows with its distance, so it is as hard for floats at both. At
                // 1e6 they are 1 / 16 apart, and the upper box is 25 high and stands on a face
                // that was rounded by itself.
                const float turn = static_cast<float>(angle * std::numbers::pi / 180), length = distance / 2500,
                            height = length / 16;
                const QRT4x4Matrix group({std::cos(turn), 0, -std::sin(turn)}, {0, 1, 0},
                                         {std::sin(turn), 0, std::cos(turn)}, {});
                const QRTMathVectorf place(distance, -distance / 9, distance / 7);
                const auto add = [&](float radius, float bottom) {
                    Add(Prism(4, radius * length, 0, height, false),
                        QRT4x4Matrix(place + QRTMathVectorf(0, 0, bottom)) * group);
                };
                add(2, -height);
                add(0.5f, 0);
                // The eye moves with the place and is turned with it, so the picture is the same
                // at each angle. What differs is how the coordinates are rounded.
                const QRTMathPointf eye = QRTMathPointf(5 * length, 4 * length, 4 * length) + place;
                sizeOfDots = isPerspective ? 1e-3 : 1e-2 * length;
                double seen = 0;
                for (const Line& line : Draw(group * eye, group * QRTMathDirectionf(-5, -4, -4), isPerspective).lines)
                    seen += line.part == 1 ? line.GetLength() : 0;
                const double side = length * std::numbers::sqrt2 / 2;
                // The upper box shows nine edges as a cube does: six level ones and three upright.
                // Its lower edges lie in the face it stands on and are the first to be lost. The
                // tolerance is a part of its size.
                EXPECT_NEAR(seen, 6 * side + 3 * height, length / 20) << distance << ' ' << angle << isPerspective;
                for (QRTRep* const rep : std::exchange(_reps, {}))
                    rep->Destroy();
                _instances.clear();
            }
}

/// A picture lies a little above a part, so that they don't tear. It would hide the far edges and what stands there. Where it is clear
/// for a part its own border doesn't show either.
TEST_F(HiddenLines, LabelsLeaveTheLinesOfWhatTheyLieOn)
{
    constexpr float Top = Side / 2;
    AddCube({});
    Add(Prism(4, 1, Top, Top + 2, false));
    for (const bool isPerspective : {false, true}) {
        // Adds up the lines either of the label, which is part 2, or of the cube and the box
        // together.
        const auto getLength = [&](bool ofLabel = false) {
            double length = 0;
            for (const Line& line : Draw({50, 40, 30}, {-50, -40, -30}, isPerspective).lines)
                length += (line.part == 2) == ofLabel ? line.GetLength() : 0;
            return length;
        };
        const double alone = getLength();
        for (const auto& [height, isOnPart] : {std::pair(0.0005f, true), {0.005f, true}, {0.5f, false}}) {
            Prism label(4, Side / std::numbers::sqrt2_v<float>, Top + height, Top + 1, false);
            // A square out of the four lower corners, facing up. The upper points of the prism are
            // there but no triangle uses them.
            label.triangles = {0, 6, 12, 0, 12, 18};
            label.lines.clear();
            Add(label);
            for (const unsigned char opacity : {255, 200}) {
                ShowPicture(opacity);
                // Within 0.005 of the face the label leaves the lines as they were. At 0.5 it is a
                // sheet of its own and hides what lies behind it, also when it is a little
                // transparent.
                if (isOnPart)
                    EXPECT_THAT(getLength(), DoubleNear(alone, 0.05)) << height << isPerspective;
                else
                    EXPECT_LT(getLength(), alone - 1) << height << isPerspective;
                // An opaque label shows its border, one with an alpha of 200 doesn't.
                EXPECT_EQ(getLength(true) > 0, opacity == 255) << height << isPerspective;
            }
            // Takes away just this label; the cube and the box stay for the next one.
            _reps.back()->Destroy();
            _reps.pop_back();
            _instances.pop_back();
        }
    }
}

/// Seen from the side the ridge lies behind one facet, and below the other one.
TEST_F(HiddenLines, ABentLabelHidesTheRidgeBelowIt)
{
    constexpr float Height = 0.005f, Slope = 0.2f, Half = 5, OfLabel = 4, Bend = 0.6f * Height;
    Prism roof(4, 1, 0, 1, true);
    roof.points.clear();
    // Three points on each of two ends: the left eave, the ridge at x = 0 and the right eave, each
    // lower by 1 than the ridge.
    for (const float y : {-Half, Half})
        roof.points.insert(roof.points.end(), {-Half, y, -Slope * Half, 0, y, 0, Half, y, -Slope * Half});
    roof.triangles = {0, 3, 12, 0, 12, 9, 3, 6, 15, 3, 15, 12};
    roof.lines = {3, 12};
    Add(roof);
    const auto getLength = [&] {
        double length = 0;
        for (const Line& line : Draw({50, 0, 50}, {-1, 0, -1}).lines)
            length += line.points.front().x == 0 && line.points.back().x == 0 ? line.GetLength() : 0;
        return length;
    };
    EXPECT_NEAR(getLength(), 2 * Half, 0.01);
    Prism label = roof;
    label.points.clear();
    // The bend of the label lies 0.003 beside the ridge and 0.005 above it. A look at 45 degrees
    // from the ridge meets the label behind this bend, on its right facet, while straight above
    // the ridge is the left one.
    for (const float y : {-OfLabel, OfLabel})
        label.points.insert(label.points.end(), {-OfLabel, y, Height - Slope * OfLabel, Bend, y, Height, OfLabel, y,
                                                 Height - Slope * OfLabel});
    label.lines.clear();
    Add(label);
    ShowPicture(255);
    // The ridge is 10 long and the label covers 8 of it, so 1 remains at each end.
    EXPECT_NEAR(getLength(), 2 * (Half - OfLabel), 0.1);
}

/// Though it lies nearer to a facet than the round surface may.
TEST_F(HiddenLines, RoundWallsHideWhatEndsWithinThem)
{
    constexpr int Sides = 12;
    constexpr float Inner = 40, Outer = 60, Below = 0.5f;
    const float flat = std::cos(std::numbers::pi_v<float> / Sides); // how near facets come to the axis
    Add(MakeRing(Sides, Inner, Outer, -20, 20));
    // The facets face along x and come as near as 38.64 and 57.96 to the axis. Each cube ends 0.5
    // within the wall, less than the 1.4 and 2 by which a circle through the corners would lie
    // beyond the facet.
    for (const float place : {Inner * flat + Below + Side / 2, Outer * flat - Below - Side / 2})
        for (const float side : {-1.f, 1.f})
            AddCube({side * place, 0, 0});
    for (const bool isPerspective : {false, true})
        for (const float height : {0.f, 40.f, 90.f}) {
            const Drawing drawing = Draw({200, 30, 2 * height}, {-200, -30, -2 * height}, isPerspective);
            // Results rise from line to line. If the last one belongs to the wall, which is result
            // 1, no cube has shown a line.
            EXPECT_EQ(drawing.lines.back().result, 1u) << height << isPerspective;
        }
}

/// A hollow sheet of two facets may be round, unless its normals lean in the bend alone. A level bar crosses it, and is seen
/// between the facets and beyond them.
TEST_F(HiddenLines, SheetsWithABendHideWhatLiesCloseBelow)
{
    constexpr float Width = 300, Length = 100, Turn = 0.13f, Height = 10, Beyond = 100;
    const float rise = Width * std::tan(Turn);
    const auto getSeen = [&](float lean) {
        Prism sheet(3, 1, 0, 1, true);
        sheet.points.clear();
        for (const int side : {-1, 0, 1})
            for (const float y : {0.f, Length}) {
                sheet.points.insert(sheet.points.end(), {side * Width, y, side == 0 ? 0 : rise});
                // The middle normal is upright and the outer ones lean inwards. With a lean of
                // Turn they are exactly those of the flat facets, so the sheet bends in the middle
                // alone. With twice that they fit a round sheet, of which the facets are chords.
                sheet.normals.insert(sheet.normals.end(), {std::sin(-side * lean), 0, std::cos(side * lean)});
            }
        sheet.triangles = {0, 6, 9, 0, 9, 3, 6, 12, 15, 6, 15, 9};
        sheet.lines = {0, 3, 12, 15};
        Add(sheet);
        // Turns the prism so that its length runs along x, at a height of 10 over the lowest place
        // of the sheet.
        Add(Prism(4, 1, -Width - Beyond, Width + Beyond, false),
            QRT4x4Matrix({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {0, Length / 2, Height}));
        double seen = 0;
        for (const Line& line : Draw({0, 0, 1000}, {0, 0, -1}).lines)
            seen += line.part == 1 ? line.GetLength() : 0;
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
        return seen;
    };
    // The facets rise above the bar at 10 / tan(0.13), about 76 from the middle, and end 100
    // before the bar does. From above the bar has two sides, each seen to the left and right,
    // hence four times the sum.
    const double flat = 4 * (Height / std::tan(Turn) + Beyond);
    EXPECT_NEAR(getSeen(Turn), flat, 30);
    // A round sheet lies lower than its facets between the corners, so more of the bar must be
    // seen than over flat ones.
    EXPECT_GT(getSeen(2 * Turn), flat + 100);
}

/// Its line runs on over the bend, far from the plate. Where the sheet is cut its flat side is as flat.
TEST_F(HiddenLines, APlateHidesTheLineOfAFlatSheetThatBendsFarOff)
{
    constexpr float Width = 60, Length = 300, Radius = 200, Turn = 0.26f, Thickness = 1, Covered = 20;
    constexpr int Steps = 6;
    Prism sheet(3, 1, 0, 1, true);
    sheet.points.clear();
    sheet.triangles.clear();
    sheet.lines.clear();
    for (int row = -1; row <= Steps; ++row) {
        // Rows -1 and 0 both have angle 0 and span the flat piece, from -300 to 300. Each row
        // after them turns on by 0.26.
        const float angle = Turn * static_cast<float>(std::max(row, 0));
        for (const float x : {-Width, 0.f, Width}) {
            const float y = row < 0 ? -Length : Length + Radius * std::sin(angle);
            sheet.points.insert(sheet.points.end(), {x, y, Radius * (std::cos(angle) - 1)});
            sheet.normals.insert(sheet.normals.end(), {0, std::sin(angle), std::cos(angle)});
        }
        // A row has three points, nine floats: b is where the row just added begins and a the one
        // before it. In row -1 there is none before it, so triangles and lines start with row 0.
        const int end = static_cast<int>(sheet.points.size()), a = end - 18, b = end - 9;
        for (int i = 0; i < 6 && row >= 0; i += 3)
            sheet.triangles.insert(sheet.triangles.end(), {a + i, a + i + 3, b + i + 3, a + i, b + i + 3, b + i});
        if (row >= 0)
            sheet.lines.insert(sheet.lines.end(), {a + 3, b + 3});
    }
    Add(sheet);
    const double whole = GetLengthAtX(0);
    EXPECT_GT(whole, 2 * Length + Radius);
    Add(Prism(4, Covered / std::numbers::sqrt2_v<float>, 0, Thickness, false));
    // The plate is 20 wide and lies across the line, which loses just this much. Its own sides run
    // at x = -10 and 10 and aren't counted.
    EXPECT_NEAR(GetLengthAtX(0), whole - Covered, 0.01);
    // Takes away what lies left of -30. The line at 0 stays, and so must what is hidden of it.
    cuts.Append(new QRTMathPlane(QRTMathPoint(-Width / 2, 0, 0), QRTMathDirection(1, 0, 0)));
    EXPECT_NEAR(GetLengthAtX(0), whole - Covered, 0.01);
}

/// Both slopes of the capping hardly part in the mitre, where its ridge turns by a right angle.
TEST_F(HiddenLines, APlateHidesTheRidgeOfACappingThatIsMitredFarOff)
{
    constexpr float Length = 300, Width = 40, Ridge = 10, Above = 5, Covered = 100;
    Prism capping(3, 1, 0, 1, true);
    capping.points.clear();
    for (const float side : {-Width, 0.f, Width}) {
        const float height = side == 0 ? Ridge : 0;
        // Each of the three long lines has three points: its start, the mitre, where it turns into
        // x, and its end. The ridge turns at (0, 300).
        capping.points.insert(capping.points.end(),
                              {side, 0, height, side, Length - side, height, Length, Length - side, height});
    }
    capping.triangles.clear();
    for (const int a : {0, 3, 9, 12})
        capping.triangles.insert(capping.triangles.end(), {a, a + 9, a + 3, a + 9, a + 12, a + 3});
    capping.lines = {9, 12, 12, 15};
    Add(capping);
    EXPECT_NEAR(GetLengthAtX(0), Length, 0.01);
    Add(Prism(4, Covered * std::numbers::sqrt2_v<float>, Ridge + Above, Ridge + 2 * Above, false));
    // The plate reaches 100 to each side of the origin, and the ridge starts there. So it covers
    // 100 of the 300 that run along y.
    EXPECT_NEAR(GetLengthAtX(0), Length - Covered, 0.01);
}

/// The round panel may lie as far above the middle of its facets as the tape does, but not at its end, which that covers.
TEST_F(HiddenLines, ATapeHidesTheEndOfACoarsePanelBelowIt)
{
    constexpr float Width = 300, Length = 100, Drop = 40, Covered = 25;
    Prism panel(3, 1, 0, 1, true), tape = panel;
    panel.points.clear();
    for (const int side : {-1, 0, 1})
        for (const float y : {0.f, Length})
            panel.points.insert(panel.points.end(), {side * Width, y, side == 0 ? 0 : -Drop});
    panel.triangles = {0, 6, 9, 0, 9, 3, 6, 12, 15, 6, 15, 9};
    panel.lines = {0, 6, 6, 12, 3, 9, 9, 15, 0, 3, 12, 15};
    Add(panel);
    // The tape is level, 10 above the panel at its inner edge. Towards the end of the panel the
    // gap grows to 13, less than a round surface might rise over the middle of facets that are 300
    // wide.
    const float inner = Width - Covered, outer = Width + Covered, height = 10 - Drop * inner / Width;
    tape.points = {inner, -5, height, outer, -5, height, outer, Length + 5, height, inner, Length + 5, height};
    tape.triangles = {0, 3, 6, 0, 6, 9};
    tape.lines.clear();
    Add(tape);
    for (const bool isPerspective : {false, true}) {
        double length = 0;
        for (const Line& line : Draw({0, Length / 2, 5000}, {0, 0, -1}, isPerspective).lines)
            length += line.part == 0 ? line.GetLength() : 0;
        // Both long borders are seen from one end up to the tape, 575 across and a little more
        // along the slope. The border at the left end adds 100, and the one under the tape must be
        // gone.
        EXPECT_NEAR(length, 2 * (Width + inner) * std::hypot(1, Drop / Width) + Length, 2) << isPerspective;
    }
}

/// A strap is thinner than its bend may be round, and has seams of different lengths on both sides.
TEST_F(HiddenLines, ABentStrapHidesTheSeamOnItsOtherSide)
{
    constexpr float Length = 300, Width = 44, Above = 20, Below = 30;
    for (const auto& [thickness, slope] : {std::pair(1.f, 0.05f), {1, 0.3f}, {5, 0.3f}, {12, 0.5f}}) {
        Prism strap(6, 1, 0, 1, true), seams = strap;
        strap.points.clear();
        // Six corners of a band that is bent at x = 0 and equally thick measured along y. Each is
        // written twice, at both ends of its width of 44.
        for (const auto& [x, y] : {std::pair(0.f, 0.f),
                                   {-Length, slope * Length},
                                   {-Length, slope * Length - thickness},
                                   {0, -thickness},
                                   {Length, slope * Length - thickness},
                                   {Length, slope * Length}})
            strap.points.insert(strap.points.end(), {x, y, 0, x, y, Width});
        Add(strap);
        seams.points.clear();
        // One line lies 0.1 above the strap and 20 long, the other one 0.1 below it and 30 long.
        // The lengths tell which of them is seen.
        for (const auto& [z, apart] : {std::pair(Above, 0.1f), {Below, -thickness - 0.1f}})
            for (const float height : {0.f, z})
                seams.points.insert(seams.points.end(), {-Length / 2, slope * Length / 2 + apart, height + 5});
        seams.triangles.clear();
        seams.lines = {0, 3, 6, 9};
        Add(seams);
        // From each side just the seam on that side counts. If the strap were taken for round
        // where it is bent, the other one could show through, or this one be lost.
        for (const auto& [side, seen] : {std::pair(1.f, Above), {-1.f, Below}}) {
            double length = 0;
            for (const Line& line : Draw({0, side * 1000, 0}, {0, -side, 0}).lines)
                length += line.part == 1 ? line.GetLength() : 0;
            EXPECT_NEAR(length, seen, 0.01) << thickness << ' ' << slope << ' ' << side;
        }
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

/// The strap stands on a plate, in which lines run below it.
TEST_F(HiddenLines, ABentStrapHidesTheLinesThatRunBelowIt)
{
    constexpr float Length = 300, Width = 44, Thickness = 1, Slope = 0.3f, Below = 0.5f, Reach = 200;
    Prism strap(6, 1, 0, 1, true), line = strap;
    strap.points.clear();
    for (const auto& [x, y] : {std::pair(0.f, 0.f),
                               {-Length, Slope * Length},
                               {-Length, Slope * Length - Thickness},
                               {0, -Thickness},
                               {Length, Slope * Length - Thickness},
                               {Length, Slope * Length}})
        strap.points.insert(strap.points.end(), {x, y, 0, x, y, Width});
    Add(strap);
    line.triangles.clear();
    line.lines = {0, 3};
    for (const float x : {-250.f, -100.f, 150.f}) {
        // The lines lie 0.5 below the foot of the strap, two under its left arm and one under its
        // right.
        line.points = {x, -Reach, -Below, x, Reach, -Below};
        Add(line);
    }
    std::map<int, double> lengths;
    for (const Line& seen : Draw({0, 1000, 1000}, {0, -1, -1}).lines)
        lengths[seen.part] += seen.GetLength();
    // At 45 degrees a strap 44 high covers 44 of each line, and its thickness 1 more: 400 - 45 =
    // 355. A part without lines has length 0 in the map and fails.
    for (const int part : {1, 2, 3})
        EXPECT_NEAR(lengths[part], 2 * Reach - Width - Thickness, 0.01) << part;
}

/// They were divided otherwise than the tube.
TEST_F(HiddenLines, AThinTubeHidesTheRingsInItAndShowsThoseOnIt)
{
    constexpr float Inner = 49.5f, Outer = 50;
    constexpr int Rings = 2;
    // Facets of 24 sides come 0.43 nearer to the axis than their corners, nearly the whole wall of
    // 0.5. So rings with 35 sides lie partly in the wall, and depth alone doesn't tell on which
    // side they belong.
    for (const auto& [radius, seen] : {std::pair(Outer, Rings * std::numbers::pi * Outer), {Inner, 0}}) {
        Add(MakeRing(24, Inner, Outer, -20, 20));
        Prism rings(35, radius, -5, 5, true);
        rings.triangles.clear();
        Add(rings);
        double length = 0;
        for (const Line& line : Draw({200, 0, 0}, {-1, 0, 0}).lines)
            length += line.part == 1 ? line.GetLength() : 0;
        // On the outer side half of each of two rings is seen. On the inner one the tolerance is 0
        // as well, so not one piece may show.
        EXPECT_NEAR(length, seen, 0.03 * seen) << radius;
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

/// Wings whose tips are lifted lie in each other at their roots, less deep than their round surface may lie from its facets. Those
/// that are level touch there, and have one edge.
TEST_F(HiddenLines, RoundPartsHideEdgesThatLieInThem)
{
    constexpr float Width = 600;
    Prism wing(6, 1, 0, 1, true);
    wing.points.clear();
    // The points of a prism with six corners are replaced by the section of the wing, at its root
    // at y = 0 and its tip at y = 2000.
    for (const auto& [x, z] : {std::pair(0.f, 50.f), {150, 80}, {300, 90}, {450, 80}, {Width, 50}, {300, 0}})
        wing.points.insert(wing.points.end(), {x, 0, z, x, 2000, z});
    // Level wings meet in one upper edge: two stretches of 153 and two of 150.3 make 606. Lifted,
    // each root tilts into the other wing and its edge must vanish.
    for (const auto& [lift, seen] : {std::pair(0.f, 606), {0.05f, 0}, {0.2f, 0}})
        for (const bool isMirrored : {false, true}) {
            const float c = std::cos(lift), s = std::sin(lift);
            Add(wing, QRT4x4Matrix({1, 0, 0}, {0, c, s}, {0, -s, c}, {0, 0, 0}));
            // The other wing points to negative y. It is either mirrored, which turns its facets
            // inside out, or turned by half a round and moved back by its width.
            Add(wing,
                QRT4x4Matrix({isMirrored ? 1.f : -1.f, 0, 0}, {0, -c, s}, {0, s, c}, {isMirrored ? 0 : Width, 0, 0}));
            for (const bool isPerspective : {false, true}) {
                double length = 0;
                // Lines near the roots alone; the long edges of the wings leave this strip.
                for (const Line& line : Draw({Width / 2, 0, 5000}, {0.001f, 0, -1}, isPerspective).lines)
                    if (std::ranges::all_of(line.points, [](const QRTMathPointf& p) { return std::abs(p.y) < 20; }))
                        length += line.GetLength();
                EXPECT_NEAR(length, seen, 1) << lift << isMirrored << isPerspective;
            }
            for (QRTRep* const rep : std::exchange(_reps, {}))
                rep->Destroy();
            _instances.clear();
        }
}

/// Its sides are hardly farther apart than that is wide.
TEST_F(HiddenLines, ABentWireIsOneLineWithoutGaps)
{
    Add(MakeCoil(5, 0.3f, 24, 64));
    const auto getLength = [&] { return Draw({100, 100, 100}, {-1, -1, -1}).GetLength(); };
    const double ofBothSides = getLength();
    sizeOfDots = 0.8;
    EXPECT_THAT(getLength(), DoubleNear(ofBothSides / 2, 0.01 * ofBothSides));
}

TEST_F(HiddenLines, HolesNarrowerThanALineShow)
{
    Add(MakeRing(24, 0.3f, 20, -3, 3));
    const auto getLength = [&] { return Draw({0, 0, 100}, {0, 0, -1}).GetLength(); };
    const double ofBothCircles = getLength();
    sizeOfDots = 0.8;
    // The hole is 0.6 wide, less than a line, and must still be there.
    EXPECT_NEAR(getLength(), ofBothCircles, 1) << "the hole may have become a dot";
    EXPECT_GT(getLength(), 2 * 3.13 * 20 + 0.1);
}

/// The next coil lies right behind the outline of the one before, which doesn't end on it. The wire is 5.5 thick.
TEST_F(HiddenLines, CloselyWoundCoilsShowTheLinesBetweenThem)
{
    constexpr int Turns = 8, Sides = 12, Steps = 24, Rows = Turns * Steps + 1;
    constexpr float Radius = 30, Wire = 2.75f;
    const auto makePipe = [&](const Prism& spring) {
        auto *const spine = new float[3 * Rows], *const sections = new float[spring.points.size()];
        std::ranges::copy(spring.points, sections);
        for (int i = 0; i < 3 * Rows; ++i) { // between two points that lie opposite
            // Row i / 3 begins at 36 floats for each row before it, and i % 3 picks x, y or z. For
            // i = 4 this is float 37, and its opposite lies 18 floats further on. Their mean is
            // the middle of the wire.
            const int first = i / 3 * 3 * Sides + i % 3;
            spine[i] = (sections[first] + sections[first + 3 * Sides / 2]) / 2;
        }
        float start[] = {0, -1, 0}, end[] = {0, 1, 0};
        return new QRT3DCustomRep(new QRT3DCurvedPipeGP(spine, Rows, sections, Sides, start, end, Wire), {});
    };
    const std::pair<QRTMathDirectionf, bool> views[] = {
        {{-1, -0.3f, -0.5f}, false}, {{-1, -0.3f, -0.5f}, true}, {{-1, 0, -0.1f}, false}, {{-0.3f, -0.1f, -1}, false}};
    for (const float pitch : {5.6f, 6.f, 7.f, 9.f})
        for (const auto& [sight, isPerspective] : views) {
            // Draws what was added and empties the scene, so each shape is measured by itself and
            // in the same place.
            const auto takeLength = [&] {
                const QRTMathPointf eye = QRTMathPointf(0, 0, Turns * pitch / 2) - sight * 300;
                const double length = Draw(eye, sight, isPerspective).GetLength();
                for (QRTRep* rep : std::exchange(_reps, {}))
                    rep->Destroy();
                _instances.clear();
                return length;
            };
            // The same eight rings are drawn twice, as eight parts and as one body. Gathering them
            // for the second time happens while the first are added.
            Prism rings = MakeCoil(Radius, Wire, Sides, Steps);
            Add(rings);
            for (int i = 1; i < Turns; ++i) {
                Prism ring = MakeCoil(Radius, Wire, Sides, Steps);
                for (std::size_t z = 2; z < ring.points.size(); z += 3)
                    ring.points[z] += static_cast<float>(i) * pitch;
                Add(ring);
                Join(ring, rings);
            }
            const double apart = takeLength();
            Add(rings);
            // What one body hides of itself must agree with what parts hide of each other, to 1
            // percent. At a pitch of 5.6 the coils are just 0.1 apart.
            EXPECT_THAT(takeLength(), DoubleNear(apart, 0.01 * apart)) << "rings of one body, " << pitch;
            const Prism spring = MakeCoil(Radius, Wire, Sides, Steps, pitch, Turns);
            Add(spring);
            const double wound = takeLength();
            // A spring rises while it goes round and has open ends, so it is compared with the
            // rings less strictly.
            EXPECT_THAT(wound, DoubleNear(apart, 0.12 * apart)) << "a spring, " << pitch;
            _reps.push_back(makePipe(spring));
            // The pipe wasn't made by Add, so its description is added by hand to keep both lists
            // equally long.
            _instances.push_back({spring, {}, 0});
            EXPECT_THAT(takeLength(), DoubleNear(wound, 0.01 * wound)) << "a pipe, " << pitch;
        }
}

/// Its facets are as long as itself, so their corners lie before the eye and behind it.
TEST_F(HiddenLines, APipeThatRunsPastTheEyeHasBothOutlines)
{
    constexpr float Length = 5000, Height = 2000, Distance = 500;
    Add(MakeRing(36, 13.6f, 16.85f, 0, Length));
    for (int degrees = 0; degrees < 360; degrees += 23)
        for (const float upwards : {-2.f, -0.5f, 0.5f, 2.f}) {
            const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180;
            const float x = std::cos(angle), y = std::sin(angle);
            float upright = 0;
            for (const Line& line : Draw({x * Distance, y * Distance, Height}, {-x, -y, upwards}, true).lines)
                upright += std::abs(line.points.back().z - line.points.front().z);
            // The height at which the plane through the eye, square to the sight, meets the axis.
            // With upwards = 2 it is 2000 - 250 = 1750, so the 3250 above are seen; with -2 it is
            // 2250, and what lies below is seen.
            const float besideEye = Height - Distance / upwards, seen = upwards > 0 ? Length - besideEye : besideEye;
            // One outline on each side of the pipe. If the facets were dropped because a corner
            // lies behind the eye, both would be missing.
            EXPECT_NEAR(upright, 2 * seen, 0.01f * seen) << degrees << ' ' << upwards;
        }
}

/// In rows of as many, side by side.
static Prism MakeRings(int rows, float bottom)
{
    constexpr float Spacing = 30;
    const Prism one = MakeRing(24, 8, 10, bottom, bottom + 5);
    Prism rings = one;
    for (int i = 1; i < rows * rows; ++i) {
        // Copies the first ring and moves it by its column and row. The rings never touch, as they
        // are 20 wide and 30 apart.
        Prism other = one;
        for (std::size_t k = 0; k < other.points.size(); k += 3) {
            other.points[k] += Spacing * static_cast<float>(i % rows);
            other.points[k + 1] += Spacing * static_cast<float>(i / rows);
        }
        Join(other, rings);
    }
    return rings;
}

TEST_F(HiddenLines, PartsWithManyDetailsAreAsFastWhereTheyStandFarApart)
{
    const auto measure = [&] {
        // Time of the processor rather than of the clock on the wall, so that other programs
        // disturb it less. Tests compare two such times and set no limit in seconds.
        const std::clock_t start = std::clock();
        EXPECT_FALSE(Draw({0, 0, 100}, {0.1f, 0.1f, -1}).lines.empty());
        return static_cast<double>(std::clock() - start);
    };
    const Prism rings = MakeRings(30, 0);
    Add(rings);
    measure(); // the engine learns the shape
    const double alone = measure();
    Add(rings, QRT4x4Matrix(QRTMathVectorf(50000, 50000, 0)));
    // Twice the rings should take about twice as long. A search divided evenly over the whole
    // extent, now 50000 wide, would put each group into a few cells and compare its rings with
    // each other.
    EXPECT_LT(measure(), 10 * alone);
}

/// All windows lie in one plane, which the eye sees from the edge, and their lines upon each other.
TEST_F(HiddenLines, ARowOfHousesIsAboutAsFastFromItsEndHoweverLongItIs)
{
    constexpr float BeforeWall = 0.01f;
    Prism house(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    for (float x = -4; x < 4; ++x)
        for (float z = -4; z < 4; z += 2) {
            // Index of the first float of the new window, and those of its four corners from
            // there. Eight columns and four rows make 32 windows on each house.
            const int first = static_cast<int>(house.points.size()), ends[] = {0, 3, 6, 9};
            for (const auto& [right, up] : {std::pair(0.f, 0.f), {0.5f, 0.f}, {0.5f, 1.f}, {0.f, 1.f}})
                house.points.insert(house.points.end(), {x + right, -Side / 2 - BeforeWall, z + up});
            for (const int i : {0, 1, 2, 0, 2, 3})
                house.triangles.push_back(first + ends[i]);
            for (const int i : {0, 1, 1, 2, 2, 3, 3, 0})
                house.lines.push_back(first + ends[i]);
        }
    house.areLinesApart = true;
    sizeOfDots = 0.02;
    const auto measure = [&](int count) {
        while (static_cast<int>(_instances.size()) < count)
            Add(house, QRT4x4Matrix(QRTMathVectorf(Side * static_cast<float>(_instances.size()), 0, 0)));
        const QRTMathPointf eye(-100, 0, 0);
        Draw(eye, {1, 0, 0}); // the engine learns the shapes
        const std::clock_t start = std::clock();
        // The direction differs by a hair from the drawing before, so that the places can't simply
        // be taken from it. However many houses there are, eight lines are seen from the end.
        EXPECT_EQ(Draw(eye, {1, 1e-7f, 0}).lines.size(), 8);
        return static_cast<double>(std::clock() - start);
    };
    const double few = measure(40);
    // Four times as many houses may take twelve times as long. Comparing each with each would take
    // sixteen times.
    EXPECT_LT(measure(160), 12 * few);
}

/// As where an assembly lost its positions. The one that is selected shows its lines.
TEST_F(HiddenLines, EqualPartsInOnePlaceTakeNoLongerThanManyOthers)
{
    const auto measure = [&](int count) {
        while (static_cast<int>(_instances.size()) < count)
            AddCube({});
        looks.assign(_instances.size(), {});
        // A highlighted part differs in its look, so it must not be dropped together with those
        // that are equal to it.
        looks.back().SetHighlightMode(1);
        Draw({50, 40, 30}, {-50, -40, -30}); // the engine learns the shapes
        const std::clock_t start = std::clock();
        const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -29.9f});
        const double duration = static_cast<double>(std::clock() - start);
        // The nine seen edges come twice: once for the equal cubes together and once for the
        // highlighted one, which is drawn last.
        EXPECT_THAT(drawing.GetLength(), DoubleNear(2 * 9 * Side, 0.01)) << count;
        EXPECT_EQ(drawing.lines.back().part, count - 1);
        return duration;
    };
    const double few = measure(100);
    // Four times the parts in less than eight times the time, which comparing all pairs wouldn't
    // reach.
    EXPECT_LT(measure(400), 8 * few);
}

/// It takes up most of what a camera could see, and nothing of what there is to see.
TEST_F(HiddenLines, ARailPastTheEyeDoesntMakeManySmallPartsSlow)
{
    constexpr float Distance = 2000, Beside = -1500;
    Add(MakeRings(20, Distance));
    const auto measure = [&] {
        const std::clock_t start = std::clock();
        EXPECT_FALSE(Draw({300, 300, 0}, {0, 0.01f, 1}, true).lines.empty());
        return static_cast<double>(std::clock() - start);
    };
    measure(); // the engine learns the shape
    const double alone = measure();
    // Hides the member of the same name, so this is the section of the rail and nothing is cut by
    // it. It goes up at radius 20 and back down at 15, from -4000 to 500, which is past the eye at
    // 0.
    std::vector<std::pair<float, float>> profile;
    constexpr int Steps = 40;
    for (int i = 0; i <= Steps; ++i)
        profile.emplace_back(20.f, 4500.f * static_cast<float>(i) / Steps - 4000);
    for (int i = Steps; i >= 0; --i)
        profile.emplace_back(15.f, profile[static_cast<std::size_t>(i)].second);
    Add(MakeTurned(profile, 24, 1), QRT4x4Matrix(QRTMathVectorf(Beside, 0, 0)));
    measure();
    // The call before this one lets the engine learn the rail. The rings in view are the same as
    // without it, so five times is a generous limit.
    EXPECT_LT(measure(), 5 * alone);
}

/// Its top is seen from the edge, and hides nothing.
TEST_F(HiddenLines, AnOpenCylinderHasAnOutlineExactlyFromTheSide)
{
    // Half of 402 is odd, so corners lie exactly at 90 and 270 degrees. Seen along x these two
    // edges are the outline, and no facet is seen from the edge there.
    constexpr int Sides = 402; // two edges are the outline
    constexpr float Radius = 5, Height = 4;
    Prism cylinder(Sides, Radius, 0, Height, true);
    // Takes the lower end away, so one looks at a shell that is closed at the top alone.
    cylinder.RemoveEnd(0);
    Add(cylinder);
    float upright = 0;
    for (const Line& line : Draw({100, 0, 0}, {-1, 0, 0}).lines)
        upright += std::abs(line.points.back().z - line.points.front().z);
    EXPECT_FLOAT_EQ(upright, 2 * Height);
}

/// Its ends are level, so two of the triangles are seen from the edge. Its far border lies behind the sides of others.
TEST_F(HiddenLines, AMembraneHasItsWholeBorderExactlyFromTheSide)
{
    constexpr float Length = 4;
    Prism membrane(3, 1, 0, 1, true);
    membrane.points = {0, 0, 0, 0, 5, 0, 2, 0, -0.5f, 2, 5, 0.6f, Length, 0, 1.2f, Length, 5, 1.2f};
    membrane.lines = {0, 3, 3, 9, 9, 15, 15, 12, 12, 6, 6, 0};
    // The same four triangles, once in each sense. A membrane has no inside, so the sense may not
    // decide what is seen.
    for (const std::vector<int>& triangles :
         {std::vector{0, 3, 9, 0, 9, 6, 6, 9, 15, 6, 15, 12}, {0, 9, 3, 0, 6, 9, 6, 15, 9, 6, 12, 15}}) {
        membrane.triangles = triangles;
        Add(membrane);
        float seen = 0, hidden = 0;
        // Measured along x, so that the slope of the border doesn't matter. The near and the far
        // border both run from 0 to 4, which makes 8.
        for (const Line& line : Draw({0, -100, 0}, {0, 1, 0}, false, 0x40).lines)
            for (std::size_t i = 1; i < line.points.size(); ++i)
                (line.IsHidden() ? hidden : seen) += std::abs(line.points[i].x - line.points[i - 1].x);
        EXPECT_FLOAT_EQ(seen, 2 * Length);
        EXPECT_EQ(hidden, 0);
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

/// Its highest line runs between triangles that lie almost in one plane.
TEST_F(HiddenLines, AnAlmostFlatCushionHasItsUpperLineSeenLevel)
{
    constexpr int Sides = 48;
    constexpr float Radius = 200, Crown = 0.1f;
    Prism cushion(Sides, Radius, -30, 0, true);
    cushion.lines.clear();
    cushion.RemoveEnd(0);
    // The level top is taken away and replaced by a fan round a new point in the middle, 0.1
    // higher. Over a radius of 200 the facets thus rise by 1 in 2000.
    const int middle = static_cast<int>(cushion.points.size());
    cushion.points.insert(cushion.points.end(), {0, 0, Crown});
    for (int i = 0; i < Sides; ++i)
        cushion.triangles.insert(cushion.triangles.end(), {middle, 6 * i + 3, 6 * ((i + 1) % Sides) + 3});
    Add(cushion);
    float upper = 0;
    for (const Line& line : Draw({0, 1000, 0}, {0, -1, 0}).lines)
        for (std::size_t i = 1; i < line.points.size(); ++i)
            if (std::min(line.points[i].z, line.points[i - 1].z) > -1)
                upper += std::abs(line.points[i].x - line.points[i - 1].x);
    EXPECT_NEAR(upper, 2 * Radius, 2);
}

/// Almost level surfaces go on beyond the line that parts what faces the eye from what doesn't.
TEST_F(HiddenLines, BentCushionsHaveWholeOutlinesSeenLevel)
{
    constexpr float Length = 300;
    const auto getRoot = [](double value) { // of a sine
        // Rounding leaves about 6e-17 where a cosine should be 0, and the fourth root of that is
        // nearly 1e-4. Tiny values are therefore set to 0 before the root, so that points at the
        // poles and on the axes fall together.
        return std::abs(value) < 1e-9 ? 0 : std::copysign(std::sqrt(std::abs(value)), value);
    };
    sizeOfDots = 1.4;
    for (const auto& [sides, rows, bend] : {std::tuple(88, 14, 5e-5), {64, 46, 5e-5}, {88, 20, 2e-4}})
        for (const auto& [isOpen, turn] : {std::pair(false, 1.f), {false, -1.f}, {true, 1.f}}) { // below
            Prism cushion(3, 1, 0, 1, true);
            cushion.points.clear();
            cushion.triangles.clear();
            cushion.lines.clear();
            // An open cushion begins with the middle row and has just its upper half.
            const int first = isOpen ? rows / 2 : 0;
            for (int row = first; row <= rows; ++row)
                for (int i = 0; i < sides; ++i) {
                    const double up = std::numbers::pi * row / rows - std::numbers::pi / 2,
                                 round = 2 * std::numbers::pi * i / sides, radius = getRoot(std::cos(up));
                    const double x = Length * radius * getRoot(getRoot(std::cos(round))),
                                 y = 200 * radius * getRoot(getRoot(std::sin(round))),
                                 z = 40 * getRoot(std::sin(up)) - bend * (x + Length) * (x + Length);
                    cushion.points.insert(cushion.points.end(),
                                          {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)});
                    const int above = 3 * sides, a = (row - first) * above + 3 * i,
                              b = (row - first) * above + 3 * ((i + 1) % sides);
                    if (row < rows)
                        cushion.triangles.insert(cushion.triangles.end(), {a, b, b + above, a, b + above, a + above});
                }
            // A turn of -1 mirrors the cushion along x, which also turns its triangles the other
            // way round.
            Add(cushion, QRT4x4Matrix(QRTMathVectorf(turn, 0, 0), QRTMathVectorf(0, 1, 0), QRTMathVectorf(0, 0, 1),
                                      QRTMathVectorf()));
            const Drawing drawing = Draw({0, 3000, 0}, {0, -1, 0});
            int gaps = 0;
            for (float x = -Length + 5; x < Length; x += 5) {
                int lines = 0;
                // Counts how often lines cross this place along x. The upper and the lower outline
                // give at least two crossings, and fewer mean that one of them has a gap here.
                for (const Line& line : drawing.lines)
                    for (std::size_t i = 1; i < line.points.size(); ++i)
                        lines += (line.points[i - 1].x > x) != (line.points[i].x > x);
                gaps += lines < 2;
            }
            EXPECT_EQ(gaps, 0) << sides << ' ' << rows << ' ' << bend << ' ' << turn << isOpen;
            for (QRTRep* const rep : std::exchange(_reps, {}))
                rep->Destroy();
            _instances.clear();
        }
}

/// Its stretches are flat, though they end in round ones.
TEST_F(HiddenLines, ABeltHidesTheRollersBelowIt)
{
    constexpr float Radius = 30, Length = 1500;
    Prism belt(32, Radius, -200, 200, true);
    for (std::size_t i = 0; i < belt.points.size(); i += 3)
        belt.points[i] += std::copysign(Length / 2, belt.points[i]);
    Add(belt);
    Add(Prism(32, Radius - 4, -150, 150, true));
    // The roller lies within the belt, 4 below its flat stretches, and is shorter than it. If
    // these stretches were taken for round, as their neighbours are, it would show through.
    for (const bool isPerspective : {false, true})
        EXPECT_EQ(Draw({-1100, 900, -1400}, {0.55f, -0.45f, 0.7f}, isPerspective).GetLength(false, 2), 0);
}

TEST_F(HiddenLines, CylindersShowTheRimsOfTheirEnds)
{
    constexpr float Radius = 5, Length = 20;
    _reps.push_back(new QRT3DCylinderRep(QRTMathPointf(0, 0, 0), QRTMathPointf(0, 0, Length), Radius));
    // The prism is a placeholder: the rep wasn't made by Add, but Draw takes positions from this
    // list.
    _instances.push_back({Prism(4, 1, 0, 1, false), {}, 0});
    const double seen = 3 * std::numbers::pi * Radius + 2 * Length; // one rim, half of the other one, and two sides
    EXPECT_THAT(Draw({50, 0, 50}, {-1, 0, -1}).GetLength(), DoubleNear(seen, 2));
}

/// In the reps that are made for them: one runs behind a part, the other one before it.
TEST_F(HiddenLines, RopesAndWiresAreLinesOfTheirOwn)
{
    AddCube({});
    float bend[] = {-Side, -Side, 2, 0, -Side, 2, 0, -Side, Side + 2};
    auto* const wire = new QRT3DCurveRep;
    wire->AddWireframeLOD(0, new QRT3DPolylineGP(bend, 3, 1), 0);
    auto* const rope = new QRT3DLineRep(QRTMathPointf(-Side, Side, 0), QRTMathPointf(Side, Side, 0));
    for (QRT3DRep* const line : std::initializer_list<QRT3DRep*>{rope, wire}) {
        // Added by hand, with placeholders for the prisms, so the rope is part 1 and the wire part
        // 2.
        _reps.push_back(line);
        _instances.push_back({Prism(4, 1, 0, 1, false), {}, 0});
    }
    const Drawing drawing = Draw({0, -100, 0}, {0, 1, 0}, false, 0x40);
    double seen[3] = {}, hidden[3] = {};
    for (const Line& line : drawing.lines)
        (line.IsHidden() ? hidden : seen)[line.part] += line.GetLength();
    // The rope is 20 long and the cube before it covers its middle 10. The wire passes in front
    // and is seen with both its stretches of 10.
    EXPECT_THAT(seen[1], DoubleNear(Side, 0.01));
    EXPECT_THAT(hidden[1], DoubleNear(Side, 0.01));
    EXPECT_THAT(seen[2], DoubleNear(2 * Side, 0.01));
    EXPECT_EQ(hidden[2], 0);
    // The engine has taken on both kinds of reps and handed none of them back.
    EXPECT_TRUE(drawing.left.empty());
}

/// Nobody says how large the sheet is.
TEST_F(HiddenLines, BodiesThatKnowTheirCurvesAreRound)
{
    QRTSurfacicRep* const body = MakeCylinder(12, true);
    _reps.push_back(QRTMakeUVRep(*body));
    _instances.push_back({Prism(12, Radius, 0, Height, true), {}, 0});
    // Set by hand here, since a rep made this way gets no extent otherwise from this test.
    static_cast<QRT3DRep*>(_reps[0])->SetBoundingElement({{0, 0, Height / 2}, 15, 0});
    EXPECT_THAT(Draw({0, 0, 50}, {0, 0, -1}).GetLength(), DoubleNear(2 * std::numbers::pi * Radius, 0.05));
    AddCube({1e5f, 0, 0});
    static_cast<QRT3DRep*>(_reps[1])->SetBoundingElement({{}, Side, 0});
    // The same body now comes with the twelve straight sides of its facets, 2 * R * sin(15
    // degrees) each, instead of the true circle of the first drawing.
    EXPECT_THAT(Draw({0, 0, 50}, {0, 0, -1}).GetLength(false, 1),
                DoubleNear(24 * Radius * std::sin(std::numbers::pi / 12), 0.05))
        << "on a sheet with something far off it is a dot, and stays as it is";
    // The rep drew from this body, so it is destroyed after the last drawing.
    body->Destroy();
}

TEST_F(HiddenLines, CutBodiesAreClosed)
{
    AddCube({});
    cuts.Append(new QRTMathPlane({0, 0, 2}, {0, 0, -1}));
    // What lies below 2 remains, a box 7 high. It shows nine edges again, six of 10 and three of
    // 7. Were the cut open, edges inside the cube would show as well.
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(6 * Side + 3 * (Side / 2 + 2), 0.01));

    for (const float side : {-1.f, 1.f}) { // the cut is the nearest face
        cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 1, 0}));
        // Half a cube, 10 by 5 by 10: three edges of each direction make 30 + 15 + 30.
        EXPECT_THAT(Draw({50 * side, -40, 30}, {-50 * side, 40, -30}).GetLength(), DoubleNear(7.5 * Side, 0.01))
            << side;
    }

    Add(Prism(24, 2, -4, 1, true), QRT4x4Matrix(QRTMathVectorf(-2.5f, -2.5f, 0))); // inside
    cuts.Append(new QRTMathPlane({0, 0, 2}, {0, 0, -1}));
    cuts.Append(new QRTMathPlane({0, 0, 0}, {-1, -1, 0}));
    const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -30}, true);
    const double diagonal = Side * std::numbers::sqrt2, height = Side / 2 + 2;
    // The second plane leaves what lies beyond the diagonal. Seen are the cut face, with two
    // diagonals and two heights of 7, and two sides of 10 of the triangle on top. The prism inside
    // stays hidden behind the cut face.
    EXPECT_THAT(drawing.GetLength(false, 1), DoubleNear(2 * diagonal + 2 * height + 2 * Side, 0.01));
}

/// A sheet goes on through the cut.
TEST_F(HiddenLines, CutBodiesAreClosedThoughTheyHaveOpenFacesToo)
{
    Prism house(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    const int first = static_cast<int>(house.points.size());
    house.points.insert(house.points.end(), {40, -40, 0, 43, -40, 0, 40, -40, 4});
    // A triangle beside the house, in a look of its own for surfaces. It is open, so the cut must
    // not try to close it.
    house.skins = {first, first + 3, first + 6};
    Add(house);
    cuts.Append(new QRTMathPlane({0, 0, 2}, {0, 0, -1}));
    // The cut at half its height leaves a foot of 3, a slope of hypot(1.5, 2) = 2.5, the new
    // border of 1.5 and an upright side of 2.
    const double ofSheet = 3 + 2.5 + 1.5 + 2;
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(),
                DoubleNear(6 * Side + 3 * (Side / 2 + 2) + ofSheet, 0.01));
}

/// Perforated sheets as closed ones. Of a label one sees what is printed, and not where the cut ends it.
TEST_F(HiddenLines, CutSheetsHaveABorderUnlessTheyArePrints)
{
    constexpr float Top = 2;
    Prism walls(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    walls.RemoveEnd(-Side / 2);
    walls.RemoveEnd(Side / 2);
    // Without lines of its own the sheet shows just what the cut adds and its outlines.
    walls.lines.clear();
    Add(walls);
    const auto getLength = [&](unsigned char opacity, bool isPattern) {
        ShowPicture(opacity, isPattern);
        cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 1, 0}));
        cuts.Append(new QRTMathPlane({0, 0, Top}, {0, 0, -1}));
        return Draw({10, -50, 30}, {-10, 50, -30}).GetLength();
    };
    // The plane y = 0 leaves two upright borders of 7. The one at height 2 leaves a wall of 10 and
    // two halves of 5. Together these are 34.
    const double ofCut = 2 * (Side / 2 + Top) + 2 * Side, closed = getLength(255, false);
    EXPECT_GT(closed, ofCut);
    // An alpha of 200 means a material with holes if it is a pattern in the scene, and it ends in
    // the same borders as a closed sheet. The same picture on the primitive is a print, and gives
    // no line at all.
    EXPECT_DOUBLE_EQ(getLength(200, true), closed);
    EXPECT_EQ(getLength(200, false), 0);
}

/// Far from the origin parts are placed less exactly, so the plane may lie a hair below some corners of the face. The far edges
/// run right behind diagonals of others.
TEST_F(HiddenLines, CutsAlongAFaceLeaveTheBodyWhole)
{
    constexpr float Far = 700;
    constexpr double Hair = 3e-5;
    const QRTMathPoint middle(Far, Far, Far);
    for (int corner = 0; corner < 8; ++corner)
        for (int face = 0; face < 3; ++face) {
            const QRTMathVector toEye(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
            // The plane passes through the middle of a face, but leans by 3e-6 to both sides, so
            // at the corners it is off by up to 3e-5. Floats near 700 are 6e-5 apart, so this is
            // no more than rounding.
            QRTMathVector kept = toEye * (-Hair / Side);
            kept[face] = -toEye[face];
            AddCube({Far, Far, Far});
            cuts.Append(new QRTMathPlane(middle - kept * (Side / 2.), kept));
            const Drawing drawing =
                Draw(QRTMathPointf(middle + toEye * 100.), QRTMathDirectionf(QRTMathVectorf(toEye * -1.)));
            // The body must look as if it weren't cut, with its nine edges. Each of the 24
            // combinations sees another corner and cuts along another of the three faces that are
            // seen.
            EXPECT_THAT(drawing.GetLength(), DoubleNear(9 * Side, 0.01)) << corner << ' ' << face;
            _reps.back()->Destroy();
            _reps.clear();
            _instances.clear();
        }
}

/// The cut runs through all triangles of its top, and its face has a corner at each of them.
TEST_F(HiddenLines, CutBodiesHaveWholeBorders)
{
    constexpr float Radius = 20, Top = 5;
    Add(Prism(48, Radius, 0, Top, true), QRT4x4Matrix(QRTMathVectorf(0, 0, 0)));
    for (int i = 0; i < 200; ++i) {
        // Each step turns the plane and moves it, from 7 on one side of the axis to nearly 7 on
        // the other. So it meets the triangles of the top in ever new places.
        const float turn = 0.1f * static_cast<float>(i), off = 0.07f * static_cast<float>(i) - 7;
        const QRTMathVector kept(std::cos(turn), std::sin(turn), 0.06);
        cuts.Append(new QRTMathPlane(QRTMathPoint(off * kept.x, off * kept.y, Top), kept));
        const QRTMathDirectionf sight(static_cast<float>(kept.x), static_cast<float>(kept.y), 0);
        double length = 0;
        for (const Line& line : Draw(QRTMathPointf() - sight * 100.f, sight).lines)
            for (std::size_t k = 1; k < line.points.size(); ++k) {
                const QRTMathPointf &from = line.points[k - 1], &to = line.points[k];
                // A point on the border lies in the top and in the plane. Lines of the rim or of
                // the foot fall out.
                const auto isOnBorder = [&](const QRTMathPointf& p) {
                    return std::abs(p.z - Top) < 1e-3f && std::abs(p.x * kept.x + p.y * kept.y - off) < 1e-3;
                };
                if (isOnBorder(from) && isOnBorder(to))
                    length += (to - from).Length();
            }
        // The border is the chord at this distance from the middle: 40 at 0 and about 37.5 at 7. A
        // missing corner would leave a gap in it.
        EXPECT_NEAR(length, 2 * std::sqrt(Radius * Radius - off * off), 0.2) << i;
    }
}

/// Floats put the plane a hair beside the middles of both ends.
TEST_F(HiddenLines, CutsThroughTheAxisOfAShaftHaveWholeBorders)
{
    constexpr float Radius = 2, Bottom = -2, Top = 30, Far = 276;
    Add(MakeTurned({{0, Bottom}, {Radius, Bottom}, {Radius, Top}, {0, Top}}, 24, 1),
        QRT4x4Matrix(QRTMathVectorf(Far, 0, 0)));
    for (const double turn : {0.1, 0.7, 2., 4.}) {
        const QRTMathVector kept(std::cos(turn), std::sin(turn), 0);
        const QRTMathVectorf sight(kept);
        // The plane goes through the axis or misses it by a hair. Floats near 276 are 3e-5 apart,
        // so the middles of both ends may fall on either side of it.
        for (const double beside : {0., 1e-5, -1e-5, 5e-5}) {
            cuts.Append(new QRTMathPlane(QRTMathPoint(Far, 0, 0) + kept * beside, kept));
            // The heights are compared exactly, which works because both ends keep the height they
            // were given. A height without lines counts as 0.
            std::map<float, double> lengths; // at each height
            for (const Line& line : Draw(QRTMathPointf(Far, 0, 0) - sight * 100.f, QRTMathDirectionf(sight)).lines)
                for (std::size_t i = 1; i < line.points.size(); ++i)
                    if (line.points[i].z == line.points[i - 1].z)
                        lengths[line.points[i].z] += line.points[i].DistanceTo(line.points[i - 1]);
            for (const float end : {Bottom, Top})
                EXPECT_NEAR(lengths[end], 2 * Radius, 0.3) << turn << ", " << beside << ", " << end;
        }
    }
}

/// What a cut leaves of a facet there ends in a side that is nearly a point.
TEST_F(HiddenLines, ConesKeepTheirOutlineWhereACutTakesTheirTip)
{
    constexpr float Radius = 30, Height = 60;
    Add(MakeTurned({{0, 0}, {Radius, 0}, {0, Height}}, 72, 1));
    const auto getLength = [&] { return Draw({0, -100, 50}, {0, 1, -0.5f}).GetLength(); };
    const double whole = getLength();
    // The radius shrinks by half of what is taken off the height, so the cut leaves a top just
    // 1e-4 to 2.5e-3 in radius. Facets end there in sides nearly as short as a point.
    for (const double below : {2e-4, 1e-3, 5e-3}) {
        cuts.Append(new QRTMathPlane({0, 0, Height - below}, {0, 0, -1}));
        // So small a cut must not change the length of the whole picture, above all not take an
        // outline from it.
        EXPECT_NEAR(getLength(), whole, 0.1) << below;
    }
}

/// A cut may leave sides of thin plates that are nearly points, and lines end with them.
TEST_F(HiddenLines, LinesGoOnByNoMoreThanTheirReachWhereACutLeavesTinySides)
{
    constexpr float Thick = 0.03f, Step = 0.05f, Distance = 600, Reach = 5e-4f;
    constexpr int Plates = 20;
    Prism plates(4, Side / std::numbers::sqrt2_v<float>, 0, Thick, true);
    for (int i = 1; i < Plates; ++i) {
        const float bottom = Step * static_cast<float>(i);
        Join(Prism(4, Side / std::numbers::sqrt2_v<float>, bottom, bottom + Thick, true), plates);
    }
    // The rims are cleared, so lines come from outlines and from the cut.
    plates.lines.clear();
    const QRTMathVectorf place(97, -31, 53);
    Add(plates, QRT4x4Matrix(place));
    sizeOfDots = 4 * Reach;
    const struct
    {
        // A point of the plane, measured from the place of the plates, then its normal and the
        // direction in which one looks.
        QRTMathVector inPlane, kept;
        QRTMathDirectionf sight;
    } cases[] = {
        {{1.7715683, -4.41933441, -0.0570131838},
         {0.00413551519, -0.802746671, -0.596305861},
         {-0.544189811f, 0.819336891f, -0.180400953f}},
        {{-4.92071533, -4.0160408, -0.148919493},
         {-0.293725039, -0.491065652, -0.820109826},
         {0.432040572f, 0.897347987f, -0.0900424495f}},
        {{4.27960968, 3.59985352, -0.296435654},
         {-0.337749732, 0.593199888, -0.730779729},
         {-0.420776993f, -0.768211126f, 0.482491821f}},
    };
    for (const auto& [inPlane, kept, sight] : cases) {
        const QRTMathPointf eye = QRTMathPointf() + place - sight * Distance;
        const auto draw = [&](double reachOfLines) {
            reach = reachOfLines;
            cuts.Append(new QRTMathPlane(QRTMathPoint() + QRTMathVector(place) + inPlane, kept));
            return Draw(eye, sight, true).lines;
        };
        const std::vector<Line> lines = draw(0), longer = draw(Reach);
        // Both drawings are compared line by line, so they must have the same lines in the same
        // order.
        ASSERT_EQ(lines.size(), longer.size());
        double farthest = 0;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const QRTMathVector end(lines[i].points.back() - eye), further(longer[i].points.back() - eye);
            // The sine of the angle between both ends as the eye sees them. In perspective the
            // reach is such an angle, so distances in the scene wouldn't do.
            farthest = std::max(farthest, (end ^ further).Length() / (end.Length() * further.Length()));
        }
        // The farthest end must move by the reach itself. More means that a tiny last side led it
        // astray, less that it wasn't applied.
        EXPECT_NEAR(farthest, Reach, 0.1 * Reach) << inPlane.x;
    }
}

TEST_F(HiddenLines, CutBodiesAreClosedThoughSomeTrianglesRunTheOtherWay)
{
    for (const std::size_t step : {2, 3, 5}) {
        Prism cube(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
        // Swapping two corners turns a triangle the other way round. It is done to each second,
        // third or fifth one, so the sense of neighbours disagrees and can't tell what is inside.
        for (std::size_t i = 0; i < cube.triangles.size(); i += 3 * step)
            std::swap(cube.triangles[i + 1], cube.triangles[i + 2]);
        Add(cube);
        cuts.Append(new QRTMathPlane({0, 0, 2}, {0, 0, -1}));
        EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(6 * Side + 3 * (Side / 2 + 2), 0.01))
            << step;
        _reps.back()->Destroy();
        _reps.clear();
        _instances.clear();
    }
}

/// A cube on which a narrow one stands, sunk into it. Nothing of them shows through the cut, or is lost where its faces meet.
TEST_F(HiddenLines, CutBodiesAreClosedThoughTheirSolidsOverlap)
{
    constexpr float Width = 4, Bottom = 4, Top = 9;
    Prism both(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    Join(Prism(4, Width / std::numbers::sqrt2_v<float>, Bottom, Top, false), both);
    Add(both);
    // The section of the cube has a border of 40, that of the narrow one is 4 by 5 and has 18.
    // Both count whole, also where the one lies within the other.
    const double border = 4 * Side + 2 * (Width + Top - Bottom);
    cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 1, 0}));
    EXPECT_THAT(Draw({0, -50, 0}, {0, 1, 0}).GetLength(), DoubleNear(border, 0.01));

    cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 1, 0}));
    cuts.Append(new QRTMathPlane({0, 0, 0}, {1, 0, 0}));
    const double corner = Top + Side / 2, belowCube = Side;
    // Both cut faces meet in one upright line, from -5 to 9. Without it each face adds 20 of the
    // cube and 9 of the narrow one. Two halves of the cube's lower edges, 5 each, are seen from
    // below.
    EXPECT_THAT(Draw({-50, -40, -30}, {50, 40, 30}).GetLength(),
                DoubleNear(corner + 4 * Side + 2 * (Width + Top - Bottom) + belowCube, 0.01));
}

/// As those that were tessellated each by itself. They hide what lies in the solid, and leave its bore open. The border of the
/// cut is whole.
TEST_F(HiddenLines, CutSolidsAreClosedThoughTheirFacesMissEachOther)
{
    constexpr float Height = 15, Middle = 15;
    constexpr int Sides[] = {72, 60, 36, 50};
    Prism ring(3, 1, 0, 1, true);
    ring.triangles.clear();
    ring.lines.clear();
    for (std::size_t row = 0; row < std::size(Sides); ++row) {
        Prism face = MakeTurned({{10, 0}, {20, 0}, {20, Height}, {10, Height}}, Sides[row], 1);
        // A row of the turned profile has six indices for each side. The face keeps the triangles
        // of its own row, so each of the four comes with another number of sides, and their
        // corners don't meet.
        const auto first = face.triangles.begin() + static_cast<std::ptrdiff_t>(6 * row * Sides[row]);
        face.triangles = {first, first + 6 * Sides[row]};
        Join(face, ring);
    }
    const auto getLengthOfOthers = [](const Drawing& drawing) {
        double length = 0;
        for (const Line& line : drawing.lines)
            length += line.part > 0 ? line.GetLength() : 0;
        return length;
    };
    const auto getLengthIn = [](const QRTMathPlane& plane, const Drawing& drawing) {
        constexpr double Near = 1e-4;
        double length = 0;
        for (const Line& line : drawing.lines)
            for (std::size_t i = 1; i < line.points.size(); ++i)
                if (const QRTMathPoint from(line.points[i - 1]), to(line.points[i]);
                    plane.DistanceTo(from) < Near && plane.DistanceTo(to) < Near)
                    length += from.DistanceTo(to);
        return length;
    };
    const Prism pin(4, 1, 5, 10, false);
    Add(ring);
    for (int i = 0; i < 50; ++i) {
        const float turn = 0.13f * static_cast<float>(i), x = std::cos(turn), y = std::sin(turn);
        // The pins stand in the middle of the wall on both sides of the bore, 3 behind the cut.
        // They would show if a gap between the faces left the cut open.
        for (const float side : {-Middle, Middle})
            Add(pin, QRT4x4Matrix(QRTMathVectorf(3 * x - side * y, 3 * y + side * x, 0)));
        const QRTMathPlane cut(QRTMathPoint(), {x, y, 0.02 * (i % 5)});
        for (const float aside : {0.f, 0.3f}) {
            const QRTMathVectorf sight(x - aside * y, y + aside * x, -0.3f);
            cuts.Append(new QRTMathPlane(cut));
            const Drawing drawing = Draw(QRTMathPointf() - sight * 100.f, QRTMathDirectionf(sight));
            EXPECT_EQ(getLengthOfOthers(drawing), 0) << i << ", " << aside;
            if (aside > 0) { // else a wall is seen from its edge, and another line of it may stand for the border
                // The cut crosses the wall twice, each time in a rectangle of 10 by 15: twice 50
                // is 100.
                EXPECT_NEAR(getLengthIn(cut, drawing), 4 * (10 + Height), 2) << i;
            }
        }
        // Takes the pins away and keeps the ring, which stays at index 0.
        while (_reps.size() > 1) {
            _reps.back()->Destroy();
            _reps.pop_back();
            _instances.pop_back();
        }
    }
    Add(pin);
    Add(pin, QRT4x4Matrix(QRTMathVectorf(Middle, 0, -5)));
    cuts.Append(new QRTMathPlane({0, 0, 12}, {0, 0, -1}));
    // From above the pin in the bore shows its four sides of sqrt(2). The one in the wall lies
    // below the cut face and must not, so both the bore stays open and the solid is closed.
    EXPECT_THAT(getLengthOfOthers(Draw({0, 0, 100}, {0, 0, -1})), DoubleNear(4 * std::numbers::sqrt2, 0.01));
}

TEST_F(HiddenLines, FacesMeetWhereOneHasMorePointsOnTheirEdge)
{
    Prism cube(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    const std::vector<int> top{3, 9, 15}; // the triangle that gets a point in the middle of its first side
    const int middle = static_cast<int>(cube.points.size());
    for (int i = 0; i < 3; ++i)
        cube.points.push_back((cube.points[top[0] + i] + cube.points[top[1] + i]) / 2);
    // The first triangle of the top, as the constructor writes it. Its first side is also the
    // upper edge of a wall, and there the wall knows nothing of the new point.
    const auto found = std::ranges::search(cube.triangles, top).begin();
    ASSERT_NE(found, cube.triangles.end());
    // Must come before the insertion, which may move the triangles and leave this place invalid.
    // Both triangles together cover what the one did.
    found[1] = middle;
    cube.triangles.insert(cube.triangles.end(), {middle, top[1], top[2]});
    Add(cube);
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(9 * Side, 0.01));
    cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 1, 0}));
    // Compared with the half cube that is cut in the same way above.
    EXPECT_THAT(Draw({50, -40, 30}, {-50, 40, -30}).GetLength(), DoubleNear(7.5 * Side, 0.01)) << "it is hollow";
}

/// As of circles that go round by 3.14159.
TEST_F(HiddenLines, RoundFacesCloseThoughTheyEndAHairBesideTheirStart)
{
    // The first two sides of a prism have six indices each and later ones twelve, since these
    // bring triangles of the ends. So the last side begins at 12 * 70 = 840.
    constexpr int Sides = 72, LastSide = 12 * (Sides - 2), HiddenToo = 0x40;
    constexpr float Radius = 40;
    Prism disc(Sides, Radius, 0, 30, true);
    disc.lines.assign(2, 0); // none
    const auto draw = [&] {
        Add(disc);
        Drawing drawing = Draw({0, -200, 15}, {0, 1, 0}, false, HiddenToo);
        _reps.front()->Destroy();
        _reps.clear();
        _instances.clear();
        return drawing;
    };
    const Drawing closed = draw();
    EXPECT_GT(closed.GetLength(), 4 * Radius);
    for (const int corner : {1, 2, 4}) { // on the first side
        // Refers to an index in the triangles, not to a point, so it stays valid while the points
        // grow. The corner is read before it is replaced.
        int& place = disc.triangles[LastSide + corner];
        const QRTMathPointf start(disc.points.data() + place);
        // Twice the difference between pi and 3.14159, by which such a circle falls short of a
        // full round. At a radius of 40 the corner moves by 0.0002.
        constexpr float Beside = 5.3e-6f;
        place = static_cast<int>(disc.points.size());
        disc.points.insert(disc.points.end(), {start.x + Beside * start.y, start.y - Beside * start.x, start.z});
    }
    const Drawing rounded = draw();
    // Seen and hidden lengths are both compared, because a seam that doesn't close would give an
    // outline on the near side or on the far one.
    for (const bool areHidden : {false, true})
        EXPECT_NEAR(rounded.GetLength(areHidden), closed.GetLength(areHidden), 0.01);
}

/// Seen from behind, and also when the lines are known already.
TEST_F(HiddenLines, CutFacesHaveWholeContours)
{
    constexpr int Sides = 24;
    constexpr double Inner = 3, Outer = 5, Height = 8, HalfTurn = std::numbers::pi / Sides;
    // The area of a regular polygon with this radius, as the ring has facets and no true circles.
    const auto getArea = [](double radius) { return Sides * radius * radius * std::sin(2 * HalfTurn) / 2; };
    // The plane along the axis meets the walls in the middles of facets. These are nearer to the
    // axis than corners are, by the cosine of half a side's angle.
    const double wall = (Outer - Inner) * std::cos(HalfTurn) * Height;
    const Prism ring = MakeRing(Sides, Inner, Outer, 0, Height);
    const Prism cube(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    const auto is = [](int part, double area) { return testing::Pair(part, DoubleNear(area, 0.01)); };
    const QRTMathPlane across({0, 0, 2}, {0, 0, -1}), along({0, 0, 0}, {0, -1, 0});
    struct Case
    {
        const char* what;
        std::vector<Prism> parts; // side by side
        std::vector<QRTMathPlane> planes;
        std::vector<testing::Matcher<std::pair<int, double>>> contours; // of which part, and how large
    } cases[] = {
        {"a solid with a hole", {ring}, {across}, {is(0, getArea(Inner)), is(0, getArea(Outer))}},
        {"two areas of one solid", {ring}, {along}, {is(0, wall), is(0, wall)}},
        {"parts that touch", {cube, cube}, {across}, {is(0, Side * Side), is(1, Side * Side)}},
        {"two planes", {cube}, {across, along}, {is(0, Side * Side / 2), is(0, Side * (Side / 2 + 2))}},
    };
    wantsCutFaces = asksFirst = true;
    for (const Case& c : cases) {
        for (std::size_t i = 0; i < c.parts.size(); ++i)
            Add(c.parts[i], QRT4x4Matrix(QRTMathVectorf(Side * static_cast<float>(i), 0, 0)));
        // The second drawing is the same as the first, so the engine knows its places. It must
        // still deliver the contours, not the lines alone.
        for (const bool areKnown : {false, true}) {
            for (const QRTMathPlane& plane : c.planes)
                cuts.Append(new QRTMathPlane(plane));
            std::vector<std::pair<int, double>> areas;
            for (const CutContour& contour : Draw({-50, -40, -30}, {50, 40, 30}).contours) {
                areas.emplace_back(contour.part, contour.GetArea());
                for (const QRTMathPoint& point : contour.points)
                    EXPECT_NEAR(contour.plane.DistanceTo(point), 0, 1e-5) << c.what;
            }
            EXPECT_EQ(knewPlaces, areKnown) << c.what;
            // Contours may come in any order. Sorted by part and then by area they can be compared
            // with the cases, which list them this way.
            std::ranges::sort(areas);
            EXPECT_THAT(areas, testing::ElementsAreArray(c.contours)) << c.what;
        }
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

TEST_F(HiddenLines, ProfilesCutWhatLiesInTheirRecesses)
{
    AddCube({});
    profile = {-20, -20, 20, -20, 20, 0, 0, 0, 0, 20, -20, 20};
    for (const bool isPerspective : {false, true}) {
        const Drawing drawing = Draw({0, 0, 1000}, {0, 0, -1}, isPerspective);
        // The profile leaves out the quarter where x and y are both positive. The border of what
        // remains goes round the missing corner and is as long as that of the square. In
        // perspective deeper edges show a little too, hence the wider tolerance.
        EXPECT_THAT(drawing.GetLength(), DoubleNear(4 * Side, isPerspective ? 0.5 : 0.01)); // a corner is missing
        for (const Line& line : drawing.lines)
            for (const QRTMathPointf& point : line.points)
                EXPECT_FALSE(point.x > 0.1f && point.y > 0.1f);
    }
}

TEST_F(HiddenLines, CutFacesMeetInEdgesUnlessTheCutIsRound)
{
    AddCube({});
    profile = {-20, -20, 20, -20, 20, 0, 0, 0, 0, 20, -20, 20};
    // On top runs a border of 40, five uprights are seen, and at the foot four pieces of 5:
    // together 110. The upright in the recess is one of them, since the faces of the cut meet
    // there at a right angle.
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(11 * Side, 0.01));

    constexpr int Sides = 36;
    constexpr double Radius = 4, Pi = std::numbers::pi;
    profile.clear();
    for (int i = 0; i < Sides; ++i)
        for (const double shift : {0., Pi / 2})
            profile.push_back(static_cast<float>(Radius * std::cos(2 * Pi * i / Sides - shift)));
    // What is left is a round column of radius 4 through the cube: one full rim, half of the other
    // one and two outlines of 10. Where the 36 planes meet no lines may appear.
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(3 * Pi * Radius + 2 * Side, 0.5));
}

/// Its planes meet at small angles.
TEST_F(HiddenLines, FineCirclesCutAsCoarseOnes)
{
    constexpr double Radius = 8;
    Add(MakeCoil(Radius, 0.6f, 10, 48, 2, 4));
    const auto getLength = [&](int sides) {
        profile.clear();
        for (int i = 0; i < sides; ++i)
            for (const double shift : {0., std::numbers::pi / 2})
                profile.push_back(static_cast<float>(Radius * std::cos(2 * std::numbers::pi * i / sides - shift)));
        // The circle has the radius of the coil, so it cuts through the middle of the wire all the
        // way round.
        return Draw({-30, -60, 40}, {30, 60, -40}).GetLength();
    };
    const double coarse = getLength(60);
    // At least the length of the four turns, so there really is something to compare.
    EXPECT_GT(coarse, 8 * Radius * std::numbers::pi);
    for (const int sides : {120, 240})
        EXPECT_NEAR(getLength(sides), coarse, 0.01 * coarse) << sides;
    // Two corners make a line there and back, without an area. The drawing must be the same as
    // without a profile, to the last bit.
    const double ofLine = getLength(2); // which surrounds nothing, and cuts nothing
    profile.clear();
    EXPECT_EQ(Draw({-30, -60, 40}, {30, 60, -40}).GetLength(), ofLine);
}

/// A sleeve with a collar, along x, of which the cut takes a half down to the collar.
TEST_F(HiddenLines, CutFacesGoOnInTheShoulderOfTheirPart)
{
    constexpr float Inner = 3, Outer = 5, Collar = 8, Shoulder = 2;
    const Prism sleeve =
        MakeTurned({{Inner, 0}, {Collar, 0}, {Collar, Shoulder}, {Outer, Shoulder}, {Outer, 9}, {Inner, 9}}, 48, 1);
    Add(sleeve, QRT4x4Matrix(QRTMathVectorf(0, 1, 0), QRTMathVectorf(0, 0, 1), QRTMathVectorf(1, 0, 0), {}));
    // Takes away what lies beyond x = 2 and above y = 0. The step of the profile falls exactly on
    // the shoulder of the collar.
    profile = {-20, -20, 20, -20, 20, 0, Shoulder, 0, Shoulder, 20, -20, 20};
    double length = 0; // in the corner of the cut
    for (const Line& line : Draw({50, 40, 30}, {-50, -40, -30}).lines)
        for (std::size_t i = 1; i < line.points.size(); ++i) {
            const auto isInCorner = [&](const QRTMathPointf& p) { return std::hypot(p.x - Shoulder, p.y) < 1e-3f; };
            if (isInCorner(line.points[i - 1]) && isInCorner(line.points[i]))
                length += line.points[i].DistanceTo(line.points[i - 1]);
        }
    // The corner of the cut is a line along z. It runs through the wall of the sleeve, from radius
    // 3 to 5 on both sides of the bore. Further out it lies on the shoulder, where nothing was
    // cut.
    EXPECT_NEAR(length, 2 * (Outer - Inner), 0.02);
}

/// The cut consists of one room on each side of x = 0, where the border of the covered part runs.
TEST_F(HiddenLines, CutFacesCoverWhatRunsAlongTheirSeams)
{
    constexpr float Width = 4;
    Add(Prism(4, Width / std::numbers::sqrt2_v<float>, -5, 5, false), QRT4x4Matrix(QRTMathVectorf(0, -5, 0)));
    AddCube({-5, -5, 0});
    cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 0, -1}));
    profile = {0, -20, 20, 0, 10, 10, 0, 0, -10, 10, -20, 0};
    // The cube ends at x = 0 with a side of 10, in the seam between both rooms. The narrow body
    // lies over it from -7 to -3 and covers 4.
    EXPECT_NEAR(GetLengthAtX(0), Side - Width, 0.01);
}

/// The cut consists of one room on each side of x = 0, and leaves the lower half.
TEST_F(HiddenLines, CutFacesEndAtShouldersOfTheirPartInASeam)
{
    constexpr float Small = 5, Large = 8;
    const Prism shaft = MakeTurned({{0, -9}, {Large, -9}, {Large, 0}, {Small, 0}, {Small, 9}, {0, 9}}, 48, 1);
    for (const float sense : {1.f, -1.f}) {
        // The axis of the shaft is laid along x, once in each direction, so that the thick end
        // lies in the one room and then in the other.
        Add(shaft, QRT4x4Matrix(QRTMathVectorf(0, sense, 0), QRTMathVectorf(0, 0, 1), QRTMathVectorf(sense, 0, 0), {}));
        cuts.Append(new QRTMathPlane({0, 0, 0}, {0, 0, -1}));
        profile = {0, -20, 20, 0, 10, 10, 0, 0, -10, 10, -20, 0};
        // At x = 0 the shoulder goes from radius 5 to 8. Just one side of it is kept there, as the
        // profile has its notch on the other, so 3 are seen.
        EXPECT_NEAR(GetLengthAtX(0), Large - Small, 0.02) << sense;
        for (QRTRep* const rep : std::exchange(_reps, {}))
            rep->Destroy();
        _instances.clear();
    }
}

TEST_F(HiddenLines, TouchingPartsShareTheirEdges)
{
    AddCube({});
    AddCube({Side, 0, 0});
    // Both cubes form a block of 20 by 10 by 10, which shows 120. The joint between them adds 10
    // on top and 10 in front, and is drawn once though both have edges there.
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(14 * Side, 0.01));
}

/// Whichever part came first, from wherever one looks, and also where a cut ends both.
TEST_F(HiddenLines, OfLinesInOnePlaceTheSameOneIsSeenWhole)
{
    AddCube({0.1f, 0.2f, 0});
    AddCube({Side + 0.1f, 0.2f, 0});
    QRTGraphicAttributeSet red, blue;
    for (QRTGraphicAttributeSet* const look : {&red, &blue})
        look->SetColor(QRTGraphicAttributeSet::DirectColor);
    red.SetColorRGBA(200, 0, 0, 255);
    blue.SetColorRGBA(0, 0, 200, 255);
    std::set<unsigned> seen;
    // Finds the last line through a point, as this one lies on top in the picture. A point lies on
    // a stretch if the way over it is hardly longer than the stretch.
    const auto addSeen = [&](const Drawing& drawing, const QRTMathPointf& point) {
        unsigned last = 0;
        for (const Line& line : drawing.lines)
            for (std::size_t i = 1; i < line.points.size(); ++i)
                if (const QRTMathPointf& from = line.points[i - 1], &to = line.points[i];
                    from.DistanceTo(point) + point.DistanceTo(to) < from.DistanceTo(to) + 1e-4f)
                    last = line.look.GetColorWord();
        seen.insert(last);
    };
    for (const bool isCut : {false, true})
        for (int turn = 0; turn < 20; ++turn) {
            if (isCut)
                cuts.Append(new QRTMathPlane({0, 0, 1}, QRTMathVector(0, 0, -1)));
            // Colours change places between the parts from turn to turn. If the order of the parts
            // decided, both colours would be seen in the end.
            looks = {red, blue};
            if (turn % 2 == 0)
                std::swap(looks[0], looks[1]);
            const Drawing drawing = Draw({50 + 0.1f * static_cast<float>(turn), 40, 30}, {-50, -40, -30}, true);
            for (const float y : {-4.0f, 0.0f, 4.0f})
                addSeen(drawing, {Side / 2 + 0.1f, y, isCut ? 1 : Side / 2});
        }
    EXPECT_EQ(seen.size(), 1u);
    // A value of 0 would mean that at some point no line was found.
    EXPECT_EQ(seen.count(0), 0u);
}

/// Or their dashes would begin anew.
TEST_F(HiddenLines, HiddenLinesAreNotBrokenByShorterOnesThatLieOnThem)
{
    Add(Prism(4, 3 * Side, -2 * Side, 2 * Side, false)); // before the others
    Add(Prism(4, 1, 0, Side / 2, false), QRT4x4Matrix(QRTMathVectorf(0, -50, 0)));
    AddCube({0, -50, 0});
    // The cube is the third result. Its upper edge goes on past that of the small prism in the
    // same place, and the whole square of 40 must be its own.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}, false, 0x40).GetLength(true, 3), DoubleNear(4 * Side, 0.01));
}

/// Each part has its own stretch, and the dashes run on.
TEST_F(HiddenLines, HiddenLinesThatPartlyOverlapAreOne)
{
    constexpr float Shift = Side * 0.6f;
    Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false)); // before the others
    AddCube({0, -50, 0});
    AddCube({Shift, -70, 0});
    const Drawing drawing = Draw({0, 100, 0}, {0, -1, 0}, false, 0x40);
    double length = 0; // of the upper and the lower one
    std::set<float> starts;
    for (const Line& line : drawing.lines)
        if (const QRTMathPointf& from = line.points.front(), &to = line.points.back();
            line.IsHidden() && line.part > 0 && from.z == to.z) {
            // Each line stays within its own cube, so a stretch that both have is given to one of
            // them but never lengthens the other.
            for (const QRTMathPointf& end : {from, to})
                EXPECT_LE(std::abs(end.x - (line.part == 2 ? Shift : 0)), Side / 2 + 0.01f) << line.part;
            length += from.DistanceTo(to);
            starts.insert(line.startOfDashes.x);
        }
    // Together the cubes reach from -5 to 11. The upper and the lower line are 16 long each, with
    // the overlap counted once.
    EXPECT_THAT(length, DoubleNear(2 * (Side + Shift), 0.01));
    EXPECT_EQ(starts.size(), 1u);
}

/// The front edges of a row of cubes that stand in each other.
TEST_F(HiddenLines, DashesGoOnFromEdgeToEdgeAlongOneLine)
{
    Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false)); // before the others
    Prism cube(4, Side / std::numbers::sqrt2_v<float>, -Side / 2, Side / 2, false);
    cube.areLinesApart = true;
    // Shifted in such a way that each cube overlaps at least one other, but their order along x
    // isn't that in which they are added. The edges go from -14 to 19 without a gap.
    for (const float x : {0.0f, 0.6f, -0.9f, 1.4f})
        Add(cube, QRT4x4Matrix(QRTMathVectorf(Side * x, -50, 0)));
    std::set<float> starts;
    int count = 0;
    for (const Line& line : Draw({0, 100, 0}, {0, -1, 0}, true, 0x40).lines)
        if (const QRTMathPointf& from = line.points.front(), &to = line.points.back();
            line.IsHidden() && line.result > 1 && from.y == -45 && to.y == -45 && from.z == 5 && to.z == 5) {
            starts.insert(line.startOfDashes.x);
            ++count;
        }
    EXPECT_EQ(count, 4);
    // Four pieces, one of each cube, and all measure their dashes from the same place.
    EXPECT_EQ(starts.size(), 1u);
}

/// The halves of a circle that is seen from the side, and the outlines of a pin and its bore.
TEST_F(HiddenLines, DashesAgreeWhereLinesLieOnEachOther)
{
    constexpr int Sides = 37;                            // corners of the far half lie between those of the near one
    Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false)); // before the others
    Add(Prism(Sides, 5, -8, 5, true), QRT4x4Matrix(QRTMathVectorf(0, -50, 0)));
    Add(Prism(Sides, 4.98f, -12, 2, true), QRT4x4Matrix(QRTMathVectorf(0, -50, 0)));
    sizeOfDots = 0.1;
    std::map<std::string, std::set<int>> starts; // in tenths, along each line
    std::map<std::string, int> counts;
    for (const Line& line : Draw({0, 100, 0}, {0, -1, 0}, false, 0x40).lines) {
        const QRTMathPointf &from = line.points.front(), &to = line.points.back();
        const bool isUpright = std::abs(from.x - to.x) < 0.01f;
        // Skips the body in front, seen pieces, and level lines other than those at height 5, the
        // upper end of the first prism.
        if (!line.IsHidden() || line.result == 1 || (!isUpright && from.z != 5))
            continue;
        const std::string name = !isUpright ? "rim" : from.x < 0 ? "left" : "right";
        // Along an upright line the height of the start counts, along a level one its x. Tenths
        // are enough, because the two radii differ by 0.02.
        starts[name].insert(
            static_cast<int>(std::lround(10 * (isUpright ? line.startOfDashes.z : line.startOfDashes.x))));
        ++counts[name];
    }
    EXPECT_EQ(starts.size(), 3u);
    for (const auto& [name, some] : starts) {
        EXPECT_EQ(some.size(), 1u) << name;
        // With a single piece on each line the dashes would agree by themselves.
        EXPECT_GT(counts[name], 1) << name;
    }
}

/// The head of a bolt, whose edges are shorter than a dash: all of it would be one full line, or none.
TEST_F(HiddenLines, DashesRunOnRoundTheCornersOfSmallParts)
{
    constexpr int Corners = 6;
    Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false)); // before the others
    Prism head(Corners, Side, -5, 0, false);
    head.areLinesApart = true;
    Add(head, QRT4x4Matrix({1, 0, 0}, {0, 0, -1}, {0, 1, 0}, QRTMathVectorf(0, -50, 0)));
    for (const bool isPerspective : {false, true}) {
        sizeOfDots = isPerspective ? 0.01 : 1.5;
        std::map<float, std::map<int, Line>> rims; // lines by how many sides come before them
        for (const Line& line : Draw({0, 100, 0}, {0, -1, 0}, isPerspective, 0x40).lines)
            if (const float depth = line.points.front().y;
                line.IsHidden() && line.result > 1 && line.points.back().y == depth) {
                const double shown =
                    isPerspective ? 150 / (100 - depth) : 1; // the far rim goes along with the near one
                // The distance back to where the dashes begin, in sides of the head. A hexagon's
                // sides are as long as its radius, here 10, so the line after two others must give
                // 2.
                const double before = line.startOfDashes.DistanceTo(line.points.front()) / Side * shown;
                EXPECT_THAT(before, DoubleNear(std::round(before), 0.02)) << isPerspective;
                rims[depth].emplace(std::lround(before), line);
            }
        EXPECT_EQ(rims.size(), isPerspective ? 2u : 1u); // else one lies on the other
        for (auto& [depth, lines] : rims) {
            EXPECT_EQ(lines.size(), Corners) << isPerspective;
            // Put in order by what runs before them, the six lines form a ring: each ends where
            // the next one begins.
            for (int i = 0; i < Corners; ++i)
                EXPECT_EQ(lines[i].points.back(), lines[(i + 1) % Corners].points.front()) << isPerspective << i;
        }
    }
}

/// Or those of both rims, which may lie beside each other, would fill each other's gaps where one of them is partly seen.
TEST_F(HiddenLines, DashesRunTheSameWayRoundAllSmallParts)
{
    Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false)); // before the others
    Prism head(6, Side, -5, 0, false);
    head.areLinesApart = true;
    // Half the width of the body in front, whose radius is 40. The heads stand at its two borders,
    // so the edge of it goes through their middles.
    const float border = 2 * std::numbers::sqrt2_v<float> * Side;
    for (const float x : {-border, border}) // half of each head is seen
        Add(head, QRT4x4Matrix({1, 0, 0}, {0, 0, -1}, {0, 1, 0}, QRTMathVectorf(x, -50, 0)));
    sizeOfDots = 1.5;
    std::map<unsigned, std::set<bool>> ways; // of each head
    for (const Line& line : Draw({0, 100, 0}, {0, -1, 0}, false, 0x40).lines)
        if (line.IsHidden() && line.result > 1) {
            const QRTMathPointf middle(line.result == 2 ? -border : border, line.points.front().y, 0);
            // The sign of the cross product tells which way round the line runs as seen from the
            // eye.
            ways[line.result].insert(((line.points.front() - middle) ^ (line.points.back() - middle)).y > 0);
        }
    EXPECT_EQ(ways.size(), 2u);
    // Each set must hold one value, and the same for both heads.
    for (const auto& [head, some] : ways)
        EXPECT_EQ(some, *ways.begin()->second.begin() ? std::set{true} : std::set{false}) << head;
}

/// A pipe and its flange: two lines would fill the gaps between each other's dashes.
TEST_F(HiddenLines, TouchingRoundPartsThatWereDividedApartHaveOneHiddenRim)
{
    constexpr float Radius = 5;
    Add(Prism(4, 6 * Side, -6 * Side, 6 * Side, false)); // before the others
    const QRT4x4Matrix behind(QRTMathVectorf(0, -80, 0));
    Add(Prism(60, Radius, -4, 0, true), behind);
    Add(Prism(50, Radius, 0, 4, true), behind);
    for (const bool isPerspective : {false, true}) {
        sizeOfDots = isPerspective ? 0.0005 : 0.1;
        double length = 0;
        int count = 0;
        for (const Line& line : Draw({0, 100, 40}, {0, -180, -40}, isPerspective, 0x40).lines)
            if (line.IsHidden() && std::ranges::all_of(line.points, [](const auto& point) { return point.z == 0; })) {
                // One circle is 31.4 long. Were the rims of both parts drawn, it would be about
                // twice that, which the tolerance of 2 rules out.
                length += line.GetLength();
                ++count;
            }
        EXPECT_THAT(length, DoubleNear(2 * std::numbers::pi * Radius, 2)) << isPerspective; // outlines cover its ends
        EXPECT_LE(count, 4) << isPerspective; // dashes begin anew with each
    }
}

/// They would fill each other's gaps.
TEST_F(HiddenLines, BothRimsOfAThinPipeAreOneHiddenLine)
{
    constexpr float Radius = 5;
    Add(Prism(4, 6 * Side, -6 * Side, 6 * Side, false)); // before the other
    Prism pipe = MakeRing(48, Radius - 0.1f, Radius, -4, 0);
    pipe.areLinesApart = true;
    Add(pipe, QRT4x4Matrix(QRTMathVectorf(0, -80, 0)));
    sizeOfDots = 0.2;
    double length = 0;
    for (const Line& line : Draw({0, 100, 40}, {0, -180, -40}, false, 0x40).lines)
        if (line.IsHidden() && std::ranges::all_of(line.points, [](const auto& point) { return point.z == 0; }))
            length += line.GetLength();
    // The rims are 0.1 apart, less than the width of a line, so one circle of 31.4 is expected
    // instead of two.
    EXPECT_THAT(length, DoubleNear(2 * std::numbers::pi * Radius, 2));
}

/// Whether one sees it or not.
TEST_F(HiddenLines, DashesRunOnRoundARimOfSeveralEdges)
{
    constexpr int Sides = 48, Edges = 4, Dashed = 3;
    Prism pipe(Sides, Side, -5, 0, true);
    pipe.lines.clear();
    Add(pipe, QRT4x4Matrix({1, 0, 0}, {0, 0, -1}, {0, 1, 0}, QRTMathVectorf(0, -50, 0)));
    QRTGraphicAttributeSet look;
    look.SetLineType(Dashed);
    for (int edge = 0; edge < Edges; ++edge) {
        std::vector<float> points;
        // Goes up to and including the first point of the next edge, so that edges touch. The
        // remainder closes the last one on the first. The upper point of corner i begins at float
        // 6 * i + 3.
        for (int i = edge * Sides / Edges; i <= (edge + 1) * Sides / Edges; ++i) {
            const float* const point = &pipe.points[static_cast<std::size_t>(6 * (i % Sides) + 3)];
            points.insert(points.end(), point, point + 3);
        }
        static_cast<QRT3DCustomRep*>(_reps.back())
            ->AddGP(new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Polyline),
                    look);
    }
    sizeOfDots = 0.1;
    for (const bool isHidden : {false, true}) {
        if (isHidden)
            Add(Prism(4, 4 * Side, -2 * Side, 2 * Side, false));
        std::set<long> before; // in lengths of an edge
        for (const Line& line : Draw({0, 100, 0}, {0, -1, 0}, false, 0x40).lines)
            if (line.look.GetLineType() == (isHidden ? 2 : Dashed) && line.points.front().y == line.points.back().y)
                before.insert(std::lround(line.startOfDashes.DistanceTo(line.points.front()) / line.GetLength()));
        EXPECT_EQ(before, (std::set<long>{0, 1, 2, 3})) << isHidden;
    }
}

/// As the inner edges of a thin sheet: the seen line would look uneven.
TEST_F(HiddenLines, HaveNoDashesBesideSeenOnes)
{
    constexpr float Inner = 0.96f;
    AddCube({});
    Add(Prism(4, Inner * Side / std::numbers::sqrt2_v<float>, -Inner * Side / 2, Inner * Side / 2, false));
    for (const bool isWide : {false, true}) {
        sizeOfDots = isWide ? 0.6 : 0;
        const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -30}, false, 0x40);
        // Inner edges lie 0.2 within the outer ones. With thin lines the cube has 3 hidden edges
        // and the inner box 12. Once lines are 0.6 wide, nine of the inner ones lie beside seen
        // edges and are left out.
        EXPECT_THAT(drawing.GetLength(true), DoubleNear((3 + (isWide ? 3 : 12) * Inner) * Side, 1));
    }
}

/// Cards leave out the last pixel of a thin line.
TEST_F(HiddenLines, ReachUnderWhatHidesThem)
{
    AddCube({});
    AddCube({Side / 2, 20, Side / 2}); // before it
    for (const double length : {0.0, 0.5}) {
        reach = length;
        // Of the cube behind, two edges are half covered, which leaves 70 in all. Its outline is
        // one line with one beginning and one end, and just the end is drawn on, so the reach
        // counts once.
        EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear(7 * Side + length, 0.01));
    }
}

/// … also where the last stretch of them is a tiny one.
TEST_F(HiddenLines, ReachAsFarBehindATinyStretch)
{
    AddCube({});
    const double before = Draw({0, 100, 0}, {0, -1, 0}).GetLength();
    const float line[] = {0, 0, 20, 7, 0, 20, 7.01f, 0, 20};
    static_cast<QRT3DCustomRep*>(_reps.front())->AddGP(new QRT3DLineGP(line, 3, 1, QRT3DLineGP::Polyline), {});
    reach = 0.5;
    // The last stretch is just 0.01 long and the reach fifty times that. The line must still end
    // 0.5 further on.
    EXPECT_THAT(Draw({0, 100, 0}, {0, -1, 0}).GetLength(), DoubleNear(before + 7 + reach, 0.02));
}

TEST_F(HiddenLines, AreFoundAfterThePartsEnded)
{
    AddCube({0, 0, 0});
    AddCube({3, 3, 3});
    const auto draw = [&] {
        cuts.Append(new QRTMathPlane({0, 0, 1}, QRTMathVector(0, 0, -1)));
        return Draw({100, 80, 60}, {-100, -80, -60}).GetLength();
    };
    const double length = draw();
    endsParts = true;
    // The lengths must be equal to the last bit, as the engine works from the same shapes.
    EXPECT_EQ(draw(), length);
    // The reps are destroyed just if the view agreed, so an empty list proves that it did.
    EXPECT_TRUE(_reps.empty());
}

TEST_F(HiddenLines, PartsThatChangedAreReadAgain)
{
    AddCube({});
    const double before = Draw({50, 40, 30}, {-50, -40, -30}).GetLength();
    const float line[] = {0, 0, 20, 0, 7, 20};
    // Changes a rep that the engine has read already. The new line stands above the cube, where
    // nothing hides it, and adds its 7.
    static_cast<QRT3DCustomRep*>(_reps.front())->AddGP(new QRT3DLineGP(line, 2, 1, QRT3DLineGP::Segments), {});
    EXPECT_THAT(Draw({50, 40, 30}, {-50, -40, -30}).GetLength(), DoubleNear(before + 7, 0.01));
}

/// Each of these lies on all others, which takes far longer than to find out that nothing hides them.
TEST_F(HiddenLines, AreGivenUpOnceNobodyWaits)
{
    constexpr int Count = 10000;
    Prism lines(3, 1, 0, 1, true);
    lines.triangles.clear();
    lines.points.clear();
    lines.lines.clear();
    for (int i = 0; i < 2 * Count; ++i) {
        lines.points.insert(lines.points.end(), {static_cast<float>(i), 0, 0});
        // Line k goes from k to k + 10000, so all of them share the stretch from 9999 to 10000.
        lines.lines.insert(lines.lines.end(), {3 * (i / 2), 3 * (i / 2 + Count)});
    }
    Add(lines);
    patience = std::chrono::milliseconds(100);
    // When time runs out there is no drawing at all rather than a part of one.
    EXPECT_TRUE(Draw({0, 0, 100}, {0, 0, -1}).lines.empty());
}

/// Nothing is computed again for that.
TEST_F(HiddenLines, ThatAreKnownTakeTheColoursOfToday)
{
    asksFirst = true;
    AddCube({});
    AddCube({Side / 2, 3, 3});
    const auto draw = [&](unsigned color, float x = 0) {
        lent.SetColor(color);
        // The cut is the same unless x is given. It has to be appended anew, yet must count as
        // unchanged for the places to be known.
        cuts.Append(new QRTMathPlane({x, 0, 0}, QRTMathVector(-1, 0, 0)));
        const Drawing drawing = Draw({50, 40, 30}, {-50, -40, -30}, false, 0x40);
        EXPECT_FALSE(drawing.lines.empty());
        for (const Line& line : drawing.lines)
            EXPECT_EQ(line.look.GetColor(), color);
        return std::pair(drawing.GetLength(), drawing.GetLength(true));
    };
    const auto before = draw(3);
    EXPECT_FALSE(knewPlaces);
    EXPECT_EQ(draw(4), before);
    EXPECT_TRUE(knewPlaces);
    // Moving the cut by 1 changes the lengths, so the places have to be computed again.
    EXPECT_NE(draw(4, 1), before);
    EXPECT_FALSE(knewPlaces);
}

/// Points of all lines are compared with every triangle.
TEST_F(HiddenLines, EachPointOfRandomPartsIsSeenUnlessATriangleHidesIt)
{
    // A fixed seed, so a run can be repeated with the same numbers.
    std::mt19937 random(7);
    const auto upTo = [&](float most) { return std::uniform_real_distribution<float>(-most, most)(random); };
    for (int i = 0; i < 60; ++i) {
        QRT4x4Matrix position(QRTMathVectorf(upTo(1), upTo(1), upTo(1)), QRTMathPointf());
        // Each third part is mirrored, which turns its triangles inside out, and stretched to one
        // and a half along y.
        if (i % 3 == 0)
            position *= QRT4x4Matrix(QRTMathVectorf(-1, 0, 0), QRTMathVectorf(0, 1.5f, 0), QRTMathVectorf(0, 0, 1), {});
        position *= QRT4x4Matrix(QRTMathVectorf(upTo(30), upTo(30), upTo(30)));
        Add(Prism(3 + i % 5, 8, -6, 6, false), position);
    }
    struct Triangle
    {
        QRTMathPoint a;
        QRTMathVector first, second;
    };
    std::vector<Triangle> triangles;
    for (const Instance& instance : _instances) {
        const auto get = [&](int place) {
            return QRTMathPoint(instance.position * QRTMathPointf(instance.prism.points.data() + place));
        };
        for (std::size_t i = 0; i < instance.prism.triangles.size(); i += 3) {
            const QRTMathPoint a = get(instance.prism.triangles[i]);
            triangles.push_back(
                {a, get(instance.prism.triangles[i + 1]) - a, get(instance.prism.triangles[i + 2]) - a});
        }
    }
    const QRTMathPointf eye(120, 20, 40);
    const QRTMathDirectionf sight(-120, -20, -40);
    for (const bool isPerspective : {false, true}) {
        const Drawing drawing = Draw(eye, sight, isPerspective, 0x40);
        int seen = 0, hidden = 0, wrong = 0;
        for (const Line& line : drawing.lines)
            for (std::size_t i = 1; i < line.points.size(); ++i) {
                const QRTMathPoint from(line.points[i - 1]), to(line.points[i]);
                const QRTMathPoint point = from + (to - from) * 0.37;
                // The way from the point towards the eye. In perspective it ends in the eye; in a
                // parallel view it goes back against the sight, far enough to leave the scene.
                const QRTMathVector way =
                    isPerspective ? QRTMathPoint(eye) - point : QRTMathVector(sight.x, sight.y, sight.z) * -1000.0;
                bool isCovered = false;
                for (const auto& [a, first, second] : triangles) {
                    // Solves for where the way meets the plane of a triangle: u and v are the
                    // shares of its two sides, and t is how far along the way. For a triangle seen
                    // from the edge the scale isn't finite, and the comparisons below then fail,
                    // so it covers nothing.
                    const QRTMathVector p = way ^ second, s = point - a, q = s ^ first;
                    const double scale = 1 / (first * p), u = s * p * scale, v = way * q * scale,
                                 t = second * q * scale;
                    // Inside the triangle u and v are positive and their sum is below 1. The
                    // triangles that the edge itself belongs to are met at t = 0, so anything
                    // nearer than 0.001 doesn't count.
                    isCovered = isCovered || (u > 0 && v > 0 && u + v < 1 && t * way.Length() > 1e-3 && t < 1);
                }
                wrong += isCovered != line.IsHidden();
                ++(isCovered ? hidden : seen);
            }
        EXPECT_EQ(wrong, 0);
        // Shows that enough points of both kinds were checked, so that no mistakes isn't the
        // result of an empty drawing.
        EXPECT_GT(seen, 200);
        EXPECT_GT(hidden, 300);
    }
}

} // namespace
