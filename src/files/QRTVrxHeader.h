#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "mathematics/QRTMathPoint.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTMetaClass.h"

#include <string>
#include <vector>

class QRT3DLightSourceRep;
class QRT3DViewpoint;
class QRTRep;

/// What a scene file tells before the scene is read: a box round the scene, how fine its bodies are, a comment, and lights and a
/// camera to look at it. The header has its own copies of lights, camera and comment.
class QRTVrxHeader : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVrxHeader, QRTVizBaseIUnknown)
    friend class QRTDmuAccess; // sags, gaps, smoothness, time and text mode have no setters

public:
    QRTVrxHeader();
    QRTVrxHeader(const QRTVrxHeader& other);
    QRTVrxHeader& operator=(const QRTVrxHeader& other);
    ~QRTVrxHeader() override;

    /// Finds the scale of the scene, and its box without drawings.
    void SetRep(QRTRep* rep);
    /// 0: there is no box, and the arguments stay as they are.
    int GetBoundingBox(QRTMathPointf& lower, QRTMathPointf& upper) const;

    QRTSettingVrx GetSetting() const { return _setting; }
    int GetSetting(int mask) const { return _setting & mask; }
    void SetSetting(QRTSettingVrx setting) { _setting = setting; }
    int GetVersionNumber() const { return _version; }
    void SetVersionNumber(int version) { _version = version; }

    // How fine bodies and drawings are. Mode -1: unknown, 0: in proportion to their size, 1: the same for all
    int GetSagMode() const { return _sagMode3D; }
    void SetSagMode(int mode) { _sagMode3D = mode; }
    void Get3DSagInformations(int& mode, float& sag, float& second) const;
    void Get2DSagInformations(int& mode, float& sag) const;

    int GetWireGaps() const { return _wireGaps; }
    int GetEdgeSmoothness() const { return _edgeSmoothness; }
    int GetTimeStamp() const { return _timeStamp; }
    int GetK1TextMode() const { return _k1TextMode; }
    int GetSensitiveMode() const { return _sensitiveMode; }

    /// 1: parts have several scales, and `scale` is 0. 0: the scene has one, or none.
    int GetToleranceScale(float& scale) const;
    void SetToleranceScale(float scale) { _toleranceScale = scale; }

    char* GetComment() const; ///< the caller ends it by delete[]; null: there is none
    void SetComment(const char* text);
    /// Copies of the lights, in an array that the caller ends by delete[].
    void GetLightSources(QRT3DLightSourceRep**& lights, int& count) const;
    void SetLightSources(QRT3DLightSourceRep* const* lights, int count); ///< with 0 lights the present ones stay
    QRT3DViewpoint* GetViewpoint() const;                                ///< a copy of the camera; null: there is none
    /// Null changes nothing. Files keep what decides about the picture, and the gravity.
    void SetViewpoint(const QRT3DViewpoint* viewpoint);

private:
    static constexpr float SeveralScales = -1;

    void EndLights();
    void Measure();
    bool NoteScales(QRTRep& rep);

    QRTSettingVrx _setting{};
    int _version = 0, _wireGaps = 0, _edgeSmoothness = 0, _timeStamp = 0, _k1TextMode = 0, _sensitiveMode = 0;
    int _sagMode3D = -1, _sagMode2D = -1;
    float _sag3D = 0, _secondSag3D = 0, _sag2D = 0, _toleranceScale = 0;
    std::vector<QRTMathPointf> _box; // two corners, or none
    std::string _comment;
    std::vector<QRT3DLightSourceRep*> _lights;
    QRT3DViewpoint* _viewpoint = nullptr;
    QRTRep* _rep = nullptr; // the host's
};

/// S_OK: curves and surfaces of the file are as fine as this session would make them.
HRESULT CompareVrxHeaderWithSession(QRTVrxHeader* header);
