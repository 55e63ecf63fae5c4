/*
 * Keeps a voxel tree as a graphic representation, moves it to and from streams, and tests it
 * against another tree or a plane. A tree that is built or read here goes through SetTree, which
 * keeps the pointer, the bounding sphere and the registered primitive in step. The read functions
 * open a scene file, look up its voxel container and let new reps unstream themselves from that
 * container's one stream, so the order of the reads matters. The intersection functions leave the
 * geometry to QRTVizVoxelGP and add the checks for missing reps and the placement along a path.
 */
#include "reps3d/QRTVizVoxelRep.h"

#include "files/QRTVRXContainer.h"
#include "foundation/QRTRepPath.h"
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/As.h"
#include "system/QRTStorage.h"
#include "tessellation/QRTVRXRep.h"

#include <optional>

using QRTInternal::As;

namespace {

// Sphere radius for each unit of half size when a tree comes from UnStream. A half size of 10
// gives 30, where AroundCube gives about 17.32, so this sphere is wider but still encloses the
// cube.
constexpr float AroundReadCube = 3;

} // namespace

QRTVizVoxelRep::QRTVizVoxelRep()
{
    constexpr unsigned SolidType = 3;
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(SolidType);
    SetGraphicAttributeSet(look);
}

// The default constructor runs first, so the attribute set already has its type when SetTree
// passes it to AddGP.
QRTVizVoxelRep::QRTVizVoxelRep(const QRTMathPointf& center, int halfSize,
                               const QRTVizPtrList<_QRTVizVoxelLevel>& levels)
    : QRTVizVoxelRep()
{
    SetTree(new QRTVizVoxelGP(center, static_cast<float>(halfSize), levels), AroundCube);
}

void QRTVizVoxelRep::SetTree(QRTVizVoxelGP* tree, float radiusOfHalfSize)
{
    // The old tree leaves the rep before it is destroyed, or the rep would still list a dead
    // primitive. The new tree must not be null, as its centre and half size are read below.
    if (_tree) {
        RemoveGP(_tree);
        QRTGraphicPrimitive::Destroy(_tree);
    }
    _tree = tree;
    SetBoundingElement({tree->GetCenter(), radiusOfHalfSize * tree->GetHalfSize(), 0});
    AddGP(tree, GetGraphicAttributeSet());
}

void QRTVizVoxelRep::AddLevel(_QRTVizVoxelLevel* level)
{
    if (_tree)
        _tree->AddLevel(level);
}

_QRTVizVoxelLevel* QRTVizVoxelRep::UnstreamLevel(QRTStreamer* streamer, unsigned i) const
{
    return _tree ? _tree->UnstreamLevel(streamer, i) : nullptr;
}

// --- Streams -----------------------------------------------------------------------------------------------------------

void QRTVizVoxelRep::Stream(QRTStreamer& streamer, int withTag)
{
    QRT3DRep::Stream(streamer, withTag);
    if (_tree)
        _tree->Stream(streamer);
}

void QRTVizVoxelRep::UnStream(QRTStreamer& streamer)
{
    QRT3DRep::UnStream(streamer);
    // The tree is filled before SetTree gets it, because the sphere is computed from the centre
    // and half size that have just been read.
    auto* const tree = new QRTVizVoxelGP;
    tree->UnStream(streamer);
    SetTree(tree, AroundReadCube);
}

void QRTVizVoxelRep::StreamProxy(QRTStreamer& streamer)
{
    QRT3DRep::Stream(streamer, 0);
    if (_tree)
        _tree->StreamProxy(streamer);
}

void QRTVizVoxelRep::UnStreamProxy(QRTStreamer& streamer)
{
    QRT3DRep::UnStream(streamer);
    auto* const tree = new QRTVizVoxelGP;
    tree->UnStreamProxy(streamer);
    SetTree(tree, AroundCube);
}

namespace {

/// The container of a scene file that holds its voxels, for as long as the file is open.
class VoxelFile
{
public:
    // Each failure, from a null path to a container that is not there, leaves `_voxels` null, and
    // GetStreamer then answers null. The streamer comes from a container below `_root`, so this
    // object has to live until reading is done.
    explicit VoxelFile(const char* path)
    {
        QRTStorage* storage = nullptr;
        if (!path || FAILED(QRTStorage::OpenRootStg(QRTUnicodeString(path), 0, storage)) || !storage)
            return;
        _root.emplace("MAIN", storage, QRTVrxRead | QRTVrxInMemory);
        if (QRTVRXContainer* const applications = _root->GetChildContainer("Applicative Containers"))
            _voxels = applications->GetChildContainer("Voxels");
    }
    QRTStreamer* GetStreamer() const { return _voxels ? _voxels->GetStreamer() : nullptr; }
    // With a version other than 0, the number of voxel reps stands in the stream before the first
    // of them.
    bool HasCount() const { return _voxels && _voxels->GetVersion() != 0; }

private:
    std::optional<QRTVRXContainer> _root;
    QRTVRXContainer* _voxels = nullptr;
};

} // namespace

