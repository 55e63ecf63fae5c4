/*
 * Records the 2D primitives of a drawing in the display list, sorted into markers, surfaces, lines
 * and moving texts. Bags of many children can avoid a full visit: DrawPagesOf gets sections from
 * the bag's packer and adds a section's page as a whole if it fits one stream, while other
 * sections have their children drawn one by one. Lines and unfilled arcs whose type is a letter go
 * a longer way: an arc becomes a polyline, an unbounded line is cut to the view, and letters are
 * then laid along the result. The font work on that way runs under the line type lock.
 */
#include "card/QRTDriver.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRTFont.h"
#include "foundation/OwnPrimitive.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "primitives2d/Vis2DLineTypeServices.h"
#include "renders/LineTypeFont.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRTSheetPacker.h"
#include "settings/QRTLineSettings.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <mutex>

// The primitives of drawings. Lines whose type is made of letters become plain ones here.

using namespace QRTInternal;

/// Thick lines reach into the view from outside.
int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box,
                                 const QRTRep& rep)
{
    // Without a 2D viewport, or for a box with no finite part, there are no corners to start from,
    // so the base class tests the box unchanged.
    if (!_viewport2D || !box.HasFinitePart())
        return QRTRepRender::IsDrawable(attributes, box, rep);
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    QRT2DBoundingBox reached = box;
    reached += QRT2DBoundingBox(xMin, yMin, QRTSheetPage::ReachOfLines);
    return QRTRepRender::IsDrawable(attributes, reached, rep);
}

void QRTCullingRender::Draw2DMarker(QRT2DMarkerGP& marker)
{
    RecordHere(Markers, &marker, QRTDrawMarker2D);
}

void QRTCullingRender::Draw2DRectangle(QRT2DRectangleGP& rectangle)
{
    RecordHere(rectangle.IsFilled() ? Surfaces : Lines, &rectangle, QRTDrawRectangle2D);
}

void QRTCullingRender::Draw2DPolygon(QRT2DPolygonGP& polygon)
{
    RecordHere(polygon.IsFilled() ? Surfaces : Lines, &polygon, QRTDrawPolygon2D);
}

void QRTCullingRender::Draw2DQuadStrip(QRT2DQuadStripGP& strip)
{
    RecordHere(Surfaces, &strip, QRTDrawQuadStrip2D);
}

/// The player learns how many characters a frame has: with many of them moving texts are drawn in a coarser way.
void QRTCullingRender::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    if (!IsRecorded(Dynamic))
        return;
    // The counter is made with the first recorded text and lives in the arena of the display list.
    // The list gets its address, not a number, so texts that come later still add to what the
    // player will read.
    if (!_characterCount) {
        _characterCount = _displayList->GetArena().Make<int>(0);
        _displayList->AddSpecialGeometry(_elementType, _characterCount, QRTTextCounter);
    }
    *_characterCount += text.GetCharacterCount();
    RecordWithView(Dynamic, &text, QRTDrawGeometricText2D);
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void QRTCullingRender::FindLetteredLineTypes()
{
    // The mask has 64 bits, one for each type, so 63 is the last type that fits. Type 0 is not
    // asked about and its bit stays clear. Type 5, if it has a letter, adds the value 32.
    // DrawPagesOf hands the mask to the packer as one of the conditions for its pages.
    constexpr int Count = 64;
    _letteredLineTypes = 0;
    for (int type = 1; type < Count; ++type)
        if (GetLetterOfLineType(type))
            _letteredLineTypes |= std::uint64_t{1} << type;
}

