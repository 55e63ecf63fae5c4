/*
 * Makes contexts through the driver's factory and notes in _uses, with one entry per thread, which
 * context is current there and how often it was set. SetCurrentContext and UnsetCurrentContext
 * count nested use of a context and turn to the driver when the context changes or its last use
 * ends. Where the driver draws in software, a thread takes the drawing turn along with a context
 * and gives it up in MakeCurrentNull. Locks are taken in the order turn, _making, _switching,
 * _mutex; _mutex is not recursive and is released before MakeCurrent is called.
 */
#include "card/QRTVisuContextManager.h"

#include "card/FrameTraces.h"
#include "card/QRTDriver.h"
#include "card/QRTVisuContext.h"
#include "card/QRTVisuContextFactory.h"
#include "card/QRTVisuTexture.h"
#include "command/QRTRecord.h"
#include "threads/QRTThreads.h"

#include <algorithm>
#include <cstdio>
#include <utility>

using namespace QRTInternal;

// Members are initialised in the order of their declaration. CreateNullContext needs _factory,
// which therefore has to stay declared before _null.
QRTVisuContextManager::QRTVisuContextManager()
    : _factory(DriverCreateVisuContextFactory()), _isRecorded(QRTRecord::IsRecorded()), _null(CreateNullContext())
{
    GetContextTrace().Print("QRTVisuContextManager created\n");
}

QRTVisuContextManager::~QRTVisuContextManager()
{
    // The null context goes last, since ending the others may make it current.
    DestroyContext(_info);
    End(_pixmapShared);
    End(_shared);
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
    // Making the information context also makes the factory's hidden window, whose device the
    // shared context gets later.
    SetInfoVisuContext();
    _factory->GetSpecialExtention();
    UnsetInfoVisuContext();
}

// ---- the turn to draw

QRTVisuContextManager::Turn QRTVisuContextManager::TakeTurn() const
{
    // An empty Turn owns nothing and doesn't block. CreateContext holds one turn while
    // SetCurrentContext may take another on the same thread, so DrawingTurn has to let its owner
    // in again.
    return _takesTurns ? Turn(DrawingTurn::Get()) : Turn();
}

/// What a thread has of it ends with the thread.
QRTVisuContextManager::Turn& QRTVisuContextManager::GetTurnOfThread()
{
    static thread_local Turn turn;
    return turn;
}

void QRTVisuContextManager::NoteKind(const QRTVisuContext* context)
{
    // Not set back again: after the first software context, threads take turns from their next
    // switch on.
    if (context && context->GetGraphicAcceleration() == QRTAccelerationSoftware)
        _takesTurns = true;
}

// ---- making and ending

QRTVisuContext* QRTVisuContextManager::Keep(QRTVisuContext* context, QRTVisuContext* partner)
{
    // The font comes before the lock, as making it takes _mutex too, and before Append, so that
    // GiveExistingContext doesn't hand out a context that is still being given its font.
    CreateCharacterFont(context);
    if (!context)
        return nullptr;
    GetContextTrace().Print("\nQRTVisuContextManager : context %p using sharedContext %p created (device : %p)\n",
                            static_cast<void*>(context), static_cast<void*>(partner),
                            static_cast<void*>(context->GetDevice()));
    const std::lock_guard lock(_mutex);
    _contexts.Append(context);
    return context;
}

QRTVisuContext* QRTVisuContextManager::CreateContext(QRTNativeDevice* device, short shared)
{
    if (!_factory)
        return nullptr;
    const Turn turn = TakeTurn();
    const std::lock_guard making(_making);
    QRTVisuContext* const partner = shared ? GetOrCreateSharedContext() : nullptr;
    return Keep(_factory->CreateContext(partner, device), partner);
}

QRTVisuContext* QRTVisuContextManager::GetOrCreateSharedContext()
{
    // Runs under _making, so two threads can't both make one. _shared is set before the font is
    // built because GetContextToWorkWith recognises the shared context by it.
    if (!_shared) {
        _shared = _factory->CreateSharedContext();
        CreateCharacterFont(_shared);
        GetContextTrace().Print("\nQRTVisuContextManager : SHARED context %p created\n", static_cast<void*>(_shared));
    }
    return _shared;
}

