#include "foundation/QRTRepRender.h"
#include "foundation/QRTVisPLMRenderingStyleManager.h"
#include "looks/ClearPictures.h"
#include "looks/Inheritance.h"
#include "looks/MaterialInheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "reps3d/Picture.h"
#include "reps3d/QRT3DBagRep.h"
#include "settings/QRTVisualizationSettings.h"

#include <algorithm>
#include <bit>
#include <utility>

// What a rep changes on the way in, and how it is undone on the way out.

namespace {

constexpr int LinesAlone = QRTViewMode::HidingFaces | QRTViewMode::WithoutHidden;
constexpr int StyleKinds = QRTInheritance::Color | QRTInheritance::Lines; // what a style sets

int GetInheritance(const QRTRep& rep)
{
    constexpr int Kinds = 0xFFFF; // what the state of a visit can hold, and so undo
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    int kinds = rep.GetInheritanceMode() & Kinds;
    if (look.IsHighlighted() && !look.IsLowlighted())
        kinds |= QRTInheritance::Highlight;
    if (look.IsLowlighted() && !look.IsHighlighted())
        kinds |= QRTInheritance::Color;
    return kinds;
}

} // namespace

/// What stands in the state word between the way in and the way out.
struct QRTRepRender::Visit
{
    enum Drawable : std::uint32_t { No = 0, Yes = 1, NotAsked = 3 };

    std::uint32_t inheritance : 16 = 0;
    std::uint32_t formerMaterialInheritance : 2 = 0;
    std::uint32_t drawable : 2 = NotAsked;
    std::uint32_t texturesWereValid : 1 = 0;
    std::uint32_t hasMaterial : 1 = 0;
    std::uint32_t isFiltered : 1 = 0;

    void Keep(void*& state) const
    {
        state = reinterpret_cast<void*>(std::uintptr_t{std::bit_cast<std::uint32_t>(*this)});
    }
    static Visit Of(void* state)
    {
        return std::bit_cast<Visit>(static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(state)));
    }
};

int QRTRepRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    Visit visit;
    const bool isOwn = EnterShare(rep);
    if (!isOwn || FilterRepresentation(rep)) {
        if (isOwn)
            LeaveShare();
        visit.isFiltered = 1;
        visit.Keep(state);
        return 0;
    }
    if (rep.IsAScissorRep())
        if (float* const polygon = rep.GetScissorPolygon())
            DrawScissor(polygon, rep.GetGraphicAttributeSet());
    if (_viewMode & QRTViewMode::Materials)
        EnterMaterialMode(rep, inside, visit);
    else if (_viewMode & LinesAlone) {
        EnterMaterial(rep, visit);
        LayTextureOfLeaf(rep);
    }

    if (const int inheritance = GetInheritance(rep)) {
        if (visit.drawable == Visit::NotAsked)
            visit.drawable = rep.IsOkToDraw(*this, inside);
        if (visit.drawable) {
            visit.inheritance = inheritance;
            InheritAttributes(&rep.GetGraphicAttributeSet(), inheritance);
        }
    }
    visit.Keep(state);
    return visit.drawable == Visit::NotAsked ? Visit::Yes : visit.drawable;
}

int QRTRepRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    const Visit visit = Visit::Of(state);
    if (visit.isFiltered)
        return 1;
    if (visit.inheritance)
        InheritAttributes(&rep.GetGraphicAttributeSet(), QRTInheritance::End(visit.inheritance));
    if (_viewMode & QRTViewMode::Materials && visit.drawable)
        LeaveMaterialMode(rep, visit);
    else if (_viewMode & LinesAlone)
        LeaveMaterial(rep, visit);
    if (rep.IsAScissorRep() && rep.GetScissorPolygon())
        EndDrawScissor();
    EndFilterRepresentation(rep);
    LeaveShare();
    return 1;
}

/// Renders that share a walk enter the bags of the upper levels together. What hangs there, and the bags of the level
/// below, they take in turns: each counts all of them, in the same order.
bool QRTRepRender::EnterShare(const QRTRep& rep)
{
    constexpr int SharedLevels = 4; // two are the view's own
    if (!_multiThreadMode)
        return true;
    const bool isShared = _share.depth < SharedLevels && rep.IsAKindOf(QRT3DBagRep::MetaObject());
    if (!_share.turnDepth && !isShared) {
        if (_share.turnCount++ % _multiThreadMode != _repRenderId)
            return false;
        _share.turnDepth = _share.depth + 1;
    }
    ++_share.depth;
    return true;
}

