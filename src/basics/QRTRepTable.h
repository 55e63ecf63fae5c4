#pragma once

class QRTModelIdentificator;
class QRTRep;

/// An application's table of the reps that show its objects. The library only knows its form.
class QRTRepTable
{
public:
    virtual ~QRTRepTable() = default;

    virtual void Empty() = 0;
    virtual QRTRep* GetAssociatedRep(const QRTModelIdentificator&) const { return nullptr; }
    virtual void SetAssociatedRep(QRTRep*, QRTModelIdentificator&) {}
    virtual void UnreferenceRep(const QRTModelIdentificator&) {}
    virtual int GetAllId(QRTModelIdentificator***) { return 0; } ///< how many
};
