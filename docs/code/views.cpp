/*
 * Shows one bearing in many ways and saves pictures along the way: standard directions, sections,
 * line and ambiance modes, then sun and mirror. The steps share the viewer and the assembly, so
 * the earlier ones put back what they changed, and ShowViews itself restores the direction of the
 * camera. ShowSun comes last because its ground, lamp and mirror stay in the assembly until the
 * page ends the scene.
 */
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "looks/QRTVisShadowTypes.h"
#include "looks/ViewModes.h"
#include "page.h"
#include "part/solids.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace {

/// A shaft in a housing.
QRT3DFilterBagRep* MakeBearing()
{
    // A bag that takes filters, so ShowSections can cut the housing and the shaft together.
    auto* const assembly = new QRT3DFilterBagRep;
    assembly->AddChild(*MakeBody(Turn({{14, 0}, {50, 0}, {50, 8}, {30, 12}, {30, 40}, {14, 40}}), {90, 140, 190}));
    // The shaft has the radius of the bore, 14, and stands out of the housing on both sides, from
    // -15 to 55.
    assembly->AddChild(*MakeBody(Turn({{0, -15}, {10, -15}, {14, -10}, {14, 55}, {0, 55}}), {205, 170, 80}));
    return assembly;
}

// [look]
void Look(QRTViz3DViewer& viewer, const QRTMathDirectionf& along, const QRTMathDirectionf& up)
{
    viewer.GetMain3DViewpoint()->Set({0, 0, 0}, along, up);
    viewer.Reframe(); // finds the place from which all is seen
}
// [end]

void ShowStandardViews(Page& page)
{
    QRTViz3DViewer* const viewer = page.viewer.Get();
    // [standard]
    Look(*viewer, {0, 1, 0}, {0, 0, 1});                                    // from the front
    Look(*viewer, {-1, 0, 0}, {0, 0, 1});                                   // from the right
    Look(*viewer, {0, 0, -1}, {0, 1, 0});                                   // from above
    // Each call replaces the view before it, so this is the one in the picture.
    Look(*viewer, {-1, 1, -1}, {0, 0, 1});                                  // from the front right, and above
    viewer->GetMain3DViewpoint()->SetProjectionType(QRTParallelProjection); // as on a drawing
    // [end]
    page.Save("standard.png");
    // The camera is shared with the pictures that follow, which are drawn in perspective.
    viewer->GetMain3DViewpoint()->SetProjectionType(QRTPerspectiveProjection);
}

void ShowSections(Page& page, QRT3DFilterBagRep* assembly)
{
    // [section]
    const float point[] = {0, 0, 0}, kept[] = {0, 1, 0}; // what lies behind this plane, seen from the front
    const int unused = 0;
    // One plane, given by a point and a direction of three floats each. With y as the direction
    // the front half goes, and the cut through the axis faces the viewer.
    QRTVisClippingFilter* const cut = QRTVisClippingFilter::Create(1, point, kept, &unused);
    assembly->AddFilter(cut);
    // [end]
    page.Save("section.png");
    // [no section]
    assembly->RemoveFilter(cut);
    // Create gave a reference of our own, which is given back once the assembly no longer uses the
    // filter.
    cut->Release();
    // [end]
    // [quarter]
    QRTVisClippingProfile* const corner = QRTVisClippingProfile::Create({0, 0, 0}, {0, 0, 1}, -1); // drawn along z
    // The arms bound the quarter where x and y are below 0, the one that faces the camera. They
    // reach to 100, well beyond the rim at 50, so the cut runs right through.
    const float line[] = {-100, 0, 0, 0, 0, 0, 0, -100, 0};                                        // an L from above
    // Three points, so nine floats.
    corner->SetPolygon(3, line);
    QRTVisClippingSectionsFilter* const quarter = QRTVisClippingSectionsFilter::Create();
    quarter->AddClippingGeom(corner);
    assembly->AddFilter(quarter);
    // [end]
    corner->Release();
    page.Save("quarter.png");
    // Taken off again, or the pictures that follow would still show the cut.
    assembly->RemoveFilter(quarter);
    quarter->Release();
}

