#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTBaseUnknown;
class QRTRep;
class QRTStreamer;
class QRTVRXSetting;

enum _QRTVizUVRFormat : std::int32_t { QRTNoUVFormat = 0, QRTUVBodies = 1, QRTDmuBodies = 2 };
enum _QRTVizUVRMode : std::int32_t {};

class QRTVizUVRStreamOptions
{
public:
    explicit QRTVizUVRStreamOptions(_QRTVizUVRFormat = QRTNoUVFormat);
    _QRTVizUVRFormat GetStreamingFormat() const;
    void SetStreamingFormat(_QRTVizUVRFormat);
    _QRTVizUVRMode GetUnStreamMode() const;
    void SetUnStreamMode(_QRTVizUVRMode);
    const unsigned& GetUVOptions() const;
    void SetUVOptions(const unsigned&);
    unsigned GetUVRVersion() const;
    unsigned GetUVVersion() const;
    void SetUVVersion(unsigned);
    HRESULT SetTargetVersion(unsigned target, unsigned);
    float GetUVAccuracy() const;
    void SetUVAccuracy(float);
    float GetStreamAccuracy() const;
    void SetStreamAccuracy(float);
    QRTVRXSetting* GetVRXSettings() const;
    void SetVRXSettings(QRTVRXSetting*);
    unsigned GetVRXTargetVersion() const;
    void SetVRXTargetVersion(unsigned);
    QRTListValQRTUnicodeString GetAutoLoadContainerList() const;
    void SetAutoLoadContainerList(const QRTListValQRTUnicodeString&);
    QRTBaseUnknown* GetStreamModelForContainers() const;
    void SetStreamModelForContainers(QRTBaseUnknown*); ///< not owned, like the next
    QRTBaseUnknown* GetUnstreamModelForContainers() const;
    void SetUnstreamModelForContainers(QRTBaseUnknown*);
    unsigned char GetSkipUselessBags() const;
    void SetSkipUselessBags(unsigned char);
    unsigned GetFittingLevel() const;
    unsigned char GetNoMemoryShortTangents() const;
    void SetNoMemoryShortTangents(unsigned char);
    HRESULT Stream(QRTStreamer&);
    HRESULT UnStream(QRTStreamer&);
    HRESULT WriteUVBody(QRTStreamer&, QRTRep*, unsigned char fitted, unsigned level);
    HRESULT ReadUVBody(QRTStreamer&, QRTRep*&);
};
