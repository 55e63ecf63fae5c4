#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

class QRTBaseUnknown;
class QRTRep;
class QRTVRXContainer;
class QRTVRXSetting;

// What applications keep in scene files beside the scene: containers of their own, written and read by the components that
// have their names. Which ones, the repository "VRXFormat" says. They belong to a model: a scene whose top rep has no
// QRTModelIdentificator with one is written without them.

// The repository. Unsigned values; -1: there is none
int QRTGetVRXRepositoryValue(const char* key);
HRESULT QRTSetVRXRepositoryValue(const char* key, int value);
HRESULT QRTSaveVRXRepository();
int QRTGetLightSceneGraph(); ///< 1: scenes come from files with large bodies as a few triangles, and get finer while shown
void QRTSetLightSceneGraph(int on);

// Which containers there may be
int QRTGetVRXAdhesionActivated(); ///< 0: none is written
void QRTSetVRXAdhesionActivated(int on);
int QRTGetVRXAdhesionCount();
const char* QRTGetVRXAdhesionName(int i); ///< null outside
int QRTGetVRXAdhesionCurrentlyRequested(const QRTVRXSetting* setting = nullptr);
unsigned QRTGetVRX_TSTForVisuContainer(); ///< one more, for tests
HRESULT QRTSetVRX_TSTForVisuContainer(unsigned on);

int QRTGetVRX_K1_Model_CommentPage();
HRESULT QRTSetVRX_K1_Model_CommentPage(unsigned on);
int QRTGetVRX_K1_Model_LnF();
HRESULT QRTSetVRX_K1_Model_LnF(unsigned on);
int QRTGetVRX_K2_ZEP();
HRESULT QRTSetVRX_K2_ZEP(unsigned on);
int QRTGetVRX_K1K2_QMW();
HRESULT QRTSetVRX_K1K2_QMW(unsigned on);
int QRTGetVRX_Voxels();
HRESULT QRTSetVRX_Voxels(unsigned on);

/// Lets the components ask for hidden parts in the file that is about to be written. 1: there is nothing to ask.
HRESULT QRTApplicativeContainersVRXSettingsOverride(QRTRep* rep, QRTVRXSetting* setting);
/// Writes them below the container of the file. A null model: that of the rep, and a failure when it has no
/// identificator. 1: they are switched off.
HRESULT QRTFetchApplicativeContainers(QRTRep* rep, QRTVRXContainer* parent, QRTBaseUnknown* model,
                                      const QRTVRXSetting* setting);
/// Hands each to its component; only those of these names, or all. 1: the file has none.
HRESULT QRTLoadApplicativeContainers(QRTRep* rep, QRTBaseUnknown* model, QRTVRXContainer* parent,
                                     const QRTListValQRTUnicodeString* names = nullptr);

namespace QRTInternal {
inline constexpr const char* ApplicativeContainers = "Applicative Containers"; ///< the one that holds them all
/// An object without any content stands for each container; the application gives its class the interfaces.
void EnterApplicativeComponents();
} // namespace QRTInternal
