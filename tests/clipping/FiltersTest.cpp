#include "basics/QRTVizIntList.h"
#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisBeforeDrawData.h"
#include "clipping/QRTVisContextFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/QRTVisPublisher.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTRepRender.h"
#include "mathematics/QRTMathPoint.h"
#include "reps3d/QRT3DRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <gmock/gmock.h>

#include <array>

// Filters: what they hide, what they hand over, and how they describe themselves

namespace {

using Layers = std::array<unsigned char, 1024>;
using LayerFilter = QRTRef<QRTVisLayerFilter>;

Layers AllBut(std::initializer_list<int> hidden)
{
    Layers shown;
    shown.fill(1);
    for (const int layer : hidden)
        shown[layer] = 0;
    return shown;
}

LayerFilter Hide(std::initializer_list<int> layers, int mode)
{
    return LayerFilter::Take(
        QRTVisLayerFilter::Create(AllBut(layers).data(), static_cast<QRTVisFilterMergeMode>(mode)));
}

class Filters : public testing::Test
{
protected:
    /// Which of some layers a walk leaves out now.
    std::vector<int> Hidden()
    {
        std::vector<int> hidden;
        for (const int layer : {4, 5, 6, 7, 999, 1000, 1023}) {
            rep.SetLayerNumber(layer);
            if (render.FilterRepresentation(rep))
                hidden.push_back(layer);
        }
        return hidden;
    }

    QRTSupport support{100, 100, nullptr};
    QRTRepRender render{support};
    QRT3DRep rep;
};

} // namespace

TEST_F(Filters, NestTheirLayers)
{
    struct Case
    {
        const char* what;
        int outerMode, innerMode;
        std::vector<int> both;
    } cases[] = {
        {"replaces", 0, 0, {6, 999}},
        {"merges", 0, 1, {5, 6, 999}},
        {"replaces one that merges", 1, 0, {6, 999}},
        {"merges, and may be replaced", 0, 2, {5, 6, 999}},
        {"replaces, and may be extended", 0, 3, {6, 999}},
        {"an unknown mode replaces", 1, 5, {6, 999}},
    };
    for (const Case& c : cases) {
        const LayerFilter outer = Hide({5}, c.outerMode), inner = Hide({6, 999, 1000, 1023}, c.innerMode);
        render.PushFilter(outer.Get());
        EXPECT_EQ(Hidden(), std::vector{5}) << c.what;
        render.PushFilter(inner.Get());
        EXPECT_EQ(Hidden(), c.both) << c.what;
        render.PopFilter(inner.Get());
        EXPECT_EQ(Hidden(), std::vector{5}) << c.what;
        render.PopFilter(outer.Get());
        EXPECT_EQ(Hidden(), std::vector<int>{}) << c.what;
    }
}

TEST_F(Filters, UpdateTheirLayersAsTheirModeSays)
{
    struct Case
    {
        const char* what;
        int mode;
        std::vector<int> once, twice, readBack;
    } cases[] = {
        {"replace", 0, {5}, {5}, {5}},
        {"merge", 1, {5}, {5}, {5}},
        {"merge and replace", 2, {6}, {7}, {7}},
        {"replace and extend", 3, {5, 6}, {5, 7}, {5}},
    };
    for (const Case& c : cases) {
        const LayerFilter filter = Hide({5}, c.mode);
        const auto hiddenBy = [&](QRTVisLayerFilter* pushed) {
            render.PushFilter(pushed);
            const std::vector<int> hidden = Hidden();
            render.PopFilter(pushed);
            return hidden;
        };
        filter->UpdateLayerFilter(AllBut({6}).data());
        EXPECT_EQ(hiddenBy(filter.Get()), c.once) << c.what;
        filter->UpdateLayerFilter(AllBut({7}).data());
        EXPECT_EQ(hiddenBy(filter.Get()), c.twice) << c.what;

        QRTStreamer stream;
        EXPECT_EQ(filter->Stream(stream, 0), S_OK) << c.what;
        stream.Reset();
        const LayerFilter read = Hide({}, 0);
        read->UnStream(stream);
        EXPECT_EQ(hiddenBy(read.Get()), c.readBack) << c.what;
        Layers layers;
        QRTVisFilterMergeMode mode;
        read->GetLayerFilter(layers.data(), mode);
        EXPECT_EQ(mode, c.mode) << c.what;
    }
}

TEST_F(Filters, StayOutOfStreamsWhenTheyChange)
{
    const LayerFilter filter = Hide({5}, QRTLayersMergeAndReplace);
    QRTStreamer stream;
    EXPECT_EQ(filter->Stream(stream, 0), S_OK);
    filter->DesactivateStreaming();
    filter->UpdateLayerFilter(AllBut({6}).data());
    EXPECT_EQ(filter->Stream(stream, 0), E_FAIL);
}

TEST_F(Filters, DescribeThemselves)
{
    struct Publisher : QRTVisPublisher
    {
        HRESULT OpenSection(const char* name) override { return Add("open ", name); }
        HRESULT CloseSection(const char* name) override { return Add("close ", name); }
        HRESULT PublishData(const char* name, const void* data, int size) override
        {
            Add(std::to_string(size) + " bytes ", name);
            return Add("layer 5 hidden: ", static_cast<const char*>(data)[5] ? "yes" : "no");
        }
        HRESULT PublishText(const char* name, const char*) override { return Add("text ", name); }
        HRESULT PublishInt(const char* name, int) override { return Add("number ", name); }
        HRESULT PublishObject(const char* name, const void*) override { return Add("object ", name); }
        HRESULT Add(const std::string& what, const char* name)
        {
            lines.push_back(what + name);
            return refuses ? E_FAIL : S_OK;
        }
        bool refuses = false;
        std::vector<std::string> lines;
    } publisher;

    const LayerFilter filter = Hide({5}, 0);
    filter->Publish(publisher);
    EXPECT_THAT(publisher.lines, testing::ElementsAre("open QRTVisLayerFilter", "1024 bytes layers",
                                                      "layer 5 hidden: yes", "close QRTVisLayerFilter"));
    publisher.lines.clear();
    publisher.refuses = true;
    filter->Publish(publisher);
    EXPECT_THAT(publisher.lines, testing::ElementsAre("open QRTVisLayerFilter"));
}

