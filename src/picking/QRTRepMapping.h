#pragma once

#include "basics/list.h"
#include "geometry/QRT4x4Matrix.h"
#include "picking/QRTPickPathList.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <vector>

class QRT3DBagRep;
class QRT3DCustomRep;
class QRT3DGeomRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRTGraphicPrimitive;

/// Finds for each face or edge of a scene the one of another scene that lies in the same place, and may give it the same colour. It
/// picks along the normal, and looks as deep as three times the sag of the body, or 0.6 where that isn't known.
class QRTRepMapping : public QRTBaseUnknown
{
public:
    QRTRepMapping();
    QRTRepMapping(const QRTRepMapping&) = delete;
    QRTRepMapping& operator=(const QRTRepMapping&) = delete;
    ~QRTRepMapping() override;

    HRESULT DoColorMapping(int on); ///< 1: elements take the colour of those that are found. Answers S_OK
    HRESULT DoMapping(QRT3DBagRep* reference, QRT3DBagRep* mapped);

    /// The elements that were found, and those for which they were found, in the same order. The lists are valid until the next
    /// mapping. Element -1 stands for the whole rep.
    HRESULT GetMapping(const QRTList<QRTRep>** pickedReps, const QRTList<int>** pickedElements,
                       const QRTList<QRTRep>** mappedReps, const QRTList<int>** mappedElements) const;

private:
    struct Triangle
    {
        QRTMathPointf corners[3];
    };

    void Map(QRT3DBagRep& bag, const QRT4x4Matrix& place);
    void Map(QRT3DCustomRep& rep);
    void Map(QRT3DGeomRep& rep);
    bool Map(QRT3DRep& rep, QRTGraphicPrimitive* primitive, int element);
    static bool FindTriangle(QRTGraphicPrimitive& primitive, Triangle& triangle);
    void SetDepth(float depth);
    void SetDepthOfSag(float sag);
    bool Pick(const Triangle& triangle, QRT3DRep& mapped, int element);
    void CopyColor(QRTRep& picked, int pickedElement, QRT3DRep& mapped, int element) const;

    QRTSupport _support;
    QRTRef<QRT3DViewpoint> _viewpoint;
    QRTList<QRTViewpoint> _viewpoints;
    QRT4x4Matrix _place; // of the bag whose parts are mapped now
    int _mapsColors = 0;

    QRTList<QRTRep> _pickedReps, _mappedReps;
    std::vector<int> _pickedNumbers, _mappedNumbers;
    QRTList<int> _pickedElements, _mappedElements; // these numbers
};
