/*
 * Gives a pass its basic course: it locks what it lists, runs between two time measurements, and
 * unlocks. Run leads through PreExecute, Execute and PostExecute; the outer two also tell the
 * parent, which derives its own time from its children. Each time is kept twice, in the pass for
 * the last run and in the frame under the identifier of the pass, so ComputeIDs has to number the
 * tree before frames are timed.
 */
#include "frames/QRTPass.h"

#include "card/FrameTraces.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "frames/QRTVizResourcePool.h"
#include "support/QRTSupport.h"

using namespace QRTInternal;

const QRTTrace& QRTInternal::GetSchedulerTrace()
{
    // Made at the first call and never deleted, so the reference stays valid for code that still
    // traces while statics are destroyed.
    static const QRTTrace& trace = *new QRTTrace("VisuScheduler", "Visualization Scheduler");
    return trace;
}

const QRTTrace& QRTInternal::GetResourceTrace()
{
    static const QRTTrace& trace = *new QRTTrace("VisuResources", "Visualization Scheduler Resources");
    return trace;
}

QRTPass::QRTPass(QRTSupport* support, const char* name) : _support(support), _name(name) {}

QRTPass::~QRTPass() = default;

// --- Running ---------------------------------------------------------------------------------------------------------

void QRTPass::Run(QRTFrameData* frame)
{
    PreExecute(frame);
    Execute(frame);
    PostExecute(frame);
}

void QRTPass::PreRun()
{
    if (_support)
        _support->LockUpdatePassAlgoFlag();
}

void QRTPass::PostRun()
{
    if (_support)
        _support->UnlockUpdatePassAlgoFlag();
}

void QRTPass::Execute(QRTFrameData*) {}

void QRTPass::PreExecute(QRTFrameData* frame)
{
    // The parent comes first, so that its time includes the whole of its first child.
    if (_parent)
        _parent->OneOfYourPassIsBeginning(frame);
    unsigned cpu, elapsed;
    _timer.StopInteraction(&cpu, &elapsed); // of a run that failed
    _timer.StartInteraction(_name);
    if (!frame)
        return;
    QRTVizTimerInteraction* timer;
    frame->GetTimer(timer, static_cast<int>(_identifier));
    timer->StartInteraction(_name);
}

void QRTPass::PostExecute(QRTFrameData* frame)
{
    if (_parent)
        _parent->OneOfYourPassIsEnding(frame);
    unsigned cpu, elapsed;
    _timer.StopInteraction(&cpu, &elapsed);
    _duration.SetTimes(cpu, elapsed);
    if (!frame)
        return;
    QRTVizTimerInteraction* timer;
    frame->GetTimer(timer, static_cast<int>(_identifier));
    timer->StopInteraction(&cpu, &elapsed);
    // The copy for the frame gets its name here; the one in the pass has none until
    // ComputeDurationTree sets it on its result.
    QRTVizDuration inFrame(_name);
    inFrame.SetTimes(cpu, elapsed);
    frame->SetVizDuration(inFrame, _identifier);
}

void QRTPass::ComputeDurationTree(QRTVizDuration& out, QRTFrameData* frame)
{
    if (frame) {
        frame->GetVizDuration(out, _identifier);
    } else {
        out = _duration;
        out.SetName(_name);
    }
}

// --- Resources -------------------------------------------------------------------------------------------------------

int QRTPass::TryLockResources(std::uint64_t frame)
{
    const QRTListValQRTVisualizationResource resources = GetPassResourcesToLock();
    // The result is the count of resources up to the first refused one. With 3 resources and a
    // result of 1, the trace shows the first as succeeded and the second as failed, leaves out the
    // third, and the method returns 0. The list itself counts from 1, hence the index i + 1.
    const int free = QRTVisualizationScheduler::GetInstance()->GetResourcePool()->LockAll(resources, frame);
    for (int i = 0; i < resources.Size() && i <= free; ++i) {
        const QRTVisualizationResource& resource = resources[i + 1];
        GetResourceTrace().Print("%s(%s)::TryLockResources %s %u %p frameID=%x %s\n", GetTraceName(),
                                 _name.ConvertToChar(), i < free ? "Succeed" : "Failed", resource.kind,
                                 reinterpret_cast<void*>(resource.object), static_cast<unsigned>(frame),
                                 resource.sharing == QRTVisualizationResource::NO_SHARE ? "NO_SHARE"
                                                                                        : "SHARE_IN_FRAME");
    }
    return free == resources.Size();
}

void QRTPass::UnlockResources()
{
    for (const QRTVisualizationResource& resource : GetPassResourcesToUnlock()) {
        GetResourceTrace().Print("%s(%s)::UnlockResources %u %p\n", GetTraceName(), _name.ConvertToChar(),
                                 resource.kind, reinterpret_cast<void*>(resource.object));
        QRTVisualizationScheduler::GetInstance()->GetResourcePool()->Unlock(resource);
    }
}

// --- The tree --------------------------------------------------------------------------------------------------------

list<QRTPass> QRTPass::GetSubPasses()
{
    list<QRTPass> itself;
    itself.Append(this);
    return itself;
}

void QRTPass::ComputeIDs(unsigned* counter)
{
    // Raised before use: a counter at 4 gives this pass 5 and stays at 5 for the next. A null
    // counter leaves the identifier as it is.
    if (counter)
        _identifier = ++*counter;
}
