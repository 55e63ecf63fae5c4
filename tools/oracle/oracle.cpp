// How well views draw lines: in how many pixels they differ from the exact engine, summed over bodies, sights and sizes. Rules of
// the driver may come and go while the sum doesn't grow.
//
//     oracle                     a row for each body, then the sums
//     oracle --keep FOLDER       the same, and keeps all pictures there
//     oracle --compare FOLDER    fails where pixels differ from the pictures that another build kept there
//     oracle --most COUNT        fails where more pixels than these are missing or added: a test with the last known sum
//     … --body NAME              that one alone
#include "bodies.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

/// The ink of a picture: 0 white, 255 black.
struct Drawing
{
    int size = 0;
    std::vector<unsigned char> ink;

    int GetInk(int x, int y) const
    {
        return x >= 0 && y >= 0 && x < size && y < size ? ink[static_cast<std::size_t>(y * size + x)] : 0;
    }
    bool IsInkedAround(int x,
                       int y) const ///< who rounds otherwise draws a line one pixel beside; crowded ones are faint
    {
        constexpr int Faint = 16;
        for (int i = 0; i < 9; ++i)
            if (GetInk(x + i % 3 - 1, y + i / 3 - 1) >= Faint)
                return true;
        return false;
    }
};

int CountMissing(const Drawing& drawn, const Drawing& exact)
{
    constexpr int Half = 128;
    int count = 0;
    for (int y = 0; y < exact.size; ++y)
        for (int x = 0; x < exact.size; ++x)
            count += exact.GetInk(x, y) >= Half && !drawn.IsInkedAround(x, y);
    return count;
}

// ---- pictures

struct Camera
{
    const char* name;
    QRTMathDirectionf sight;
    bool isParallel;
};

const Camera Cameras[] = {{"corner", {-0.5f, 0.7f, -0.5f}, false}, {"corner-parallel", {-0.5f, 0.7f, -0.5f}, true},
                          {"low", {0.8f, 0.5f, -0.1f}, false},     {"low-parallel", {0.8f, 0.5f, -0.1f}, true},
                          {"below", {0.3f, -0.5f, 0.8f}, false},   {"below-parallel", {0.3f, -0.5f, 0.8f}, true},
                          {"side", {1, 0.05f, 0.03f}, false},      {"front-parallel", {0, 1, 0}, true},
                          {"end", {0.2f, 1, -0.2f}, false},        {"top-parallel", {0.01f, 0.02f, -1}, true}};
constexpr int Sizes[] = {600, 250, 80}; // pixels

enum Way { Exact, Lines, Shaded };
constexpr const char* WayNames[] = {"exact", "lines", "shaded"};
constexpr int Modes[] = {QRTViewMode::WithoutHidden,
                         QRTViewMode::Edges | QRTViewMode::Outlines | QRTViewMode::HidingFaces,
                         QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines};

/// White faces on white paper: only lines are seen. Where these are alone they have the colour of their faces.
QRT3DRep* Make(const Solids& solids, bool isWhite)
{
    const int shade = isWhite ? 255 : 0;
    auto* const bag = new QRT3DBagRep;
    for (const Triangles& solid : solids)
        bag->AddChild(*MakeBody(solid, {shade, shade, shade}));
    return bag;
}

