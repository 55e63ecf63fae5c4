#pragma once

#include "basics/HeapArray.h"
#include "foundation/OwnPrimitive.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "primitives3d/SolidWalls.h"
#include "renders/FrameArena.h"
#include "reps2d/QRTSheetRun.h"
#include "reps3d/QRTLeafLevels.h"
#include "reps3d/QRTLeafRun.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <concepts>
#include <deque>
#include <limits>
#include <memory>
#include <span>
#include <type_traits>
#include <vector>

class QRTGraphicMaterial;
struct QRTLeafPiece;
class QRTViewpoint;
class QRTViewport;
struct QRTLeafBlock;

/// A full list has all streams, a reduced one only those of 2D views.
enum DisplayListType : std::int32_t { QRTFullDisplayList, QRTReducedDisplayList };

/// What a frame draws of one view: streams of entries, one for each kind of element.
///
/// State that holds for everything is noted here once. A primitive first brings its own stream up to date: it closes what
/// is gone, opens what is missing and writes what changed. So streams without primitives stay empty, and a matrix with
/// nothing below it costs no entry.
class QRTDisplayList
{
public:
    explicit QRTDisplayList(DisplayListType type = QRTFullDisplayList);
    QRTDisplayList(const QRTDisplayList&) = delete;
    QRTDisplayList& operator=(const QRTDisplayList&) = delete;
    virtual ~QRTDisplayList();

    void Reset(); ///< empties the list, which keeps its memory
    DisplayListType GetDisplayListType() const { return _type; }
    std::size_t GetSizeInBytes() const;
    /// Makes room for twice as many entries, before many come. Answers where the stream's values stand then; null: there is no
    /// memory.
    const std::uint64_t* IncreaseSize(int stream);

    /// The value of an entry: an address, or a number.
    class Operand
    {
    public:
        Operand(const void* address) : _bits(AsValue(address)) {}
        template <class Number>
        requires std::integral<Number> || std::is_enum_v<Number> Operand(Number number)
            : _bits(static_cast<std::make_unsigned_t<Number>>(number))
        {}
        operator std::uint64_t() const { return _bits; }

    private:
        std::uint64_t _bits;
    };

    // --- Reading -----------------------------------------------------------------------------------------------------

    int GetNbElem(int stream) const { return static_cast<int>(GetFull(_streams[stream]).size); }
    const std::uint64_t* GetList(int stream, int index) const { return GetFull(_streams[stream]).values.get() + index; }
    const std::uint32_t* GetTypes(int stream, int index) const { return GetFull(_streams[stream]).types.get() + index; }

    /// A stream as it was recorded: one entry may stand for the leaves of some blocks (QRTLeaves), or for all that a bag
    /// draws (QRTBagAsAWhole), for who draws leaves together.
    struct Recorded
    {
        const std::uint64_t* values;
        const std::uint32_t* types;
        int count;
        const QRTLeafRun* leaves;
        const QRTRef<const QRTWholeBag>* bags;
        const QRTSheetRun* pages = nullptr;

        std::span<const QRTSheetRun> GetPages(int i) const ///< the pages for which this entry stands
        {
            const QRTLeafRuns runs = QRTLeafRuns::Of(values[i]);
            return {pages + runs.first, runs.count};
        }
        std::span<const QRTLeafRun> GetLeaves(int i) const ///< the leaves for which this entry stands
        {
            const QRTLeafRuns runs = QRTLeafRuns::Of(values[i]);
            return {leaves + runs.first, runs.count};
        }
        const QRTWholeBag& GetBag(int i) const { return *bags[values[i]]; }
    };
    Recorded GetRecorded(int stream) const
    {
        Recorded recorded = GetRecorded(_streams[stream].entries, _leaves.data(), _bags.data());
        recorded.pages = _pages.data();
        return recorded;
    }
    static Recorded GetRecorded(const QRTWholeBag& bag, int stream);

    /// 0: the stream has no primitive; 1: it has some; 2: it has some, and the last one stands in a dialog.
    int ContainsGeometry(int stream) const { return _streams[stream].geometry; }

    /// The number of leaves in the stream that come from blocks.
    std::size_t GetLeafCount(int stream) const { return _streams[stream].leafCount; }

