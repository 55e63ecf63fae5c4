#pragma once

#include "gearbox.h"
#include "system/QRTEventSubscriber.h"
#include "system/QRTRef.h"
#include "workshop.h"

#include <chrono>
#include <functional>
#include <span>
#include <string>

class QRT2DCustomRep;
class QRT3DViewpoint;
class QRTTestInput;
class QRTVisClippingFilter;
class QRTViz3DViewer;

/// What engineers do with a model all day, a step each. In a window the user takes them with a key, and the mouse does the
/// rest; a tour takes one after the other, with the mouse in its own hand.
class Review : public QRTEventSubscriber
{
public:
    struct Step
    {
        char key;
        const char* name;
        bool (Review::*run)(); ///< false: it failed
    };
    static std::span<const Step> GetSteps();

    Review(QRTViz3DViewer& viewer, const Assembly& assembly, std::string folder); ///< the folder for what it writes
    ~Review() override;

    /// Tells what each step takes, how long the hand waits at most meanwhile, and the memory after it. A picture of each
    /// step is saved in the first round; another round tells what they take once everything has been made.
    bool Tour(int rounds);

private:
    // Looking
    void TurnAround(QRT3DViewpoint& camera, float angle) const;
    bool Turn();
    bool Fly();
    bool ShowAmbiance();
    bool ShowDrawing();
    // Parts
    bool Outline();
    bool Select();
    bool Move();
    bool Recolor();
    bool Hide();
    // The model
    bool Cut();
    bool Save();
    bool Print();

    bool Take(const char* name, const std::function<bool()>& run);
    bool SavePicture(const char* name);
    bool PutBack(); ///< all as it was before the first step, but for colors and places

    void DrawFrame(); ///< at once, not in a later turn of the loop
    void NoteFrame();
    void OnPicture(const char*, void*, QRTNotification*, void*, int) { NoteFrame(); }
    void PointAt(const QRT3DBagRep& part); ///< with the mouse
    void PutCut(float depth);
    void RemoveCut();
    void RemoveSheet();

    QRTViz3DViewer& _viewer;
    const Assembly _assembly;
    const std::string _folder;
    Workshop _workshop;
    std::unique_ptr<QRTTestInput> _hand; // during a tour
    int _x = 0, _y = 0;                  // where it is
    std::chrono::steady_clock::time_point _lastFrame;
    std::chrono::steady_clock::duration _longestWait{}; // from one frame to the next
    QRTVisClippingFilter* _cut = nullptr;
    QRT2DCustomRep* _sheet = nullptr;
    int _usualView = 0; // while the sheet is shown
    unsigned _ambiance = 0;
};
