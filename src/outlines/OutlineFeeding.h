#pragma once

#include <mutex>

class QRTOutlineBuilder;
class QRTRender;

// How those who draw reps use the builders of these reps.

namespace QRTInternal {

/// Held from the first surface until the outlines are drawn: threads that share a walk may meet the same rep.
std::mutex& GetOutlineLock();

/// The eye of the current 3D view, if there is one.
void SetOutlineView(QRTOutlineBuilder& builder, const QRTRender& render);

} // namespace QRTInternal
