/*
 * Follows a frame from a scene to what a driver would draw, and checks the lists in between. A
 * culling render walks the scene and fills the display lists of the view, with opcodes and values
 * for each stream; Log then plays them and writes down what it is told. The Frame fixture owns
 * scene, camera and support: Draw goes the whole way, while Record stops at the lists and copies
 * them. Both end with ResetDL, after which the lists may not be read. The last tests drive
 * QRTDisplayList and QRTDLPool by themselves.
 */
#include "opengl/Boxes.h"

#include "clipping/QRTVisFilter.h"
#include "clipping/l_QRTVisFilter.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDLPool.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTHardOcclusionMapCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "renders/QRTPrivateCullingRender.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/BodyLine.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <array>
#include <functional>
#include <map>
#include <random>

// A frame from the scene to the driver's render: culled, recorded and played.

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes down what a driver would draw: the place of each face along x, its colour, and what cuts it.
class Log : public QRTDrawRender
{
public:
    using Lines = std::vector<std::string>;

    // The lines are shared, not owned by one level: the levels that CreateLevel copies write into
    // the same vector, so the order of all calls is kept.
    explicit Log(const QRTSupport& support) : QRTDrawRender(support), _lines(std::make_shared<Lines>()) {}

    // A face is known by its middle and a line by its first point, which is enough to tell the
    // parts of a test apart.
    void Draw3DFace(QRT3DFaceGP& face) override { AddPrimitive("face", face.GetSphereCenter()); }
    void Draw3DLine(QRT3DLineGP& line) override { AddPrimitive("line", line.GetPoints()); }
    void Draw3DCylinder(QRT3DCylinderGP&, int end) override { Add("cylinder " + std::to_string(end)); }
    void SetForeground(const int& index) override { Add("color " + std::to_string(index)); }
    void DrawClippingPlanes(float*) override { Add("planes"); }
    void DrawClippingPlanesPass2(float*) override { Add("again"); }
    void EndDrawClippingPlanes(float*) override { Add("end"); }
    void SetRepViewMode(QRTVizElementType, int mode) override { Add("mode " + std::to_string(mode)); }

    // Called before DrawLeaves: it keeps the stream that is being played, because DrawLeaves is
    // not told and has to pick the pieces of that stream.
    int DrawsLeaves(QRTVizElementType type) override
    {
        _stream = type;
        return takesLeaves;
    }
    // Does for packed leaves what playing single entries would do: each leaf that is there is
    // drawn under its own matrix. No colours are written here, so a test that compares both ways
    // must leave them out.
    std::size_t DrawLeaves(std::span<const QRTLeafRun> leaves) override
    {
        for (const auto& [block, number, version, isWhole, chosen] : leaves)
            for (std::uint32_t i = 0; i < chosen.count; ++i) {
                // A run may choose some leaves of its block, so i is a place in the choice and has
                // to be turned into the number of the leaf.
                const std::uint32_t leaf = chosen[i];
                if (block->IsAbsent(leaf))
                    continue;
                // The primitives must be drawn on the level that PushMatrix returns, since that
                // one knows the matrix of the leaf.
                QRTRender* const level = PushMatrix(block->matrices[leaf]);
                for (const QRTLeafPiece& piece : block->GetContent(leaf).GetPieces(_stream))
                    static_cast<QRTGraphicPrimitive*>(const_cast<void*>(piece.primitive))->Draw(*level);
                PopMatrix(level);
            }
        return leaves.size();
    }

    // Leaves an empty vector behind, so what is taken once does not turn up again.
    Lines Take() { return std::exchange(*_lines, {}); }
    // Shared by all logs, because Draw makes its own one. A test that sets it has to set it back.
    static inline bool takesLeaves = false;

protected:
    // The copy constructor is private, so make_unique could not reach it.
    std::unique_ptr<QRTDrawRender> CreateLevel() const override { return std::unique_ptr<Log>(new Log(*this)); }

private:
    Log(const Log&) = default;
    void Add(const std::string& line) { _lines->push_back(line); }
    void AddPrimitive(const char* kind, const float* local)
    {
        // The eye stands at z = 100 over the origin and looks down.
        const QRT3DViewpoint& view = *Get3DViewpoint();
        // The viewpoint of a level takes the pushed matrices into account: a face at 0 in a bag
        // that is moved by 5 is written as "face 5". The result is rounded to whole numbers, so
        // tests place their parts at such.
        const QRTMathPointf inEye = view.GetInverseMatrix() * QRTMathPointf(local);
        Add(std::string(kind) + ' ' + std::to_string(std::lround(inEye.x)));
    }

    std::shared_ptr<Lines> _lines; // of all levels
    static inline int _stream = 0; // that is played
};

// A square of 2 by 2 about x, with one normal for all corners. Its middle is the number that Log
// writes.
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
constexpr auto Solid = QRTGraphicAttributeSet::SolidType, Line = QRTGraphicAttributeSet::LineType;

// The look is given both to the primitive and to the rep. The corners are about 1.42 from the
// middle, within the sphere of 1.5.
QRT3DCustomRep* MakeLeaf(float x, unsigned color = 10, unsigned type = Solid)
{
    auto* const leaf = new QRT3DCustomRep(MakeFace(x), Look(type, color));
    leaf->SetGraphicAttributeSet(Look(type, color));
    leaf->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x, 0, 0), 1.5f, 0));
    return leaf;
}

// Looks at x alone to decide whether the bag gets a matrix: a translation along y or z only would
// be dropped.
QRT3DBagRep* MakeBag(std::initializer_list<QRTRep*> children, const QRTMathVectorf& translation = {})
{
    auto* const bag = new QRT3DBagRep;
    for (QRTRep* child : children)
        bag->AddChild(*child);
    if (translation.x != 0)
        bag->SetMatrix(QRT4x4Matrix(translation));
    return bag;
}

/// What a stream holds, without the addresses of matrices.
struct Entry
{
    unsigned type;
    std::uint64_t value;
    // Filled for pushed matrices only. Two recordings keep equal matrices at different addresses,
    // so the contents are compared and the address is set to 0.
    std::array<float, 16> matrix;

