#pragma once

#include "basics/list.h"
#include "foundation/QRTModelIdentificator.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicAttributeSet.h"

class QRTBoundingElement;
class QRTDmuAccess;
class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTManipulator;
class QRTMappingOperator;
class QRTRender;
class QRTRepPath;
class QRTRepWeakRef;
struct QRTLeafContent;

class QRTGPIterator;

/// How deep a visit goes: 0 and up, or -1 for every rep.
using QRTVizSemanticLevel = std::int32_t;

/// A node of a 2D or 3D scene graph. It has any number of parents, lives from its constructor to `Destroy`, and tells
/// its parents when it changes. What has no word here does nothing or answers 0 in the base.
///
/// A scene belongs to one thread at a time: while windows show it, to theirs. Others may make parts and end them, as long
/// as no scene holds them.
class QRTRep : public QRTBaseUnknown
{
    QRTDeclareClass(QRTRep, QRTBaseUnknown)
    friend class QRTDmuAccess;
    friend class QRTRepWeakRef;

public:
    QRTRep();
    explicit QRTRep(QRTModelIdentificator& identificator, void* controller = nullptr);
    QRTRep(const QRTRep&);            ///< no parents, no weak reference, a counter of its own
    QRTRep& operator=(const QRTRep&); ///< these three stay as they are
    ~QRTRep() override;               ///< for reps that are members; all others end with Destroy
    static QRTRep* CreateRep();

    static void* operator new(std::size_t size) noexcept; ///< `new` answers null without memory, also for primitives
    static void* operator new(std::size_t size, void*, void*, int) noexcept;
    static void operator delete(void* block);
    static void operator delete(void* block, void*, void*, int);

    // Tree
    virtual void Empty();
    virtual void Destroy();
    virtual ::list<QRTRep>* GetChildren() const; ///< null: a leaf. An empty bag answers its empty list
    virtual ::list<QRTRep>* GetParents();        ///< never null; the rep keeps its parents in a list from then on
    virtual int GetNbParents() const;
    virtual QRTRep* GetRepParents(int i) const;        ///< null past the last
    virtual ::list<QRTRep>* GetParentListCopy() const; ///< the caller deletes it; null without parents
    virtual void AddParent(QRTRep& parent);
    virtual void RemoveParent(QRTRep& parent);
    virtual HRESULT AddChild(QRTRep& child);      ///< E_FAIL where there are no children
    virtual void RemoveChild(QRTRep& child);      ///< marks the bag
    virtual void RemoveChildren(QRTRep& child);   ///< without marking, for callers that end a series themselves
    virtual void ForgetChild(QRTRep& child);      ///< the child is ending: nothing is called on it any more
    virtual void ChildChanged(QRTRep& child);     ///< its bounds, show mode or place; calls SetInvalid
    virtual void ChildLookChanged(QRTRep& child); ///< hands it on, unless told already and not read since
    virtual void SortGraphicAttributeSet();       ///< of bags: puts children of a higher priority over the others

    // Look. Bodies and custom reps show the colours and lines of their parts, unless SetInheritanceMode lends them these
    virtual int IsHidden() const;
    virtual int IsInvalid() const;
    virtual void SetInvalid();
    virtual void SetTransparentMode(unsigned on);
    virtual void SetHighlightMode(int on, int recursive); ///< recursive: all below, at every place where these stand
    virtual void SetShowMode(int hidden, int);
    virtual void SetColor(unsigned index);
    virtual void SetColorRGBA(int red, int green, int blue, int alpha);
    virtual void SetLineType(unsigned type);
    virtual void SetThickness(unsigned index);
    virtual void SetFixedThickness(unsigned thickness);
    virtual void SetLowlightMode(unsigned on);
    virtual void SetPickMode(unsigned notPickable);
    virtual void SetShowFreeMode(unsigned on); ///< shown in both spaces; in none while it is hidden
    virtual void SetGraphicMaterial(QRTGraphicMaterial* material);
    virtual QRTGraphicMaterial* GetGraphicMaterial() const;
    virtual unsigned GetPLMRenderingStyle(unsigned viewMode) const;
    virtual void UpdateTextureCoordinates(QRTMappingOperator* mapping);
    void LayTexture(QRTMappingOperator& mapping); ///< the same, in turns with other threads: reps share mappings
    virtual void SetMaterialInheritance(int on);  ///< 0: the material isn't shown; 1: where none is above; 2: always
    virtual int GetMaterialInheritance() const;
    virtual void SetIsValidTC(int valid);
    virtual int GetIsValidTC() const; ///< 1

    // Paths: each adds the rep and answers 0
    virtual int BuildHightlightLook(QRTRepPath& path);
    virtual int BuildRepPath(QRTRepPath& path);

