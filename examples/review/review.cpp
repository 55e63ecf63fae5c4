/*
 * Runs operations on a 3D assembly, singly or all in a row as a timed tour. Tour hands each step
 * to Take, which measures it by the frames that DrawFrame and the window's swap report to
 * NoteFrame, and SavePicture writes what is seen. The mouse steps build on each other through the
 * place of _hand and the workshop's selection; without _hand they leave the mouse to the user. The
 * cut and the sheet stay until their step runs again or PutBack removes them.
 */
#include "review.h"

#include "clipping/QRTVisClippingFilter.h"
#include "environments/QRTVisInfiniteEnvironmentFactory.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisPrintSupport.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTProcess.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTTestInput.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace {

constexpr int LeftButton = 1;

std::uint64_t GetMegabytes()
{
    std::uint64_t allocated = 0, unused = 0, other = 0;
    QRTGetMemoryInfo(other, allocated, other, other, unused, other, other);
    return (allocated - unused) >> 20;
}

/// False when the file can't be written, or nothing is on the picture.
bool Write(QRTPixelImage& picture, const std::string& path)
{
    int width, height;
    picture.GetSize(width, height);
    const int depth = picture.GetbytesPerPixel();
    const unsigned char *const first = picture.GetPixelsToRead(), *const end = first + depth * width * height;
    // Compares each pixel with the one before it, byte by byte, so it holds only when all are the
    // same. Any single color counts as empty, not just the background.
    if (std::equal(first + depth, end, first)) {
        std::fprintf(stderr, "%s: the picture is empty\n", path.c_str());
        return false;
    }
    if (picture.WriteToFile("PNG", path.c_str()) == 0)
        return true;
    std::fprintf(stderr, "%s: %s\n", path.c_str(), QRTPixelImage::GetLastError()->ConvertToChar());
    return false;
}

/// A frame round the view with a title, over whatever it shows.
QRT2DCustomRep* MakeSheet(const QRTVizViewer& viewer, const char* title)
{
    constexpr float Margin = 20, TitleHeight = 36, TitleWidth = 360, LetterSize = 14;
    float width, height;
    viewer.GetGraphicSize(&width, &height);
    const auto at = [&](float x, float y) { // pixels from the upper left corner
        QRTMathPoint2Df point;
        viewer.GetOverlayViewpoint()->ComputeModelFromPixel(x, y, point.x, point.y, width, height,
                                                            viewer.GetMMInSupportUnit(), 1);
        return point;
    };
    // Computed once, for the size the view has now. At 1280 by 720 the frame ends at (1260, 700),
    // the title block starts at (900, 664) and the title stands at (1080, 688).
    const float right = width - Margin, bottom = height - Margin;
    const QRTMathPoint2Df frame[] = {at(Margin, Margin), at(right, Margin), at(right, bottom), at(Margin, bottom),
                                     at(Margin, Margin)};
    const QRTMathPoint2Df block[] = {at(right - TitleWidth, bottom), at(right - TitleWidth, bottom - TitleHeight),
                                     at(right, bottom - TitleHeight)};
    auto* const sheet = new QRT2DCustomRep;
    sheet->AddGP(new QRT2DLineGP(frame, std::size(frame), 1, QRT2DLineGP::Polyline));
    sheet->AddGP(new QRT2DLineGP(block, std::size(block), 1, QRT2DLineGP::Polyline));
    sheet->AddGP(new QRT2DAnnotationTextGP(at(right - TitleWidth / 2, bottom - TitleHeight / 3),
                                           QRTUnicodeString(title), QRTAnchorBase, LetterSize, 0, nullptr, nullptr));
    return sheet;
}

} // namespace

std::span<const Review::Step> Review::GetSteps()
{
    // The order matters in a tour: outlining puts the mouse on a part, selecting clicks there,
    // moving drags from there, and recoloring ends the selection. The names also become file
    // names. Static, so that the span stays valid after the return.
    static constexpr Step steps[] = {
        {'T', "turned", &Review::Turn},      {'F', "flown", &Review::Fly},
        {'O', "outlined", &Review::Outline}, {'S', "selected", &Review::Select},
        {'M', "moved", &Review::Move},       {'C', "recolored", &Review::Recolor},
        {'H', "hidden", &Review::Hide},      {'A', "ambiance", &Review::ShowAmbiance},
        {'X', "cut", &Review::Cut},          {'D', "drawing", &Review::ShowDrawing},
        {'W', "saved", &Review::Save},       {'P', "printed", &Review::Print},
    };
    return steps;
}

