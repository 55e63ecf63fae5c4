/*
 * Shares the culling of the 3D views among several threads. Each share has a render with its own
 * index and its own clones of the views, so that the threads don't record into the originals; when
 * all are done, the calling thread moves the display lists from the clones to the real views. A
 * shared walk needs a free number from DrawIdentifiers and holds the walk lock from beginning to
 * end. Without a number the pass culls like its base class.
 */
#include "frames/QRTPassCullingMT.h"

#include "card/DrawIdentifiers.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTPooledThread.h"
#include "frames/QRTThreadPool.h"
#include "renders/QRTCullingRender.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <mutex>

using namespace QRTInternal;

namespace {

QRTThreadPool& GetThreads()
{
    constexpr int MostThreads = 30;
    static QRTThreadPool& threads = *new QRTThreadPool(MostThreads);
    return threads;
}

DrawIdentifiers& GetIdentifiers()
{
    static DrawIdentifiers& identifiers = *new DrawIdentifiers;
    return identifiers;
}

// The cast is unchecked: only 3D views may be passed, which Execute ensures by sorting out the
// others.
void FitToScene(const QRTSupport& support, QRTViewpoint& viewpoint3D)
{
    float width, height;
    support.GetWidthAndHeight(width, height);
    static_cast<QRT3DViewpoint&>(viewpoint3D).SetNearFar(width, height, support.GetMMInSupportUnit());
}

/// Walks one share of the scene, for views of its own.
class QRTCullingMTBehaviour : public QRTThreadBehaviour
{
public:
    QRTCullingMTBehaviour(QRTSupport& support, std::unique_ptr<QRTCullingRender> render,
                          const list<QRTViewpoint>& viewpoints)
        : _support(support), _render(std::move(render))
    {
        for (QRTViewpoint* viewpoint : viewpoints) {
            QRTViewpoint* const clone = viewpoint->FullClone();
            FitToScene(support, *clone); // which is measured now: later all threads read it
            _clones.Append(clone);
        }
    }
    ~QRTCullingMTBehaviour() override { QRTFrameData::ReleaseViewpointList(_clones); }

    void Run() override
    {
        int stereo;
        float value;
        _support.GetStereoMode(&stereo, &value);
        _render->Draw(_clones, stereo, value);
        _render->DrawFurtive(_clones, stereo, value);
    }

    void HandOver(const list<QRTViewpoint>& viewpoints) ///< what was recorded, to the views that were cloned
    {
        _render->EndSharedWalk();
        // Clone i was made from view i, so this must be the list that the constructor got, in the
        // same order. Each clone's own list is emptied afterwards, so that it no longer refers to
        // what the real view now has.
        for (int i = 0; i < viewpoints.Size(); ++i) {
            for (QRTPooledDisplayList* displayList : _clones[i]->GetFilledDisplayList())
                viewpoints[i]->AddFilledDisplayList(displayList);
            _clones[i]->ResetFilledDisplayListList();
        }
    }

private:
    QRTSupport& _support;
    const std::unique_ptr<QRTCullingRender> _render;
    list<QRTViewpoint> _clones;
};

} // namespace

int DrawIdentifiers::Acquire()
{
    const std::lock_guard lock(_mutex);
    // The lowest free number is taken: with 1 and 3 in use the next is 2. The search starts at 1
    // because 0 means that all are taken.
    for (int identifier = 1; identifier <= Last; ++identifier)
        if (!_taken[identifier]) {
            _taken[identifier] = true;
            ++_useCounts[identifier];
            return identifier;
        }
    return 0;
}

void DrawIdentifiers::Release(int identifier)
{
    const std::lock_guard lock(_mutex);
    if (0 < identifier && identifier <= Last)
        _taken[identifier] = false;
}

int DrawIdentifiers::GetUseCount(int identifier) const
{
    const std::lock_guard lock(_mutex);
    return _useCounts[identifier];
}

QRTPassCullingMT::QRTPassCullingMT(QRTSupport* support, const char* name)
    : QRTPassCulling(support, name), _threadCount(support ? support->GetMultiThreadCullingMode() : 0)
{}

void QRTPassCullingMT::Execute(QRTFrameData* frame)
{
    const struct Walk
    {
        // The number is given back on every way out of Execute, also by an exception; for 0
        // Release does nothing.
        ~Walk() { GetIdentifiers().Release(number); }
        const int number;
    } walk{_support && frame && _threadCount > 0 ? GetIdentifiers().Acquire() : 0};
    if (!walk.number) { // there is nothing to share, or no number for another shared walk
        QRTPassCulling::Execute(frame);
        return;
    }
    Prepare(*frame);
    list<QRTViewpoint> views3D, others;
    for (QRTViewpoint* viewpoint : GetShownViewpoints(*frame))
        (viewpoint->Is3D() ? views3D : others).Append(viewpoint);
    Cull(*frame, others);
    CullTogether(*frame, views3D, walk.number);
}

void QRTPassCullingMT::CullTogether(QRTFrameData& frame, list<QRTViewpoint>& viewpoints, int walk)
{
    // The lock is held by the walk, not by those who share it.
    const std::lock_guard lock(QRTCullingRender::GetWalkLock());
    std::vector<QRTRef<QRTCullingMTBehaviour>> shares;
    for (int i = 0; i < _threadCount; ++i) {
        std::unique_ptr<QRTCullingRender> render = MakeRender(frame);
        if (!render)
            return;
        render->SetMultiThreadMode(_threadCount);
        render->SetDrawId(walk);
        // All shares of a walk get the same use count, which is one higher at the next walk under
        // this number. With four threads they differ only in their index, 0 to 3.
        render->SetParity(GetIdentifiers().GetUseCount(walk));
        render->SetRepRenderId(i);
        shares.push_back(QRTMake<QRTCullingMTBehaviour>(*_support, std::move(render), viewpoints));
    }

    std::vector<QRTPooledThread*> threads;
    for (const QRTRef<QRTCullingMTBehaviour>& share : shares)
        if (QRTPooledThread* const thread = GetThreads().Acquire(share.Get())) {
            thread->Start();
            threads.push_back(thread);
        } else {
            // Without a pooled thread the share is walked here, as leaving it out would lose its
            // part of the scene.
            share->RunGuarded();
        }
    for (QRTPooledThread* thread : threads) {
        thread->WaitForEndOfTask();
        GetThreads().Release(thread);
    }
    // All threads have ended by now, so this one alone changes the views. The lists arrive in the
    // order of the shares, whichever finished first.
    for (const QRTRef<QRTCullingMTBehaviour>& share : shares)
        share->HandOver(viewpoints);

    // Until now only the clones were fitted, not the originals.
    for (QRTViewpoint* viewpoint : viewpoints)
        FitToScene(*_support, *viewpoint);
    if (const std::unique_ptr<QRTCullingRender> render = MakeRender(frame))
        render->DrawDialog(viewpoints, 0, 0);
    QRT3DViewpoint::SpreadDepths(viewpoints, *_support);
}
