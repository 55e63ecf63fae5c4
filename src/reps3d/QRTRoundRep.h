#pragma once

#include "foundation/OwnPrimitive.h"
#include "outlines/DepthRange.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DRep.h"
#include "reps3d/RodLook.h"

#include <array>
#include <memory>
#include <mutex>
#include <vector>

/// What cylinders and pipes have in common: a body for each of several sags, which ascend, and last what stands for it when
/// it is too small to be seen; the circles of its ends, and an outline. Over shaded faces these are black, of thickness 2,
/// or 1 where the body has a few pixels, and grow faint up to where it is too narrow for them: a long one may have all of this.
///
/// Views without hidden lines draw them in the body's own colour, and a light pole vanishes on white paper. A bag above it
/// with a dark colour and QRTInheritance::Color lends that to them, and to the faces of shaded views.
class QRTRoundRep : public QRT3DRep
{
    friend class QRTDmuAccess;

public:
    QRTRoundRep(const QRTRoundRep&) = delete;
    QRTRoundRep& operator=(const QRTRoundRep&) = delete;
    ~QRTRoundRep() override;

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override; ///< of the bodies
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    QRTOutlineBuilder* GetOutlineBuilder() override; ///< made when first asked for

protected:
    using Ring = std::vector<float>; ///< of points

    QRTRoundRep();
    explicit QRTRoundRep(QRTModelIdentificator& identificator, void* controller);

    /// All levels are empty then. A sag as large as the radius is a tenth of it.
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

    /// By the lines that it has there over shaded faces, as far as one sees them: thin ones begin where thick ones grow faint. Empty: it
    /// is nowhere so wide.
    struct Stretches
    {
        QRTInternal::DepthRange thick, thin, none;

        bool HasLines() const { return !thick.IsEmpty() || !thin.IsEmpty(); }
        bool HasThinAlone() const { return !thin.IsEmpty() && thick.farthest < QRTInternal::DepthRange::Endless; }
    };

    void MakeSolid();
    void SetSags(std::vector<float> sags);
    float GetPixelAcross(const QRTRender& render, const QRTMathPointf& place) const;
    float GetWidth(const QRTRender& render, const QRTMathPointf& place) const;
    QRTInternal::RodLook ChooseLook(const QRTRender& render, const QRTMathPointf& place, bool needsBody = false) const;
    bool MayBeNarrow(const QRTRender& render) const;
    bool IsNarrowerThanLines(const QRTRender& render, const QRTMathPointf& place) const;
    std::array<float, 2> GetDepths(const QRTRender& render, const QRTInternal::DepthRange& all) const;
    Stretches GetStretches(const QRTRender& render) const;
    bool MayBeBand(const QRTRender& render) const;
    int ChooseLevel(QRTRender& render, bool needsBody = false) const;
    void DrawLevel(QRTRender& render, int i) const;
    void DrawHiddenLine(QRTRender& render, const QRTInternal::DepthRange& range) const;
    void DrawCircles(QRTRender& render, const QRTInternal::DepthRange& range);
    void DrawOutline(QRTRender& render, const QRTInternal::DepthRange& range);
    void DrawSilhouette(QRTRender& render, const QRTGraphicAttributeSet& look);
    void DrawWithSag(QRTRender& render, const Stretches& stretches, bool isPath);

    std::vector<float> _sags;
    std::vector<float> _sagsOfBodies; ///< the same, but none reaches the last level
    std::vector<std::unique_ptr<Level>> _levels;
    QRTInternal::OwnPrimitive<QRT3DLineGP> _litLine; ///< the last level among shaded faces. Null: it isn't a line
    QRTInternal::OwnPrimitive<QRT3DLineGP> _band;    ///< the same, as wide as the body
    std::unique_ptr<QRTOutlineBuilder> _outlineBuilder;
};
