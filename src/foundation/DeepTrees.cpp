/*
 * Handles trees nested too deeply for recursion. Measuring walks them with its own stack, children
 * before their bag. Destruction past the depth limit leaves children to the outermost bag, or
 * destroys them on the spot when memory runs out.
 */
#include "foundation/DeepTrees.h"

#include "foundation/QRTRep.h"
#include "system/QRTProcess.h"
#include "system/RunsOutOfMemory.h"

#include <atomic>

namespace QRTInternal {

void MeasuredBag::MeasureFromBelow(QRTRep& top)
{
    struct Step
    {
        QRTRep* rep;
        int nextChild;
    };
    std::vector<Step> way{{&top, 0}};
    while (!way.empty()) {
        Step& step = way.back();
        const ::list<QRTRep>* const children = step.rep->GetChildren();
        if (!children || step.nextChild >= children->Size()) {
            step.rep->ComputeBoundingElement(!step.rep->IsHidden());
            way.pop_back();
            continue;
        }
        // Counts on before push_back, which may move the steps and leave `step` dangling.
        QRTRep* const child = (*children)[step.nextChild++];
        if (child->IsInvalid() && (step.rep->IsHidden() || !child->IsHidden()))
            way.push_back({child, 0});
    }
}

void DrawnBag::ReportRest()
{
    static std::atomic<bool> isReported = false;
    if (!isReported.exchange(true))
        QRTSysLogAbend("A scene is nested too deeply: what hangs below its first thousand levels isn't drawn");
}

DestroyedBag::DestroyedBag()
{
    if (depth == 1)
        _outermost = this;
}

void DestroyedBag::Destroy(QRTRep& child)
{
    if (!IsDeepest() || RunsOutOfMemory([&] { _outermost->_waiting.push_back(&child); }))
        child.Destroy();
}

DestroyedBag::~DestroyedBag()
{
    // Runs while depth still counts this bag, so children destroyed here may queue more; hence
    // each is popped first.
    while (!_waiting.empty()) {
        QRTRep* const child = _waiting.back();
        _waiting.pop_back();
        child->Destroy();
    }
}

} // namespace QRTInternal
