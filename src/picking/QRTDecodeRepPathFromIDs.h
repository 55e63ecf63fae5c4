#pragma once

#include <cstdint>

class QRTPickPath;
class QRTRep;

/// Adds to the path the reps from the root down whose identifiers of the model follow each other like these, with those
/// between that have none, and the elements of the last one that have one of the others.
void QRTDecodeRepPathFromIDs(QRTPickPath& path, QRTRep* root, int idCount, const std::uint32_t* ids, int subIdCount,
                             const std::uint32_t* subIds);
