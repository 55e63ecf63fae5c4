#pragma once

#include "system/QRTResult.h"

/// An application that wants to show, record or compare filters lets them describe themselves to one of these, as a tree
/// of named sections.
class QRTVisPublisher
{
public:
    virtual ~QRTVisPublisher() = default;

    virtual HRESULT OpenSection(const char* name) = 0; ///< a failure refuses the section and all inside it
    virtual HRESULT CloseSection(const char* name) = 0;
    virtual HRESULT PublishData(const char* name, const void* data, int size) = 0;
    virtual HRESULT PublishText(const char* name, const char* text) = 0; ///< no filter of the library has any
    virtual HRESULT PublishInt(const char* name, int value) = 0;
    virtual HRESULT PublishObject(const char* name, const void* object) = 0;

protected:
    static int IsEqual(const char* a, const char* b); ///< 1: the same text, and some
};
