#pragma once

#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTBaseUnknown.h"

class QRTGraphicWindow;

/// A component that hands the input of a 3D mouse to graphic windows.
class QRTISpaceDriver : public QRTBaseUnknown
{
    QRTDeclareClass(QRTISpaceDriver, QRTBaseUnknown)
public:
    virtual HRESULT RegisterWindow(QRTGraphicWindow* window) = 0;
    virtual HRESULT UnregisterWindow(QRTGraphicWindow* window) = 0;
    virtual HRESULT Reserved() = 0; ///< S_OK; nobody calls it
};