/// A window with one view. It serves many pictures: one for each took most of the time.
class Desk
{
public:
    explicit Desk(int size)
        : _size(size),
          _window(QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(size, size))),
          _view(QRTMake<QRT3DViewpoint>()),
          _picture(QRTMake<QRTPixelImage>(size, size, QRTPixelsRGB))
    {
        _view->SetMain3DViewpoint(1);
        _view->AddRef();
        _window->AddViewpoint(_view.Get(), 1);
        _window->SetBackgroundColor(1, 1, 1);
        _window->SetViewMode(QRTViewMode::AnyForm, 0);
    }

    Drawing Draw(QRT3DRep& body, const Camera& camera, Way way)
    {
        constexpr float HalfField = 10, Degree = 3.14159265f / 180, Margin = 1.1f;
        const QRT3DBoundingSphere& bounds = body.GetBoundingElement();
        const float distance = Margin * bounds.GetRadius() / std::sin(HalfField * Degree);
        _view->SetProjectionType(camera.isParallel ? QRTParallelProjection : QRTPerspectiveProjection);
        _view->Set(bounds.GetCenter() - QRTMathVectorf(camera.sight) * distance, camera.sight,
                   QRTMathDirectionf(0, 0, 1));
        _view->SetFocus(distance);
        _view->SetAngle(HalfField);
        _view->AddRep(&body);
        _window->SetViewMode(Modes[way], 1);
        if (!_supports[way]) { // it takes the mode that the window has now
            _supports[way] = QRTRef<QRTSupport>::Take(createSupport(_window.Get(), _picture.Get()));
            _supports[way]->DisableLighting(1);
        }
        _supports[way]->Draw();
        _window->SetViewMode(Modes[way], 0);
        _view->RemoveRep(&body);

        Drawing drawing{_size, {}};
        const unsigned char* const pixels = _picture->GetPixelsToRead();
        for (int i = 0; i < _size * _size; ++i)
            drawing.ink.push_back(static_cast<unsigned char>(255 - pixels[3 * i + 1]));
        return drawing;
    }

private:
    int _size;
    QRTRef<QRTGraphicWindow> _window;
    QRTRef<QRT3DViewpoint> _view;
    QRTRef<QRTPixelImage> _picture;
    QRTRef<QRTSupport> _supports[std::size(Modes)];
};

/// Where pictures of a build are kept, to be compared with those of another one.
class Folder
{
public:
    explicit Folder(const std::string& path) : _path(path) {}

    void Keep(const Drawing& drawing, const std::string& name) const
    {
        std::filesystem::create_directories(_path);
        std::ofstream file(GetPath(name), std::ios::binary);
        file << "P5 " << drawing.size << ' ' << drawing.size << " 255\n";
        for (const unsigned char ink : drawing.ink)
            file.put(static_cast<char>(255 - ink));
    }
    int CountChanges(const Drawing& drawing,
                     const std::string& name) const ///< all pixels where there is no such picture
    {
        std::ifstream file(GetPath(name), std::ios::binary);
        std::string header;
        std::getline(file, header);
        const std::string pixels{std::istreambuf_iterator<char>(file), {}};
        if (pixels.size() != drawing.ink.size())
            return static_cast<int>(drawing.ink.size());
        int count = 0;
        for (std::size_t i = 0; i < pixels.size(); ++i)
            count += static_cast<unsigned char>(pixels[i]) != 255 - drawing.ink[i];
        return count;
    }

private:
    std::string GetPath(const std::string& name) const { return _path + '/' + name + ".pgm"; }

    std::string _path;
};

// ---- the count

struct Faults
{
    int missing = 0, added = 0;

    Faults& operator+=(const Faults& other)
    {
        missing += other.missing;
        added += other.added;
        return *this;
    }
};

struct Result
{
    Faults alone, shaded;
    int changes = 0; ///< pixels that differ from another build's

    Result& operator+=(const Result& other)
    {
        alone += other.alone;
        shaded += other.shaded;
        changes += other.changes;
        return *this;
    }
    int GetSum() const { return alone.missing + alone.added + shaded.missing + shaded.added; }
    void Print(const char* name) const
    {
        std::printf("%-22s%9d%9d%9d%9d\n", name, alone.missing, alone.added, shaded.missing, shaded.added);
    }
};

struct Options
{
    std::optional<Folder> keep, compare;
    std::optional<int> most;
    std::string body; ///< empty: all
};

