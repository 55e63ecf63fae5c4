#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontTextOutput.h"
#include "threads/QRTMutex.h"

void QRTFont::sComputeGeomAttributeSet(QRT2DGeomTextAttributeSet& attributes, const float*, const QRTUnicodeString&,
                                       float, int, int, int, const QRTFont*, int, float, float, float, float, int,
                                       unsigned)
{
    attributes = {};
}

void QRTFont::sComputeTextGlobalMetrics(QRT2DGeomTextBoundingBox& frame, const QRTUnicodeString&,
                                        const QRT2DGeomTextAttributeSet&, QRTFont*)
{
    frame = {};
}

void QRTFont::Compute2DGeomTextBoundingBox(const QRTUnicodeString&, const QRT2DGeomTextAttributeSet&,
                                           QRT2DGeomTextBoundingBox& frame)
{
    frame = {};
}

void QRTFont::Compute2DGeomTextBoundingBox(int, const char16_t*, const QRT2DGeomTextAttributeSet&,
                                           QRT2DGeomTextBoundingBox& frame, float*& bottomLine, float*& middleLine,
                                           float*& topLine)
{
    frame = {};
    bottomLine = middleLine = topLine = nullptr;
}

const void* QRTFont::Show2DText(QRTTextOutput, const PixmapRenderingInformationType*, int, const char16_t*,
                                const QRT2DGeomTextAttributeSet&, const QRT2DGeomTextBoundingBox&)
{
    return nullptr;
}

const void* QRTFont::Tess2DText(int& filled, int, const char16_t*, const QRT2DGeomTextAttributeSet&,
                                const QRT2DGeomTextBoundingBox&)
{
    filled = 0;
    return nullptr;
}

void QRTFont::ComputeTextApplicativeMetrics(int& first, int& last, float*& lineA, float*& lineB,
                                            const QRTUnicodeString&, const QRT2DGeomTextAttributeSet&, const float*)
{
    first = last = 0;
    lineA = lineB = nullptr;
}

QRTMutex& QRTFont::GetTextLock() const
{
    return *_TextLock;
}
