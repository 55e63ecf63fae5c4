/*
 * Works on the triangles of faces: builds coarser levels for bodies, compares two faces, finds the
 * main axes of a set of points, and turns triangles into strips and fans or back into single ones.
 * For levels, QRTComputeLODs walks down the rep tree, and each body without levels goes either to
 * the plug-in or to the library; both ways hand their faces to Levels, which adds them to the
 * body. Indices are places among the floats, so with three floats per vertex index 6 is the x of
 * the third vertex.
 */
#include "tessellation/QRTVisMeshServices.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathMatrix.h"
#include "mathematics/QRTTolerance.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "system/QRTEnvironment.h"
#include "system/QRTLibraries.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/StripAndFanStructure.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

using namespace QRTInternal;

// Coarser levels ---------------------------------------------------------------------------------------------------------

namespace {

// Makes a new face keep its own vertices, normals and texture coordinates. The functions below
// release the source arrays right after they construct the face, so without these flags it would
// point at freed memory.
constexpr char CopiedArrays = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals |
                              QRTViz3DFaceVertexBuffer::CopyTextures;

/// Levels have the look of most of the body. Faces with another one keep it as long as one sees them.
class Levels
{
public:
    explicit Levels(QRTSurfacicRep& body) : _body(body)
    {
        // Without a dominant look the default one stays.
        if (const QRTGraphicAttributeSet* const dominant = body.DominantAttribute())
            _look = *dominant;
        // Needs the final _look, since the size is that of the faces which differ from it.
        _leastSag = body.GetSizeOfOtherLooks(_look);
    }
    void Add(QRT3DFaceGP* face, double sag) const
    {
        // The sag is raised to _leastSag where it is smaller: with a least sag of 1.5, a level of
        // sag 0.2 is added with 1.5, and one of sag 3 keeps 3. Every level gets its own copy of
        // the look.
        _body.AddLOD(face, new QRTGraphicAttributeSet(_look), std::max(static_cast<float>(sag), _leastSag));
    }

private:
    // Held by reference, so a Levels object must not outlive the body.
    QRTSurfacicRep& _body;
    QRTGraphicAttributeSet _look;
    float _leastSag;
};

using GenerateLOD = QRT3DFaceGP**(QRTRep* body, std::int32_t levels, const double* ratios, double* sags);

/// By the plug-in. False: there is none, and the next body asks again.
bool MakeLevelsByPlugin(QRTSurfacicRep& body, int count, double* ratios)
{
    const auto generate = reinterpret_cast<GenerateLOD*>(QRTGetEntryPoint("QRTVizLOD", "GenerateLOD").function);
    if (!generate)
        return false;
    std::vector<double> sags(count);
    // The array comes from the plug-in and is ended by free, not delete[]. Only the array is
    // released here; the faces in it go on to the body.
    const std::unique_ptr<QRT3DFaceGP*, decltype(&std::free)> faces(generate(&body, count, ratios, sags.data()),
                                                                    std::free);
    const Levels levels(body);
    // The plug-in may make fewer levels than asked: the first null face ends the list, and a null
    // array adds nothing. True is still returned then, as the plug-in was there.
    for (int i = 0; faces && i < count && faces.get()[i]; ++i)
        levels.Add(faces.get()[i], sags[i]);
    return true;
}

/// By the library, from one mesh of all faces.
bool MakeLevels(QRTSurfacicRep& body, int count, double* ratios)
{
    constexpr double UsualSag = 0.2;
    StripAndFanStructure mesh;
    body.GroupFaces(&mesh.vertices, &mesh.verticesSize, &mesh.normals, &mesh.normalsSize, &mesh.triangles,
                    &mesh.nbTriangles, &mesh.strips, &mesh.nbStrips, &mesh.stripLengths, &mesh.fans, &mesh.nbFans,
                    &mesh.fanLengths, QRTGetEnv("DISABLE_LOD_TEXTURE") ? nullptr : &mesh.textureCoordinates);
    // GroupFaces leaves its arrays to the caller. These holders free them by delete[] at the end
    // of the function, after MakeLods has read the mesh.
    const std::unique_ptr<float[]> floats[] = {std::unique_ptr<float[]>(mesh.vertices),
                                               std::unique_ptr<float[]>(mesh.normals),
                                               std::unique_ptr<float[]>(mesh.textureCoordinates)};
    const std::unique_ptr<int[]> lists[] = {std::unique_ptr<int[]>(mesh.triangles), std::unique_ptr<int[]>(mesh.strips),
                                            std::unique_ptr<int[]>(mesh.stripLengths),
                                            std::unique_ptr<int[]>(mesh.fans), std::unique_ptr<int[]>(mesh.fanLengths)};

    // A negative sag means the body does not know its own, while 0 counts as known. In the unknown
    // case MakeLods starts from 0.2 and is told so by the flag.
    double sag = body.GeomSag();
    const bool isSagKnown = sag >= 0;
    if (!isSagKnown)
        sag = UsualSag;
    double* errors = nullptr;
    StripAndFanStructure** made = nullptr;
    const bool isDone = MakeLods(&mesh, &count, ratios, &sag, !isSagKnown, &errors, &made);
    const Levels levels(body);
    // MakeLods gets the address of count, so the loop and ClearLods go by the number it leaves
    // there, which need not be the number asked for.
    for (int i = 0; i < count; ++i) {
        const StripAndFanStructure& level = *made[i];
        levels.Add(new QRT3DFaceGP(level.vertices, level.verticesSize, level.normals, level.normalsSize,
                                   level.triangles, level.nbTriangles, level.strips, level.nbStrips, level.stripLengths,
                                   level.fans, level.nbFans, level.fanLengths, level.textureCoordinates, 3,
                                   CopiedArrays),
                   errors[i]);
    }
    // Must come after the loop, which still reads the levels and their errors.
    ClearLods(&made, &errors, count);
    return isDone;
}

} // namespace

