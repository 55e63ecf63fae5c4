#pragma once

#include "reps3d/QRT3DRep.h"

#include <vector>

/// Several versions of the same object, the finest first. A view draws one of them: the farther away, the coarser. The rep owns
/// them, but they aren't its children.
class QRT3DLodRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DLodRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DLodRep() = default;
    QRT3DLodRep(const QRT3DLodRep&) = delete;
    QRT3DLodRep& operator=(const QRT3DLodRep&) = delete;
    ~QRT3DLodRep() override;
    static QRT3DLodRep* CreateRep() { return new QRT3DLodRep; }

    /// Answers its number. Each level has a larger sag than the one before. The first one gives the bounding sphere.
    int AddLod(QRT3DRep* level, float sag);
    QRT3DRep* GetLod(int i) const; ///< null: there is no such level
    float GetLodSag(int i) const;  ///< 0: there is no such level
    int NbLods() const { return static_cast<int>(_levels.size()); }
    void SuppressLod(int i); ///< ends that level. Where there is only one, it goes whatever `i` is

    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

private:
    QRT3DRep& ChooseLevel(QRTRender& render) const;

    std::vector<QRT3DRep*> _levels;
    std::vector<float> _sags;
};
