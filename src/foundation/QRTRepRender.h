#pragma once

#include "foundation/QRTRender.h"

class QRTVisFiltersStack;
class l_QRTVisClippingSectionsFilter;

/// A render that walks reps: filters, view modes of reps, references and the lists of viewpoints.
class QRTRepRender : public QRTRender
{
    QRTDeclareClass(QRTRepRender, QRTRender)
public:
    using QRTRender::DrawRepresentation;
    using QRTRender::IsDrawable;

    explicit QRTRepRender(const QRTSupport& support); ///< with the filters of the support
    ~QRTRepRender() override;

    void BeginDraw(QRTViewpoint& viewpoint) override;
    virtual void BeginDraw(QRTViewpoint& viewpoint, unsigned list); ///< 0 the scene, 1 furtive, 2 dialog

    // What filters switch while they are pushed
    virtual void SetFilterRepViewMode(int mode);
    virtual void UnSetFilterRepViewMode();
    virtual void AddClippingPlanes(const float* record); ///< count, 6 points, 6 normals, 6 and 6 integers
    virtual void RemoveClippingPlanes(const float* record);
    virtual void AddClippingSections(l_QRTVisClippingSectionsFilter* filter);
    virtual void RemoveClippingSections(l_QRTVisClippingSectionsFilter* filter);
    virtual int IsOutside(float x, float y, float z) const;
    int CheckParallelepipedBox(const float* corner, const float* vectors, int mode);
    void AddFilterForMainViewpoints(QRTVisFilter* filter);
    void SetLayersFilter(const unsigned char table[1024]);

    // Several renders may share one scene: which walk this is, of how many renders, and which of them
    void SetDrawId(int id) { _drawId = id; }
    int GetDrawId() const { return _drawId; }
    void SetParity(int parity) { _parity = parity; }
    int GetParity() const { return _parity; }
    void SetRepRenderId(int id) { _repRenderId = id; }
    int GetRepRenderId() const { return _repRenderId; }
    void SetCurrentRepFatherIndex(int index) { _currentRepFatherIndex = index; }
    int GetCurrentRepFatherIndex() const { return _currentRepFatherIndex; }

protected:
    QRTRepRender(const QRTRepRender& parent); ///< shares the filters; its references start anew
    QRTRepRender& operator=(const QRTRepRender& other);

    void DrawViewpoint(QRTViewpoint* viewpoint);
    void DrawFurtiveViewpoint(QRTViewpoint* viewpoint);
    void SetFilterActivation(bool on) { _filtersActive = on; }
    bool GetFilterActivation() const { return _filtersActive; }

    bool _main3DHighlightOff = false;
    int _priority = 4; // of the current attribute
    std::vector<int> _references;
    int _referenceTop = 0;
    QRTVisFiltersStack* _filters = nullptr;
    list<QRTVisFilter> _mainViewpointFilters;

    // View modes that a rep, or a filter, switches for what hangs below
    enum FilterViewModeState { Idle, Pending, Applied, Ending };
    int _repSavedViewMode = 0;
    QRTRep* _viewModeRep = nullptr;
    FilterViewModeState _filterViewModeState = Idle;
    int _filterViewMode = 0, _filterNesting = 0;

private:
    int _drawId = 0, _parity = 0, _repRenderId = 0, _currentRepFatherIndex = 0;
    bool _filtersActive = false;
};
