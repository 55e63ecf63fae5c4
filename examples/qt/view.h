#pragma once

#include "system/QRTRef.h"

#include <QSet>
#include <QWidget>

#include <memory>

class QRT3DFilterBagRep;
class QRTGraphicWindow;
class QRTViz3DWebViewer;

/// A 3D view that Qt paints: a widget like any other, on X11 and Wayland, under menus, dialogs and other widgets. Take view.h and
/// view.cpp into your program; it may have many of them.
class View : public QWidget
{
public:
    explicit View(QWidget* parent = nullptr);
    ~View() override;

    QRTViz3DWebViewer& GetViewer() const { return *_viewer; }
    bool HasPicture() const;                                ///< soon after it is shown
    QRT3DFilterBagRep& GetScene() const { return *_scene; } ///< what it shows; the parts in it end with the view

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    class Listener;

    QRTGraphicWindow& GetWindow() const;
    void Tell(unsigned message, quint64 held, QPointF place);
    void TellKey(const QKeyEvent& event, bool isDown);

    QRTRef<QRTViz3DWebViewer> _viewer;
    QRT3DFilterBagRep* const _scene;
    std::unique_ptr<Listener> _listener;
    QSet<int> _heldKeys;
};