Review::Review(QRTViz3DViewer& viewer, const Assembly& assembly, std::string folder)
    : _viewer(viewer), _assembly(assembly), _folder(std::move(folder)), _workshop(viewer)
{
    for (QRT3DBagRep* const part : assembly.parts)
        _workshop.Add(*assembly.scene, *part);
    // Frames the window draws by itself, as during a wait, must count too, or they would look like
    // one long wait.
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Review::OnPicture);
}

Review::~Review()
{
    // The viewer and the scene are still used here, so both must outlive this object.
    RemoveSheet();
    RemoveCut();
}

bool Review::Tour(int rounds)
{
    auto& window = static_cast<QRTGraphicWindow&>(*_viewer.GetSupport());
    _hand = std::make_unique<QRTTestInput>(*window.GetDrawingArea());
    std::printf("%-12s%10s%10s%8s\n", "", "ms", "at once", "MB");
    const auto takeWithPicture = [this](const char* name, const std::function<bool()>& run) {
        return Take(name, run) & SavePicture(name);
    };
    bool isWell = takeWithPicture("shown", [] { return true; });
    for (const Step& step : GetSteps())
        isWell &= takeWithPicture(step.name, [&] { return (this->*step.run)(); });
    // The first round is done, so Tour(3) makes two more here and Tour(1) none. Putting back comes
    // first: Cut and ShowDrawing toggle, and would otherwise undo what the last round left.
    while (--rounds > 0) {
        isWell &= Take("put back", [this] { return PutBack(); });
        for (const Step& step : GetSteps())
            isWell &= Take(step.name, [&] { return (this->*step.run)(); });
    }
    _hand.reset();
    return isWell;
}

bool Review::Take(const char* name, const std::function<bool()>& run)
{
    using Milliseconds = std::chrono::duration<double, std::milli>;
    _longestWait = {};
    // The clock starts as if a frame had just been shown, so the wait for the first one counts.
    // The closing frame lets steps that draw nothing themselves count until their result is seen.
    // Frames after 20, 25 and 90 ms give 90 in all and 65 at once.
    const auto start = _lastFrame = std::chrono::steady_clock::now();
    const bool isWell = run();
    DrawFrame();
    std::printf("%-12s%10.1f%10.1f%8lu%s\n", name, Milliseconds(_lastFrame - start).count(),
                Milliseconds(_longestWait).count(), GetMegabytes(), isWell ? "" : "  failed");
    std::fflush(stdout); // whoever waits wants to know
    return isWell;
}

bool Review::SavePicture(const char* name)
{
    _workshop.DrawOutline();
    float width, height;
    _viewer.GetGraphicSize(&width, &height);
    auto& window = static_cast<QRTGraphicWindow&>(*_viewer.GetSupport());
    const auto picture = QRTRef<QRTPixelImage>::Take(
        window.GrabPixelImage(0, 0, static_cast<int>(width), static_cast<int>(height), nullptr, 0));
    return picture && Write(*picture, _folder + "/" + name + ".png");
}

bool Review::PutBack()
{
    // The sheet goes by way of the step itself, since RemoveSheet alone would leave the drawing's
    // view mode on.
    if (_sheet)
        ShowDrawing();
    RemoveCut();
    for (QRT3DBagRep* const part : _assembly.parts)
        part->SetShowMode(0, 0);
    return true;
}

void Review::DrawFrame()
{
    _viewer.GetSupport()->Draw();
    NoteFrame();
}

void Review::NoteFrame()
{
    const auto now = std::chrono::steady_clock::now();
    _longestWait = std::max(_longestWait, now - _lastFrame);
    _lastFrame = now;
}

// --- Looking ---------------------------------------------------------------------------------------------------------

