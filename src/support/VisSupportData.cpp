/*
 * Keeps the description of a picture, its views and its settings, in a QRTSupport of its own, to
 * which most methods just pass their call on. InitSupport is the way out: it gives clones of the
 * views and the settings to another support, which can then be resized and drawn while the kept
 * one stays as it was. VisSupportLayout also asks HasEffectsOverView and GetReachOfShade, to learn
 * whether and how far its tiles must overlap.
 */
#include "support/VisSupportData.h"

#include "environments/QRTVisInfiniteEnvironment.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRTViewpoint.h"

VisSupportData::VisSupportData(int width, int height) : _kept(QRTMake<QRTSupport>(width, height, nullptr))
{
    _kept->SetLightViewerMode(0);
}

VisSupportData::VisSupportData(const QRTSupport& support) : VisSupportData(0, 0)
{
    _kept->TakeSettingsOf(support);
    for (QRTViewpoint* const viewpoint : support.GetListOfViewpoint()) {
        // The views are shared with the given support, not cloned. AddViewpoint takes a reference
        // over, so one is added first; without it both supports would count on the same one.
        viewpoint->AddRef();
        _kept->AddViewpoint(viewpoint, 1);
    }
}

// The copy gets a kept support of its own, so that settings changed in one don't show in the
// other.
VisSupportData::VisSupportData(const VisSupportData& other)
    : QRTVizBaseIUnknown(other), _kept(QRTMake<QRTSupport>(*other._kept))
{}

VisSupportData::~VisSupportData() = default;

void VisSupportData::InitSupport(QRTSupport& support)
{
    // Clones go out rather than the kept views, so that their zoom and viewport can be changed, as
    // VisSupportLayout does, without touching what is kept here.
    for (QRTViewpoint* const viewpoint : _kept->GetListOfViewpoint())
        support._viewpoints.Append(viewpoint->FullClone());
    support.TakeSettingsOf(*_kept);
}

// --- Views -----------------------------------------------------------------------------------------------------------

const list<QRTViewpoint>& VisSupportData::GetListOfViewpoint() const
{
    return _kept->GetListOfViewpoint();
}

void VisSupportData::AddViewpoint(QRTViewpoint* viewpoint, int afterEqual)
{
    _kept->AddViewpoint(viewpoint, afterEqual);
}

void VisSupportData::RemoveViewpoint(QRTViewpoint* viewpoint)
{
    // Null is ignored. The list is changed directly, past the support's own method, and the
    // reference that it held is the caller's from then on.
    if (viewpoint)
        _kept->_viewpoints.RemoveItem(viewpoint); // whoever shows it needs no new frame
}

void VisSupportData::ReplaceViewpoint(QRTViewpoint* former, QRTViewpoint* viewpoint)
{
    _kept->ReplaceViewpoint(former, viewpoint);
}

// --- Settings --------------------------------------------------------------------------------------------------------

void VisSupportData::GetWidthAndHeight(float& width, float& height) const
{
    _kept->GetWidthAndHeight(width, height);
}

void VisSupportData::SetWidthAndHeight(float width, float height)
{
    _kept->SetWidthAndHeight(width, height);
}

float VisSupportData::GetRatioWH() const
{
    return _kept->GetRatioWH();
}

float VisSupportData::GetMMInSupportUnit() const
{
    return _kept->GetMMInSupportUnit();
}

QRTColorMap* VisSupportData::GetColorMap() const
{
    return _kept->GetColorMap();
}

void VisSupportData::SetBackgroundColor(float red, float green, float blue)
{
    _kept->SetBackgroundColor(red, green, blue);
}

QRTGraphicMaterial* VisSupportData::GetGraphicMaterial() const
{
    return _kept->GetGraphicMaterial();
}

void VisSupportData::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    _kept->SetGraphicMaterial(material);
}

void VisSupportData::SetAntiAliasingMode(int mode)
{
    _kept->SetAntiAliasingMode(mode);
}

void VisSupportData::SetBlankingPolygonMode(int mode)
{
    _kept->SetBlankingPolygonMode(mode);
}

void VisSupportData::AddClippingPlane(int count, const float* points, const float* normals, int flag)
{
    _kept->AddClippingPlane(count, points, normals, flag);
}

void VisSupportData::RemoveClippingPlane()
{
    _kept->RemoveClippingPlane();
}

int VisSupportData::IsClipped(float** points, float** normals, int* flag)
{
    return _kept->IsClipped(points, normals, flag);
}

void VisSupportData::AddShadowingLight(QRT3DLightSourceRep* light)
{
    _kept->AddShadowingLight(light);
}

QRTDataShadowMapping* VisSupportData::GetShadowMappingData(int i) const
{
    return _kept->GetShadowMappingData(i);
}

void VisSupportData::SetShadowOnFlag(unsigned char on)
{
    _kept->SetShadowOnFlag(on);
}

unsigned char VisSupportData::GetShadowOnFlag() const
{
    return _kept->GetShadowOnFlag();
}

int VisSupportData::IsMirroringActivated() const
{
    return _kept->_surroundings.WantsMirrors();
}

bool VisSupportData::HasEffectsOverView() const
{
    // One effect is enough. The tiles then overlap, since a pixel at the border of one needs
    // neighbours that lie in the next.
    return IsMirroringActivated() || _kept->IsGlowingActivated() || _kept->IsSSAOActivated() ||
           _kept->IsAdvancedHighlightActivated();
}

float VisSupportData::GetReachOfShade() const
{
    // With 0 SeeShadeWhole leaves the size of tiles alone.
    if (!_kept->IsSSAOActivated())
        return 0;
    QRTVisSSAOGIEnvData shade;
    // Take adopts the reference that comes with the clone, which is thus given up at the end of
    // this statement, after shade has been filled.
    QRTRef<QRTVisInfiniteEnvironment>::Take(_kept->GetCloneOfInfiniteEnvironment())->GetSSAOGIData(shade);
    // A radius of 0.1 gives 0.05, which is 100 pixels in a picture 2000 pixels wide.
    return shade._adaptativeMaxRadius / 2;
}

void VisSupportData::PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    _kept->PushOverloadInfiniteEnvironment(overload);
}

void VisSupportData::PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    _kept->PopOverloadInfiniteEnvironment(overload);
}
