#include "card/QRTDriver.h"
#include "fonts/QRTFont.h"
#include "images/QRTPixelImage.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <memory>
#include <random>
#include <vector>

// What a frame of a large drawing costs: a sheet of 1189 by 841 mm with 500,000 lines, each a rep of its own, in bags of 200
// lines, 4 triangles, 4 marks and 20 texts, shuffled. Times are those of the calling thread's processor.
//
// GALLIUM_NOOP=true and GALLIUM_THREAD=0 throw all drawing away: what remains is the processor's share with a card that
// costs nothing.

namespace {

constexpr float SheetWidth = 1189, SheetHeight = 841;
constexpr int Width = 1600, Height = 1100, BagCount = 2500;

class Sheet
{
public:
    Sheet()
    {
        for (int i = 0; i < BagCount; ++i) {
            bags.push_back(MakeBag(i));
            root->AddChild(*bags.back());
        }
        view.AddRep(root);
        views.Append(&view);
    }
    static Sheet& Get()
    {
        static Sheet* const sheet = new Sheet; // ending it would take longer than the measurement
        return *sheet;
    }

    /// A part of the width, a little further each time.
    void Look(float share, int frame)
    {
        const float width = SheetWidth * share, height = SheetHeight * share,
                    x = (SheetWidth - width) / 2 + width * 0.001f * static_cast<float>(frame % 100),
                    y = (SheetHeight - height) / 2;
        view.ReframeOn(x, x + width, y, y + height, Width, Height, 3.6f, 1);
    }

    QRT2DBagRep* const root = new QRT2DBagRep;
    std::vector<QRT2DBagRep*> bags;
    QRT2DViewpoint view{{0, 0}, 1};
    list<QRTViewpoint> views;

private:
    float GetNumber(float from, float to) { return std::uniform_real_distribution(from, to)(_random); }

    QRT2DBagRep* MakeBag(int number)
    {
        constexpr int Columns = 50, Lines = 200, Triangles = 4, Marks = 4, Texts = 20;
        constexpr float Side = SheetWidth / Columns;
        const float left = Side * static_cast<float>(number % Columns),
                    bottom = SheetHeight / (BagCount / Columns) * static_cast<float>(number / Columns);
        const auto getPlace = [&] { return QRTMathPoint2Df(left + GetNumber(0, Side), bottom + GetNumber(0, Side)); };
        const auto getNear = [&](const QRTMathPoint2Df& at) {
            return QRTMathPoint2Df(at.x + GetNumber(-3, 3), at.y + GetNumber(-3, 3));
        };
        std::vector<QRTRep*> reps;
        for (int i = 0; i < Lines; ++i) {
            const QRTMathPoint2Df start = getPlace();
            reps.push_back(new QRT2DLineRep(start, getNear(start)));
            reps.back()->SetThickness(i % 20 ? 1 : 4);
            reps.back()->SetLineType(i % 10 ? 1 : 3);
        }
        for (int i = 0; i < Triangles; ++i) {
            const QRTMathPoint2Df a = getPlace(), b = getNear(a), c = getNear(a);
            const float points[] = {a.x, a.y, b.x, b.y, c.x, c.y};
            reps.push_back(new QRT2DPolygonRep(points, 3, 1));
        }
        for (int i = 0; i < Marks; ++i)
            reps.push_back(new QRT2DPointRep(getPlace(), QRTSymbolPlus));
        QRTFont* const font = GetFont();
        for (int i = 0; font && i < Texts; ++i) {
            const QRTMathPoint2Df at = getPlace();
            const QRTUnicodeString text(std::to_string(_random() % 90000 + 10000).c_str());
            reps.push_back(new QRT2DCustomRep(
                new QRT2DGeometricTextGP(at.Data(), text, 2.5f, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0), {}));
        }
        std::shuffle(reps.begin(), reps.end(), _random);
        auto* const bag = new QRT2DBagRep;
        for (QRTRep* rep : reps) {
            rep->SetColor(1 + _random() % 8);
            bag->AddChild(*rep);
        }
        return bag;
    }
    static QRTFont* GetFont()
    {
        const char* const name = QRTFont::sGetDefaultFont();
        static QRTFont* const font = name ? QRTFont::sGetFont(name) : nullptr;
        return font;
    }

    std::mt19937 _random{1};
};

double GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

/// `changed`: bags in which a line gets another colour before each frame. `byPage`: false for element by element.
void DrawSheet(benchmark::State& state, float share, int changed, bool byPage)
{
    Sheet& sheet = Sheet::Get();
    QRTSupport like(Width, Height, nullptr);
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    if (!support || !support->SetContext()) {
        state.SkipWithError("no OpenGL");
        return;
    }
    double culling = 0, drawing = 0; // seconds
    int frame = 0;
    const auto draw = [&] {
        sheet.Look(share, ++frame);
        for (int i = 0; i < changed; ++i) {
            QRT2DBagRep& bag = *sheet.bags[static_cast<std::size_t>(i * 7919 % BagCount)];
            (*bag.GetChildren())[frame % 100]->SetColor(static_cast<unsigned>(1 + frame % 8));
        }
        const double start = GetThreadTime();
        std::unique_ptr<QRTCullingRender>(byPage ? support->CreateCullingRender() : new QRTCullingRender(*support))
            ->Draw(sheet.views, 0, 0);
        const double middle = GetThreadTime();
        support->Clear();
        std::unique_ptr<QRTDrawRender>(support->CreateDrawingRender())->Draw(sheet.views, 0, 0);
        const double end = GetThreadTime();
        support->ResetDL(sheet.views);
        culling += middle - start;
        drawing += end - middle;
    };
    for (int i = 0; i < 3; ++i)
        draw();
    culling = drawing = 0;
    for (auto _ : state) {
        const double before = culling + drawing;
        draw();
        state.SetIterationTime(culling + drawing - before);
    }
    const double perFrame = 1000 / static_cast<double>(state.iterations());
    state.counters["culling_ms"] = culling * perFrame;
    state.counters["drawing_ms"] = drawing * perFrame;
    support->UnsetContext();
}

} // namespace

void Frames(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Unit(benchmark::kMillisecond)->UseManualTime();
}

BENCHMARK_CAPTURE(DrawSheet, all_seen, 1, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_seen, 0.1f, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_hundredth_seen, 0.01f, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, one_bag_changes, 1, 1, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_hundred_bags_change, 1, 100, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, all_seen_one_by_one, 1, 0, false)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_seen_one_by_one, 0.1f, 0, false)->Apply(Frames);
