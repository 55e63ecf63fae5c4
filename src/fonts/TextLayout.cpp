#include "fonts/TextLayout.h"

#include "fonts/QRT2DGeomTextBoundingBox.h"

namespace QRTInternal {

void LayOutText(QRTFont&, std::u16string_view, const QRT2DGeomTextAttributeSet&, std::vector<PlacedLetter>& letters,
                QRT2DGeomTextBoundingBox& frame)
{
    letters.clear();
    frame = {};
}

} // namespace QRTInternal
