#pragma once

#include "mathematics/QRTMathDirection.h"
#include "viewers/QRTVizViewer.h"

class QRT3DBoundingSphere;
class QRTVRImmersionManager;
namespace QRTInternal {
enum class ViewpointChange : std::intptr_t;
}

/// A view of a 3D scene, with the axes and the scale that it shows, and a ground to walk on. The application hands the
/// input of its window to its devices; QRTViz3DWebViewer does so by itself.
class QRTViz3DViewer : public QRTVizViewer
{
    QRTDeclareClass(QRTViz3DViewer, QRTVizViewer)
public:
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_TURN_AROUND_ACTIVATED)
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_WALK_ACTIVATED)
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_FLY_ACTIVATED)
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_GROUND_CHANGE)
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_VIEWPOINT_ACTION_ENDED)
    QRTDeclareEvent(QRTViz3DViewer, NAVIGATION_3D_PICKING) ///< your program sends this event and the next three
    QRTDeclareEvent(QRTViz3DViewer, POSITION_EVENT)
    QRTDeclareEvent(QRTViz3DViewer, ROTATE_EVENT)
    QRTDeclareEvent(QRTViz3DViewer, VIEWPORT_EVENT)

    enum ViewpointManipulationType : std::int32_t {
        Rotate,
        AxisRotate, ///< about the axis that SetRotateAxis gives GetManipulatedViewpointEditor(), a QRT3DViewpointEditor
        DefineViewpoint,
        Pan,
        Zoom,
        Tilt,
        ZoomArea,
        Fly,
        Walk
    };

    QRTViz3DViewer(const QRTString& name, int width, int height, std::uint32_t style = 0);
    ~QRTViz3DViewer() override;
    using QRTVizViewer::EndManipulate;

    void SetMainViewpoint(QRTViewpoint* viewpoint) override;
    void Create(CWnd* parent) override;
    void RestoreLastMainViewpoint() override;
    void ActivateScalePlane(int on, float scale, float planeSizeX, float planeSizeY, int add, float linesSpaceX,
                            float linesSpaceY) override;
    int IsScalePlaneActivated() const override;
    /// Moves the camera so that it sees this sphere. While AddClippingPlane cuts the view it makes room for the box round what is
    /// left of the sphere, which then looks up to 1.7 times smaller. GetMain3DViewpoint()->Reframe always fits in the whole sphere.
    virtual void ReframeOn(const QRT3DBoundingSphere& sphere);
    virtual void StartViewpointManipulation(ViewpointManipulationType type); ///< the next drag moves the view this way
    virtual void StopViewpointManipulation();
    /// Shows the axes x, y and z in the corner, or hides them. New viewers show them.
    virtual void SetReferenceAxis(int on);
    virtual int IsReferenceAxis() const;
    /// 0 turn around, 1 walk, 2 fly: with the middle button held a click of the left one starts, the mouse steers, and Page Up
    /// and Page Down change the speed. What lies under the cursor then is reached within 12 seconds.
    ///
    /// A walk keeps to the plane that the camera stands upright on as it begins, so who looks down walks down. On decks and
    /// stairs it needs QRTSetFollowGroundMode(1) and QRTSetFlyCollisionMode(1): then the eye stays QRTSetFollowGroundAltitude
    /// above them, and walls stop it (settings/QRTVisualizationSettings.h). It steps on whatever is lower than the eye. With
    /// QRTSetFlyCollisionType(1) a sphere of QRTSetFlyCollisionSphereRadius keeps it away from them, and its lowest point at that
    /// altitude: the eye stands a radius higher. Nobody falls through cracks and gratings narrower than 1/8 of its height.
    virtual void SetNavigationStyle(int style);
    virtual int GetNavigationStyle() const;
    virtual void SetDefault2DViewpointEditor(QRT2DViewpointEditor* editor); ///< the viewer ends it

    void SetGround(const QRTMathDirectionf& vertical, const QRTMathDirectionf& north);
    QRTMathDirectionf GetVertical() const;
    const QRTMathDirectionf& GetNorth() const;
    QRT3DBoundingSphere GetGlobalBoundingSphere() const;
    QRTVRImmersionManager* GetVRImmersionManager() const;
    QRTViewpointEditor* GetManipulatedViewpointEditor() const;
    void ChangeFlySpeed(int change); ///< 1 makes it faster, 0 slower
    void SetFogMode(int on);         ///< the viewer keeps the value; it changes no picture
    int IsFogOn() const;
    /// Up to six planes cut all that the view shows, and close solids as a QRTVisClippingFilter does. The normals point to what
    /// stays.
    void AddClippingPlane(int count, const float* points, const float* normals, int mode);
    void RemoveClippingPlane();
    /// Leaves out the parts that lie outside of six planes as a whole, and cuts none. The normals point outwards.
    void AddCullingBox(int count, const float* points, const float* normals);
    void RemoveCullingBox();
    void SetAxisPickable(int on);
    int IsAxisPickable() const;
    void SetCurrentScaleDisplay(int on); ///< shows the scale in the corner of a parallel view
    void RefreshCurrentScaleTextRep();
    void PreviousViewpoint(QRTCommand*, QRTNotification*, void*);
    void NextViewpoint(QRTCommand*, QRTNotification*, void*);

protected:
    virtual void EndManipulate(QRTCommand*, QRTNotification*, void*); ///< of the indicator of a viewpoint action

private:
    struct Scene; // what it shows of itself, and how the user moves in it

    virtual void ViewpointChanged(const char*, void* viewpoint, QRTNotification*, void* change, int);
    void Follow(QRTViewpoint& viewpoint);
    void CameraChanged(QRTSupport& window, QRTInternal::ViewpointChange change);
    void SheetChanged(QRTSupport& window, QRTInternal::ViewpointChange change);
    void DimForEditor(const QRTViewpoint& viewpoint);
    void UpdateScalePlane();
    QRT3DViewpointEditor* GetWalker() const;
    QRTViewpointEditor* MakeActionEditor(QRT3DViewpoint& camera, ViewpointManipulationType type);
    QRTViewpointEditor* MakeActionEditor(QRT2DViewpoint& sheet, ViewpointManipulationType type);
    void Tell(const char* event);

    const std::unique_ptr<Scene> _scene;
};
