#pragma once

#include <cstdint>

class QRTPickPath;
class QRTRep;

/// Adds reps to the path, from the root down. Their identifiers in the model are `ids`, one after the other; reps without an
/// identifier may stand between them. Then it adds the elements of the last rep that have one of `subIds`.
void QRTDecodeRepPathFromIDs(QRTPickPath& path, QRTRep* root, int idCount, const std::uint32_t* ids, int subIdCount,
                             const std::uint32_t* subIds);
