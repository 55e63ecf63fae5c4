/*
 * Tells the packer, once GetPacker has made one, of added and changed children, and then lets the
 * base class handle the same news.
 */
#include "reps3d/QRT3DBagRep.h"

#include "foundation/BagOfReps.h"
#include "reps3d/QRTLeafPacker.h"

template class QRTBagOfReps<QRT3DRep, QRT4x4Matrix>;

QRT3DBagRep* QRT3DBagRep::CreateRep()
{
    return new QRT3DBagRep;
}

QRT3DBagRep& QRT3DBagRep::operator=(const QRT3DBagRep& other)
{
    QRTBagOfReps::operator=(other);
    return *this;
}

QRT3DBagRep::~QRT3DBagRep()
{
    // Null if nobody asked for the packer, which delete accepts.
    delete _packer;
}

// --- The block of leaves ---------------------------------------------------------------------------------------------

QRTLeafPacker& QRT3DBagRep::GetPacker() const
{
    if (!_packer)
        _packer = new QRTLeafPacker;
    return *_packer;
}

/// Of a bag below, only who reads through it knows what it holds.
bool QRT3DBagRep::IsInBlock(const QRTRep& child) const
{
    // Only a bag of exactly this class is asked whether its looks are read. A derived one with its
    // own meta object counts like any other rep, by having no children.
    return child.GetMetaObject() == MetaObject() ? static_cast<const QRT3DBagRep&>(child).AreLooksRead()
                                                 : !child.GetChildren();
}

void QRT3DBagRep::ChildChanged(QRTRep& child)
{
    if (_packer && (child.GetMetaObject() == MetaObject() || !child.GetChildren())) // also when its look changed before
        _packer->Note(child, false);
    QRTBagOfReps::ChildChanged(child);
}

void QRT3DBagRep::ChildLookChanged(QRTRep& child)
{
    if (child.GetMetaObject() == MetaObject()) // also this one, when children came or went
        if (auto& bag = static_cast<QRT3DBagRep&>(child); !bag.IsPassingOn())
            bag.NoteOwnChange();
    // Here the bag itself is reported, so there is no single child to note.
    if (_packer && &child == this)
        _packer->Forget();
    else if (_packer && IsInBlock(child))
        _packer->Note(child, true);
    QRTBagOfReps::ChildLookChanged(child);
}

void QRT3DBagRep::ChildAdded(QRTRep& child)
{
    if (_packer)
        _packer->NoteNew(child);
    QRTBagOfReps::ChildAdded(child);
}

int QRT3DBagRep::IsUVMeshToCompute()
{
    // The first answer other than 0 ends the search and is passed on as it is. An empty bag gives
    // 0.
    for (QRTRep* child : *GetChildren())
        if (const int answer = static_cast<QRT3DRep*>(child)->IsUVMeshToCompute())
            return answer;
    return 0;
}