    bool operator==(const Entry&) const = default;
    // Used by the messages of failed comparisons; the matrix is left out to keep them short.
    friend std::ostream& operator<<(std::ostream& out, const Entry& e)
    {
        return out << e.type << ':' << std::hex << e.value << std::dec;
    }
};

/// What is drawn, each time with its place and all that decides its colour: blocks hold one matrix for all bags above a part, and
/// open what these lend for each part anew.
std::vector<Entry> AsDrawn(const std::vector<Entry>& entries)
{
    // One place per open matrix, beginning with the origin. Matrices are followed by their
    // translation alone, which stands at elements 12 to 14, and the sums go up and down with push
    // and pop.
    std::vector<QRTMathVectorf> places{{}};
    std::uint64_t color = 0, look = 0, lentLook = 0;
    std::map<std::uint64_t, std::pair<std::uint64_t, std::uint64_t>> lent; // by their kinds
    std::vector<Entry> drawn;
    for (Entry entry : entries) {
        if (entry.type == QRTPushMatrix4) {
            places.push_back(places.back() + QRTMathVectorf(&entry.matrix[12]));
        } else if (entry.type == QRTPopMatrix) {
            places.pop_back();
        } else if (entry.type == QRTColorWord) {
            color = entry.value;
        } else if (entry.type == QRTLookWord) {
            look = entry.value;
        } else if (entry.type == QRTInheritedLookWord) {
            lentLook = entry.value;
        } else if (entry.type == QRTInheritedKinds) {
            // The end of a kind is written as twice its value. If half of what comes is open, this
            // closes it; otherwise it opens a kind. After a 4, for instance, an 8 removes the 4
            // again. An opened kind keeps the colour and the look that were lent at that moment.
            if (lent.erase(entry.value / 2) == 0)
                lent[entry.value] = {color, lentLook};
        } else {
            // Places are compared in thousandths, because one matrix for several bags and the sum
            // of several matrices differ by rounding.
            constexpr float Rounding = 1000;
            const QRTMathVectorf& place = places.back();
            entry.matrix = {std::round(Rounding * place.x), std::round(Rounding * place.y),
                            std::round(Rounding * place.z)};
            // State is repeated before whatever is drawn. Two lists that set it at different
            // moments thus become equal if the same things end up with the same state, while the
            // order of drawing still counts.
            drawn.push_back({QRTColorWord, color, {}});
            drawn.push_back({QRTLookWord, look, {}});
            for (const auto& [kind, its] : lent) {
                drawn.push_back({QRTInheritedKinds, kind, {}});
                if (kind != QRTInheritance::Highlight) // which has one colour, whoever lends it
                    drawn.push_back({QRTInheritedLookWord, its.first << 32 | its.second, {}});
            }
            drawn.push_back(entry);
        }
    }
    return drawn;
}

// The scene owns what Show is given, and the camera only looks at it. A test may therefore take a
// rep out of the camera and leave its destruction to the fixture.
struct Frame : testing::Test
{
    Frame()
    {
        camera.SetMain3DViewpoint(1);
        // The eye is 100 above the origin, looks down and has y upwards, so x in the eye is x in
        // the scene.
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
    // Runs the whole way and returns what the log has written. On the way it keeps the opcodes of
    // each stream in entries; streams without any get no key, so the size of the map is the number
    // of streams in use.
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
        // The log plays the lists that the culling filled, so they can be given back only after it
        // is done.
        support.ResetDL(views);
        return log.Take();
    }

    // Records without playing and returns copies that outlive the lists. It reads the first list
    // of the camera only, and it overwrites thicknesses, so a caller who needs the value must copy
    // it before recording again.
    std::map<int, std::vector<Entry>> Record(QRTCullingRender& culling)
    {
        culling.Draw(views, 0, 0);
        std::map<int, std::vector<Entry>> streams;
        const QRTPooledDisplayList& displayList = *camera.GetFilledDisplayList()[0];
        const QRTDisplayList::Recorded solids = displayList.GetRecorded(QRTSolids);
        thicknesses = displayList.GetThicknesses();
        // Adds up over all recordings of a test, so that the test can tell in the end whether bags
        // were taken as a whole at all.
        wholeBags += std::count(solids.types, solids.types + solids.count, QRTBagAsAWhole);
        for (int stream = 0; stream < QRTStreamCount; ++stream)
            for (int i = 0; i < displayList.GetNbElem(stream); ++i) {
                Entry entry = {*displayList.GetTypes(stream, i), *displayList.GetList(stream, i), {}};
                if (entry.type == QRTPushMatrix4) {
                    // The matrix has to be copied before ResetDL, since the entry holds no more
                    // than its address.
                    const auto* const matrix = reinterpret_cast<const QRT4x4Matrix*>(entry.value);
                    std::copy_n(matrix->GetMatrix(), 16, entry.matrix.begin());
                    entry.value = 0;
                }
                streams[stream].push_back(entry);
            }
        support.ResetDL(views);
        return streams;
    }

    QRTSupport support{400, 400, nullptr};
    QRT3DViewpoint camera;
    list<QRTViewpoint> views;
    list<QRTRep> scene;
    std::map<int, std::vector<unsigned>> entries;
    std::ptrdiff_t wholeBags = 0;  // that were recorded in one step
    std::uint64_t thicknesses = 0; // that the last list knows
};

} // namespace

TEST_F(Frame, DrawsWhatIsSeenWhereItStands)
{
    // The third leaf lands at 1005, outside the view, and is culled. The leaf at -3 has the colour
    // 11 that was set last, so no colour is written before it. The one of the line type goes into
    // a second stream, which is played after the solids.
    Show(MakeBag({MakeLeaf(0), MakeLeaf(2, 11), MakeLeaf(1000)}, {5, 0, 0}));
    Show(MakeLeaf(-3, 11));
    Show(MakeLeaf(-4, 12, Line));
    EXPECT_THAT(Draw(), ElementsAre("color 10", "face 5", "color 11", "face 7", "face -3", "color 12", "face -4"));
    EXPECT_EQ(entries.size(), 2u);
    EXPECT_THAT(entries[QRTSolids], ElementsAre(QRTPushMatrix4, QRTMaterial, QRTColorWord, QRTLookWord, QRTDrawFace3D,
                                                QRTColorWord, QRTLookWord, QRTDrawFace3D, QRTPopMatrix, QRTDrawFace3D));
}

