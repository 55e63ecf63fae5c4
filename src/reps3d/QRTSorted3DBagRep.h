#pragma once

#include "reps3d/QRT3DBagRep.h"

/// The bag of highlighted reps that a 3D viewpoint owns. Many come and go at once: its sphere grows in place, and a
/// series of removals ends with one `EndRemoveChildren`.
class QRTSorted3DBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTSorted3DBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRTSorted3DBagRep() = default;

    virtual void RemoveSortedChild(QRTRep& child);
    virtual void RemoveChildDeferred(QRTRep& child); ///< without marking the bag
    void EndRemoveChildren();                        ///< the others then stand in ascending address order
    void EmptySorted();

protected:
    void ChildAdded(QRTRep& child) override;
};
