#pragma once

#include "reps3d/QRT3DBagRepWithBox.h"

class QRTSupport;

namespace QRTInternal {

/// The box of all that throws shadows, which is kept until something changes. Null: there is nothing.
const float* MeasureBox(const QRTSupport& support, QRT3DBagRepWithBox& scene);

/// Some parts that make up all of it, kept as long. What is large, or stands apart, is one by itself: a planet counts where
/// it is seen.
const std::vector<QRT3DBagRepWithBox::Part>& MeasureParts(const QRTSupport& support, QRT3DBagRepWithBox& scene,
                                                          bool isShowSpace);

} // namespace QRTInternal