bool QRTCullingRender::CanDrawPages() const
{
    static constinit QRTDriverSwitch tellsInside(150);
    // In a 2D view an override of the element type is the one thing that counts here. A 3D view
    // has to meet a longer list, but may have an override, which FindStreamOf then judges page by
    // page.
    const bool isPlainView = _viewport2D ? !_elementTypeOverride
                                         : _viewport3D && IsFullList() && _plmViewMode < 0 && !_allElementsInZ &&
                                               !_inheritedTransparency && !_occluderCopies && _sections.empty() &&
                                               _currentMaterial == nullptr;
    // The elements of a page are not visited, so a state that would have to act on them one by one
    // rules pages out. One failing condition is enough to send the whole bag back to the ordinary
    // visit.
    return isPlainView && _usesLeafBlocks && _displayList && showSpace && !_inheritanceState.filter && !_switchedOff &&
           !_backgroundDepth && !_spritesActivated && !_furtive && _2DMode == QRT2DModeOff &&
           _references[_referenceTop] == 0 && !_support->GetBoxNbPlane() && !tellsInside.IsOn();
}

/// Into which stream all of the page goes. Negative: into several, or it needs a visit.
int QRTCullingRender::FindStreamOf(const QRTSheetPage& page) const
{
    const bool hasScreenLetters = !page.screenSteps.empty(); // on paper they have other sizes
    if ((page.hasScreenSizes && !_viewport2D) || (hasScreenLetters && GetPaperScale(_pixelsPerMillimetre) != 1))
        return -1;
    // Types, small groups and priorities are looked at for 3D views alone; in a 2D view the page
    // goes to the default stream.
    if (_viewport2D)
        return _displayList->GetDefaultList(0);
    constexpr std::uint32_t Plain = 1;
    constexpr int ByPriority = 2;
    // The whole value is compared, so a page that mixes the plain type with another fails as well.
    if (page.types != Plain || (_elementTypeOverride && _elementTypeOverride != ByPriority))
        return -1;
    // Stands in for the size test that a visit would make. The sphere sits at the centre of the
    // page with half the size of the group as radius: a group of size 6 is tested with radius 3. A
    // size of 0 means no test. One small group sends the whole page to a visit, since a page
    // cannot be drawn in part.
    const auto isSmallIn3D = [&](const QRTSheetPage::Group& group) {
        const QRT3DBoundingSphere all(page.box);
        return group.size != 0 && IsSmall(QRT3DBoundingSphere(all.GetCenter(), group.size / 2, group.millimetres));
    };
    if (std::ranges::any_of(page.groups, isSmallIn3D))
        return -1;
    if (!_elementTypeOverride)
        return _displayList->GetDefaultList(0);
    // With a single priority in the page the first look can speak for all of them. A value of 4
    // has one bit and passes; 6 has two and 0 has none, so both lead to a visit.
    return std::has_single_bit(page.priorities) ? ChooseStreamByPriority(page.looks[0].attributes) : -1;
}

bool QRTCullingRender::IsInView(const QRTSheetPage& page, float millimetre) const
{
    // A page without records counts as out of view. The 2D test takes the millimetre along, while
    // the 3D one uses a sphere around the box.
    return !page.records.empty() &&
           (_viewport2D ? !_viewport2D->IsOutside(page.box, millimetre) : IsInView(QRT3DBoundingSphere(page.box)));
}

/// Between others, such as images: its elements join these faster than a page is drawn.
static bool IsShort(const QRTSheetPacker::Section& section)
{
    constexpr std::size_t Few = 32;
    return section.count <= Few && section.page->records.size() <= Few;
}

