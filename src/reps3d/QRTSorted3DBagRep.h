#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <memory>
#include <span>

namespace QRTInternal {
class LitLeaves;
}

/// The bag of highlighted reps that a 3D viewpoint owns. Many come and go at once: its sphere grows in place, and a
/// series of removals ends with one `EndRemoveChildren`.
class QRTSorted3DBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTSorted3DBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRTSorted3DBagRep();
    ~QRTSorted3DBagRep() override;

    virtual void RemoveSortedChild(QRTRep& child);
    virtual void RemoveChildDeferred(QRTRep& child); ///< without marking the bag
    void EndRemoveChildren();                        ///< the others then stand in ascending address order
    void EmptySorted();

    /// Most highlighted paths begin there. It lives as long.
    void SetScene(const QRT3DBagRep& scene) { _scene = &scene; }
    const QRT3DBagRep* GetScene() const { return _scene; } ///< null: none
    QRTInternal::LitLeaves& GetLitLeaves();
    void DropLitLeaves();                         ///< nobody needs them any more
    std::span<QRTRep* const> GetRestless() const; ///< those whose path may lead elsewhere since the last frame

protected:
    void ChildAdded(QRTRep& child) override;

private:
    const QRT3DBagRep* _scene = nullptr;
    std::unique_ptr<QRTInternal::LitLeaves> _litLeaves; // null: nobody asked
};
