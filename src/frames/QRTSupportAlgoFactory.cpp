/*
 * Turns the state of a support into the tree of passes that draws it, and fills a frame with what
 * those passes read. CreateSupportAlgo looks at modes such as shadows, occlusion and hidden lines
 * and adds passes to match, so a changed mode alters the choice of passes only when the tree is
 * built anew. InitAlgoData brings highlighted paths up to date and then gives the frame its views
 * and shadow data. The frame also gets the support's current tree, which therefore has to be made
 * first.
 */
#include "frames/QRTSupportAlgoFactory.h"

#include "clipping/QRTVisBeforeDrawData.h"
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTPassClear.h"
#include "frames/QRTPassContainer.h"
#include "frames/QRTPassCulling.h"
#include "frames/QRTPassCullingMT.h"
#include "frames/QRTPassDrawing.h"
#include "frames/QRTPassResetDL.h"
#include "frames/QRTPassSwap.h"
#include "looks/ViewModes.h"
#include "reps2d/QRTVizBasePathElement2DRep.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTGraphicWindow.h"
#include "system/As.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <span>

using namespace QRTInternal;

namespace {

/// A container of the tree that is being filled. Passes that nobody has entered are left out.
class Branch
{
public:
    // A branch only refers to its container and support: it can be copied freely but must not
    // outlive them.
    Branch(QRTPassContainer* container, QRTSupport& support) : _container(*container), _support(support) {}

