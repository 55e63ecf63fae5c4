#pragma once

/// A setting's parameter name and its key in the repository, a link of the list of one controller.
class QRTSysParamMap
{
public:
    QRTSysParamMap(QRTSysParamMap** head, const char* const* names); ///< {parameter, key, null}; joins the list
    ~QRTSysParamMap();                                               ///< leaves the list
    QRTSysParamMap(const QRTSysParamMap&) = delete;
    QRTSysParamMap& operator=(const QRTSysParamMap&) = delete;

    const char* GetParameter() const { return _names[0]; }
    const char* GetKey() const { return _names[1]; }
    const QRTSysParamMap* GetNext() const { return _next; }

private:
    QRTSysParamMap** const _head;
    const char* const* const _names;
    QRTSysParamMap* _next;
};
