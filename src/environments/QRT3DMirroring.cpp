/*
 * Changes of the scene only set a flag, and the next GenerateLetter acts on it by making a new
 * letter.
 */
#include "environments/QRT3DMirroring.h"

#include "viewpoints/QRT3DViewpoint.h"

QRT3DMirroring::QRT3DMirroring(QRT3DBagRep& scene)
{
    AddChild(scene);
}

QRT3DMirroring* QRT3DMirroring::Create(QRT3DViewpoint* viewpoint)
{
    return viewpoint ? new QRT3DMirroring(viewpoint->GetBag()) : nullptr;
}

void QRT3DMirroring::SetInvalid()
{
    // In fast mode nothing is marked while there is no letter, since GenerateLetter makes one then
    // anyway.
    _isChanged |= !_isFast || (_letter && _letter->IsThereAdvancedEffect());
}

void QRT3DMirroring::ChildChanged(QRTRep& child)
{
    QRT3DBagRep::ChildChanged(child);
    SetInvalid();
}

void QRT3DMirroring::Destroy()
{
    // The scene is taken out first, so the base class no longer finds it.
    Empty();
    QRT3DBagRep::Destroy();
}

l_QRT3DMirroring* QRT3DMirroring::GenerateLetter()
{
    if (_letter && (_isChanged || _letter->IsInvalid()))
        _letter = nullptr;
    _isChanged = false;
    if (!_letter) {
        _letter = QRTRef<l_QRT3DMirroring>::Take(l_QRT3DMirroring::Create());
        _letter->SetFastUpdateMode(_isFast);
    }
    return _letter.Get();
}
