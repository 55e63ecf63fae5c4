#pragma once

#include "system/QRTBaseUnknown.h"

/// Tells an application what a rep shows. It holds 64 bits, which may be an object, a pointer or a number.
class QRTModelIdentificator : public QRTBaseUnknown
{
    QRTDeclareClass(QRTModelIdentificator, QRTBaseUnknown)
public:
    QRTModelIdentificator() = default;
    QRTModelIdentificator(std::int64_t id) : _id(id) {}
    QRTModelIdentificator(void* id) : _id(reinterpret_cast<std::intptr_t>(id)) {}
    QRTModelIdentificator(QRTBaseUnknown* object) { SetModelId(object); } ///< null stands for 0

    QRTBaseUnknown* GetId() const { return reinterpret_cast<QRTBaseUnknown*>(_id); }
    void* GetVoidId() const { return reinterpret_cast<void*>(_id); }
    std::int64_t GetIntId() const { return _id; }

    void SetModelId(QRTBaseUnknown* object) ///< null changes nothing
    {
        if (!object)
            return;
        const QRTBaseUnknown* const implementation = object->GetImpl(0);
        _id = reinterpret_cast<std::intptr_t>(implementation);
        _isSheetView = implementation->IsAKindOf("QRT2DLayoutViewBackground") != 0;
    }
    void SetModelId(void* id) { *this = QRTModelIdentificator(id); }
    void SetModelId(std::int64_t id) { *this = QRTModelIdentificator(id); }

    /// True: the object was a view on a layout sheet when it was set. It may have ended since.
    bool IsSheetView() const { return _isSheetView; }

private:
    bool _isSheetView = false; // in a gap of the base
    std::int64_t _id = 0;
};
