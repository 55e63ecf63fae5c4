#pragma once

#include "basics/QRTVizPtrList.h"
#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>
#include <vector>

class QRT4x4Matrix;
class QRTRender;
class QRTStreamer;
class QRTViewpoint;
class QRTViewport;

/// The occupied cells of one level, in the order of a walk that visits all below a cell before the next one.
struct _QRTVizVoxelLevel
{
    std::uint32_t count = 0;         ///< of cells
    std::uint32_t cursor = 0;        ///< of the picking walk, which sets it to 0
    std::uint8_t* masks = nullptr;   ///< bit k: the cell's child k is occupied
    std::uint16_t* values = nullptr; ///< made by new[], one for each cell; no values: null
};

/// A volume as a cube that is cut into eight again and again. The leaves stand one level below the last masks.
class QRTVizVoxelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRTVizVoxelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;
    using QRTDynamicGP::Stream;

    QRTVizVoxelGP();
    QRTVizVoxelGP(const QRTMathPointf& center, float halfSize,
                  const QRTVizPtrList<_QRTVizVoxelLevel>& levels); ///< takes the levels over
    QRTVizVoxelGP(const QRTVizVoxelGP&) = delete;
    QRTVizVoxelGP& operator=(const QRTVizVoxelGP&) = delete;
    ~QRTVizVoxelGP() override;

    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    // All in one stream, or each level in a container of its own below that of the stream
    virtual void StreamProxy(QRTStreamer& streamer);
    virtual void UnStreamProxy(QRTStreamer& streamer);
    virtual void Stream(QRTStreamer& streamer);
    void UnStream(QRTStreamer& streamer) override;
    _QRTVizVoxelLevel* UnstreamLevel(QRTStreamer* streamer, unsigned i) const; ///< for AddLevel; null: no stream

    const QRTVizPtrList<_QRTVizVoxelLevel>& GetLevels() const { return _levels; }
    void AddLevel(_QRTVizVoxelLevel* level); ///< takes it over
    void ClearAllLevels() {}
    const QRTMathPointf& GetCenter() const { return _center; }
    float GetHalfSize() const { return _halfSize; }                ///< of the root
    unsigned GetNbLevels() const { return _levelCount; }           ///< of the tree …
    unsigned GetCurrentNbLevels() const { return _levels.Size(); } ///< … and those that are here
    unsigned GetNeededLevel() const { return _neededLevel; }
    void SetNeededLevel(unsigned level) { _neededLevel = level; }

    /// All levels are here and fit each other, so that walks find what they expect.
    bool IsWhole() const { return _fits && GetCurrentNbLevels() == _levelCount; }

    /// The centres of all cells of a level, three floats each; below 0 or past the last one: of the leaves.
    std::vector<float> GetCells(int level) const;

    static void GetChildPosition(const QRTMathPointf& center, float halfSize, int child, QRTMathPointf& childCenter,
                                 float& childHalfSize);

    // 1: they meet. 0: they don't, or a tree isn't whole. -1: one is missing. A plane is a, b, c and d of ax + by + cz + d
    static int Intersection(QRTVizVoxelGP* a, QRTVizVoxelGP* b, float tolerance, const QRT4x4Matrix* placementA,
                            const QRT4x4Matrix* placementB);
    static int Intersection(QRTVizVoxelGP* tree, const float* plane, float tolerance, const QRT4x4Matrix* placement);

private:
    static constexpr unsigned MostLevels = 64; ///< walks go as deep

    struct CellWalk;

    void AddCells(CellWalk& walk, unsigned depth, const QRTMathPointf& center, float halfSize) const;
    void StreamLevel(QRTStreamer& streamer, int i) const;
    void StreamCube(QRTStreamer& streamer) const;
    void UnStreamCube(QRTStreamer& streamer);

    QRTVizPtrList<_QRTVizVoxelLevel> _levels;
    QRTMathPointf _center;
    float _halfSize = 0;
    std::uint32_t _levelCount = 0, _neededLevel = 0;
    bool _fits = true;
};

void ComputeChildPosition(int child, const QRTMathPointf& center, float halfSize, QRTMathPointf& childCenter,
                          float& childHalfSize);