Result Examine(const Body& body, std::vector<Desk>& desks, const Options& options)
{
    const Solids solids = body.make();
    QRT3DRep* const black = Make(solids, false);
    QRT3DRep* const white = Make(solids, true);
    Result result;
    for (const Camera& camera : Cameras)
        for (Desk& desk : desks) {
            const auto draw = [&](Way way) {
                const Drawing drawing = desk.Draw(way == Shaded ? *white : *black, camera, way);
                std::string name = std::string(body.name) + '.' + camera.name + '.' + std::to_string(drawing.size) +
                                   '.' + WayNames[way];
                std::ranges::replace(name, ' ', '-');
                if (options.keep)
                    options.keep->Keep(drawing, name);
                const int changes = options.compare ? options.compare->CountChanges(drawing, name) : 0;
                if (changes > 0)
                    std::printf("    %s: %d pixels differ\n", name.c_str(), changes);
                result.changes += changes;
                return drawing;
            };
            const Drawing exact = draw(Exact), alone = draw(Lines), shaded = draw(Shaded);
            result.alone += {CountMissing(alone, exact), CountMissing(exact, alone)};
            result.shaded += {CountMissing(shaded, exact), CountMissing(exact, shaded)};
        }
    black->Destroy();
    white->Destroy();
    return result;
}

/// Several processes share the bodies, since one alone draws picture after picture. Nothing where one of them fails.
std::vector<Result> ExamineAll(const std::vector<Body>& bodies, const Options& options)
{
    const std::size_t processes =
        std::min<std::size_t>(std::max(1u, std::thread::hardware_concurrency()), bodies.size());
    void* const shared =
        mmap(nullptr, bodies.size() * sizeof(Result), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED)
        return {};
    auto* const results = static_cast<Result*>(shared);
    bool isWhole = true;
    for (std::size_t first = 0; first < processes; ++first) {
        const pid_t process = fork();
        if (process == 0) {
            std::vector<Desk> desks(std::begin(Sizes), std::end(Sizes));
            for (std::size_t i = first; i < bodies.size(); i += processes)
                results[i] = Examine(bodies[i], desks, options);
            desks.clear(); // before the driver ends
            std::exit(0);
        }
        isWhole = isWhole && process > 0;
    }
    for (int status = 0; wait(&status) > 0;)
        isWhole = isWhole && status == 0;
    return isWhole ? std::vector<Result>(results, results + bodies.size()) : std::vector<Result>();
}

bool Read(int count, char** words, Options& options)
{
    for (int i = 1; i < count; i += 2) {
        const std::string_view word = words[i];
        const char* const value = i + 1 < count ? words[i + 1] : nullptr;
        if (value && word == "--keep")
            options.keep.emplace(value);
        else if (value && word == "--compare")
            options.compare.emplace(value);
        else if (value && word == "--most")
            options.most = std::atoi(value);
        else if (value && word == "--body")
            options.body = value;
        else
            return false;
    }
    return true;
}

} // namespace

int main(int argc, char** argv)
{
    Options options;
    if (!Read(argc, argv, options)) {
        std::fprintf(stderr, "oracle [--keep FOLDER] [--compare FOLDER] [--most COUNT] [--body NAME]\n");
        return 2;
    }
    std::vector<Body> bodies = GetBodies();
    std::erase_if(bodies, [&](const Body& body) { return !options.body.empty() && options.body != body.name; });
    const std::vector<Result> results = ExamineAll(bodies, options);
    if (results.size() != bodies.size() || bodies.empty()) {
        std::fprintf(stderr, "oracle: not all bodies were drawn\n");
        return 2;
    }
    std::printf("%-22s%18s%18s\n", "pixels", "lines alone", "shaded");
    std::printf("%-22s%9s%9s%9s%9s\n", "", "missing", "added", "missing", "added");
    Result all;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        results[i].Print(bodies[i].name);
        all += results[i];
    }
    all.Print("all");
    std::printf("%d wrong", all.GetSum());
    if (options.compare)
        std::printf(", %d changed", all.changes);
    std::printf("\n");
    return all.changes > 0 || (options.most && all.GetSum() > *options.most) ? 1 : 0;
}
