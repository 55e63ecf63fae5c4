/*
 * Joins passes into a tree and lets a container stand for its children in time, resources and
 * numbering. Children report their beginning and end to it; it counts these in the data of the
 * frame and, at the first and the last, calls its own PreExecute and PostExecute, which report
 * further up in turn. An empty container is therefore never timed.
 */
#include "frames/QRTPassContainer.h"

#include "frames/QRTFrameData.h"

#include <memory>

QRTPassContainer::~QRTPassContainer()
{
    // A child may outlive the container if others hold it, so its pointer to the parent is cleared
    // before the reference is given up.
    for (QRTPass* child : _children) {
        child->SetTimeResponsible(nullptr);
        child->Release();
    }
}

void QRTPassContainer::AddChildPass(QRTPass* child)
{
    if (!child)
        return;
    child->SetTimeResponsible(this);
    _children.AppendIfAbsent(child);
}

void QRTPassContainer::RemoveChildPass(QRTPass* child)
{
    if (!child || !_children.Contains(child))
        return;
    child->SetTimeResponsible(nullptr);
    _children.RemoveItem(child);
}

// --- Time ------------------------------------------------------------------------------------------------------------

void QRTPassContainer::CountBeginning(QRTFrameData* frame)
{
    if (!frame)
        return;
    // Parallel children report from different workers, and reading, raising and storing a count
    // must not be interleaved.
    const std::lock_guard lock(_mutex);
    unsigned begun = 0;
    frame->GetNbBegunChildren(begun, GetID());
    frame->SetNbBegunChildren(++begun, GetID());
    if (begun == 1)
        PreExecute(frame);
}

void QRTPassContainer::CountEnding(QRTFrameData* frame, bool waitsForAll)
{
    if (!frame)
        return;
    const std::lock_guard lock(_mutex);
    unsigned begun = 0, ended = 0;
    frame->GetNbBegunChildren(begun, GetID());
    frame->GetNbEndedChildren(ended, GetID());
    frame->SetNbEndedChildren(++ended, GetID());
    // With three serial children, the end of the second finds begun at 2 and returns; the end of
    // the third closes the time. Parallel ones may all have begun while two have ended, so there
    // the ended count must reach 3 as well.
    if (static_cast<int>(begun) != _children.Size() || (waitsForAll && begun != ended))
        return;
    PostExecute(frame);
    frame->SetNbBegunChildren(0, GetID());
    frame->SetNbEndedChildren(0, GetID());
}

void QRTPassContainer::ComputeDurationTree(QRTVizDuration& out, QRTFrameData* frame)
{
    QRTPass::ComputeDurationTree(out, frame);
    std::vector<std::unique_ptr<QRTVizDuration>> parts;
    for (QRTPass* child : _children)
        if (child->GetDisplayTimeFlag()) {
            parts.push_back(std::make_unique<QRTVizDuration>());
            child->ComputeDurationTree(*parts.back(), frame);
        }
    // A single displayed child takes the place of the container, so the tree shows no level with
    // only one part.
    if (parts.size() == 1)
        out = *parts.front();
    else
        for (std::unique_ptr<QRTVizDuration>& part : parts)
            out.AddChild(part.release());
}

// --- Resources -------------------------------------------------------------------------------------------------------

QRTListValQRTVisualizationResource QRTPassContainer::GetPassResourcesToLock()
{
    QRTListValQRTVisualizationResource all;
    for (QRTPass* child : _children)
        all.Append(child->GetPassResourcesToLock());
    all.RemoveDuplicates();
    return all;
}

QRTListValQRTVisualizationResource QRTPassContainer::GetPassResourcesToUnlock()
{
    QRTListValQRTVisualizationResource all;
    for (QRTPass* child : _children)
        all.Append(child->GetPassResourcesToUnlock());
    all.RemoveDuplicates();
    return all;
}

// --- The tree --------------------------------------------------------------------------------------------------------

void QRTPassContainer::ComputeIDs(unsigned* counter)
{
    if (!counter)
        return;
    // The container comes before its children: a root with 1, an inner container with 2, its two
    // passes with 3 and 4, the next child of the root with 5.
    QRTPass::ComputeIDs(counter);
    for (QRTPass* child : _children)
        child->ComputeIDs(counter);
}

void QRTPassContainerGeneral::ComputeIDs(unsigned*)
{
    unsigned own = 0;
    QRTPassContainer::ComputeIDs(&own);
}

QRTString QRTPassContainer::DescribeChildren(const char* kind)
{
    QRTString text = GetName();
    text.Append(kind);
    for (QRTPass* child : _children)
        text.Append(child->GetDescription()).Append(",");
    return text;
}

void QRTPassContainerAtomic::Execute(QRTFrameData* frame)
{
    // Only Run is called for the children; their locks were taken together, through the joined
    // list of this container.
    for (QRTPass* child : _children)
        child->Run(frame);
}

list<QRTPass> QRTPassContainerParallel::GetSubPasses()
{
    // Nested parallel containers are flattened: one with two passes beside a plain pass gives
    // three entries, yet still counts as one child when it reports the time.
    list<QRTPass> all;
    for (QRTPass* child : _children)
        for (QRTPass* pass : child->GetSubPasses())
            all.Append(pass);
    return all;
}
