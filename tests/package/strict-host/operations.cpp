// A host divides the cells of a section and fills the polygons round them itself, and writes display lists. Linked, never called.
#include "everything.h"

// The calls are here for what the linker has to find, not for a result. Vertices 0 to 2 and 3 to 5
// are the two triangles of the prism; the cell is made from the start of the same array.
void DivideCells(QRTVisClippingGeom& geometry, QRTVisPolyhedronVertex* const v[6], QRTVisProfileSectionManager& manager)
{
    QRTVisTetrahedron* const cell = QRTVisTetrahedron::Create(v);
    QRTVisPentahedron* const prism = QRTVisPentahedron::Create(v, v + 3);
    QRTVisPolyhedronVertex *points[4], *others[3];
    QRTVisPolyhedron* pieces[3];
    QRTVisTetrahedron *neighbour = nullptr, *second = nullptr;
    QRTMathPlane plane;
    int edges[6], onPlane[4], computed = 0, state = 0, zone = 0;
    // InsideParent is a constant that fits into a byte; braces would refuse a variable int.
    const std::uint8_t links[] = {0, 1, 2, 3, QRTVisTetrahedron::InsideParent};
    QRTRawCollint geometries, sections;

    cell->InitForSubdivision();
    cell->SetTested();
    cell->UnsetTested();
    cell->IntersectWithPlane(&geometry, plane, 0, 0, points, edges, onPlane);
    cell->IntersectWithPlaneForLimitrophTetrahedron(&geometry, plane, 0, 0, points, edges, onPlane, computed);
    // Two overloads, one for a piece that is a tetrahedron and one for a prism; both take the same
    // links.
    cell->SetNewSubdivision(cell, links);
    cell->SetNewSubdivision(prism, links);
    cell->GetNewSubdivision(pieces);
    prism->DivideInTetrahedron(cell, links);
    prism->DivideInTetrahedronWithNeighboursInfo(E_FAIL, E_FAIL, E_FAIL, v[0], v[4], v[1], v[5], v[2], v[3]);
    prism->GetSubdivisionTetrahedraFromFace(1, others, neighbour, others, second);
    prism->GetFaceFromPoints(points, edges[0]);
    cell->ComputeNeighbourForChildren();
    cell->ReplaceAdjacentTetrahedron(neighbour, second);
    cell->ReplacePoint(v[0], v[1]);
    cell->ComputeValidity(edges);
    cell->SetInvalid();
    cell->SetValid();
    cell->SetInvalidAndRemoved();

    cell->InitForFullZoneComputing();
    cell->SetAdded();
    cell->AddGeomAndSectionNumToFace(0, 0, 0);
    cell->GetGeomAndSectionNumForFace(0, geometries, sections);
    // Again two overloads: the first takes lists, the second a face and a state, which the call
    // after them asks for.
    cell->SetGeomAndSectionNumToFaceAsDone(others, geometries, sections);
    cell->SetGeomAndSectionNumToFaceAsDone(0, QRTVisTetrahedron::FaceFree);
    cell->GetGeomAndSectionNumToFaceAsDone(0, state);
    cell->EmptyForFullZoneComputing();
    manager.GetFullZones(geometries);
    manager.ComputeVertexInsideZoneNum(v[0]->GetVertex(), zone);
    // + binds tighter than &&, so the three flags are asked for in any case, the type only if one
    // of them is set.
    if (cell->IsTested() + cell->IsAdded() + cell->IsRemoved() && cell->GetSubdivisionType() == QRTNotDivided)
        cell->Release();
}

void FillPolygons(const QRTVisPolyhedronVertex* const v[3], const QRTVisTriangle2DVertex* const p[3])
{
    int changed = 0, crossing = 0;
    std::vector<QRTVisPlanarPolygon3D::EdgeCut> cuts;
    const QRTVisPolyhedronVertex* ends[2];
    QRTList<QRTVisTriangle3D> triangles;
    QRTList<QRTVisTriangle2D> pieces;
    QRTVisPlanarPolygon3D outline(v, 3);
    outline.ClipPolygonByPlane({}, 0, 0, 1, 0, cuts, crossing, ends);
    outline.ClipPolylineByPlane({}, 0, 0, 1, 0, cuts, crossing, ends);
    outline.Simplify(changed);
    // Triangulate fills the list, and its first triangle is used below without a look at the size:
    // a call needs an outline that yields at least one.
    outline.Triangulate(triangles);
    QRTVisMergingPolygon3D surface;
    surface.AddTriangle(triangles[0], changed);
    QRTVisPolygon2D shape(p, 3);
    shape.Triangulate(pieces);
    QRTVisMergingPolygon2D screen;
    screen.AddTriangle(pieces[0], changed);
    screen.Reset();
}

void WriteDisplayList(QRTDisplayList& displayList, QRTGraphicMaterial* material, void* primitive, void* matrix)
{
    // A copy, taken before InitDLForMaterial and handed back right after it.
    QRTGraphicAttributeSet look = displayList.GetLastAttribute(QRTSolids);
    displayList.InitDLForMaterial(1, material);
    displayList.SetLastAttribute(QRTSolids, &look);
    displayList.AddDialogState(1);
    displayList.AddRepViewMode(QRTSolids);
    displayList.AddStateInheritAttribute(0, 0, QRTInheritance::Color);
    // The matrix goes in as the duplicate that DuplicateElem gives, the primitive below as the
    // caller's own pointer. This overload takes the element first, the next one the type of
    // element.
    displayList.AddSpecialState(displayList.DuplicateElem(matrix, 64), QRTPushMatrix4);
    displayList.AddSpecialState(QRTSolids, primitive, QRTVertexBuffer);
    displayList.AddState(QRTSolids, primitive, QRTTextCounter);
    displayList.AddSpecialGeometry(QRTSolids, primitive, QRTTextCounter);
    // The inherited state is updated only if IncreaseSize returns something other than 0.
    if (displayList.IncreaseSize(QRTSolids))
        displayList.UpdateStateInheritAttribute(QRTSolids);
    displayList.EndStateInheritAttribute(QRTSolids);
}
