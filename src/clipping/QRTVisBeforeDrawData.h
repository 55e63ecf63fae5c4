#pragma once

#include "basics/list.h"

#include <atomic>

class QRTVisFilterWeakRef;

/// Something to do once before the next frame.
class QRTVisBeforeDrawData
{
public:
    unsigned AddRef() { return ++_references; }
    unsigned Release()
    {
        const unsigned count = --_references;
        if (count == 0)
            delete this;
        return count;
    }
    virtual void Update() = 0;

protected:
    virtual ~QRTVisBeforeDrawData() = default;

private:
    std::atomic<unsigned> _references = 1;
};

/// Brings a filter up to date, if it still lives.
class QRTVisFilterBeforeDrawData : public QRTVisBeforeDrawData
{
public:
    explicit QRTVisFilterBeforeDrawData(QRTVisFilterWeakRef* filter) : _filter(filter) {} ///< takes the reference over
    void Update() override;

protected:
    ~QRTVisFilterBeforeDrawData() override;

private:
    QRTVisFilterWeakRef* _filter;
};

// The list of what is to be done before the next frame. It exists while it has users, and may be filled from any thread.
using QRTVisBeforeDrawList = QRTList<QRTVisBeforeDrawData>;

void QRTVisAcquireBeforeDrawList();
void QRTVisReleaseBeforeDrawList();
QRTVisBeforeDrawList* QRTVisGetBeforeDrawList(); ///< null: nobody uses it
/// Ignores null, and what is on the list already.
void QRTVisRegisterBeforeDrawData(QRTVisBeforeDrawList* list, QRTVisBeforeDrawData* data);
void QRTVisClearBeforeDrawList(QRTVisBeforeDrawList* list);
/// Does everything on the list. What is added meanwhile waits for the next call.
void QRTVisFlushBeforeDrawList(QRTVisBeforeDrawList* list);