    template <class Pass>
    void Add(const char* name)
    {
        _container.AddChildPass(new Pass(&_support, name));
    }
    void AddEntered(const char* className, const char* name, int number = 0)
    {
        _container.AddChildPass(MakeEnteredPass(className, &_support, name, number));
    }
    void AddEnteredForLights(const char* className, const char* name)
    {
        // The numbers run up to the first light without data: data for 0 and 1 gives two passes,
        // numbered 0 and 1.
        for (int light = 0; _support.GetShadowMappingData(light); ++light) // some lights may have ended
            AddEntered(className, name, light);
    }
    Branch AddAtomic(const char* name)
    {
        auto* const inner = new QRTPassContainerAtomic(&_support, name);
        _container.AddChildPass(inner);
        return {inner, _support};
    }

private:
    QRTPassContainer& _container;
    QRTSupport& _support;
};

// The values are the numbers given to QRTPassUpdateEnvironment, 0 among the culling passes and 1
// among the drawing ones, so their order matters.
enum EnvironmentStep { Geometry, Drawing };

bool BlendsShadows(const QRTSupport& support)
{
    return support.GetShadowOnFlag() && support.GetShadowVersion() == QRTShadowBlended;
}

/// All that is drawn is what a light sees.
bool ShowsShadowMap(const QRTSupport& support)
{
    // If no such pass is entered this is false, and the usual culling and drawing take its place.
    return support.GetShadowOnFlag() && support.GetShadowVersion() == QRTShadowMapAlone &&
           IsPassEntered("QRTPassDrawMap");
}

void AddCulling(Branch root, QRTSupport& support)
{
    const bool hasEnvironment = support.IsEnvironmentActivated(nullptr), hasSprites = support.AreSpritesActivated();
    const short occlusion = support.GetOcclusionMode();
    constexpr short UsualOcclusion = 1;
    if (occlusion)
        root.AddEntered("QRTPassOcclusionCulling",
                        occlusion == UsualOcclusion ? "Occlusion Culling" : "Occlusion Culling (debug)");
    // With extra passes the culling becomes one atomic step; otherwise it hangs directly from the
    // root. The occlusion culling added above stays outside that step.
    Branch branch = occlusion || hasEnvironment || hasSprites ? root.AddAtomic("Culling Serial Container") : root;
    // The sprites must be computed before the culling, whose MakeRender reads them from the
    // support.
    if (hasSprites)
        branch.AddEntered("QRTPassComputeSprites", "Compute  Sprites");
    if (occlusion)
        branch.AddEntered("QRTPassOcclusionDrawing", "Occlusion Drawing");
    if (hasEnvironment)
        branch.AddEntered("QRTPassUpdateEnvironment", "Update Infinite Environment (geometry)", Geometry);
    // The mode is a number too: QRTPassCullingMT takes it as its count of threads.
    if (support.GetMultiThreadCullingMode())
        branch.Add<QRTPassCullingMT>("Multi-Threaded Culling");
    else
        branch.Add<QRTPassCulling>("Culling");
}

/// Everything that needs the graphics card is one step.
void AddDrawing(Branch root, QRTSupport& support, bool isShownByItself)
{
    Branch drawing = root.AddAtomic("Drawing Serial container");
    if (support.IsEnvironmentActivated(nullptr))
        drawing.AddEntered("QRTPassUpdateEnvironment", "Update Infinite Environment (drawing)", Drawing);
    if (support.GetShadowOnFlag())
        drawing.AddEnteredForLights("QRTPassShadowMap", "Shadow Map");
    if (support.IsMirroringActivated()) {
        drawing.AddEntered("QRTPassMirroringTexture", "Create Mirroring Texture");
        drawing.AddEntered("QRTPassSmoothTexture", "Advanced Mirroring Effect");
    }
    if (support.IsGlowingActivated())
        drawing.AddEntered("QRTPassGlowing", "Create Glow's Texture");
    if (support.IsSSAOActivated())
        drawing.AddEntered("QRTPassSSAO", "Create SSAO's Textures");
    if (support.IsAdvancedHighlightActivated())
        drawing.AddEntered("QRTPassHighlight", "Advanced Highlight");
    if (BlendsShadows(support))
        drawing.AddEnteredForLights("QRTPassBlendShadow", "Blend Shadow");
    // Clear and swap go together: a window that belongs to a virtual one gets neither and is only
    // drawn.
    if (isShownByItself)
        drawing.Add<QRTPassClear>("Clear");
    if (ShowsShadowMap(support))
        drawing.AddEntered("QRTPassDrawMap", "Draw Shadow Map");
    else
        drawing.Add<QRTPassDrawing>(support.GetShadowOnFlag() ? "Drawing (with shadows)" : "Drawing");
    if (isShownByItself)
        drawing.Add<QRTPassSwap>("Swap");
}

/// One pass draws it all, if there is one.
bool AddHiddenLineRemoval(QRTPassContainer& root, QRTSupport& support, bool isShownByItself)
{
    // Null in other view modes, or if nobody has entered the pass; the caller then builds the
    // usual tree.
    QRTPass* const pass =
        support.ViewMode(QRTViewMode::WithoutHidden) ? MakeEnteredPass("QRTPassHLR", &support, nullptr) : nullptr;
    if (!pass)
        return false;
    if (!isShownByItself) {
        root.AddChildPass(pass);
        return true;
    }
    auto* const step = new QRTPassContainerAtomic(&support, pass->GetName());
    root.AddChildPass(step);
    step->AddChildPass(pass);
    if (BlendsShadows(support))
        step->AddChildPass(new QRTPassResetDL(&support, "ResetDL"));
    step->AddChildPass(new QRTPassSwap(&support, "Swap"));
    return true;
}

/// What moved since the last frame takes it along. False: its path no longer holds and can't be made anew.
template <class Rep>
bool UpdatePath(PathElement<Rep>& element)
{
    // A path that is still valid isn't made anew. If one can't be, the element is marked as not to
    // be drawn, as FollowPath would have no valid path to follow.
    if (!element.GetRepPath().IsValid() && element.UpdateRepPath() == E_FAIL) {
        element.SetInvalidDraw();
        return false;
    }
    element.FollowPath();
    return true;
}

bool UpdatePathOf(QRTRep& rep)
{
    // Each cast relies on the IsAKindOf before it. A rep of neither kind has no path to lose and
    // counts as holding.
    if (rep.IsAKindOf(QRTVizBasePathElementRep::MetaObject()))
        return UpdatePath(static_cast<QRTVizBasePathElementRep&>(rep));
    if (rep.IsAKindOf(QRTVizBasePathElement2DRep::MetaObject()))
        return UpdatePath(static_cast<QRTVizBasePathElement2DRep&>(rep));
    return true;
}

/// A sheet that was moved beyond its bounds comes back with the next frame, so that its pixels tell what they show.
void KeepWithinBounds(const QRTSupport& support, QRTViewpoint& viewpoint)
{
    auto* const sheet = As<QRT2DViewpoint>(&viewpoint);
    float width, height, bounds[4];
    support.GetWidthAndHeight(width, height);
    // The bounds themselves aren't used, only whether the sheet has them. A support without width
    // or height gets no new viewport.
    if (sheet && width > 0 && height > 0 && sheet->GetTranslationBounds(bounds[0], bounds[1], bounds[2], bounds[3]))
        sheet->CreateViewport(width, height, support.GetMMInSupportUnit(), support.GetRatioWH());
}

} // namespace

QRTSupportAlgoFactory& QRTSupportAlgoFactory::Get()
{
    static QRTSupportAlgoFactory& factory = *new QRTSupportAlgoFactory;
    return factory;
}

