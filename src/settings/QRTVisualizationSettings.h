#pragma once

#include "settings/VisualizationSettingTable.h"
#include "system/QRTResult.h"

class QRTSettingRepository;

// The settings of the visualization, kept in the repository "VisualizationRepository". For each line of the table
// QRTGet... and QRTSet... with its accessor name, and QRTGetLock... ('L' locked, 'V' free) and QRTSetLock... (not 0:
// lock; negative: refused). A value out of its range, or a locked setting, changes nothing. The first call reads the
// repository; after that reading a setting costs next to nothing. Any thread may read them; who changes them does so
// while no other thread reads, as between two frames.

#define QRTValueAccessors(Kind, Parameter, Key, Type, Name, ...)                                                       \
    Type QRTGet##Name();                                                                                               \
    void QRTSet##Name(Type value);                                                                                     \
    char QRTGetLock##Name();                                                                                           \
    HRESULT QRTSetLock##Name(int lock);
#define QRTColorAccessors(Parameter, Key, Name, ...)                                                                   \
    void QRTGet##Name(unsigned* red, unsigned* green, unsigned* blue); /* each from 0 to 255 */                        \
    void QRTSet##Name(unsigned red, unsigned green, unsigned blue);                                                    \
    char QRTGetLock##Name();                                                                                           \
    HRESULT QRTSetLock##Name(int lock);
#define QRTCopiedAccessors(Name, ...)                                                                                  \
    int QRTGet##Name();                                                                                                \
    void QRTSet##Name(int value);                                                                                      \
    char QRTGetLock##Name();                                                                                           \
    HRESULT QRTSetLock##Name(int lock);
QRT_VISUALIZATION_SETTINGS(QRTValueAccessors, QRTColorAccessors)
QRT_COPIED_SETTINGS(QRTCopiedAccessors)
#undef QRTValueAccessors
#undef QRTColorAccessors
#undef QRTCopiedAccessors

// Viewers take background and selection colours, StaticLOD, StaticCull, HiddenEdgeMode and DisplayCurrentScale when they
// are made; open ones keep theirs. BackFaceCullingMode 2 and 3 show the backs of planar faces of solids, all others show
// theirs anyway. Kept for hosts, but without effect on pictures: PreselectedElementRGB, TwoSideLightingMode,
// AmbientActivation, DefaultDiffuseAmbientCoefficient, DefaultSpecularCoefficient and DefaultShininess.

// FullSceneAntiAliasingMode counts as 0 where it isn't 2, 3, 4 or 5. AccuratePickingWindowSize goes up to
// PickingWindowSize, as this is when it is set.

// Some getters answer something else than the stored value:
// QRTGetGravity 2 for on; QRTGetMinimumFPSMode the mode of 3D devices while one of them moves the viewpoint;
// QRTGetShaderMode 0 where no shader can run; QRTGetIsoparGeneration the mode that the process started with.
int QRTGetInstantIsoparGeneration(); ///< the present mode
float QRTGetRealK13DCurveAccuracy(); ///< the curve accuracy as the tessellation of curves takes it, from 0.3 to 1

// Names that callers know in another spelling.
float QRTGetFlyCollisionShereRadius();
char QRTGetLockFollowGroundAltitutde();
char QRTGetLockSharpeSmoothEdgesMode();
HRESULT QRTSetLockSharpeSmoothEdgesMode(int lock);

/// Mode 1 writes the built-in defaults, which count from the next start on, or after QRTRollbackVisualizationRepository. Mode 2
/// resets a SettingCategory to the administrator's values. Every mode commits.
void QRTInitializeVisualizationRepository(int mode, int category);
void QRTCommitVisualizationRepository();
void QRTSaveVisualizationRepository();
void QRTRollbackVisualizationRepository();
QRTSettingRepository* QRTGetVisualizationRepository();

// Switches of the process, stored nowhere.
enum QRTVizFacesSelectionModeInWireframe : int { QRTFacesNotThroughEdges = 0, QRTFacesThroughEdges = 2 };
enum QRTVizUsePickingWindowSizeForFaces : int { QRTExactPointForFaces = 0, QRTPickingWindowForFaces = 2 };

QRTVizFacesSelectionModeInWireframe QRTGetNewFacesSelectionForWireframeMode();
void QRTSetNewFacesSelectionForWireframeMode(QRTVizFacesSelectionModeInWireframe mode);
QRTVizUsePickingWindowSizeForFaces QRTGetUsePickingWindowSizeForFaces();
void QRTSetUsePickingWindowSizeForFaces(QRTVizUsePickingWindowSizeForFaces mode);
int QRTGetExternalDiscretizationMode();
void QRTSetExternalDiscretizationMode(int mode);
int QRTGetUVMesh0Mode();
void QRTSetUVMesh0Mode(int mode);
int QRTGetSharpnessMode();
void QRTSetSharpnessMode(int mode); ///< 0 or 1; others count as 0
int QRTGetWysiwygMode();
void QRTSetWysiwygMode(int mode); ///< 0, 1 or 2; others count as 0
float QRTGetTargetSagForMesh0();
void QRTSetTargetSagForMesh0(float sag);
int QRTGetTransientAccMode(float& accuracy); ///< not 0: set
void QRTSetTransientAccMode(float accuracy);
void QRTUnsetTransientAccMode();
void QRTSetSpaceNavigationInProgress(int isMoving); ///< while a 3D device moves the viewpoint