/// Around the model, with the horizon level.
void Review::TurnAround(QRT3DViewpoint& camera, float angle) const
{
    const float c = std::cos(angle), s = std::sin(angle);
    const auto turn = [c, s](const QRTMathVectorf& v) {
        return QRTMathVectorf(c * v.x - s * v.y, s * v.x + c * v.y, v.z);
    };
    // Place and sight turn by the same angle round the upright axis through the model's center, so
    // distance and height stay. With the center at the origin, a quarter turn takes a camera at
    // (0, -100, 30) looking along y to (100, 0, 30) looking against x.
    const QRTMathPointf middle = _assembly.scene->GetBoundingElement().GetCenter();
    camera.Set(middle + turn(camera.GetOrigin() - middle),
               QRTMathDirectionf(turn(QRTMathVectorf(camera.GetSightDirection()))), {0, 0, 1});
}

bool Review::Turn()
{
    constexpr int Frames = 36;
    for (int i = 0; i < Frames; ++i) {
        TurnAround(*_viewer.GetMain3DViewpoint(), 2 * std::numbers::pi_v<float> / Frames);
        DrawFrame();
    }
    return true;
}

/// To a view from another side.
bool Review::Fly()
{
    constexpr float Angle = -0.9f;
    // A copy, so that the camera itself is left to the animation.
    QRT3DViewpoint target(*_viewer.GetMain3DViewpoint());
    TurnAround(target, Angle);
    _viewer.AnimateViewpoint(target);
    if (_hand)
        _hand->Wait(1000);
    return true;
}

/// The next one; after the last the first.
bool Review::ShowAmbiance()
{
    const QRTListValQRTString& names = QRTVisInfiniteEnvironmentFactory::GetPredefinedList("KORVA");
    // The list counts from 1 and must not be empty: with 3 names the calls take 1, 2, 3 and 1
    // again.
    _viewer.SetInfiniteEnvironment(names[1 + static_cast<int>(_ambiance++) % names.Size()]);
    _viewer.Draw();
    return true;
}

/// Lines without the hidden ones, framed and titled; once more the usual view.
bool Review::ShowDrawing()
{
    if (_sheet) {
        RemoveSheet();
        _viewer.SetViewMode(QRTViewMode::AnyForm, 0);
        _viewer.SetViewMode(_usualView, 1);
    } else {
        _viewer.AddRepOverlay(_sheet = MakeSheet(_viewer, "Seen from here"));
        _usualView = _viewer.ViewMode(QRTViewMode::AnyForm);
        _viewer.SetViewMode(QRTViewMode::WithoutHidden, 1);
        _viewer.SetReferenceAxis(0);
    }
    _viewer.Draw();
    DrawFrame();
    if (_hand)
        _hand->Wait(1000); // then the exact lines come
    return true;
}

void Review::RemoveSheet()
{
    if (!_sheet)
        return;
    _viewer.SetReferenceAxis(1);
    _viewer.RemoveRepOverlay(_sheet);
    std::exchange(_sheet, nullptr)->Destroy();
}

// --- Parts -----------------------------------------------------------------------------------------------------------

void Review::PointAt(const QRT3DBagRep& part)
{
    // Aims at the center of the part's bounding sphere, so the part must be seen at that point for
    // the mouse to meet it. Callers check _hand first.
    float width, height;
    _viewer.GetGraphicSize(&width, &height);
    QRTMathPoint2Df pixel;
    _viewer.GetMain3DViewpoint()->ComputePixelFromModel(part.GetBoundingElement().GetCenter(), pixel, width, height,
                                                        _viewer.GetMMInSupportUnit(), 1);
    _hand->Move(_x = static_cast<int>(pixel.x), _y = static_cast<int>(pixel.y));
}

/// What the mouse does when it comes over a part.
bool Review::Outline()
{
    if (_hand)
        PointAt(*_assembly.parts.front());
    return !_hand || _workshop.HasOutline();
}

bool Review::Select()
{
    // Clicks where the mouse was left last. Without a hand the step just tells whether the user
    // has selected something.
    if (_hand) {
        _hand->Click(LeftButton);
        DrawFrame();
        _hand->Wait(1000); // the next press is not a double click
    }
    return !_workshop.GetSelection().empty();
}

