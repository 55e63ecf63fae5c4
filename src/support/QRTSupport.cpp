#include "support/QRTSupport.h"

QRTCharacterFont* QRTSupport::_characterFont = nullptr;
int QRTSupport::_MaxNbLight = 0;

QRTSupport::QRTSupport(int, int, const void*) {}

QRTSupport::QRTSupport(const QRTSupport& other) : QRTCallbackManager(other) {}

QRTSupport::~QRTSupport() {}

void QRTSupport::AddViewpoint(QRTViewpoint*, int) {}

void QRTSupport::RemoveViewpoint(QRTViewpoint*) {}

QRTCharacterFont* QRTSupport::GetCharacterFont() const
{
    return nullptr;
}

void QRTSupport::Draw() {}

void QRTSupport::SetBackgroundColor(float, float, float) {}

void QRTSupport::SetGlobalAmbientLight(float, float, float) {}

void QRTSupport::Clear(int, const QRTVisColorf&) {}

void QRTSupport::Clear(int) {}

void QRTSupport::Clear() {}

void QRTSupport::ClearStencil(int) {}

void QRTSupport::EnableStencil() {}

void QRTSupport::DisableStencil() {}

void QRTSupport::FilterDrawToWindow(short, short, short, short) {}

void QRTSupport::Swap() {}

void QRTSupport::SwapBackBuffer() {}

void QRTSupport::SaveRenderBuffer() {}

void QRTSupport::RestoreRenderBuffer() {}

void QRTSupport::SetStereoMode(int, float) {}

void QRTSupport::SwitchBack() {}

void QRTSupport::SwitchFront() {}

void QRTSupport::SwitchBackLeft() {}

void QRTSupport::SwitchBackRight() {}

void QRTSupport::SwitchFrontLeft() {}

void QRTSupport::SwitchFrontRight() {}

void QRTSupport::SetOcclusionMode(short) {}

short QRTSupport::GetOcclusionMode() const
{
    return 0;
}

void QRTSupport::SetLogicalOperation(int) {}

void* QRTSupport::GetContextId()
{
    return nullptr;
}

void* QRTSupport::GetLocalContextId()
{
    return nullptr;
}

void* QRTSupport::GetSupportId()
{
    return nullptr;
}

QRTCullingRender* QRTSupport::CreateCullingRender()
{
    return nullptr;
}

QRTDrawRender* QRTSupport::CreateDrawingRender()
{
    return nullptr;
}

list<QRTViewpoint> QRTSupport::Culling(list<QRTViewpoint>&)
{
    return {};
}

void QRTSupport::Drawing(list<QRTViewpoint>&) {}

void QRTSupport::DrawWithRender(QRTRender&, list<QRTViewpoint>&) {}

void QRTSupport::SetViewportSize(int, int) {}

void* QRTSupport::ReadZBuffer(int)
{
    return nullptr;
}

void QRTSupport::WriteZBuffer(int, void*) {}

void QRTSupport::RendertoPixelBuffer(int) {}

void QRTSupport::SetMultiThreadCullingMode(int) {}

void QRTSupport::DrawMapToWindow(int, float, float, float, float) {}

void QRTSupport::DrawMapToWindow(QRTVisuTexture*, float, float, float, float) {}

void QRTSupport::SetShadowMapSize(int) {}

void QRTSupport::SetShadowMode(QRTVisShadowMode) {}

void QRTSupport::SetShadowOnFlag(unsigned char) {}

int QRTSupport::IsShadowMappingPossible(QRTVisShadowVersion)
{
    return 0;
}

int QRTSupport::IsShadowMappingPossible()
{
    return 0;
}

QRTPixelImage* QRTSupport::GrabPixelImage(int, int, int, int, QRTPixelImage*, int)
{
    return nullptr;
}

QRTPixelImage* QRTSupport::GrabPixelZImage(int, int, int, int, QRTTexturePixelImage*, int)
{
    return nullptr;
}

