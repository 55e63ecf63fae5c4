/*
 * Measures drawing and picking on two kinds of large 2D drawings, one of loose lines and one of
 * small symbols. Get builds each drawing on first use and keeps it, so changes made by one
 * benchmark are still there in the next. DrawSheet moves the view, changes some bags, then times
 * culling and drawing separately on an image. PickOnSheet needs no image: it runs culling once and
 * then picks at a new place in each iteration. The random numbers have a fixed seed, which makes
 * drawings repeatable.
 */
#include "card/QRTDriver.h"
#include "fonts/QRTFont.h"
#include "images/QRTPixelImage.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingInsideRender.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DArcCircleRep.h"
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
#include <cmath>
#include <ctime>
#include <map>
#include <memory>
#include <numbers>
#include <random>
#include <vector>

// What a frame of a large drawing costs: a sheet of 1189 by 841 mm with 500,000 lines, each a rep of its own, in bags of 200
// lines, 4 triangles, 4 marks and 20 texts, shuffled. Times are those of the calling thread's processor.
//
// Another sheet has 50,000 symbols of four lines, an arc and a text, as diagrams and floor plans have them: each in a bag that a
// matrix places, or drawn where it stands. The texts of noted ones are in the letters of the screen.
//
// GALLIUM_NOOP=true and GALLIUM_THREAD=0 throw all drawing away: what remains is the processor's share with a card that
// costs nothing.

namespace {

constexpr float SheetWidth = 1189, SheetHeight = 841;
// Width and Height are the window in pixels, while the sheet is measured in mm. 2500 bags of 200
// lines make the 500,000 lines.
constexpr int Width = 1600, Height = 1100, BagCount = 2500;

// Null if there is no default font. Callers check for this and leave their geometric texts out, so
// such a drawing has fewer elements.
QRTFont* GetFont()
{
    const char* const name = QRTFont::sGetDefaultFont();
    static QRTFont* const font = name ? QRTFont::sGetFont(name) : nullptr;
    return font;
}

/// What is drawn, and the view of it.
class Drawing
{
public:
    Drawing()
    {
        // The members are ready by now, as their initializers run before this body. The list holds
        // the address of the view, so a Drawing has to stay where it was made.
        view.AddRep(root);
        views.Append(&view);
    }
    virtual ~Drawing() = default; // ending it would take longer than the measurement
    // Number chooses the bag, and frame makes the change differ from one frame to the next.
    virtual void Change(int number, int frame) = 0;

    /// A part of the width, a little further each time.
    void Look(float share, int frame)
    {
        // The view starts in the middle and moves by a thousandth of its own width per frame, then
        // jumps back after 100 frames. With a share of 0.1 it is 118.9 wide, starts at x = 535.05
        // and moves by about 0.12 each time.
        const float width = SheetWidth * share, height = SheetHeight * share,
                    x = (SheetWidth - width) / 2 + width * 0.001f * static_cast<float>(frame % 100),
                    y = (SheetHeight - height) / 2;
        view.ReframeOn(x, x + width, y, y + height, Width, Height, 3.6f, 1);
    }

    QRT2DBagRep* const root = new QRT2DBagRep;
    std::vector<QRT2DBagRep*> bags;
    QRT2DViewpoint view{{0, 0}, 1};
    list<QRTViewpoint> views;

protected:
    // All random values of a drawing come from one generator, so another call added or moved
    // changes everything made after it.
    float GetNumber(float from, float to) { return std::uniform_real_distribution(from, to)(_random); }
    // Each bag is listed twice: in root to be drawn, and in bags so that Change can find it by its
    // number.
    void Add(QRT2DBagRep* bag)
    {
        bags.push_back(bag);
        root->AddChild(*bag);
    }

