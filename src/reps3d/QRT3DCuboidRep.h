#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DRep.h"

#include <vector>

/// A block with flat sides. A corner and three edges from there tell its shape. The mask chooses which faces are drawn, by bits 0
/// to 5, and which edges, by bits 6 to 8 for four parallel ones each. From a scene file it comes back as a QRT3DCustomRep.
class QRT3DCuboidRep : public QRT3DRep
{
    friend class QRTDmuAccess;

public:
    static constexpr int AllFaces = 63;

    explicit QRT3DCuboidRep(int mask = AllFaces); ///< has no size yet
    QRT3DCuboidRep(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v,
                   const QRTMathVectorf& w, int colour);
    QRT3DCuboidRep(const QRT3DCuboidRep& other);
    QRT3DCuboidRep& operator=(const QRT3DCuboidRep&) = delete;
    static QRT3DCuboidRep* CreateRep(int mask = AllFaces) { return new QRT3DCuboidRep(mask); }
    static QRT3DCuboidRep* CreateRep(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v,
                                     const QRTMathVectorf& w, int colour);

    void Modify(const QRTMathPointf& origin);
    void Modify(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v, const QRTMathVectorf& w);

    QRTMathPointf GetOrigin() const { return _origin; } ///< the corner
    void GetEdges(QRTMathVectorf& u, QRTMathVectorf& v, QRTMathVectorf& w) const;

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

private:
    struct Face
    {
        QRTInternal::OwnPrimitive<QRT3DPlanarFaceGP> primitive;
        float shorterSide;
    };

    void BuildFaces();
    void AddFace(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b);
    void AddEdges(const QRTMathVectorf& edge, const QRTMathVectorf& a, const QRTMathVectorf& b);

    QRTMathPointf _origin;
    QRTMathVectorf _u, _v, _w;
    std::int32_t _mask;
    std::vector<Face> _faces;
    std::vector<QRTInternal::OwnPrimitive<QRT3DLineGP>> _edges;
};
