#pragma once

#include "foundation/RepChain.h"
#include "foundation/SharedValue.h"
#include "foundation/SubElements.h"

#include <cstddef>
#include <cstdint>

class QRTRep;
class QRTViewpoint;

/// What the user is doing with the content of a path; the library only keeps it.
enum QRTInteractiveContext : std::int32_t { QRTInteractiveContextDefault = 2 };

/// The way from the scene down to one of its parts: first the scene, then each group, at last the part. So it tells which of
/// several places of a part is meant. Reps that have ended since are null in it. A path that is shared ends with its last
/// `Release`.
class QRTRepPath
{
public:
    explicit QRTRepPath(QRTViewpoint* viewpoint = nullptr);
    QRTRepPath(const QRTRepPath& other);            ///< one reference, face depth 0, not as in the scene
    QRTRepPath& operator=(const QRTRepPath& other); ///< manipulated place, context, mesh and face depth stay
    virtual ~QRTRepPath();

    static void* operator new(std::size_t size);
    static void* operator new(std::size_t size, void*, void*, int);
    static void operator delete(void* block);
    static void operator delete(void* block, void*, void*, int);

    int AddRef() { return ++_references; }
    int Release(); ///< the last call deletes the path
    int GetRefNbr() const { return _references; }

    void AddRep(const QRTRep& rep, int again = 0); ///< at the end of the way; 1 lets a rep be there twice
    void RemoveRep(const QRTRep& rep);
    void Empty(); ///< takes all reps out
    int Size() const { return _reps.Size(); }
    QRTRep* operator[](int i) const; ///< null: the way is shorter, or the rep has ended

    const QRTInternal::RepChain& GetReps() const { return _reps; } ///< for who looks whether they changed

    // The cursor
    virtual void InitToTopRep();
    virtual void InitToLeafRep();
    QRTRep* NextChildRep() { return NextElement(); }
    QRTRep* NextFatherRep() { return NextElement(); }
    QRTRep* GetCurrentRep() const { return (*this)[_cursor]; }
    int GetCursorPosition() const { return _cursor; }

    void SetManipulatedRep() { _common.Set(&Common::manipulated, GetCursorPosition()); }
    QRTRep* GetManipulatedRep() const { return (*this)[_common->manipulated]; }

    int IsValid() const;             ///< 1: none of its reps has ended
    int Contains(QRTRepPath& other); ///< moves both cursors and notes the last rep compared as the manipulated one

    QRTViewpoint* GetViewpoint() const { return _common->viewpoint; }
    void SetViewpoint(QRTViewpoint* viewpoint) { _common.Set(&Common::viewpoint, viewpoint); }
    int GetFurtive() const { return _common->furtive; }
    void SetFurtive(int furtive) { _common.Set(&Common::furtive, furtive); }
    QRTInteractiveContext GetInteractiveContext() const { return _common->interactiveContext; }
    void SetInteractiveContext(QRTInteractiveContext context) { _common.Set(&Common::interactiveContext, context); }
    int IsMesh() const { return _common->mesh; }
    void SetMesh(int mesh) { _common.Set(&Common::mesh, mesh); }
    int GetPSOFaceZ() const { return _common->faceDepth; }
    void SetPSOFaceZ(int depth) { _common.Set(&Common::faceDepth, depth); } ///< 1 fills faces, 0 shows them as wires
    int IsAsInScene() const { return _common->asInScene; }
    void SetAsInScene(int on) { _common.Set(&Common::asInScene, on); } ///< 1 draws the last rep as the scene does

    // The faces and edges of the last rep that are meant, by their numbers. The list has pointers to these: `*list[i]` is a number.
    // Where it is empty, the whole rep is meant
    const QRTList<int>& GetSubElementList() const { return _subElements.Get(); }
    int HasSubElement() const { return _subElements.Get().Size(); }                    ///< how many there are
    void SetSubElementList(const QRTList<int>& indices) { _subElements.Set(indices); } ///< copies the values

protected:
    QRTRep* NextElement();
    void RemoveRepAt(int place) { _reps.RemoveAt(place); } ///< the rep there may have ended; outside: nothing
    void SetReps(const QRTInternal::RepChain& reps) { _reps = reps; }

private:
    bool SharesSubElement(const QRTRepPath& other) const;

    /// Of most paths that are made together.
    struct Common
    {
        QRTViewpoint* viewpoint = nullptr;
        std::int32_t manipulated = 0, furtive = 0, mesh = 0, faceDepth = 0, asInScene = 0;
        QRTInteractiveContext interactiveContext = QRTInteractiveContextDefault;
    };

    std::int32_t _references = 1;
    std::int32_t _cursor : 31 = 0;
    std::uint32_t _stepsUp : 1 = 0; // the cursor, from the leaf to the top
    QRTInternal::RepChain _reps;
    QRTInternal::SubElements _subElements;
    QRTInternal::SharedValue<Common> _common;
};
