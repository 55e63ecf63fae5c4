/*
 * Lets the library draw into a window of its own inside the process, and makes a Qt widget of it.
 * Qt's events become the library's messages, with places in pixels of the screen; when the library
 * has swapped in a new picture, the listener asks for a repaint, and paintEvent copies the pixels.
 * The library's message loop has no thread here: a notifier on its file descriptor runs it from
 * Qt's loop. Viewer, scene and listener depend on each other, so they are made and ended in a
 * fixed order.
 */
#include "view.h"

#include "images/QRTPixelImage.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewers/QRTVizCursor.h"
#include "window/QRTMessageLoop.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QSocketNotifier>

#include <utility>

namespace {

namespace Message = QRTWindowMessage;

/// The library's turns of the loop, for all views of the program.
const QSocketNotifier* GetTurns()
{
    // Made at the first call and owned by qApp, so a QApplication has to exist before the first
    // view.
    static const auto* const notifier = [] {
        auto* const made = new QSocketNotifier(QRTMessageLoop::GetFileDescriptor(), QSocketNotifier::Read, qApp);
        // This connection is the first one, and Qt calls slots in the order of connection: the
        // library has done its turn before the views update. The 0 keeps it from waiting, which
        // would hold up Qt's loop.
        QObject::connect(made, &QSocketNotifier::activated, qApp, [] { QRTMessageLoop::RunOnce(0); });
        return made;
    }();
    return notifier;
}

quint64 GetHeld(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers)
{
    // Qt's buttons() includes the button that a press is about, but no longer the one that a
    // release is about. The flags therefore tell the state after the event.
    return (buttons & Qt::LeftButton ? QRTHeld::Left : 0) | (buttons & Qt::MiddleButton ? QRTHeld::Middle : 0) |
           (buttons & Qt::RightButton ? QRTHeld::Right : 0) | (modifiers & Qt::ShiftModifier ? QRTHeld::Shift : 0) |
           (modifiers & Qt::ControlModifier ? QRTHeld::Control : 0);
}

/// Null: the library knows no such button.
unsigned ChooseMessage(Qt::MouseButton button, unsigned left, unsigned middle, unsigned right)
{
    return button == Qt::LeftButton     ? left
           : button == Qt::MiddleButton ? middle
           : button == Qt::RightButton  ? right
                                        : Message::Null;
}

/// 0: the key is known by its character alone.
int GetKey(int key)
{
    constexpr struct
    {
        int ofQt, ofLibrary;
    } keys[] = {
        {Qt::Key_Escape, QRTKey::Escape},
        {Qt::Key_Return, QRTKey::Return},
        {Qt::Key_Enter, QRTKey::Return},
        {Qt::Key_Tab, QRTKey::Tab},
        {Qt::Key_Backspace, QRTKey::Backspace},
        {Qt::Key_Delete, QRTKey::Delete},
        {Qt::Key_Insert, QRTKey::Insert},
        {Qt::Key_Home, QRTKey::Home},
        {Qt::Key_End, QRTKey::End},
        {Qt::Key_PageUp, QRTKey::PageUp},
        {Qt::Key_PageDown, QRTKey::PageDown},
        {Qt::Key_Left, QRTKey::Left},
        {Qt::Key_Right, QRTKey::Right},
        {Qt::Key_Up, QRTKey::Up},
        {Qt::Key_Down, QRTKey::Down},
        {Qt::Key_Shift, QRTKey::Shift},
        {Qt::Key_Control, QRTKey::Control},
        {Qt::Key_Alt, QRTKey::Alt},
    };
    // Keys that differ in Qt may be one here: Return and the keypad's Enter both give Return.
    for (const auto& [ofQt, ofLibrary] : keys)
        if (ofQt == key)
            return ofLibrary;
    // Counts on consecutive codes on both sides: F5 is four after F1.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return QRTKey::F1 + key - Qt::Key_F1;
    // Qt names a letter's key by its capital, whether Shift is held or not. Other keys, such as
    // punctuation, give 0 and arrive as characters only.
    const bool isLetterOrDigit = (key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9);
    return isLetterOrDigit || key == Qt::Key_Space ? key : 0; // Qt has the same numbers for these
}

} // namespace

