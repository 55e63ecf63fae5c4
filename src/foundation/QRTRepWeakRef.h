#pragma once

class QRTRep;

/// Points to a rep without keeping it alive: it answers null once the rep has ended. Each rep makes its one weak
/// reference when it is first asked for; scene graphs and all that points into them belong to one thread.
class QRTRepWeakRef
{
public:
    QRTRepWeakRef(const QRTRepWeakRef&) = delete;
    QRTRepWeakRef& operator=(const QRTRepWeakRef&) = delete;

    int AddRef() { return ++_references; }
    int Release(); ///< the last one deletes it
    virtual QRTRep* GiveRep() { return _rep; }
    void SetRep(QRTRep* rep); ///< all who hold it reach the new rep, which has no weak reference yet

protected:
    friend class QRTRep;
    explicit QRTRepWeakRef(QRTRep* rep) : _rep(rep) {}
    virtual ~QRTRepWeakRef() = default;
    void KillRef() { _rep = nullptr; }

private:
    QRTRep* _rep;
    int _references = 1;
};

/// Holds a single rep through its weak reference. Empty it equals null; once its rep has ended it equals no pointer.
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