/// A few children are visited as fast, and need no memory.
bool QRTCullingRender::DrawPagesOf(const QRT2DBagRep& bag, int inside)
{
    // False tells the caller that nothing was drawn and the children still need a visit. Ten
    // children without children of their own end here; if one of the ten has some, the bag goes on
    // to the packer.
    constexpr int Few = 16;
    list<QRTRep>& children = *bag.GetChildren();
    if (!CanDrawPages() || HasFiltersConcerning(bag))
        return false;
    if (children.Size() < Few && std::ranges::none_of(children, [](QRTRep* child) { return child->GetChildren(); }))
        return false;
    const bool isFixed = QRTGet2DAccuracyMode() == 1;
    // What the geometry in a page depends on: tolerance, lettered line types, accuracy and whether
    // there is a character font. The fixed or the proportional accuracy is passed along, whichever
    // is in force.
    const QRTSheetPacker::Conditions conditions{_toleranceScale, _letteredLineTypes, isFixed,
                                                isFixed ? QRTGet2DFixedAccuracy() : QRTGet2DProportionnalAccuracy(),
                                                _characterFont != nullptr};
    const auto sections = bag.GetPacker().GetSections(bag, conditions, *_support);
    const std::vector<QRTSheetPacker::Section> held(sections.begin(), sections.end()); // visits may change the bag
    const float millimetre = _viewport2D ? GetMMFromModelRatio() : 0, smallest = _viewport2D ? Get2DModelCulling() : 0;
    for (const QRTSheetPacker::Section& section : held) {
        // A short section is visited only where there are more than two sections. Among three, one
        // with 20 children and 25 records is visited, while one with 40 children may stay a page.
        // With one or two sections even a short page is kept.
        const int stream = section.page && !(held.size() > 2 && IsShort(section)) ? FindStreamOf(*section.page) : -1;
        if (stream < 0) {
            // The sections are a copy but the list of children is the live one. A visit may have
            // shortened it, so the place is checked against the current size before each access.
            for (std::uint32_t i = 0; i < section.count; ++i)
                if (const auto place = static_cast<int>(section.first + i); place < children.Size())
                    children[place]->Draw(*this, inside);
        } else if (IsInView(*section.page, millimetre)) {
            // Reached for pages in view; one outside is dropped without visiting its children.
            KeepView();
            _displayList->AddPage(stream, {section.page.Get(), smallest, millimetre});
        }
    }
    // True even if no section was in view: the bag has been dealt with, and a visit now would draw
    // its children twice.
    return true;
}

// --- Lines and arcs --------------------------------------------------------------------------------------------------

std::uint16_t QRTCullingRender::GetLetterOfLineType(int type) const
{
    // For this kind of line type the pattern holds the character itself. Zero means that the type
    // has no letter, and callers use it as a plain false.
    constexpr unsigned short Letters = 2;
    unsigned short pattern, ratio, kind;
    QRTGetLinetype(type, &pattern, &ratio, &kind, _support ? _support->GetDisplayContext() : nullptr);
    return kind == Letters ? pattern : 0;
}

void QRTCullingRender::Draw2DLine(QRT2DLineGP& line)
{
    if (!IsRecorded(Lines))
        return;
    // A status from QRTTessNoLineType upwards means that the line type does not apply, so the
    // letter is not even looked up and the line is recorded as it is.
    const TessFlag status = line.GetTessStatus(_toleranceScale);
    const std::uint16_t letter = status < QRTTessNoLineType ? GetLetterOfLineType(GetLineType()) : 0;
    if (letter)
        DrawWithLetters(line, status, letter);
    else
        Record(&line, QRTDrawLine2D, _elementType);
}

/// How much larger lengths of the current frame are in the scene.
float QRTCullingRender::GetModelScale() const
{
    // In 2D this is the scaling of the outermost viewpoint divided by that of the current one: 6
    // outside and 2 here give 3. Without a matrix on the stack the frame is the scene itself.
    if (_matrixDepth == 0)
        return 1;
    if (_viewpoint2D && _levels[0].viewpoint)
        return static_cast<const QRT2DViewpoint*>(_levels[0].viewpoint)->GetMatrix().GetScaling() /
               _viewpoint2D->GetMatrix().GetScaling();
    return GetProduct().GetScaling();
}

namespace {

/// The share of a line that lies in view, as lengths from its first point.
class Reach
{
public:
    Reach(const QRTMathPoint2Df& start, const QRTMathVector2Df& direction) : _start(start), _direction(direction) {}

