#pragma once

#include "command/QRTCommand.h"
#include "system/QRTRef.h"

#include <map>
#include <vector>

class QRT3DBagRep;
class QRTManipulator;
class QRTRepPath;
class QRTVizViewer;

/// What the user does with the parts in a viewer: the one under the mouse is outlined, a click or a rectangle selects, and a
/// drag moves.
class Workshop : public QRTCommand
{
public:
    explicit Workshop(QRTVizViewer& viewer);
    ~Workshop() override;

    void Add(QRT3DBagRep& scene, QRT3DBagRep& part); ///< a part of the scene that may be taken in hand
    std::vector<QRT3DBagRep*> GetSelection() const;
    void SelectNothing();
    bool HasOutline() const { return _outlined != nullptr; }
    void DrawOutline();

private:
    struct Part
    {
        QRT3DBagRep* rep;
        QRTManipulator* manipulator;
        bool isSelected = false;
    };

    int AnalyseNotification(QRTCommand* sender, QRTNotification* notification) override;
    void Outline(Part& part);
    void OnPicture(const char*, void*, QRTNotification*, void*, int) { DrawOutline(); }
    void EndOutline();
    void Select(Part& part, bool on);
    void SelectAlone(Part& part);
    void SelectTogether(QRTNotification& selection);
    void Move(Part& part, QRTNotification& step);

    QRTVizViewer& _viewer;
    QRT3DBagRep* _scene = nullptr;
    std::map<QRTCommand*, Part> _parts; // by their manipulators
    std::unique_ptr<QRTRepPath> _outlined;
    const Part* _outlinedPart = nullptr;
};
