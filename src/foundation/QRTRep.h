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

/// How deep a visit goes down the scene: 0 and more levels, or -1 for all.
using QRTVizSemanticLevel = std::int32_t;

/// A part or group of a 2D or 3D scene. It may hang in any number of groups, its parents, and tells them when it
/// changes. It lives until `Destroy`. Functions without a comment do nothing here, or answer 0: derived classes do more.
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
    QRTRep(const QRTRep&);            ///< the copy hangs in no group
    QRTRep& operator=(const QRTRep&); ///< this one stays in its groups
    ~QRTRep() override;               ///< don't delete a rep: Destroy ends it
    static QRTRep* CreateRep();

    static void* operator new(std::size_t size);
    static void* operator new(std::size_t size, void*, void*, int);
    static void operator delete(void* block);
    static void operator delete(void* block, void*, void*, int);

    // Tree
    virtual void Empty(); ///< a group lets its children go; they live on
    /// Ends the rep, which leaves all its groups and views. A group ends what hangs in it alone, too.
    virtual void Destroy();
    virtual QRTList<QRTRep>* GetChildren() const; ///< null where it is no group
    virtual QRTList<QRTRep>* GetParents();        ///< never null
    virtual int GetNbParents() const;
    virtual QRTRep* GetRepParents(int i) const;         ///< null after the last parent
    virtual QRTList<QRTRep>* GetParentListCopy() const; ///< you delete the list; null without parents
    virtual void AddParent(QRTRep& parent);
    virtual void RemoveParent(QRTRep& parent);
    virtual HRESULT AddChild(QRTRep& child);      ///< E_FAIL where this is no group
    virtual void RemoveChild(QRTRep& child);      ///< the child lives on
    virtual void RemoveChildren(QRTRep& child);   ///< quick for many; call SetInvalid after the last one
    virtual void ForgetChild(QRTRep& child);      ///< a child that ends calls this
    virtual void ChildChanged(QRTRep& child);     ///< a child that moves, grows, or is hidden calls this
    virtual void ChildLookChanged(QRTRep& child); ///< a child whose look changes calls this
    virtual void SortGraphicAttributeSet(); ///< orders children by their looks: QRTGraphicAttributeSet.h tells how

    // Look. Bodies and custom reps show the colours and lines of their parts, unless SetInheritanceMode lends them these
    virtual int IsHidden() const;
    virtual int IsInvalid() const;
    virtual void SetInvalid();
    virtual void SetTransparentMode(unsigned on);
    virtual void SetHighlightMode(int on, int recursive); ///< recursive: also all below, wherever else that stands
    virtual void SetShowMode(int hidden, int);
    virtual void SetColor(unsigned index);
    virtual void SetColorRGBA(int red, int green, int blue, int alpha);
    virtual void SetLineType(unsigned type);
    virtual void SetThickness(unsigned index);
    virtual void SetFixedThickness(unsigned thickness);
    virtual void SetLowlightMode(unsigned on);
    virtual void SetPickMode(unsigned notPickable);
    virtual void SetShowFreeMode(unsigned on); ///< 1: it shows among hidden parts too, unless it is hidden itself
    virtual void SetGraphicMaterial(QRTGraphicMaterial* material);
    virtual QRTGraphicMaterial* GetGraphicMaterial() const;
    virtual unsigned GetPLMRenderingStyle(unsigned viewMode) const;
    virtual void UpdateTextureCoordinates(QRTMappingOperator* mapping);
    void LayTexture(QRTMappingOperator& mapping); ///< the same, in turns with other threads: reps share mappings
    virtual void SetMaterialInheritance(int on);  ///< 1 shows the material, unless a group has one; 2 always; 0 never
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
    virtual int GetLayerNumber() const; ///< -1: it is on no layer
    virtual QRTGraphicPrimitive* GetGeomElement(int index);
    virtual int GetGeomIndex(const QRTGraphicPrimitive* primitive) const; ///< -1: it isn't here
    virtual void SetViewMode(int mode, int on, int flag);
    virtual int ViewMode(int mask, int* flag) const; ///< 0, and the flag stays as it was
    virtual void SetRepPickMode(int mode, int on);
    virtual int GetRepPickMode(int mask) const;
    virtual int IsA3DRep() const;
    virtual int IsAScissorRep() const;
    virtual float* GetScissorPolygon();
    virtual QRTBoundingElement* GetBoundingCube();
    virtual QRTRepWeakRef* GetRepWeakRef() const; ///< release it after use
    virtual std::size_t GetSizeInBytes() const;

    // Attributes and modes
    const QRTGraphicAttributeSet& GetGraphicAttributeSet() const { return _attributes; }
    void GetGraphicAttributeSet(QRTGraphicAttributeSet& attributes) const { attributes = _attributes; }
    void SetGraphicAttributeSet(const QRTGraphicAttributeSet& attributes);

    /// Which of its looks, such as its colour, all below it take over: kinds of QRTInheritance.
    /// Several calls add up. 0 ends all kinds, and QRTInheritance::End(kind) ends one.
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
    int GetRefNbr() const { return _ownCounter; } ///< 0 or less while the rep ends
    QRTGPIterator GetGPIterator();
    void UnreferenceRepFromManager(int flag);

    static QRTVizSemanticLevel GetSemanticLevel(); ///< of all reps
    static void SetSemanticLevel(QRTVizSemanticLevel level);

protected:
    void UnreferenceWeakRef();
    void ReplaceInheritanceMode(unsigned kinds); ///< bits 0 to 27, as they are
    void LookChanged(); ///< after every change of attributes, modes or primitives: tells the parents

    // See QRTBagOfReps::SetLeafCount
    std::uint32_t GetLeafCount() const { return _isLeafCountOld ? 0 : _leafCount; } ///< 0: nobody counted

    mutable std::uint32_t _leafCount : 31 = 0, _isLeafCountOld : 1 = 0;

private:
    friend class QRTLeafPacker;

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
        QRTList<QRTRep>* several;
    };

    void LeaveParents();
    void ForgetManipulatorAndManager(int flag);

    Parents _parents; // what changes read on their way up lies together
    QRTGraphicAttributeSet _attributes;
    Modes _modes;
    std::int32_t _ownCounter = 1;
    QRTModelIdentificator _identificator;
    QRTManipulator* _manipulator = nullptr;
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