// --- The tree of passes ----------------------------------------------------------------------------------------------

void QRTSupportAlgoFactory::CreateSupportAlgo(QRTSupport* support)
{
    if (!support)
        return;
    // The factory's number of threads is a default: a support that has its own keeps it.
    if (_cullingThreads && !support->GetMultiThreadCullingMode())
        support->SetMultiThreadCullingMode(_cullingThreads);
    auto* const window = As<QRTGraphicWindow>(support);
    // The slaves get their trees first, and by recursion so do the slaves of a slave.
    if (window)
        CreateForSlaves(*window);

    // A support that is no graphic window counts as shown by itself.
    const bool isShownByItself = !window || !window->GetVirtualWindow();
    auto* const root = new QRTPassContainerGeneral(support, "Main Container");
    if (!AddHiddenLineRemoval(*root, *support, isShownByItself)) {
        if (!ShowsShadowMap(*support))
            AddCulling({root, *support}, *support);
        AddDrawing({root, *support}, *support, isShownByItself);
    }
    // The IDs are computed once the tree is complete, and the support gets it only after that.
    root->ComputeIDs(nullptr);
    support->SetNewPassContainer(root);
    support->SetUpdatePassAlgoFlag(0);
}

/// They show their own viewpoints as their master would.
void QRTSupportAlgoFactory::CreateForSlaves(QRTGraphicWindow& master)
{
    constexpr int AsItIs = 1;
    for (int i = 0; i < master.GetNbSlaveWindow(); ++i) {
        QRTGraphicWindow& slave = *master.GetSlaveWindow(i);
        // These settings decide which passes the slave's tree gets, so they must be copied before
        // CreateSupportAlgo reads them.
        slave.SetViewMode(master.GetViewMode(), AsItIs);
        slave.SetShadowVersion(master.GetShadowVersion());
        slave.SetShadowOnFlag(master.GetShadowOnFlag());
        slave.SetOcclusionMode(master.GetOcclusionMode());
        CreateSupportAlgo(&slave);
    }
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void QRTSupportAlgoFactory::InitAlgoData(QRTSupport* support, QRTFrameData* frame)
{
    if (!support || !frame)
        return;
    frame->SetAlgorithm(support->GetPassContainer());
    for (QRTViewpoint* viewpoint : support->GetListOfViewpoint()) {
        // Paths are followed before the bounds are refreshed, so that the bounds are taken with
        // the elements in their new places. The result isn't needed here, as an element without a
        // path has already been marked.
        UpdatePathOfHighlight(viewpoint);
        viewpoint->RefreshBoundingElement();
        KeepWithinBounds(*support, *viewpoint);
        if (auto* const view = As<QRT3DViewpoint>(viewpoint); view && view->IsMain3DViewpoint())
            view->FollowTexture(support->GetGraphicMaterial());
    }
    list<QRTViewpoint> viewpoints = support->GetListOfViewpoint();
    frame->SetMainViewpointList(viewpoints);
    frame->ResetShadowData();
    // Light 0 becomes the first entry, the one whose boxes GetShadowBoxes takes. With shadows off
    // the list stays empty after the reset.
    for (int light = 0; support->GetShadowOnFlag() && support->GetShadowMappingData(light); ++light)
        frame->AddShadowData(support->GetShadowMappingData(light));
    if (QRTVisBeforeDrawList* const waiting = QRTVisGetBeforeDrawList())
        QRTVisFlushBeforeDrawList(waiting);
}

/// What is highlighted along a path disappears with it.
HRESULT QRTSupportAlgoFactory::UpdatePathOfHighlight(QRTViewpoint* viewpoint)
{
    if (!viewpoint)
        return E_FAIL;
    bool doAllHold = true;
    const auto update = [&](std::span<QRTRep* const> reps) {
        // The &= doesn't stop at a failure: if the second of three reps fails, the third is still
        // updated and the result is E_FAIL.
        for (QRTRep* const rep : reps)
            doAllHold &= UpdatePathOf(*rep);
    };
    const list<QRTRep>&furtive = viewpoint->GetFurtiveRepList(), &highlighted = viewpoint->GetHighlightRepList();
    update({furtive.begin(), furtive.end()});
    // In a 3D view with highlights, the reps to update come from its bag instead of the whole
    // list.
    if (const auto* const view = As<QRT3DViewpoint>(viewpoint); view && !highlighted.IsEmpty())
        update(view->GetBagOfHighlights().GetRestless());
    else
        update({highlighted.begin(), highlighted.end()});
    return doAllHold ? S_OK : E_FAIL;
}