QRTVisuContext* QRTVisuContextManager::CreateOffScreenContext(QRTNativeDevice* device, short mode, short shared,
                                                              int width, int height, short flag)
{
    if (!_factory)
        return nullptr;
    const Turn turn = TakeTurn();
    const std::lock_guard making(_making);
    // Modes below 2 are pixel buffers and share with _shared, the others with _pixmapShared, a 1
    // by 1 context that is made once. With shared 1 and mode 2, the second branch makes
    // _pixmapShared if need be, and it becomes the partner.
    constexpr short FirstPixmapMode = 2, SharedPixmapMode = 3;
    const bool isPixelBuffer = mode < FirstPixmapMode;
    if (shared && isPixelBuffer && QRTVisuContextFactory::GetPBufferPossibleFlag()) {
        GetOrCreateSharedContext();
    } else if (shared && !_pixmapShared) {
        _pixmapShared = _factory->CreateOffScreenContext(nullptr, device, SharedPixmapMode, 1, 1, 1);
        CreateCharacterFont(_pixmapShared);
        GetContextTrace().Print("\nQRTVisuContextManager : PIXMAP_SHARED context %p created\n",
                                static_cast<void*>(_pixmapShared));
    }
    QRTVisuContext* const partner = !shared ? nullptr : isPixelBuffer ? _shared : _pixmapShared;
    return Keep(_factory->CreateOffScreenContext(partner, device, mode, width, height, flag), partner);
}

QRTVisuContext* QRTVisuContextManager::CreateNullContext()
{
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
    // Noted before the switch overwrites it. From {A, 2}, working in B ends with B let go and
    // Resume bringing back {A, 2}. Working in A itself counts to 3 and back to 2;
    // UnsetCurrentContext answers 0 and nothing needs resuming.
    const Current former = GetCurrent();
    SetCurrentContext(current);
    if (context)
        context->ReleaseSensitiveData();
    if (UnsetCurrentContext(current))
        Resume(former);
}

void QRTVisuContextManager::DestroyContext(QRTVisuContext* context)
{
    if (!context)
        return;
    const Turn turn = TakeTurn();
    DestroyContextSensitiveData(context);
    {
        const std::lock_guard lock(_mutex);
        _contexts.RemoveItem(context);
    }
    if (GetCurrentContext() == context) {
        GetContextTrace().Print("Destroying Context -> Make current NULL on thread %x\n", QRTGetThreadId());
        MakeCurrentNull();
    }
    // A later context may get the same address. An entry left behind would make SetCurrentContext
    // take it for current and skip MakeCurrent.
    ForgetUses(context);
    for (QRTVisuContext** const kept : {&_info, &_shared, &_pixmapShared})
        if (*kept == context)
            *kept = nullptr;
    GetContextTrace().Print("QRTVisuContextManager : context %p destroyed (device : %p)\n\n",
                            static_cast<void*>(context), static_cast<void*>(context->GetDevice()));
    delete context;
}

// ---- which one is current

QRTVisuContextManager::Use* QRTVisuContextManager::FindUse(std::uint32_t thread)
{
    // The pointer holds only as long as _mutex is locked: the entry of a new thread may move the
    // vector.
    const auto found = std::ranges::find(_uses, thread, &Use::thread);
    return found == _uses.end() ? nullptr : &*found;
}

QRTVisuContextManager::Use& QRTVisuContextManager::GetUse()
{
    const std::uint32_t thread = QRTGetThreadId();
    if (Use* const use = FindUse(thread))
        return *use;
    GetContextTrace().Print("(new rendering thread %x (number %i))\n", thread, static_cast<int>(_uses.size()));
    // Entries are reset but never removed, which is how GiveExistingContext tells a thread that
    // has drawn from one that hasn't.
    return _uses.emplace_back(Use{{}, thread});
}

bool QRTVisuContextManager::IsUsedElsewhere(const QRTVisuContext* context) const
{
    const std::uint32_t thread = QRTGetThreadId();
    return std::ranges::any_of(_uses, [=](const Use& use) { return use.context == context && use.thread != thread; });
}

/// Other threads may not have let go of a context that ends.
void QRTVisuContextManager::ForgetUses(const QRTVisuContext* context)
{
    const std::lock_guard lock(_mutex);
    for (Use& use : _uses)
        if (use.context == context)
            use = {{}, use.thread};
}