int QRTComputeLODs(QRTRep* rep)
{
    // Of 1000 triangles these leave about 500, 250, 125, 63, 32, 16 and 8.
    double ratios[] = {0.5, 0.75, 0.875, 0.937, 0.968, 0.984, 0.992};
    return QRTComputeLODs(rep, std::size(ratios), ratios);
}

int QRTComputeLODs(QRTRep* rep, int count, double* ratios)
{
    // Read once, at the first call; changing the variable later in the same process has no effect.
    // The plug-in is used unless the variable is set.
    static const bool usesPlugin = !QRTGetEnv("QRTVizNewLODs");
    if (!rep || !ratios || count < 1)
        return 0;
    if (!rep->IsAKindOf(QRTSurfacicRep::MetaObject())) {
        // The operator &= does not stop early, so children after a failed one still get their
        // levels, and one failure makes the whole result 0. A null child counts as a failure, a
        // rep without children as done.
        bool areDone = true;
        if (const ::list<QRTRep>* const children = rep->GetChildren())
            for (int i = 0; i < children->Size(); ++i)
                areDone &= QRTComputeLODs((*children)[i], count, ratios) != 0;
        return areDone;
    }
    auto& body = static_cast<QRTSurfacicRep&>(*rep);
    // Keeps a second call, or a body met twice in the tree, from adding another set of levels.
    if (body.NumberOfLODs() > 0)
        return 1;
    const bool wasJoined = !body.EditMode();
    if (wasJoined)
        body.SetEditMode(1); // joined vertices have the normal of one face only
    const bool isDone = usesPlugin ? MakeLevelsByPlugin(body, count, ratios) : MakeLevels(body, count, ratios);
    // Undone only if it was switched on above, and also when no levels were made, so the body
    // leaves in the mode it came in.
    if (wasJoined)
        body.SetEditMode(0);
    return isDone;
}

// Faces ------------------------------------------------------------------------------------------------------------------

int Compare2Faces(QRT3DBoundingGP* first, QRT3DBoundingGP* second)
{
    if (!first || !second)
        return -1;
    const SurfaceLists a(*first), b(*second);
    // However many of the three counts differ, they add one difference together.
    int differences =
        a.triangleCount != b.triangleCount || a.stripCount != b.stripCount || a.fanCount != b.fanCount ? 1 : 0;
    // Compares corners pairwise in list order, with exact float equality, up to the end of the
    // shorter list. With 2 triangles against 3, the first 6 corners are compared and the surplus
    // adds nothing beyond the one for the counts. The same triangles in another order therefore
    // count as different.
    const auto compare = [&](const int* listA, int countA, const int* listB, int countB) {
        for (int i = 0; i < std::min(countA, countB); ++i)
            differences += !std::equal(a.vertices + listA[i], a.vertices + listA[i] + 3, b.vertices + listB[i]);
    };
    const auto sum = [](const int* lengths, int count) {
        int total = 0;
        std::for_each(lengths, lengths + count, [&](int length) { total += length; });
        return total;
    };
    compare(a.triangles, 3 * a.triangleCount, b.triangles, 3 * b.triangleCount);
    // Strips lie one after another in a single list, so its length is the sum of their lengths:
    // strips of 4 and 5 corners give 9 indices. Fans work the same way.
    compare(a.strips, sum(a.stripLengths, a.stripCount), b.strips, sum(b.stripLengths, b.stripCount));
    compare(a.fans, sum(a.fanLengths, a.fanCount), b.fans, sum(b.fanLengths, b.fanCount));
    return differences;
}

HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QRT4x4Matrix& frame, double*& values,
                                       int& valueCount)
{
    if (!points || count < 1)
        return E_FAIL;
    double mean[3] = {}, rows[9] = {};
    for (int i = 0; i < 3 * count; ++i)
        mean[i % 3] += points[i] / double(count);
    // Sums the products of the offsets from the mean into a symmetric 3x3 matrix, where k / 3 is
    // the row and k % 3 the column. For (0,0,0) and (2,0,0) the mean is (1,0,0), and only the
    // first entry is not zero: 1 + 1 = 2.
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < 9; ++k)
            rows[k] += (points[3 * i + k / 3] - mean[k / 3]) * (points[3 * i + k % 3] - mean[k % 3]);
    const double norm = QRTMath3x3Matrix(rows).InfiniteNorm();
    if (norm < QRTGetDefaultTolerance().ratio)
        return E_FAIL;
    // Brings the entries to at most 1 in size, whatever the unit or number of points. The
    // eigenvectors stay the same, but the eigenvalues given back are relative to the norm, not
    // absolute spreads.
    for (double& value : rows)
        value /= norm;
    auto found = std::make_unique<double[]>(3);
    QRTMathDirection axes[3];
    valueCount = QRTMath3x3Matrix(rows).EigenVectors(found.get(), axes);
    // Ownership passes to the caller here. On the E_FAIL paths above, values, valueCount and frame
    // are left untouched.
    values = found.release();
    frame.SetComponents(
        QRTMathVectorf(axes[0]), QRTMathVectorf(axes[1]), QRTMathVectorf(axes[2]),
        QRTMathPointf(static_cast<float>(mean[0]), static_cast<float>(mean[1]), static_cast<float>(mean[2])));
    return S_OK;
}

QRT3DFaceGP* QRTVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int verticesSize, float* normals,
                                                             int normalsSize, int* triangles, int triangleCount,
                                                             int planar)
{
    if (verticesSize == 0 || triangleCount == 0)
        return nullptr;
    StripAndFanStructure mesh;
    mesh.vertices = vertices;
    mesh.verticesSize = verticesSize;
    mesh.normals = normals;
    mesh.normalsSize = normalsSize;
    mesh.triangles = triangles;
    mesh.nbTriangles = triangleCount;
    StripAndFanStructure* made = nullptr;
    // Null also comes back when the strips cannot be made, not only for an empty mesh.
    if (MakeStripAndFan(&mesh, &made) != 1 || !made)
        return nullptr;
    QRT3DFaceGP* const face =
        planar ? new QRT3DPlanarFaceGP(made->vertices, made->verticesSize, made->normals, made->triangles,
                                       made->nbTriangles, made->strips, made->nbStrips, made->stripLengths, made->fans,
                                       made->nbFans, made->fanLengths, nullptr, 3, CopiedArrays)
               : new QRT3DFaceGP(made->vertices, made->verticesSize, made->normals, made->normalsSize, made->triangles,
                                 made->nbTriangles, made->strips, made->nbStrips, made->stripLengths, made->fans,
                                 made->nbFans, made->fanLengths, nullptr, 3, CopiedArrays);
    // Possible only because the face has copied the arrays.
    ClearStripAndFanStructure(&made);
    return face;
}

HRESULT QRTVisMeshServices::TransformFaceIntoSimpleTriangles(QRT3DFaceGP* face, unsigned& count, unsigned*& places)
{
    // A non-null array is refused, as overwriting the pointer would lose it. In this case count is
    // not reset either.
    if (!face || places)
        return E_INVALIDARG;
    count = 0;
    auto* const compact = face->GetCompactFace();
    if (!compact)
        return E_UNEXPECTED;
    std::vector<unsigned> corners;
    ForEachTriangle(*compact, [&](unsigned a, unsigned b, unsigned c, int) {
        corners.insert(corners.end(), {a, b, c});
        return false;
    });
    // A face without triangles still succeeds: count is 0, and places is a non-null array of no
    // elements that the caller must end too.
    places = new (std::nothrow) unsigned[corners.size()];
    if (!places)
        return E_OUTOFMEMORY;
    std::ranges::copy(corners, places);
    count = static_cast<unsigned>(corners.size() / 3);
    return S_OK;
}
