#pragma once

#include "frames/QRTVizDuration.h"
#include "system/QRTEventSubscriber.h"
#include "system/QRTWatched.h"

#include <vector>

class QRT3DViewpoint;
class QRTVizViewer;

/// Measures how fast a viewer draws. It turns the main camera a little with each frame, and adds up how long frames and their
/// passes take. The results stay when it is over.
class QRTVisuRotatePerfo : public QRTEventSubscriber
{
public:
    QRTDeclareEvent(QRTVisuRotatePerfo, END_ROTATE_PERFO)

    explicit QRTVisuRotatePerfo(QRTVizViewer* viewer);
    QRTVisuRotatePerfo(const QRTVisuRotatePerfo&) = delete;
    QRTVisuRotatePerfo& operator=(const QRTVisuRotatePerfo&) = delete;
    ~QRTVisuRotatePerfo() override;

    /// The axis about which it turns. Other values stand for the first axis of the model.
    enum Axis { Up = 1, Right, Sight };
    /// Begins to measure, or goes on with these values. With `withUpdates` each frame follows the last one at once, as while the
    /// user turns the view. The time limit is in milliseconds; 0: there is none.
    void InitRotatePerfo(int frameCount, float degreesPerFrame, int axis, int withUpdates, int timeLimit);

    void GetValue(int& frameCount) const { frameCount = _frames; }
    /// The times of frames, then those of passes, in an array that the caller ends by delete[].
    void GetValues(QRTVizDuration*& durations, int& count) const;
    void GetValues(float&, float&, float&, float&) const {}
    void GetCPUValues(float&, float&, float&, float&) const {}

private:
    void OnUpdate(const char*, void*, QRTNotification*, void*, int);
    void OnSwap(const char*, void*, QRTNotification* event, void*, int);
    void AddDurations(const QRTNotification& event);
    void TurnCamera(QRT3DViewpoint& camera) const;
    void Stop();

    const QRTWatched<QRTVizViewer> _viewer;
    QRTWatched<QRT3DViewpoint> _animated; // while frames follow each other
    std::vector<QRTVizDuration> _durations;
    int _frameCount = 0, _frames = 0, _axis = 0;
    float _degreesPerFrame = 0;
    unsigned _timeLimit = 0, _lastTime = 0; // in milliseconds
    int _swapCallback = 0, _updateCallback = 0;
};
