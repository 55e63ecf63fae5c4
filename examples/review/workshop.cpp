/*
 * Turns what a viewer and its manipulators tell into outlining, selecting and moving parts.
 * AnalyseNotification finds the part by the sender and passes it to Outline, SelectAlone or Move;
 * a multiple selection goes to SelectTogether. Select sets a part's isSelected flag and its
 * highlight together. The outline is no part of the picture, so OnPicture draws it again after
 * each swap. The viewer has to outlive the workshop, whose destructor may still undraw there.
 */
#include "workshop.h"

#include "foundation/QRTRepPath.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/QRT3DManipulator.h"
#include "viewers/QRTIndicator.h"
#include "viewers/QRTManipulatorNotification.h"
#include "viewers/QRTMultiSel.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <unordered_map>

Workshop::Workshop(QRTVizViewer& viewer) : _viewer(viewer)
{
    viewer.SetFather(this); // what its indicators tell comes here too
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Workshop::OnPicture);
    constexpr int WhateverIsTouched = 2;
    viewer.GetDefaultBackgroundIndicator()->SetMultiSelBehavior(WhateverIsTouched);
}

Workshop::~Workshop()
{
    EndOutline();
    for (auto& [manipulator, part] : _parts)
        part.manipulator->Destroy();
}

void Workshop::Add(QRT3DBagRep& scene, QRT3DBagRep& part)
{
    _scene = &scene;
    auto* const manipulator =
        new QRT3DManipulator(this, "Part", &part, QRT3DManipulator::FacingPlane, QRT3DManipulator::AroundPoint);
    _parts.emplace(manipulator, Part{&part, manipulator});
}

std::vector<QRT3DBagRep*> Workshop::GetSelection() const
{
    std::vector<QRT3DBagRep*> selected;
    // The order is that of the manipulators' addresses, not that in which parts were added.
    for (const auto& [manipulator, part] : _parts)
        if (part.isSelected)
            selected.push_back(part.rep);
    return selected;
}

void Workshop::SelectNothing()
{
    for (auto& [manipulator, part] : _parts)
        if (part.isSelected)
            Select(part, false);
    _viewer.Draw();
}

int Workshop::AnalyseNotification(QRTCommand* sender, QRTNotification* notification)
{
    if (notification->IsAKindOf(QRTMultiSel::MetaObject())) {
        SelectTogether(*notification);
        return 1;
    }
    const auto found = _parts.find(sender);
    if (found == _parts.end())
        return 1;
    Part& part = found->second;
    const auto is = [notification](const char* step) { return notification->IsAKindOf(step) != 0; };
    if (is(QRTManipulator::GetQRTPreactivate()))
        Outline(part);
    else if (is(QRTManipulator::GetQRTEndPreactivate()))
        EndOutline();
    else if (is(QRTManipulator::GetQRTManipulate()))
        Move(part, *notification);
    else if (is(QRTManipulator::GetQRTActivate()) && !part.isSelected) // a selected group moves together
        SelectAlone(part);
    return 1;
}

void Workshop::Outline(Part& part)
{
    // Without this, the former path would be replaced below while still drawn.
    EndOutline();
    _outlined = std::make_unique<QRTRepPath>(_viewer.GetMain3DViewpoint());
    _outlined->AddRep(*_scene);
    _outlined->AddRep(*part.rep);
    _outlined->SetFurtive(1);
    // Points into the map, whose nodes stay where they are when further parts are added.
    _outlinedPart = &part;
    DrawOutline();
}

/// Over the last picture: that takes no frame, however large the scene is. The next frame is without it.
void Workshop::DrawOutline()
{
    if (!_outlined)
        return;
    // The highlight is on just while the path is drawn; then it goes back to what the selection
    // says.
    _outlinedPart->rep->SetHighlightMode(1, 0);
    _viewer.DrawElement(*_outlined);
    _outlinedPart->rep->SetHighlightMode(_outlinedPart->isSelected, 0);
}

void Workshop::EndOutline()
{
    // The member is empty before the viewer is called, so a picture made meanwhile would not draw
    // the outline again; the path itself lives until the call is over.
    if (const std::unique_ptr<QRTRepPath> path = std::move(_outlined))
        _viewer.UndrawElement(*path);
}

void Workshop::Select(Part& part, bool on)
{
    part.isSelected = on;
    part.rep->SetHighlightMode(on, 0);
}

void Workshop::SelectAlone(Part& part)
{
    // Only parts whose state changes are touched: with A and B selected, taking C switches A and B
    // off and C on, and leaves D as it is.
    for (auto& [manipulator, other] : _parts)
        if (other.isSelected != (&other == &part))
            Select(other, &other == &part);
    _viewer.Draw();
}

void Workshop::SelectTogether(QRTNotification& selection)
{
    const auto& told = static_cast<const QRTMultiSel&>(selection);
    QRTPickPathList& hits = static_cast<QRTMultiSelEvent*>(told.GetDataNotification())->GetContainedObject();
    std::unordered_map<const QRTRep*, bool> touched; // each part
    // Each part starts as untouched, so the hits replace the former selection, and no hits at all
    // deselect everything.
    for (const auto& [manipulator, part] : _parts)
        touched.emplace(part.rep, false);
    for (QRTPickPath* const hit : *hits.GetPickPathList())
        for (int i = 0; i < hit->Size(); ++i) // whatever lies below a part comes by itself
            if (const auto part = touched.find((*hit)[i]); part != touched.end())
                part->second = true;
    for (auto& [manipulator, part] : _parts)
        Select(part, touched[part.rep]);
    _viewer.Draw();
}

/// Whatever is selected moves along.
void Workshop::Move(Part& part, QRTNotification& notification)
{
    const auto& told = static_cast<const QRTManipulate&>(notification);
    const auto& step = static_cast<const QRTTransformationNotification&>(*told.GetDataNotification());
    const QRT4x4Matrix motion(step.GetTransformation());
    EndOutline();
    // Each step is multiplied onto the matrix that is there, so the steps of a drag add up;
    // without a matrix the motion becomes the first one.
    for (auto& [manipulator, other] : _parts)
        if (other.isSelected || &other == &part)
            other.rep->SetMatrix(other.rep->GetMatrix() ? *other.rep->GetMatrix() * motion : motion);
    _viewer.Draw();
}
