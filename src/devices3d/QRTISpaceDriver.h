#pragma once

#include "system/QRTBaseUnknown.h"

class QRTGraphicWindow;

inline constexpr IID IID_QRTISpaceDriver = "{035A95EF-DE09-44BC-BA00-0FEDDD0FD2F5}"_iid;

/// A component that hands the input of a 3D mouse to graphic windows.
class QRTISpaceDriver : public QRTBaseUnknown
{
    QRTDeclareClass(QRTISpaceDriver, QRTBaseUnknown)
public:
    virtual HRESULT RegisterWindow(QRTGraphicWindow* window) = 0;
    virtual HRESULT UnregisterWindow(QRTGraphicWindow* window) = 0;
    virtual HRESULT Reserved() = 0; ///< S_OK; nobody calls it
};
