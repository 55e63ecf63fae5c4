#include "Cut.h"
#include "Parallel.h"
#include "Picture.h"
#include "RepShape.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/SceneProtocols.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"

#include <map>
#include <ranges>

namespace HiddenLines {
namespace {

/// `vertices`: so many near points, then as many far ones.
void AddSidesOfPrism(const float* vertices, int count, std::vector<QRTMathPlane>& planes)
{
    const auto get = [&](int i) { return QRTMathPoint(QRTMathPointf(vertices + 3 * i)); };
    QRTMathVector middle;
    for (int i = 0; i < 2 * count; ++i)
        middle += QRTMathVector(get(i)) / (2. * count);
    for (int i = 0; i < count; ++i) {
        const QRTMathPoint corner = get(i);
        QRTMathVector normal = (get((i + 1) % count) - corner) ^ (get(i + count) - corner);
        if ((middle - QRTMathVector(corner)) * normal < 0)
            normal = -normal;
        const bool isOutermost = std::ranges::all_of(std::views::iota(0, count), [&](int k) {
            return (get(k) - corner) * normal >= -1e-6 * normal.Length() * (get(k) - corner).Length();
        });
        if (isOutermost && normal.SquaredLength() > 0)
            planes.emplace_back(corner, normal);
    }
}

/// The planes of what cuts an instance. Of a profile they stand along its sides, as if it had no recess.
std::vector<QRTMathPlane> GetPlanes(const QRTVizPtrList<QRTVisHLRClippingVolume>& volumes)
{
    std::vector<QRTMathPlane> planes;
    for (QRTVisHLRClippingVolume* const volume : volumes) {
        if (volume->IsAKindOf(QRTVisHLRClippingVolumeByPlanes::MetaObject())) {
            QRTVizPtrList<QRTMathPlane> list;
            QRT3DBoundingSphere sphere;
            const int* identifiers = nullptr;
            static_cast<QRTVisHLRClippingVolumeByPlanes*>(volume)->GetDefinition(list, sphere, identifiers);
            for (const QRTMathPlane* const plane : list)
                planes.push_back(*plane);
        } else if (volume->IsAKindOf(QRTVisHLRClippingVolumeBy2DProfile::MetaObject())) {
            float* vertices = nullptr;
            int count = 0;
            if (SUCCEEDED(static_cast<QRTVisHLRClippingVolumeBy2DProfile*>(volume)->ComputeVertex(vertices, count)))
                AddSidesOfPrism(vertices, count, planes);
            delete[] vertices;
        }
    }
    return planes;
}

class PlaneView : public QRTHLRPlaneView
{
public:
    void PerformHLR() override;

private:
    static constexpr int HiddenEdges = 0x40;

    void MakeShapes();
    void DrawView(const std::vector<unsigned>& instances, std::vector<std::vector<Run>>& runs) const;
    void Output(unsigned instance, const std::vector<Run>& runs) const;

    std::map<QRTRep*, std::optional<Shape>> _ofReps;
    std::vector<std::optional<Shape>> _cut; // of instances that something cuts
    std::vector<const Shape*> _shapes;      // of instances; null: left to others
};

void PlaneView::MakeShapes()
{
    const unsigned count = _displayList->NbInstances();
    _ofReps.clear();
    for (unsigned i = 0; i < count; ++i)
        _ofReps[_displayList->GetInstanceRep(i)];
    std::vector<std::pair<QRTRep* const, std::optional<Shape>>*> reps;
    for (auto& rep : _ofReps)
        reps.push_back(&rep);
    ForAll(reps.size(), [&](std::size_t i) { reps[i]->second = MakeShape(*reps[i]->first, _viewMode); });

    _cut = std::vector<std::optional<Shape>>(count);
    _shapes.assign(count, nullptr);
    ForAll(count, [&](std::size_t i) {
        const auto instance = static_cast<unsigned>(i);
        const std::optional<Shape>& whole = _ofReps.find(_displayList->GetInstanceRep(instance))->second;
        if (!whole)
            return;
        _shapes[i] = &*whole;
        if (const QRTVizPtrList<QRTVisHLRClippingVolume>* const volumes =
                _displayList->GetInstanceClippingVolume(instance)) {
            _cut[i] = Cut(*whole, _displayList->GetInstancePosition(instance), GetPlanes(*volumes));
            _shapes[i] = &*_cut[i];
        }
    });
}

/// Instances with one view number hide each other, but none of another view.
void PlaneView::PerformHLR()
{
    if (!_outputMaker)
        return;
    MakeShapes();
    std::map<unsigned, std::vector<unsigned>> views;
    for (unsigned i = 0; i < _shapes.size(); ++i)
        if (_shapes[i])
            views[_displayList->GetInstanceViewNumber(i)].push_back(i);
    std::vector<std::vector<Run>> runs(_shapes.size());
    for (const auto& [number, instances] : views)
        DrawView(instances, runs);
    for (unsigned i = 0; i < runs.size(); ++i)
        if (_shapes[i])
            Output(i, runs[i]);
        else
            _outputMaker->AddNonHandledRep(static_cast<int>(i));
}

void PlaneView::DrawView(const std::vector<unsigned>& instances, std::vector<std::vector<Run>>& runs) const
{
    std::vector<Part> parts;
    for (const unsigned i : instances)
        parts.push_back({_shapes[i], _displayList->GetInstancePosition(i)});
    std::vector<std::vector<Run>> found =
        DrawPicture(parts, *_viewMatrix, _isPerspective != 0, (_viewMode & HiddenEdges) != 0);
    for (std::size_t k = 0; k < instances.size(); ++k)
        runs[instances[k]] = std::move(found[k]);
}

void PlaneView::Output(unsigned instance, const std::vector<Run>& runs) const
{
    constexpr unsigned HiddenThickness = 1, HiddenLineType = 2;
    if (runs.empty())
        return;
    const QRTGraphicAttributeSet& inForce = _displayList->GetInstanceAttribute(instance);
    const unsigned inherited = _displayList->GetInstanceGasInheritanceMode(instance);
    _outputMaker->StartNewResult();
    for (const Run& run : runs) {
        const Curve& curve = _shapes[instance]->curves[run.curve];
        QRTGraphicAttributeSet look = curve.look;
        look.SetType(QRTGraphicAttributeSet::LineType);
        look.SetColor(inForce.GetColor());
        look.SetColorRGBA(inForce.GetColorWord());
        if (inherited & QRTHLRDisplayList::Thickness)
            look.SetThickness(inForce.GetThickness());
        if (inherited & QRTHLRDisplayList::LineType)
            look.SetLineType(inForce.GetLineType());
        if (run.isHidden) {
            look.SetThickness(HiddenThickness);
            look.SetLineType(HiddenLineType);
        }
        _outputMaker->CreateOutputVectors(0, static_cast<int>(run.points.size()), run.points.front().Data(), look, 1,
                                          curve.status);
    }
    _outputMaker->StopCurrentResult();
}

class Engine : public QRTProtocolHLRPlaneView
{
public:
    QRTHLRPlaneView* CreatePlaneView() override { return new PlaneView; }
};

QRTVizBaseCodeExtension* MakeEngine()
{
    return new Engine;
}

const QRTVizBaseCodeExtensionID registration("QRTHiddenLines", "QRT3DRep", "QRTProtocolHLRPlaneView", MakeEngine);

} // namespace
} // namespace HiddenLines