    // The four sides are written as half planes whose positive side is outside. For the left one,
    // -p.x + xMin is positive as soon as p.x is below xMin.
    void CutTo(const QRT2DViewport& viewport)
    {
        float xMin, xMax, yMin, yMax;
        viewport.GetParameter(&xMin, &xMax, &yMin, &yMax);
        CutBehind(-1, 0, xMin);
        CutBehind(1, 0, -xMax);
        CutBehind(0, -1, yMin);
        CutBehind(0, 1, -yMax);
    }
    // The z of the planes plays no part, as the points of the line have x and y alone.
    void CutTo(QRT3DViewport& viewport)
    {
        float *x, *y, *z, *d;
        viewport.GetPlanes(&x, &y, &z, &d);
        for (int i = 0; i < viewport.GetNbPlanes(); ++i)
            CutBehind(x[i], y[i], d[i]);
    }
    // Also true if both ends meet, so a line that merely touches a corner has no share in view.
    bool IsEmpty() const { return !(first < last); }

    double first = -1e30, last = 1e30;

private:
    // Cuts only ever raise first or lower last, so their order does not matter. With xMax = 10, a
    // start at x = 2 and direction (1, 0), slope is 1 and atStart is -8, so last becomes 8. A line
    // parallel to the border is wholly in or out; if out, the range is made empty and no later cut
    // can open it again.
    void CutBehind(double x, double y, double d) ///< points with x * p.x + y * p.y + d > 0 are outside
    {
        const double slope = x * _direction.x + y * _direction.y, atStart = x * _start.x + y * _start.y + d;
        if (slope > 0)
            last = std::min(last, -atStart / slope);
        else if (slope < 0)
            first = std::max(first, -atStart / slope);
        else if (atStart > 0)
            last = first;
    }

    const QRTMathPoint2Df _start;
    const QRTMathVector2Df _direction;
};

/// Of an unbounded line the part in view gets letters, each where it would stand on the whole line. Null: there is none.
QRT2DLineGP* CutToView(const QRT2DLineGP& line, const QRT2DGeomTextBoundingBox& letter, const QRTViewport& viewport)
{
    // Needs two distinct points and a letter of positive length, because it divides by both
    // lengths. The caller owns the new line.
    float* ends;
    int count, kind;
    line.Get(&ends, &count, &kind);
    const QRTMathPoint2Df start(ends);
    const QRTMathVector2Df way = QRTMathPoint2Df(ends + 2) - start;
    const double whole = std::hypot(double{way.x}, double{way.y});
    const auto inverse = static_cast<float>(1 / whole);
    const QRTMathVector2Df direction = way * inverse, across(-direction.y, direction.x);
    // Starts as an empty range the wrong way round, so the first share found replaces both ends.
    // If none is found, the test below returns null.
    double first = whole, last = 0;
    // Letters have height, so the middle of the line may be out of view while half a letter is
    // still in it. The middle and both edges of the band are cut, and the range covers all three
    // shares.
    for (const float side : {-0.5f, 0.f, 0.5f}) {
        Reach reach(start + across * (side * letter.ExtentHeight), direction);
        if (viewport.IsAKindOf(QRT2DViewport::MetaObject()))
            reach.CutTo(static_cast<const QRT2DViewport&>(viewport));
        else
            reach.CutTo(static_cast<QRT3DViewport&>(const_cast<QRTViewport&>(viewport)));
        if (reach.IsEmpty())
            continue;
        first = std::min(first, reach.first);
        last = std::max(last, reach.last);
    }
    // Rounding down to a multiple of the letter length keeps the letters in place when the view
    // moves. With letters 4 long and a view from 10 to 21, first becomes 8, the length is 13 / 4
    // rounded up to 4 letters, or 16, and the part runs from 8 to 24.
    first = std::floor(std::max(first, 0.) / letter.Length) * letter.Length;
    last = std::min(last, whole);
    if (!(first < last))
        return nullptr;
    const double length = std::ceil((last - first) / letter.Length) * letter.Length;
    // Works in double from the full vector instead of the rounded direction, which keeps distant
    // points accurate.
    const auto at = [&](double distance) {
        return QRTMathPoint2Df(static_cast<float>(start.x + distance * way.x / whole),
                               static_cast<float>(start.y + distance * way.y / whole));
    };
    const QRTMathPoint2Df part[] = {at(first), at(first + length)};
    return new QRT2DLineGP(part, 2, 1, QRT2DLineGP::Segments);
}

} // namespace