TEST_F(Frame, PrioritiesOfGroupsAddUpInA2DView)
{
    QRTGraphicAttributeSet upper;
    upper.SetPriority(6); // two above the usual one
    QRT2DBagRep* outermost = nullptr;
    // The second bag takes the first one as its child, before an arc of its own. The inner arc
    // thus lies below two bags with a surplus of 2 each and gets 4, the outer one gets 2, in this
    // order.
    for (int i = 0; i < 2; ++i) {
        const float centre[] = {0, 0};
        auto* const bag = new QRT2DBagRep;
        bag->SetGraphicAttributeSet(upper);
        if (outermost)
            bag->AddChild(*outermost);
        bag->AddChild(*new QRT2DArcCircleRep(centre, 10, 0, 1, 0, 0));
        outermost = bag;
    }
    QRT2DViewpoint drawing;
    drawing.CreateViewport(400, 400, 4, 1);
    drawing.AddRep(outermost);
    // The camera of the fixture must go, or it would be drawn along with the 2D view.
    views.RemoveAll();
    views.Append(&drawing);
    std::unique_ptr<QRTCullingRender>(support.CreateCullingRender())->Draw(views, 0, 0);

    const QRTPooledDisplayList& displayList = *drawing.GetFilledDisplayList()[0];
    std::vector<std::uint64_t> references;
    for (int i = 0; i < displayList.GetNbElem(QRTFlat); ++i)
        if (*displayList.GetTypes(QRTFlat, i) == QRTReferenceValue)
            references.push_back(*displayList.GetList(QRTFlat, i));
    EXPECT_THAT(references, ElementsAre(4, 2));
    support.ResetDL(views);
    // This bag was not given to Show, so the fixture does not know it.
    outermost->Destroy();
}

/// The picture of a lamp would take several times as long with the bodies of thousands of them.
TEST_F(Frame, ShowsThinRodsToLampsAsBands)
{
    constexpr float Thin = 0.01f, Wide = 5;
    Show(new QRT3DCylinderRep({-20, 0, 0}, {-20, 20, 0}, Thin));
    Show(new QRT3DCylinderRep({20, 0, 0}, {20, 20, 0}, Wide));
    support.SetSagPrecision(0);
    const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
    // Switches all modes off first, so that shading alone is left whatever the default is.
    culling->SetViewMode(QRTViewMode::AnyForm, 0);
    culling->SetViewMode(QRTViewMode::Shading, 1);
    culling->DisableLinesForThinShapes();
    const std::vector<Entry> solids = Record(*culling)[QRTSolids];
    std::vector<float> bands;
    // In this stream, a line stands for a thin rod: its value is the address of a BodyLine that
    // still knows the radius. The wide rod is recorded as a body and does not appear here.
    for (const Entry& entry : solids)
        if (entry.type == QRTDrawLine3D)
            bands.push_back(reinterpret_cast<const QRTInternal::BodyLine*>(entry.value)->GetRadius());
    EXPECT_THAT(bands, ElementsAre(Thin));
}

/// What stands for them depends on their width where they are, not on how they were made.
TEST_F(Frame, ShowsRodsAsWideAsTheyAre)
{
    struct Case
    {
        const char* what;
        // A z other than 0 marks the rod that runs towards the eye.
        QRTMathPointf top;
        float radius, stretch;
        bool isGlass;
        int mode;
        // What Record must find, in the order of the streams: "line in 3" is a line in stream 3,
        // "body of 8 in 3" a cylinder for which Get reports a count of 8.
        const char* right;
    };
    using namespace QRTViewMode;
    constexpr int WithAllLines = Shading | Edges | Outlines | HiddenEdges;
    const Case cases[] = {
        {"a wide one", {0, 30, 0}, 1, 1, false, Shading, "body of 8 in 3"},
        {"the same, made by a group", {0, 1, 0}, 1, 30, false, Shading, "body of 8 in 3"},
        {"a few pixels", {0, 30, 0}, 0.2f, 1, false, Shading, "line in 3"},
        {"less than one", {0, 30, 0}, 0.05f, 1, false, Shading, "line in 4"},
        {"the same behind others", {0, 30, 0}, 0.05f, 1, false, WithAllLines, "line in 4, line in 7"},
        {"of glass, wide at its near end alone", {0, 0, 2090}, 0.2f, 1, true, Shading, "line in 5, body of 8 in 5"},
    };
    constexpr float Coarse = 2;
    support.SetSagPrecision(Coarse);
    for (const Case& c : cases) {
        const bool isAhead = c.top.z != 0;
        // The rod towards the eye starts at z = -2000 and ends at 90. Its near end is 10 from the
        // eye and its far end 2100, so the same radius looks wide at one end and thin at the
        // other.
        const QRTMathPointf base(0, 0, isAhead ? -2000.f : 0), top = base + QRTMathVectorf(c.top);
        auto* const rod = new QRT3DCylinderRep(base, top, c.radius);
        QRTGraphicAttributeSet look = rod->GetGraphicAttributeSet();
        look.SetTransparentMode(c.isGlass);
        rod->SetGraphicAttributeSet(look);
        QRT3DBagRep* const group = MakeBag({rod});
        // The stretch runs along the rod. A length of 1 becomes 30, so the second case must give
        // the same as the first.
        group->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, c.stretch, 0}, {0, 0, 1}, {}));
        Show(group);
        const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
        culling->SetViewMode(AnyForm, 0);
        culling->SetViewMode(c.mode, 1);
        std::string found;
        for (const auto& [stream, all] : Record(*culling))
            for (const Entry& entry : all) {
                if (entry.type != QRTDrawLine3D && entry.type != QRTDrawCylinder3D)
                    continue;
                found += (found.empty() ? "" : ", ") + std::string(entry.type == QRTDrawLine3D ? "line" : "body of ");
                if (entry.type == QRTDrawCylinder3D) {
                    float *points, *normals, axis[3], unit[3];
                    int count;
                    reinterpret_cast<QRT3DCylinderGP*>(entry.value)->Get(&points, &count, &normals, axis, unit);
                    found += std::to_string(count);
                }
                found += " in " + std::to_string(stream);
            }
        EXPECT_EQ(found, c.right) << c.what;
        // The next case must be seen alone. The group stays in the scene and is destroyed with it.
        camera.RemoveRep(group);
    }
}

