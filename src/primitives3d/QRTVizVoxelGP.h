#pragma once

#include "basics/QRTVizPtrList.h"
#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>

class QRT4x4Matrix;
class QRTRender;
class QRTStreamer;
class QRTViewpoint;
class QRTViewport;

struct _QRTVizVoxelLevel
{
    std::uint32_t count = 0;  ///< of cells
    std::uint32_t cursor = 0; ///< of the picking walk, which sets it to 0
    std::uint8_t* masks = nullptr;
    std::uint16_t* values = nullptr; ///< made by new[], one for each cell; no values: null
};

class QRTVizVoxelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRTVizVoxelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;
    using QRTDynamicGP::Stream;
    QRTVizVoxelGP();
    QRTVizVoxelGP(const QRTMathPointf& center, float halfSize,
                  const QRTVizPtrList<_QRTVizVoxelLevel>&); ///< takes the levels over
    QRTVizVoxelGP(const QRTVizVoxelGP&) = delete;
    QRTVizVoxelGP& operator=(const QRTVizVoxelGP&) = delete;
    ~QRTVizVoxelGP() override;
    void ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) override;
    virtual void StreamProxy(QRTStreamer&);
    virtual void UnStreamProxy(QRTStreamer&);
    virtual void Stream(QRTStreamer&);
    void UnStream(QRTStreamer&) override;
    _QRTVizVoxelLevel* UnstreamLevel(QRTStreamer*, unsigned i) const; ///< for AddLevel; null: no stream

    const QRTVizPtrList<_QRTVizVoxelLevel>& GetLevels() const;
    void AddLevel(_QRTVizVoxelLevel*);
    void ClearAllLevels() {}
    const QRTMathPointf& GetCenter() const;
    float GetHalfSize() const; ///< of the root
    unsigned GetNbLevels() const;
    unsigned GetCurrentNbLevels() const; ///< of the tree; those that are here
    unsigned GetNeededLevel() const;
    void SetNeededLevel(unsigned);
    static void GetChildPosition(const QRTMathPointf& center, float halfSize, int child, QRTMathPointf& childCenter,
                                 float& childHalfSize);
    static int Intersection(QRTVizVoxelGP*, QRTVizVoxelGP*, float tolerance, const QRT4x4Matrix*,
                            const QRT4x4Matrix*); ///< -1: one is missing
    static int Intersection(QRTVizVoxelGP*, const float* plane, float tolerance, const QRT4x4Matrix*);
};
