#include "foundation/QRTColorMap.h"
#include "opengl/LeafLists.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"

#include <iterator>
#include <optional>

namespace QRTInternal {

/// Asks the render for the look of pieces. What it has itself comes back at the end.
class QRTGLRender::LeafDrawer : public LeafLists::Drawer
{
public:
    explicit LeafDrawer(QRTGLRender& render) : _render(render) {}
    LeafDrawer(const LeafDrawer&) = delete;
    LeafDrawer& operator=(const LeafDrawer&) = delete;
    ~LeafDrawer()
    {
        if (_kept) {
            _render._currentAttribute = _kept->attribute;
            *_render._now = _kept->appearance;
        }
    }

    std::uint32_t GetColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) override
    {
        Keep();
        const Lent look(_render, lent);
        SetLook(piece);
        return _render._now->colour;
    }
    bool CanDraw(const QRTLeafPiece& piece) const override
    {
        return piece.opcode == QRTDrawFace3D || piece.opcode == QRTDrawEdge3D || piece.opcode == QRTDrawLine3D;
    }
    void Draw(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) override
    {
        Keep();
        const Lent look(_render, lent);
        SetLook(piece);
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawFace3D)
            _render.Draw3DFace(*static_cast<QRT3DFaceGP*>(primitive));
        else if (piece.opcode == QRTDrawEdge3D)
            _render.Draw3DEdge(*static_cast<QRT3DEdgeGP*>(primitive));
        else
            _render.Draw3DLine(*static_cast<QRT3DLineGP*>(primitive));
    }

private:
    /// A bag's look, forced on what it places.
    class Lent
    {
    public:
        Lent(QRTGLRender& render, const QRTLeafBlock::Look* look) : _render(render), _look(look)
        {
            if (_look)
                for (const int kind : QRTInheritanceOrder)
                    if (_look->inheritance & kind)
                        _render.InheritAttributes(&_look->attributes, kind);
        }
        Lent(const Lent&) = delete;
        Lent& operator=(const Lent&) = delete;
        ~Lent()
        {
            if (_look)
                for (auto kind = std::rbegin(QRTInheritanceOrder); kind != std::rend(QRTInheritanceOrder); ++kind)
                    if (_look->inheritance & *kind)
                        _render.InheritAttributes(&_look->attributes, 2 * *kind);
        }

    private:
        QRTGLRender& _render;
        const QRTLeafBlock::Look* const _look;
    };

    struct Kept
    {
        QRTGraphicAttributeSet attribute;
        Appearance appearance;
    };

    void Keep()
    {
        if (!_kept)
            _kept = {_render._currentAttribute, *_render._now};
    }
    void SetLook(const QRTLeafPiece& piece)
    {
        _render.SetCurrentAttribute(static_cast<int>(piece.look.GetLookWord()),
                                    static_cast<int>(piece.look.GetColorWord()));
    }

    QRTGLRender& _render;
    std::optional<Kept> _kept;
};

int QRTGLRender::DrawsLeaves(QRTVizElementType type)
{
    return _drawing && GetRenderMode() == Picture && !_drawing->KeepsOrder(type);
}

bool QRTGLRender::DrawLeaves(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen)
{
    if (_drawing->IsSilent())
        return true;
    const PerLook& forced = _inheritanceState;
    if (forced.highlight || forced.color || forced.asmColor || forced.alpha || forced.lineWidth || forced.lineType)
        return false;
    Painter& painter = _drawing->GetPainter();
    LeafLists& lists = _picture->GetContext()->GetLeafLists();
    LeafDrawer drawer(*this);
    if (!lists.Add(block, chosen, static_cast<std::uint32_t>(_drawing->GetStream()), GetToEye(), drawer))
        return false;
    painter.SetGatherer([this, &lists] {
        LeafDrawer later(*this);
        lists.Draw(later);
    });
    return true;
}

/// Changes when the attributes of a scene get other colours than before.
std::uint64_t QRTGLRender::GetColourKey() const
{
    std::uint64_t key = _viewMode;
    constexpr int Colours = 256;
    for (int i = 0; i < Colours && _colorMap; ++i) {
        float red, green, blue;
        _colorMap->GetColor(i, &red, &green, &blue);
        for (const float value : {red, green, blue})
            key = key * 1099511628211u + static_cast<std::uint64_t>(value * 65535);
    }
    return key;
}

} // namespace QRTInternal
