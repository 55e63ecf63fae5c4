#pragma once

#include "primitives3d/QRT3DBoundingGP.h"

#include <vector>

class QRTCylinderNormalCollector;

/// A cylinder with both ends. As a face it has a strip for its side and a fan for each end. Parallel cylinders share their normals.
class QRT3DCylinderGP : public QRT3DBoundingGP
{
    QRTDeclareClass(QRT3DCylinderGP, QRT3DBoundingGP)
    friend class QRTDmuAccess;

public:
    using QRT3DBoundingGP::IsAKindOf;

    using QRT3DBoundingGP::Get;

    QRT3DCylinderGP();
    QRT3DCylinderGP(float* centre, float* axis, float radius,
                    float sag); ///< the sag tells how far its sides may lie beside the true circle
    QRT3DCylinderGP(const QRT3DCylinderGP& other);
    QRT3DCylinderGP& operator=(const QRT3DCylinderGP& other) = default;
    ~QRT3DCylinderGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    void ComputeTextureCoordinates(const QRTMappingOperator& mapping) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    void ComputeBox() override;
    void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
             int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
             int* nbFans, int** fanLengths) override;
    void GetVertices(int* allocated, float** vertices, int* count) override;
    void GetTextureCoordinates(float** coordinates, int* dimension) const override;
    void GetTextureCoordinates(float** coordinates) const override;
    /// Takes one for each point of the first circle, for each of the second, and then for both circles once more for the side.
    void SetTextureCoordinates(float* coordinates, int dimension) override;

    void Get(float* axisDirection, float* e2, float* e1, float* length,
             float* centre); ///< also tells the two vectors from which its normals are computed
    void Get(float** points, int* n, float** normals, float* axis,
             float* unitAxis); ///< also tells the points of the first circle, and a normal for each

private:
    static constexpr int MostSegments = 4096;

    struct Base
    {
        float e2[3], e1[3]; // where the cosine and the sine of the ring's angle point
    };

    int GetCount() const { return static_cast<int>(_points.size() / 3); }
    Base GetBase() const; ///< of this cylinder's own orientation
    void SetAxis(const float* axis);
    void ShareNormals(const Base& base);
    std::vector<float> GetSecondCircle() const;

    float _inverseLength = 0;
    float _axis[3] = {};
    int _ring = 0;
    std::vector<float> _points, _textures;
};
