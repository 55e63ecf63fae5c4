#pragma once

#include "system/QRTResult.h"

/// Gets the description of a filter, as a tree of named sections. Applications that show, record or compare filters derive a class
/// from it.
class QRTVisPublisher
{
public:
    virtual ~QRTVisPublisher() = default;

    /// Answer a failure to leave out the section and all inside of it.
    virtual HRESULT OpenSection(const char* name) = 0;
    virtual HRESULT CloseSection(const char* name) = 0;
    virtual HRESULT PublishData(const char* name, const void* data, int size) = 0;
    virtual HRESULT PublishText(const char* name, const char* text) = 0; ///< the filters of the library have no texts
    virtual HRESULT PublishInt(const char* name, int value) = 0;
    virtual HRESULT PublishObject(const char* name, const void* object) = 0;

protected:
    static int IsEqual(const char* a, const char* b); ///< 1: both texts are equal, and not empty
};
