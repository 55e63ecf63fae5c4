/*
 * Builds the lists of named cameras for 3D, 2D and graph viewers, and applies one of them by its
 * name. The 3D directions start from the front view, may be replaced view by view, and are turned
 * into a local axis system last. The 2D cameras are fixed parts of a sheet. Applying a name builds
 * the whole list anew, picks the camera and releases the rest; a 3D camera lends only its
 * direction and zenith to the present view.
 */
#include "mathematics/QRTMathTransformation.h"
#include "system/As.h"
#include "system/QRTMsgCatalog.h"
#include "system/QRTRef.h"
#include "system/QRTSettingRepository.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRTViz2DCamera.h"
#include "viewpoints/QRTViz3DCamera.h"
#include "viewpoints/QRTVizCameraToolkit.h"

#include <cmath>
#include <iterator>

// The views that every viewer offers by name. Which way the 3D ones look is a site's setting.

using QRTInternal::As;

namespace {

QRTUnicodeString GetDisplayName(const char* key, const char* otherwise)
{
    const QRTUnicodeString name = QRTMsgCatalog::BuildMessage("QRTVizCameraToolkit", key, nullptr, 0, "");
    // This name is also what QRTVizApplyStandardCamera compares with, so callers must pass it as
    // it is displayed.
    return name.IsEmpty() ? QRTUnicodeString(otherwise) : name;
}

/// The caller's list holds the reference.
void Append(QRTRawCollPV& cameras, QRTVizCamera* camera)
{
    camera->SetReframe(1);
    cameras.Append(camera);
}

// --- Which way the 3D views look -------------------------------------------------------------------------------------

/// Along the axes, then along the diagonals.
QRTMathDirection GetTableDirection(int index)
{
    // Makes the diagonals one long: 3 * a * a = 1.
    const double a = 1 / std::sqrt(3.0);
    const QRTMathDirection table[] = {
        {1, 0, 0},   {-1, 0, 0}, {0, 1, 0},   {0, -1, 0},  {0, 0, 1},  {0, 0, -1}, {-a, -a, -a},
        {a, -a, -a}, {a, -a, a}, {-a, -a, a}, {-a, a, -a}, {a, a, -a}, {a, a, a},  {-a, a, a},
    };
    // The index isn't checked here; Site::GetDirection keeps it within the table.
    return table[index];
}

// Has to match the number of rows in GetTableDirection, as it is the limit for what settings may
// choose.
constexpr int TableSize = 14;

/// Settings of the site. What is missing, or makes no sense, has its default.
class Site
{
public:
    explicit Site(const char* name) : _settings(*QRTSettingRepository::GetRepository(name)) {}