TEST_F(Frame, KeepsNestedMatricesApart)
{
    // Fifty matrices in one another: 1 at the bottom, then 25 times -1 and 24 times 1, which adds
    // up to 0. The leaf at 7 comes after all of them and shows that every one was taken back.
    QRT3DBagRep* deepest = MakeBag({MakeLeaf(0)}, {1, 0, 0});
    for (int i = 1; i < 50; ++i)
        deepest = MakeBag({deepest}, {i % 2 ? -1.f : 1.f, 0, 0});
    Show(deepest);
    Show(MakeLeaf(7));
    EXPECT_THAT(Draw(), ElementsAre("color 10", "face 0", "face 7"));

    // Goes two levels deeper. What counts is the leaf beside the deep branch: it is drawn last, at
    // 1 + 1 = 2, so the branch has left no matrix behind.
    QRT3DBagRep* const tooDeep = MakeBag({deepest}, {3, 0, 0});
    Show(MakeBag({tooDeep, MakeLeaf(1)}, {1, 0, 0}));
    EXPECT_EQ(Draw().back(), "face 2");
}

namespace {

/// Each kind of part that a scene may have, some of them by the hundred; below some groups, simple ones alone.
QRT3DBagRep* MakeAssembly(std::mt19937& random, int depth, bool isSimple = false)
{
    // Gives 0 to most, both included: upTo(4) == 0 holds for about one in five.
    const auto upTo = [&](int most) { return static_cast<int>(random() % (most + 1)); };
    const auto place = [&](float size) {
        return QRTMathVectorf(size * (upTo(2000) - 1000) / 1000, size * (upTo(2000) - 1000) / 1000, 0.1f * upTo(10));
    };
    auto* const bag = new QRT3DBagRep;
    // These two leaves are shared by up to 40 parts of the bag, so the same rep appears at many
    // places and under different states.
    QRT3DCustomRep* const shared = MakeLeaf(0, upTo(20));
    QRT3DCustomRep* const outlined = MakeLeaf(0, upTo(20));
    const float points[] = {-1, -1, 0, 1, 1, 0};
    outlined->AddGP(new QRT3DLineGP(points, 2, 1, 1), Look(Line, 3));
    constexpr float TooSmall = 0.2f; // from some places
    // About one in ten gets a sphere so small that the part may be culled, depending on its
    // distance.
    outlined->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), upTo(9) ? 2 : TooSmall, 0));
    for (int i = 0; i < 40; ++i) {
        // While depth is left, about one child in five is an assembly again, and three in four of
        // those are simple. Below a simple one all are simple.
        QRTRep* child = depth > 0 && upTo(4) == 0
                            ? static_cast<QRTRep*>(MakeAssembly(random, depth - 1, isSimple || upTo(3)))
                            : nullptr;
        if (!child) {
            auto* const part = new QRT3DBagRep;
            // Of seven kinds, three take the outlined leaf, and the first of these also gets a bag
            // of two more leaves, which makes it deeper than the others.
            const int kind = upTo(6);
            part->AddChild(kind < 3 ? *outlined : *shared);
            if (kind == 0)
                part->AddChild(*MakeBag({MakeLeaf(1, upTo(20)), MakeLeaf(2)}));
            child = part;
        }
        static_cast<QRT3DBagRep*>(child)->SetMatrix(QRT4x4Matrix(place(depth == 2 ? 30.f : depth == 1 ? 5.f : 2.f)));
        // 13 meets no case, so simple children have no state of their own. Otherwise 4 of 13
        // values set a colour, a highlight, hiding or a line width.
        switch (isSimple ? 13 : upTo(12)) {
        case 0:
            child->SetColor(upTo(20));
            child->SetInheritanceMode(QRTInheritance::Color);
            break;
        case 1:
            child->SetHighlightMode(1, 0);
            break;
        case 2:
            child->SetShowMode(1, 0);
            break;
        case 3:
            child->SetThickness(3);
            child->SetInheritanceMode(QRTInheritance::LineWidth);
            break;
        }
        bag->AddChild(*child);
    }
    // Comes after all children, so a state that one of them left open would show here.
    bag->AddChild(*MakeLeaf(static_cast<float>(upTo(5)), 5));
    return bag;
}

} // namespace

