#pragma once

#include "basics/InUse.h"
#include "looks/QRTGraphicAttributeSet.h"

#include <memory>

class QRTGraphicMaterial;

/// A rendering style: how reps with this style look, whatever their own attributes are.
class QRTVisPLMRenderingStyleData
{
public:
    QRTVisPLMRenderingStyleData();
    QRTVisPLMRenderingStyleData(QRTGraphicMaterial* material, const QRTGraphicAttributeSet& edges, int edgeVisibility,
                                int filterMode);
    QRTVisPLMRenderingStyleData(const QRTVisPLMRenderingStyleData& other);
    QRTVisPLMRenderingStyleData& operator=(const QRTVisPLMRenderingStyleData& other);
    ~QRTVisPLMRenderingStyleData();

    QRTGraphicMaterial* GetMeshMaterial() const { return _material.Get(); }
    void SetMeshMaterial(QRTGraphicMaterial* material); ///< holds the material
    const QRTGraphicAttributeSet& GetEdgeAtt() const { return _edges; }
    void SetEdgeAtt(const QRTGraphicAttributeSet& edges) { _edges = edges; }
    int GetEdgeVisibility() const { return _showsEdges; }
    void SetEdgeVisibility(int on) { _showsEdges = on & 1; }
    int GetFilterMode() const { return _filters; }
    void SetFilterMode(int on) { _filters = on & 1; }

private:
    QRTInternal::InUse<QRTGraphicMaterial> _material;
    QRTGraphicAttributeSet _edges;
    bool _showsEdges = false, _filters = false;
};

/// The rendering styles of the process, in four lists. It exists as long as somebody uses it.
class QRTVisPLMRenderingStyleManager
{
public:
    static constexpr unsigned ListCount = 4;

    /// The caller uses it from now on, and calls Destroy in the end.
    static QRTVisPLMRenderingStyleManager* GetManager();
    static void Destroy(); ///< the caller doesn't use it any more

    /// Replaces the styles of a list, from 0 to 3. It takes over the array, which must come from new[].
    void SetRenderingStyles(unsigned list, QRTVisPLMRenderingStyleData* styles, unsigned count);
    const QRTVisPLMRenderingStyleData* GetRenderingStyle(unsigned list, unsigned index) const; ///< null: there is none
    void ModifyRenderingStyle(unsigned list, unsigned index, const QRTVisPLMRenderingStyleData& style);
    void ResetRenderingStyles(unsigned list) { SetRenderingStyles(list, nullptr, 0); }

protected:
    QRTVisPLMRenderingStyleManager() = default;
    ~QRTVisPLMRenderingStyleManager() = default;

private:
    struct Styles
    {
        std::unique_ptr<QRTVisPLMRenderingStyleData[]> styles;
        unsigned count = 0;
    };
    Styles _lists[ListCount];
};
