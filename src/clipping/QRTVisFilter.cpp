/*
 * Counts the references to a filter and hands its drawing, publishing and streaming on to a letter
 * that can be swapped. SetLetter does the swap, and a stack that holds the former letter keeps
 * that one alive by its own reference. Until a letter is set, Push, Pop and Update do nothing,
 * while Publish and Stream answer E_FAIL. Weak references may outlive the filter and give null
 * after its destructor has run.
 */
#include "clipping/QRTVisFilter.h"

#include "clipping/FilterChanges.h"
#include "clipping/QRTVisBeforeDrawData.h"
#include "clipping/l_QRTVisFilter.h"

// RepViewMode is 8, so the first number handed out is 9, past the built-in kinds.
constinit std::atomic<unsigned> QRTVisFilter::_sVisFilterTypeCurrentID = RepViewMode + 1;

QRTVisFilter::~QRTVisFilter()
{
    if (_updateData)
        _updateData->Release();
    if (_weakReference) {
        _weakReference->KillRef();
        _weakReference->Release();
    }
}

unsigned QRTVisFilter::Release()
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

int QRTVisFilter::IsATypeOfFilter(unsigned type) const
{
    return type == Any;
}

unsigned QRTVisFilter::GetNewFilterID()
{
    return _sVisFilterTypeCurrentID++;
}

void QRTVisFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (_letter)
        _letter->Push(render, stack);
}

void QRTVisFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (_letter)
        _letter->Pop(render, stack);
}

void QRTVisFilter::Update()
{
    if (_letter)
        _letter->Update();
}

HRESULT QRTVisFilter::Publish(QRTVisPublisher& publisher)
{
    if (!_letter)
        return E_FAIL;
    _letter->Publish(publisher);
    return S_OK;
}

HRESULT QRTVisFilter::Stream(QRTStreamer& streamer, int withTag)
{
    return _letter && _letter->IsStreamed() ? _letter->Stream(streamer, withTag) : E_FAIL;
}

void QRTVisFilter::UnStream(QRTStreamer& streamer)
{
    if (_letter)
        _letter->UnStream(streamer);
}

void QRTVisFilter::DesactivateStreaming()
{
    if (_letter)
        _letter->DesactivateStreaming();
}

QRTVisFilterWeakRef* QRTVisFilter::GetWeakRef()
{
    if (!_weakReference)
        _weakReference = QRTVisFilterWeakRef::Create(this);
    // Create's own reference stays with the filter until its destructor; this one is for the
    // caller, so the first call leaves a count of 2.
    _weakReference->AddRef();
    return _weakReference;
}

unsigned QRTVisFilterWeakRef::Release()
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

QRTVisBeforeDrawData* QRTVisFilter::GiveUpdateData()
{
    if (_updateData)
        _updateData->AddRef();
    return _updateData;
}

void QRTVisFilter::ActivateAutomaticUpdate()
{
    // Built on a weak reference, so that the data doesn't keep alive the filter that owns it.
    if (!_updateData)
        _updateData = new QRTVisFilterBeforeDrawData(GetWeakRef());
}

/// A filter that isn't to be kept stays so when it changes. A new one is in no scene yet: views make some for each frame.
void QRTVisFilter::SetLetter(l_QRTVisFilter* letter)
{
    const bool isNew = !_letter;
    if (letter && _letter && !_letter->IsStreamed())
        letter->DesactivateStreaming();
    _letter = QRTRef<l_QRTVisFilter>(letter);
    if (!isNew)
        ++QRTInternal::filterChanges;
}
