/*
 * Takes a flange out of the viewer in several ways: as a picture, as a file that is read back, as
 * a printed page, and as a drawing without hidden lines. For the drawing, Project runs the engine,
 * Lines turns each result into flat lines on a sheet, and a second viewer shows that sheet. The
 * assembly belongs to the page, while the copy from the file and the drawing are ended here. A
 * failed check stops the process.
 */
#include "card/QRTDriver.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "files/SceneProtocols.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "page.h"
#include "part/solids.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "support/QRTVisPrintSupport.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTViz2DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cstdio>
#include <cstdlib>

namespace {

void Expect(bool isTrue, const char* what)
{
    if (isTrue)
        return;
    std::fprintf(stderr, "paper and files: %s\n", what);
    std::exit(1);
}

// [picture]
/// What the viewer shows, in any size. There need be no window.
bool SavePicture(QRTVizViewer& viewer, int width, int height, const std::string& path)
{
    // Declared ahead of the support that draws into it, so it's the last of the two to go.
    const auto picture = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(viewer.GetSupport(), picture.Get()));
    if (!support)
        return false; // there is no graphics driver
    support->Draw();
    return picture->WriteToFile("PNG", path.c_str()) == 0;
}
// [end]

// [lines]
/// Lays the lines of an assembly flat on a sheet.
class Lines : public QRTHLRVisuOutputMaker
{
public:
    // Both are kept by reference, so the camera and the sheet must live until the engine has run.
    Lines(const QRT3DViewpoint& camera, QRT2DCustomRep& sheet) : _camera(camera), _sheet(sheet) {}

private:
    void CreateOutputVectors(int, int count, const float* points, const QRTGraphicAttributeSet& look, int kind,
                             TessFlag) override
    {
        std::vector<QRTMathPoint2Df> flat;
        for (int i = 0; i < count; ++i) {
            // The points count from an origin that the base class knows, so it has to be added
            // before they are projected.
            const QRTMathVectorf point = QRTMathVectorf(points + 3 * i) + QRTMathVectorf(GetOrigin());
            // Two dot products give the place on the sheet in units of the model, and the depth is
            // dropped. With the front camera below, (50, 7, 8) becomes (50, 8).
            flat.emplace_back(point * QRTMathVectorf(_camera.GetRightDirection()),
                              point * QRTMathVectorf(_camera.GetUpDirection()));
        }
        // The line keeps the look that the engine hands over, and its kind.
        _sheet.AddGP(new QRT2DLineGP(flat.data(), count, 1, kind), look);
    }

    const QRT3DViewpoint& _camera;
    QRT2DCustomRep& _sheet;
};

/// What the camera sees of the assembly, without hidden lines, in its true size.
QRT2DCustomRep* Project(QRT3DBagRep* assembly, QRT3DViewpoint* camera)
{
    auto* const sheet = new QRT2DCustomRep;
    // The engine is an extension of the assembly, looked up by its class. It's held here for as
    // long as the view that it creates, which is declared later and so goes first.
    const auto engine = QRTRef<QRTVizBaseCodeExtension>::Take(
        QRTVizBaseCodeExtension::GetExt(QRTProtocolHLRPlaneView::ClassID(), assembly));
    const std::unique_ptr<QRTHLRPlaneView> view(static_cast<QRTProtocolHLRPlaneView&>(*engine).CreatePlaneView());
    auto* const parts = new QRTHLRDisplayList;
    parts->AddAssembly(*assembly);
    view->SetViewPoint(camera);
    view->SetDisplayList(parts);
    view->SetOutputMaker(new Lines(*camera, *sheet));
    view->SetViewMode(QRTViewMode::HiddenEdges); // 0: without them, not dashed
    // The camera, the list, the output maker and the mode must be set by now. The lines arrive
    // through CreateOutputVectors.
    view->ComputeHLR();
    // The view lets go of the list and of the maker, whose references are good just as long as the
    // camera and the sheet.
    view->SetDisplayList(nullptr);
    view->SetOutputMaker(nullptr);
    return sheet;
}
// [end]

} // namespace

void ShowPaperAndFiles(Page& page)
{
    auto* const assembly = new QRT3DBagRep;
    // The outline gives radius and height: a bore of 14, a rim of 50, and 40 in height. The bounds
    // of the drawing below are chosen around these.
    assembly->AddChild(*MakeBody(Turn({{14, 0}, {50, 0}, {50, 8}, {30, 12}, {30, 40}, {14, 40}}), {90, 140, 190}));
    // From here on the page owns the assembly, which stays alive while the rest of this function
    // uses it.
    page.Show(assembly);
    QRTViz3DWebViewer* const viewer = page.viewer.Get();
    Expect(SavePicture(*viewer, 300, 200, page.GetPath("small.png")), "a picture is saved");

    const std::string path = page.GetPath("flange.vrx");
    // [file]
    if (QRTWriteVrx(assembly, path.c_str(), QRTVrxShowAndNoShow) != 0) // QRTVrxUsual leaves out hidden parts
        std::fprintf(stderr, "it can't be written; a file that was there is as before\n");
    QRTRep* const copy = QRTReadVrx(path.c_str(), QRTVrxUsual); // null: it can't be read
    // [end]
    Expect(copy, "the file is read");
    // The copy is a tree of its own that was never given to the page, so it's ended here.
    copy->Destroy();

    const std::string pagePath = page.GetPath("page.png");
    // [page]
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    const auto sheet =
        QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), 4.f)); // 4 times as large
    if (!sheet || sheet->WriteToFile("PNG", pagePath.c_str()) != 0)
        std::fprintf(stderr, "there is no page\n");
    // [end]
    Expect(static_cast<bool>(sheet), "the page is drawn");

    // [drawing]
    QRT3DViewpoint front;
    // Lines measures along the directions of the camera and drops the depth, which fits a parallel
    // view: near and far edges keep their true size.
    front.SetProjectionType(QRTParallelProjection);
    // Looks along y with z up, so x runs to the right on the sheet and z upwards.
    front.Set({0, -1000, 0}, {0, 1, 0}, {0, 0, 1});
    front.SetTarget({0, 0, 0});
    QRT2DCustomRep* const view = Project(assembly, &front);
    view->AddGP(new QRT2DAnnotationTextGP({0, -12}, QRTUnicodeString("Flange"), QRTAnchorTop, 0, 0, nullptr, nullptr));
    // 120 by 80 has the proportions of the board, 600 by 400. It holds the flange, from -50 to 50
    // and 0 to 40, and the text below it.
    view->SetBoundingElement({-60, 60, -30, 50}); // what Reframe shows
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*view); // a bag with a matrix puts it elsewhere on the sheet
    auto board = QRTMake<QRTViz2DWebViewer>("Drawing", 600, 400);
    board->SetBackgroundColor(1, 1, 1, 0);
    board->AddRep(drawing);
    board->Reframe();
    // [end]
    Expect(SavePicture(*board, 600, 400, page.GetPath("drawing.png")), "the drawing is saved");
    // The board still shows the drawing, so it goes first.
    board = {};
    drawing->Destroy();
}
