#include "Cut.h"
#include "Parallel.h"
#include "Picture.h"
#include "ShapeStore.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/SceneProtocols.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"

namespace HiddenLines {
namespace {

class PlaneView : public QRTHLRPlaneView
{
public:
    void PerformHLR() override;

private:
    static constexpr int HiddenEdges = 0x40;

    void MakeShapes();
    bool DrawView(const std::vector<unsigned>& instances,
                  std::vector<std::vector<Run>>& runs) const; ///< false: too late
    void Output(const std::vector<Run>& runs) const;

    const std::shared_ptr<ShapeStore> _store = ShapeStore::Get();
    std::vector<std::shared_ptr<const Shape>> _whole; // of instances
    std::vector<std::vector<Shape>> _cut;             // of those that something cuts, one for each room
};

void PlaneView::MakeShapes()
{
    const unsigned count = _displayList->NbInstances();
    std::vector<QRTRep*> reps;
    for (unsigned i = 0; i < count; ++i)
        reps.push_back(_displayList->GetInstanceRep(i));
    std::ranges::sort(reps);
    reps.erase(std::ranges::unique(reps).begin(), reps.end());
    const std::vector<std::shared_ptr<const Shape>> shapes = _store->GetShapes(reps, _viewMode, _deadline);

    if (IsOver(_deadline))
        return;
    _whole.resize(count);
    _cut = std::vector<std::vector<Shape>>(count);
    ForAll(count, [&](std::size_t i) {
        const auto instance = static_cast<unsigned>(i);
        const auto rep = std::ranges::lower_bound(reps, _displayList->GetInstanceRep(instance));
        _whole[i] = shapes[static_cast<std::size_t>(rep - reps.begin())];
        if (const auto* const volumes = _displayList->GetInstanceClippingVolume(instance))
            for (const Room& room : GetRooms(*volumes))
                _cut[i].push_back(Cut(*_whole[i], _displayList->GetInstancePosition(instance), room));
    });
}

/// Instances with one view number hide each other, but none of another view.
void PlaneView::PerformHLR()
{
    if (!_outputMaker)
        return;
    MakeShapes();
    std::vector<std::vector<unsigned>> views(_displayList->GetNbViews());
    for (unsigned i = 0; i < _whole.size(); ++i)
        views[_displayList->GetInstanceViewNumber(i)].push_back(i);
    std::vector<std::vector<Run>> runs(_whole.size());
    for (const std::vector<unsigned>& instances : views)
        if (!instances.empty() && !DrawView(instances, runs))
            return;
    for (unsigned i = 0; i < runs.size(); ++i)
        if (_whole[i]->IsEmpty())
            _outputMaker->AddNonHandledRep(static_cast<int>(i));
        else
            Output(runs[i]);
}

bool PlaneView::DrawView(const std::vector<unsigned>& instances, std::vector<std::vector<Run>>& runs) const
{
    std::vector<Part> parts;
    std::vector<unsigned> owners;
    parts.reserve(instances.size());
    owners.reserve(instances.size());
    for (const unsigned i : instances) {
        const unsigned inherited = _displayList->GetInstanceGasInheritanceMode(i);
        const bool isCut = _displayList->GetInstanceClippingVolume(i) != nullptr;
        for (const Shape& shape : isCut ? std::span<const Shape>(_cut[i]) : std::span(_whole[i].get(), 1)) {
            if (shape.IsEmpty())
                continue;
            const bool isForced = inherited & (QRTHLRDisplayList::Glass | QRTHLRDisplayList::Opaque);
            parts.push_back({&shape, _displayList->GetInstancePosition(i), _displayList->GetInstanceAttribute(i),
                             (inherited & QRTHLRDisplayList::Thickness) != 0,
                             (inherited & QRTHLRDisplayList::LineType) != 0,
                             isForced ? (inherited & QRTHLRDisplayList::Glass) != 0 : shape.isGlass});
            owners.push_back(i);
        }
    }
    std::vector<std::vector<Run>> found =
        DrawPicture(parts, *_viewMatrix, {_isPerspective != 0, (_viewMode & HiddenEdges) != 0, _sizeOfDots, _deadline});
    for (std::size_t k = 0; k < found.size(); ++k)
        std::ranges::move(found[k], std::back_inserter(runs[owners[k]]));
    return found.size() == parts.size();
}

void PlaneView::Output(const std::vector<Run>& runs) const
{
    constexpr unsigned HiddenThickness = 1, HiddenLineType = 2;
    if (runs.empty())
        return;
    _outputMaker->StartNewResult();
    for (const Run& run : runs) {
        QRTGraphicAttributeSet look = run.look;
        if (run.isHidden) {
            look.SetThickness(HiddenThickness);
            look.SetLineType(HiddenLineType);
        }
        _outputMaker->CreateOutputVectors(0, static_cast<int>(run.points.size()), run.points.front().Data(), look, 1,
                                          run.status);
    }
    _outputMaker->StopCurrentResult();
}

class Engine : public QRTProtocolHLRPlaneView
{
public:
    QRTHLRPlaneView* CreatePlaneView() override { return new PlaneView; }

private:
    const std::shared_ptr<ShapeStore> _store = ShapeStore::Get(); // stays as long as somebody keeps the extension
};

QRTVizBaseCodeExtension* MakeEngine()
{
    return new Engine;
}

const QRTVizBaseCodeExtensionID registration("QRTHiddenLines", "QRT3DRep", "QRTProtocolHLRPlaneView", MakeEngine);

} // namespace
} // namespace HiddenLines
