#pragma once

#include <cstdint>

class QRTBaseUnknown;

enum QRTIdentType : std::int32_t;

/// Leads from the cells of a body to its primitives and back. Hosts derive theirs; this one knows nothing.
class QRTBodyIdentificators
{
public:
    virtual ~QRTBodyIdentificators() = default;

    virtual void Empty() {}
    virtual int AddIdent(QRTIdentType, QRTBaseUnknown*) { return 0; }
    virtual QRTBaseUnknown* GetIdent(QRTIdentType, int) { return nullptr; }
    virtual QRTBaseUnknown* GetIdent(int) { return nullptr; }
    virtual int GetIdentCount(QRTIdentType) { return 0; }
    virtual int GetEdgeIndex(QRTBaseUnknown*) { return -1; } ///< -1: unknown
    virtual int GetIndex(QRTIdentType, QRTBaseUnknown*) { return -1; }
    virtual int GetIndex(QRTBaseUnknown*) { return -1; }
};
