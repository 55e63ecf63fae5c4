#pragma once

#include "basics/list.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTCollection.h"
#include "system/QRTRef.h"

#include <memory>
#include <vector>

/// What the user does with the objects of a path element; the library only keeps it.
enum QRTVisInteractiveContext : std::int32_t { QRTVisInteractiveContextNone = 0 };

/// What is shown or picked, told by the application's own objects: a chain from a top object down to a leaf. On every level
/// the object may have brothers.
///
///     level 0   car ─ truck
///     level 1   wheel ─ tyre ─ rim        elements in order: car, truck, wheel, tyre, rim
///
/// Each object is held. An interface and the object behind it count as one. A cursor steps along the elements; searches
/// start at the end of the last visible level and go back to the top. All of it belongs to the application's thread.
class QRTPathElement : public QRTBaseUnknown
{
    QRTDeclareClass(QRTPathElement, QRTBaseUnknown)
public:
    explicit QRTPathElement(const QRTBaseUnknown* object = nullptr);
    QRTPathElement(const QRTPathElement& other);
    QRTPathElement& operator=(const QRTPathElement& other); ///< the cursor is where the first brother would be
    ~QRTPathElement() override;
    virtual QRTPathElement* Clone() const;

    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

    // New elements, on which the cursor is then. An object stands on one level only, and once among its brothers
    virtual void AddFatherElement(const QRTBaseUnknown* object,
                                  const QRTBaseUnknown* child = nullptr); ///< null: on top
    virtual void AddChildElement(const QRTBaseUnknown* object,
                                 const QRTBaseUnknown* father = nullptr); ///< null: a leaf
    virtual void
    AddBrotherElement(const QRTBaseUnknown* object,
                      const QRTBaseUnknown* before = nullptr); ///< null: the last one of the cursor's level

    /// An object goes with all its brothers, a brother with those after it.
    virtual void RemoveElement(const QRTBaseUnknown* object);
    virtual void RemoveChildElement(const QRTBaseUnknown* object) { RemoveElement(object); }
    void Reverse(); ///< the leaf becomes the top

    // The cursor. Down and up it steps from level to level, to the right and left through all elements
    void InitToTopElement() { _cursor = {-1, NoBrother}; }
    void InitToLeafElement() { _cursor = {_visibleLevels, NoBrother}; }
    QRTBaseUnknown* NextChildElement();
    QRTBaseUnknown* NextFatherElement();
    QRTBaseUnknown* NextRightElement();
    QRTBaseUnknown* NextLeftElement();
    QRTBaseUnknown* CurrentElement() const;
    QRTBaseUnknown* CurrentBigBrother() const { return (*this)[_cursor.level]; } ///< the object of the cursor's level
    void GetPosition(int* level, int* brother) const; ///< brother -1: on the level's object. Null pointers are skipped

    void InitToTopObject() { InitToTopElement(); }
    void InitToLeafObject() { InitToLeafElement(); }
    QRTBaseUnknown* NextChildObject() { return NextChildElement(); }
    QRTBaseUnknown* GetNextChildObject() { return NextChildElement(); }
    QRTBaseUnknown* NextFatherObject() { return NextFatherElement(); }
    QRTBaseUnknown* GetNextFatherObject() { return NextFatherElement(); }
    QRTBaseUnknown* CurrentObject() const { return CurrentElement(); }
    QRTBaseUnknown* GetCurrentObject() const { return CurrentElement(); }

    // The lowest levels may be hidden from the cursor's steps and from searches for an interface; FindElement of an object
    // finds them all the same. Changes of the levels show them again
    void Last(); ///< hides one more; the top stays
    void Next(); ///< shows one more

    // Contents
    int GetSize() const { return static_cast<int>(_levels.size()); }
    QRTBaseUnknown* operator[](int level) const; ///< null outside
    QRTList<QRTBaseUnknown>*
    BrotherList(const QRTBaseUnknown* object) const; ///< the path element's own; null: no such level
    QRTList<QRTBaseUnknown>*
    ChildrenList(const QRTBaseUnknown* object) const;  ///< of the next visible level; the caller's
    int operator==(const QRTPathElement& other) const; ///< objects alone. With flag 1 the leaves decide what is equal

    // Searches, which take the cursor along. Interfaces come with a reference for the caller
    int FindElement(const QRTBaseUnknown* object); ///< 0: nowhere
    virtual QRTBaseUnknown* FindElement(const QRTGUID& id);
    virtual QRTBaseUnknown* FindObject(const QRTGUID& id) { return FindElement(id); }
    virtual HRESULT Search(const QRTGUID& id, void** out); ///< E_NOINTERFACE: none has it
    QRTBaseUnknown* SearchObject(const char* className);

    /// A new path element down to the one that has the interface, without brothers; null: none has it.
    QRTPathElement* GetSubPath(const char* interfaceName) const;
    /// The same for any of several names; `found` is the place of the one that served, from 1, or -1. When the search
    /// skips elements, the brothers where it starts are sorted first: those with the first interface come last.
    virtual QRTPathElement* GetSubPath(QRTListValQRTString interfaceNames, int& found) const;
    virtual void SetOffsetForSearch(int more); ///< how many elements that search skips, counted on from the last call

    virtual void SetInteractiveContext(QRTVisInteractiveContext context) { _context = context; }
    virtual QRTVisInteractiveContext GetInteractiveContext() const { return _context; }
    char GetFlag() const { return _flag; }
    void SetFlag(char flag) { _flag = flag; }

    static void SetCurrent(QRTPathElement& element); ///< the one that the application works with
    static QRTPathElement* GetCurrent();             ///< null: none, or it has ended

private:
    static constexpr int NoBrother = -1;
    static constexpr char UsualFlag = -1, LeavesDecide = 1;

    struct Level
    {
        explicit Level(QRTBaseUnknown* object) : object(object) {}
        Level(const Level& other);
        Level& operator=(const Level&) = delete;
        ~Level() { DropBrothers(); }
        void DropBrothers();

        QRTRef<QRTBaseUnknown> object;
        QRTList<QRTBaseUnknown> brothers; // each held
    };
    struct Place
    {
        int level = -1, brother = NoBrother;
    };

    void CopyLevels(const QRTPathElement& other);
    void InsertLevel(int level, QRTBaseUnknown* object);
    void RemoveLevel(int level);
    int FindLevel(const QRTBaseUnknown* object) const; ///< -1: no level has it
    int GetLastBrother(int level) const;               ///< NoBrother: it has none
    QRTBaseUnknown* GetElement(Place place) const;     ///< null outside
    Place GetPlaceBefore(Place place) const;
    template <class Test>
    Place SearchBack(Place from, Test test) const; ///< the first one that passes; level -1: none
    void SortBrothers(int level, const QRTListValQRTString& interfaceNames) const;
    QRTPathElement* CutBelow(Place leaf) const;

    std::vector<std::unique_ptr<Level>> _levels;
    Place _cursor;
    int _visibleLevels = 0;
    int _searchOffset = 0;
    QRTVisInteractiveContext _context = QRTVisInteractiveContextNone;
    char _flag = UsualFlag;
};

QRTBaseUnknown* CreateTIEQRTISearchObjectQRTPathElement(QRTBaseUnknown* object);
