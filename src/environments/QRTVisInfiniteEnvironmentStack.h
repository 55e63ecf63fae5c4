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
    static QRTVisInfiniteEnvironmentStack* CreateCopy(QRTSupport* support, const QRTVisInfiniteEnvironmentStack* other,
                                                      int withOverloads); ///< the same ambiances; null: it shows none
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
    void LockGridPlaneAutoPosition(int on); ///< these nest
    int IsGridPlaneActivated() const { return _showsGrid; }

    enum Question : unsigned {
        AnyAmbiance,
        PushedAmbiances, ///< how many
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
    QRTVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment(); ///< the caller's; null: there is none
    const QRTString& GetInfiniteEnvironmentRootName() const;    ///< of the one that was set

    // Frames
    void ComputeEffectiveEnvironment(int withLetter);
    void InitAlgoData(QRTFrameData* frame, unsigned* hasMirrorChanged);
    void Invalidate();
    void InvalidPosition();
    void InvalidShadows();
    /// Before the support takes them: what is cut away throws no shadow.
    void CheckClippingPlanes(QRTSupport* support, int count, const float* points, const float* normals);

    // What the support has of its own. 1: the ambiance keeps the value for later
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
    bool _isChosenAnew = false; // the active one, since its letter was made
    bool _isCopy = false;       // of another support's, whose views this one shows
    Ambiance _set, _grid;
    std::vector<Ambiance> _pushed;
    std::vector<QRTRef<QRTVisInfiniteEnvironmentOverload>> _overloads;
    QRTVisInfiniteEnvironment* _active = nullptr; // one of these
    Ambiance _effective;                          // the same, or its copy with the overloads
    QRTRef<l_QRTVisInfiniteEnvironment> _letter;  // what is drawn of it
    bool _showsGrid = false;
    int _gridLocks = 0;
    bool _hasMirrorChanged = false, _isLetterOld = false, _isEffectiveOld = false;
};

using QRTSupportInfiniteEnvManager = QRTVisInfiniteEnvironmentStack;
