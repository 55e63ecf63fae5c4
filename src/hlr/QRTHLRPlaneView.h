#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "hlr/QRTHLROutputMaker.h"
#include "looks/QRTColorMap.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <atomic>
#include <chrono>
#include <cstdint>

class QRT3DViewpoint;
class QRTHLRDisplayList;

/// One view to compute. An engine derives from it, and hands it out by its extension of QRTProtocolHLRPlaneView; whoever
/// got it deletes it. The first rep of the scene that has such an extension decides, so engines enter theirs for
/// "QRT3DRep". What they find they create between StartNewResult and StopCurrentResult.
///
/// An application gets the lines of an assembly too, as for a sheet. They come to CreateOutputVectors of `Lines`, its own class of
/// QRTHLRVisuOutputMaker, in the space of the scene: the camera's GetRightDirection and GetUpDirection lay them flat. The protocol
/// stands in files/SceneProtocols.h. Reps that have neither surfaces nor lines of points, as texts, marks and arcs, come to
/// AddNonHandledRep(int) of `Lines` by their index in the list: it may place them on the sheet itself.
///
///     const auto engine = QRTRef<QRTVizBaseCodeExtension>::Take(
///         QRTVizBaseCodeExtension::GetExt(QRTProtocolHLRPlaneView::ClassID(), assembly));
///     const std::unique_ptr<QRTHLRPlaneView> view(static_cast<QRTProtocolHLRPlaneView&>(*engine).CreatePlaneView());
///     auto* const parts = new QRTHLRDisplayList;
///     parts->AddAssembly(*assembly); // whose lines come with the index of their body in this list, from 0
///     view->SetViewPoint(camera);
///     view->SetDisplayList(parts);
///     view->SetOutputMaker(new Lines);
///     view->SetViewMode(QRTViewMode::HiddenEdges); // 0: without the hidden ones
///     view->SetSizeOfDots(0.1 * 50); // 0.1 mm on a sheet 1:50, of a parallel view
///     view->ComputeHLR();
///     view->SetDisplayList(nullptr); // ends it
///     view->SetOutputMaker(nullptr);
///
/// AddInstance adds a single body, with a place and a look of the caller's choice: outlines take that colour, and with {} the
/// foreground's. Its index is what NbInstances() told before. When that is the same afterwards a clipping volume took all of the
/// body away.
///
/// A section is what planes leave of the parts that are added between PushClippingVolume of the list, which takes a
/// QRTVisHLRClippingVolumeByPlanes, and PopClippingVolume. Its lines come with the others, and before them the faces in which it
/// cuts the parts, for who wants them. `Lines` may fill them on its sheet:
///
///     bool WantsCutFaces() const override { return true; }
///     void AddCutFace(int part, const QRTMathPlane&, int contours, const int* sizes, const float* points) override
///     {
///         std::vector<float> flat;
///         for (int i = 0; i < std::accumulate(sizes, sizes + contours, 0); ++i)
///             for (const QRTMathVectorf& axis : {right, up}) // of the camera
///                 flat.push_back(QRTMathVectorf(points + 3 * i) * axis);
///         sheet->AddGP(new QRT2DPolygonGP(contours, sizes, flat.data()), looks[part]);
///     }
///
/// `_displayList->GetInstanceRep(part)` is its body: the colour of a QRTSurfacicRep stands in its GetGeomFaceAttribut(0, look). Where
/// GetInstanceGasInheritanceMode(part) has QRTHLRDisplayList::Color, a bag lends it that of GetInstanceAttribute(part).
///
/// A line of a hatch shows from its first crossing with the contours to the second, from the third to the fourth, and so on.
class QRTHLRPlaneView
{
public:
    QRTHLRPlaneView() = default;
    QRTHLRPlaneView(const QRTHLRPlaneView&) = delete;
    QRTHLRPlaneView& operator=(const QRTHLRPlaneView&) = delete;
    virtual ~QRTHLRPlaneView();

    virtual void SetViewPoint(QRT3DViewpoint* viewpoint); ///< null: nothing is computed
    /// Calls PerformHLR once there are a view and a list, which the maker knows then, too.
    virtual void ComputeHLR();
    virtual void PerformHLR() = 0;
    /// Of all that the lines depend on. While it stays the same they are kept, and nobody computes them again. 0: that can't
    /// be told.
    virtual std::uint64_t GetFingerprint() { return 0; }
    /// Of where they run: it also stays the same while parts change their colours, or are highlighted. 0: that can't be told.
    virtual std::uint64_t GetFingerprintOfPlaces() { return GetFingerprint(); }
    /// The engine has found them before: they come at once, in the colours that they have now.
    virtual bool KnowsPlaces() { return false; }

    /// Those of type QRT3DEdgeGP that a custom rep holds. Who doesn't know them gets them tested against the depths.
    virtual bool DrawsEdgesOfCustomReps() const { return false; }

    /// Windows don't wait for an engine that can do without the scene: it goes on in another thread, while reps change and
    /// end. Others are asked as long as they are fast enough.
    virtual bool CanLeaveScene() const { return false; }
    /// Copies what it needs of the scene, and names the reps that it leaves to others. From now on PerformHLR reads nothing
    /// but the copies and the display list without its reps. False: the deadline came first. What was copied by then should
    /// not take as long the next time.
    virtual bool LeaveScene() { return false; }

    // When another one comes, or null, the former one is deleted
    void SetDisplayList(QRTHLRDisplayList* list);
    void SetOutputMaker(QRTHLROutputMaker* maker);

    void SetViewMode(int mode) { _viewMode = mode; }
    void ForcePolyhedralHLRMode() { _isPolyhedral = 1; }
    /// When nobody waits for the lines any more. An engine may then end without any. From any thread, also while it works.
    void SetDeadline(std::chrono::steady_clock::time_point deadline) { _deadline = deadline; }
    /// Of parts that are smaller one sees no single lines, in the picture for which they are. In perspective it is a length
    /// at the depth 1. Lines lack at most bits of a third of it. 0: all lines are wanted, yet in a large scene they lack bits of
    /// up to some 1/15000 of it.
    void SetSizeOfDots(double size) { _sizeOfDots = size; }
    /// By this length, measured alike, thin lines go on at their last point: cards leave out its pixel.
    void SetReachOfThinLines(double length) { _reachOfThinLines = length; }
    /// Where touching parts have lines in one place, that one shows which stands out more against the background of this map.
    void SetColorMap(const QRTColorMap& map) { _colorMap = map; }

protected:
    QRTHLRDisplayList* _displayList = nullptr;
    QRTHLROutputMaker* _outputMaker = nullptr;
    QRTRef<QRT4x4Matrix> _viewMatrix; // scene to camera
    QRTMathPointf _eye{1, 1, 1}, _target;
    int _isPerspective = 0, _viewMode = 0, _isPolyhedral = 0;
    std::atomic<std::chrono::steady_clock::time_point> _deadline{std::chrono::steady_clock::time_point::max()};
    double _sizeOfDots = 0, _reachOfThinLines = 0;
    QRTColorMap _colorMap;
};