    bool Has(const char* key, const char* type) const { return _settings.IsPresent(key, type) > 0; }
    int GetInteger(const char* key, int value) const
    {
        // The default goes in as the value to be overwritten, and stands where nothing is written.
        _settings.ReadSetting(key, &value, 1);
        return value;
    }
    QRTMathDirection GetDirection(const char* key, int usual) const
    {
        const int index = GetInteger(key, usual);
        // With 14 directions a setting of 13 is taken, while 14 or -1 falls back to `usual`, which
        // must itself be a valid index.
        return GetTableDirection(0 <= index && index < TableSize ? index : usual);
    }
    QRTMathVector GetVector(const char* const (&keys)[3], QRTMathVector value) const
    {
        // One setting for each coordinate, so one that is missing leaves the default of that
        // coordinate alone. The other overload reads all three from a single setting.
        for (int i = 0; i < 3; ++i)
            _settings.ReadSetting(keys[i], &value[i], 1);
        return value;
    }
    QRTMathVector GetVector(const char* key, QRTMathVector value) const
    {
        _settings.ReadSetting(key, value.Data(), 3);
        return value;
    }

private:
    const QRTSettingRepository& _settings;
};

struct Orientation
{
    QRTMathDirection sight, up;
};

struct StandardView
{
    const char *key, *otherwise;
    const char *sightKey, *upKey; // of the settings for each view
    // Indices into the table of GetTableDirection.
    int usualSight, usualUp;
};

// The order of the rows is shared with the list in TakeFromFront: both are joined by index, so a
// row that moves here has to move there too. A null key for the up direction makes TakeEach
// compute it.
constexpr StandardView Views3D[] = {
    {"View3D.Iso", "* iso", "Iso_Sight", nullptr, 6, 4},
    {"View3D.Front", "* front", "Front_Sight", "Front_Up", 1, 4},
    {"View3D.Back", "* back", "Rear_Sight", "Rear_Up", 0, 4},
    {"View3D.Left", "* left", "Left_Sight", "Left_Up", 2, 4},
    {"View3D.Right", "* right", "Right_Sight", "Right_Up", 3, 4},
    {"View3D.Top", "* top", "Top_Sight", "Top_Up", 5, 1},
    {"View3D.Bottom", "* bottom", "Bottom_Sight", "Bottom_Up", 4, 0},
};
constexpr int Count3D = static_cast<int>(std::size(Views3D));

/// All views follow from the front one: where it is seen from, and what lies to its right and up.
void TakeFromFront(const Site& site, Orientation (&views)[Count3D])
{
    const QRTMathDirection front = site.GetDirection("FrontView_Sight", 0);
    const QRTMathDirection right = site.GetDirection("FrontView_Right", 2), up = site.GetDirection("FrontView_Up", 4);
    // With the defaults front is (1, 0, 0), right (0, 1, 0) and up (0, 0, 1). The iso view then
    // looks along -(1, 1, 1), which is direction 6 of the table, and the front view along (-1, 0,
    // 0), direction 1: the same as the usual values in Views3D.
    const Orientation all[Count3D] = {{QRTMathDirection(-(front + right + up)), up},
                                      {-front, up},
                                      {front, up},
                                      {right, up},
                                      {-right, up},
                                      {-up, -front},
                                      {up, front}};
    std::copy(std::begin(all), std::end(all), views);
}

void TakeEach(const Site& site, Orientation (&views)[Count3D])
{
    for (int i = 0; i < Count3D; ++i) {
        const StandardView& view = Views3D[i];
        views[i].sight = site.GetDirection(view.sightKey, view.usualSight);
        if (view.upKey) {
            views[i].up = site.GetDirection(view.upKey, view.usualUp);
        } else {
            const QRTMathDirection wished(site.GetVector({"Iso_Up_X", "Iso_Up_Y", "Iso_Up_Z"}, {0, 0, 1}));
            // The double cross product leaves the part of the wished direction that is square to
            // the sight. For the sight (-a, -a, -a) and the wish (0, 0, 1) it is (-1/3, -1/3,
            // 2/3).
            views[i].up = QRTMathDirection((views[i].sight ^ wished) ^ views[i].sight);
        }
    }
}

/// A site can put the views into an axis system of its own. The second settings say "off" where the first say "on".
void TurnIntoLocalAxis(const Site& named, const Site& standard, Orientation (&views)[Count3D])
{
    // Any one of these settings is enough. Without them the views stay unturned, whatever the
    // second settings say.
    const bool isNamed =
        named.Has("UseLocalAxis", "int") || named.Has("FrontView_Sight", "int") || named.Has("X_FirstAxis", "double");
    bool isLocal = named.GetInteger("UseLocalAxis", 0) == 1;
    // Where the second settings have this key it overrules the first: 0 turns the views, any other
    // value doesn't.
    if (standard.Has("UseLocalAxis", "int"))
        isLocal = standard.GetInteger("UseLocalAxis", 1) == 0;
    if (!isNamed || !isLocal)
        return;
    QRTMathVector first = named.GetVector({"X_FirstAxis", "Y_FirstAxis", "Z_FirstAxis"}, {1, 0, 0});
    QRTMathVector second = named.GetVector({"X_SecondAxis", "Y_SecondAxis", "Z_SecondAxis"}, {0, 1, 0});
    // The first axis decides for both: once it is present, the second is taken from here too, or
    // from its default, and not from the named settings.
    if (standard.Has("FirstAxis", "double")) {
        first = standard.GetVector("FirstAxis", {1, 0, 0});
        second = standard.GetVector("SecondAxis", {0, 1, 0});
    }
    QRTMathAxis axis;
    // The third axis follows from the other two; the defaults give (1, 0, 0) ^ (0, 1, 0) = (0, 0,
    // 1).
    axis.SetDirections(QRTMathDirection(first), QRTMathDirection(second), QRTMathDirection(first ^ second));
    const QRTMathTransformation local(QRTMathOIJK, axis);
    for (Orientation& view : views)
        view = {local * view.sight, local * view.up};
}

// --- The parts of a sheet --------------------------------------------------------------------------------------------

constexpr struct
{
    const char *key, *otherwise;
    // Fractions of the sheet, with y growing upwards: the top left part has x from 0 to 0.5 and y
    // from 0.5 to 1. The graph viewer takes only the first row, so the whole sheet has to stay
    // there.
    float xMin, xMax, yMin, yMax;
} Views2D[] = {
    {"View2D.Center", "* center", 0, 1, 0, 1},
    {"View2D.TopLeft", "* top-left", 0, 0.5f, 0.5f, 1},
    {"View2D.TopRight", "* top-right", 0.5f, 1, 0.5f, 1},
    {"View2D.BottomLeft", "* bottom-left", 0, 0.5f, 0, 0.5f},
    {"View2D.BottomRight", "* bottom-right", 0.5f, 1, 0, 0.5f},
};

HRESULT Create2D(QRTRawCollPV& cameras, int count)
{
    // Lists are only filled when empty; otherwise the caller's cameras stay untouched.
    if (cameras.Size() > 0)
        return E_FAIL;
    for (int i = 0; i < count; ++i) {
        const auto& view = Views2D[i];
        auto* const camera = new QRTViz2DCamera(GetDisplayName(view.key, view.otherwise));
        camera->Set2DBoundingBox(view.xMin, view.xMax, view.yMin, view.yMax);
        Append(cameras, camera);
    }
    return S_OK;
}

} // namespace

