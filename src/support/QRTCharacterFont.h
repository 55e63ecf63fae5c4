#pragma once

#include "looks/QRTRenderTypes.h"
#include "system/QRTMetaClass.h"
#include "system/QRTRef.h"
#include "window/QRTSystemFaces.h"

#include <array>

class QRTScreenFont;
class QRTUnicodeString;
class QRTViewpoint;

/// The screen font of annotations: one face in seven sizes, so that a render finds the one that fits. There is one for the
/// whole process, which graphic windows make; it ends with Destroy.
class QRTCharacterFont
{
    QRTDeclareClass(QRTCharacterFont, QRTNoBase)
public:
    static constexpr int FontCount = 7; ///< from 1 to 6 they grow; 0 is as large as 4
    /// In place of a font's index: the text is too small to be read. Drawings show a bar then.
    static constexpr int TooSmall = FontCount;
    static constexpr int BarHeight = 3;      ///< its length is a pixel for each letter
    static constexpr float Rounding = 1e-5f; ///< of heights that were computed, in parts of them
    struct Pen
    {
        int x, y; ///< pixels from the place of a text
    };

    QRTCharacterFont(); ///< without fonts, of height 0, when the desktop has no font for messages
    QRTCharacterFont(const QRTCharacterFont&) = default;
    QRTCharacterFont& operator=(const QRTCharacterFont&) = default;
    virtual void Destroy();

    int GetFontIndex(float height) const; ///< the largest font that is no taller; 0: all fonts are taller
    int GetFontOffset(int) const { return 0; }
    /// Where the first letter begins. Without letters: where the bar begins.
    static Pen GetStart(const QRTUnicodeString& text, QRTAnchorPoint anchor, const QRTScreenFont* letters);
    int GetDefaultHeight() const { return _defaultHeight; } ///< the height nearest to that of the desktop's messages
    void GetStringSize(const QRTUnicodeString& text, int* width, int* height, int* descent, int index) const;
    QRTScreenFont* GetScreenFont(int index) const { return _fonts[index].Get(); } ///< its letters; null: there is none
    /// For pictures with finer or coarser pixels than the screen: the same letters, `scale` times as large.
    QRTRef<QRTScreenFont> GetScaledFont(int index, float scale) const;

protected:
    virtual ~QRTCharacterFont();

private:
    QRTFontDescription _description;
    std::array<QRTRef<QRTScreenFont>, FontCount> _fonts;
    int _defaultHeight = -1;
};

/// The size in the model of an annotation that a view shows. Unchanged while no viewer shows the view.
void GetModelSizeOfAnnotation(QRTUnicodeString* text, QRTViewpoint* viewpoint, float& width, float& height);
