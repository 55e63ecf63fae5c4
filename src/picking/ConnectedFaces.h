#pragma once

#include <vector>

class QRTPickPath;

namespace QRTInternal {

/// The hits without those faces that no edge among them bounds, in the same order. All of them when no edge or no face was
/// hit.
std::vector<QRTPickPath*> KeepConnectedFaces(const std::vector<QRTPickPath*>& paths);

} // namespace QRTInternal
