#pragma once

#include "system/QRTBaseUnknown.h"

/// The part of model space that a view shows.
class QRTViewport : public QRTBaseUnknown
{
    QRTDeclareClass(QRTViewport, QRTBaseUnknown)
public:
    /// A snapshot, written into what the storage holds, or made when it is null.
    virtual QRTViewport* Clone(QRTViewport** storage) const = 0;
    virtual QRTViewport* Clone() const = 0;
    virtual int SizeOf() const = 0;

    int IsMalloced() const { return _ownsItself; } ///< 0: a snapshot, which ends with its storage
    void IsMalloced(int owned) { _ownsItself = owned; }

private:
    std::int32_t _ownsItself = 1;
};
