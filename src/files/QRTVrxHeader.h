#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "mathematics/QRTMathPoint.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTMetaClass.h"

#include <string>
#include <vector>

class QRT3DLightSourceRep;
struct QRT3DViewpoint;
class QRTRep;

class QRTVrxHeader : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVrxHeader, QRTVizBaseIUnknown)
    friend class QRTDmuAccess; ///< sags, gaps, smoothness, time and text mode have no setters
public:
    QRTVrxHeader();
    QRTVrxHeader(const QRTVrxHeader&);
    QRTVrxHeader& operator=(const QRTVrxHeader&);
    ~QRTVrxHeader() override;
    void SetRep(QRTRep*);                                                 ///< measures it
    int GetBoundingBox(QRTMathPointf& lower, QRTMathPointf& upper) const; ///< 0: there is none, nothing is written
    QRTSettingVrx GetSetting() const;
    int GetSetting(int mask) const;
    void SetSetting(QRTSettingVrx);
    int GetVersionNumber() const;
    void SetVersionNumber(int);
    int GetSagMode() const;
    void SetSagMode(int);
    void Get3DSagInformations(int& mode, float& sag, float& second) const;
    void Get2DSagInformations(int& mode, float& sag) const;
    int GetWireGaps() const;
    int GetEdgeSmoothness() const;
    int GetTimeStamp() const;
    int GetK1TextMode() const;
    int GetSensitiveMode() const;
    int GetToleranceScale(float& scale) const;
    void SetToleranceScale(float); ///< 1: several
    char* GetComment() const;
    void SetComment(const char*); ///< a copy for delete[], or null
    void GetLightSources(QRT3DLightSourceRep**& copies, int& count) const;
    void SetLightSources(QRT3DLightSourceRep* const*, int count);
    QRT3DViewpoint* GetViewpoint() const;
    void SetViewpoint(const QRT3DViewpoint*); ///< copies
private:
    QRTSettingVrx _setting{};
    int _version = 0, _wireGaps = 0, _edgeSmoothness = 0, _timeStamp = 0, _k1TextMode = 0, _sensitiveMode = 0;
    int _sagMode3D = -1, _sagMode2D = -1;
    float _sag3D = 0, _secondSag3D = 0, _sag2D = 0, _toleranceScale = 0;
    std::vector<QRTMathPointf> _box;
    std::string _comment; ///< two corners, or none
    std::vector<QRT3DLightSourceRep*> _lights;
    QRT3DViewpoint* _viewpoint = nullptr; ///< own copies
    QRTRep* _rep = nullptr;
};
