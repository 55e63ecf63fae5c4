/*
 * Makes and ends contexts and keeps account of which one is current on each thread. New contexts
 * come from the factory, get a character font unless a partner has one, and enter _contexts
 * through Keep. SetCurrentContext and UnsetCurrentContext are called in pairs and may be nested
 * for the same context; the last unset makes the null context current. The info, shared and null
 * contexts are made when first needed and stay out of _contexts.
 */
#include "support/QRTVisuContextManager.h"

#include "command/QRTRecord.h"
#include "support/QRTDriver.h"
#include "support/QRTVisuContext.h"
#include "support/QRTVisuContextFactory.h"
#include "support/QRTVisuTexture.h"
#include "system/QRTTrace.h"

#include <algorithm>
#include <utility>

static const QRTTrace& GetTrace()
{
    static const QRTTrace& trace = *new QRTTrace("VisuContext", "Visu contexts management");
    return trace;
}

// The driver may give no factory; the methods that make contexts then return null.
QRTVisuContextManager::QRTVisuContextManager() : _factory(DriverCreateVisuContextFactory())
{
    GetTrace().Print("QRTVisuContextManager created\n");
}

QRTVisuContextManager::~QRTVisuContextManager()
{
    DestroyContext(_info);
    End(_pixmapShared);
    End(_shared);
    // Last, because ending the others goes through MakeCurrentNull, which needs it.
    delete _null;
}

void QRTVisuContextManager::End(QRTVisuContext*& context)
{
    if (!context)
        return;
    DestroyContextSensitiveData(context);
    delete context;
    context = nullptr;
}

void QRTVisuContextManager::Init()
{
    if (!_factory)
        return;
    // This also makes the factory's hidden window, whose device CreateSharedContext uses later.
    SetInfoVisuContext();
    _factory->GetSpecialExtention();
    UnsetInfoVisuContext();
}

// ---- making and ending

QRTVisuContext* QRTVisuContextManager::Keep(QRTVisuContext* context)
{
    CreateCharacterFont(context);
    if (!context)
        return nullptr;
    GetTrace().Print("\nQRTVisuContextManager : context %p created (device : %p)\n", static_cast<void*>(context),
                     static_cast<void*>(context->GetDevice()));
    // Locked only now, since CreateCharacterFont takes the same mutex on its way.
    const std::lock_guard lock(_mutex);
    _contexts.Append(context);
    return context;
}

QRTVisuContext* QRTVisuContextManager::CreateContext(QRTNativeDevice* device, short shared)
{
    if (!_factory)
        return nullptr;
    if (shared && !_shared) {
        _shared = _factory->CreateSharedContext();
        // The shared context gets its font before it has partners, so they find it there and build
        // none of their own.
        CreateCharacterFont(_shared);
    }
    return Keep(_factory->CreateContext(shared ? _shared : nullptr, device));
}

QRTVisuContext* QRTVisuContextManager::CreateOffScreenContext(QRTNativeDevice* device, short mode, short shared,
                                                              int width, int height, short flag)
{
    if (!_factory)
        return nullptr;
    // Modes 0 and 1 are pixel buffers, which share with _shared; from 2 on they are pixmaps, which
    // share with _pixmapShared, itself a pixmap of one pixel.
    constexpr short FirstPixmapMode = 2, SharedPixmapMode = 3;
    const bool isPixelBuffer = mode < FirstPixmapMode;
    if (shared && isPixelBuffer && QRTVisuContextFactory::GetPBufferPossibleFlag()) {
        if (!_shared) {
            _shared = _factory->CreateSharedContext();
            CreateCharacterFont(_shared);
        }
    } else if (shared && !_pixmapShared) {
        _pixmapShared = _factory->CreateOffScreenContext(nullptr, device, SharedPixmapMode, 1, 1, 1);
        CreateCharacterFont(_pixmapShared);
    }
    QRTVisuContext* const partner = !shared ? nullptr : isPixelBuffer ? _shared : _pixmapShared;
    return Keep(_factory->CreateOffScreenContext(partner, device, mode, width, height, flag));
}

QRTVisuContext* QRTVisuContextManager::CreateNullContext()
{
    // It bypasses Keep, so it gets no font and is never chosen to work for the shared context.
    return _factory ? _factory->CreateContext(nullptr, nullptr) : nullptr;
}

QRTVisuTexture* QRTVisuContextManager::CreateVisuTexture(int width, int height, QRTTextureFormat format)
{
    return _factory ? _factory->CreateVisuTexture(width, height, format) : nullptr;
}

/// The shared context stands on a hidden window; another one does its work where there is one.
QRTVisuContext* QRTVisuContextManager::GetContextToWorkWith(QRTVisuContext* context) const
{
    const std::lock_guard lock(_mutex);
    return context == _shared && !_contexts.IsEmpty() ? _contexts[0] : context;
}

void QRTVisuContextManager::CreateCharacterFont(QRTVisuContext* context)
{
    // A partner's font counts as well, as GetCharacterFont looks there.
    if (!context || context->GetCharacterFont())
        return;
    QRTVisuContext* const current = GetContextToWorkWith(context);
    SetCurrentContext(current);
    context->BuildCharacterFont();
    UnsetCurrentContext(current);
}

