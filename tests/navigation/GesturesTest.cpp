// Which handler of an editor runs when, and what cursor and status bar show meanwhile.

#include "Hand.h"

#include "system/QRTRef.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewers/QRTVizStatusBarHandler.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

namespace {

/// Writes down what is called. Each action has a letter.
class Diary : public QRTViewpointEditor
{
public:
    // Fills the table of actions from the letters in offered. A place whose letter is missing
    // isn't touched here, which is how a case tests what the editor does without that action.
    Diary(QRTViewpoint* viewpoint, const std::string& offered) : QRTViewpointEditor("Diary", viewpoint)
    {
        Offer(offered, 'c', ClickAction, &Diary::Start<'c'>, &Diary::Drive<'c'>, &Diary::Stop<'c'>, CenterMessage);
        Offer(offered, 'd', DragAction, &Diary::Start<'d'>, &Diary::Drive<'d'>, &Diary::Stop<'d'>, PanMessage);
        Offer(offered, '2', SecondClickAction, &Diary::Start<'2'>, &Diary::Drive<'2'>, &Diary::Stop<'2'>, FlyMessage);
        Offer(offered, 't', TwoButtonDragAction, &Diary::Start<'t'>, &Diary::Drive<'t'>, &Diary::Stop<'t'>,
              TurnMessage);
        Offer(offered, 'a', AlternateDragAction, &Diary::Start<'a'>, &Diary::Drive<'a'>, &Diary::Stop<'a'>,
              ZoomMessage);
        Offer(offered, 'C', ControlClickAction, &Diary::Start<'C'>, &Diary::Drive<'C'>, &Diary::Stop<'C'>,
              StepBackMessage);
        Offer(offered, 's', ShiftDragAction, &Diary::Start<'s'>, &Diary::Drive<'s'>, &Diary::Stop<'s'>, PlaceMessage);
    }

    // Grows over the whole life of the diary, in the order of the calls: "+d" for a start, "d" for
    // a drive, "-d" for a stop, "k" for a key.
    std::string text;

private:
    // A handler isn't told which action it serves, so each letter gets its own instance of the
    // three templates and the letter is part of the function.
    template <char Action>
    void Start(QRTMouseEvent&)
    {
        text += std::string("+") + Action;
    }
    template <char Action>
    void Drive(QRTMouseEvent&)
    {
        text += Action;
    }
    template <char Action>
    void Stop(QRTMouseEvent&)
    {
        text += std::string("-") + Action;
    }
    // All actions share this one, so a "k" doesn't name its action; its place in the text does, as
    // in "+dk-d".
    void Key(QRTKeyboardEvent&) { text += 'k'; }
    void Offer(const std::string& offered, char letter, ActionPlace place, void (Diary::*start)(QRTMouseEvent&),
               void (Diary::*drive)(QRTMouseEvent&), void (Diary::*stop)(QRTMouseEvent&), int message)
    {
        // The table holds pointers to members of the base class. The casts hold because the object
        // they are called on is a Diary. The cursor is 100 plus the place, so each action shows
        // another one and a test can tell from the number which action is running.
        if (offered.find(letter) != std::string::npos)
            _actions[place] = {static_cast<MouseHandler>(start),
                               static_cast<MouseHandler>(drive),
                               static_cast<KeyHandler>(&Diary::Key),
                               static_cast<MouseHandler>(stop),
                               message,
                               static_cast<QRTVizCursor::QRTVizStyle>(100 + place)};
    }
};

// Keeps each text in order, so that a test sees the ones in between and not just the last.
struct StatusBar : QRTVizStatusBarHandler
{
    // The characters belong to temporaries that end with this statement, so the vector keeps a
    // string of its own.
    void SetStatusBarText(QRTUnicodeString text) override { texts.push_back(text.ConvertToString().ConvertToChar()); }
    std::vector<std::string> texts;
};

struct Cursor : QRTVizCursor
{
    // Hands back the style shown until now, as a caller needs it to restore the cursor later.
    QRTVizStyle ChangeCursor(QRTVizStyle style) override { return std::exchange(shown, style); }
    QRTVizStyle shown = Arrow;
};

class Gestures : public testing::Test
{
protected:
    Gestures()
    {
        // Comes before the viewer is made, here as in the other tests.
        GivePlainWindowsToViewers();
        viewer = QRTRef<QRTVizViewer>::Take(new QRTViz3DViewer("Gestures", 400, 300));
    }

    QRTRef<QRTVizViewer> viewer;
};

} // namespace

