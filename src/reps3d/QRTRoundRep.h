#pragma once

#include "foundation/OwnPrimitive.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DRep.h"
#include "reps3d/RodLook.h"

#include <array>
#include <memory>
#include <mutex>
#include <vector>

/// What cylinders and pipes have in common. They have several bodies, of which a view shows one: the finest from nearby, coarser
/// ones from afar, and a line where they are too thin to be seen otherwise. The sag tells how far a body's faces lie beside the
/// true surface.
///
/// Shaded views with edges draw black circles at their ends, and an outline. These lines are thinner and fainter where the body is
/// only a few pixels wide. Views without hidden lines draw them in the colour of the body, so that a light pole can hardly be seen
/// on white paper. To darken it, hang it below a bag with a dark colour and QRTInheritance::Color. Its faces take that colour too.
class QRTRoundRep : public QRT3DRep
{
    friend class QRTDmuAccess;

public:
    QRTRoundRep(const QRTRoundRep&) = delete;
    QRTRoundRep& operator=(const QRTRoundRep&) = delete;
    ~QRTRoundRep() override;

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override; ///< lays the texture on all bodies
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    QRTOutlineBuilder* GetOutlineBuilder() override; ///< made when first asked for

protected:
    using Ring = std::vector<float>; ///< of points

    QRTRoundRep();
    explicit QRTRoundRep(QRTModelIdentificator& identificator, void* controller);

    /// Chooses the sags for a radius. Afterwards all levels are empty.
    void ComputeSag(float radius);
    void ComputeSag(float sag, float radius);
    int GetLevelCount() const { return static_cast<int>(_sags.size()); }
    const std::vector<float>& GetSags() const { return _sags; }
    QRTGraphicPrimitive* GetLevel(int i) const;
    void SetLevel(int i, QRTGraphicPrimitive* primitive); ///< takes it over

    virtual std::array<Ring, 2> GetEnds(QRTGraphicPrimitive& body) const = 0;
    virtual std::unique_ptr<QRTOutlineBuilder> MakeOutlineBuilder() const = 0;
    virtual bool IsTooShort(const QRTRender& render) const;
    virtual unsigned GetTypeOfHiddenPath() const; ///< of the attributes

private:
    struct Level
    {
        QRTInternal::OwnPrimitive<QRTGraphicPrimitive> body;
        std::once_flag hasCircles;
        std::array<QRTInternal::OwnPrimitive<QRT3DLineGP>, 2> circles; // made when edges are drawn first
    };

    void MakeSolid();
    void SetSags(std::vector<float> sags);
    float GetPixelAcross(const QRTRender& render, const QRTMathPointf& place) const;
    float GetWidth(const QRTRender& render, const QRTMathPointf& place) const;
    QRTInternal::RodLook ChooseLook(const QRTRender& render, const QRTMathPointf& place, bool needsBody = false) const;
    bool MayBeNarrow(const QRTRender& render) const;
    float GetWidthBetweenLines(const QRTRender& render, const QRTMathPointf& place) const;
    int GetThicknessOfLines(const QRTRender& render) const;
    std::array<float, 2> GetOpacityOfLines(const QRTRender& render) const;
    bool MayBeBand(const QRTRender& render) const;
    int ChooseLevel(QRTRender& render, bool needsBody = false) const;
    void DrawLevel(QRTRender& render, int i) const;
    void DrawHiddenLine(QRTRender& render) const;
    void DrawCircles(QRTRender& render);
    void DrawOutline(QRTRender& render);
    void DrawSilhouette(QRTRender& render, const QRTGraphicAttributeSet& look);
    void DrawWithSag(QRTRender& render, bool isPath);

    std::vector<float> _sags;
    std::vector<float> _sagsOfBodies; ///< the same, but none reaches the last level
    std::vector<std::unique_ptr<Level>> _levels;
    QRTInternal::OwnPrimitive<QRT3DLineGP> _litLine; ///< the last level among shaded faces. Null: it isn't a line
    QRTInternal::OwnPrimitive<QRT3DLineGP> _band;    ///< the same, as wide as the body
    std::unique_ptr<QRTOutlineBuilder> _outlineBuilder;
};
