#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <memory>
#include <span>

namespace QRTInternal {
class LitLeaves;
}

/// The group of highlighted reps that a 3D viewpoint owns. Many come and go at once there: take them out one by one, and call
/// `EndRemoveChildren` after the last one.
class QRTSorted3DBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTSorted3DBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRTSorted3DBagRep();
    ~QRTSorted3DBagRep() override;

    virtual void RemoveSortedChild(QRTRep& child);
    /// Takes out one of many. Call EndRemoveChildren after the last one.
    virtual void RemoveChildDeferred(QRTRep& child);
    void EndRemoveChildren(); ///< the reps that stay are sorted by their addresses then
    void EmptySorted();

    /// Tells the scene in which most highlighted paths begin. It must live as long as this group.
    void SetScene(const QRT3DBagRep& scene) { _scene = &scene; }
    const QRT3DBagRep* GetScene() const { return _scene; } ///< null: it wasn't told
    QRTInternal::LitLeaves& GetLitLeaves();
    void DropLitLeaves();                         ///< nobody needs them any more
    std::span<QRTRep* const> GetRestless() const; ///< those whose path may lead elsewhere since the last frame

protected:
    void ChildAdded(QRTRep& child) override;

private:
    const QRT3DBagRep* _scene = nullptr;
    std::unique_ptr<QRTInternal::LitLeaves> _litLeaves; // null: nobody asked
};
