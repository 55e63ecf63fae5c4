#pragma once

#include "geometry/QRTFourSpheres.h"

#include <cstdint>

class QRT3DBagRep;
struct QRTLeafBlock;

/// Where the children stand that a block can't pack. Frames visit them all; picks need not even ask those that lie beside the
/// cursor.
class QRTPickSpheres
{
public:
    /// In the order of the block's others. `firstChild`: from which the block counts.
    const QRTSphereArray& GetOfOthers(const QRT3DBagRep& bag, const QRTLeafBlock& block, std::uint32_t firstChild);

private:
    std::uint64_t _number = 0; // of the block that they were made for
    std::uint32_t _version = 0;
    QRTSphereArray _spheres;
};