TEST_F(Frame, RecordsTheSameByTheBlockAsOneByOne)
{
    std::mt19937 random(3);
    // Places reach 30 + 5 + 2 = 37 at the most. Scaled by 0.2 this is about 7.4, so no part of it
    // comes near the border of the view.
    auto* const inside = MakeBag({MakeAssembly(random, 2, true), MakeAssembly(random, 2, true)}); // the window, wholly
    inside->SetMatrix(QRT4x4Matrix({0.2f, 0, 0}, {0, 0.2f, 0}, {0, 0, 0.2f}, {}));
    Show(MakeBag({MakeAssembly(random, 2), inside}));
    const auto compare = [&] {
        QRTCullingRender plain(support), packed(support);
        packed.UseLeafBlocks();
        const auto expected = Record(plain);
        // Must be taken before the next Record, which overwrites thicknesses.
        const std::uint64_t wanted = thicknesses;
        // The first recording with blocks may still have to pack, and its result is not compared.
        // The second one finds the blocks ready.
        Record(packed); // from then on nothing changes
        const auto actual = Record(packed);
        EXPECT_TRUE(wanted & 1 << 3);
        // The packed list may know more line widths than the plain one, but none may be missing.
        EXPECT_EQ(wanted & ~thicknesses, 0u);
        ASSERT_GT(expected.at(QRTSolids).size(), 1000u);
        ASSERT_EQ(actual.size(), expected.size());
        for (const auto& [stream, recorded] : expected) {
            const std::vector<Entry> list = AsDrawn(recorded), packedList = AsDrawn(actual.at(stream));
            // With both ends given, mismatch stops at the shorter list, so a missing tail counts
            // as a difference too.
            const auto [different, wanted] =
                std::mismatch(packedList.begin(), packedList.end(), list.begin(), list.end());
            ASSERT_TRUE(different == packedList.end() && wanted == list.end())
                << "stream " << stream << ", entry " << wanted - list.begin() << " of " << list.size() << " and "
                << packedList.size() << ": "
                << testing::PrintToString(std::vector<Entry>(std::max(packedList.begin(), different - 12),
                                                             std::min(packedList.end(), different + 20)))
                << "\n"
                << testing::PrintToString(
                       std::vector<Entry>(std::max(list.begin(), wanted - 12), std::min(list.end(), wanted + 20)));
        }
    };
    compare();

    // What changes is seen at once.
    std::vector<QRTRep*> reps{scene[0]};
    // Collects the whole tree level by level. The vector grows while the loop runs, so it goes by
    // index; iterators would not survive the insert. A shared rep appears once for each parent.
    for (std::size_t i = 0; i < reps.size(); ++i)
        if (reps[i]->GetChildren())
            reps.insert(reps.end(), reps[i]->GetChildren()->begin(), reps[i]->GetChildren()->end());
    // Sixty changes, ten of each kind, on reps chosen at random. None of them destroys a rep, so
    // the pointers collected above stay valid.
    for (int i = 0; i < 60; ++i) {
        QRTRep* const rep = reps[random() % reps.size()];
        const int value = static_cast<int>(random() % 20);
        switch (i % 6) {
        case 0:
            rep->SetColor(value);
            break;
        case 1:
            rep->SetShowMode(value % 2, 0);
            break;
        case 2:
            // The root stays where it is, and the cast needs a rep that is exactly a bag.
            if (rep != scene[0] && rep->GetMetaObject() == QRT3DBagRep::MetaObject())
                static_cast<QRT3DBagRep*>(rep)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(value, 0, 0)));
            break;
        case 3:
            rep->SetHighlightMode(value % 2, 0);
            break;
        case 4:
            if (auto* const custom = dynamic_cast<QRT3DCustomRep*>(rep))
                custom->SetAttribut(0, Look(2, value));
            break;
        case 5:
            if (rep->GetChildren())
                rep->AddChild(*MakeLeaf(static_cast<float>(value)));
            break;
        }
        compare();
        // An ASSERT inside the lambda leaves the lambda alone, so the test has to ask here whether
        // it should end.
        if (HasFatalFailure())
            FAIL() << "after change " << i;
    }
    // Without this the comparison would also pass if no bag were ever recorded in one step.
    EXPECT_GT(wholeBags, 0);
}

TEST_F(Frame, AWideBagIsDrawnAsItIsAfterEachChange)
{
    constexpr int Count = 1500;
    auto* const bag = new QRT3DBagRep;
    Show(bag);
    std::mt19937 random(3);
    const auto add = [&] {
        const float x = static_cast<float>(random() % 40) - 20;
        // One child in fifty holds its leaf two bags deep, so the children are not all of the same
        // shape.
        bag->AddChild(random() % 50 ? *MakeBag({MakeLeaf(x)}, {1, 0, 0})
                                    : *MakeBag({MakeBag({MakeLeaf(x)}, {1, 0, 0})}));
    };
    for (int i = 0; i < Count; ++i)
        add();
    for (int i = 0; i < 80; ++i) {
        const list<QRTRep>& children = *bag->GetChildren();
        QRTRep* const child = children[static_cast<int>(random() % static_cast<unsigned>(children.Size()))];
        switch (i % 8) {
        case 0: // the new one may get its address
            children[children.Size() - 1]->Destroy();
            add();
            break;
        case 1:
            child->Destroy();
            break;
        case 2:
            // The child changes while it is outside, so its bag must notice the new state when it
            // comes back, at the end of the children.
            bag->RemoveChild(*child);
            child->SetColor(7);
            child->SetInheritanceMode(QRTInheritance::Color);
            bag->AddChild(*child);
            break;
        case 3:
            child->SetShowMode(1, 0);
            break;
        case 4:
            child->SetHighlightMode(1, 0);
            break;
        case 5:
            static_cast<QRT3DBagRep*>(child)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 3, 0)));
            break;
        case 6:
            // Five rounds take away 120 children and five more take 5, that is 625, against 300
            // that case 7 adds in its ten rounds. Starting from 1500 the bag stays wide and never
            // becomes empty.
            for (int k = 0; k < (i < 40 ? 120 : 5); ++k)
                children[k]->Destroy();
            break;
        case 7:
            for (int k = 0; k < 30; ++k)
                add();
            break;
        }
        QRTCullingRender plain(support), packed(support);
        packed.UseLeafBlocks();
        const auto expected = Record(plain);
        // Unlike the comparison of assemblies, this one asks for the very same entries. It is made
        // twice: right after the change, and once more when nothing has changed since.
        ASSERT_EQ(Record(packed), expected) << "after change " << i;
        ASSERT_EQ(Record(packed), expected) << "again after change " << i;
    }
}

TEST_F(Frame, ShowsALineThatItsRepEndsAtOnce)
{
    struct Ray : QRT3DRep
    {
        void DrawShading(QRTRender& render, int) override
        {
            const float ends[] = {7, 0, 0, 8, 0, 0};
            // The line is released when this method returns, long before the log plays the list.
            // The list must therefore keep the line alive by itself.
            const QRTInternal::OwnPrimitive<QRT3DLineGP> line(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline));
            if (render.IsDrawable(Look(Line)))
                line->Draw(render);
        }
    };
    auto* const ray = new Ray;
    ray->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(7, 0, 0), 1, 0));
    Show(ray);
    EXPECT_THAT(Draw(), ElementsAre("color 10", "line 7"));
}

