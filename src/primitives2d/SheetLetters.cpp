/*
 * Breaks a text into single placed letters, first in its own font and then in its stroke twin, and
 * appends them for the sheet. Letters refer to their style by index, so both lists must be emptied
 * together. A pass without a font or characters adds nothing.
 */
#include "primitives2d/SheetLetters.h"

#include "fonts/LetterTable.h"
#include "fonts/QRTFont.h"
#include "fonts/TextLayout.h"
#include "primitives2d/QRT2DGeometricTextGP.h"

#include <algorithm>

namespace QRTInternal {

void SheetLetters::Add(const QRT2DGeometricTextGP& text)
{
    thread_local std::vector<PlacedLetter> placed;
    for (const bool isTwin : {false, true}) {
        int count = 0;
        const char16_t* characters = nullptr;
        QRTFont* font = nullptr;
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextBoundingBox frame, ownFrame;
        if (isTwin)
            text.GetStroke(&count, &characters, &font, &attributes, &frame);
        else
            text.Get(&count, &characters, &font, &attributes, &frame);
        if (!font || count < 1)
            continue;
        LayOutText(*font, {characters, static_cast<std::size_t>(count)}, attributes, placed, ownFrame);
        const QRTMathVector2Df moved = frame.GlyphOrigin - ownFrame.GlyphOrigin; // a text from a file stays as it was
        for (const PlacedLetter& letter : placed) {
            // Where the text has strokes, the first pass is for large sizes and the twin for small
            // ones, so the two take turns.
            LetterStyle style{{},
                              attributes.Height,
                              !text.HasStrokes() ? LetterStyle::AtEverySize
                              : isTwin           ? LetterStyle::WhenSmall
                                                 : LetterStyle::WhenLarge};
            std::copy_n(letter.matrix, 4, style.matrix);
            // Compares with the last style alone: letters styled A, A, B, A store three styles.
            if (styles.empty() || !(styles.back() == style))
                styles.push_back(style);
            const bool isStrokes = letter.font->GetKind() == QRTFontTypeStroke;
            letters.push_back({letter.origin + moved, LetterTable::Get().Enter(*letter.font, letter.code, isStrokes),
                               static_cast<std::uint32_t>(styles.size() - 1), isStrokes});
        }
    }
}

} // namespace QRTInternal
