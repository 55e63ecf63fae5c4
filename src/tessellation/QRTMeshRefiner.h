#pragma once

#include "system/QRTResult.h"

class QRTMeshFitter;
class QRTRefinementLevel;
class QRTRep;
class QRTVizRefinementLevel;

/// Refines whole bodies; an application may bring one. What it doesn't offer answers E_NOTIMPL.
class QRTMeshRefiner
{
public:
    virtual ~QRTMeshRefiner() = default;
    virtual QRTMeshFitter* CastToFitter() { return nullptr; }
    virtual HRESULT RefineMesh(unsigned, unsigned, const QRTVizRefinementLevel&, QRTVizRefinementLevel&, float& quality,
                               void*& data, QRTRep*&); ///< by way of the next one
    virtual HRESULT RefineMesh(unsigned, unsigned, const QRTVizRefinementLevel&, QRTRefinementLevel&, float& quality,
                               void*& data, QRTRep*&);
    virtual HRESULT RefineMesh(unsigned, unsigned, const QRTRefinementLevel&, QRTRefinementLevel&, float& quality,
                               void*& data, QRTRep*&);
    virtual HRESULT ActivateQualityCriterion(int);
    virtual HRESULT SelectQualityCriterion(unsigned);
    virtual HRESULT SetOutputTraces(int);
    virtual HRESULT SetRefOption_MemOptim_NONUniformTess(int);
    virtual HRESULT SetRefOption_MemOptim_VizVertexBuffer(int);
    virtual HRESULT SetRefOption_UnflipControlPoints(int);
    virtual HRESULT ComputeQuality(unsigned, const QRTRefinementLevel&, float&);
    virtual HRESULT ComputeQuality(unsigned, const QRTVizRefinementLevel&, float&);
    virtual void FreeApplicativeData(void*) = 0;

    /// The refiner of the process, which the host brings through QRTGeometryDynamic; null: there is none. A refiner takes the
    /// place of a fitter and the other way round, so whoever asks for one forgets the other.
    static QRTMeshRefiner* GetRefiner();
    static void SetRefiner(QRTMeshRefiner*); ///< taken over
};

/// Also makes meshes that can be refined.
class QRTMeshFitter : public QRTMeshRefiner
{
public:
    QRTMeshFitter* CastToFitter() override { return this; }
    virtual HRESULT CreateUVBaseMesh(const QRTRep*, float accuracy, int level, QRTRep*& fitted);
    virtual HRESULT SetUVBaseMeshFittingMode(int);
    static QRTMeshFitter* GetFitter();
    static void SetFitter(QRTMeshFitter*);
};
