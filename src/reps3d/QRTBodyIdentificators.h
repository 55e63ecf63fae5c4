#pragma once

#include <cstdint>

class QRTBaseUnknown;

enum QRTIdentType : std::int32_t;

/// Tells which primitive of a body stands for which face, edge or vertex of the modeller, and the other way round. Hosts derive a
/// class from it that knows their modeller.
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
