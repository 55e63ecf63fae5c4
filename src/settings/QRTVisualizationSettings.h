#pragma once

#include "settings/VisualizationSettingTable.h"
#include "system/QRTResult.h"

class QRTSettingRepository;

// The settings of the visualization, which are kept in the repository "VisualizationRepository". Each line of the table stands for
// four functions: QRTGet... and QRTSet... with the name of the setting, QRTGetLock... ('L': it is locked, 'V': it is free), and
// QRTSetLock..., which locks it where the argument isn't 0, and answers a negative number where it can't.
//
// To set a value out of its range, or one that is locked, changes nothing. Any thread may read settings. Change them only while no
// other thread reads them, as between two frames.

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

// Only new viewers take the colours for backgrounds and selections, StaticLOD, StaticCull, HiddenEdgeMode and DisplayCurrentScale.
// BackFaceCullingMode 2 and 3 show flat faces of solids from behind; other faces are always seen from both sides. These settings
// are kept for hosts, and don't change pictures: PreselectedElementRGB, TwoSideLightingMode, AmbientActivation,
// DefaultDiffuseAmbientCoefficient, DefaultSpecularCoefficient and DefaultShininess.

// FullSceneAntiAliasingMode is 2, 3, 4 or 5, and all other values count as 0. AccuratePickingWindowSize can't be set higher than
// PickingWindowSize is at that moment.

// Some functions answer something else than the stored value. QRTGetGravity answers 2 where gravity is on. QRTGetMinimumFPSMode
// answers the mode for 3D devices while one of these moves the view. QRTGetShaderMode answers 0 where no shader can run.
// QRTGetIsoparGeneration answers the mode with which the process started.
int QRTGetInstantIsoparGeneration(); ///< the present mode
float QRTGetRealK13DCurveAccuracy(); ///< the accuracy with which curves are drawn, from 0.3 to 1

// Functions whose names applications know in another spelling
float QRTGetFlyCollisionShereRadius();
char QRTGetLockFollowGroundAltitutde();
char QRTGetLockSharpeSmoothEdgesMode();
HRESULT QRTSetLockSharpeSmoothEdgesMode(int lock);

/// Mode 1 stores the built-in values, which count from the next start on, or after QRTRollbackVisualizationRepository. Mode 2 gives
/// a SettingCategory the values of the administrator. Every mode commits.
void QRTInitializeVisualizationRepository(int mode, int category);
void QRTCommitVisualizationRepository();
void QRTSaveVisualizationRepository();
void QRTRollbackVisualizationRepository();
QRTSettingRepository* QRTGetVisualizationRepository();

// Settings of the process, which aren't stored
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
void QRTSetSharpnessMode(int mode); ///< takes 0 or 1
int QRTGetWysiwygMode();
void QRTSetWysiwygMode(int mode); ///< takes 0, 1 or 2
float QRTGetTargetSagForMesh0();
void QRTSetTargetSagForMesh0(float sag);
int QRTGetTransientAccMode(float& accuracy); ///< not 0: it is set, and `accuracy` tells to which value
void QRTSetTransientAccMode(float accuracy);
void QRTUnsetTransientAccMode();
void QRTSetSpaceNavigationInProgress(int isMoving); ///< 1: a 3D device moves the view right now
