/*
 * Builds the tree of passes that draws a support and readies a frame just before it is drawn.
 * CreateSupportAlgo makes a root with two children, culling first and then one atomic container
 * for the drawing, and hands that root to the support. InitAlgoData later reads the tree back from
 * the support, so one has to be set before a frame is prepared. It also renews what may have gone
 * stale since the last frame: bounding elements and the paths of highlighted elements.
 */
#include "support/QRTSupportAlgoFactory.h"

#include "clipping/QRTVisBeforeDrawData.h"
#include "reps2d/QRTVizBasePathElement2DRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTFrameData.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTPassClear.h"
#include "support/QRTPassContainer.h"
#include "support/QRTPassCulling.h"
#include "support/QRTPassCullingMT.h"
#include "support/QRTPassDrawing.h"
#include "support/QRTPassSwap.h"
#include "viewpoints/QRTViewpoint.h"

namespace {

/// False: its path no longer holds and can't be made anew.
template <class Rep>
bool UpdatePath(QRTInternal::PathElement<Rep>& element)
{
    // The path is only made anew when it isn't valid any more, and each result but E_FAIL counts
    // as success.
    if (element.GetRepPath().IsValid() || element.UpdateRepPath() != E_FAIL)
        return true;
    element.SetInvalidDraw();
    return false;
}

bool UpdatePathOf(QRTRep& rep)
{
    // The test of the kind is what makes the cast right, as the 3D and 2D elements are different
    // instances of PathElement.
    if (rep.IsAKindOf(QRTVizBasePathElementRep::MetaObject()))
        return UpdatePath(static_cast<QRTVizBasePathElementRep&>(rep));
    if (rep.IsAKindOf(QRTVizBasePathElement2DRep::MetaObject()))
        return UpdatePath(static_cast<QRTVizBasePathElement2DRep&>(rep));
    // A rep of neither kind has no path to lose, so it counts as holding.
    return true;
}

} // namespace

QRTSupportAlgoFactory& QRTSupportAlgoFactory::Get()
{
    // Never deleted, so the reference still holds while other static objects are destroyed at
    // exit.
    static QRTSupportAlgoFactory& factory = *new QRTSupportAlgoFactory;
    return factory;
}

void QRTSupportAlgoFactory::CreateSupportAlgo(QRTSupport* support)
{
    if (!support)
        return;
    auto* const window =
        support->IsAKindOf(QRTGraphicWindow::MetaObject()) ? static_cast<QRTGraphicWindow*>(support) : nullptr;
    // This comes back to CreateSupportAlgo for each slave, so slaves of slaves get their trees
    // too.
    if (window)
        CreateForSlaves(*window);

    auto* const root = new QRTPassContainerGeneral(support, "Main Container");
    AddCulling(*root, *support);
    AddDrawing(*root, *support, !window || !window->GetVirtualWindow());
    // Comes after the children are added, so that the whole tree is there when it is numbered.
    root->ComputeIDs(nullptr);
    support->SetNewPassContainer(root);
    support->SetUpdatePassAlgoFlag(0);
}

/// They draw what their master shows.
void QRTSupportAlgoFactory::CreateForSlaves(QRTGraphicWindow& master)
{
    constexpr int AsItIs = 1;
    for (int i = 0; i < master.GetNbSlaveWindow(); ++i) {
        QRTGraphicWindow& slave = *master.GetSlaveWindow(i);
        slave.SetViewMode(master.GetViewMode(), AsItIs);
        slave.SetOcclusionMode(master.GetOcclusionMode());
        // Comes after both modes are set, since the tree depends on the settings, and a changed
        // occlusion mode marks a new tree as due.
        CreateSupportAlgo(&slave);
    }
}

void QRTSupportAlgoFactory::AddCulling(QRTPassContainer& root, QRTSupport& support)
{
    if (support.GetMultiThreadCullingMode())
        root.AddChildPass(new QRTPassCullingMT(&support, "Multi-Threaded Culling"));
    else
        root.AddChildPass(new QRTPassCulling(&support, "Culling"));
}

/// Everything that needs the graphics card is one step.
void QRTSupportAlgoFactory::AddDrawing(QRTPassContainer& root, QRTSupport& support, bool isShownByItself)
{
    auto* const drawing = new QRTPassContainerAtomic(&support, "Drawing Serial container");
    // The same condition guards clear and swap: a window that has a virtual window gets the
    // drawing alone, whereas a support that isn't a window gets all three.
    if (isShownByItself)
        drawing->AddChildPass(new QRTPassClear(&support, "Clear"));
    drawing->AddChildPass(new QRTPassDrawing(&support, "Drawing"));
    if (isShownByItself)
        drawing->AddChildPass(new QRTPassSwap(&support, "Swap"));
    root.AddChildPass(drawing);
}

void QRTSupportAlgoFactory::InitAlgoData(QRTSupport* support, QRTFrameData* frame)
{
    if (!support || !frame)
        return;
    frame->SetAlgorithm(support->GetPassContainer());
    for (QRTViewpoint* viewpoint : support->GetListOfViewpoint()) {
        viewpoint->RefreshBoundingElement();
        UpdatePathOfHighlight(viewpoint);
    }
    list<QRTViewpoint> viewpoints = support->GetListOfViewpoint();
    frame->SetMainViewpointList(viewpoints);
    if (QRTVisBeforeDrawList* const waiting = QRTVisGetBeforeDrawList())
        QRTVisFlushBeforeDrawList(waiting);
}

/// What is highlighted along a path disappears with it.
HRESULT QRTSupportAlgoFactory::UpdatePathOfHighlight(QRTViewpoint* viewpoint)
{
    if (!viewpoint)
        return E_FAIL;
    // Joined with &= below, which doesn't stop at the first failure, so the reps after a lost path
    // are still updated.
    bool doAllHold = true;
    for (const list<QRTRep>* const reps : {&viewpoint->GetFurtiveRepList(), &viewpoint->GetHighlightRepList()})
        for (QRTRep* const rep : *reps)
            doAllHold &= UpdatePathOf(*rep);
    return doAllHold ? S_OK : E_FAIL;
}
