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

#define QRTDeclareProtocol(Class)                                                                                      \
    QRTDeclareClass(Class, QRTVizBaseCodeExtension)                                                                    \
public:                                                                                                                \
    static const QRTVizBaseCodeExtensionID* ClassID()                                                                  \
    {                                                                                                                  \
        static const QRTVizBaseCodeExtensionID id(nullptr, nullptr, #Class, nullptr);                                  \
        return &id;                                                                                                    \
    }

class QRTProtocolDmuStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolDmuStream) virtual HRESULT
        Stream(QRTStreamer&, const QRTVRXSetting*, std::int32_t withCode) = 0;
    virtual HRESULT UnStream(QRTStreamer&, void*& read) = 0; ///< a QRTRep* or a QRTVrxHeader*
};
class QRTProtocolUVRStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolUVRStream) virtual HRESULT
        Stream(QRTStreamer&, QRTVizUVRStreamOptions&, std::int32_t withCode) = 0;
    virtual HRESULT UnStream(QRTStreamer&, QRTVizUVRStreamOptions&, QRTRep*& read) = 0;
};
class QRTProtocolXMLStream : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(QRTProtocolXMLStream) virtual HRESULT
        Stream(QRTLightXmlElementItf&, QRTVizXMLStreamer&, const QRTVizXMLStreamOptions&) = 0;
    virtual HRESULT UnStream(const QRTLightXmlElementItf&, QRTVizXMLStreamer&, const QRTVizXMLStreamOptions&,
                             QRTRep*& read) = 0;
};
class QRTProtocolAlternateRepProvider : public QRTVizBaseCodeExtension ///< nobody here asks for it
{
    QRTDeclareProtocol(QRTProtocolAlternateRepProvider) virtual QRTRep* BuildAternateRep() { return BuildRep(); }
    virtual QRTRep* BuildRep() = 0;
    virtual HRESULT ReleaseRep(QRTRep*) = 0;
};
class QRTProtocolHLRPlaneView : public QRTVizBaseCodeExtension
{
    QRTDeclareProtocol(
        QRTProtocolHLRPlaneView) virtual QRTHLRPlaneView* CreatePlaneView() = 0; ///< the caller deletes it.
};

// Components
class QRTIDmuStream : public QRTBaseUnknown ///< of "QRTDescribeVrx"
{
    QRTDeclareClass(QRTIDmuStream, QRTBaseUnknown)
public:
    virtual HRESULT Write(QRTStreamer&, const QRTVRXSetting*, std::int32_t flag = 0) = 0;
    virtual HRESULT Read(QRTStreamer&, QRTDescribeVrx*& read) = 0;
};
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
    virtual HRESULT DestroyVRXRep(QRTVRXRep*) = 0;
    virtual const QRTVRXSetting* GetVRXSetting() = 0;
    virtual int IsFiltered(const QRTListValQRTUnicodeString&) = 0;
};
class QRTIVRXContainer : public QRTBaseUnknown ///< the host's containers, written () …
{
    QRTDeclareClass(QRTIVRXContainer, QRTBaseUnknown)
public:
    virtual HRESULT Stream(QRTVRXContainer*, QRTBaseUnknown* model, QRTRep*) = 0;
    virtual HRESULT IsShowAndNoShowRequired(QRTBaseUnknown* model, QRTRep*, int& answer) = 0;
};
class QRTIUVRContainerUnstream : public QRTBaseUnknown ///< … and read
{
    QRTDeclareClass(QRTIUVRContainerUnstream, QRTBaseUnknown)
public:
    virtual HRESULT UnStream(QRTVRXContainer*, QRTBaseUnknown* model, QRTRep*) = 0;
};