QRTVizVoxelRep* QRTReadVoxel(const char* path)
{
    const VoxelFile file(path);
    QRTStreamer* const streamer = file.GetStreamer();
    if (!streamer)
        return nullptr;
    auto* const rep = new QRTVizVoxelRep;
    rep->UnStream(*streamer);
    return rep;
}

QRTVizPtrList<QRTVizVoxelRep> QRTReadVoxels(const char* path)
{
    QRTVizPtrList<QRTVizVoxelRep> reps;
    const VoxelFile file(path);
    QRTStreamer* const streamer = file.GetStreamer();
    if (!streamer)
        return reps;
    int count = 1;
    if (file.HasCount())
        streamer->ReadInt(count);
    // A count of zero or less gives an empty list. Corruption is looked for before each rep, so a
    // count that is too large cannot keep the loop going on a broken stream, but the rep during
    // whose reading it broke is still in the list.
    for (int i = 0; i < count && !streamer->IsCorrupted(); ++i) {
        auto* const rep = new QRTVizVoxelRep;
        rep->UnStream(*streamer);
        reps.Append(rep);
    }
    return reps;
}

// --- Intersections -----------------------------------------------------------------------------------------------------

int QRTVizVoxelRep::Intersection(QRTVizVoxelRep* a, QRTVizVoxelRep* b, float tolerance, const QRT4x4Matrix* placementA,
                                 const QRT4x4Matrix* placementB)
{
    return a && b ? QRTVizVoxelGP::Intersection(a->_tree, b->_tree, tolerance, placementA, placementB) : -1;
}

int QRTVizVoxelRep::Intersection(QRTVizVoxelRep* rep, const float* plane, float tolerance,
                                 const QRT4x4Matrix* placement)
{
    return rep ? QRTVizVoxelGP::Intersection(rep->_tree, plane, tolerance, placement) : -1;
}

int Intersect(QRTVizVoxelRep* a, QRTVizVoxelRep* b, float tolerance, const QRT4x4Matrix* placementA,
              const QRT4x4Matrix* placementB)
{
    return QRTVizVoxelRep::Intersection(a, b, tolerance, placementA, placementB);
}

int Intersect(QRTVizVoxelRep* rep, const float* plane, float tolerance, const QRT4x4Matrix* placement)
{
    return QRTVizVoxelRep::Intersection(rep, plane, tolerance, placement);
}

int Intersect(QRTRepPath& path, const float* plane, float tolerance)
{
    auto* const file = path.Size() ? As<QRTVRXRep>(path[path.Size() - 1]) : nullptr;
    auto* const voxels = file ? As<QRTVizVoxelRep>(file->GetCullingRep()) : nullptr;
    if (!voxels)
        return -1;
    QRT4x4Matrix placement; // those nearest to the leaf come first
    // For a path of bag A, bag B and the file, the identity is multiplied by B's matrix and then
    // by A's. Bags without a matrix change nothing.
    for (int i = path.Size() - 1; i >= 0; --i)
        if (const auto* const bag = As<QRT3DBagRep>(path[i]); bag && bag->GetMatrix())
            placement *= *bag->GetMatrix();
    return QRTVizVoxelRep::Intersection(voxels, plane, tolerance, placement.IsIdentity() ? nullptr : &placement);
}

QRTVizPtrList<QRTRepPath> GetVRXReps(QRTRepPath& path)
{
    QRTVizPtrList<QRTRepPath> files;
    const auto visit = [&files](const auto& visit, QRTRep& rep, const QRTRepPath& above) -> void {
        QRTRepPath here(above);
        here.AddRep(rep);
        // The search ends at a scene file, so files nested below it are not listed. The list gets
        // a copy on the heap because `here` ends with this visit.
        if (As<QRTVRXRep>(&rep)) {
            files.Append(new QRTRepPath(here));
            return;
        }
        if (const ::list<QRTRep>* const children = rep.GetChildren())
            for (QRTRep* const child : *children)
                visit(visit, *child, here);
    };
    if (QRTRep* const last = path.Size() ? path[path.Size() - 1] : nullptr)
        visit(visit, *last, path);
    return files;
}