    /// The widths of lines that are tested in depth: a bit for each width that may be there.
    std::uint64_t GetThicknesses() const { return _thicknesses; }
    bool HasMarks() const { return _hasMarks; } ///< true: there may be marks, texts or images

    // --- Primitives --------------------------------------------------------------------------------------------------

    void AddGeometry(int stream, const void* primitive, std::uint32_t opcode)
    {
        UpdateStateInheritAttribute(stream);
        Stream& s = _streams[stream];
        s.entries.Add(AsValue(primitive), opcode);
        s.geometry = _dialogState;
        _hasMarks |= stream == QRTInDepth && QRTMayBeMark(opcode);
    }
    void AddBrackets(int stream) ///< call it when an open state draws something by itself
    {
        UpdateStateInheritAttribute(stream);
        _streams[stream].geometry = _dialogState;
    }
    template <class T>
    void AddGeometries(int stream, T* const* primitives, int count, std::uint32_t opcode) ///< the last one comes first
    {
        for (int i = count - 1; i >= 0; --i)
            AddGeometry(stream, primitives[i], opcode);
    }
    /// Adds an entry that goes with the next primitive, or draws nothing that one must see.
    void AddSpecialGeometry(int stream, Operand value, std::uint32_t opcode)
    {
        UpdateStateInheritAttribute(stream);
        _streams[stream].entries.Add(value, opcode);
    }
    void AddSpecialGeometry(Operand value, std::uint32_t opcode); ///< adds it to all streams
    void AddValue(int stream, int value) { AddSpecialGeometry(stream, value, QRTPendingValue); }

    /// Adds leaves, each with its matrix. The list holds the block until Reset. The numbers of the leaves must stand in the
    /// arena.
    void AddLeaves(const QRTLeafBlock& block, QRTChosenLeaves chosen);
    void AddBag(const QRTWholeBag& bag);

    void AddPage(int stream, const QRTSheetRun& page); ///< the list holds it until Reset

    // --- What the next primitives of a stream need ---------------------------------------------------------------------

    /// Of its colour word only a direct colour counts.
    void SetLastAttribute(int stream, const QRTGraphicAttributeSet* attribute);
    const QRTGraphicAttributeSet& GetLastAttribute(int stream) const { return _streams[stream].attribute; }
    void SetCurrentMaterial(int stream, QRTGraphicMaterial* material) { _streams[stream].material = material; }
    QRTGraphicMaterial* GetCurrentMaterial(int stream) const { return _streams[stream].material; }
    /// Tells what streams begin with: those of solids, surfaces and transparent elements with this material, those of lines with
    /// none.
    void InitDLForMaterial(int isCurrent, QRTGraphicMaterial* material);
    /// Writes the look and all that is open, as if a primitive were added.
    void UpdateStateInheritAttribute(int stream)
    {
        Stream& s = _streams[stream];
        if (s.stateSerial != _serial)
            UpdateBrackets(s, Only(stream));
        if (!s.written.Has(s.attribute) || !s.written.Has(s.material) || s.reference != s.writtenReference)
            WriteAttributes(s);
    }

    // --- State that holds for all streams, or for some -----------------------------------------------------------------

    using Streams = std::uint64_t; ///< a bit for each
    static constexpr Streams AllStreams = ~Streams{0};
    static constexpr Streams Only(int stream) { return Streams{1} << stream; }
    static constexpr Streams Surfaces = 7 << QRTSolids;        ///< solids, surfaces and what is transparent
    static constexpr Streams Drawn = ~Streams{0} << QRTSolids; ///< neither lights nor copies for the occlusion maps

    struct Entry
    {
        std::uint64_t value;
        std::uint32_t opcode;
    };

