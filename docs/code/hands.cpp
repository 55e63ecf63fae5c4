/*
 * Places three blocks in a row, then plays the mouse and the keyboard on a window in memory and
 * checks what comes of it: a pick, a click, a drag that Escape breaks off, and a selection by
 * rectangle. The small command classes receive the notifications and keep or apply what they say.
 * The steps share one viewer and its parts and run in a fixed order, so each listener is detached
 * before the next step begins. The picture at the end shows the highlights that are left.
 */
#include "foundation/QRTRepPath.h"
#include "input/QRTKeybdEvent.h"
#include "page.h"
#include "part/solids.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRT3DManipulator.h"
#include "viewers/QRTIndicator.h"
#include "viewers/QRTMultiSel.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTTestInput.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace {

// A failure ends the process with status 1, so the code after a call may rely on what was checked.
void Expect(bool isTrue, const char* what)
{
    if (isTrue)
        return;
    std::fprintf(stderr, "hands: %s\n", what);
    std::exit(1);
}

// [clicks]
class Clicks : public QRTCommand
{
public:
    QRTCommand* clicked = nullptr; // its GetName() is the one that it got below
    // Stays -1 until a click arrives, which tells no click from a click on face 0.
    int face = -1;
    QRTMathPointf place;

private:
    int AnalyseNotification(QRTCommand* sender, QRTNotification* told) override
    {
        // Other notifications are answered in the same way but leave the fields alone. The cast
        // below depends on this test.
        if (!told->IsAKindOf(QRTManipulator::GetQRTActivate()))
            return 1;
        const QRTPickPath& hit = *static_cast<QRTVueNotification*>(told)->GetPickPath();
        clicked = sender;
        face = hit.GetCurrentSubElement(); // its number in the body
        place = hit.GetGlobalIntersection();
        return 1;
    }
};
// [end]

// [moves]
/// A part that the hand moves. Escape puts it back.
class Moved : public QRTCommand
{
public:
    // Being the father of the manipulator, this object gets its notifications in
    // AnalyseNotification. It keeps references to the viewer and the part, so both must outlive
    // it.
    Moved(QRTVizViewer& viewer, QRT3DBagRep& part)
        : _viewer(viewer),
          _part(part),
          _hand(new QRT3DManipulator(this, "Part", &part, QRT3DManipulator::InPlane, QRT3DManipulator::AroundPoint))
    {
        // A part without a matrix leaves _place as it was constructed.
        if (part.GetMatrix())
            _place = *part.GetMatrix();
        AddCallback(viewer.GetSupport(), QRTGraphicWindow::KEYBD_EVENT(), &Moved::OnKey);
    }
    // The manipulator has this object as its father, so it must not stay behind.
    ~Moved() override { _hand->Destroy(); }

private:
    int AnalyseNotification(QRTCommand*, QRTNotification* told) override
    {
        if (told->IsAKindOf(QRTManipulator::GetQRTBeginManipulate())) {
            // Kept for Escape. A drag that was broken off earlier no longer matters, so the flag
            // is cleared here as well.
            _start = _place;
            _isBrokenOff = false;
        } else if (told->IsAKindOf(QRTManipulator::GetQRTManipulate()) && !_isBrokenOff) {
            auto& step = *static_cast<QRTVueNotification*>(told)->GetDataNotification();
            // Each notification brings a step, not the way since the start, so the steps add up in
            // _place. A matrix stands to the left of the point it moves, so the step on the right
            // acts first, in the part's own axes.
            Put(_place * QRT4x4Matrix(static_cast<QRTTransformationNotification&>(step).GetTransformation()));
        }
        return 1;
    }
    void OnKey(const char*, void*, QRTNotification* event, void*, int)
    {
        if (static_cast<QRTKeybdEvent*>(event)->GetCode() != QRTKeybdEvent::Escape)
            return;
        _isBrokenOff = true; // until the next drag begins
        Put(_start);
    }
    // Each change of place after construction goes through here, which keeps _place equal to the
    // matrix of the part and the picture up to date.
    void Put(const QRT4x4Matrix& place)
    {
        _part.SetMatrix(_place = place);
        _viewer.Draw();
    }