void QRTCullingRender::DrawWithLetters(QRT2DLineGP& line, TessFlag status, std::uint16_t letter)
{
    // Dividing by the scale cancels the enlargement of the frame: at a scale of 4 the letters are
    // made a quarter as high. A scale that is not positive is ignored.
    const float scale = GetModelScale(), height = scale > 0 ? LetterHeight / scale : LetterHeight;
    // Declared outside the locked block because the line in it is still needed for recording after
    // the lock is released.
    OwnPrimitive<QRT2DLineGP> result;
    {
        const std::lock_guard lock(GetLineTypeLock());
        QRTFont* const font = GetLineTypeFont(_support ? _support->GetDisplayContext() : nullptr);
        const QRT2DLineGP* whole = &line;
        OwnPrimitive<QRT2DLineGP> part;
        if (font && status == QRTTessUnbounded) {
            // A text of this one letter is made just to be measured. CutToView needs its length as
            // the step along the line and its height for the band.
            const float origin[] = {0, 0};
            const char16_t letters[] = {letter, 0};
            const OwnPrimitive<QRT2DGeometricTextGP> probe(new QRT2DGeometricTextGP(
                origin, QRTUnicodeString(letters, 1), height, 0, 2, 1, font, 0, 0, 0, 1, 0, 0, 0));
            int count;
            const char16_t* text;
            QRTFont* textFont;
            QRT2DGeomTextAttributeSet attributes;
            QRT2DGeomTextBoundingBox frame;
            probe->Get(&count, &text, &textFont, &attributes, &frame);
            if (frame.Length > 0) {
                const QRTViewport* const viewport =
                    _viewport2D ? static_cast<const QRTViewport*>(_viewport2D) : Get3DViewport();
                part.reset(viewport ? CutToView(line, frame, *viewport) : nullptr);
                // Either no part of the line is in view or there is no viewport to cut it to, so
                // nothing is recorded.
                if (!part)
                    return;
                whole = part.get();
            }
        }
        // A negative answer leaves result empty, and so does a missing font. The line as it came
        // in is then recorded below, without letters.
        QRT2DLineGP* made = nullptr;
        if (font && Vis2DLineTypeServices::Apply2DLineType(*whole, letter, height, font, made, _toleranceScale) >= 0)
            result.reset(made);
    }
    // The environment is read once, at the first lettered line; a later change has no effect.
    static const bool isDumped = QRTGetEnv("Stream_Vis2DLineType_Input") != nullptr;
    if (isDumped && _support)
        Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(*_support);
    Record(result ? result.get() : &line, QRTDrawLine2D, _elementType);
}

template <class Arc>
void QRTCullingRender::DrawArc(Arc& arc, QRTDisplayListOpcode opcode)
{
    // A filled arc is a surface and never gets letters, whatever the line type.
    const Kind kind = arc.IsFilled() ? Surfaces : Lines;
    if (!IsRecorded(kind))
        return;
    if (arc.IsFilled() || !GetLetterOfLineType(GetLineType())) {
        RecordWithView(kind, &arc, opcode);
        return;
    }
    // The lock covers the conversion alone. Draw2DLine may lock the same mutex again in
    // DrawWithLetters, so the block has to end before the call. There the polyline is treated like
    // any other line and gets its letters. If no polyline was made, nothing is drawn.
    QRT2DLineGP* made = nullptr;
    {
        const std::lock_guard lock(GetLineTypeLock());
        Vis2DLineTypeServices::GetPolylineFromEllipse(&arc, made, _toleranceScale);
    }
    if (const OwnPrimitive<QRT2DLineGP> polyline(made); polyline)
        Draw2DLine(*polyline);
}

void QRTCullingRender::Draw2DArcCircle(QRT2DArcCircleGP& arc)
{
    DrawArc(arc, QRTDrawArcCircle2D);
}

void QRTCullingRender::Draw2DArcEllipse(QRT2DArcEllipseGP& arc)
{
    DrawArc(arc, QRTDrawArcEllipse2D);
}
