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

/// Declares a protocol, which is something that plug-ins do for the objects of a class. QRTVizBaseCodeExtension::GetExt finds the
/// plug-in for an object. A plug-in registers what it does under ClassID()->GetProtocolId().
#define QRTDeclareProtocol(Class)                                                                                      \
    QRTDeclareClass(Class, QRTVizBaseCodeExtension)                                                                    \
public:                                                                                                                \
    static const QRTVizBaseCodeExtensionID* ClassID()                                                                  \
    {                                                                                                                  \
        static const QRTVizBaseCodeExtensionID id(nullptr, nullptr, #Class, nullptr);                                  \
        return &id;                                                                                                    \
    }

/// Writes the objects of a class into scene files, and reads them. Where a file is damaged, the stream is marked as corrupted.
class QRTProtocolDmuStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolDmuStream)
    virtual HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting* setting, std::int32_t withCode) = 0;
    /// `read` becomes a QRTRep* or a QRTVrxHeader*, which belongs to the caller. S_FALSE: the scene lacks parts that were damaged.
    virtual HRESULT UnStream(QRTStreamer& streamer, void*& read) = 0;
};

/// Writes the objects of a class into compact files of surfaces that can be refined, and reads them.
class QRTProtocolUVRStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolUVRStream)
    virtual HRESULT Stream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, std::int32_t withCode) = 0;
    virtual HRESULT UnStream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, QRTRep*& read) = 0;
};

/// Writes the objects of a class into XML documents, and reads them.
class QRTProtocolXMLStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolXMLStream)
    virtual HRESULT Stream(QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer,
                           const QRTVizXMLStreamOptions& options) = 0;
    virtual HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer,
                             const QRTVizXMLStreamOptions& options, QRTRep*& read) = 0;
};

/// Makes another rep for the same object. The library itself doesn't ask for it.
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

/// Writes a QRTDescribeVrx into a file, and reads it.
class QRTIDmuStream : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIDmuStream, QRTBaseUnknown)
public:
    virtual HRESULT Write(QRTStreamer& streamer, const QRTVRXSetting* setting, std::int32_t = 0) = 0;
    virtual HRESULT Read(QRTStreamer& streamer, QRTDescribeVrx*& read) = 0; ///< the new object belongs to the caller
};

/// The component "VRXErrorReporter" tells the user what a scene file couldn't keep.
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

/// A model that writes everything in the usual way. Derive from it to change single answers.
class QRTExtIVRXModel : public QRTIVRXModel
{
    QRTDeclareClass(QRTExtIVRXModel, QRTIVRXModel)
public:
    QRTVRXRep* BuildVRXRep() override { return nullptr; }
    HRESULT DestroyVRXRep(QRTVRXRep*) override { return S_OK; }
    const QRTVRXSetting* GetVRXSetting() override { return nullptr; }
    int IsFiltered(const QRTListValQRTUnicodeString&) override { return 1; }
};

// Data that applications keep beside the scene. Each container is a component with the container's name

class QRTIVRXContainer : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVRXContainer, QRTBaseUnknown)
public:
    virtual HRESULT Stream(QRTVRXContainer* container, QRTBaseUnknown* model,
                           QRTRep* rep) = 0; ///< a failure: there is no container
    virtual HRESULT IsShowAndNoShowRequired(QRTBaseUnknown* model, QRTRep* rep, int& answer) = 0;
};

class QRTIUVRContainerUnstream : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIUVRContainerUnstream, QRTBaseUnknown)
public:
    virtual HRESULT UnStream(QRTVRXContainer* container, QRTBaseUnknown* model, QRTRep* rep) = 0;
};
