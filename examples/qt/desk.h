#pragma once

#include "system/QRTRef.h"

#include <QMainWindow>

#include <vector>

class QListWidget;
class QRT3DFilterBagRep;
class QRT3DRep;
class QRTManipulator;
class QRTVisClippingFilter;
class View;

/// The window of a small CAD viewer: parts in a list and in a view. A click selects in both.
class Desk : public QMainWindow
{
public:
    Desk();
    ~Desk() override;

    bool Open(const QString& path); ///< an STL, OBJ or VRX file
    void Add(const QString& name, QRT3DRep* part);
    View& GetView() const { return *_view; }

private:
    class Clicks;

    void MakeMenus();
    void AskForFile();
    void Select(); ///< in the view what is selected in the list
    void Cut(bool on);

    View* const _view;
    QListWidget* const _list;
    QRT3DFilterBagRep& _scene;
    const std::unique_ptr<Clicks> _clicks;
    std::vector<QRTManipulator*> _hands; // of the parts, in the order of the list
    QRTRef<QRTVisClippingFilter> _cut;
};
