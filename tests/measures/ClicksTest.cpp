// Do clicks name what one sees? Thousands of them in crowded scenes, compared with a picture in which each part has a flat colour of
// its own. CLICKS=20000 tries that many in each scene, CROWD=6 puts six times as many parts into it, and the table tells
// how they end.
#include "solids.h"

#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>

namespace {

// Builds crowded scenes, draws each part in a flat colour that spells its number, and judges
// random clicks by that picture. Crowd makes and places the parts, Look chooses a view and turns
// the picture into a part number for each pixel, and Click picks somewhere and compares the hit
// with those numbers. Look has to run before Click, which reads what it has stored. Parts, places,
// views and clicks draw from the same dice, so one more draw changes all that follows.
constexpr int Width = 800, Height = 600, Nothing = -1;

/// The same numbers in each run.
class Dice
{
public:
    float Between(float low, float high) { return low + (high - low) * static_cast<float>(_random()) / 4294967296.f; }
    int Below(int end) { return static_cast<int>(Between(0, static_cast<float>(end))); }

private:
    std::mt19937 _random;
};

// Of a part, as digits: none is black, and no two are alike.
constexpr int Digits = 12, Step = 20;

// Part 250 has the digits 10, 8 and 1, lowest first, and so the colour (220, 180, 40).
Color GetColour(int part)
{
    return {Step + part % Digits * Step, Step + part / Digits % Digits * Step, Step + part / (Digits * Digits) * Step};
}

// The way back from GetColour: (220, 180, 40) gives 10 + 12 * (8 + 12 * 1) = 250. A channel that
// is no multiple of 20 can't come from a part.
int FindPartOf(Color colour)
{
    const bool isPart =
        colour.red % Step + colour.green % Step + colour.blue % Step == 0 && colour.red > 0 && colour.blue > 0;
    return isPart ? colour.red / Step - 1 + Digits * (colour.green / Step - 1 + Digits * (colour.blue / Step - 1))
                  : Nothing;
}

Outline MakeRectangle(float width, float depth)
{
    return {{0, 0}, {width, 0}, {width, depth}, {0, depth}};
}

struct Kind
{
    const char* name;
    int count;
    Triangles (*make)(Dice&);
    bool isInRows;  // side by side, else strewn and turned in any way
    float away = 0; // from the origin, where places are coarse
};

// Pipes stand 2 apart with radii of up to 1.1, so neighbours may overlap, and bricks leave gaps of
// 0.05. At 100000 a float moves in steps of 1/128, so such a gap is only some six steps wide.
const Kind Kinds[] = {
    {"blocks", 250,
     [](Dice& dice) { return Extrude(MakeRectangle(dice.Between(2, 12), dice.Between(2, 12)), dice.Between(2, 12)); },
     false},
    {"sheets", 250,
     [](Dice& dice) {
         return Extrude(MakeRectangle(dice.Between(8, 25), dice.Between(8, 25)), dice.Between(0.05f, 0.4f));
     },
     false},
    {"rods", 250,
     [](Dice& dice) { return Extrude(MakeCircle(dice.Between(0.05f, 1.5f), {}, 16), dice.Between(10, 60)); }, false},
    {"balls", 250,
     [](Dice& dice) {
         constexpr int Steps = 12;
         const float radius = dice.Between(1, 5);
         Outline half;
         for (int i = 0; i <= Steps; ++i)
             half.push_back({radius * std::sin(3.14159265f * i / Steps), -radius * std::cos(3.14159265f * i / Steps)});
         return Turn(half, 24);
     },
     false},
    {"pipes in rows", 250, [](Dice& dice) { return Extrude(MakeCircle(dice.Between(0.7f, 1.1f), {}, 24), 60); }, true},
    {"bricks in rows", 250, [](Dice&) { return Extrude(MakeRectangle(1.95f, 1.95f), 20); }, true},
    {"bricks far away", 250, [](Dice&) { return Extrude(MakeRectangle(1.95f, 1.95f), 20); }, true, 100000},
};

int GetWanted(const char* name, int usual)
{
    const char* const wanted = std::getenv(name);
    return wanted ? std::atoi(wanted) : usual;
}

class Crowd
{
public:
    explicit Crowd(const Kind& kind)
    {
        // More parts than colours couldn't be told apart: CROWD=6 gives 1500, but CROWD=7 would
        // give 1750 and is cut to 1728.
        const int count = std::min(kind.count * GetWanted("CROWD", 1), Digits * Digits * Digits);
        for (int i = 0; i < count; ++i) {
            const Color colour = GetColour(i);
            QRTSurfacicRep* const part = MakeBody(kind.make(_dice), colour);
            // Edges get the part's own colour, so that a pixel of an edge still names its part.
            QRTGraphicAttributeSet edges;
            edges.SetType(QRTGraphicAttributeSet::LineType);
            edges.SetColor(QRTGraphicAttributeSet::DirectColor);
            edges.SetColorRGBA(colour.red, colour.green, colour.blue, 255);
            part->SetGeomEdgesAttribut(edges);
            auto* const place = new QRT3DBagRep;
            place->SetMatrix(kind.isInRows ? GetPlaceInRows(i) : GetAnyPlace());
            place->AddChild(*part);
            _scene->AddChild(*place);
            // A hit ends in the part itself, not in the bag around it, so the part is the key.
            _numbers[part] = i;
        }
        _scene->SetMatrix(QRT4x4Matrix(QRTMathVectorf(kind.away, kind.away, 0)));
        _viewer->Create(nullptr);
        _viewer->SetReferenceAxis(0);
        // Smoothed borders would mix colours, and a mix of two parts could read as a third.
        _viewer->SetAntiAliasingMode(0);
        _viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        _viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        _viewer->AddRep(_scene);
    }
    ~Crowd()
    {
        // The viewer has to let go of the scene before it is destroyed.
        _viewer->RemoveRep(_scene);
        _scene->Destroy();
    }

