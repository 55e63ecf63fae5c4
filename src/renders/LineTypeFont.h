#pragma once

class QRTFont;
class QRTMutex;
class QRTVizDisplayContext;

namespace QRTInternal {

constexpr float LetterHeight = 4; ///< of line types made of letters, in the model

QRTMutex& GetLineTypeLock(); ///< held while lines are turned into letters

/// The font of line types made of letters: that of the context, or the usual one. Null: there is none.
QRTFont* GetLineTypeFont(const QRTVizDisplayContext* context);

} // namespace QRTInternal
