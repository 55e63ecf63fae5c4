#pragma once

#include "foundation/CardStorage.h"
#include "primitives3d/QRT3DBoundingGP.h"
#include "primitives3d/SolidTurn.h"

#include <atomic>
#include <vector>

/// A tube along a polyline, its spine. It has a ring of points round each point of the spine, and a flat end on either side. Where
/// the last ring is the first one again, as in a link of a chain, there are no ends. As a face it has a strip between each two
/// rings, and a fan for each end. Call ComputeBox after you have written into its points.
class QRT3DCurvedPipeGP : public QRT3DBoundingGP
{
    QRTDeclareClass(QRT3DCurvedPipeGP, QRT3DBoundingGP)
    friend class QRTDmuAccess;

public:
    using QRT3DBoundingGP::IsAKindOf;

    using QRT3DBoundingGP::Get;

    QRT3DCurvedPipeGP() = default;
    /// The spine has `m` points. `sections` has the points of all rings, `k` for each. The pipe takes over both arrays, which must
    /// come from new[].
    QRT3DCurvedPipeGP(float* spine, int m, float* sections, int k, float* startNormal, float* endNormal, float radius);
    QRT3DCurvedPipeGP(const QRT3DCurvedPipeGP& other);
    QRT3DCurvedPipeGP& operator=(const QRT3DCurvedPipeGP& other);
    ~QRT3DCurvedPipeGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    void ComputeTextureCoordinates(const QRTMappingOperator& mapping) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    void ComputeBox() override;
    void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
             int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
             int* nbFans, int** fanLengths) override;
    /// Gives the points of the first end, then those of the strips, in pairs from one ring to the next, and then those of the last
    /// end.
    void GetVertices(int* allocated, float** vertices, int* count) override;
    void GetTextureCoordinates(float** coordinates, int* dimension) const override;
    void GetTextureCoordinates(float** coordinates) const override;
    void SetTextureCoordinates(float* coordinates, int dimension) override; ///< one for each point of GetVertices

    void Get(float** spine, int* m, float** sections, int* k, float** startNormal, float** endNormal,
             float* inverseRadius);

    /// Whether the last of the `m` rings, of `k` points each, is the first one again.
    static bool IsClosed(const float* sections, int m, int k);
    /// Whether the triangles run as the normals tell. Where a bend is tighter than the pipe is thick, its wall folds back, and they
    /// don't.
    QRTInternal::SolidTurn GetTurn() const;

    unsigned GetStorageID() const { return _storage.GetNumber(); }
    void SetStorageID(unsigned number) { _storage.SetNumber(number); }
    int StorageIDisValid() const { return _storage.IsValid(); }

private:
    void ForgetOnCard(); ///< call it after changes: the card takes the points anew
    int GetSpineCount() const { return static_cast<int>(_spine.size() / 3); }

    std::vector<float> _spine, _sections, _textures;
    int _sectionSize = 0; // in points
    float _startNormal[3] = {}, _endNormal[3] = {};
    float _inverseRadius = 0;
    QRTInternal::CardStorage _storage;
    mutable std::atomic<QRTInternal::SolidTurn> _turn = QRTInternal::SolidTurn(); // once somebody asked
};