    /// From another side.
    void Look()
    {
        const QRTMathDirectionf sight(_dice.Between(-1, 1), _dice.Between(-1, 1), _dice.Between(-1, 1));
        _viewer->GetMain3DViewpoint()->Set({0, 0, 0}, sight, {0, 0, 1});
        _viewer->Reframe();
        QRTSupport& window = *_viewer->GetSupport();
        // Without light the colours reach the picture unshaded, as FindPartOf needs them.
        window.DisableLighting(1);
        window.Draw();
        const auto picture = QRTRef<QRTPixelImage>::Take(window.GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* pixel = picture->GetPixelsToRead();
        _seen.clear();
        // Pixels are read in one run: 800 of three bytes make 2400, a multiple of four, so
        // alignment to four leaves no gap between rows.
        for (int i = 0; i < Width * Height; ++i, pixel += picture->GetbytesPerPixel())
            _seen.push_back(FindPart(pixel));
        window.DisableLighting(0);
    }

    enum Answer { Right, Wrong, Missed, OnNothing };
    Answer Click()
    {
        int x, y; // on or beside a part
        // A pixel showing nothing is drawn again 19 times out of 20, so clicks favour parts, yet
        // some try the empty ground. This also ends the loop when nothing is in view.
        do {
            x = _dice.Below(Width);
            y = _dice.Below(Height);
        } while (_seen[(Height - 1 - y) * Width + x] == Nothing && _dice.Below(20) > 0);
        QRTPickPathList hits;
        _viewer->Pick(QRTPickWithoutBackground, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 4, 4, hits);
        // No hit is a miss only if the very pixel shows a part.
        if (hits.GetPathCount() == 0)
            return IsSeenAt(x, y) ? Missed : OnNothing;
        // The last element of the first path is the part that was hit; at throws for a rep that
        // isn't in the crowd.
        const QRTPickPath& first = *(*hits.GetPickPathList())[0];
        return IsSeenNear(x, y, _numbers.at(first[first.Size() - 1])) ? Right : Wrong;
    }

private:
    QRT4x4Matrix GetAnyPlace()
    {
        const auto any = [&](float reach) {
            return QRTMathVectorf(_dice.Between(-reach, reach), _dice.Between(-reach, reach),
                                  _dice.Between(-reach, reach));
        };
        // The cross product makes y square to x, and both are made unit before x ^ y, so the
        // matrix turns without scaling or mirroring.
        QRTMathVectorf x = any(1), y = x ^ any(1);
        x.Normalize();
        y.Normalize();
        return {x, y, x ^ y, any(30)};
    }
    static QRT4x4Matrix GetPlaceInRows(int i)
    {
        constexpr int InRow = 25;
        constexpr float Apart = 2;
        // Part 27 stands in column 2 of row 1, at (4, 2, 0).
        return QRT4x4Matrix(
            QRTMathVectorf(Apart * static_cast<float>(i % InRow), Apart * static_cast<float>(i / InRow), 0));
    }

    int FindPart(const unsigned char* pixel) const
    {
        const int part = FindPartOf({pixel[0], pixel[1], pixel[2]});
        // A colour can decode to a number that no part has; it counts as nothing.
        return 0 <= part && part < static_cast<int>(_numbers.size()) ? part : Nothing;
    }
    bool IsSeenAt(int x, int y) const
    {
        return _seen[(Height - 1 - y) * Width + x] != Nothing;
    } // the lowest row is first
    bool IsSeenNear(int x, int y, int part) const
    {
        // A pick reaches a little around the click, so its part may be seen beside the pixel.
        constexpr int Near = 6; // pixels
        for (int row = std::max(y - Near, 0); row <= std::min(y + Near, Height - 1); ++row)
            for (int column = std::max(x - Near, 0); column <= std::min(x + Near, Width - 1); ++column)
                if (_seen[(Height - 1 - row) * Width + column] == part)
                    return true;
        return false;
    }

    Dice _dice;
    QRT3DBagRep* const _scene = new QRT3DBagRep;
    const QRTRef<QRTViz3DViewer> _viewer = QRTMake<QRTViz3DViewer>("Crowd", Width, Height);
    std::map<const QRTRep*, int> _numbers;
    std::vector<int> _seen; // the part in each pixel
};

} // namespace

TEST(Clicks, NameWhatOneSees)
{
    constexpr int Usual = 200, Sides = 2, MostWrong = 1; // of a hundred: it may only fall
    const int clicks = GetWanted("CLICKS", Usual);
    std::printf("%-16s %8s %8s %8s\n", "scene", "clicks", "wrong", "missed");
    for (const Kind& kind : Kinds) {
        Crowd crowd(kind);
        int counts[4] = {};
        for (int side = 0; side < Sides; ++side) {
            crowd.Look();
            for (int i = 0; i < clicks / Sides; ++i)
                ++counts[crowd.Click()];
        }
        std::printf("%-16s %8d %8d %8d\n", kind.name, clicks - counts[Crowd::OnNothing], counts[Crowd::Wrong],
                    counts[Crowd::Missed]);
        // With 200 clicks at most 2 may be wrong. Clicks on nothing count among the 200 here,
        // though the table leaves them out.
        EXPECT_LE(100 * counts[Crowd::Wrong], MostWrong * clicks) << kind.name;
        EXPECT_EQ(counts[Crowd::Missed], 0) << kind.name;
    }
}
