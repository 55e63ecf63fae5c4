/*
 * Swaps the light forms of large bodies for the bodies themselves, all at once or one at a time.
 * Drawing or asking for children leads to SwitchToFull when the semantic level or the view mode
 * calls for it; that opens a loader, walks the tree and has ReadInPlaceOf hang each body where its
 * light form was. Guards with SemanticLevel::AsItIs keep GetChildren from starting another read
 * during such a walk. After a full read the loader is let go, and _isLoaded makes later calls
 * return early.
 */
#include "tessellation/QRTVRXRep.h"

#include "files/SceneBodies.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepWeakRef.h"
#include "foundation/SemanticLevel.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "settings/QRTVisBaseEnv.h"
#include "system/As.h"
#include "system/QRTLibraries.h"
#include "system/QRTProcess.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <atomic>
#include <mutex>
#include <vector>

using namespace QRTInternal;

namespace {

/// Only reps that a material reaches need texture coordinates.
bool HasValidTextures(const QRTRep& rep, bool hasMaterial)
{
    if (hasMaterial && rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject()) && !rep.GetIsValidTC())
        return false;
    // A material counts for all that hangs below it, so hasMaterial is passed down and never turns
    // false again.
    if (const list<QRTRep>* const children = rep.GetChildren())
        for (const QRTRep* const child : *children)
            if (!HasValidTextures(*child, hasMaterial || child->GetGraphicMaterial()))
                return false;
    return true;
}

/// The body has primitives of its own, so the coarse ones end with the light form.
void Replace(QRTVizSurfacicRepProxy& lightForm, QRTRep& body)
{
    lightForm.SetRepPosInStreamer(-1); // it isn't moved, but ends
    // The loop needs a copy, because it takes the light form away from its parents as it goes.
    const std::unique_ptr<list<QRTRep>> parents(lightForm.GetParentListCopy());
    // The body is added before the light form is removed, so no parent is without both in between.
    for (int i = 0; parents && i < parents->Size(); ++i) {
        (*parents)[i]->AddChild(body);
        (*parents)[i]->RemoveChild(lightForm);
    }
    QRTRef<QRTRepWeakRef>::Take(lightForm.GetRepWeakRef())->SetRep(&body); // who held the one now holds the other
    // This comes last, since the parents and the weak reference are still taken from the light
    // form above.
    lightForm.Destroy();
}

} // namespace

QRTVRXRep::QRTVRXRep(const char* url) : _url(url ? url : "")
{
    // This is a copy, so the changed set must be handed back below.
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    SetGraphicAttributeSet(look);
    // With a material of its own, the rep has the texture coordinates of all buffers below it
    // checked in GetIsValidTC.
    SetGraphicMaterial(new QRTGraphicMaterial);
}

// --- From light to full ------------------------------------------------------------------------------------------------

/// Several threads may cull the rep: the first one reads, and the others wait for its bodies.
HRESULT QRTVRXRep::SwitchToFull()
{
    // It is recursive because a file within this one calls SwitchToFull on the same thread while
    // the lock is held. One lock serves all reps, and it is never deleted, so it outlives static
    // objects at exit.
    static std::recursive_mutex& reading = *new std::recursive_mutex;
    const std::lock_guard lock(reading);
    if (_isLoaded || (_url.empty() && !_loader))
        return _lacksBodies ? S_FALSE : S_OK;
    const SemanticLevel level(SemanticLevel::AsItIs); // the walk below reads no file again
    if (QRTVisBaseEnv::IsDebugLightSceneGraphStack()) {
        QRTBasicStackTrace();
        std::fputc('\n', stderr);
    }
    HRESULT result = S_OK;
    if (!_loader)
        _loader = OpenBodies(result);
    if (_loader) {
        InternalSwitchToFull(*this, *_loader);
        _lacksBodies |= _loader->HasDamage();
        _isLoaded = true;
        _loader = {};
    }
    return _lacksBodies ? S_FALSE : result;
}

QRTRep* QRTVRXRep::SwitchToFull(QRTVizSurfacicRepProxy& lightForm)
{
    HRESULT result;
    // The loader is kept for the next body, but _isLoaded stays as it is, so a full read can still
    // follow.
    if (!_loader && !_url.empty())
        _loader = OpenBodies(result);
    return _loader ? ReadInPlaceOf(lightForm, *_loader) : nullptr;
}

