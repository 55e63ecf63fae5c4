#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>
#include <string>

class QRTRender;
class QRTStreamer;
class QRTViewpoint;

namespace QRTInternal {

/// An arrow whose head lies flat before the viewer, and a text that begins beside it.
struct ArrowShape
{
    /// `unit` is the model length of one unit of the arrow.
    void Draw(QRTRender& render, const QRTViewpoint* viewpoint, float unit);
    void Stream(QRTStreamer& streamer) const; ///< without the offset
    void UnStream(QRTStreamer& streamer);
    void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length, int& headLength,
             int& offset) const;
    char* CopyText() const; ///< for `free`; null: none
    void SetText(const char* given) { text = given ? std::optional<std::string>(given) : std::nullopt; }

    QRTMathPointf origin;
    QRTMathDirectionf direction;
    QRTMathDirectionf side; ///< where the head was wide in the last picture
    std::int32_t length = 0, headLength = 0, offset = 0;
    std::optional<std::string> text;
};

} // namespace QRTInternal
