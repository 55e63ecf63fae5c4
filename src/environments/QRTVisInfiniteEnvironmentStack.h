#pragma once

#include "environments/QRTVisInfiniteEnvironment.h"
#include "system/QRTRef.h"

#include <vector>

class QRTFrameData;
class QRTGraphicMaterial;

/// The ambiances of one support. The last one that was pushed is shown, else the one that was set, else a ground with a grid
/// where that is switched on. Overloads change a copy of it. Before each frame what is drawn of it is brought up to date.
class QRTVisInfiniteEnvironmentStack
{
public:
    static QRTVisInfiniteEnvironmentStack* Create(QRTSupport* support); ///< null without a support
    /// Takes the ambiances that `other` shows; null: it shows none.
    static QRTVisInfiniteEnvironmentStack* CreateCopy(QRTSupport* support, const QRTVisInfiniteEnvironmentStack* other,
                                                      int withOverloads);
    static void Destroy(QRTVisInfiniteEnvironmentStack* stack);

    // Ambiances. Each is pushed once; null and "None" push an empty one
    void SetInfiniteEnvironment(const QRTString& name);
    void SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance);
    void PushInfiniteEnvironment(const QRTString& name);
    void PushInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance);
    void PopInfiniteEnvironment();
    void PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload); ///< null: the last one

    // The ground with a grid
    void ActivateGridPlane(int on, const QRTMathDirectionf& normal, const QRTMathDirectionf& mainDirection);
    void ModifyGridPlane(int isAutomatic, QRTMathPointf origin, float radius);
    void LockGridPlaneAutoPosition(int on); ///< unlock the position as often as you lock it
    int IsGridPlaneActivated() const { return _showsGrid; }

    enum Question : unsigned {
        AnyAmbiance,
        PushedAmbiances, ///< the number of pushed ambiances
        DefaultBackground,
        DefaultLights,
        DefaultProjection,
        DefaultGravity,
        Mirroring,
        Glowing,
        Occlusion,
        Effects ///< a bit for each: any ambiance, mirroring, glowing, occlusion
    };
    int IsEnvironmentActivated(unsigned question);
    int IsPlaneUpdated() const;
    /// The clone is the caller's; null: there is no ambiance.
    QRTVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment();
    const QRTString& GetInfiniteEnvironmentRootName() const; ///< the name of the ambiance that was set

    // Frames
    void ComputeEffectiveEnvironment(int withLetter);
    void InitAlgoData(QRTFrameData* frame, unsigned* hasMirrorChanged);
    void Invalidate();
    void InvalidPosition();
    void InvalidShadows();
    /// Call it before the support takes these planes over: what they cut away throws no shadow.
    void CheckClippingPlanes(QRTSupport* support, int count, const float* points, const float* normals);

    // Values of the support itself. 1: an ambiance shows its own value now, and keeps this one for later
    int SetBackgroundColor(float red, float green, float blue);
    int SetGlobalAmbientLight(float red, float green, float blue);
    int SetAmbientActivation(unsigned on);
    int SetSupportMaterial(QRTGraphicMaterial* material);

private:
    using Ambiance = QRTRef<QRTVisInfiniteEnvironment>;

    explicit QRTVisInfiniteEnvironmentStack(QRTSupport& support);
    ~QRTVisInfiniteEnvironmentStack();
    static Ambiance MakeEmpty();
    static void LeaveToSupport(QRTVisInfiniteEnvironment& ambiance);
    void ChooseActive();
    void SetActive(QRTVisInfiniteEnvironment* ambiance);
    void GenerateLetter(const l_QRTVisInfiniteEnvironment* like);
    QRTVisInfiniteEnvironment& GetGrid(); ///< made on first use
    void RequestDraw();

    QRTSupport& _support;
    bool _isChosenAnew = false; // another ambiance was chosen after the letter was made
    bool _isCopy = false;       // it copies the ambiances of another support, whose views this one shows
    Ambiance _set, _grid;
    std::vector<Ambiance> _pushed;
    std::vector<QRTRef<QRTVisInfiniteEnvironmentOverload>> _overloads;
    QRTVisInfiniteEnvironment* _active = nullptr; // the one of those above that is shown
    Ambiance _effective;                          // the active one, or a copy of it with the overloads
    QRTRef<l_QRTVisInfiniteEnvironment> _letter;  // what is drawn of it
    bool _showsGrid = false;
    int _gridLocks = 0;
    bool _hasMirrorChanged = false, _isLetterOld = false, _isEffectiveOld = false;
};

using QRTSupportInfiniteEnvManager = QRTVisInfiniteEnvironmentStack;
