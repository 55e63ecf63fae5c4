/*
 * Shows parts in a view and in a list beside it, and keeps one selection for both. A part has the
 * same number among the scene's children, in _hands and in the list's rows, since Add extends the
 * three together. A click looks up its manipulator's number and sets the list's row; the list's
 * signal then leads to Select, which highlights. So the list alone stores the selection.
 */
#include "desk.h"

#include "clipping/QRTVisClippingFilter.h"
#include "files/QRTReadVrx.h"
#include "looks/ViewModes.h"
#include "mesh.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "tessellation/QRTSurfacicRep.h"
#include "view.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <QDockWidget>
#include <QFileDialog>
#include <QFileInfo>
#include <QListWidget>
#include <QMenuBar>
#include <QMessageBox>

/// Hears the clicks on parts.
class Desk::Clicks : public QRTCommand
{
public:
    explicit Clicks(Desk& desk) : _desk(desk) {}

private:
    // The sender is compared by address with the manipulators, and its index is the row. If that
    // row is current already, Qt sends no signal and nothing is drawn again.
    int AnalyseNotification(QRTCommand* sender, QRTNotification* told) override
    {
        if (told->IsAKindOf(QRTManipulator::GetQRTActivate()))
            for (std::size_t i = 0; i < _desk._hands.size(); ++i)
                if (_desk._hands[i] == sender)
                    _desk._list->setCurrentRow(static_cast<int>(i));
        return 1;
    }

    Desk& _desk;
};

// _scene is taken from _view, so _view has to stay declared before it. Clicks only keeps the
// reference here, so it can have the window before that is complete.
Desk::Desk()
    : _view(new View(this)), _list(new QListWidget), _scene(_view->GetScene()), _clicks(std::make_unique<Clicks>(*this))
{
    setCentralWidget(_view);
    auto* const dock = new QDockWidget("Parts");
    dock->setWidget(_list);
    addDockWidget(Qt::LeftDockWidgetArea, dock);
    connect(_list, &QListWidget::currentRowChanged, this, &Desk::Select);
    MakeMenus();
    QRTViz3DWebViewer& viewer = _view->GetViewer();
    viewer.SetBackgroundColor(0.9f, 0.93f, 0.96f, 0);
    viewer.SetAntiAliasingMode(1);
    viewer.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1);
}

Desk::~Desk()
{
    // The view is a child widget and outlives this body: the filter can still leave its scene, and
    // the manipulators go while their parts and _clicks exist.
    Cut(false);
    for (QRTManipulator* const hand : _hands)
        hand->Destroy();
}

void Desk::MakeMenus()
{
    QMenu* const file = menuBar()->addMenu("&File");
    file->addAction("&Open…", this, &Desk::AskForFile)->setShortcut(QKeySequence::Open);
    file->addAction("&Quit", this, &QWidget::close)->setShortcut(QKeySequence::Quit);

    QMenu* const view = menuBar()->addMenu("&View");
    const struct
    {
        const char *name, *key;
        QRTMathDirectionf sight, up;
    } sights[] = {
        {"&Front", "F", {0, 1, 0}, {0, 0, 1}},
        {"&Top", "T", {0, 0, -1}, {0, 1, 0}},
        {"&Corner", "C", {0.5f, 0.7f, -0.5f}, {0, 0, 1}},
    };
    // The lambda copies sight and up, since the table is gone when the menu is used.
    for (const auto& [name, key, sight, up] : sights)
        view->addAction(name, this,
                        [this, sight = sight, up = up] {
                            QRTViz3DWebViewer& viewer = _view->GetViewer();
                            viewer.GetMain3DViewpoint()->Set({0, 0, 0}, sight, up);
                            viewer.Reframe();
                        })
            ->setShortcut(QKeySequence(key));
    view->addSeparator();
    QAction* const cut = view->addAction("&Section");
    cut->setShortcut(QKeySequence("S"));
    cut->setCheckable(true);
    connect(cut, &QAction::toggled, this, &Desk::Cut);
}

void Desk::AskForFile()
{
    const QString path = QFileDialog::getOpenFileName(this, "Open", {}, "Models (*.stl *.obj *.vrx)");
    if (!path.isEmpty() && !Open(path))
        QMessageBox::warning(this, "Open", path + " has no parts that can be read.");
}

bool Desk::Open(const QString& path)
{
    const std::string name = path.toStdString();
    QRTRep* part = nullptr;
    if (path.endsWith(".vrx", Qt::CaseInsensitive))
        part = QRTReadVrx(name.c_str(), QRTVrxUsual);
    else if (const Triangles triangles = ReadMesh(name); !triangles.empty())
        part = MakeBody(triangles, {150, 165, 180});
    // The cast below holds for a 3D rep only. A mesh without triangles leaves null here.
    if (!part || !part->IsA3DRep())
        return false;
    Add(QFileInfo(path).fileName(), static_cast<QRT3DRep*>(part));
    return true;
}

void Desk::Add(const QString& name, QRT3DRep* part)
{
    _scene.AddChild(*part);
    _hands.push_back(new QRTManipulator(_clicks.get(), name.toStdString().c_str(), part));
    _list->addItem(name);
    _view->GetViewer().Reframe();
}

void Desk::Select()
{
    // Counts along with the list's rows: if row 1 of three is current, the modes are 0, 1, 0.
    // Without a current row Qt gives -1, and no part is highlighted.
    int row = 0;
    for (QRTRep* const part : *_scene.GetChildren())
        part->SetHighlightMode(row++ == _list->currentRow(), 0);
    _view->GetViewer().Draw();
}

void Desk::Cut(bool on)
{
    // The old filter goes first, so a second call with true doesn't leave two.
    if (_cut)
        _scene.RemoveFilter(_cut.Get());
    _cut = {};
    if (on) {
        // The centre is that of this moment: parts added later don't move the plane until the
        // section is switched again.
        const QRTMathPointf middle = _scene.GetBoundingElement().GetCenter();
        const float kept[] = {0, 1, 0};
        const int unused = 0;
        _cut = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, middle.Data(), kept, &unused));
        _scene.AddFilter(_cut.Get());
    }
    _view->GetViewer().Draw();
}
