/*
 * Decides what a button of a 3D mouse does and does it. OnButtonBase turns the device's button
 * number into a function through RemapButton, and OnButton runs that function: on the settings and
 * the driver, or on the viewer and its camera. GetTitle gives a function's text from the same
 * numbers, both for the driver's display and as the name by which standard views are found.
 * Functions that change the view work on a camera made from the viewer and then apply it, or call
 * the viewer directly. An unknown function does nothing.
 */
#include "devices3d/QRTSpaceCalibration.h"
#include "devices3d/QRTSpaceListenerBase.h"
#include "looks/QRTRenderTypes.h"
#include "system/As.h"
#include "system/QRTCollection.h"
#include "system/QRTMsgCatalog.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTViz3DCamera.h"
#include "viewpoints/QRTVizCameraToolkit.h"

#include <algorithm>
#include <iterator>

// What the buttons of a 3D mouse do.

using QRTInternal::As;

namespace {

/// Numbers that drivers know.
enum Function {
    // Numbers without a value count on from the one above, so MoreSensitive is 6 and
    // ResetSensitivity 8. The tables below use plain numbers as well: one put in between would
    // shift the rest away from them.
    ToggleTranslation = 2,
    ToggleRotation,
    FitAll,
    ToggleDominant,
    MoreSensitive,
    LessSensitive,
    ResetSensitivity,
    // 9 to 15 are the standard views, which OnButton treats as one range. 10, 11, 12 and 14 have
    // no name here and stand as numbers in the titles.
    TopView = 9,
    IsometricView = 13,
    BackView = 15,
    ReverseIsometricView,
    Roll,
    RollBack,
    FitAllToo = 31,
    NextViewMode = 101,
    NextNavigationStyle,
    PreviousView,
    NextView
};

constexpr char Own[] = "QRTSpaceCalibration", Views[] = "QRTVizCameraToolkit";

// The titles of the views are more than labels: standard cameras are looked up by them, so their
// keys and texts have to fit the names of those cameras. Functions 16, 17, 18 and 31 have no entry
// and thus an empty title.
constexpr struct Title
{
    int function;
    const char *catalog, *key, *text;
} titles[] = {
    {ToggleTranslation, Own, "TranslationToggle", "Translation On/Off"},
    {ToggleRotation, Own, "RotationToggle", "Rotation On/Off"},
    {FitAll, Own, "Reframe", "Fit All In"},
    {ToggleDominant, Own, "DominantToggle", "Dominant On/Off"},
    {MoreSensitive, Own, "SensitivityIncrease", "Sensitivity Increase"},
    {LessSensitive, Own, "SensitivityDecrease", "Sensitivity Decrease"},
    {ResetSensitivity, Own, "SensitivityReset", "Sensitivity Reset"},
    {TopView, Views, "View3D.Top", "* top"},
    {10, Views, "View3D.Left", "* left"},
    {11, Views, "View3D.Right", "* right"},
    {12, Views, "View3D.Front", "* front"},
    {IsometricView, Views, "View3D.Iso", "* iso"},
    {14, Views, "View3D.Bottom", "* bottom"},
    {BackView, Views, "View3D.Back", "* back"},
    {NextViewMode, Own, "ViewMode", "View Mode"},
    {NextNavigationStyle, Own, "NavigationStyle", "Examine/Walk/Fly"},
    {PreviousView, Own, "PreviousView", "Previous View"},
    {NextView, Own, "NextView", "Next View"},
};

struct Pair
{
    int button, function;
};
// Buttons that aren't listed keep their number as function: 13 stays 13. Several buttons may share
// a function, as 15 and 31 do.
constexpr Pair numbersOfOldDevice[] = {{1, 101}, {2, 102}, {3, 103}, {4, 104}, {5, 13}, {6, 2},
                                       {7, 9},   {8, 10},  {9, 11},  {10, 12}, {15, 4}, {31, 4}};
// Here a button that isn't listed, such as 1 or 20, does nothing. The numbers are unlike those
// above: button 2 runs function 4 here and 102 there.
constexpr Pair virtualKeys[] = {{2, 4},    {3, 9},   {4, 10},  {5, 11},  {6, 12},   {7, 14},   {8, 15},
                                {9, 17},   {10, 18}, {11, 13}, {12, 16}, {13, 101}, {14, 102}, {15, 103},
                                {16, 104}, {17, 8},  {27, 3},  {28, 2},  {29, 5},   {30, 6},   {31, 7}};

// The length comes from the table itself, so pairs can be added without a count to keep up. The
// first pair with the button wins.
template <std::size_t Count>
int Find(const Pair (&pairs)[Count], int button, int otherwise)
{
    const auto* const found = std::ranges::find(pairs, button, &Pair::button);
    return found == std::end(pairs) ? otherwise : found->function;
}

// --- Views -----------------------------------------------------------------------------------------------------------

QRTRef<QRTVizCamera> TakeCamera(QRTVizViewer* viewer)
{
    // Stays null if no camera is made, so that the callers' test after the cast can stop them. The
    // reference returned takes the new camera over and lets it go at the end of the caller.
    QRTVizCamera* camera = nullptr;
    QRTVizCreateCameraFromViewer(viewer, camera);
    return QRTRef<QRTVizCamera>::Take(camera);
}

void RollView(QRTVizViewer* viewer, int sign)
{
    const QRTRef<QRTVizCamera> held = TakeCamera(viewer);
    auto* const camera = As<QRTViz3DCamera>(held.Get());
    if (!camera)
        return;
    // The product is perpendicular to both, so taking it as zenith rolls the view by a quarter
    // turn. With zenith (0, 0, 1) and direction (1, 0, 0) it is (0, 1, 0), or (0, -1, 0) for sign
    // -1. Four rolls lead back to the start.
    const QRTMathVector right = camera->GetZenith() ^ camera->GetDirection();
    camera->SetZenith(QRTMathDirection(right * sign));
    QRTVizApplyCameraToViewer(viewer, camera);
}

/// The isometric view from behind, at the distance of the current one.
void ShowReverseIsometricView(QRTVizViewer* viewer, const QRTUnicodeString& name)
{
    QRTRawCollPV cameras;
    QRTVizCreateStandardCameraList(viewer, cameras);
    // Takes over the whole list before searching it, so that the cameras which aren't wanted are
    // let go as well, whichever way the function ends.
    std::vector<QRTRef<QRTVizCamera>> standard;
    for (void* const camera : cameras)
        standard.push_back(QRTRef<QRTVizCamera>::Take(static_cast<QRTVizCamera*>(camera)));
    // The name is the title of the isometric view, as GetTitle gives it. If no camera bears it,
    // the view stays as it is.
    const auto found = std::ranges::find_if(standard, [&](const auto& camera) { return camera->GetName() == name; });
    auto* const isometric = found == standard.end() ? nullptr : As<QRTViz3DCamera>(found->Get());
    const QRTRef<QRTVizCamera> held = TakeCamera(viewer);
    auto* const camera = As<QRTViz3DCamera>(held.Get());
    if (!isometric || !camera)
        return;

    // Turning x and y round but keeping z looks from the opposite side at the same slope: a
    // direction along (-1, -1, -1) becomes one along (1, 1, -1).
    const QRTMathDirection old = isometric->GetDirection(), direction(-old.x, -old.y, old.z);
    const QRTMathDirection left(old ^ isometric->GetZenith());
    const QRTMathPoint target = camera->GetTarget();
    const double distance = (target - camera->GetOrigin()).Length();
    camera->SetDirection(direction);
    // Seen from behind, the sideways axis points the other way, hence the minus; without it the
    // view would stand on its head. With the directions above and an old zenith of (0, 0, 1), left
    // lies along (-1, 1, 0) and the new zenith along (1, 1, 2), which points up.
    camera->SetZenith(QRTMathDirection(-left ^ direction));
    // Steps back from the target along the new direction, so the same point stays in the middle
    // and as far away as before.
    camera->SetOrigin(target - direction * distance);
    camera->SetType(QRTViewpointCamera);
    QRTVizApplyCameraToViewer(viewer, camera);
}

void ShowNextViewMode(QRTVizViewer* viewer)
{
    // Each entry is a sum of the bits asked for below: 67 is 64 + 2 + 1, and 11 is 8 + 2 + 1. A
    // mode added to the cycle with another bit needs that bit in the loop too, or it won't be
    // recognised.
    constexpr int AllBits = 65535, cycle[] = {2, 1, 3, 67, 9, 11};
    int current = 0;
    for (const int bit : {1, 2, 8, 64})
        if (viewer->ViewMode(bit))
            current |= bit;
    const auto* const place = std::ranges::find(cycle, current);
    // From the last mode, and from a combination that isn't in the cycle, it goes on with the
    // first. Bits 1 and 2 make 3, which is followed by 67.
    const bool isLast = place == std::end(cycle) || place + 1 == std::end(cycle);
    // Switches everything off first, as the next call only switches on: going from 67 to 9 has to
    // lose 64 and 2.
    viewer->SetViewMode(AllBits, 0);
    viewer->SetViewMode(isLast ? cycle[0] : place[1], 1);
    viewer->Draw();
}

void TakeNextNavigationStyle(QRTViz3DViewer* viewer)
{
    constexpr int Count = 3;
    // Goes round through 0, 1 and 2. On the way back to 0 the projection isn't changed, so the
    // perspective stays.
    const int style = (viewer->GetNavigationStyle() + 1) % Count;
    QRT3DViewpoint* const viewpoint = viewer->GetMain3DViewpoint();
    if (style > 0 && viewpoint) // who walks or flies sees in perspective
        viewpoint->SetProjectionType(QRTPerspectiveProjection);
    viewer->SetNavigationStyle(style);
}

} // namespace