    /// States that hold until they are closed. They may stand in each other. If one closes before others inside it, those stay
    /// open.
    enum class Bracket : std::uint32_t {
        Matrix,
        Scissor, ///< stays in the frame of the matrix under which it was opened, also when that one closes first
        ClippingPlanes,
        ClippingSections,
        SubClippingSections,
        RepViewMode,
        Dialog,
        Cluster,
        HidingFaces,
        Inheritance ///< the number of a kind of QRTInheritance is added to this
    };
    void Open(Bracket kind, Entry open, Entry close, Streams streams = AllStreams);
    /// Begins kinds of QRTInheritance with this look, or ends them, for what is drawn from now on.
    void AddStateInheritAttribute(Operand colorWord, Operand lookWord, Operand kinds);
    void EndStateInheritAttribute(int stream); ///< closes what is open in the stream; it opens again if more follows
    void OpenScissor(const float* polygon, const QRTGraphicAttributeSet& border, Streams streams);
    void Close(Bracket kind);
    std::size_t GetOpenCount() const { return _levels.size(); }
    void LeaveOut(std::size_t place, bool on); ///< the state that was opened at this count doesn't hold for a while
    int GetMatrixDepth() const { return _matrixDepth; }
    bool IsCutOpen() const ///< true: solids may have to be closed
    {
        return std::ranges::any_of(_levels, &Level::isPlayedAgain);
    }
    bool IsInsideSeen() const ///< true: one may see into solids, through a cut or beside the border of a scissor
    {
        return IsCutOpen() || std::ranges::any_of(_levels, [](const Level& level) {
                   return level.kind == static_cast<std::uint32_t>(Bracket::Scissor);
               });
    }

    /// Adds a state that holds from now on, at this matrix and below it. Opcodes of matrices open and close a matrix.
    void AddSpecialState(Streams streams, Operand value, std::uint32_t opcode);
    void AddSpecialState(int stream, Operand value, std::uint32_t opcode)
    {
        AddSpecialState(Only(stream), value, opcode);
    }
    void AddSpecialState(Operand value, std::uint32_t opcode);
    void AddState(int stream, Operand value, std::uint32_t opcode); ///< writes the entry at once, as it is
    void AddState(Operand value, std::uint32_t opcode);             ///< writes it into all streams

    /// In a cut: tells that what follows belongs to one solid. `key` is that of QRTInternal::CutOrder.
    void BeginSolid(std::uint32_t key, const QRTGraphicAttributeSet& edges);
    /// Tells the walls of that solid where they have several colours. The walls refer to `pieces`.
    void SetWallsOfSolid(std::vector<QRTLeafPiece> pieces, const QRTInternal::SolidWalls& walls);
    static std::uint64_t GetSolidWord(std::uint32_t key, const QRTGraphicAttributeSet& edges)
    {
        return std::uint64_t{edges.GetLookWord()} << 32 | key;
    }

    /// The view for primitives that depend on it. It holds until a matrix opens or closes.
    bool HasView() const { return _hasView; }
    void SetView(const QRTViewpoint& viewpoint, const QRTViewport& viewport); ///< keeps copies
    void AddViewGeometry(int stream, const void* primitive, std::uint32_t opcode);

    void AddDialogState(int isDialog);
    void SetRepViewMode(int mode);   ///< negative: none
    void AddRepViewMode(int stream); ///< writes the mode into the stream even if no primitive follows

    /// Ends everything that is open, in every stream.
    void Finish();

private:
    struct Entries // arrays that grow without being filled first
    {
        QRTInternal::HeapArray<std::uint64_t> values;
        QRTInternal::HeapArray<std::uint32_t> types;
        std::size_t size = 0, capacity = 0;

        void Add(std::uint64_t value, std::uint32_t type)
        {
            if (size == capacity)
                Reserve(1);
            AddWithin(value, type);
        }
        void AddWithin(std::uint64_t value, std::uint32_t type) ///< adds an entry where room was reserved
        {
            values[size] = value;
            types[size] = type;
            ++size;
        }
        void Reserve(std::size_t more)
        {
            if (size + more > capacity)
                Grow(more);
        }
        void Grow(std::size_t more);
    };

    using KeptPrimitives = std::vector<QRTInternal::OwnPrimitive<QRTGraphicPrimitive>>;

public:
    /// Leaves as single entries, for renders that don't draw them together after all.
    class WrittenLeaves
    {
    public:
        WrittenLeaves(const QRTLeafRun& leaves, int stream, int inherited, ///< kinds that hold already
                      const QRTLeafView& view);                            ///< where they stand
        Recorded Get() const { return GetRecorded(_entries, nullptr, nullptr); }

    private:
        Entries _entries;
    };

    // --- What belongs to the frame -------------------------------------------------------------------------------------

