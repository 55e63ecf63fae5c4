#pragma once

#include "clipping/KeptStretch.h"
#include "clipping/QRTSectionTree.h"
#include "clipping/l_QRTVisFilter.h"
#include "geometry/QRT4x4Matrix.h"

/// The letter of a filter that cuts space, for renders that measure or pick what remains: planes keep one convex part of it,
/// scissors the prisms over the convex parts of a polygon. All questions come down to half spaces in the filter's own frame.
///
/// Other renders are told by its derived classes what to cut.
class CuttingLetter : public l_QRTVisFilter
{
public:
    int IsFiltered(QRTRep& rep, QRTRepRender& render) override;
    int IsPointFiltered(const QRTMathPointf& point, QRTRepRender& render) override;
    int IsLineFiltered(const QRTMathPointf& a, const QRTMathPointf& b, QRTRepRender& render, float*& segments,
                       int& count) override;
    int IsTriangleFiltered(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c, QRTRepRender& render,
                           float*& triangles, int& count) override;
    bool MayCut(const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const override;
    bool RemovesWhole(const QRTRep& leaf, const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const override;
    bool CutLine(const QRTMathPoint& a, const QRTMathPoint& b, const QRTRepRender& render,
                 std::vector<QRTInternal::KeptStretch>& kept) const override;

protected:
    using ConvexPart = std::vector<QRTInternal::HalfSpace>;

    explicit CuttingLetter(double tolerance) : _tolerance(tolerance) {}

    static bool IsAsked(const QRTRepRender& render); ///< by measuring and picking

    void SetKept(std::vector<ConvexPart> parts) { _kept = std::move(parts); } ///< none: the filter cuts nothing
    virtual const std::vector<ConvexPart>& GetKept() const { return _kept; }
    static std::vector<ConvexPart> GetParts(const QRTSectionTree& tree); ///< that it keeps
    /// The kept parts in the coordinates in which the render asks now; none: it doesn't measure, or nothing is cut.
    std::vector<ConvexPart> GetKeptHere(const QRTRepRender& render) const;
    virtual bool ClosesSolids(const QRTRepRender&) const { return true; }                ///< where it cuts them
    virtual QRTSectionTree::Answer Ask(const QRTMathPoint& center, double radius) const; ///< in the filter's frame
    bool IsInside(const QRTMathPoint& point, const ConvexPart& part) const;

private:
    double GetTolerance(const QRTRepRender& render, const QRT4x4Matrix& toFilter) const;
    std::vector<ConvexPart> CarryBack(const QRT4x4Matrix& toFilter) const;
    QRTSectionTree::Answer Ask(const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const;

    std::vector<ConvexPart> _kept;
    const double _tolerance; // what lies so little outside counts as inside
};