void QRTRepRender::LeaveShare()
{
    if (!_multiThreadMode)
        return;
    if (_share.turnDepth == _share.depth)
        _share.turnDepth = 0;
    --_share.depth;
}

void QRTRepRender::EnterMaterialMode(QRTRep& rep, int inside, Visit& visit)
{
    visit.drawable = rep.IsOkToDraw(*this, inside);
    if (!visit.drawable) {
        if (_invalidTextureDepth)
            rep.SetIsValidTC(0);
        return;
    }
    if (_plmViewMode >= 0)
        EnterStyle(rep);
    EnterMaterial(rep, visit);
    UpdateTextureCoordinates(rep, visit);
}

/// Where lines are all that shows only those count that hide none, or not all.
void QRTRepRender::EnterMaterial(QRTRep& rep, Visit& visit)
{
    const int inheritance = rep.GetMaterialInheritance();
    QRTGraphicMaterial* const material = rep.GetGraphicMaterial();
    if (!material || !QRTInternal::ReplacesMaterial(inheritance, _materialInheritance))
        return;
    visit.hasMaterial = 1;
    visit.formerMaterialInheritance = _materialInheritance;
    PushMaterial(_currentMaterial);
    _materialInheritance = inheritance;
    const bool counts =
        _viewMode & QRTViewMode::Materials || QRTInternal::HidesNoLines(*material) || QRTInternal::IsLabel(rep);
    ChangeCurrentMaterial(counts ? material : nullptr, rep);
}

void QRTRepRender::LeaveMaterial(QRTRep& rep, const Visit& visit)
{
    if (!visit.hasMaterial)
        return;
    _materialInheritance = visit.formerMaterialInheritance;
    ChangeCurrentMaterial(PopMaterial(), rep);
}

void QRTRepRender::LeaveMaterialMode(QRTRep& rep, const Visit& visit)
{
    LeaveMaterial(rep, visit);
    if (!visit.texturesWereValid)
        --_invalidTextureDepth;
    if (_plmViewMode >= 0 && _styleDepth > 0 && --_styleDepth == 0)
        LeaveStyle(rep);
}

/// Below a rep whose texture coordinates were out of date those of all others are worked out too. A part that shows no
/// texture stays out of date: it may get one from above, or from the view.
void QRTRepRender::UpdateTextureCoordinates(QRTRep& rep, Visit& visit)
{
    visit.texturesWereValid = 1;
    if (!_invalidTextureDepth && rep.GetIsValidTC())
        return;
    QRTMappingOperator* const mapping = _currentMaterial ? _currentMaterial->GetMappingOperator() : nullptr;
    const bool isLaid = mapping && _currentMaterial->HasTextureOrEffect();
    if (isLaid)
        rep.LayTexture(*mapping);
    if (!rep.GetIsValidTC() && (isLaid || rep.GetChildren())) {
        ++_invalidTextureDepth;
        visit.texturesWereValid = 0;
        if (_multiThreadMode && !_share.turnDepth) // what hangs below is another render's to bring up to date
            _share.renewed.push_back(&rep);
        else
            rep.SetIsValidTC(1);
    }
}

/// Lines end where the holes of a picture do, also before a view has shown it.
void QRTRepRender::LayTextureOfLeaf(QRTRep& rep)
{
    QRTMappingOperator* const mapping = _currentMaterial ? _currentMaterial->GetMappingOperator() : nullptr;
    if (!mapping || rep.GetChildren() || rep.GetIsValidTC() || !_currentMaterial->HasTextureOrEffect())
        return;
    rep.LayTexture(*mapping);
    rep.SetIsValidTC(1);
}

void QRTRepRender::EndSharedWalk()
{
    for (QRTRep* const rep : _share.renewed)
        rep->SetIsValidTC(1);
    _share.renewed.clear();
}

// --- Styles ----------------------------------------------------------------------------------------------------------

namespace {

/// The style that a rep carries in the view's list of styles; the default one when there is none.
QRTVisPLMRenderingStyleData GetStyle(int list, unsigned number)
{
    const QRTVisPLMRenderingStyleManager* const manager = QRTVisPLMRenderingStyleManager::GetManager();
    const QRTVisPLMRenderingStyleData* const found = manager->GetRenderingStyle(list, number);
    const QRTVisPLMRenderingStyleData style = found ? *found : QRTVisPLMRenderingStyleData();
    QRTVisPLMRenderingStyleManager::Destroy();
    return style;
}

} // namespace