/// The first element of a frame chooses its stream too, also when it looks as all do.
TEST_F(Frame, PlainElementsGoIntoTheStreamOfTheirView)
{
    auto* const leaf = new QRT3DCustomRep(MakeFace(), QRTGraphicAttributeSet());
    leaf->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 1.5f, 0));
    // Appended by hand, because Show would also put the leaf into the camera, and the test does
    // that in two different ways.
    scene.Append(leaf);
    // Returns the first stream that holds geometry, or QRTStreamCount if there is none, which
    // equals neither of the expected streams.
    const auto findStream = [&](bool isFurtive) {
        const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
        isFurtive ? culling->DrawFurtive(views, 0, 0) : culling->Draw(views, 0, 0);
        int stream = 0;
        while (stream < QRTStreamCount && !camera.GetFilledDisplayList()[0]->ContainsGeometry(stream))
            ++stream;
        support.ResetDL(views);
        return stream;
    };
    camera.AddRep(leaf);
    EXPECT_EQ(findStream(false), QRTDefault);
    // Without this the second frame could find the leaf among the ordinary reps.
    camera.RemoveRep(leaf);
    camera.AddFurtiveRep(leaf);
    EXPECT_EQ(findStream(true), QRTFurtive);
    camera.RemoveFurtiveRep(leaf);
}

/// A buffer that holds below a matrix is told again where it ended with it.
TEST_F(Frame, EachStreamKnowsTheVertexBufferOfItsFaces)
{
    constexpr unsigned LendsOpacity = 0x1000;
    QRT3DRep *const large = Boxes::MakePackedBox(), *const small = Boxes::MakePackedBox();
    for (QRT3DRep* box : {large, small})
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 7, 0));
    // The small box is shared by both bags. Below the glass one it is drawn with the lent opacity
    // and goes into another stream.
    QRT3DBagRep *const glass = MakeBag({small}, {5, 0, 0}), *const plain = MakeBag({small}, {-5, 0, 0});
    glass->SetColor(QRTGraphicAttributeSet::DirectColor);
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(LendsOpacity);
    Show(large);
    Show(glass);
    Show(plain);
    QRTCullingRender culling(support); // visits each
    std::vector<std::uint64_t> buffers;
    const auto streams = Record(culling);
    for (const Entry& entry : streams.at(QRTSolids))
        if (entry.type == QRTVertexBuffer)
            buffers.push_back(entry.value);
    const auto getBuffer = [](QRT3DRep* rep) {
        return QRTDisplayList::AsValue(static_cast<QRTVizVertexBufferRep*>(rep)->GetVertexBuffer());
    };
    // The buffer of the small box is set for the glass first, but in another stream. The solids
    // still have that of the large box at this point, so they must be told the small one when the
    // plain bag comes.
    EXPECT_THAT(buffers, ElementsAre(getBuffer(large), getBuffer(small)));
}

TEST_F(Frame, TellsWhichEndOfACylinderIsSeen)
{
    // With a length of 5 the end of the axis faces the eye, which gives 1. With -5 the axis leads
    // away and the base faces the eye, which gives 2.
    for (const float length : {5.f, -5.f}) {
        float base[] = {0, 0, 0}, axis[] = {0, 0, length};
        const QRTGraphicAttributeSet look = Look(Solid, length > 0 ? 3 : 4); // is recorded in between
        auto* const rep = new QRT3DCustomRep(new QRT3DCylinderGP(base, axis, 1, 0.1f), look);
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 6, 0));
        Show(rep);
    }
    EXPECT_THAT(Draw(), ElementsAre("color 3", "cylinder 1", "color 4", "cylinder 2"));
}

/// A million parts are not asked one by one because of a filter that leaves them alone.
TEST_F(Frame, VisitsLeavesForFiltersThatConcernThem)
{
    struct Letter : l_QRTVisFilter
    {
        // Counts how often it is asked and filters nothing, so the number of visits has no
        // influence on what is drawn.
        int IsFiltered(QRTRep&, QRTRepRender&) override
        {
            ++visits;
            return 0;
        }
        bool Concerns(const QRTRep&, const QRTRepRender&) const override { return isConcerned; }
        int visits = 0;
        bool isConcerned = true;
    };
    struct Filter : QRTVisFilter
    {
        explicit Filter(Letter* letter) { SetLetter(letter); }
    };
    constexpr int LeafCount = 10;
    QRT3DBagRep* const bag = MakeBag({});
    for (int i = 0; i < LeafCount; ++i)
        bag->AddChild(*MakeLeaf(static_cast<float>(i)));
    Show(bag);
    const auto letter = QRTMake<Letter>();
    const auto filter = QRTMake<Filter>(letter.Get());
    for (const bool isConcerned : {true, false}) {
        QRTCullingRender render(support);
        render.UseLeafBlocks();
        render.PushFilter(filter.Get());
        letter->isConcerned = isConcerned;
        letter->visits = 0;
        // All leaves must be recorded in both rounds, whether or not the filter was asked about
        // them.
        EXPECT_GE(Record(render).at(QRTSolids).size(), LeafCount);
        // If the filter is concerned, it is asked about the bag and its ten leaves, 11 times in
        // all. Otherwise it is asked about the bag alone.
        EXPECT_EQ(letter->visits, isConcerned ? LeafCount + 1 : 1);
        render.PopFilter(filter.Get());
    }
}

TEST_F(Frame, ADriverThatTakesLeavesTogetherDrawsTheSame)
{
    std::mt19937 random(3);
    Show(MakeAssembly(random, 2));
    const auto drawPrimitives = [&](bool takesLeaves) {
        Log::takesLeaves = takesLeaves;
        Log::Lines lines = Draw();
        Log::takesLeaves = false;
        // A log that takes leaves together writes no colours for them, so only the rest can be
        // compared.
        std::erase_if(lines, [](const std::string& line) { return line.starts_with("color"); });
        return lines;
    };
    const Log::Lines expected = drawPrimitives(false);
    EXPECT_GT(expected.size(), 50u);
    // The first frame after the switch is compared by its number of lines only, the second one
    // line by line.
    ASSERT_EQ(drawPrimitives(true).size(), expected.size()); // from then on nothing changes
    const Log::Lines together = drawPrimitives(true);
    const auto [different, wanted] = std::mismatch(together.begin(), together.end(), expected.begin(), expected.end());
    EXPECT_TRUE(different == together.end() && wanted == expected.end())
        << "line " << wanted - expected.begin() << " of " << expected.size() << " and " << together.size();
}

