// The smallest program that shows a part in Qt: qt-first FILE.stl
// [part]
#include "mesh.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "tessellation/QRTSurfacicRep.h"
#include "view.h"
#include "viewers/QRTViz3DWebViewer.h"

#include <QApplication>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    const Triangles triangles = ReadMesh(application.arguments().value(1).toStdString());
    if (triangles.empty()) {
        qCritical("There are no triangles in this file");
        return 1;
    }
    View view;
    view.GetScene().AddChild(*MakeBody(triangles, {200, 130, 60}));
    view.resize(800, 600);
    view.show();
    view.GetViewer().Reframe(); // the camera looks nowhere near before
    return application.exec();
}
// [end]
