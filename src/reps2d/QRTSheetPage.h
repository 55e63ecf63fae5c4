#pragma once

#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "primitives2d/SheetLetters.h"
#include "reps2d/QRTSheetRecord.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <vector>

/// What some children of a bag draw, in their order. Frames that play a page hold it, and it never changes.
struct QRTSheetPage
{
    /// How something is drawn, before a view gives it a colour.
    struct Look
    {
        enum Pen : std::uint32_t { OfAttributes, MapColour, DirectColour, MapCover, DirectCover };

        QRTGraphicAttributeSet attributes;
        int inheritance = 0;         ///< the kinds of inheritance that the rep or its bag forces on it …
        QRTGraphicAttributeSet lent; ///< … with these attributes
        Pen pen = OfAttributes;      ///< other pens than this one: the primitive chose its colour itself
        std::int32_t colour = 0;

        bool operator==(const Look&) const = default;
    };
    /// A bag inside the page. When the view shows it too small, all of it vanishes.
    struct Group
    {
        QRTMathVector2Df x, y; ///< the axes of its matrix. A group without a matrix stands in the frame of the page
        QRTMathPoint2Df origin;
        float size = 0, millimetres = 0; ///< in the frame of the page. 0, 0: never too small

        bool IsPlaced() const { return !(x == QRTMathVector2Df()); }
        QRT3x3Matrix GetMatrix() const { return IsPlaced() ? QRT3x3Matrix(x, y, origin) : QRT3x3Matrix(); }
        QRTMathPoint2Df GetPlace(float atX, float atY) const ///< in the frame of the page
        {
            return IsPlaced() ? origin + x * atX + y * atY : QRTMathPoint2Df(atX, atY);
        }

        bool IsTooSmall(float smallest, float millimetre) const
        {
            const float seen = size + millimetres * millimetre;
            return seen != 0 && seen < smallest;
        }
        bool operator==(const Group&) const = default;
    };
    /// An element from which records were made, for renders that draw element by element.
    struct Piece
    {
        const void* primitive;
        std::uint32_t opcode, look, group;
    };

    /// The box round what a child draws, and round its bounds. It is empty for a child that draws nothing.
    struct Extent
    {
        float xMin = std::numeric_limits<float>::max(), xMax = -xMin, yMin = xMin, yMax = -xMin;
        float reach = 0;       ///< of half a window's width and height together: by so much it grows on its way down
        float millimetres = 0; ///< by which what has its size on the screen reaches out

        void Add(const QRTMathPoint2Df& point)
        {
            xMin = std::min(xMin, point.x);
            xMax = std::max(xMax, point.x);
            yMin = std::min(yMin, point.y);
            yMax = std::max(yMax, point.y);
        }
        void Add(const Extent& other)
        {
            if (other.xMin > other.xMax)
                return;
            Add(QRTMathPoint2Df(other.xMin, other.yMin));
            Add(QRTMathPoint2Df(other.xMax, other.yMax));
        }
    };

    static constexpr float ReachOfLines = 10; ///< millimetres by which what is drawn may lie outside of its points

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }

    std::uint64_t number = 0; ///< that no other page ever has
    std::uint32_t version = 0;
    QRT2DBoundingBox box; ///< the box of what is drawn, which may be larger than that of the reps
    std::vector<QRTSheetRecord> records;
    std::vector<Look> looks;
    std::vector<Group> groups;
    std::vector<QRTInternal::LetterStyle> letterStyles;
    std::vector<QRTInternal::ScreenSteps> screenSteps; ///< the steps of letters in the font of the screen
    std::vector<Piece> pieces;
    std::vector<Extent> children;     ///< for picks, in the order of the bag
    std::uint32_t characterCount = 0; ///< the number of characters in texts
    bool hasScreenSizes = false;      ///< some records have a size on the screen

    // For 3D views, where both decide on the stream: a bit for each that attributes have
    std::uint32_t types = 0, priorities = 0;

private:
    ~QRTSheetPage() = default;

    mutable std::atomic<int> _references = 1;
};
