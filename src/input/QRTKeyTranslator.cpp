/*
 * Turns the raw presses, moves, releases and time ticks of a window into calls to one
 * QRTLongMouseListener. Each feeding method first copies its event into a public member, then
 * feeds the matching state event to the inherited machine. The transition that answers performs an
 * action, and a Teller passes this on to the listener, which can read the copies during the call.
 * Which action belongs to which event is decided by the table in Parts.
 */
#include "input/QRTKeyTranslator.h"

#include "input/QRTLongMouseListener.h"

#include <array>
#include <deque>

namespace {

/// Tells the translator's listener of one action.
class Teller : public QRTStateActionListener
{
public:
    using Call = void (QRTLongMouseListener::*)();

    Teller(const QRTKeyTranslator& translator, Call call) : _translator(translator), _call(call) {}
    void ActionPerformed(QRTStateAction*) override
    {
        // Looked up at each action, so the listener may be set after construction. While there is
        // none, the states still advance.
        if (QRTLongMouseListener* const listener = _translator.GetLongMouseListener())
            (listener->*_call)();
    }

private:
    const QRTKeyTranslator& _translator;
    const Call _call;
};

} // namespace

// The states point to the transitions and these point back, so the parts are built in place and
// must not move. States have to stand before the table, since each row registers itself with its
// `from` state.
struct QRTKeyTranslator::Parts
{
    QRTState neutral{"Neutre"}, held{"PreButtonDown"}, longDown{"LongButtonDown"}, down{"ButtonDown"},
        clicked{"PreDoubleClick"}, doubleClicked{"DoubleClick"}, twoDown{"TwoButtonDown"};
    // A transition performs only one action, so these states add a second one and are left at
    // once. A short click goes from held through releasing to clicked: the release tells
    // ButtonPressed, then `afterReleasing` tells ButtonReleased.
    QRTRelaxationState releasing{"UnCliking"}, dragging{"PreDragging"}, secondDown{"TwoButtonDown"};

    // Transitions are matched by these names, so the five must differ.
    QRTStateEvent click{"Click"}, move{"Move"}, unclick{"Unclick"}, time{"Time"}, doubleClick{"DoubleClick"};

    QRTStateAction tellPress{"Click"}, tellRelease{"unclick"}, tellMove{"move"}, tellLongPress{"longclick"},
        tellLongRelease{"LongUnclick"}, tellDoubleClick{"DoubleClick"}, tellPreviousPress{"OldCLick"},
        tellLongMove{"LongMove"};

    // clang-format off
    std::array<QRTStateTransition, 19> transitions = {{
        // from          event          action              to
        {neutral,        &click,        nullptr,            &held},
        {held,           &time,         &tellLongPress,     &longDown},
        {longDown,       &move,         &tellLongMove,      &longDown},
        {clicked,        &click,        &tellDoubleClick,   &doubleClicked},
        {neutral,        &doubleClick,  &tellDoubleClick,   &doubleClicked},
        {longDown,       &unclick,      &tellLongRelease,   &neutral},
        {clicked,        &move,         &tellMove,          &neutral},
        {held,           &move,         &tellPress,         &dragging},
        {down,           &move,         &tellMove,          &down},
        {down,           &unclick,      &tellRelease,       &neutral},
        {held,           &unclick,      &tellPress,         &releasing},
        {neutral,        &move,         &tellMove,          &neutral},
        {clicked,        &time,         nullptr,            &neutral},
        {doubleClicked,  &unclick,      &tellRelease,       &neutral},
        {doubleClicked,  &move,         &tellMove,          &down},
        {held,           &click,        &tellPreviousPress, &secondDown},
        {down,           &click,        &tellPress,         &twoDown},
        {twoDown,        &unclick,      &tellRelease,       &down},
        {twoDown,        &move,         &tellMove,          &twoDown},
    }};
    QRTStateTransition // of the states that are passed through
        afterDragging{nullptr, &tellMove,    &down},
        afterReleasing{nullptr, &tellRelease, &clicked},
        afterSecondDown{nullptr, &tellPress,  &twoDown};
    // clang-format on

    std::deque<Teller> tellers;

    Parts()
    {
        dragging.SetTransition(&afterDragging);
        releasing.SetTransition(&afterReleasing);
        secondDown.SetTransition(&afterSecondDown);
    }

    // Must run only once: another run would add new tellers, and the listener would hear each
    // action twice.
    void Tell(const QRTKeyTranslator& translator)
    {
        const struct
        {
            QRTStateAction& action;
            Teller::Call call;
        } calls[] = {
            {tellPress, &QRTLongMouseListener::ButtonPressed},
            {tellPreviousPress, &QRTLongMouseListener::PreviousButtonPressed},
            {tellMove, &QRTLongMouseListener::MouseMoved},
            {tellRelease, &QRTLongMouseListener::ButtonReleased},
            {tellDoubleClick, &QRTLongMouseListener::DoubleClicked},
            {tellLongPress, &QRTLongMouseListener::LongButtonPressed},
            {tellLongMove, &QRTLongMouseListener::LongMouseMoved},
            {tellLongRelease, &QRTLongMouseListener::LongButtonReleased},
        };
        // A deque leaves its elements in place when it grows at the end, so the pointers that the
        // actions hold stay valid.
        for (const auto& [action, call] : calls)
            action.AddActionListener(&tellers.emplace_back(translator, call));
    }
};

QRTKeyTranslator::QRTKeyTranslator() : QRTKeyTranslator(std::make_unique<Parts>()) {}

// The base class needs the address of `neutral` before `_parts` exists, hence the parameter. Bases
// are initialized first, so the address is taken before the move.
QRTKeyTranslator::QRTKeyTranslator(std::unique_ptr<Parts> parts)
    : QRTStateMachine(&parts->neutral), _parts(std::move(parts))
{
    _parts->Tell(*this);
}

QRTKeyTranslator::~QRTKeyTranslator() = default;

// A null event leaves the copies as they are but still feeds the machine.
void QRTKeyTranslator::Click(const QRTPressEvent* event)
{
    if (event) {
        // A second press while the first is held back tells PreviousButtonPressed, then
        // ButtonPressed, so the older event must be saved before it is overwritten.
        previousPress = press;
        press = *event;
        static_cast<QRTButtonEvent&>(doubleClick) = *event; // it may turn out to be one
    }
    *this << _parts->click;
}

void QRTKeyTranslator::Unclick(const QRTReleaseEvent* event)
{
    if (event)
        release = *event;
    *this << _parts->unclick;
}

// In held, the first move tells ButtonPressed and then MouseMoved, so a drag starts with its
// delayed press.
void QRTKeyTranslator::Move(const QRTMotionEvent* event)
{
    if (event)
        motion = *event;
    *this << _parts->move;
}

void QRTKeyTranslator::DoubleClick(const QRTDoubleClick* event)
{
    if (event)
        doubleClick = *event;
    *this << _parts->doubleClick;
}

// Held becomes a long press, and clicked stops waiting for a second click. Other states drop the
// tick, so repeating it changes nothing.
void QRTKeyTranslator::Time()
{
    *this << _parts->time;
}
