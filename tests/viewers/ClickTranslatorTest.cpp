// What a user's raw clicks become, and which keys a pattern fits.
#include "input/QRTKeyTranslator.h"
#include "input/QRTKeybdEvent.h"
#include "input/QRTLongMouseListener.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Feeds a QRTKeyTranslator presses, releases, motions and expired times one by one, and compares
// what a listener hears and the final state with a table. The listener registers itself when it is
// made and, in each callback for a short action, reads the button from the translator's current
// event. It keeps a reference, so the translator must be made first and end last. The second test
// needs no translator: it matches key patterns against events with the & operator, from either
// side.
class Listener : public QRTLongMouseListener
{
public:
    explicit Listener(QRTKeyTranslator& translator) : _translator(translator) { translator.AddLongMouseListener(this); }

    void ButtonPressed() override { Note("press", _translator.press.button); }
    // Writes the same word as ButtonPressed but takes the button from previousPress, so the text
    // does not show which of the two callbacks told of a press.
    void PreviousButtonPressed() override { Note("press", _translator.previousPress.button); }
    void MouseMoved() override { Note("move", _translator.motion.buttons); }
    void ButtonReleased() override { Note("release", _translator.release.button); }
    void DoubleClicked() override { Note("double", _translator.doubleClick.button); }
    // The long actions pass no button, so their words stand alone in the text.
    void LongButtonPressed() override { Note("long press"); }
    void LongMouseMoved() override { Note("long move"); }
    void LongButtonReleased() override { Note("long release"); }

    std::string heard;

private:
    void Note(const char* what, int detail = 0)
    {
        // A detail of 0 is left out. After "press 1", a release of button 1 makes it "press 1,
        // release 1".
        heard += (heard.empty() ? "" : ", ") + std::string(what) + (detail ? " " + std::to_string(detail) : "");
    }
    const QRTKeyTranslator& _translator;
};

} // namespace

TEST(ClickTranslator, TellsWhatThePressBegins)
{
    // P press, R release, M move, T the time is over, D a double click, 2 and 3 the other buttons
    const struct
    {
        const char* what;
        // One character for each step. In the last row the T and R at the start do nothing, P and
        // T make the long press, and the steps after it are not heard.
        const char* fed;
        const char* heard;
        const char* state;
    } cases[] = {
        {"a press is held back", "P", "", "PreButtonDown"},
        {"a click", "PR", "press 1, release 1", "PreDoubleClick"},
        {"and its end", "PRT", "press 1, release 1", "Neutre"},
        {"a second click", "PRPR", "press 1, release 1, double 1, release 1", "Neutre"},
        {"a move after a click", "PRM", "press 1, release 1, move 1", "Neutre"},
        {"a drag", "PMMR", "press 1, move 1, move 1, release 1", "Neutre"},
        {"a long press", "PTTMMR", "long press, long move, long move, long release", "Neutre"},
        {"two buttons at once", "P3R", "press 1, press 3, release 1", "ButtonDown"},
        {"a second one during a drag", "PM2MR", "press 1, move 1, press 2, move 1, release 1", "ButtonDown"},
        {"a double click of the window", "DR", "double 1, release 1", "Neutre"},
        {"what nobody expects", "TRPTPDT", "long press", "LongButtonDown"},
    };
    for (const auto& [what, fed, heard, state] : cases) {
        QRTKeyTranslator translator;
        Listener listener(translator);
        for (const char* step = fed; *step; ++step) {
            QRTPressEvent press;
            // A digit is its own button, so '3' - '0' gives 3. For the letters R, M, T and D the
            // value is not used.
            press.button = *step == 'P' ? 1 : *step - '0';
            QRTReleaseEvent release;
            // Releases are of button 1 in every row, which is why "P3R" ends in ButtonDown: button
            // 3 is still held.
            release.button = 1;
            QRTMotionEvent motion;
            motion.buttons = 1;
            QRTDoubleClick doubleClick;
            doubleClick.button = 1;
            if (*step == 'R')
                translator.Unclick(&release);
            else if (*step == 'M')
                translator.Move(&motion);
            else if (*step == 'T')
                translator.Time();
            else if (*step == 'D')
                translator.DoubleClick(&doubleClick);
            else
                translator.Click(&press);
        }
        EXPECT_EQ(listener.heard, heard) << what;
        // Time is called by hand, so the state depends on the steps alone and not on the speed of
        // the machine.
        EXPECT_STREQ(translator.GetCurrentState()->GetName(), state) << what;
    }
}

TEST(KeyPatterns, FitEvents)
{
    constexpr unsigned Up = 0x800000, Control = QRTKeybdEvent::Control, Shift = QRTKeybdEvent::Shift;
    char letter[] = "Q";
    const QRTKeybdEvent arrow(QRTKeyIsDown, 38, Control, 1000), character(QRTKeyIsDown, 'Q', 0, 1000);
    const struct
    {
        const char* what;
        // Key or text, modifiers that must be held, kind of event, modifiers that must not be
        // held. Modifiers named in neither place do not matter: the first row fits the arrow
        // although Control is down.
        QRTKeybdEvent pattern;
        bool fitsArrow, fitsCharacter;
    } cases[] = {
        {"a named key", QRTKeybdEvent(Up, 0u, QRTKeyIsDown, 0u), true, false},
        {"released", QRTKeybdEvent(Up, 0u, QRTKeyIsUp, 0u), false, false},
        {"with Control", QRTKeybdEvent(Up, Control, QRTKeyIsDown, 0u), true, false},
        {"with Shift too", QRTKeybdEvent(Up, Control | Shift, QRTKeyIsDown, 0u), false, false},
        {"without Control", QRTKeybdEvent(Up, 0u, QRTKeyIsDown, Control), false, false},
        {"a text", QRTKeybdEvent(letter, 0u, QRTKeyIsDown, 0u), false, true},
        {"any key", QRTKeybdEvent(0u, 0u, QRTKeyIsDown, 0u), true, true},
        {"another event", character, false, false},
    };
    for (const auto& [what, pattern, fitsArrow, fitsCharacter] : cases) {
        // Pattern and event may stand on either side. Two events do not fit, though: the last row
        // compares character even with itself and expects false.
        EXPECT_EQ(pattern & arrow, fitsArrow) << what;
        EXPECT_EQ(character & pattern, fitsCharacter) << what;
    }
}