void ShowModes(Page& page)
{
    QRTViz3DViewer* const viewer = page.viewer.Get();
    // Remembers which of these modes is on, so that it can be put back after the drawing of lines.
    const int usual = viewer->ViewMode(QRTViewMode::AnyForm);
    // [lines]
    viewer->SetViewMode(QRTViewMode::AnyForm, 0); // ends the former mode
    viewer->SetViewMode(QRTViewMode::WithoutHidden | QRTViewMode::HiddenEdges, 1);
    // [end]
    page.Save("lines.png");
    // Clears before setting, as above, so that no part of the line mode is left beside the usual
    // one.
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(usual, 1);
    // [ambiance]
    viewer->SetInfiniteEnvironment("CleanSpace"); // "None" ends it
    // [end]
    page.Save("ambiance.png");
    viewer->SetInfiniteEnvironment("None");
}

void ShowSun(Page& page, QRT3DFilterBagRep* assembly)
{
    QRTViz3DViewer* const viewer = page.viewer.Get();
    // The plate is extruded downwards, so its upper side is at 0 before it's moved.
    QRT3DRep* const ground = MakeBody(Extrude({{-90, -90}, {90, -90}, {90, 90}, {-90, 90}}, -1), {225, 225, 220});
    auto* const low = new QRT3DBagRep;
    // The shaft ends at z = -15, so the bearing stands on the ground instead of going through it.
    low->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, -15)));
    low->AddChild(*ground);
    assembly->AddChild(*low);
    // [sun]
    auto* const sun = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, QRTMathPointf(0, 0, 0),
                                                     QRTMathDirectionf(0.6f, -0.7f, 1), 180); // the way to the sun
    const float ambient[] = {0, 0, 0, 1}, light[] = {0.5f, 0.5f, 0.5f, 1}; // it comes on top of the viewer's own lamp
    // The black array serves for two of the three colours, so the lamp adds just its middle grey.
    sun->SetColorParameters(ambient, light, ambient);
    assembly->AddChild(*sun);
    QRTSupport* const window = viewer->GetSupport();
    window->AddShadowingLight(sun);
    window->SetShadowMode(QRTShadowModeSmooth);
    window->SetShadowOnFlag(1);
    // [end]
    page.Save("sun.png");
    // The shadows end before the mirror is shown. The lamp itself is still a child of the
    // assembly.
    window->SetShadowOnFlag(0);
    window->RemoveShadowingLight(sun);
    // [mirror]
    const float corners[] = {-60, 55, -15, 60, 55, -15, 60, 55, 70, -60, 55, 70}, normal[] = {0, -1, 0};
    // The offsets count floats, not corners: 0, 3, 6 are the first three corners, and 0, 6, 9 the
    // first, third and fourth. The two triangles share a diagonal and fill the rectangle.
    const int triangles[] = {0, 3, 6, 0, 6, 9}; // where the corners begin
    // The 12 counts floats as well, for four corners. The mirror stands upright at y = 55, just
    // behind the rim of the housing, with its lower edge on the ground and its face to the front.
    auto* const mirror =
        new QRT3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    assembly->AddChild(*mirror);
    window->ActivateMirroring(1);
    // [end]
    page.Save("mirror.png");
}

} // namespace

void ShowViews(Page& page)
{
    // Belongs to the page once it's shown, so nothing here destroys it.
    QRT3DFilterBagRep* const assembly = MakeBearing();
    page.Show(assembly);
    ShowStandardViews(page);
    // The direction that Show gave the camera, which the standard views have replaced.
    Look(*page.viewer, {0.5f, 0.7f, -0.5f}, {0, 0, 1});
    ShowSections(page, assembly);
    ShowModes(page);
    ShowSun(page, assembly);
}
