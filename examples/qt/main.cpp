// A small CAD viewer in Qt, as one would begin it:
//
//     qt-viewer [FILE.stl | FILE.obj | FILE.vrx] …
//
// The middle button moves the view, with the left one it turns, and the wheel zooms. With --picture PICTURE.png it saves what the
// window shows, and ends.
#include "desk.h"
#include "solids.h"
#include "tessellation/QRTSurfacicRep.h"
#include "view.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <QApplication>
#include <QTimer>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    Desk desk;
    desk.resize(900, 600);
    desk.GetView().GetViewer().GetMain3DViewpoint()->Set({0, 0, 0}, {0.5f, 0.7f, -0.5f}, {0, 0, 1});

    QStringList files = application.arguments().mid(1);
    QString picture;
    if (const int option = files.indexOf("--picture"); option >= 0 && option + 1 < files.size()) {
        picture = files.takeAt(option + 1);
        files.removeAt(option);
    }
    for (const QString& file : files)
        if (!desk.Open(file))
            qWarning("%s has no parts that can be read", qPrintable(file));
    if (files.isEmpty()) {
        desk.Add("Flange", MakeBody(Turn({{14, 0}, {50, 0}, {50, 8}, {30, 12}, {30, 40}, {14, 40}}), {90, 140, 190}));
        desk.Add("Shaft", MakeBody(Turn({{0, -15}, {10, -15}, {14, -10}, {14, 55}, {0, 55}}), {205, 170, 80}));
    }
    desk.show();
    desk.GetView().GetViewer().Reframe(); // its size is known
    QTimer timer;
    if (!picture.isEmpty()) {
        QObject::connect(&timer, &QTimer::timeout, &desk, [&] {
            if (desk.GetView().HasPicture())
                application.exit(!desk.grab().save(picture));
        });
        timer.start(500);
    }
    return application.exec();
}