// For maps of depths, and for the mask of what is highlighted.
TEST_F(Frame, IsRecordedForHelperPicturesToo)
{
    QRTGraphicAttributeSet glass = Look(Solid);
    glass.SetTransparentMode(1);
    glass.SetHighlightMode(1);
    auto* const pane = new QRT3DCustomRep(MakeFace(5), glass);
    pane->SetGraphicAttributeSet(glass);
    pane->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(5, 0, 0), 1.5f, 0));
    Show(MakeBag({Boxes::MakeStoredBox(), Boxes::MakePackedBox(), pane}));
    // Counts by a condition that each use brings along.
    const auto count = [](const std::vector<Entry>& entries, auto is) { return std::ranges::count_if(entries, is); };

    QRTHardOcclusionMapCullingRender occluders(support);
    std::ptrdiff_t surfaces = 0;
    for (const auto& [stream, recorded] : Record(occluders)) {
        const auto found = count(recorded, [](const Entry& e) { return QRTIsPrimitive(e.type); });
        // Streams outside this range may hold state, but nothing that is drawn.
        EXPECT_TRUE(found == 0 || (QRTSolids <= stream && stream <= QRTTransparent)) << stream;
        surfaces += found;
    }
    EXPECT_GE(surfaces, 7);

    QRTPrivateCullingRender mask(support);
    // Shows that the check below has met at least one look; without any it would pass unseen.
    bool isLookKnown = false;
    for (const auto& [stream, recorded] : Record(mask))
        for (const Entry& entry : recorded)
            if (entry.type == QRTLookWord) {
                isLookKnown = true;
                EXPECT_EQ(entry.value >> 24, 246U) << stream;
            }
    EXPECT_TRUE(isLookKnown);
}

/// Of a large scene seen from afar most parts are too small.
TEST(DisplayList, KeepsNothingOfGroupsInWhichNothingIsDrawn)
{
    // One list is used for all visits, because the test is about what a group leaves behind in its
    // memory.
    QRTDisplayList frame(QRTFullDisplayList);
    const auto visitGroup = [&](const void* primitive) {
        frame.AddStateInheritAttribute(0, 0, QRTInheritance::Color);
        const auto* const matrix = frame.GetArena().Make<QRT4x4Matrix>();
        frame.AddSpecialState(matrix, QRTPushMatrix4);
        if (primitive)
            frame.AddGeometry(QRTSolids, primitive, QRTDrawFace3D);
        frame.AddSpecialState(nullptr, QRTPopMatrix);
        frame.AddStateInheritAttribute(0, 0, QRTInheritance::End(QRTInheritance::Color));
        // Returned for its address only: the same address again means that the memory of the group
        // before was given back.
        return matrix;
    };
    const int face = 0;
    const auto* const drawn = visitGroup(&face);
    // The first group has drawn something and keeps its matrix, so this one gets a new address. It
    // draws nothing and gives the address back, as the third does, and the fourth takes it once
    // more. That one draws, so the fifth must get another.
    const auto* const next = visitGroup(nullptr);
    EXPECT_NE(drawn, next);
    EXPECT_EQ(visitGroup(nullptr), next);
    EXPECT_EQ(visitGroup(&face), next);
    EXPECT_NE(visitGroup(&face), next);
}

/// What programs write into a list themselves.
TEST(DisplayList, WritesStateOnlyBeforeWhatNeedsIt)
{
    const QRT4x4Matrix matrix;
    const int faces[3] = {};
    const int* const three[] = {faces, faces + 1, faces + 2};
    using List = QRTDisplayList;
    const auto addFace = [&](List& list) { list.AddGeometry(QRTSolids, faces, QRTDrawFace3D); };
    struct Case
    {
        const char* what;
        std::function<void(List&)> write;
        std::vector<std::uint32_t> right; // the opcodes, but for looks and materials
    };
    const Case cases[] = {
        {"a matrix with nothing below it",
         [&](List& list) {
             // Once for one stream and once for all of them. Neither pair encloses a face, so only
             // the face that follows is written.
             list.AddSpecialState(QRTSolids, &matrix, QRTPushMatrix4);
             list.AddSpecialState(QRTSolids, nullptr, QRTPopMatrix);
             list.AddSpecialState(&matrix, QRTPushMatrix4);
             list.AddSpecialState(nullptr, QRTPopMatrix);
             addFace(list);
         },
         {QRTDrawFace3D}},
        {"matrices of other streams",
         [&](List& list) {
             // When the face comes, the matrix of its own stream is closed again, and the one that
             // is still open belongs to another stream.
             list.AddSpecialState(QRTSolids, &matrix, QRTPushMatrix4);
             list.AddSpecialState(QRTSurfaces, &matrix, QRTPushMatrix4);
             list.AddSpecialState(QRTSolids, nullptr, QRTPopMatrix);
             addFace(list);
             list.AddSpecialState(QRTSurfaces, nullptr, QRTPopMatrix);
         },
         {QRTDrawFace3D}},
        {"the last buffer counts",
         [&](List& list) {
             // The first buffer is replaced before anything needs it and is never written. The
             // second face finds the right one set.
             list.AddSpecialState(faces, QRTVertexBuffer);
             list.AddSpecialState(faces + 1, QRTVertexBuffer);
             addFace(list);
             addFace(list);
         },
         {QRTVertexBuffer, QRTDrawFace3D, QRTDrawFace3D}},
        {"dialogs and view modes",
         [&](List& list) {
             // AddRepViewMode writes at once, whereas the mode set afterwards waits for what
             // follows. The end of the dialog is written although nothing comes after it.
             list.SetRepViewMode(5);
             list.AddRepViewMode(QRTSolids);
             list.SetRepViewMode(-1);
             list.AddDialogState(1);
             addFace(list);
             list.AddDialogState(0);
         },
         {QRTRepViewMode, QRTRepViewMode, QRTDialog, QRTDrawFace3D, QRTDialog}},
        {"a stream that ends early and goes on",
         [&](List& list) {
             // The kind is opened for all streams and ended early in one. The counter that comes
             // next in this stream still stands below it, so the kind is opened once more, and
             // Finish ends it.
             list.AddStateInheritAttribute(255, 0, QRTInheritance::LineWidth);
             addFace(list);
             list.EndStateInheritAttribute(QRTSolids);
             list.AddSpecialGeometry(QRTSolids, 7, QRTTextCounter);
         },
         {QRTInheritedKinds, QRTDrawFace3D, QRTInheritedKinds, QRTInheritedKinds, QRTTextCounter, QRTInheritedKinds}},
        {"several primitives, and what stands as it is",
         [&](List& list) {
             EXPECT_TRUE(list.IncreaseSize(QRTSolids));
             list.AddGeometries(QRTSolids, three, 3, QRTDrawEdge3D);
             // The entries are written back to front: the last one holds the first of the three
             // pointers.
             EXPECT_EQ(*list.GetList(QRTSolids, list.GetNbElem(QRTSolids) - 1), List::AsValue(faces));
             // These states are written as they are, though no primitive follows.
             list.AddState(QRTSolids, 1, QRTInside);
             list.AddState(0, QRTInside);
         },
         {QRTDrawEdge3D, QRTDrawEdge3D, QRTDrawEdge3D, QRTInside, QRTInside}},
    };
    for (const Case& c : cases) {
        List list;
        c.write(list);
        // Closes what is still open, so it has to come before the list is read.
        list.Finish();
        std::vector<std::uint32_t> got;
        for (int i = 0; i < list.GetNbElem(QRTSolids); ++i) {
            const std::uint32_t opcode = *list.GetTypes(QRTSolids, i);
            // Looks and materials are left out here, as the next test checks them.
            const auto looks = {QRTColorWord, QRTLookWord, QRTInheritedLookWord, QRTMaterial};
            if (std::ranges::find(looks, opcode) == looks.end())
                got.push_back(opcode);
        }
        EXPECT_EQ(got, c.right) << c.what;
    }
}

