#pragma once

#include "system/QRTEventSubscriber.h"

class QRTSupport;

/// What a support keeps to itself, above all whether something moves in it.
class l_QRTSupport : public QRTEventSubscriber
{
public:
    explicit l_QRTSupport(QRTSupport& support) : _support(&support) {}
    ~l_QRTSupport() override;

    void StartManipulation() { Start(_isManipulated); }
    void StopManipulation() { Stop(_isManipulated); }
    void StartViewpointManipulation() { Start(_isViewpointManipulated); }
    void StopViewpointManipulation() { Stop(_isViewpointManipulated); }
    void StartViewpointAnimation(); ///< these nest
    void StopViewpointAnimation();
    static unsigned IsDynamicMode(); ///< not 0 while something moves in any support of the process

private:
    static void Start(bool& mark);
    static void Stop(bool& mark);

    QRTSupport* _support;
    bool _isManipulated = false, _isViewpointManipulated = false;
    int _viewpointAnimations = 0;
};
