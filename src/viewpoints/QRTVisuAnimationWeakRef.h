#pragma once

class QRTVisuAnimation;

/// Points to an animation without keeping it alive.
class QRTVisuAnimationWeakRef
{
public:
    QRTVisuAnimationWeakRef(const QRTVisuAnimationWeakRef&) = delete;
    QRTVisuAnimationWeakRef& operator=(const QRTVisuAnimationWeakRef&) = delete;

    virtual QRTVisuAnimation* GetComponent() { return _animation; } ///< null: the animation has ended
    int AddRef() { return ++_references; }
    int Release();                                  ///< the last Release ends this reference
    void SetComponent(QRTVisuAnimation* animation); ///< leads all who hold this reference to another animation

protected:
    friend class QRTVisuAnimation;
    explicit QRTVisuAnimationWeakRef(QRTVisuAnimation* animation) : _animation(animation) {}
    virtual ~QRTVisuAnimationWeakRef() = default;
    void KillRef() { _animation = nullptr; }

private:
    QRTVisuAnimation* _animation;
    int _references = 1;
};