    // Visit. `inside`: an ancestor lies wholly inside the view
    virtual void Draw(QRTRender& render, int inside);
    virtual void DrawPath(QRTRender& render, int inside, QRTRepPath& path); ///< calls Draw
    virtual void DrawShading(QRTRender& render, int inside);                ///< what the rep itself holds
    virtual int IsOkToDraw(QRTRender& render, int inside);                  ///< 1
    /// False: only a visit tells what it draws. True: views draw the content, and DrawShading isn't called.
    virtual bool GetLeafContent(QRTLeafContent& content) const;
    virtual void ComputeBoundingElement(int space); ///< 1: of shown reps only

    // Model
    virtual QRTModelIdentificator* GetIdentificator() const;
    virtual void SetGeometricModelId(unsigned id);
    virtual unsigned GetGeometricModelId() const;
    virtual void SetNamingContext(int context);
    virtual int GetNamingContext() const;
    virtual void SetLayerNumber(int layer);
    virtual int GetLayerNumber() const; ///< -1: none
    virtual QRTGraphicPrimitive* GetGeomElement(int index);
    virtual int GetGeomIndex(const QRTGraphicPrimitive* primitive) const; ///< -1: not of this rep
    virtual void SetViewMode(int mode, int on, int flag);
    virtual int ViewMode(int mask, int* flag) const; ///< 0, and the flag stays as it was
    virtual void SetRepPickMode(int mode, int on);
    virtual int GetRepPickMode(int mask) const;
    virtual int IsA3DRep() const;
    virtual int IsAScissorRep() const;
    virtual float* GetScissorPolygon();
    virtual QRTBoundingElement* GetBoundingCube();
    virtual QRTRepWeakRef* GetRepWeakRef() const; ///< with a reference for the caller
    virtual std::size_t GetSizeInBytes() const;

    // Attributes and modes
    const QRTGraphicAttributeSet& GetGraphicAttributeSet() const { return _attributes; }
    void GetGraphicAttributeSet(QRTGraphicAttributeSet& attributes) const { attributes = _attributes; }
    void SetGraphicAttributeSet(const QRTGraphicAttributeSet& attributes);

    /// What the rep lends to all below it: kinds of QRTInheritance. They add up over several calls; 0 ends them all, and
    /// QRTInheritance::End(kind) that one.
    void SetInheritanceMode(unsigned mode);
    unsigned GetInheritanceMode() const; ///< bits 0 to 27
    void SetFiltered(unsigned on);
    int IsFiltered() const;
    void SetAsSprite(unsigned on);
    int IsASprite() const;
    void SetIn3DBackground(unsigned on);
    int IsIn3DBackground() const;

    void SetManipulator(QRTManipulator* manipulator);
    QRTManipulator* GetManipulator() const { return _manipulator; }
    QRTManipulator* GetManip() const { return _manipulator; }
    void SetNewId(QRTModelIdentificator& identificator);
    int GetRefNbr() const { return _ownCounter; } ///< below 1 while the rep ends
    QRTGPIterator GetGPIterator();
    void UnreferenceRepFromManager(int flag);

    static QRTVizSemanticLevel GetSemanticLevel(); ///< of all reps
    static void SetSemanticLevel(QRTVizSemanticLevel level);

protected:
    void UnreferenceWeakRef();
    void ReplaceInheritanceMode(unsigned kinds); ///< bits 0 to 27, as they are
    void LookChanged(); ///< after every change of attributes, modes or primitives: tells the parents

private:
    /// Inheritance bits in the lower 28 bits, one of them for each look that the rep forces on what hangs below it.
    struct Modes
    {
        std::uint32_t inheritance : 28 = 0;
        std::uint32_t in3DBackground : 1 = 1;
        std::uint32_t sprite : 1 = 0;
        std::uint32_t parentsInList : 1 = 0;
        std::uint32_t filtered : 1 = 0;
    };
    union Parents // one pointer for the many reps that have a single parent
    {
        QRTRep* one = nullptr;
        ::list<QRTRep>* several;
    };

    void LeaveParents();
    void ForgetManipulatorAndManager(int flag);

    QRTGraphicAttributeSet _attributes;
    Modes _modes;
    std::int32_t _ownCounter = 1;
    QRTModelIdentificator _identificator;
    QRTManipulator* _manipulator = nullptr;
    Parents _parents;
    mutable QRTRepWeakRef* _weakReference = nullptr; // not counted: it clears this pointer when it ends
};

/// The primitives of a rep, by GetGeomElement from 0 on.
class QRTGPIterator
{
public:
    explicit QRTGPIterator(QRTRep& rep) : _rep(&rep) {}
    void First() { _next = 0; }
    int HasMoreElements();
    QRTGraphicPrimitive* Next(); ///< null at the end

private:
    QRTRep* _rep;
    int _next = 0;
};