static void SetAutoFlush(QRTVisuContext* context, bool on)
{
    // With the flag on, a changed value is applied at once, in whichever context is current.
    // SetCurrentContext and UnsetCurrentContext therefore turn it off before they leave a context.
    if (context && context->GetStateMachine())
        context->GetStateMachine()->SetAutoFlushFlag(on);
}

/// A replay that goes wrong must be noticed by who runs it.
void QRTVisuContextManager::ReportProblem(const char* problem) const
{
    if (_isRecorded)
        std::fprintf(stderr, "Exit code 55 generated by Visualization: OglContextProblem.\n%s\n", problem);
}

short QRTVisuContextManager::SetCurrentContext(QRTVisuContext* context)
{
    if (!context) {
        GetContextTrace().Print("SetCurrentContext called with a NULL QRTVisuContext\n");
        MakeCurrentNull();
        return 0;
    }
    QRTVisuContext* former;
    {
        const std::lock_guard lock(_mutex);
        Use& use = GetUse();
        if (use.context == context) {
            ++use.count;
            return 0;
        }
        former = use.context;
    }
    SetAutoFlush(former, false);
    NoteKind(context);
    // NoteKind has run, so even the first software context gets a turn. A thread that still has
    // one from its former context keeps it.
    if (Turn& turn = GetTurnOfThread(); !turn)
        turn = TakeTurn();
    {
        const std::lock_guard switching(_switching); // a visitor may just be in it
        {
            const std::lock_guard lock(_mutex);
            // Looked up again, since _mutex was free in between and the vector may have moved.
            Use& use = GetUse();
            // The count starts at 1 and that of the former context is dropped: {A, 2} becomes {B,
            // 1}. Whoever wants A back has to note GetCurrent first.
            use = {{context, 1}, use.thread};
            if (IsUsedElsewhere(context))
                ReportProblem("Several Threads have the same current context.");
        }
        GetContextTrace().Print("Make current context %p on thread %x (device : %p)\n", static_cast<void*>(context),
                                QRTGetThreadId(), static_cast<void*>(context->GetDevice()));
        context->MakeCurrent();
    }
    // Values set while the context was not current are still waiting, and applying them needs it
    // to be current.
    context->FlushStateMachine();
    SetAutoFlush(context, true);
    return 1;
}

short QRTVisuContextManager::UnsetCurrentContext(QRTVisuContext* context)
{
    if (!context) {
        GetContextTrace().Print("UnsetCurrentContext called with a NULL QRTVisuContext\n");
        MakeCurrentNull();
        return 1;
    }
    const std::uint32_t thread = QRTGetThreadId();
    QRTVisuContext* current;
    {
        const std::lock_guard lock(_mutex);
        Use* const use = FindUse(thread);
        if (!use) {
            GetContextTrace().Print("Error : Try to unset context %p on a thread that didn't make it current\n",
                                    static_cast<void*>(context));
            ReportProblem("Try to unset context on a thread that didn't make it current");
            return 1;
        }
        // A count of 2 becomes 1 and the answer is 0; a count of 1 becomes 0 and the context is
        // let go. If another context is current, its count isn't looked at and it is let go all
        // the same.
        if (use->context == context && --use->count > 0)
            return 0;
        current = use->context;
    }
    if (current != context)
        GetContextTrace().Print("UnsetCurrentContext called with a non current context...\n");
    GetContextTrace().Print("        Make current NULL on thread %x, from context %p (device : %p)\n", thread,
                            static_cast<void*>(current), static_cast<void*>(current ? current->GetDevice() : nullptr));
    SetAutoFlush(current, false);
    MakeCurrentNull();
    return 1;
}

void QRTVisuContextManager::MakeCurrentNull()
{
    if (!_null)
        return;
    // Empties the thread's slot, so the next SetCurrentContext takes a new turn. The local one
    // ends with the function, after _switching is unlocked, because locals are destroyed in
    // reverse order.
    const Turn turn = std::move(GetTurnOfThread());
    const std::lock_guard switching(_switching);
    Use former;
    {
        const std::lock_guard lock(_mutex);
        Use* const use = FindUse(QRTGetThreadId());
        if (!use)
            return;
        former = std::exchange(*use, {{}, use->thread});
    }
    if (former.count > 0)
        GetContextTrace().Print("MakeCurrentNull on thread %x, but there were %i make current on context %p\n",
                                former.thread, former.count, static_cast<void*>(former.context));
    if (former.context)
        _null->MakeCurrent();
}