bool Review::Move()
{
    if (!_hand)
        return true;
    // 20 steps of 5 pixels drag by 100, upwards since y counts from the top.
    constexpr int Steps = 20, Pixels = 5;
    _hand->Press(LeftButton);
    for (int i = 0; i < Steps; ++i) {
        _hand->Move(_x, _y -= Pixels);
        DrawFrame();
    }
    _hand->Release(LeftButton);
    return true;
}

bool Review::Recolor()
{
    // The color goes to the bag, so other bags with the same part keep theirs. The part has a
    // color of its own from GetLook, hence the inheritance mode.
    for (QRT3DBagRep* const part : _workshop.GetSelection()) {
        part->SetColor(QRTGraphicAttributeSet::DirectColor);
        part->SetColorRGBA(200, 60, 50, 255);
        part->SetInheritanceMode(QRTInheritance::Color);
    }
    _workshop.SelectNothing(); // the color of what is selected is another one
    return true;
}

/// What is selected; with nothing selected all are shown again.
bool Review::Hide()
{
    // Recolor leaves nothing selected, so a tour picks the last part here; otherwise the step
    // would show all instead of hiding one.
    if (_hand) {
        PointAt(*_assembly.parts.back());
        DrawFrame();
        Select();
    }
    const std::vector<QRT3DBagRep*> selected = _workshop.GetSelection();
    // One loop does both: with a selection the mode is 1 and hides those, with none it is 0 and
    // shows all parts.
    for (QRT3DBagRep* const part : selected.empty() ? _assembly.parts : selected)
        part->SetShowMode(!selected.empty(), 0);
    _workshop.SelectNothing();
    return true;
}

// --- The model -------------------------------------------------------------------------------------------------------

/// Slices through the model from the front to its middle; once more closes it.
bool Review::Cut()
{
    if (_cut) {
        RemoveCut();
        return true;
    }
    constexpr int Frames = 20;
    for (int i = 1; i <= Frames; ++i) {
        PutCut(static_cast<float>(i) / Frames);
        DrawFrame();
    }
    return true;
}

/// From 0, before the model, to 1, in its middle.
void Review::PutCut(float depth)
{
    // The plane moves along y and keeps what lies behind it. With center 0 and radius 50 a depth
    // of 0.05 puts it at -47.5 and 1 at 0. One filter serves the whole slicing: the first call
    // adds it to the scene, later ones only shift its plane.
    const QRT3DBoundingSphere& sphere = _assembly.scene->GetBoundingElement();
    const QRTMathPointf place = sphere.GetCenter() - QRTMathVectorf(0, sphere.GetRadius() * (1 - depth), 0);
    const QRTMathVectorf kept(0, 1, 0);
    constexpr int Unused = 0;
    if (_cut) {
        _cut->SetClippingPlane(1, place.Data(), kept.Data(), &Unused);
    } else {
        _cut = QRTVisClippingFilter::Create(1, place.Data(), kept.Data(), &Unused);
        _assembly.scene->AddFilter(_cut);
    }
}

void Review::RemoveCut()
{
    if (!_cut)
        return;
    // Off the scene first, then the reference is given up. The cleared pointer tells Cut and
    // PutCut to start anew.
    _assembly.scene->RemoveFilter(_cut);
    std::exchange(_cut, nullptr)->Release();
    _viewer.Draw();
}

/// Without the highlight of what is selected, which a file would keep.
bool Review::Save()
{
    const std::vector<QRT3DBagRep*> selected = _workshop.GetSelection();
    for (QRT3DBagRep* const part : selected)
        part->SetHighlightMode(0, 0);
    // The result is kept until the highlight is back, so a failed write leaves the parts
    // highlighted as before too. 0 means written.
    const bool isWritten = QRTWriteVrx(_assembly.scene, (_folder + "/scene.vrx").c_str(), QRTVrxShowAndNoShow) == 0;
    for (QRT3DBagRep* const part : selected)
        part->SetHighlightMode(1, 0);
    return isWritten;
}

/// With four times as many pixels: lines and letters keep their size.
bool Review::Print()
{
    constexpr float Zoom = 4;
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    printer.ShowOnlyMainViewpoint(0); // the frame and the title too
    // The settings must come before this call. No picture counts as a failure, and page.png keeps
    // apart from the printed.png of a tour.
    const auto picture = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*_viewer.GetSupport(), Zoom));
    return picture && Write(*picture, _folder + "/page.png");
}
