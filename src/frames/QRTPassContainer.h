#pragma once

#include "frames/QRTPass.h"

#include <mutex>

/// A pass that is made of others. Its time runs from the start of the first child to the end of the last one, on whatever
/// threads they run.
class QRTPassContainer : public QRTPass
{
public:
    using QRTPass::QRTPass;
    ~QRTPassContainer() override;

    virtual void AddChildPass(QRTPass* child);    ///< takes the caller's reference over; null is ignored
    virtual void RemoveChildPass(QRTPass* child); ///< hands it back

    void ComputeDurationTree(QRTVizDuration& out, QRTFrameData* frame) override;
    QRTListValQRTVisualizationResource GetPassResourcesToLock() override;
    QRTListValQRTVisualizationResource GetPassResourcesToUnlock() override;
    void ComputeIDs(unsigned* counter) override;

protected:
    const char* GetTraceName() const override { return "QRTPassCont"; }
    QRTString DescribeChildren(const char* kind);
    void CountBeginning(QRTFrameData* frame);
    void CountEnding(QRTFrameData* frame, bool waitsForAll);

    QRTList<QRTPass> _children;

private:
    std::mutex _mutex; // for the counts of children in the data of a frame
};

/// Children that run one after the other. It runs none itself: who has the tree starts them. Inside a tree an atomic one
/// does.
class QRTPassContainerSerial : public QRTPassContainer
{
public:
    using QRTPassContainer::QRTPassContainer;
    virtual QRTList<QRTPass> GetSerialMembers() { return _children; }
    void Run(QRTFrameData* frame) override { Execute(frame); }
    void OneOfYourPassIsBeginning(QRTFrameData* frame) override { CountBeginning(frame); }
    void OneOfYourPassIsEnding(QRTFrameData* frame) override { CountEnding(frame, false); }
};

/// Children that run one after the other, in one go.
class QRTPassContainerAtomic : public QRTPassContainerSerial
{
public:
    using QRTPassContainerSerial::QRTPassContainerSerial;
    void Execute(QRTFrameData* frame) override;
    QRTString GetDescription() override { return DescribeChildren(" : Atomic for "); }
};

/// The root of the tree of a support. A frame runs its children, one in each step.
class QRTPassContainerGeneral : public QRTPassContainerSerial
{
public:
    using QRTPassContainerSerial::QRTPassContainerSerial;
    void PreRun() override {}
    void PostRun() override {}
    void ComputeIDs(unsigned* counter) override; ///< of the whole tree, from 1 on, whatever the counter says
};

/// Children that may run at the same time.
class QRTPassContainerParallel : public QRTPassContainer
{
public:
    using QRTPassContainer::QRTPassContainer;
    void PreRun() override {}
    void PostRun() override {}
    QRTList<QRTPass> GetSubPasses() override;
    QRTString GetDescription() override { return DescribeChildren(" : // for "); }
    void OneOfYourPassIsBeginning(QRTFrameData* frame) override { CountBeginning(frame); }
    void OneOfYourPassIsEnding(QRTFrameData* frame) override { CountEnding(frame, true); }
};
