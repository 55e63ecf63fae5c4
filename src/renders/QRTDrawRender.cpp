#include "renders/QRTDrawRender.h"

double _X_CurrentPixelJitteringValue = 0, _Y_CurrentPixelJitteringValue = 0;

QRTDrawRender::QRTDrawRender(const QRTSupport& support) : QRTRender(support) {}

QRTDrawRender::~QRTDrawRender() {}

void QRTDrawRender::BeginDrawLeft(QRTViewpoint&, int, float) {}

void QRTDrawRender::BeginDrawRight(QRTViewpoint&, int, float) {}

void QRTDrawRender::DrawDLL(const list<QRTPooledDisplayList>&, QRTVizElementType) {}

void QRTDrawRender::BeginDrawDL(QRTVizElementType) {}

void QRTDrawRender::DrawDL(QRTDisplayList&, QRTVizElementType) {}

void QRTDrawRender::EndDrawDL(QRTVizElementType) {}

void QRTDrawRender::EndJitteringDraw(unsigned) {}

void QRTDrawRender::DrawHardwareShadowing(QRT3DViewpoint*) {}

void QRTDrawRender::DrawShaderShadowing(QRT3DViewpoint*) {}

void QRTDrawRender::DrawDualMapShadowing(QRT3DViewpoint*) {}

int QRTDrawRender::IsHardwareShadowingEnabled()
{
    return 0;
}

int QRTDrawRender::IsShaderShadowingEnabled()
{
    return 0;
}

int QRTDrawRender::IsDualMapShadowingEnabled()
{
    return 0;
}

void QRTDrawRender::SetColor(float, float, float, float) {}

void QRTDrawRender::SetRepViewMode(QRTVizElementType, int) {}

int QRTDrawRender::FxUpdatePass(bool, int&, int*&, void**&)
{
    return 1;
}

int QRTDrawRender::CgFxUpdatePass(bool, int&, int*&, void**&)
{
    return 1;
}

void QRTDrawRender::DrawClippingPlanes(float*) {}

void QRTDrawRender::DrawClippingPlanesPass2(float*) {}

void QRTDrawRender::EndDrawClippingPlanes(float*) {}

void QRTDrawRender::DrawClippingSections(l_QRTVisClippingSectionsFilter*) {}

void QRTDrawRender::DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter*) {}

void QRTDrawRender::EndDrawClippingSections(l_QRTVisClippingSectionsFilter*) {}

void QRTDrawRender::DrawSubClippingSections(l_QRTVisClippingSectionsFilter*, int) {}

void QRTDrawRender::DrawSubClippingSectionsPass2(l_QRTVisClippingSectionsFilter*, int) {}

void QRTDrawRender::EndDrawSubClippingSections(l_QRTVisClippingSectionsFilter*) {}

void QRTDrawRender::Draw2DGeometricText(QRT2DGeometricTextGP&, QRTViewpoint*, QRTViewport*) {}

void QRTDrawRender::Draw2DArcCircle(QRT2DArcCircleGP&, QRTViewpoint*, QRTViewport*) {}

void QRTDrawRender::Draw2DArcEllipse(QRT2DArcEllipseGP&, QRTViewpoint*, QRTViewport*) {}

void QRTDrawRender::DrawInfiniteBackgrounds(const list<QRTVisInfiniteBackground>&) {}

void QRTDrawRender::DrawInfinitePlane(QRTVisInfinitePlane&, float) {}

void QRTDrawRender::DrawGlowing(QRTVisGlowing*) {}

void QRTDrawRender::DrawSSAO(QRTVisSSAO*) {}

void QRTDrawRender::DrawAdvancedHighlight(l_QRTVisAdvancedHighlight*) {}

void QRTDrawRender::GetClippingVolumeDomains(float*&, float*&, int&, int*&, int*&, int&) {}

int QRTDrawRender::IsClippingSectionsPass2Activated()
{
    return 0;
}

void QRTDrawRender::Draw3DMirror(QRT3DMirrorGP&, unsigned) {}

void QRTDrawRender::BlendShadowOnScene() {}

void QRTDrawRender::BindShaderShadowTexture() {}

void QRTDrawRender::UnbindShaderShadowTexture() {}

void QRTDrawRender::ResetDefaultFxMaterial() {}

void QRTDrawRender::SetDefaultFxMaterial(QRTGraphicMaterial*) {}

void QRTDrawRender::SetAlphaTransparency(int) {}

int QRTDrawRender::DrawsLeaves(QRTVizElementType)
{
    return 0;
}

void QRTDrawRender::DrawLeaves(const QRTLeafBlock&, std::span<const std::uint32_t>) {}

void QRTDrawRender::DrawDynamicGP(QRTDynamicGP&) {}

void QRTDrawRender::DrawDynamicGP(QRTDynamicGP&, QRTViewpoint*, QRTViewport*) {}

void QRTDrawRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive&) {}

void QRTDrawRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive&, QRTViewpoint*, QRTViewport*) {}

void QRTDrawRender::SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment*) {}

void QRTDrawRender::SetMirroring(l_QRT3DMirroring*) {}

void QRTDrawRender::SetAdvancedHighlight(l_QRTVisAdvancedHighlight*) {}

int QRTDrawRender::IsAdvancedHighlightActivated() const
{
    return 0;
}

void QRTDrawRender::SetShadowMappingDataList(const list<QRTDataShadowMapping>&) {}

QRTDataShadowMapping* QRTDrawRender::GetShadowMappingData(int) const
{
    return nullptr;
}

void QRTDrawRender::SetWorkingShadowLightNumber(unsigned) {}

unsigned QRTDrawRender::GetWorkingShadowLightNumber() const
{
    return 0;
}

void QRTDrawRender::SetBlendingShadowMaterial(QRTGraphicMaterial*) {}

void QRTDrawRender::SetVisuStateMachine(QRTVisuStateMachine*) {}

void QRTDrawRender::SetRenderMode(QRTRenderMode) {}

QRTDrawRender::QRTRenderMode QRTDrawRender::GetRenderMode() const
{
    return {};
}

void QRTDrawRender::SetRenderShadowStage(int) {}

int QRTDrawRender::GetRenderShadowStage() const
{
    return 0;
}

void QRTDrawRender::SetNbJitteringSamples(int) {}

int QRTDrawRender::GetNbJitteringSamples() const
{
    return 0;
}

void QRTDrawRender::SetSubSupportData(const VisSubSupportData&) {}

void QRTDrawRender::FilterDialog(int) {}

void QRTDrawRender::DeactivateFSAA() {}

void QRTDrawRender::LockMaterialChg(unsigned) {}

void QRTDrawRender::UnlockMaterialChg() {}

void QRTDrawRender::GetGlobalAmbientLight(float&, float&, float&) const {}

void QRTDrawRender::GetGLViewportInSubSupportContext(QRTViewpoint*, int&, int&, int&, int&, int&, int&) const {}

QRTDrawRender::QRTDrawRender(const QRTDrawRender& parent) : QRTRender(parent) {}

void QRTDrawRender::GetViewDirection(float*) const {}

void QRTDrawRender::DrawStandard3DViewpoint(QRT3DViewpoint&) {}

void QRTDrawRender::DrawZ(QRT3DViewpoint&) {}

void QRTDrawRender::DrawSeeThru(QRT3DViewpoint&) {}

void QRTDrawRender::DrawShadowInScene(QRT3DViewpoint&) {}