// --- The calibration -------------------------------------------------------------------------------------------------

QRTUnicodeString QRTSpaceCalibration::GetTitle(int function) const
{
    // An unknown function, 0 among them, gives an empty text.
    const Title* const title = std::ranges::find(titles, function, &Title::function);
    return title == std::end(titles) ? QRTUnicodeString()
                                     : QRTMsgCatalog::BuildMessage(title->catalog, title->key, nullptr, 0, title->text);
}

int QRTSpaceCalibration::RemapButton(int button) const
{
    enum { OldDevice = 29, RawInput = 32, FirstWithKeys = 0xC629, SecondWithKeys = 0xC62B };
    // The same button means different things on different devices: button 2 is function 102 on
    // OldDevice, 4 on the three that use virtualKeys and 2 on others.
    switch (_device) {
    case OldDevice:
        return Find(numbersOfOldDevice, button, button);
    case RawInput:
    case FirstWithKeys:
    case SecondWithKeys:
        return Find(virtualKeys, button, 0);
    default:
        // OnButton would fit the view for 31 too, but only FitAll has a title, which
        // SendButtonTexts needs for this button.
        return button == FitAllToo ? FitAll : button;
    }
}

void QRTSpaceCalibration::OnButtonBase(int deviceButton, QRTVizViewer* viewer)
{
    OnButton(RemapButton(deviceButton), viewer);
}

