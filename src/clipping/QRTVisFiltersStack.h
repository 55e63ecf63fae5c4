#pragma once

#include "basics/list.h"
#include "foundation/QRTLayerTable.h"

#include <atomic>
#include <memory>
#include <vector>

class QRTRep;
class QRTRepRender;
class l_QRTVisFilter;

/// The filters that are pushed on a render, and the tables of layers in force. Renders that are copied share it.
class QRTVisFiltersStack
{
public:
    static QRTVisFiltersStack* Create() { return new QRTVisFiltersStack; }
    QRTVisFiltersStack(const QRTVisFiltersStack&) = delete;
    QRTVisFiltersStack& operator=(const QRTVisFiltersStack&) = delete;

    unsigned AddRef() { return ++_references; }
    unsigned Release();

    /// What a letter works out for one walk, as planes in the render's space. It lives from push to pop.
    struct WalkState
    {
        virtual ~WalkState() = default;
    };
    void PushLetter(l_QRTVisFilter* letter, std::unique_ptr<WalkState> state = nullptr); ///< a null letter is ignored
    void PopLetter(); ///< removes the top one, whichever filter asks for it
    /// The state that came with its last push; null: there is none.
    WalkState* GetState(const l_QRTVisFilter& letter) const;

    // The first two ask the filters from the top down, the last one tells them from the bottom up.
    int IsFiltered(QRTRep& rep, QRTRepRender& render);
    void FilterRepresentation(QRTRep& rep, QRTRepRender& render);
    void EndFilterRepresentation(QRTRep& rep, QRTRepRender& render);

    enum LayerMode { ReplaceLayers = 0, MergeLayers = 1 };
    /// `mode` is a LayerMode; other numbers push nothing.
    void PushLayerFilter(const unsigned char table[1024], int mode);
    void PopLayerFilter();
    void GetLayerFilter(unsigned char table[1024]) const; ///< the table on top. Without any table no layer is hidden

    const QRTList<l_QRTVisFilter>& GetLetters() const { return _letters; }

protected:
    virtual ~QRTVisFiltersStack();

private:
    QRTVisFiltersStack() = default;

    std::vector<QRTLayerTable> _layers;
    QRTList<l_QRTVisFilter> _letters;
    std::vector<std::unique_ptr<WalkState>> _states; // one for each letter
    std::atomic<unsigned> _references = 1;
};