QRTRep* QRTVRXRep::ReadInPlaceOf(QRTVizSurfacicRepProxy& lightForm, BodyLoader& loader)
{
    const SemanticLevel level(SemanticLevel::AsItIs);
    QRTRep* const body = loader.Read(lightForm);
    // Null or the light form itself means that there is nothing to put in its place, and the tree
    // stays unchanged.
    if (!body || body == &lightForm)
        return nullptr;
    Replace(lightForm, *body);
    return body;
}

QRTRef<BodyLoader> QRTVRXRep::OpenBodies(HRESULT& result) const
{
    return QRTRef<BodyLoader>(SceneBodies::Open(_url.c_str(), result).Get());
}

/// Children are held by weak references: those that are replaced leave their list meanwhile.
void QRTVRXRep::InternalSwitchToFull(QRTRep& rep, BodyLoader& loader)
{
    if (auto* const lightForm = As<QRTVizSurfacicRepProxy>(&rep)) {
        BodyLoader* const own = lightForm->GetLoader(); // it may have come from another file
        ReadInPlaceOf(*lightForm, own ? *own : loader);
        return;
    }
    // A file with a path of its own reads itself with its own loader, and its S_FALSE counts for
    // this one too. One without a path is walked like any other rep, with the loader at hand.
    // Without the test against this, the first step would call SwitchToFull on itself without end.
    if (auto* const file = As<QRTVRXRep>(&rep); file && file != this && file->GetUrl()) {
        _lacksBodies |= file->SwitchToFull() == S_FALSE;
        return;
    }
    std::vector<QRTRep_WR> children;
    if (const list<QRTRep>* const current = rep.GetChildren())
        children.assign(current->begin(), current->end());
    // A child that ended after the copy was made gives null and is passed over.
    for (const QRTRep_WR& child : children)
        if (QRTRep* const living = child.GiveRep())
            InternalSwitchToFull(*living, loader);
}

// --- Who needs the bodies ------------------------------------------------------------------------------------------------

list<QRTRep>* QRTVRXRep::GetChildren() const
{
    if (GetSemanticLevel() == SemanticLevel::Everything)
        const_cast<QRTVRXRep*>(this)->SwitchToFull();
    return SafeGetChildren();
}

int QRTVRXRep::GetIsValidTC() const
{
    const std::atomic_ref<bool> areChecked(_areTexturesChecked); // several threads may cull it first
    if (!areChecked) {
        const SemanticLevel level(GetSemanticLevel());
        // The result is stored before the flag is raised, so a thread that sees the flag finds the
        // result. Later changes below the rep aren't looked at again.
        const_cast<QRTVRXRep*>(this)->SetIsValidTC(HasValidTextures(*this, GetGraphicMaterial() != nullptr));
        areChecked = true;
    }
    return QRT3DBagRep::GetIsValidTC();
}

bool QRTVRXRep::NeedsBodies(const QRTRender& render)
{
    return render.GetSemanticLevel() >= 0 || render.ViewMode(HidingFaces | WithoutHidden | Outlines);
}

void QRTVRXRep::Draw(QRTRender& render, int inside)
{
    const bool isLight = render.GetSemanticLevel() < 0;
    // In a light render the base class walks the children as they are; otherwise the present level
    // stays in force.
    const SemanticLevel level(isLight ? SemanticLevel::AsItIs : GetSemanticLevel());
    if (NeedsBodies(render))
        SwitchToFull();
    else if (_loader && !_url.empty()) // else the file around it does
        _loader->NoteView(render);
    QRT3DBagRep::Draw(render, inside);
}

void QRTVRXRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    const bool isLight = render.GetSemanticLevel() < 0;
    const SemanticLevel level(isLight ? SemanticLevel::AsItIs : GetSemanticLevel());
    // Here the semantic level decides alone, whatever the view mode.
    if (!isLight)
        SwitchToFull();
    QRT3DBagRep::DrawPath(render, inside, path);
}

QRT3DBoundingSphere QRTVRXRep::GetShowBoundingElement()
{
    // A question for the bounds reads no bodies.
    const SemanticLevel level(SemanticLevel::AsItIs);
    return QRT3DBagRep::GetShowBoundingElement();
}

// --- A cleverer one ------------------------------------------------------------------------------------------------------

QRTVRXRep* CreateSmartRep(const char* path)
{
    using Create = QRTVRXRep*(const char*);
    // The function is looked up at the first call and the answer is kept, even when it is null.
    static Create* const create =
        reinterpret_cast<Create*>(QRTGetFunctionAddress("QRTSmartLoading", "CreateSmartRepImpl"));
    return create ? create(path) : nullptr;
}
