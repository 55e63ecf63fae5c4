#include "tessellation/QRTVRXRep.h"

#include "foundation/QRTRender.h"
#include "foundation/QRTRepWeakRef.h"
#include "foundation/SemanticLevel.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "settings/QRTVisBaseEnv.h"
#include "system/QRTLibraries.h"
#include "system/QRTProcess.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <vector>

using namespace QRTInternal;

namespace {

/// Only reps that a material reaches need texture coordinates.
bool HasValidTextures(const QRTRep& rep, bool hasMaterial)
{
    if (hasMaterial && rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject()) && !rep.GetIsValidTC())
        return false;
    if (const list<QRTRep>* const children = rep.GetChildren())
        for (const QRTRep* const child : *children)
            if (!HasValidTextures(*child, hasMaterial || child->GetGraphicMaterial()))
                return false;
    return true;
}

void Replace(QRTVizSurfacicRepProxy& lightForm, QRTRep& body)
{
    lightForm.SetAllocMode(0); // the body has taken its primitives over
    const std::unique_ptr<list<QRTRep>> parents(lightForm.GetParentListCopy());
    for (int i = 0; parents && i < parents->Size(); ++i) {
        (*parents)[i]->AddChild(body);
        (*parents)[i]->RemoveChild(lightForm);
    }
    QRTRef<QRTRepWeakRef>::Take(lightForm.GetRepWeakRef())->SetRep(&body); // who held the one now holds the other
    lightForm.Destroy();
}

} // namespace

QRTVRXRep::QRTVRXRep(const char* url) : _url(url ? url : "")
{
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    SetGraphicAttributeSet(look);
    SetGraphicMaterial(new QRTGraphicMaterial);
}

// --- From light to full ------------------------------------------------------------------------------------------------

HRESULT QRTVRXRep::SwitchToFull()
{
    if (_isLoaded || _url.empty())
        return S_OK;
    const SemanticLevel level(SemanticLevel::AsItIs); // the walk below reads no file again
    if (QRTVisBaseEnv::IsDebugLightSceneGraphStack()) {
        QRTBasicStackTrace();
        std::fputc('\n', stderr);
    }
    HRESULT result = S_OK;
    if (const std::unique_ptr<Bodies> bodies = OpenBodies(result)) {
        InternalSwitchToFull(*this, *bodies);
        _isLoaded = true;
    }
    return result;
}

/// Nothing reads scene files yet, so every one of them fails.
std::unique_ptr<QRTVRXRep::Bodies> QRTVRXRep::OpenBodies(HRESULT& result) const
{
    result = E_FAIL;
    return nullptr;
}

/// Children are held by weak references: those that are replaced leave their list meanwhile.
void QRTVRXRep::InternalSwitchToFull(QRTRep& rep, Bodies& bodies)
{
    if (rep.IsAKindOf(QRTVizSurfacicRepProxy::MetaObject())) {
        auto& lightForm = static_cast<QRTVizSurfacicRepProxy&>(rep);
        QRTRep* const body = bodies.Read(lightForm.GetRepPosInStreamer(), lightForm);
        if (body && body != &rep)
            Replace(lightForm, *body);
        return;
    }
    std::vector<QRTRep_WR> children;
    if (const list<QRTRep>* const current = rep.GetChildren())
        children.assign(current->begin(), current->end());
    for (const QRTRep_WR& child : children)
        if (QRTRep* const living = child.GiveRep())
            InternalSwitchToFull(*living, bodies);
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
    if (_areTexturesChecked)
        return QRT3DBagRep::GetIsValidTC();
    _areTexturesChecked = true;
    const SemanticLevel level(GetSemanticLevel());
    return HasValidTextures(*this, GetGraphicMaterial() != nullptr);
}

void QRTVRXRep::Draw(QRTRender& render, int inside)
{
    const bool isLight = render.GetSemanticLevel() < 0;
    const SemanticLevel level(isLight ? SemanticLevel::AsItIs : GetSemanticLevel());
    if (!isLight || render.ViewMode(HidingFaces | WithoutHidden | Outlines))
        SwitchToFull();
    QRT3DBagRep::Draw(render, inside);
}

void QRTVRXRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    const bool isLight = render.GetSemanticLevel() < 0;
    const SemanticLevel level(isLight ? SemanticLevel::AsItIs : GetSemanticLevel());
    if (!isLight)
        SwitchToFull();
    QRT3DBagRep::DrawPath(render, inside, path);
}

QRT3DBoundingSphere QRTVRXRep::GetShowBoundingElement()
{
    const SemanticLevel level(SemanticLevel::AsItIs);
    return QRT3DBagRep::GetShowBoundingElement();
}

// --- A cleverer one ------------------------------------------------------------------------------------------------------

QRTVRXRep* CreateSmartRep(const char* path)
{
    using Create = QRTVRXRep*(const char*);
    static Create* const create =
        reinterpret_cast<Create*>(QRTGetFunctionAddress("QRTSmartLoading", "CreateSmartRepImpl"));
    return create ? create(path) : nullptr;
}
