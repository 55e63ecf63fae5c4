#pragma once

#include "foundation/QRTRender.h"
#include "reps2d/QRTSheetPage.h"
#include "reps2d/SheetWriting.h"

#include <unordered_map>

class QRT2DSymbolGP;
struct QRTLeafPiece;

namespace QRTInternal {

/// Turns what primitives draw into the records of a page. It takes immediate operations as a driver does.
class SheetRecorder : public QRTRender
{
public:
    SheetRecorder(const QRTSupport& support, float toleranceScale, QRTSheetPage& page);

    void SetGroup(const QRTSheetPage::Group& group); ///< of what follows
    void Record(const QRTLeafPiece& piece, int inheritance, const QRTGraphicAttributeSet& lent);
    void AddBounds(const QRT2DBoundingBox& box); ///< of the leaf that is recorded
    void EndChild(float reach);                  ///< of the bag: see QRTSheetPage::Extent
    void Finish();

    void Draw2DGeometricText(QRT2DGeometricTextGP& text) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void SetForeground(const int& index) override;
    void SetForegroundRGBA(int rgba) override;
    void BeginCover(const QRTGraphicAttributeSet& look) override;
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet* frameAttributes) override;
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;

private:
    void DrawInMillimetres(const QRT2DSymbolGP& symbol);
    void MeasureText(const QRT2DGeometricTextGP& text);
    std::uint32_t AddSteps(const ScreenSteps& steps);
    std::uint32_t AddLook(const QRTSheetPage::Look& look);
    void ChooseColour(QRTSheetPage::Look::Pen pen, int colour);

    QRTSheetPage& _page;
    std::uint32_t _look = 0, _group = 0;
    std::size_t _firstOfChild = 0;   // among the records
    QRTSheetPage::Extent _texts;     // of the child
    QRTSheetPage::Extent _bounds;    // of its leaves
    bool _isPickedElsewhere = false; // an application says where
    QRTSheetPage::Extent _all;
    float _screenReach = 0, _farthest = QRTSheetPage::ReachOfLines; // in millimetres: of the child, of all
    std::unordered_map<ScreenSteps, std::uint32_t, ScreenSteps::Hash> _stepNumbers;
    SheetLetters _letters; // of the text that is being recorded
};

} // namespace QRTInternal
