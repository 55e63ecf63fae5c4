#pragma once

#include "basics/QRTVizBaseCodeExtension.h"
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTHLRPlaneView;
class QRTLightXmlElementItf;
class QRTDescribeVrx;
class QRTRep;
class QRTStreamer;
class QRTVRXContainer;
class QRTVRXRep;
class QRTVRXSetting;
class QRTVizUVRStreamOptions;
class QRTVizXMLStreamOptions;
class QRTVizXMLStreamer;

/// A protocol: what other libraries do for a class, whose objects and names QRTVizBaseCodeExtension::GetExt is asked for.
/// Whoever registers an extension makes its record with ClassID()->GetProtocolId().
#define QRTDeclareProtocol(Class)                                                                                      \
    QRTDeclareClass(Class, QRTVizBaseCodeExtension)                                                                    \
public:                                                                                                                \
    static const QRTVizBaseCodeExtensionID* ClassID()                                                                  \
    {                                                                                                                  \
        static const QRTVizBaseCodeExtensionID id(nullptr, nullptr, #Class, nullptr);                                  \
        return &id;                                                                                                    \
    }

/// The records of a class in scene files. Damage marks the stream corrupted.
class QRTProtocolDmuStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolDmuStream)
    virtual HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting* setting, std::int32_t withCode) = 0;
    /// A QRTRep* or a QRTVrxHeader*, the caller's. S_FALSE: a scene that lacks what was damaged.
    virtual HRESULT UnStream(QRTStreamer& streamer, void*& read) = 0;
};

/// The same in compact streams of refinable surfaces.
class QRTProtocolUVRStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolUVRStream)
    virtual HRESULT Stream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, std::int32_t withCode) = 0;
    virtual HRESULT UnStream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, QRTRep*& read) = 0;
};

/// The same in XML documents.
class QRTProtocolXMLStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolXMLStream)
    virtual HRESULT Stream(QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer,
                           const QRTVizXMLStreamOptions& options) = 0;
    virtual HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer,
                             const QRTVizXMLStreamOptions& options, QRTRep*& read) = 0;
};

/// Another rep for the same object. Nobody here asks for it.
class QRTProtocolAlternateRepProvider : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolAlternateRepProvider)
    virtual QRTRep* BuildAternateRep() { return BuildRep(); }
    virtual QRTRep* BuildRep() = 0;
    virtual HRESULT ReleaseRep(QRTRep* rep) = 0;
};

class QRTProtocolHLRPlaneView : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolHLRPlaneView)
    virtual QRTHLRPlaneView* CreatePlaneView() = 0; ///< the caller deletes it
};

// --- Components ----------------------------------------------------------------------------------------------------------

/// The record of QRTDescribeVrx, offered by that class.
class QRTIDmuStream : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIDmuStream, QRTBaseUnknown)
public:
    virtual HRESULT Write(QRTStreamer& streamer, const QRTVRXSetting* setting, std::int32_t = 0) = 0;
    virtual HRESULT Read(QRTStreamer& streamer, QRTDescribeVrx*& read) = 0; ///< a new one, the caller's
};

/// "VRXErrorReporter" tells the user what scene files don't hold.
class QRTIVRXErrorReporter : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXErrorReporter, QRTBaseUnknown)
public:
    virtual HRESULT ReportError(const char* key, const char* catalog, const void* parameters) = 0;
};

class QRTIVRXModel : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXModel, QRTBaseUnknown)
public:
    virtual QRTVRXRep* BuildVRXRep() = 0;
    virtual HRESULT DestroyVRXRep(QRTVRXRep* rep) = 0;
    virtual const QRTVRXSetting* GetVRXSetting() = 0;
    virtual int IsFiltered(const QRTListValQRTUnicodeString& names) = 0;
};

/// For models that only answer what differs: all is written, in the usual way.
class QRTExtIVRXModel : public QRTIVRXModel
{
    QRTDeclareClass(QRTExtIVRXModel, QRTIVRXModel)
public:
    QRTVRXRep* BuildVRXRep() override { return nullptr; }
    HRESULT DestroyVRXRep(QRTVRXRep*) override { return S_OK; }
    const QRTVRXSetting* GetVRXSetting() override { return nullptr; }
    int IsFiltered(const QRTListValQRTUnicodeString&) override { return 1; }
};

// What applications keep beside the scene: a component for each container, of its name

class QRTIVRXContainer : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXContainer, QRTBaseUnknown)
public:
    virtual HRESULT Stream(QRTVRXContainer* container, QRTBaseUnknown* model,
                           QRTRep* rep) = 0; ///< failure: no container
    virtual HRESULT IsShowAndNoShowRequired(QRTBaseUnknown* model, QRTRep* rep, int& answer) = 0;
};

class QRTIUVRContainerUnstream : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIUVRContainerUnstream, QRTBaseUnknown)
public:
    virtual HRESULT UnStream(QRTVRXContainer* container, QRTBaseUnknown* model, QRTRep* rep) = 0;
};