/// Hears what the viewer tells: a new picture, and another shape of the cursor.
class View::Listener : public QRTEventSubscriber, public QRTVizCursor
{
public:
    explicit Listener(View& view) : _view(view)
    {
        AddCallback(&view.GetWindow(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Listener::OnPicture);
        view._viewer->SetCursorHandler(this);
    }
    // The viewer holds a bare pointer to this object, so it is taken back while the viewer still
    // exists.
    ~Listener() override { _view._viewer->SetCursorHandler(nullptr); }
    bool HasPicture() const { return _hasPicture; }

private:
    void OnPicture(const char*, void*, QRTNotification*, void*, int)
    {
        // Stays true from the first swap on. update() only schedules a paint, so several swaps in
        // a row may end in one.
        _hasPicture = true;
        _view.update();
    }

    // Gives back the style that was set before, as the exchange at the end does; the first call
    // returns Arrow. A style not named here shows the arrow.
    QRTVizStyle ChangeCursor(QRTVizStyle style) override
    {
        _view.setCursor(style == Hand      ? Qt::PointingHandCursor
                        : style == Move    ? Qt::SizeAllCursor
                        : style == Zoom    ? Qt::SizeVerCursor
                        : style == Target  ? Qt::CrossCursor
                        : style == Grab    ? Qt::ClosedHandCursor
                        : style == Refused ? Qt::ForbiddenCursor
                                           : Qt::ArrowCursor);
        return std::exchange(_cursor, style);
    }

    View& _view;
    bool _hasPicture = false;
    QRTVizStyle _cursor = Arrow;
};

View::View(QWidget* parent)
    : QWidget(parent), _viewer(QRTMake<QRTViz3DWebViewer>("View", 640, 480)), _scene(new QRT3DFilterBagRep)
{
    setFocusPolicy(Qt::StrongFocus);
    // Without tracking, Qt reports moves only while a button is held, and the library wouldn't
    // hear of a mouse that merely passes over.
    setMouseTracking(true);
    // Qt then doesn't clear the widget first, so paintEvent has to cover the whole rectangle on
    // both of its ways.
    setAttribute(Qt::WA_OpaquePaintEvent);
    _viewer->Create(nullptr); // its window exists in the process alone: Qt shows what it draws
    _listener = std::make_unique<Listener>(*this);
    _viewer->AddRep(_scene);
    // Outlines and frames of selections are drawn over the last picture, and taken away from it.
    connect(GetTurns(), &QSocketNotifier::activated, this, qOverload<>(&QWidget::update));
}

View::~View()
{
    // The listener goes first, as its destructor still calls the viewer; then the viewer, which
    // shows the scene; the scene last.
    _listener.reset();
    _viewer = {};
    _scene->Destroy();
}

bool View::HasPicture() const
{
    return _listener->HasPicture();
}

QRTGraphicWindow& View::GetWindow() const
{
    return static_cast<QRTGraphicWindow&>(*_viewer->GetSupport());
}

// --- The picture -------------------------------------------------------------------------------------------------------

void View::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    float width, height;
    _viewer->GetGraphicSize(&width, &height);
    const int columns = static_cast<int>(width), rows = static_cast<int>(height);
    QRTRef<QRTPixelImage> picture;
    // Before the first swap nothing is grabbed, and the widget shows the plain window colour.
    if (HasPicture())
        picture = QRTRef<QRTPixelImage>::Take(GetWindow().GrabPixelImage(0, 0, columns, rows, nullptr, 0));
    if (!picture) {
        painter.fillRect(rect(), palette().window());
        return;
    }
    // QImage doesn't copy these pixels, so `picture` has to live until the drawing is done. The
    // row length is given because QImage would otherwise expect rows padded to four bytes: 5
    // columns of 3 bytes are 15, not 16.
    const QImage upsideDown(picture->GetPixelsToRead(), columns, rows, columns * picture->GetbytesPerPixel(),
                            QImage::Format_RGB888);
    // The rows come from the bottom up, and mirrored() turns them over. Drawing into rect() scales
    // pixels to Qt's units: with a ratio of 2, 1600 columns fill a width of 800.
    painter.drawImage(rect(), upsideDown.mirrored());
}

