#pragma once

#include "mathematics/QRTMathVector.h"
#include "system/QRTBaseUnknown.h"

#include <memory>
#include <unordered_map>
#include <vector>

/// Rings of normals that parallel cylinders with the same number of segments share. A ring stays where it is, with its
/// index, until the collector ends. From one thread at a time: cylinders lock it.
class QRTCylinderNormalCollector : public QRTBaseUnknown
{
    QRTDeclareClass(QRTCylinderNormalCollector, QRTBaseUnknown)
public:
    /// The index of a ring that fits, or of a new one: `segmentCount` unit normals that turn from the first base vector
    /// to the second.
    int AddNormalSet(const float* direction, const float* base1, const float* base2, int segmentCount);
    float* GetNormalSet(int i) const; ///< null outside of the list
    void Get(int i, float*& direction, float*& base1, float*& base2);
    void GetVectorBase(int i, float* direction, float* base1, float* base2) const; ///< copies of the three

    /// Rings turn one way round directions that point along their axis of reference, the other way round the others.
    static bool TurnsForwards(const QRTMathVectorf& unitDirection);
    static float GetSmallComponent(); ///< components of a unit direction below it count as none

private:
    struct Ring
    {
        float direction[3], base1[3], base2[3];
        int segmentCount;
        std::unique_ptr<float[]> normals;
    };

    int Find(const QRTMathVectorf& unitDirection, int segmentCount) const;

    std::vector<std::unique_ptr<Ring>> _rings;
    std::unordered_multimap<std::uint64_t, int> _places; // of rings, by the cell in which their direction lies
};
