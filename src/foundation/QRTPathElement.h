#pragma once

#include "basics/list.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTCollection.h"
#include "system/QRTRef.h"

#include <memory>
#include <vector>

/// What the user does with the objects of a path element; the library only keeps it.
enum QRTVisInteractiveContext : std::int32_t { QRTVisInteractiveContextNone = 0 };

/// Tells by objects of the application what is shown or picked. It is a chain from a top object down to a leaf. On every level the
/// object may have brothers.
///
///     level 0   car ─ truck
///     level 1   wheel ─ tyre ─ rim        elements in order: car, truck, wheel, tyre, rim
///
/// The path holds its objects. An interface and the object behind it count as one. A cursor steps along the elements. Searches
/// start at the end of the last visible level, and go back to the top. Use a path on the thread of the application alone.
class QRTPathElement : public QRTBaseUnknown
{
    QRTDeclareClass(QRTPathElement, QRTBaseUnknown)
public:
    explicit QRTPathElement(const QRTBaseUnknown* object = nullptr);
    QRTPathElement(const QRTPathElement& other);
    QRTPathElement& operator=(const QRTPathElement& other); ///< the cursor stands before the first brother afterwards
    ~QRTPathElement() override;
    virtual QRTPathElement* Clone() const;

    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

    // These functions add an element, and set the cursor to it. An object may stand on one level only, and once among its brothers
    virtual void AddFatherElement(const QRTBaseUnknown* object,
                                  const QRTBaseUnknown* child = nullptr); ///< null: adds it at the top
    virtual void AddChildElement(const QRTBaseUnknown* object,
                                 const QRTBaseUnknown* father = nullptr); ///< null: adds it at the end, as the leaf
    /// Null: adds it behind the last brother at the cursor's level.
    virtual void AddBrotherElement(const QRTBaseUnknown* object, const QRTBaseUnknown* before = nullptr);

    /// Removes an object with all its brothers, or a brother with those after it.
    virtual void RemoveElement(const QRTBaseUnknown* object);
    virtual void RemoveChildElement(const QRTBaseUnknown* object) { RemoveElement(object); }
    void Reverse(); ///< turns the order of the levels round, so that the leaf becomes the top

    // The cursor. Down and up it steps from level to level, to the right and left through all elements
    void InitToTopElement() { _cursor = {-1, NoBrother}; }
    void InitToLeafElement() { _cursor = {_visibleLevels, NoBrother}; }
    QRTBaseUnknown* NextChildElement();
    QRTBaseUnknown* NextFatherElement();
    QRTBaseUnknown* NextRightElement();
    QRTBaseUnknown* NextLeftElement();
    QRTBaseUnknown* CurrentElement() const;
    QRTBaseUnknown* CurrentBigBrother() const { return (*this)[_cursor.level]; } ///< the object of the cursor's level
    /// `brother` is -1 where it stands on the object of the level. Pass null for what you don't want to know.
    void GetPosition(int* level, int* brother) const;

    void InitToTopObject() { InitToTopElement(); }
    void InitToLeafObject() { InitToLeafElement(); }
    QRTBaseUnknown* NextChildObject() { return NextChildElement(); }
    QRTBaseUnknown* GetNextChildObject() { return NextChildElement(); }
    QRTBaseUnknown* NextFatherObject() { return NextFatherElement(); }
    QRTBaseUnknown* GetNextFatherObject() { return NextFatherElement(); }
    QRTBaseUnknown* CurrentObject() const { return CurrentElement(); }
    QRTBaseUnknown* GetCurrentObject() const { return CurrentElement(); }

    // The lowest levels can be hidden. The cursor skips them, and searches for an interface don't find them, but FindElement of an
    // object does. They are visible again once a level is added or removed
    void Last(); ///< hides one more level, except the top
    void Next(); ///< makes one more level visible

    // Contents
    int GetSize() const { return static_cast<int>(_levels.size()); }
    QRTBaseUnknown* operator[](int level) const; ///< null: there is no such level
    /// The list belongs to the path element; null: there is no such level.
    QRTList<QRTBaseUnknown>* BrotherList(const QRTBaseUnknown* object) const;
    /// The objects of the next visible level, in a list for the caller.
    QRTList<QRTBaseUnknown>* ChildrenList(const QRTBaseUnknown* object) const;
    /// Compares the objects alone. With flag 1 the leaves decide what is equal.
    int operator==(const QRTPathElement& other) const;

    // Searches set the cursor to what they find. The caller gets a reference to an interface
    int FindElement(const QRTBaseUnknown* object); ///< 0: the object isn't there
    virtual QRTBaseUnknown* FindElement(const QRTGUID& id);
    virtual QRTBaseUnknown* FindObject(const QRTGUID& id) { return FindElement(id); }
    virtual HRESULT Search(const QRTGUID& id, void** out); ///< E_NOINTERFACE: no element has this interface
    QRTBaseUnknown* SearchObject(const char* className);

    /// Makes a path from the top down to the element that has the interface, without brothers. Null: none has it.
    QRTPathElement* GetSubPath(const char* interfaceName) const;
    /// Makes a path from the top down to the first element that has one of these interfaces. `found` becomes the place of its name
    /// in the list, from 1 on, or -1. Where the search skips elements, it sorts the brothers at its start before: those with the
    /// first interface come last.
    virtual QRTPathElement* GetSubPath(QRTListValQRTString interfaceNames, int& found) const;
    virtual void SetOffsetForSearch(int more); ///< lets searches skip so many elements more than before

    virtual void SetInteractiveContext(QRTVisInteractiveContext context) { _context = context; }
    virtual QRTVisInteractiveContext GetInteractiveContext() const { return _context; }
    char GetFlag() const { return _flag; }
    void SetFlag(char flag) { _flag = flag; }

    static void SetCurrent(QRTPathElement& element); ///< tells with which path the application works
    static QRTPathElement* GetCurrent();             ///< null: there is none, or it has ended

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