/// The outermost rep with a style decides; what was inherited before is put aside for it.
void QRTRepRender::EnterStyle(QRTRep& rep)
{
    if (_styleDepth > 0) {
        ++_styleDepth;
        return;
    }
    const unsigned number = rep.GetPLMRenderingStyle(_plmViewMode);
    if (!number)
        return;
    _styleDepth = 1;
    const QRTVisPLMRenderingStyleData style = GetStyle(_plmViewMode, number);
    SetViewMode(QRTViewMode::Edges, style.GetEdgeVisibility());

    _beforeStyle = {_currentAttribute, _inheritanceState, _inheritedColor, _inheritedASMColor, _savedLook};
    const auto putAside = [&](int& state, int kind) {
        if (!state)
            return;
        state = 1;
        InheritAttributes(&_beforeStyle.attribute, QRTInheritance::End(kind));
    };
    putAside(_inheritanceState.asmColor, QRTInheritance::ASMColor);
    putAside(_inheritanceState.color, QRTInheritance::Color);
    putAside(_inheritanceState.lineWidth, QRTInheritance::LineWidth);
    putAside(_inheritanceState.lineType, QRTInheritance::LineType);
    InheritAttributes(&style.GetEdgeAtt(), StyleKinds);

    if (QRTGraphicMaterial* const material = style.GetMeshMaterial()) {
        PushMaterial(_currentMaterial);
        ChangeCurrentMaterial(material, rep);
    }
}

void QRTRepRender::LeaveStyle(QRTRep& rep)
{
    const QRTVisPLMRenderingStyleData style = GetStyle(_plmViewMode, rep.GetPLMRenderingStyle(_plmViewMode));
    if (style.GetMeshMaterial())
        ChangeCurrentMaterial(PopMaterial(), rep);
    InheritAttributes(&style.GetEdgeAtt(), QRTInheritance::End(StyleKinds));

    const StyleState& before = _beforeStyle;
    const auto takeUp = [&](int PerLook::*look, int kind, const QRTGraphicAttributeSet& inherited) {
        if (before.inheritance.*look)
            InheritAttributes(&inherited, kind);
        _inheritanceState.*look = before.inheritance.*look;
    };
    takeUp(&PerLook::asmColor, QRTInheritance::ASMColor, before.asmColor);
    takeUp(&PerLook::color, QRTInheritance::Color, before.color);
    takeUp(&PerLook::lineWidth, QRTInheritance::LineWidth, before.line);
    takeUp(&PerLook::lineType, QRTInheritance::LineType, before.line);
    _currentAttribute = before.attribute;
    SetViewMode(QRTViewMode::Edges, 0);
}

// --- Materials -------------------------------------------------------------------------------------------------------

/// Beyond the tenth a material is only counted, and comes back as the tenth.
void QRTRepRender::PushMaterial(QRTGraphicMaterial* material)
{
    if (_materialDepth < MostMaterials) {
        _materials[_materialDepth] = material;
        if (material)
            material->AddReference();
    }
    ++_materialDepth;
}

QRTGraphicMaterial* QRTRepRender::PopMaterial()
{
    if (_materialDepth == 0)
        return nullptr;
    if (--_materialDepth >= MostMaterials)
        return _materials[MostMaterials - 1];
    QRTGraphicMaterial* const material = std::exchange(_materials[_materialDepth], nullptr);
    if (material && material->SubReference() == 0 && _materialDepth > 0) { // its rep gave it up meanwhile
        material->AddReference();
        _orphanedMaterials.Append(material);
    }
    return material;
}

void QRTRepRender::ChangeCurrentMaterial(QRTGraphicMaterial* material, QRTRep& rep)
{
    if (QRTGetShaderMode())
        SetCurrentMaterialShader(material, rep.GetBoundingCube());
    else
        SetCurrentMaterial(material);
}

// --- References ------------------------------------------------------------------------------------------------------

/// Groups add up by how much their priority differs from the usual one.
void QRTRepRender::PushReference()
{
    constexpr int UsualPriority = 4;
    if (++_referenceTop == static_cast<int>(_references.size()))
        _references.push_back(0);
    _references[_referenceTop] = _references[_referenceTop - 1] + _priority - UsualPriority;
}

void QRTRepRender::PopReference()
{
    --_referenceTop;
}