    std::mt19937 _random{1};
};

// Lines and other small elements spread over a grid of 50 by 50 cells, one bag for each cell.
class Sheet : public Drawing
{
public:
    Sheet()
    {
        for (int i = 0; i < BagCount; ++i)
            Add(MakeBag(i));
    }
    void Change(int number, int frame) override ///< a line gets another colour
    {
        // As 7919 shares no factor with 2500, different numbers below 2500 give different bags: 0,
        // 1 and 2 lead to bags 0, 419 and 838.
        QRT2DBagRep& bag = *bags[static_cast<std::size_t>(number * 7919 % BagCount)];
        (*bag.GetChildren())[frame % 100]->SetColor(static_cast<unsigned>(1 + frame % 8));
    }

private:
    QRT2DBagRep* MakeBag(int number)
    {
        constexpr int Columns = 50, Lines = 200, Triangles = 4, Marks = 4, Texts = 20;
        constexpr float Side = SheetWidth / Columns;
        // Bag 123 is in column 23 and row 2, so its cell starts at x = 546.94, y = 33.64.
        const float left = Side * static_cast<float>(number % Columns),
                    bottom = SheetHeight / (BagCount / Columns) * static_cast<float>(number / Columns);
        // Places spread over 23.78 mm in both directions while rows are only 16.82 mm apart, so
        // bags overlap those in the row above.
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
            // From 10000 to 99999, so each text has five digits.
            const QRTUnicodeString text(std::to_string(_random() % 90000 + 10000).c_str());
            reps.push_back(new QRT2DCustomRep(
                new QRT2DGeometricTextGP(at.Data(), text, 2.5f, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0), {}));
        }
        // Mixes the kinds, so that elements of one kind don't follow each other in long runs.
        std::shuffle(reps.begin(), reps.end(), _random);
        auto* const bag = new QRT2DBagRep;
        for (QRTRep* rep : reps) {
            rep->SetColor(1 + _random() % 8);
            bag->AddChild(*rep);
        }
        return bag;
    }
};

// Small symbols with a bag each. If they are placed, the elements lie around the origin and a
// matrix moves them; otherwise their own coordinates say where they are. This lets the same
// picture be measured with and without matrices.
class Symbols : public Drawing
{
public:
    Symbols(bool arePlaced, bool areNoted) : _arePlaced(arePlaced), _areNoted(areNoted)
    {
        constexpr int Count = 50000;
        // MakeSymbol reads both flags, which are set by now since members are initialized before
        // the body.
        for (int i = 0; i < Count; ++i)
            Add(MakeSymbol({GetNumber(0, SheetWidth), GetNumber(0, SheetHeight)}));
    }
    void Change(int number, int frame) override ///< a symbol moves
    {
        QRT2DBagRep& bag = *bags[static_cast<std::size_t>(number * 7919) % bags.size()];
        const float far = 0.01f * static_cast<float>(frame % 100);
        // Each shift is added to where the symbol is now: frames 1, 2 and 3 move it by 0.01, 0.03
        // and 0.06 in total.
        if (_arePlaced)
            bag.SetMatrix(QRT3x3Matrix(bag.GetMatrix()->GetTranslation() + QRTMathVector2Df(far, far)));
        else
            static_cast<QRT2DLineRep*>((*bag.GetChildren())[0])->Modify({far, far}, {4, 4});
    }

private:
    QRT2DBagRep* MakeSymbol(const QRTMathPoint2Df& place)
    {
        // A placed symbol starts at the origin because its matrix adds the place; using place here
        // too would count it twice.
        const QRTMathPoint2Df foot = _arePlaced ? QRTMathPoint2Df(0, 0) : place;
        const QRTMathVector2Df right(4, 0), up(0, 2);
        const QRTMathPoint2Df corners[] = {foot, foot + right, foot + right + up, foot + up};
        auto* const symbol = new QRT2DBagRep;
        for (int i = 0; i < 4; ++i)
            symbol->AddChild(*new QRT2DLineRep(corners[i], corners[(i + 1) % 4]));
        symbol->AddChild(*new QRT2DArcCircleRep((foot + up).Data(), 1, 0, 3, 0, 0));
        QRTFont* const font = GetFont();
        // Noted symbols get a number from 100 to 999 and are given no font, so they have their
        // text even where GetFont returns null.
        if (_areNoted)
            symbol->AddChild(*new QRT2DAnnotationTextRep(
                foot.Data(), QRTUnicodeString(std::to_string(_random() % 900 + 100).c_str()), QRTAnchorBottomLeft,
                _random() % 2 ? 2.f : 0, 0, nullptr, nullptr));
        else if (font)
            symbol->AddChild(*new QRT2DCustomRep(
                new QRT2DGeometricTextGP(foot.Data(), QRTUnicodeString("K12"), 1, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0),
                {}));
        if (!_arePlaced)
            return symbol;
        // One of four quarter turns, and for about half of the symbols a mirroring too. At 90
        // degrees the axes are (0, 1) and (-1, 0) if side is 1, and (0, 1) and (1, 0) if it is -1.
        const float angle = std::numbers::pi_v<float> / 2 * static_cast<float>(_random() % 4),
                    side = _random() % 2 ? 1 : -1;
        symbol->SetMatrix(
            QRT3x3Matrix({std::cos(angle), std::sin(angle)}, {-side * std::sin(angle), side * std::cos(angle)}, place));
        return symbol;
    }