QRTVisuContextManager::Current QRTVisuContextManager::GetCurrent() const
{
    const std::lock_guard lock(_mutex);
    const auto found = std::ranges::find(_uses, QRTGetThreadId(), &Use::thread);
    return found == _uses.end() ? Current() : Current(*found);
}

void QRTVisuContextManager::Resume(const Current& former)
{
    if (!former.context)
        return;
    Turn turn = TakeTurn();
    const std::lock_guard switching(_switching);
    {
        const std::lock_guard lock(_mutex);
        if (std::ranges::find(_contexts, former.context) == _contexts.end())
            return;
        Use& use = GetUse();
        // The old count comes back too, so the outer UnsetCurrentContext calls still add up.
        use = {former, use.thread};
    }
    former.context->MakeCurrent();
    SetAutoFlush(former.context, true);
    // Kept if the slot is empty; otherwise this extra turn ends on return.
    if (Turn& own = GetTurnOfThread(); !own)
        own = std::move(turn);
}

QRTVisuContextManager::Break::Break(QRTVisuContextManager& manager) : _manager(manager)
{
    if (!manager._takesTurns)
        return;
    // Has to come before MakeCurrentNull, which clears the entry and gives up the turn.
    _former = manager.GetCurrent();
    manager.MakeCurrentNull();
}

// Tries for the turn without waiting, but does wait for a switch in progress. _switching then
// stays locked until the visit ends, which keeps other threads from switching. _turn is declared
// before _lock and so is taken first.
QRTVisuContextManager::Visit::Visit(QRTVisuContextManager& manager, QRTVisuContext& context)
    : _turn(manager._takesTurns ? Turn(DrawingTurn::Get(), std::try_to_lock) : Turn()),
      _lock(manager._switching),
      _manager(manager),
      _context(context)
{
    // A mutex that isn't owned means that the try failed. Where threads take no turns there is no
    // mutex, and the visit goes on.
    if (_turn.mutex() && !_turn)
        return;
    {
        const std::lock_guard lock(manager._mutex);
        if (manager.IsUsedElsewhere(&context))
            return;
        Use& use = manager.GetUse();
        // A thread at {A, 2} that visits B has {B, 1} until the destructor writes {A, 2} back. If
        // it visits A, neither end needs MakeCurrent.
        _former = use;
        use = {{&context, 1}, use.thread};
    }
    _isReady = true;
    if (_former.context != &context)
        context.MakeCurrent();
}

QRTVisuContextManager::Visit::~Visit()
{
    if (!_isReady)
        return;
    // The thread had nothing current: the count of 1 drops to 0 and MakeCurrentNull runs. It locks
    // _switching again, which works because that mutex is recursive.
    if (!_former.context) {
        _manager.UnsetCurrentContext(&_context);
        return;
    }
    {
        const std::lock_guard lock(_manager._mutex);
        Use& use = _manager.GetUse();
        use = {_former, use.thread};
    }
    if (_former.context != &_context)
        _former.context->MakeCurrent();
}

QRTVisuContext* QRTVisuContextManager::GetCurrentContext() const
{
    return GetCurrent().context;
}

int QRTVisuContextManager::IsThereACurrentContext() const
{
    return GetCurrentContext() != nullptr;
}

QRTVisuContext* QRTVisuContextManager::GiveExistingContext(std::uint32_t thread) const
{
    const std::lock_guard lock(_mutex);
    const auto found = std::ranges::find(_uses, thread, &Use::thread);
    if (found == _uses.end())
        return nullptr;
    return found->context || _contexts.IsEmpty() ? found->context : _contexts[0];
}

short QRTVisuContextManager::SetInfoVisuContext()
{
    if (!_factory)
        return 0;
    // Made on first use. If that gives null, SetCurrentContext leaves nothing current and answers
    // 0, and the next call tries again.
    if (!_info)
        _info = _factory->CreateInfoContext();
    GetContextTrace().Print("Set the INFO context \n");
    return SetCurrentContext(_info);
}

short QRTVisuContextManager::UnsetInfoVisuContext()
{
    GetContextTrace().Print("Unset the INFO context \n");
    return UnsetCurrentContext(_info);
}
