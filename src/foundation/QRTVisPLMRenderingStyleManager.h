#pragma once

#include "basics/InUse.h"
#include "looks/QRTGraphicAttributeSet.h"

#include <memory>

class QRTGraphicMaterial;

/// How reps that carry a style look, whatever their own attributes say.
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
    void SetMeshMaterial(QRTGraphicMaterial* material); ///< holds it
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

/// The styles of the process, in four lists. It lives while it has users.
class QRTVisPLMRenderingStyleManager
{
public:
    static constexpr unsigned ListCount = 4;

    static QRTVisPLMRenderingStyleManager* GetManager(); ///< one more user
    static void Destroy();                               ///< one less

    /// Takes over an array made by new[]; what the list held ends. List numbers from 4 on are ignored.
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