TEST(DisplayList, TellsLooksAndMaterialsOnce)
{
    const int face = 0;
    QRTGraphicMaterial material;
    QRTDisplayList list;
    list.InitDLForMaterial(1, &material);
    constexpr unsigned Red = 0xFF0000FF, DirectColor = 0xFF000000;
    list.AddSpecialState(QRTSolids, Red, QRTColorWord);
    list.AddSpecialState(QRTSolids, DirectColor, QRTLookWord);
    // The second face looks like the first, so it adds its own entry and no state.
    for (int i = 0; i < 2; ++i)
        list.AddGeometry(QRTSolids, &face, QRTDrawFace3D);
    EXPECT_EQ(list.GetLastAttribute(QRTSolids), QRTGraphicAttributeSet(DirectColor, Red));
    const std::vector<std::uint32_t> right = {QRTMaterial, QRTColorWord, QRTLookWord, QRTDrawFace3D, QRTDrawFace3D};
    // The address one past the last opcode serves as the end of the range, which needs the opcodes
    // of a stream to lie in a row.
    EXPECT_EQ(std::vector(list.GetTypes(QRTSolids, 0), list.GetTypes(QRTSolids, list.GetNbElem(QRTSolids))), right);
    // Nothing was drawn in this stream, so its single entry comes from the setup with the
    // material.
    EXPECT_EQ(list.GetNbElem(QRTInDepth), 1);
    // The list makes its own copy, which does not depend on the value it was made from.
    const auto* const copy = static_cast<const unsigned*>(list.DuplicateElem(&Red, sizeof Red));
    EXPECT_EQ(*copy, Red);
}

/// Faces step back by the widest line of a view.
TEST(DisplayList, ForgetsTheLooksOfTheLastFrame)
{
    QRTDisplayList frame(QRTFullDisplayList);
    // Records one line of the given width and returns the widths the list knows by then, those of
    // earlier calls included.
    const auto recordLine = [&](unsigned thickness) {
        const int line = 0;
        QRTGraphicAttributeSet look;
        look.SetThickness(thickness);
        frame.AddValue(QRTInDepth, 1); // comes before the first look, as the letters of a text are counted
        frame.SetLastAttribute(QRTInDepth, &look);
        frame.AddGeometry(QRTInDepth, &line, QRTDrawLine3D);
        return frame.GetThicknesses();
    };
    const std::uint64_t thin = recordLine(1);
    EXPECT_NE(recordLine(5), thin);
    // Without the reset the width of 5 would still be known, and the last result would differ from
    // the first.
    frame.Reset();
    EXPECT_EQ(recordLine(1), thin);
}

/// Their memory has grown as the view of a channel needs it.
TEST(DisplayListPool, GivesAChannelItsOwnListsAgain)
{
    auto* const pool = new QRTDLPool;
    // With false the pool gives out what it has and makes nothing, so an empty one returns null.
    EXPECT_EQ(pool->Take(false, 0), nullptr);
    QRTPooledDisplayList* const first = pool->Take(true, 0);
    QRTPooledDisplayList* const second = pool->Take(true, 1);
    QRTPooledDisplayList* const third = pool->Take(true, 2);
    EXPECT_EQ(first->GetPool(), pool);
    // The first list is given back twice on purpose. It must not be stored twice, or two views
    // could receive the same list.
    for (QRTPooledDisplayList* const displayList : {first, second, third, first})
        QRTPooledDisplayList::GiveBack(displayList);
    // Channel 1 gets back the list it had. At the second request the lists of channels 0 and 2 are
    // left, and the one given back last is taken, which is the third. Channel 2 then has to be
    // content with the first.
    EXPECT_EQ(pool->Take(true, 1), second);
    EXPECT_EQ(pool->Take(true, 1), third) << "none of its own: the last one";
    EXPECT_EQ(pool->Take(true, 2), first);
    EXPECT_EQ(pool->Take(false, 0), nullptr) << "given back twice, it is there once";

    QRTPooledDisplayList::GiveBack(first);
    // The pool starts with one reference, so this makes two. The second Release brings the count
    // to 0, and after it the pool may not be used.
    EXPECT_EQ(pool->AddRef(), 2);
    EXPECT_EQ(pool->Release(), 1);
    EXPECT_EQ(pool->Release(), 0);
    EXPECT_EQ(second->GetPool(), nullptr) << "those in use live on";
    // Both were still out when the pool ended, so they have no pool to return to. They must be
    // given back all the same.
    QRTPooledDisplayList::GiveBack(second);
    QRTPooledDisplayList::GiveBack(third);
}
