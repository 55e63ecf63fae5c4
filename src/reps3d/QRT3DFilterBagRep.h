#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <initializer_list>

class QRTVisFilter;

/// A bag with filters that hold for what hangs below it. It holds a reference on each.
class QRT3DFilterBagRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DFilterBagRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRT3DFilterBagRep();
    QRT3DFilterBagRep(const QRT3DFilterBagRep& other);
    QRT3DFilterBagRep& operator=(const QRT3DFilterBagRep& other);
    ~QRT3DFilterBagRep() override;
    static QRT3DFilterBagRep* CreateRep() { return new QRT3DFilterBagRep; }

    HRESULT AddFilter(QRTVisFilter* filter);    ///< E_FAIL: null, or here already
    HRESULT RemoveFilter(QRTVisFilter* filter); ///< E_FAIL: null, or not here
    void EmptyFilters();
    bool HasFilter(const QRTVisFilter* filter) const { return _filters.Contains(filter); }
    int GetFilterNumber(unsigned type) const;                  ///< how many are of this type; for 0 the answer is 0
    bool HasOnly(std::initializer_list<unsigned> types) const; ///< filters of these types, or none

    // Tables of 1024 layers, as QRTVisLayerFilter has them
    HRESULT GetLayerFilter(unsigned char* layers) const; ///< of the first one; E_FAIL: there is none
    void UpdateLayerFilter(const unsigned char* layers); ///< of all

    void ComputeBoundingElement(int space) override; ///< the filters ask to be brought up to date before the next frame

    void BeginContent(QRTRender& render) override; ///< pushes them
    void EndContent(QRTRender& render) override;

private:
    void TakeFilters(const QRT3DFilterBagRep& other);

    ::list<QRTVisFilter> _filters;
};
