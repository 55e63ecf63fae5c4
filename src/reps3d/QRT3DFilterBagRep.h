#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <initializer_list>

class QRTVisFilter;

/// A group with filters: these cut all that hangs below it, or hide some of its layers. The group holds a reference to each filter.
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

    HRESULT AddFilter(QRTVisFilter* filter);    ///< E_FAIL: it is null, or here already
    HRESULT RemoveFilter(QRTVisFilter* filter); ///< E_FAIL: it is null, or not here
    void EmptyFilters();
    bool HasFilter(const QRTVisFilter* filter) const { return _filters.Contains(filter); }
    int GetFilterNumber(unsigned type) const;                  ///< how many filters are of this type
    bool HasOnly(std::initializer_list<unsigned> types) const; ///< true also without filters

    // Tables of 1024 layers, as QRTVisLayerFilter has them
    HRESULT GetLayerFilter(unsigned char* layers) const; ///< the table of the first layer filter; E_FAIL: there is none
    void UpdateLayerFilter(const unsigned char* layers); ///< changes the tables of all layer filters

    void ComputeBoundingElement(int space) override; ///< the filters ask to be brought up to date before the next frame

    void BeginContent(QRTRender& render) override; ///< pushes them
    void EndContent(QRTRender& render) override;

private:
    void TakeFilters(const QRT3DFilterBagRep& other);

    QRTList<QRTVisFilter> _filters;
};