void View::resizeEvent(QResizeEvent*)
{
    const qreal ratio = devicePixelRatioF(); // of the screen's pixels to those of Qt
    // Pixels in a millimetre, with 25.4 mm to the inch: 96 dpi at a ratio of 2 gives 192 / 25.4,
    // about 7.56.
    GetWindow().SetMMInSupportUnit(static_cast<float>(logicalDpiX() * ratio / 25.4));
    _viewer->Resize(static_cast<float>(width() * ratio), static_cast<float>(height() * ratio));
}

// --- The user ----------------------------------------------------------------------------------------------------------

void View::Tell(unsigned message, quint64 held, QPointF place)
{
    // From Qt's units to the library's pixels, the inverse of the scaling in paintEvent: 100
    // becomes 150 at a ratio of 1.5.
    place *= devicePixelRatioF();
    const std::int64_t point = QRTMessage::Pack(static_cast<int>(place.x()), static_cast<int>(place.y()));
    std::int64_t answer = 0;
    QRTMessageLoop::SendMessageTimeout(GetWindow().GetDrawingArea()->GetHandle(), message, held, point, 0, &answer);
    // Asked for even without a swap, since a message may change just the outlines over the last
    // picture.
    update();
}

void View::mousePressEvent(QMouseEvent* event)
{
    Tell(ChooseMessage(event->button(), Message::LeftDown, Message::MiddleDown, Message::RightDown),
         GetHeld(event->buttons(), event->modifiers()), event->pos());
}

void View::mouseReleaseEvent(QMouseEvent* event)
{
    Tell(ChooseMessage(event->button(), Message::LeftUp, Message::MiddleUp, Message::RightUp),
         GetHeld(event->buttons(), event->modifiers()), event->pos());
}

void View::mouseDoubleClickEvent(QMouseEvent* event)
{
    // Qt sends this in place of the second press, so the library gets down, up, double click, up.
    Tell(
        ChooseMessage(event->button(), Message::LeftDoubleClick, Message::MiddleDoubleClick, Message::RightDoubleClick),
        GetHeld(event->buttons(), event->modifiers()), event->pos());
}

void View::mouseMoveEvent(QMouseEvent* event)
{
    Tell(Message::MouseMove, GetHeld(event->buttons(), event->modifiers()), event->pos());
}

void View::wheelEvent(QWheelEvent* event)
{
    // The cast keeps a negative turn as 16 bits: -120 becomes 65416. It goes above the held flags,
    // from bit 16 on, and is widened before the shift so that it can't reach the sign of an int.
    const auto turn = static_cast<std::uint16_t>(event->angleDelta().y());
    Tell(Message::MouseWheel, GetHeld(event->buttons(), event->modifiers()) | quint64{turn} << 16, event->position());
}

void View::leaveEvent(QEvent*)
{
    Tell(Message::MouseLeave, 0, {});
}

void View::focusInEvent(QFocusEvent* event)
{
    GetWindow().GetDrawingArea()->SetFocus(); // of all views this one hears the keys
    QWidget::focusInEvent(event);
}

void View::focusOutEvent(QFocusEvent* event)
{
    // The set is emptied before the loop. Without these releases the library would take a key for
    // held after the focus has gone.
    for (const int key : std::exchange(_heldKeys, {}))
        QRTSendKey(key, false); // another widget will hear that they are released
    QWidget::focusOutEvent(event);
}

void View::keyPressEvent(QKeyEvent* event)
{
    TellKey(*event, true);
    // Return and Escape are for the dialog round the view, too. Only a drag keeps them: Escape breaks that off, and no more.
    event->setAccepted(QApplication::mouseButtons() != Qt::NoButton);
}

void View::keyReleaseEvent(QKeyEvent* event)
{
    TellKey(*event, false);
}

void View::TellKey(const QKeyEvent& event, bool isDown)
{
    // A repeated press is sent again, but stands in the set once, so one release clears it.
    if (const int key = GetKey(event.key())) {
        QRTSendKey(key, isDown);
        if (isDown)
            _heldKeys.insert(key);
        else
            _heldKeys.remove(key);
    }
    // Text is sent per UTF-16 unit: a character beyond 16 bits arrives as two messages. Releases
    // send none.
    if (isDown)
        for (const QChar character : event.text())
            QRTMessageLoop::PostMessage(GetWindow().GetDrawingArea()->GetHandle(), Message::Character,
                                        character.unicode(), 0);
}
