#pragma once

class QRTRep;

/// Points to a rep without keeping it alive. Once the rep has ended, it answers null. Use it on the thread of the scene alone.
class QRTRepWeakRef
{
public:
    QRTRepWeakRef(const QRTRepWeakRef&) = delete;
    QRTRepWeakRef& operator=(const QRTRepWeakRef&) = delete;

    int AddRef() { return ++_references; }
    int Release(); ///< the last Release ends this reference
    virtual QRTRep* GiveRep() { return _rep; }
    void SetRep(QRTRep* rep); ///< leads all who hold this reference to another rep, which must not have one yet

    static void Prefetch(const QRTRep& rep); ///< the reference that leads to it, if there is one
    void PrefetchRep() const;                ///< for Release

protected:
    friend class QRTRep;
    explicit QRTRepWeakRef(QRTRep* rep) : _rep(rep) {}
    virtual ~QRTRepWeakRef() = default;
    void KillRef() { _rep = nullptr; }

private:
    QRTRep* _rep;
    int _references = 1;
};

/// A pointer to a rep that doesn't keep it alive. An empty one equals null. Once the rep has ended, it equals no pointer.
class QRTRep_WR
{
public:
    QRTRep_WR() = default;
    QRTRep_WR(QRTRep* rep);
    QRTRep_WR(const QRTRep_WR& other);
    QRTRep_WR& operator=(const QRTRep_WR& other);
    QRTRep_WR& operator=(QRTRep* rep);
    ~QRTRep_WR();

    QRTRep* GiveRep() const { return _reference ? _reference->GiveRep() : nullptr; }
    int operator!() const;
    int operator==(const QRTRep* rep) const;
    int operator!=(const QRTRep* rep) const { return !(*this == rep); }

private:
    QRTRepWeakRef* _reference = nullptr;
};
