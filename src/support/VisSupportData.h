#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"
#include "system/QRTRef.h"

class QRT3DLightSourceRep;
class QRTColorMap;
class QRTDataShadowMapping;
class QRTGraphicMaterial;
class QRTSupport;
class QRTViewpoint;
class QRTVisInfiniteEnvironmentOverload;

/// What a support shows and how, free of the support itself: from it others of any size are made.
class VisSupportData : public QRTVizBaseIUnknown
{
public:
    VisSupportData(int width, int height); ///< without views; AddViewpoint brings them
    explicit VisSupportData(const QRTSupport& support);
    VisSupportData(const VisSupportData& other); ///< stereo, occlusion and the look through the scene begin anew
    VisSupportData& operator=(const VisSupportData&) = delete;
    ~VisSupportData() override;

    /// Gives a support all of it. The views are clones that show the same reps; they come behind those that it has.
    virtual void InitSupport(QRTSupport& support);
    virtual void AddViewpoint(QRTViewpoint* viewpoint, int afterEqual); ///< takes the caller's reference over
    virtual void RemoveViewpoint(QRTViewpoint* viewpoint);              ///< and hands it back
    void ReplaceViewpoint(QRTViewpoint* former, QRTViewpoint* viewpoint);
    virtual void SetShadowOnFlag(unsigned char on);

    const QRTList<QRTViewpoint>& GetListOfViewpoint() const;
    void GetWidthAndHeight(float& width, float& height) const;
    void SetWidthAndHeight(float width, float height);
    float GetRatioWH() const;
    float GetMMInSupportUnit() const;
    QRTColorMap* GetColorMap() const;
    void SetBackgroundColor(float red, float green, float blue);
    QRTGraphicMaterial* GetGraphicMaterial() const;
    void SetGraphicMaterial(QRTGraphicMaterial* material);
    void SetAntiAliasingMode(int mode);
    void SetBlankingPolygonMode(int mode);

    void AddClippingPlane(int count, const float* points, const float* normals, int flag); ///< up to six
    void RemoveClippingPlane();
    int IsClipped(float** points, float** normals, int* flag); ///< the number of planes
    int GetClippingPlaneInfo(float** points, float** normals, int* flag) { return IsClipped(points, normals, flag); }

    void AddShadowingLight(QRT3DLightSourceRep* light);
    QRTDataShadowMapping* GetShadowMappingData(int i) const; ///< null past the end
    unsigned char GetShadowOnFlag() const;
    int IsMirroringActivated() const; ///< also by the surroundings
    bool HasEffectsOverView() const;  ///< mirrors, glow, shaded corners, halos: each pixel depends on others
    float GetReachOfShade() const;    ///< … and in corners on those so far from it, as a share of the width

    void PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload); ///< null: the last one

private:
    const QRTRef<QRTSupport> _kept; // never drawn
};
