// How requests become frames, and how these go through their passes.
#include "support/PlainWindow.h"

#include "support/QRTFrameManager.h"
#include "support/QRTPassContainer.h"
#include "support/QRTSwapEvent.h"
#include "support/QRTUpdateEvent.h"
#include "support/QRTVisualizationScheduler.h"
#include "support/QRTVizResourcePool.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"
#include "window/QRTMessageLoop.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <mutex>
#include <thread>

namespace {

using testing::ElementsAre;

/// A pass that does what a test wants, and may need the graphics context or its support.
class TestPass : public QRTPass
{
public:
    using Work = std::function<void(QRTFrameData&)>;
    using Resources = std::initializer_list<QRTVisualizationResource>;

    TestPass(QRTSupport* support, const char* name, Work work, Resources lock = {}, Resources unlock = {})
        : QRTPass(support, name), _work(std::move(work))
    {
        for (const QRTVisualizationResource& resource : lock)
            _toLock.Append(resource);
        for (const QRTVisualizationResource& resource : unlock)
            _toUnlock.Append(resource);
    }
    void Execute(QRTFrameData* frame) override { _work(*frame); }

private:
    const Work _work;
};

/// What happened, in its order, from any thread.
class Notes
{
public:
    void Add(std::string note)
    {
        const std::lock_guard lock(_mutex);
        _notes.push_back(std::move(note));
    }
    std::vector<std::string> Take()
    {
        const std::lock_guard lock(_mutex);
        return std::exchange(_notes, {});
    }

private:
    std::mutex _mutex;
    std::vector<std::string> _notes;
};

const QRTVisualizationResource Context = QRTVisualizationResource::Context();

struct Frames : testing::TestWithParam<const char*>
{
    Frames()
    {
        if (GetParam())
            setenv("QRTVisuNoThread", GetParam(), 1);
    }
    ~Frames() override { unsetenv("QRTVisuNoThread"); }

    static QRTVisualizationScheduler& GetScheduler() { return *QRTVisualizationScheduler::GetInstance(); }
    static int CountFrames(const QRTGraphicWindow& window)
    {
        const QRTGWFrames* const frames = GetScheduler().GetFrameManager()->GetGWIteratorList(&window);
        return frames ? const_cast<QRTGWFrames*>(frames)->GetFrames().size() : 0;
    }

    /// A window whose frames run these passes, one in each job.
    QRTRef<PlainWindow> MakeWindow(std::initializer_list<QRTPass*> passes)
    {
        auto window = QRTMake<PlainWindow>();
        window->Create(nullptr);
        auto* const root = new QRTPassContainerGeneral(window.Get(), "root");
        for (QRTPass* pass : passes)
            root->AddChildPass(pass);
        root->ComputeIDs(nullptr);
        window->SetNewPassContainer(root);
        window->UncachePassContainer();
        return window;
    }
    QRTPass* Note(const char* name, TestPass::Resources lock = {}, TestPass::Resources unlock = {})
    {
        return new TestPass(
            nullptr, name, [this, name](QRTFrameData&) { notes.Add(name); }, lock, unlock);
    }

    Notes notes;
};

INSTANTIATE_TEST_SUITE_P(WithThreads, Frames, testing::Values(nullptr));
INSTANTIATE_TEST_SUITE_P(OnOneThread, Frames, testing::Values("1"));

} // namespace

TEST_P(Frames, ManyRequestsGiveOne)
{
    const auto window = MakeWindow({Note("cull"), Note("draw", {Context}, {Context})});
    for (int request = 0; request < 10; ++request)
        GetScheduler().DrawRequest(window.Get());
    EXPECT_EQ(CountFrames(*window), 1);

    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("cull"));
    GetScheduler().DrawRequest(window.Get()); // what changed since isn't in the first
    EXPECT_EQ(CountFrames(*window), 2);
    for (int turn = 0; turn < 20; ++turn)
        QRTMessageLoop::RunOnce(0);
    EXPECT_EQ(CountFrames(*window), 0);
    EXPECT_EQ(notes.Take().size(), 3u);

    GetScheduler().LockDrawRequest(1);
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().LockDrawRequest(0);
    EXPECT_EQ(CountFrames(*window), 0);
}