HRESULT QRTVizCreateStandardCameraList3DViewer(QRTRawCollPV& cameras)
{
    if (cameras.Size() > 0)
        return E_FAIL;
    const Site named("NamedViews"), standard("QRTStandardViewSetting");
    Orientation views[Count3D];
    TakeFromFront(named, views);
    // The presence of this one key switches all seven views to their own settings, and those that
    // lack one get the usual direction, not the one derived from the front.
    if (standard.Has("Iso_Sight", "int"))
        TakeEach(standard, views);
    // Has to come last, as it turns whatever directions were chosen before.
    TurnIntoLocalAxis(named, standard, views);
    for (int i = 0; i < Count3D; ++i) {
        const QRTUnicodeString name = GetDisplayName(Views3D[i].key, Views3D[i].otherwise);
        Append(cameras, new QRTViz3DCamera(name, QRTMathPoint(), views[i].sight, views[i].up));
    }
    return S_OK;
}

HRESULT QRTVizCreateStandardCameraList2DViewer(QRTRawCollPV& cameras)
{
    return Create2D(cameras, static_cast<int>(std::size(Views2D)));
}

HRESULT QRTVizCreateStandardCameraListGraphViewer(QRTRawCollPV& cameras)
{
    return Create2D(cameras, 1);
}

HRESULT QRTVizCreateStandardCameraList(QRTVizViewer* viewer, QRTRawCollPV& cameras)
{
    const bool is3D = As<QRTViz3DViewer>(viewer);
    // A 3D viewer whose main viewpoint is 2D shows a graph, so this is asked before the type of
    // the viewer decides. A viewer of neither kind gets E_FAIL and no cameras.
    if (is3D && As<QRT2DViewpoint>(viewer->GetMainViewpoint()))
        return QRTVizCreateStandardCameraListGraphViewer(cameras);
    if (As<QRTViz2DViewer>(viewer))
        return QRTVizCreateStandardCameraList2DViewer(cameras);
    return is3D ? QRTVizCreateStandardCameraList3DViewer(cameras) : E_FAIL;
}

namespace {

/// The present view turns about its target, from where it is.
HRESULT TurnTo(QRTVizViewer& viewer, QRTViz3DCamera& standard)
{
    QRTVizCamera* captured;
    if (FAILED(QRTVizCreateCameraFromViewer(&viewer, captured)))
        return E_FAIL;
    // Releases the captured camera on each way out.
    const auto holder = QRTRef<QRTVizCamera>::Take(captured);
    auto* const camera = As<QRTViz3DCamera>(captured);
    if (!camera)
        return E_FAIL;
    const QRTMathPoint target = camera->GetTarget();
    // Read before the origin is moved. With the target at (0, 0, 0), a distance of 10 and the
    // direction (-1, 0, 0), the new origin is (10, 0, 0), so the target stays in the middle at the
    // same distance.
    const double distance = target.DistanceTo(camera->GetOrigin());
    camera->SetZenith(standard.GetZenith());
    camera->SetOrigin(target - standard.GetDirection() * distance);
    camera->SetDirection(standard.GetDirection());
    camera->SetType(QRTViewpointCamera);
    return QRTVizApplyCameraToViewer(&viewer, camera);
}

} // namespace

HRESULT QRTVizApplyStandardCamera(QRTVizViewer* viewer, const QRTUnicodeString& name)
{
    QRTRawCollPV cameras;
    HRESULT result = QRTVizCreateStandardCameraList(viewer, cameras);
    bool isFound = false;
    for (void* const item : cameras) {
        // Takes over the reference that the list holds. The loop therefore runs to its end, even
        // after a match or a failure, or the remaining cameras would leak.
        const auto camera = QRTRef<QRTVizCamera>::Take(static_cast<QRTVizCamera*>(item));
        if (isFound || FAILED(result) || camera->GetName() != name)
            continue;
        isFound = true;
        if (auto* const camera3D = As<QRTViz3DCamera>(camera.Get()))
            result = TurnTo(*viewer, *camera3D);
        else
            result = QRTVizApplyCameraToViewer(viewer, camera.Get());
    }
    // A name that no camera has leaves the view alone, and the result is that of building the
    // list.
    return result;
}