/// Script: p press, P with Control, S with Shift, m move, b second button down, u up, k an arrow key, r release.
TEST_F(Gestures, BringTheirActions)
{
    struct Case
    {
        // The letters in offered are those of the diary; diary is the whole text expected after
        // the script. In "pmmr" with "cd" the first motion both starts and drives the drag, the
        // second drives it, and the release stops it: "+d", "d", "d", "-d".
        const char *what, *offered, *script, *diary;
    } cases[] = {
        {"a click runs at the release", "cd", "pr", "+c"},
        {"a motion makes it a drag", "cd", "pmmr", "+ddd-d"},
        {"without a click the drag begins at once", "d", "pmr", "+dd-d"},
        {"nothing is offered", "", "pmbur", ""},
        {"a key begins the drag too", "cd", "pkr", "+dk-d"},
        {"a click waits in vain for a key without a drag", "c", "pkr", "+c"},
        {"both buttons, then one", "dta", "pbmumr", "+d-d+tt-t+aa-a"},
        {"both buttons without an alternate", "dt", "pbmumr", "+d-d+ttt-t"},
        {"second click alone", "d2a", "pbumr", "+d-d+2+aa-a"},
        {"second button: a motion drags", "d2ta", "pbmmur", "+d-d+tt-t+a-a"},
        {"second button: no motion clicks", "d2ta", "pbumr", "+d-d+2a-a"},
        {"a second click during the alternate drag", "d2ta", "pbubumr", "+d-d+2-a+2a-a"},
        {"Control click", "cdaC", "Pr", "+C"},
        {"Control click that moves", "cdaC", "Pmmr", "+aa-a"},
        {"Control click that moves, without a drag", "cC", "Pmmr", ""},
        {"Control drag", "cda", "Pmr", "+aa-a"},
        {"Control drag with what there is", "cdt", "Pmr", "+tt-t"},
        {"Shift drag", "cds", "Smr", "+ss-s"},
        {"Shift without an action", "cd", "Smr", "+dd-d"},
    };
    for (const Case& c : cases) {
        // A new editor for each case, so no text or half-finished gesture is carried over. The
        // viewer and its viewpoint are shared by all cases.
        const auto editor = QRTRef<Diary>::Take(new Diary(viewer->GetMainViewpoint(), c.offered));
        Hand hand(*editor, *viewer);
        float x = 0;
        for (const char step : std::string(c.script)) {
            switch (step) {
            case 'p':
                hand.Press(x, 0);
                break;
            case 'P':
                hand.Press(x, 0, QRTMouseEvent::Control);
                break;
            case 'S':
                hand.Press(x, 0, QRTMouseEvent::Shift);
                break;
            case 'm':
                hand.Move(++x, 0);
                break;
            // Each m goes one pixel on, so it is a real motion. The events for b and u come from
            // the same place as the one before, which is how the editor can tell a click of the
            // second button from a drag.
            case 'b':
                hand.HoldSecond(true);
                break;
            case 'u':
                hand.HoldSecond(false);
                break;
            case 'k':
                hand.Key(QRTDeviceKey::Left);
                break;
            case 'r':
                hand.Release();
                break;
            }
        }
        // Comparing the whole text also finds calls that are too many or in the wrong order.
        EXPECT_EQ(editor->text, c.diary) << c.what;
        // The handlers of the diary move nothing, so an animation could only come from the editor
        // itself.
        EXPECT_FALSE(viewer->GetMainViewpoint()->IsAnimated()) << c.what;
    }
}

TEST_F(Gestures, ShowTheirCursorAndWhatComesNext)
{
    StatusBar statusBar;
    Cursor cursor;
    // The viewer outlives this test body, while both handlers are locals. They are therefore taken
    // off again at the end.
    viewer->SetStatusBarHandler(&statusBar);
    viewer->SetCursorHandler(&cursor);
    const auto editor = QRTRef<Diary>::Take(new Diary(viewer->GetMainViewpoint(), "cdta"));
    Hand hand(*editor, *viewer);
    hand.Press(0, 0);
    // With a click on offer, the press shows the cursor of the click, whose place is 0.
    EXPECT_EQ(cursor.shown, 100);
    hand.Move(1, 0);
    // The motion has made it a drag, whose place is 1, and the cursor changes with it.
    EXPECT_EQ(cursor.shown, 101);
    hand.Release();
    EXPECT_EQ(cursor.shown, QRTVizCursor::Arrow);
    // Three texts and no more: one at the press, one when the drag begins, and an empty one at the
    // release. The second no longer offers the click, as a motion has ruled it out.
    EXPECT_EQ(statusBar.texts,
              (std::vector<std::string>{"Let go to centre this point.  Drag to pan.  Hold a second button and drag to "
                                        "turn.  Click a second button, then drag to zoom.",
                                        "Drag to pan.  Hold a second button and drag to turn.  Click a second button, "
                                        "then drag to zoom.  ",
                                        ""}));
    // A number instead of a message is shown as a speed with two decimals.
    editor->SetMessage(1.5f);
    EXPECT_EQ(statusBar.texts.back(), "Speed: 1.50");
    viewer->SetStatusBarHandler(nullptr);
    viewer->SetCursorHandler(nullptr);
}
