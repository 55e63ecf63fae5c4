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
    /// The spheres of the block's others, in their order. `firstChild` is the place of the first child that the block may hold.
    const QRTSphereArray& GetOfOthers(const QRT3DBagRep& bag, const QRTLeafBlock& block, std::uint32_t firstChild);

private:
    std::uint64_t _number = 0; // the number of the block for which they were made
    std::uint32_t _version = 0;
    QRTSphereArray _spheres;
};