    QRTInternal::FrameArena& GetArena() { return _arena; }
    void* DuplicateElem(const void* data, std::size_t size); ///< makes a copy that lives until Reset
    /// Takes over a primitive that was made for this frame.
    void Keep(QRTGraphicPrimitive& primitive) { _kept.emplace_back(&primitive); }
    void SetViewpoint(QRTViewpoint* viewpoint) { _viewpoint = viewpoint; }
    QRTViewpoint* GetViewpoint() const { return _viewpoint; }
    /// Tells by which rule leaves choose their level of detail.
    void SetLeafView(const QRTLeafView& rule) { _leafView = rule; }
    const QRTLeafView& GetLeafView() const { return _leafView; }
    void SetSpritesMode(int mode) { _spritesMode = mode; }
    int GetSpritesMode() const { return _spritesMode; }
    void SetClippingPlanes(int count, const float* points, const float* normals, int mode); ///< six at most
    int GetClippingPlanes(const float** points, const float** normals, int* mode) const;
    QRTVizElementType GetDefaultList(unsigned in2DMode) const
    {
        return _type == QRTReducedDisplayList ? QRTFlat : in2DMode ? QRTDefaultIn2DMode : QRTDefault;
    }
    /// Tells that the view shows nothing but lines that are tested in depth. The faces that were drawn before only cover what
    /// wide lines have over them.
    void CoverWideLines(bool on) { _coversWideLines = on; }
    bool CoversWideLines() const { return _coversWideLines; }
    /// Tells that the lines of this view are drawn once more, among what is tested against them.
    void LeaveDepths() { _leavesDepths = true; }
    bool LeavesDepths() const { return _leavesDepths; }
    /// Tells that some faces show their colours while others only hide what lies behind them.
    void MixFaces() { _mixesFaces = true; }
    bool MixesFaces() const { return _mixesFaces; }
    /// True: there are cuts, which may close solids or open them.
    bool HasCuts() const { return _hasCuts || _clippingPlaneCount > 0; }
    void NoteCut(float distance) { _nearestCut = std::min(_nearestCut, distance); }
    /// How far the nearest cut of groups is from the eye; infinite: there is none.
    float GetNearestCut() const { return _nearestCut; }
    template <class T>
    static std::uint64_t AsValue(const T* pointer)
    {
        return reinterpret_cast<std::uintptr_t>(pointer);
    }

private:
    static Recorded GetRecorded(const Entries& entries, const QRTLeafRun* leaves, const QRTRef<const QRTWholeBag>* bags)
    {
        return {entries.values.get(), entries.types.get(), static_cast<int>(entries.size), leaves, bags};
    }
    using EntryList = std::span<const Entry>; // in the arena

    struct Level // of the brackets that are open now
    {
        std::uint32_t serial;
        std::uint32_t kind;
        Streams streams, leftOut = 0;
        Entry push;            // of a matrix
        EntryList open, close; // of all others
        bool isPlayedAgain;    // a cut: the player comes back to its beginning
        bool isUsed = false;   // a stream opened it
        std::uint32_t firstValue;
    };
    struct OpenLevel // of those that a stream has opened
    {
        std::uint32_t serial, valuesSeen;
        EntryList close; // empty: a matrix
        bool isWritten;
    };
    struct Value
    {
        std::uint32_t serial, opcode;
        std::uint64_t value;
        Streams streams;
    };
    /// The look that a stream has at some place.
    struct Written
    {
        QRTGraphicAttributeSet attribute;
        QRTGraphicMaterial* material = nullptr;
        bool isAttributeKnown = false, isMaterialKnown = false;
        int inherited = 0;        // kinds of inheritance that hold
        bool tellsSolids = false; // as BeginSolid does
        QRTLeafView view;
        std::vector<QRTLeafView> outerViews;     // outside of each matrix
        KeptPrimitives* made = nullptr;          // who keeps what is made for the view
        const QRTViewpoint* viewpoint = nullptr; // told last
        const QRTViewport* viewport = nullptr;

