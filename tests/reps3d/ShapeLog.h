/*
 * Takes the place of a renderer in tests and turns drawing calls into a line of words. Draw and
 * DrawPath set the view mode, let the rep draw itself and hand back the words collected meanwhile,
 * which leaves the log empty for the next call. Questions about size and visibility get fixed
 * answers or those that a test puts in level and isSeen.
 */
#pragma once

#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"

#include <string>
#include <utility>

/// Writes down, in words, what a rep draws, and in which stream.
class ShapeLog : public QRTRepRender
{
public:
    using QRTRepRender::IsDrawable;
    using QRTRepRender::IsToSmall;

    explicit ShapeLog(const QRTSupport& support) : QRTRepRender(support) {}

    std::string Draw(QRT3DRep& rep, int viewMode)
    {
        _viewMode = viewMode;
        rep.DrawShading(*this, 0);
        return std::exchange(log, {});
    }
    std::string DrawPath(QRT3DRep& rep, int viewMode, const list<int>& elements = {})
    {
        _viewMode = viewMode;
        // The path consists of the rep alone, so no bag and no matrix above it come into play.
        QRTRepPath path;
        path.AddRep(rep);
        path.SetSubElementList(elements);
        rep.DrawPath(*this, 0, path);
        return std::exchange(log, {});
    }

    void Draw3DFace(QRT3DFaceGP&) override { Add("face"); }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP&) override { Add("flat"); }
    void Draw3DCylinder(QRT3DCylinderGP&, int) override { Add("cylinder"); }
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP&) override { Add("pipe"); }
    void Draw3DMarker(QRT3DMarkerGP&) override { Add("marks"); }
    void Draw3DEdge(QRT3DEdgeGP&) override { Add("edge"); }
    void Draw3DLine(QRT3DLineGP& line) override
    {
        Add((line.GetLineType() == QRT3DLineGP::ClosedPolyline ? "ring " : "line ") +
            std::to_string(line.GetNbPoints()));
    }
    void DrawDynamicGP(QRTDynamicGP& primitive) override { Add(primitive.IsA()); }
    void AddInstance(QRTRep*) override { Add("outline"); }
    // Switching a type off leaves no word, so the log tells where a type begins but not where it
    // ends.
    void InheritElementType(int type, int on) override
    {
        if (on)
            Add("in " + std::to_string(type) + ":");
    }

    // Staying the same renderer under a matrix keeps the shapes below it in this log.
    QRTRender* PushMatrix(const QRT4x4Matrix&) override { return this; }
    void PopMatrix(QRTRender*) override {}

    // Says yes, so this test culls nothing. An override hides the base's other overloads of its
    // name, which the using lines above bring back.
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere&, const QRTRep&,
                   QRTGraphicMaterial*) override
    {
        return 1;
    }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsSeen(const float*, const float*) override { return isSeen; }
    int Get3DLODNumber(const QRT3DBoundingSphere&, int, const float*) override { return level; }

    std::string log;
    int level = 0, isSeen = 1;

private:
    void Add(const std::string& word) { log += (log.empty() ? "" : " ") + word; }
};
