#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

#include <array>
#include <vector>

class QRTFrameData;
class QRTVisuContext;
class QRTVisuTexture;
struct QRTVisInfiniteSSAOUpdateData;

/// The shade that parts throw on what lies near them: worked out from a picture of depths and one of normals in one step, or
/// in three with smoothing.
class QRTVisSSAO : public QRTVizBaseIUnknown
{
public:
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data);
    /// For while something moves: null when there is to be none then, and the other one where the quality allows that.
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data, const QRTVisSSAOQualityData& quality, QRTVisSSAO* still);
    ~QRTVisSSAO() override;
    const QRTVisSSAOGIEnvData& GetData() const { return _data; }
    bool HasPlaneInMap() const { return _data._usePlane; }

    void InitFrameData(const QRTFrameData& frame, QRTVisInfiniteSSAOUpdateData& update); ///< the scene's thread
    void UpdateFromFrameData(const QRTVisInfiniteSSAOUpdateData& update);

    int GetNumStep() const { return _data._blur ? StepCount : 1; }
    int GetStep() const { return _step; }
    void ResetStep() { _step = 0; }
    void NextStep() { ++_step; }
    QRTGraphicMaterial* GetMaterial() const;                                         ///< of the step
    QRTGraphicMaterial* GetNormalAlphaMapMaterial() const { return _normals.Get(); } ///< for the picture of normals

    void ChooseView(unsigned number); ///< each main view has maps of its own, in the order in which they are drawn
    void SetZMapTexture(QRTVisuTexture* texture);
    void SetNormalAlphaMapTexture(QRTVisuTexture* texture);
    void SetSSAOMapTexture(QRTVisuTexture* texture);
    QRTVisuTexture* GetNormalAlphaMapTexture() const;
    QRTVisuTexture* GetSSAOMapTexture() const;

    int Bind(QRTVisuContext* context, int width, int height); ///< 0: this step can't be drawn
    void UnBind(QRTVisuContext* context);
    void CleanAfterDraw();

private:
    static constexpr int StepCount = 3;
    enum Map { Depths, Normals, Shade, MapCount };

    explicit QRTVisSSAO(const QRTVisSSAOGIEnvData& data);
    void SetMap(Map map, QRTVisuTexture* texture);

    const QRTVisSSAOGIEnvData _data;
    std::vector<std::array<QRTRef<QRTVisuTexture>, MapCount>> _maps; // of each view
    unsigned _view = 0;
    QRTInternal::HeldMaterial _materials[StepCount], _normals;
    int _step = 0, _projection = -1;
    bool _isSmooth = false;
    float _radius = 1;
};