void QRTSupport::GrabZToTexture(int, int, int, int, QRTVisuTexture*) {}

void QRTSupport::EmptySprites() {}

void QRTSupport::ReadSprites(int) {}

void QRTSupport::GetSprites(void**, void**) {}

void QRTSupport::ComputeVideoSize() {}

QRTVisuContext* QRTSupport::GetVisuContext()
{
    return nullptr;
}

HRESULT QRTSupport::GivePBuffer(int&, int&)
{
    return E_FAIL;
}

void QRTSupport::UnsetContext() {}

short QRTSupport::SetContext()
{
    return 1;
}

void QRTSupport::SetShadowOffset() {}

void QRTSupport::UnsetShadowOffset() {}

void QRTSupport::DrawSpot(float, float, QRT4x4Matrix) {}

unsigned QRTSupport::PolyhedralHLR()
{
    return 0;
}

void QRTSupport::FillRenderWithFilter(QRTRepRender&) {}

void QRTSupport::ResetDL(const list<QRTViewpoint>&) {}

l_QRTSupport* QRTSupport::GetLetter() const
{
    return nullptr;
}

_QRTOGLDrawMode QRTSupport::GetOGLRenderDrawMode() const
{
    return {};
}

int QRTSupport::GetSeeThruMode() const
{
    return 0;
}

QRTMathPlane* QRTSupport::GetSeeThruPlane() const
{
    return nullptr;
}

int QRTSupport::GetBoxNbPlane() const
{
    return 0;
}

void QRTSupport::GetBoxPointAndNormal(QRTMathPointf**, QRTMathDirectionf**) {}

int QRTSupport::IsClipped(float**, float**, int*)
{
    return 0;
}

void QRTSupport::GetOcclusionMaps(float**, float**, float**, float**, float**) {}

void QRTSupport::LockUpdatePassAlgoFlag() {}

void QRTSupport::UnlockUpdatePassAlgoFlag() {}

int QRTSupport::GetExposeJustDoneFlag() const
{
    return 0;
}

const list<QRTViewpoint>& QRTSupport::GetListOfViewpoint() const
{
    static list<QRTViewpoint> none;
    return none;
}

QRTColorMap* QRTSupport::GetQRTColorMap() const
{
    return nullptr;
}

float QRTSupport::GetSagPrecision() const
{
    return 0;
}

void QRTSupport::SetSagPrecision(float) {}

int QRTSupport::GetCullingPrecision() const
{
    return 0;
}

void QRTSupport::SetCullingPrecision(int) {}

void QRTSupport::GetWidthAndHeight(float&, float&) const {}

void QRTSupport::SetWidthAndHeight(float, float) {}

float QRTSupport::GetRatioWH() const
{
    return 0;
}

void QRTSupport::SetRatioWH(float) {}

float QRTSupport::GetMMInSupportUnit() const
{
    return 0;
}

void QRTSupport::SetMMInSupportUnit(float) {}

int QRTSupport::ViewMode(int) const
{
    return 0;
}

int QRTSupport::GetViewMode() const
{
    return 0;
}

void QRTSupport::SetViewMode(int, int) {}

int QRTSupport::GetPolygonMode() const
{
    return 0;
}

int QRTSupport::GetTransparencyMode() const
{
    return 0;
}

void QRTSupport::SetTransparencyMode(int) {}

int QRTSupport::GetBackground3DViewMode() const
{
    return 0;
}

void QRTSupport::SetBackground3DViewMode(int) {}

void QRTSupport::GetStereoMode(int*, float*) const {}

int QRTSupport::IsLightingDisabled() const
{
    return 0;
}

void QRTSupport::DisableLighting(int) {}

int QRTSupport::AreSpritesActivated() const
{
    return 0;
}

void QRTSupport::ActivateSprites(int) {}

void QRTSupport::StartTimer() {}

void QRTSupport::SuspendTimer() {}

void QRTSupport::ResetTimer() {}

void QRTSupport::StopTimer() {}
