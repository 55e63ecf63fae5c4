/*
 * Passes each question on to the table of functions that a host has set, and answers no, or -1 for
 * a font table, while there is none.
 */
#include "window/QRTSystemFaces.h"

#include <atomic>

static std::atomic<const QRTSystemFaces*> systemFaces = nullptr;

void QRTSetSystemFaces(const QRTSystemFaces* faces)
{
    systemFaces = faces;
}

bool QRTFindSystemFace(const char16_t* fullName, QRTFontDescription& out)
{
    // Loaded once, so that the test and the call see the same table even if another thread sets a
    // new one between them.
    const QRTSystemFaces* faces = systemFaces;
    return faces && faces->find(fullName, out);
}

bool QRTDrawGlyph(const QRTFontDescription& font, char16_t code, double angle, int x, int y, int w, int h,
                  std::uint8_t* coverage)
{
    const QRTSystemFaces* faces = systemFaces;
    return faces && faces->draw(font, code, angle, x, y, w, h, coverage);
}

int QRTGetFaceTable(const QRTFontDescription& font, const char tag[4], unsigned offset, void* buffer, unsigned size)
{
    const QRTSystemFaces* faces = systemFaces;
    return faces ? faces->getTable(font, tag, offset, buffer, size) : -1;
}