    QRTVizViewer& _viewer;
    QRT3DBagRep& _part;
    QRT3DManipulator* const _hand;
    QRT4x4Matrix _place, _start;
    // While set, further steps of the same drag are ignored, although the button is still down.
    bool _isBrokenOff = false;
};
// [end]

// [rectangle]
/// Hears which parts the user frames.
class Selection : public QRTCommand
{
public:
    explicit Selection(QRTVizViewer& viewer) : _viewer(viewer)
    {
        // The viewer now reports to this object. Whoever ends the selection has to give the viewer
        // another father, or null, first.
        viewer.SetFather(this);
        viewer.GetDefaultBackgroundIndicator()->SetMultiSelBehavior(2); // whatever the rectangle touches
    }

private:
    int AnalyseNotification(QRTCommand*, QRTNotification* told) override
    {
        if (!told->IsAKindOf(QRTMultiSel::MetaObject()))
            return 1;
        auto* const event = static_cast<QRTVueNotification*>(told)->GetDataNotification();
        for (QRTPickPath* const hit : *static_cast<QRTMultiSelEvent*>(event)->GetContainedObject().GetPickPathList())
            if (QRTRep* const part = (*hit)[1]) // below the scene, which is hit[0]
                part->SetHighlightMode(1, 0);
        // Drawn once, after the whole list has been marked.
        _viewer.Draw();
        return 1;
    }

    QRTVizViewer& _viewer;
};
// [end]

// [face]
/// The face that was hit looks selected until this rep is removed by RemoveRepFromHighlight, and destroyed.
QRT3DRep* SelectFace(QRTVizViewer& viewer, const QRTPickPath& hit)
{
    auto* const path = new QRTRepPath(hit); // the way down to the body, and the number of the face
    path->SetPSOFaceZ(1);
    auto* const face = new QRTVizBasePathElementRep(path, 0);
    path->Release(); // the rep shares it
    face->SetHighlightMode(1, 0);
    // The face goes to the highlights of the viewpoint and not into the scene, so the part itself
    // isn't marked. The rectangle check in ShowHands can therefore still tell whether it was
    // selected.
    viewer.GetMain3DViewpoint()->AddRepForHighlight(face);
    viewer.Draw();
    return face;
}
// [end]

} // namespace

