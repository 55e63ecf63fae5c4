#pragma once

class QRTVisuAnimation;

/// Points to an animation without keeping it alive: viewers and windows hold animations through these.
class QRTVisuAnimationWeakRef
{
public:
    QRTVisuAnimationWeakRef(const QRTVisuAnimationWeakRef&) = delete;
    QRTVisuAnimationWeakRef& operator=(const QRTVisuAnimationWeakRef&) = delete;

    virtual QRTVisuAnimation* GetComponent() { return _animation; } ///< null: it has gone
    int AddRef() { return ++_references; }
    int Release();                                  ///< the last one deletes it
    void SetComponent(QRTVisuAnimation* animation); ///< all who hold it reach the new animation

protected:
    friend class QRTVisuAnimation;
    explicit QRTVisuAnimationWeakRef(QRTVisuAnimation* animation) : _animation(animation) {}
    virtual ~QRTVisuAnimationWeakRef() = default;
    void KillRef() { _animation = nullptr; }

private:
    QRTVisuAnimation* _animation;
    int _references = 1;
};
