#pragma once

#include "devices3d/QRTSpaceDevice.h"
#include "foundation/QRTRepWeakRef.h"
#include "frames/QRTVizDuration.h"
#include "input/QRTIncrementEvent.h"
#include "input/QRTKeyboardEvent.h"
#include "input/QRTMouseEvent.h"
#include "input/QRTViewerEvent.h"
#include "picking/QRTPickPath.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/QRTKeyboardDevice.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewpointHistory.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"
#include "viewpoints/ViewpointAnimation.h"
#include "viewpoints/WindowFit.h"

#include <map>

class QRT2DCustomRep;

/// What a viewer owns and remembers; only its own sources see it.
struct QRTVizViewer::State
{
    /// A device that hears the user, the event that it fills, and the one in which it tells of both.
    template <class Device, class Event>
    struct Listener
    {
        template <class... Others>
        void Make(QRTVizViewer* viewer, Others... others)
        {
            event = QRTMake<Event>();
            viewerEvent = QRTMake<QRTViewerEvent>(event.Get());
            device = QRTMake<Device>(viewer, viewerEvent.Get(), others...);
        }

        QRTRef<Event> event;
        QRTRef<QRTViewerEvent> viewerEvent;
        QRTRef<Device> device;
    };

    struct Views
    {
        void NotePicture() ///< it shows all views as they are
        {
            for (auto& [viewpoint, history] : history3D)
                history.NotePicture();
            history2D.NotePicture();
        }

        QRTRef<QRT2DViewpoint> overlay;           // what is drawn over the scenes
        QRTViewpoint* main = nullptr;             // the one that the user moves
        QRTList<VP_token> tokens;                 // of each that is shown; its reference is the token's
        QRT2DViewpointEditor* editor2D = nullptr; // of the main viewpoint
        QRT3DViewpointEditor* editor3D = nullptr;
        std::map<const QRTViewpoint*, QRTInternal::ViewpointHistory<QRT3DViewpoint>> history3D; // of each main one
        QRTInternal::ViewpointHistory<QRT2DViewpoint> history2D;
        unsigned directPictures = 0; // of the window, when the history last changed
    };

    /// Whoever is asked where nothing lies under the cursor.
    struct Indicators
    {
        QRTIndicator *own2D = nullptr, *own3D = nullptr; // ended by the viewer
        QRTIndicator *current2D = nullptr, *current3D = nullptr;
        QRTIndicator *background = nullptr, *foreground = nullptr;
    };

    struct Animations
    {
        QRTInternal::ViewpointAnimation* GetFlight(bool is3D) const ///< null: none is under way
        {
            const QRTRef<QRTVisuAnimationWeakRef>& last = is3D ? ofCamera : ofSheet;
            return last ? static_cast<QRTInternal::ViewpointAnimation*>(last->GetComponent()) : nullptr;
        }

        QRTRef<QRTVisuAnimationWeakRef> ofCamera, ofSheet; // the last ones
        int subscription = 0;                              // to the frames, while anything moves
        int timeOut = 0;                                   // until the next one wakes up
    };

    struct Drawing
    {
        bool isLocked = false;
        bool isOpen = false; // between BeginDrawElement and EndDrawElement
        float lastDuration = 1000;
        std::unique_ptr<QRTVizDuration> duration; // of the last frame, with its parts
    };

    struct Background : QRTInternal::WindowFit // its colours reach from edge to edge
    {
        void Place(QRTViewpoint& view, float width, float height, float scale) const override;

        QRTMathPoint2Df window; // for which they were made
        float savedColour[3];
        int isGraduated = 0, style = 0;
        QRTRef<QRT2DViewpoint> viewpoint; // null: none was wanted yet
        QRT2DBagRep* bag = nullptr;
        QRT2DCustomRep* rep = nullptr;
    };

    struct Quality
    {
        float sag;  // how far lines may lie beside curves, in pixels
        int pixels; // what is smaller isn't drawn
    };

    struct Looks
    {
        QRT3DLightSourceRep* lights[2] = {};
        int outlineMode = 0, isFullScreen = 0;
        Quality atRest{}, inMotion{};
    };

    struct Hooks // the host's
    {
        QRTVizCursor* cursor = nullptr;
        QRTVizStatusBarHandler* statusBar = nullptr;
        QRTVizContextualMenuHandler* contextualMenu = nullptr;
        QRTViewer* viewer = nullptr;
    };

    /// What the user does with the manipulators.
    struct Interaction
    {
        ViewerInteractiveState state = QRTViewerIdle;
        QRTPickPath currentPath; // to the manipulator that was chosen last
        QRTManipulator *toActivate = nullptr, *savedPointed = nullptr;
        std::vector<QRTRep_WR> onRepPaths; // manipulators of whole paths
        bool picksNextTime = false, looksBehind = false, hasPickEditor = false;
        int savedCursor = 0, spaceFocus = 0;
    };

    explicit State(std::uint32_t style) : style(style) {}

    const std::uint32_t style;
    bool hasToldEnd = false;
    QRTStack delayed;
    QRTRef<QRTGraphicWindow> window; // null: no driver makes one
    Listener<QRTKeyboardDevice, QRTKeyboardEvent> keyboard;
    Listener<QRTMouseDevice, QRTMouseEvent> mouse;
    Listener<QRTSpaceDevice, QRTIncrementEvent> space;
    Views views;
    Indicators indicators;
    Animations animations;
    Drawing drawing;
    Background background;
    Looks looks;
    Hooks hooks;
    Interaction interaction;
};