TEST_F(Filters, KnowTheirType)
{
    const LayerFilter filter = Hide({}, 0);
    EXPECT_TRUE(filter->IsATypeOfFilter(QRTVisFilter::GetFilterType()));
    EXPECT_TRUE(filter->IsATypeOfFilter(QRTVisLayerFilter::GetFilterType()));
    EXPECT_FALSE(filter->IsATypeOfFilter(QRTVisContextFilter::GetFilterType()));
    const unsigned own = QRTVisFilter::GetNewFilterID();
    EXPECT_GT(own, QRTVisFilter::RepViewMode);
    EXPECT_EQ(QRTVisFilter::GetNewFilterID(), own + 1);
}

// --- Letters of a client ---------------------------------------------------------------------------------------------

namespace {

/// Hides one layer, and all points right of the origin.
class Letter : public l_QRTVisFilter
{
public:
    Letter(std::string& log, char name, int hiddenLayer) : _log(log), _name(name), _hiddenLayer(hiddenLayer) {}
    int IsFiltered(QRTRep& rep, QRTRepRender&) override
    {
        _log += _name;
        _log += '?';
        return rep.GetLayerNumber() == _hiddenLayer;
    }
    void FilterRepresentation(QRTRep&, QRTRepRender&) override { (_log += _name) += '<'; }
    void EndFilterRepresentation(QRTRep&, QRTRepRender&) override { (_log += _name) += '>'; }
    int IsPointFiltered(const QRTMathPointf& point, QRTRepRender&) override { return point.x > 0; }
    void Update() override { (_log += _name) += '!'; }

private:
    std::string& _log;
    const char _name;
    const int _hiddenLayer;
};

class Filter : public QRTVisFilter
{
public:
    Filter(std::string& log, char name, int hiddenLayer)
    {
        auto* const letter = new Letter(log, name, hiddenLayer);
        SetLetter(letter);
        letter->Release();
        ActivateAutomaticUpdate();
    }
};

} // namespace

TEST_F(Filters, AreAskedFromTheTopAndToldOnlyOfWhatIsVisited)
{
    std::string log;
    const auto a = QRTRef<Filter>::Take(new Filter(log, 'a', 5)), b = QRTRef<Filter>::Take(new Filter(log, 'b', 6));
    render.PushFilter(a.Get());
    render.PushFilter(b.Get());
    const auto visit = [&](int layer) {
        log.clear();
        rep.SetLayerNumber(layer);
        void* state = nullptr;
        render.DrawRepresentation(rep, 0, state);
        render.EndDrawRepresentation(rep, state);
        return log;
    };
    EXPECT_EQ(visit(4), "b?a?b<a<a>b>");
    EXPECT_EQ(visit(5), "b?a?");
    EXPECT_EQ(visit(6), "b?");
    render.PopFilter(a.Get()); // the top one goes
    EXPECT_EQ(visit(4), "a?a<a>");
    render.PopFilter(a.Get());
}

TEST_F(Filters, RemoveWhatLiesWhollyInTheirHalf)
{
    std::string log;
    const auto letter = QRTRef<Letter>::Take(new Letter(log, 'a', 0));
    const QRTMathPointf left(-1, 0, 0), right(1, 0, 0), far(2, 0, 0);
    float* rest;
    int count;
    EXPECT_TRUE(letter->IsLineFiltered(right, far, render, rest, count));
    EXPECT_FALSE(letter->IsLineFiltered(left, far, render, rest, count));
    EXPECT_TRUE(letter->IsTriangleFiltered(right, far, right, render, rest, count));
    EXPECT_FALSE(letter->IsTriangleFiltered(right, far, left, render, rest, count));

    QRTVizIntList polygon, replacement;
    const auto add = [&](const QRTMathPointf& point) {
        for (const float value : {point.x, point.y, point.z})
            polygon.Append(value);
    };
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 1);
    add(right);
    add(far);
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 1);
    add(left);
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 0);
}

TEST_F(Filters, AreBroughtUpToDateOnceAFrame)
{
    std::string log;
    QRTVisAcquireBeforeDrawList();
    {
        const auto a = QRTRef<Filter>::Take(new Filter(log, 'a', 0)), b = QRTRef<Filter>::Take(new Filter(log, 'b', 0));
        for (Filter* const filter : {a.Get(), b.Get(), a.Get()}) {
            QRTVisBeforeDrawData* const update = filter->GiveUpdateData();
            QRTVisRegisterBeforeDrawData(QRTVisGetBeforeDrawList(), update);
            update->Release();
        }
        QRTVisFlushBeforeDrawList(QRTVisGetBeforeDrawList());
        EXPECT_EQ(log, "a!b!");
        QRTVisBeforeDrawData* const update = a->GiveUpdateData();
        QRTVisRegisterBeforeDrawData(QRTVisGetBeforeDrawList(), update);
        update->Release();
    }
    QRTVisFlushBeforeDrawList(QRTVisGetBeforeDrawList()); // the filter has ended
    EXPECT_EQ(log, "a!b!");
    QRTVisReleaseBeforeDrawList();
}
