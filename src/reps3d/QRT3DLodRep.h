#pragma once

#include "reps3d/QRT3DRep.h"

#include <vector>

/// Several versions of one object, the finest first, of which a view draws one. They are the rep's own, not its children.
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

    int AddLod(QRT3DRep* level, float sag); ///< its place; the sags ascend. The first level gives the sphere
    QRT3DRep* GetLod(int i) const;          ///< null outside of the list
    float GetLodSag(int i) const;           ///< 0 outside of the list
    int NbLods() const { return static_cast<int>(_levels.size()); }
    void SuppressLod(int i); ///< ends it; a single one whatever the place

    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

private:
    QRT3DRep& ChooseLevel(QRTRender& render) const;

    std::vector<QRT3DRep*> _levels;
    std::vector<float> _sags;
};
