#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "frames/QRTVisualizationResource.h"
#include "frames/QRTVizDuration.h"
#include "frames/QRTVizTimerInteraction.h"

class QRTFrameData;
class QRTSupport;

/// One step of the frames of a support. It tells what it must have to itself while it runs, and how long it took. Derived
/// passes fill the two lists of resources in their constructors and do their work in Execute. Those that use the card draw
/// or read between `SetContext` and `UnsetContext` of the support.
class QRTPass : public QRTVizBaseIUnknown
{
public:
    QRTPass(QRTSupport* support, const char* name);
    QRTPass(const QRTPass&) = delete;
    QRTPass& operator=(const QRTPass&) = delete;
    ~QRTPass() override;

    // Running. PreRun and PostRun are called by who starts the pass, on his thread; meanwhile the tree of passes stays
    virtual void Run(QRTFrameData* frame);
    virtual void PreRun();
    virtual void PostRun();
    virtual void PreExecute(QRTFrameData* frame);
    virtual void Execute(QRTFrameData* frame);
    virtual void PostExecute(QRTFrameData* frame);

    // Time
    virtual QRTVizDuration* GetDuration() { return &_duration; }                ///< of the last run
    virtual void ComputeDurationTree(QRTVizDuration& out, QRTFrameData* frame); ///< in a frame; null: of the last run
    short GetDisplayTimeFlag() const { return _displaysTime; }
    void SetDisplayTimeFlag(short on) { _displaysTime = on; }

    // Resources. The two lists are independent: a pass may give back what an earlier one took
    virtual QRTListValQRTVisualizationResource GetPassResourcesToLock() { return _toLock; }
    virtual QRTListValQRTVisualizationResource GetPassResourcesToUnlock() { return _toUnlock; }
    virtual int TryLockResources(std::uint64_t frame); ///< all or none; 0: none
    virtual void UnlockResources();

    // The tree
    const char* GetName() const { return _name; }
    virtual QRTString GetDescription() { return _name; }
    virtual QRTList<QRTPass> GetSubPasses(); ///< what can run at the same time
    unsigned GetID() const { return _identifier; }
    virtual void ComputeIDs(unsigned* counter);
    void SetTimeResponsible(QRTPass* parent) { _parent = parent; }
    virtual void OneOfYourPassIsBeginning(QRTFrameData*) {}
    virtual void OneOfYourPassIsEnding(QRTFrameData*) {}

protected:
    virtual const char* GetTraceName() const { return "QRTPass"; }

    QRTSupport* const _support; // null: a pass on its own
    QRTListValQRTVisualizationResource _toLock, _toUnlock;

private:
    const QRTString _name;
    QRTPass* _parent = nullptr;
    QRTVizDuration _duration;
    QRTVizTimerInteraction _timer;
    short _displaysTime = 1;
    unsigned _identifier = 0;
};