void QRTSpaceCalibration::OnButton(int function, QRTVizViewer* viewer)
{
    // Without a listener no function runs, not even those that only concern the view. The cases
    // below rely on this and use it without a test.
    if (!_listener)
        return;
    auto* const viewer3D = As<QRTViz3DViewer>(viewer);
    switch (function) {
    case ToggleTranslation:
        SetTranslationOff(!GetTranslationOff());
        // The setting says what is off, the driver is told what is on, hence the negation. It
        // reads the value just set, so the order of the two lines matters.
        _listener->SetDriverTranslation(!GetTranslationOff());
        // If the rotation was off already, switching the translation off brings the rotation back.
        // Callbacks then hear of two changes, one from each setter.
        if (GetTranslationOff() && GetRotationOff()) { // something must move
            SetRotationOff(0);
            _listener->SetDriverRotation(1);
        }
        break;
    case ToggleRotation:
        SetRotationOff(!GetRotationOff());
        _listener->SetDriverRotation(!GetRotationOff());
        // The same the other way round: here the translation comes back.
        if (GetTranslationOff() && GetRotationOff()) {
            SetTranslationOff(0);
            _listener->SetDriverTranslation(1);
        }
        break;
    case ToggleDominant:
        SetDominant(!GetDominant());
        // Not negated, unlike the two above: this setting says what is on.
        _listener->SetDriverDominant(GetDominant());
        break;
    case MoreSensitive:
    case LessSensitive:
        ScaleSensitivity(function == MoreSensitive);
        break;
    case ResetSensitivity:
        ResetSensitivityToOne();
        break;
    case FitAll:
    case FitAllToo:
        // Works in any viewer, while the cases that ask for viewer3D do nothing in a flat one.
        if (viewer)
            viewer->Reframe();
        break;
    case ReverseIsometricView:
        if (viewer3D)
            ShowReverseIsometricView(viewer, GetTitle(IsometricView));
        break;
    case Roll:
    case RollBack:
        if (viewer3D)
            RollView(viewer, function == Roll ? 1 : -1);
        break;
    case NextViewMode:
        if (viewer3D)
            ShowNextViewMode(viewer);
        break;
    case NextNavigationStyle:
        if (viewer3D)
            TakeNextNavigationStyle(viewer3D);
        break;
    case PreviousView:
        if (viewer3D)
            viewer->DisplayPreviousViewpoint();
        break;
    case NextView:
        if (viewer3D)
            viewer->DisplayNextViewpoint();
        break;
    default:
        // Covers the views from 9 to 15, with or without a name in the enumeration. The title
        // serves as the camera's name, so each number in this range needs an entry in titles.
        if (viewer && TopView <= function && function <= BackView)
            QRTVizApplyStandardCamera(viewer, GetTitle(function));
    }
}