        bool Has(const QRTGraphicAttributeSet& wanted) const { return isAttributeKnown && attribute == wanted; }
        bool Has(const QRTGraphicMaterial* wanted) const { return isMaterialKnown && material == wanted; }
        void Set(const QRTGraphicAttributeSet& given)
        {
            attribute = given;
            isAttributeKnown = true;
        }
        void Set(QRTGraphicMaterial* given)
        {
            material = given;
            isMaterialKnown = true;
        }
        void Follow(std::uint64_t value, std::uint32_t opcode); ///< what an entry changes
    };
    struct Stream
    {
        Entries entries;
        mutable Entries full; // the same with every leaf written out, when somebody asks
        bool hasLeaves = false;
        mutable bool isWrittenOut = false;
        int geometry = 0;
        std::size_t leafCount = 0;
        std::uint32_t stateSerial = 0;
        std::vector<OpenLevel> open; // the first one stands for what holds without any bracket

        // What the next primitive needs, and what was written last.
        QRTGraphicAttributeSet attribute;
        QRTGraphicMaterial* material = nullptr;
        Written written;
        int reference = 0, writtenReference = 0;
        std::uint32_t viewSerial = 0;
    };

    void UpdateBrackets(Stream& s, Streams bit);
    void CloseLevels(Stream& s, std::size_t depth);
    void OpenLevelOf(Stream& s, Streams bit, Level& level);
    void GiveBack(const Level& level);
    void WriteValues(Stream& s, Streams bit, std::size_t level);
    void WriteAttributes(Stream& s);
    void FollowView(Stream& s);
    EntryList Keep(std::initializer_list<Entry> entries);
    Stream& BeginLeaves(int stream, std::size_t count);
    void ReleaseLeaves();
    const Entries& GetFull(const Stream& s) const { return s.hasLeaves ? WriteOut(s) : s.entries; }
    const Entries& WriteOut(const Stream& s) const;
    void WriteOut(Entries& entries, Written& written, const Recorded& recorded, int stream) const;
    static void WriteLeaves(Entries& entries, Written& written, const QRTLeafRun& leaves, int stream);
    class PageWriter;
    void WritePage(Entries& entries, Written& written, const QRTSheetRun& run) const;
    static std::uint32_t WriteChild(Entries& entries, Written& written, const QRTLeafRun& leaves, std::uint32_t next,
                                    int stream);
    static void WritePieces(Entries& entries, Written& written, std::span<const QRTLeafPiece> pieces,
                            QRTGraphicMaterial* material, std::uint32_t level, const QRTLeafView& view);
    void Open(std::uint32_t kind, EntryList open, EntryList close, Streams streams);
    void OpenMatrix(std::uint32_t kind, Entry push, Streams streams);
    void SetValue(std::uint32_t opcode, std::uint64_t value, Streams streams);
    Streams GetOwnStreams() const; ///< in which a host may write
    void RepeatState(Stream& s, Streams bit, std::size_t level);
    void Close(std::uint32_t kind);

    Stream _streams[QRTStreamCount];
    std::vector<Level> _levels;
    std::vector<Value> _values;
    std::uint32_t _serial = 1;
    int _matrixDepth = 0;
    std::uint64_t _thicknesses = 0;

    std::vector<QRTViewpoint*> _viewpoints; // copies, in slots that the next frames use again
    std::vector<QRTViewport*> _viewports;
    std::size_t _viewCount = 0;
    std::uint32_t _viewSerial = 0;
    bool _hasView = false;

    std::vector<QRTLeafRun> _leaves; // that entries lead into. They hold their blocks
    std::vector<QRTRef<const QRTWholeBag>> _bags;
    std::vector<QRTSheetRun> _pages; // that entries lead into. They are held
    mutable QRTInternal::FrameArena _arena;
    mutable KeptPrimitives _kept;
    struct KeptWalls
    {
        std::vector<QRTLeafPiece> pieces;
        QRTInternal::SolidWalls walls;
    };
    std::deque<KeptWalls> _walls;
    mutable std::vector<QRTRef<QRTBaseUnknown>> _keptViews; // of what matrices place on pages
    DisplayListType _type;
    int _dialogState = 1;
    int _spritesMode = 0;
    bool _hasMarks = false, _coversWideLines = false, _leavesDepths = false, _mixesFaces = false, _hasCuts = false;
    float _nearestCut = std::numeric_limits<float>::infinity();
    QRTViewpoint* _viewpoint = nullptr;
    QRTLeafView _leafView;
    int _clippingPlaneCount = 0, _clippingMode = 0;
    float _clippingPoints[18], _clippingNormals[18];
};