    const bool _arePlaced, _areNoted;
};

enum Kind { Lines, PlacedSymbols, DrawnSymbols, NotedSymbols };

// A new entry of the map is null, which is the sign to build the drawing. Callers do this before
// their timed loop. Noted symbols are placed ones as well, since only DrawnSymbols goes without
// matrices.
Drawing& Get(Kind kind)
{
    static std::map<Kind, Drawing*> drawings;
    Drawing*& drawing = drawings[kind];
    if (!drawing)
        drawing =
            kind == Lines ? static_cast<Drawing*>(new Sheet) : new Symbols(kind != DrawnSymbols, kind == NotedSymbols);
    return *drawing;
}

// Seconds this thread has spent computing. Waiting and the work of other threads don't count, so
// only differences between two calls made on the same thread have a meaning.
double GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

/// `changed`: bags that change before each frame. `byPage`: false for element by element.
void DrawSheet(benchmark::State& state, float share, int changed, bool byPage, Kind kind = Lines)
{
    Drawing& sheet = Get(kind);
    QRTSupport like(Width, Height, nullptr);
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    // Drawing needs a current OpenGL context; without one the benchmark is reported as skipped.
    if (!support || !support->SetContext()) {
        state.SkipWithError("no OpenGL");
        return;
    }
    double culling = 0, drawing = 0; // seconds
    int frame = 0;
    // One frame. The view and the changes are set before the clock is read, and ResetDL runs after
    // it, so neither counts. Clearing the image does count, as part of drawing.
    const auto draw = [&] {
        sheet.Look(share, ++frame);
        for (int i = 0; i < changed; ++i)
            sheet.Change(i, frame);
        const double start = GetThreadTime();
        // The renderer lives only to the end of this statement, so making and ending it is part of
        // the culling time.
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
    // Three frames go ahead so that whatever is set up only once is done by then; their times are
    // thrown away.
    for (int i = 0; i < 3; ++i)
        draw();
    culling = drawing = 0;
    for (auto _ : state) {
        const double before = culling + drawing;
        draw();
        // The sums keep growing over all frames for the counters, so an iteration reports only
        // what it added.
        state.SetIterationTime(culling + drawing - before);
    }
    // Turns sums in seconds into milliseconds per frame: 0.5 s over 100 iterations gives 5 ms.
    const double perFrame = 1000 / static_cast<double>(state.iterations());
    state.counters["culling_ms"] = culling * perFrame;
    state.counters["drawing_ms"] = drawing * perFrame;
    support->UnsetContext();
}

/// `half`: the size of the window.
template <class Render>
int Pick(const QRTSupport& support, list<QRTViewpoint>& views, int step, float half)
{
    QRTPickPathList hits;
    // Moves on with each step and starts again after 500, so x stays from 500 to 999 and y from
    // 400 to below 650, inside the window.
    const auto place = static_cast<float>(step % 500);
    Render render(support, 500 + place, 400 + place / 2, half, half, hits);
    render.Draw(views, 0, 0);
    return hits.GetPathCount();
}

/// A click, or a rectangle of a tenth of the width.
void PickOnSheet(benchmark::State& state, Kind kind, bool isClick, int changed)
{
    Drawing& sheet = Get(kind);
    // The whole sheet without a shift, so each run picks at the same places on the drawing.
    sheet.Look(1, 0);
    QRTSupport support(Width, Height, nullptr);
    QRTCullingRender frame(support); // clicks follow it
    frame.UseLeafBlocks();
    frame.Draw(sheet.views, 0, 0);
    support.ResetDL(sheet.views);
    double hits = 0;
    int step = 0;
    for (auto _ : state) {
        ++step;
        // Unlike in DrawSheet, these changes are inside the measured time.
        for (int i = 0; i < changed; ++i)
            sheet.Change(i, step);
        // The sizes are halves: a click looks at 8 by 8 pixels, a rectangle at 160 by 160, where
        // 160 is a tenth of 1600.
        hits += isClick ? Pick<QRTPickingRender>(support, sheet.views, step, 4)
                        : Pick<QRTPickingInsideRender>(support, sheet.views, step, 80);
    }
    // The average per pick shows whether the picks met anything, and makes times comparable
    // between drawings.
    state.counters["hits"] = hits / static_cast<double>(state.iterations());
}

} // namespace