void ShowHands(Page& page)
{
    auto* const scene = new QRT3DBagRep;
    // The square is 40 wide around the axis and 30 high, so (0, 0, 30) is the middle of the top.
    // The points given to getPixel below rely on this.
    QRT3DRep* const body = MakeBody(Extrude({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, 30), {90, 140, 190});
    QRT3DBagRep* parts[3];
    for (int i = 0; i < 3; ++i) {
        parts[i] = new QRT3DBagRep;
        // The bags stand at x = 0, 60 and 120, which leaves gaps of 20 between the blocks.
        parts[i]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(60.f * i, 0, 0)));
        // One body hangs under three bags, so the body can't tell which block was hit. The bag
        // can, and that is why the code below looks at hit[1].
        parts[i]->AddChild(*body);
        scene->AddChild(*parts[i]);
    }
    page.Show(scene, 1.5f);
    QRTViz3DWebViewer* const viewer = page.viewer.Get();
    viewer->Create(nullptr); // a window that exists in the process alone
    auto& window = static_cast<QRTGraphicWindow&>(*viewer->GetSupport());
    window.Draw();
    QRTTestInput user(*window.GetDrawingArea());
    // Goes through the camera as it stands at the time of the call, so the mouse finds the blocks
    // whatever Reframe and the zoom have chosen.
    const auto getPixel = [&](const QRTMathPointf& point) {
        float width, height;
        viewer->GetGraphicSize(&width, &height);
        QRTMathPoint2Df pixel;
        viewer->GetMain3DViewpoint()->ComputePixelFromModel(point, pixel, width, height, viewer->GetMMInSupportUnit(),
                                                            1);
        return pixel;
    };

    const QRTMathPoint2Df middle = getPixel({60, 0, 30});
    const float x = middle.x, y = middle.y;
    // [measure]
    QRTPickPathList hits;
    viewer->Pick(QRTPickWithoutBackground, x, y, 0.01f, 0.01f, hits); // pixels from the upper left corner
    if (hits.GetPathCount() > 0) {
        const QRTPickPath& hit = *(*hits.GetPickPathList())[0]; // the one that is seen
        const QRTMathPointf place = hit.GetGlobalIntersection();
        const QRTRep* const part = hit[1]; // below the scene, which is hit[0]
        std::printf("%u is hit at %.1f, %.1f, %.1f\n", part->GetGeometricModelId(), place.x, place.y, place.z);
    }
    // [end]
    Expect(hits.GetPathCount() > 0 && (*(*hits.GetPickPathList())[0])[1] == parts[1], "a pick finds the part");
    // Reads the first path without a test, which holds because Expect has ended the process if
    // there was none.
    QRT3DRep* const face = SelectFace(*viewer, *(*hits.GetPickPathList())[0]);

    {
        // [hand]
        Clicks clicks;
        auto* const hand = new QRTManipulator(&clicks, "Left block", parts[0]); // a bag: each place has its own
        // [end]
        const QRTMathPoint2Df left = getPixel({0, 0, 30});
        user.Move(static_cast<int>(left.x), static_cast<int>(left.y));
        user.Click();
        Expect(clicks.clicked == hand, "a click names the part");
        Expect(clicks.face >= 0 && std::abs(clicks.place.z - 30) < 1e-3f, "it tells which face was hit, and where");
        user.Wait(1000);
        // It has clicks as its father, so it goes before clicks leaves the scope.
        hand->Destroy();
    }
    {
        Moved moved(*viewer, *parts[2]);
        const QRTMathPoint2Df right = getPixel({120, 0, 30});
        user.Move(static_cast<int>(right.x), static_cast<int>(right.y));
        user.Press(1);
        user.Move(static_cast<int>(right.x) + 40, static_cast<int>(right.y) + 20);
        // Follows the origin of the part through its present matrix. Within 0.001 of (120, 0, 0)
        // it counts as being back.
        const auto isAtStart = [&] {
            return (*parts[2]->GetMatrix() * QRTMathPointf(0, 0, 0)).DistanceTo({120, 0, 0}) < 1e-3f;
        };
        Expect(!isAtStart(), "the part follows the hand");
        user.KeyDown(QRTKey::Escape);
        user.KeyUp(QRTKey::Escape);
        // The button is still down, so this would drag the part away again if Moved didn't ignore
        // the rest of the drag.
        user.Move(static_cast<int>(right.x) + 60, static_cast<int>(right.y) + 20);
        Expect(isAtStart(), "Escape puts it back");
        user.Release(1);
    }
    {
        Selection selection(*viewer);
        user.Wait(1000);
        // From 5, 5 to 595, 395 the rectangle covers nearly the whole view of 600 by 400, and so
        // touches the three blocks.
        user.Move(5, 5);
        user.Press(1);
        user.Move(300, 200);
        user.Move(595, 395);
        user.Release(1);
        // The selection ends with this block, and the viewer must not go on reporting to it.
        viewer->SetFather(nullptr);
        for (const QRTRep* const part : parts)
            Expect(part->GetGraphicAttributeSet().IsHighlighted(), "the rectangle selects all");
        // The picture is to show one block selected as a whole, the right one, and on the middle
        // block just the face from SelectFace.
        parts[0]->SetHighlightMode(0, 0);
        parts[1]->SetHighlightMode(0, 0);
    }
    page.Save("hands.png");
    // Taken from the viewpoint before it is destroyed, so that no highlight refers to a dead rep.
    // The blocks themselves belong to the page.
    viewer->GetMain3DViewpoint()->RemoveRepFromHighlight(face);
    viewer->GetMain3DViewpoint()->EndRemoveRepsFromHighlight();
    face->Destroy();
}