void QRTVisuContextManager::DestroyContextSensitiveData(QRTVisuContext* context)
{
    QRTVisuContext* const current = GetContextToWorkWith(context);
    SetCurrentContext(current);
    if (context)
        context->ReleaseSensitiveData();
    UnsetCurrentContext(current);
}

void QRTVisuContextManager::DestroyContext(QRTVisuContext* context)
{
    if (!context)
        return;
    // The order matters: the data is released while a context is current, then the context leaves
    // the list, the thread and the members, and only then is it deleted.
    DestroyContextSensitiveData(context);
    {
        const std::lock_guard lock(_mutex);
        _contexts.RemoveItem(context);
    }
    // An outer SetCurrentContext on this thread can have left it current even after the release
    // above.
    if (GetCurrentContext() == context)
        MakeCurrentNull();
    // Callers may pass one of these three. A cleared pointer lets the next request make a new one.
    for (QRTVisuContext** const kept : {&_info, &_shared, &_pixmapShared})
        if (*kept == context)
            *kept = nullptr;
    GetTrace().Print("QRTVisuContextManager : context %p destroyed (device : %p)\n\n", static_cast<void*>(context),
                     static_cast<void*>(context->GetDevice()));
    delete context;
}

// ---- which one is current

QRTVisuContextManager::Use* QRTVisuContextManager::FindUse()
{
    return const_cast<Use*>(std::as_const(*this).FindUse());
}

const QRTVisuContextManager::Use* QRTVisuContextManager::FindUse() const
{
    const std::lock_guard lock(_mutex);
    const auto found = std::ranges::find(_uses, std::this_thread::get_id(), &Use::thread);
    // Each Use has its own allocation, so the pointer stays good after the lock is gone, even if
    // another thread's entry makes the vector grow. A thread changes only its own Use.
    return found == _uses.end() ? nullptr : found->get();
}

static void SetAutoFlush(QRTVisuContext* context, bool on)
{
    if (context && context->GetStateMachine())
        context->GetStateMachine()->SetAutoFlushFlag(on);
}

// Returns 1 if the context changed, 0 if it was current already or is null. Set A, set A, unset A,
// unset A returns 1, 0, 0, 1, with counts of 1, 2, 1, 0.
short QRTVisuContextManager::SetCurrentContext(QRTVisuContext* context)
{
    if (!context) {
        GetTrace().Print("SetCurrentContext called with a NULL QRTVisuContext\n");
        MakeCurrentNull();
        return 0;
    }
    Use* use = FindUse();
    // Only the thread itself adds its entry, so none can appear between the search and the lock.
    if (!use) {
        const std::lock_guard lock(_mutex);
        use = _uses.emplace_back(std::make_unique<Use>()).get();
        use->thread = std::this_thread::get_id();
    }
    if (use->context == context) {
        ++use->count;
        return 0;
    }
    // The former context and its count are forgotten: after setting B over A, unsetting B leaves
    // nothing current, not A. Auto flush goes off before a context is left and on only once the
    // new one is current.
    SetAutoFlush(use->context, false);
    use->context = context;
    use->count = 1;
    context->MakeCurrent();
    context->FlushStateMachine();
    SetAutoFlush(context, true);
    return 1;
}

short QRTVisuContextManager::UnsetCurrentContext(QRTVisuContext* context)
{
    Use* const use = FindUse();
    if (!context || !use) {
        GetTrace().Print("Error : Try to unset context %p on a thread that didn't make it current\n",
                         static_cast<void*>(context));
        MakeCurrentNull();
        return 1;
    }
    // The count falls only for the current context. Unsetting a different one drops whatever is
    // current, however deeply it was nested.
    if (use->context == context && --use->count > 0)
        return 0;
    if (use->context != context)
        GetTrace().Print("UnsetCurrentContext called with a non current context...\n");
    SetAutoFlush(use->context, false);
    MakeCurrentNull();
    return 1;
}

void QRTVisuContextManager::MakeCurrentNull()
{
    if (!_null)
        _null = CreateNullContext();
    Use* const use = FindUse();
    // A thread without a Use has made nothing current here, so there is nothing to undo.
    if (!_null || !use)
        return;
    // Skipped when nothing is current, which spares a needless switch. The entry itself stays for
    // the thread's next context.
    if (use->context)
        _null->MakeCurrent();
    use->context = nullptr;
    use->count = 0;
}

QRTVisuContext* QRTVisuContextManager::GetCurrentContext() const
{
    const Use* const use = FindUse();
    return use ? use->context : nullptr;
}

int QRTVisuContextManager::IsThereACurrentContext() const
{
    return GetCurrentContext() != nullptr;
}

short QRTVisuContextManager::SetInfoVisuContext()
{
    if (!_factory)
        return 0;
    if (!_info)
        _info = _factory->CreateInfoContext();
    // If no info context could be made, this passes null, which leaves nothing current and returns
    // 0.
    return SetCurrentContext(_info);
}

short QRTVisuContextManager::UnsetInfoVisuContext()
{
    return UnsetCurrentContext(_info);
}
