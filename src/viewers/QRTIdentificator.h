#pragma once

#include "system/QRTBaseUnknown.h"

/// Names an object of the application's model, by a number, an object or an address.
class QRTIdentificator : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIdentificator, QRTBaseUnknown)
public:
    virtual std::int64_t GetIntId() const = 0;
    virtual QRTBaseUnknown* GetId() const = 0;
    virtual void* GetVoidId() const = 0;
    virtual void SetModelId(QRTBaseUnknown* id) = 0;
    virtual void SetModelId(void* id) = 0;
    virtual void SetModelId(std::int64_t id) = 0;
};

/// Names an object of the application's model by a number.
class QRTIntIdentificator : public QRTIdentificator
{
    QRTDeclareClass(QRTIntIdentificator, QRTIdentificator)
public:
    explicit QRTIntIdentificator(std::int64_t id = 0) : _id(id) {}

    std::int64_t GetIntId() const override { return _id; }
    QRTBaseUnknown* GetId() const override { return nullptr; }
    void* GetVoidId() const override { return nullptr; }
    void SetModelId(QRTBaseUnknown*) override {}
    void SetModelId(void*) override {}
    void SetModelId(std::int64_t id) override { _id = id; }

private:
    std::int64_t _id;
};

/// Names an object of the application's model by an address.
class QRTVoidIdentificator : public QRTIdentificator
{
    QRTDeclareClass(QRTVoidIdentificator, QRTIdentificator)
public:
    explicit QRTVoidIdentificator(void* id = nullptr) : _id(id) {}

    std::int64_t GetIntId() const override { return 0; }
    QRTBaseUnknown* GetId() const override { return nullptr; }
    void* GetVoidId() const override { return _id; }
    void SetModelId(QRTBaseUnknown*) override {}
    void SetModelId(void* id) override { _id = id; }
    void SetModelId(std::int64_t) override {}

private:
    void* _id;
};
