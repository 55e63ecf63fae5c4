#pragma once

#include "basics/QRTVizPtrList.h"
#include "system/QRTResult.h"

class QRT3DFaceGP;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

/// A face on its way into edit mode or out of it, with the edges whose indices name its vertices.
struct QRTVizEditModeList_
{
    QRTViz3DFace* face = nullptr;
    QRT3DFaceGP* owner = nullptr;
    int level = 0; ///< one more than that of a coarser level; 0: a face of the body
    QRTVizPtrList<QRTViz3DEdge> edges;
    QRTVizVertexBuffer* buffer = nullptr;
};

// Vertices and normals that went in and came out, added up for whoever measures.
extern int QRTInputNbVertices, QRTInputNbNormals, QRTOutputNbVertices, QRTOutputNbNormals;

/// Gives each face over the shared buffer one of its own, with the vertices that it uses, in the order in which it meets
/// them. The new buffers, with a reference each, replace those in the list. A face that finds no memory keeps its old one.
HRESULT QRTVizExplodeGeometry(const QRTVizPtrList<QRTVizEditModeList_>& list, QRTVizVertexBuffer* shared, int redraw);

/// Joins the buffers of all faces into a new one, in which equal vertices are one. Those of the coarsest level come first,
/// those of flat faces last, without normals. Nothing changes when there is no memory for it.
HRESULT QRTVizStripGeometry(const QRTVizPtrList<QRTVizEditModeList_>& list, QRTVizVertexBuffer*& shared, int redraw);
