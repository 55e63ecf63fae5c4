#pragma once

#include "basics/list.h"
#include "card/DrawingTurn.h"
#include "images/QRTTextureTypes.h"
#include "window/QRTNativeDevice.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

class QRTVisuContext;
class QRTVisuContextFactory;
class QRTVisuTexture;

/// The one place that makes, ends and switches rendering contexts. For each thread it knows the current one and how often
/// that was asked for; the last UnsetCurrentContext lets it go. From any thread.
class QRTVisuContextManager
{
    using Turn = std::unique_lock<QRTInternal::DrawingTurn>;

public:
    QRTVisuContextManager();
    virtual ~QRTVisuContextManager();
    QRTVisuContextManager(const QRTVisuContextManager&) = delete;
    QRTVisuContextManager& operator=(const QRTVisuContextManager&) = delete;

    virtual void MakeCurrentNull(); ///< whatever is current on this thread, and however often, no longer is

    void Init(); ///< lets the driver look at what the graphics interface can do
    QRTVisuContext* CreateContext(QRTNativeDevice* device, short shared); ///< null without a driver
    QRTVisuContext* CreateOffScreenContext(QRTNativeDevice* device, short mode, short shared, int width, int height,
                                           short flag);
    QRTVisuContext* CreateNullContext();
    QRTVisuTexture* CreateVisuTexture(int width, int height, QRTTextureFormat format);
    void CreateCharacterFont(QRTVisuContext* context); ///< unless it or its partner has one
    void DestroyContext(QRTVisuContext* context);
    void DestroyContextSensitiveData(QRTVisuContext* context);

    short SetCurrentContext(QRTVisuContext* context);   ///< 1: it was not current before
    short UnsetCurrentContext(QRTVisuContext* context); ///< 0: an outer caller still uses it
    QRTVisuContext* GetCurrentContext() const;
    int IsThereACurrentContext() const;
    /// The thread's context, or else any; null: the thread has never drawn.
    QRTVisuContext* GiveExistingContext(std::uint32_t thread) const;

    /// What a thread has current. Whoever draws in between notes it before, and resumes it after the last UnsetCurrentContext.
    struct Current
    {
        QRTVisuContext* context = nullptr;
        int count = 0;
    };
    Current GetCurrent() const;
    void Resume(const Current& former); ///< makes the former context current again, unless it has ended

    /// Makes a context current for a moment, whatever this thread is at, and gives the thread its own one back. False:
    /// another thread uses it, or has the turn to draw.
    class Visit
    {
    public:
        Visit(QRTVisuContextManager& manager, QRTVisuContext& context);
        ~Visit();
        Visit(const Visit&) = delete;
        Visit& operator=(const Visit&) = delete;
        explicit operator bool() const { return _isReady; }

    private:
        const Turn _turn;
        const std::lock_guard<std::recursive_mutex> _lock;
        QRTVisuContextManager& _manager;
        QRTVisuContext& _context;
        Current _former;
        bool _isReady = false;
    };

    /// For a thread that computes for long in the middle of a picture. Where threads take turns, others may draw as long as such
    /// an object lives.
    class Break
    {
    public:
        explicit Break(QRTVisuContextManager& manager);
        ~Break() { _manager.Resume(_former); }
        Break(const Break&) = delete;
        Break& operator=(const Break&) = delete;

    private:
        QRTVisuContextManager& _manager;
        Current _former;
    };

    short SetInfoVisuContext();
    short UnsetInfoVisuContext();
    QRTVisuContext* GetInfoVisuContext() const { return _info; }
    QRTVisuContext* GetSharedContext() const { return _shared; }

private:
    struct Use : Current
    {
        std::uint32_t thread = 0;
    };

    /// Takes the turn to draw. Do so before you lock anything: whoever has the turn may need any lock.
    Turn TakeTurn() const;
    static Turn& GetTurnOfThread(); ///< while it has a context
    void NoteKind(const QRTVisuContext* context);

    QRTVisuContext* Keep(QRTVisuContext* context, QRTVisuContext* partner); ///< among the created ones, with a font
    QRTVisuContext* GetOrCreateSharedContext();
    QRTVisuContext* GetContextToWorkWith(QRTVisuContext* context) const;
    void End(QRTVisuContext*& context); ///< one that was kept by its own name
    Use& GetUse();                      ///< of this thread, under the mutex
    Use* FindUse(std::uint32_t thread);
    bool IsUsedElsewhere(const QRTVisuContext* context) const;
    void ForgetUses(const QRTVisuContext* context);
    void ReportProblem(const char* problem) const;

    std::unique_ptr<QRTVisuContextFactory> _factory;
    QRTList<QRTVisuContext> _contexts;
    std::vector<Use> _uses;                // one for each thread that ever drew
    mutable std::mutex _mutex;             // guards the two lists
    std::recursive_mutex _making;          // held while contexts are made …
    std::recursive_mutex _switching;       // … and while a thread takes one or lets it go
    std::atomic<bool> _takesTurns = false; // the driver draws on the processor
    const bool _isRecorded;
    QRTVisuContext* const _null; // current where none is
    QRTVisuContext *_shared = nullptr, *_pixmapShared = nullptr, *_info = nullptr;
};
