#pragma once

#include "system/QRTResult.h"

#include <atomic>
#include <string>

enum ENUMTypeOfClass { QRTOrdinaryClass = 1, QRTCodeExtensionClass = 3 };

/// One record for each class, found by name and alive for the whole process: the library's only type queries.
class QRTMetaClass
{
public:
    QRTMetaClass(const char* name, ENUMTypeOfClass kind, QRTMetaClass* base, const char* extendedClass);
    QRTMetaClass(const QRTMetaClass&) = delete;
    QRTMetaClass& operator=(const QRTMetaClass&) = delete;

    const QRTGUID& GetId() const { return *_id.load(std::memory_order_acquire); }
    const char* GetName() const { return _name.c_str(); } ///< the registry's own copy: the same pointer for ever
    QRTMetaClass* GetBase() const { return _base; }       ///< null for a root class
    ENUMTypeOfClass GetKind() const { return _kind; }
    const char* GetExtendedClass() const { return _extendedClass.c_str(); } ///< "QRTNull" except for code extensions

    int IsAKindOf(const char* name) const; ///< 1: this class or a registered base of it
    int IsAKindOf(const QRTMetaClass* other) const;
    int IsAKindOf(const QRTGUID& id) const;

    void SetId(const QRTGUID& id); ///< an interface's own identifier, from the dictionary

private:
    const std::string _name, _extendedClass;
    QRTMetaClass* const _base;
    const ENUMTypeOfClass _kind;
    const QRTGUID _idFromName; // equal in every process
    std::atomic<const QRTGUID*> _id;
};

/// The first call for a name registers it, every later one returns the same record.
QRTMetaClass* fct_RetrieveMetaObject(const char* name, ENUMTypeOfClass kind, QRTMetaClass* base,
                                     const char* extendedClass, const char* framework, std::size_t size);
QRTMetaClass* QueryMetaObject(const char* name); ///< null: nobody registered it

/// A notification class that only carries a name; answers the registry's copy of the name.
const char* QRTRegisterEvent(const char* name);

struct QRTNoBase
{
    static QRTMetaClass* MetaObject() { return nullptr; }
};

// Whether a class overrides these depends on its base: no compiler shall ask for the word.
#ifdef __clang__
#define QRTDeclareClassQuietly                                                                                         \
    _Pragma("clang diagnostic push") _Pragma("clang diagnostic ignored \"-Winconsistent-missing-override\"")
#define QRTDeclareClassEnd _Pragma("clang diagnostic pop")
#else
#define QRTDeclareClassQuietly
#define QRTDeclareClassEnd
#endif

// Base is the registered base, which need not be the C++ one; root classes say QRTNoBase.
// The macro hides other forms of IsAKindOf in a base: such classes add a using line.
#define QRTDeclareClassAs(Class, Name, Base)                                                                           \
public:                                                                                                                \
    QRTDeclareClassQuietly static QRTMetaClass* MetaObject()                                                           \
    {                                                                                                                  \
        static QRTMetaClass* const meta =                                                                              \
            fct_RetrieveMetaObject(Name, QRTOrdinaryClass, Base::MetaObject(), "QRTNull", "Kestrova", sizeof(Class));  \
        return meta;                                                                                                   \
    }                                                                                                                  \
    static const QRTGUID& ClassId()                                                                                    \
    {                                                                                                                  \
        return MetaObject()->GetId();                                                                                  \
    }                                                                                                                  \
    static const char* ClassName()                                                                                     \
    {                                                                                                                  \
        return MetaObject()->GetName();                                                                                \
    }                                                                                                                  \
    static Class* CreateItself()                                                                                       \
    {                                                                                                                  \
        return nullptr;                                                                                                \
    }                                                                                                                  \
    virtual QRTMetaClass* GetMetaObject() const                                                                        \
    {                                                                                                                  \
        return MetaObject();                                                                                           \
    }                                                                                                                  \
    virtual const char* IsA() const                                                                                    \
    {                                                                                                                  \
        return ClassName();                                                                                            \
    }                                                                                                                  \
    virtual int IsAKindOf(const char* name) const                                                                      \
    {                                                                                                                  \
        return MetaObject()->IsAKindOf(name);                                                                          \
    }                                                                                                                  \
    virtual int IsAKindOf(const QRTMetaClass* other) const                                                             \
    {                                                                                                                  \
        return MetaObject()->IsAKindOf(other);                                                                         \
    }                                                                                                                  \
    QRTDeclareClassEnd

#define QRTDeclareClass(Class, Base) QRTDeclareClassAs(Class, #Class, Base)

#define QRTDeclareEvent(Class, EVENT)                                                                                  \
    static const char* EVENT()                                                                                         \
    {                                                                                                                  \
        static const char* const name = QRTRegisterEvent(#Class #EVENT "Evt");                                         \
        return name;                                                                                                   \
    }
