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

/// Finds the lines of an assembly that one sees from a camera, and those that are hidden.
///
/// An application gets them to draw a sheet, for instance. It derives a class, here `Lines`, from QRTHLRVisuOutputMaker, whose
/// CreateOutputVectors gets the lines. Their points are those of the scene; the camera's GetRightDirection and GetUpDirection lay
/// them flat. Texts, marks and arcs aren't drawn as lines. They come to AddNonHandledRep(int) of `Lines` as an index in the list of
/// parts, and the application may place them on the sheet itself. The protocol stands in files/SceneProtocols.h.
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
/// AddInstance of the list adds a single body, with a place and a look of the caller's choice. Outlines take the colour of that
/// look, or with {} the one of the foreground. The index of the body is what NbInstances() told before. Where NbInstances() tells
/// the same afterwards, a section took all of the body away.
///
/// PushClippingVolume of the list takes a QRTVisHLRClippingVolumeByPlanes. It makes a section of all parts that are added before
/// PopClippingVolume. The lines of the section come with the others. Before them come the faces of the cut, if WantsCutFaces asks
/// for them, and `Lines` may fill these on its sheet:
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
/// `_displayList->GetInstanceRep(part)` is the body of the part. GetGeomFaceAttribut(0, look) of a QRTSurfacicRep tells its colour.
/// Where GetInstanceGasInheritanceMode(part) has the bit QRTHLRDisplayList::Color, a group lends it the colour of
/// GetInstanceAttribute(part).
///
/// To hatch a face, draw each line of the hatch from its first crossing with the contours to the second, from the third to the
/// fourth, and so on.
///
/// An engine derives from this class, and a plug-in hands it out by its extension of QRTProtocolHLRPlaneView; the caller deletes
/// it. The first rep of the scene that has such an extension decides, so engines register theirs for "QRT3DRep". They tell what
/// they find between StartNewResult and StopCurrentResult.
class QRTHLRPlaneView
{
public:
    QRTHLRPlaneView() = default;
    QRTHLRPlaneView(const QRTHLRPlaneView&) = delete;
    QRTHLRPlaneView& operator=(const QRTHLRPlaneView&) = delete;
    virtual ~QRTHLRPlaneView();

    virtual void SetViewPoint(QRT3DViewpoint* viewpoint); ///< null: nothing is computed
    /// Finds the lines, once there are a camera and a list of parts. The output maker knows both then.
    virtual void ComputeHLR();
    virtual void PerformHLR() = 0;
    /// A number that changes with everything on which the lines depend. As long as it stays the same, lines that were found are
    /// used again. 0: the engine can't tell.
    virtual std::uint64_t GetFingerprint() { return 0; }
    /// A number that changes with everything that moves lines. It stays the same where parts only change their colours, or are
    /// highlighted. 0: the engine can't tell.
    virtual std::uint64_t GetFingerprintOfPlaces() { return GetFingerprint(); }
    /// True: the engine has found these lines before, and tells them at once, in the present colours.
    virtual bool KnowsPlaces() { return false; }

    /// True: the engine also finds edges (QRT3DEdgeGP) in custom reps. Without that the window shows or hides them by their depth.
    virtual bool DrawsEdgesOfCustomReps() const { return false; }

    /// True: the engine can work in another thread while reps change and end, so that windows don't wait for it. Windows use other
    /// engines only as long as these are fast enough.
    virtual bool CanLeaveScene() const { return false; }
    /// The engine copies what it needs of the scene, and names the reps that it leaves to others. Afterwards PerformHLR reads only
    /// these copies and the list of parts, but no rep. False: the deadline came before all was copied. The next call should be
    /// faster then.
    virtual bool LeaveScene() { return false; }

    // The view takes over what it gets here, and deletes the former one. Null only deletes that
    void SetDisplayList(QRTHLRDisplayList* list);
    void SetOutputMaker(QRTHLROutputMaker* maker);

    void SetViewMode(int mode) { _viewMode = mode; }
    void ForcePolyhedralHLRMode() { _isPolyhedral = 1; }
    /// Tells when nobody will wait for the lines any more. The engine may then stop without any. Call it from any thread, also
    /// while the engine works.
    void SetDeadline(std::chrono::steady_clock::time_point deadline) { _deadline = deadline; }
    /// The size below which parts are dots in the picture for which the lines are. Their single lines may be missing, and all lines
    /// may lack pieces of up to a third of this size. For cameras with perspective give the size that a dot has at the distance 1.
    /// 0: all lines are wanted. In a large scene they may still lack pieces of about 1/15000 of its size.
    void SetSizeOfDots(double size) { _sizeOfDots = size; }
    /// Thin lines go on by this length at their last point, whose pixel graphics cards leave out. It is measured as the size of
    /// dots is.
    void SetReachOfThinLines(double length) { _reachOfThinLines = length; }
    /// Where touching parts have lines in the same place, the one is drawn that stands out more against the background of this map.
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