void Frames(benchmark::internal::Benchmark* benchmark)
{
    // Manual time goes with the call of SetIterationTime in DrawSheet; a benchmark that doesn't
    // make that call can't use this.
    benchmark->Unit(benchmark::kMillisecond)->UseManualTime();
}

// The arguments after the name are share, changed and byPage, then the kind, which is Lines if
// left out.
BENCHMARK_CAPTURE(DrawSheet, all_seen, 1, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_seen, 0.1f, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_hundredth_seen, 0.01f, 0, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, one_bag_changes, 1, 1, true)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_hundred_bags_change, 1, 100, true)->Apply(Frames);
// The same views as before but culled element by element, to compare with the results by page.
BENCHMARK_CAPTURE(DrawSheet, all_seen_one_by_one, 1, 0, false)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_seen_one_by_one, 0.1f, 0, false)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, symbols, 1, 0, true, DrawnSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, placed_symbols, 1, 0, true, PlacedSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, noted_symbols, 1, 0, true, NotedSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_of_the_symbols, 0.1f, 0, true, DrawnSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_of_the_placed_symbols, 0.1f, 0, true, PlacedSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_tenth_of_the_noted_symbols, 0.1f, 0, true, NotedSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_symbol_changes, 1, 1, true, DrawnSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_placed_symbol_moves, 1, 1, true, PlacedSymbols)->Apply(Frames);
BENCHMARK_CAPTURE(DrawSheet, a_noted_symbol_moves, 1, 1, true, NotedSymbols)->Apply(Frames);

// Here the arguments are the kind, whether it is a click, and how many bags change before each
// pick.
BENCHMARK_CAPTURE(PickOnSheet, click_on_lines, Lines, true, 0);
BENCHMARK_CAPTURE(PickOnSheet, click_on_symbols, DrawnSymbols, true, 0);
BENCHMARK_CAPTURE(PickOnSheet, click_on_placed_symbols, PlacedSymbols, true, 0);
BENCHMARK_CAPTURE(PickOnSheet, click_on_noted_symbols, NotedSymbols, true, 0);
BENCHMARK_CAPTURE(PickOnSheet, click_after_a_move, PlacedSymbols, true, 1);
BENCHMARK_CAPTURE(PickOnSheet, rectangle_of_symbols, DrawnSymbols, false, 0);
BENCHMARK_CAPTURE(PickOnSheet, rectangle_of_placed_symbols, PlacedSymbols, false, 0);
