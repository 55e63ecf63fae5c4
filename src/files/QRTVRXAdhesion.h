#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

class QRTBaseUnknown;
class QRTRep;
class QRTVRXContainer;
class QRTVRXSetting;

// Applications may keep data of their own in a scene file. These stand in containers. The settings "VRXFormat" name the containers,
// and for each a component with the same name writes and reads it. The data belong to a model: they are written only where the top
// rep has a QRTModelIdentificator with a model.

// Values of the settings "VRXFormat". -1: the key has none
int QRTGetVRXRepositoryValue(const char* key);
HRESULT QRTSetVRXRepositoryValue(const char* key, int value);
HRESULT QRTSaveVRXRepository();
/// 1: large bodies are read as a few triangles at first, and get finer while they are shown.
int QRTGetLightSceneGraph();
void QRTSetLightSceneGraph(int on);

// The containers that there may be
int QRTGetVRXAdhesionActivated(); ///< 0: no container is written
void QRTSetVRXAdhesionActivated(int on);
int QRTGetVRXAdhesionCount();
const char* QRTGetVRXAdhesionName(int i); ///< null: there is no such container
int QRTGetVRXAdhesionCurrentlyRequested(const QRTVRXSetting* setting = nullptr);
unsigned QRTGetVRX_TSTForVisuContainer(); ///< the number of a container for tests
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

/// Asks the components whether the file needs hidden parts too. 1: there are no components.
HRESULT QRTApplicativeContainersVRXSettingsOverride(QRTRep* rep, QRTVRXSetting* setting);
/// Writes the containers below the one of the file. With a null model that of the rep is taken; without any this fails. 1:
/// containers are switched off.
HRESULT QRTFetchApplicativeContainers(QRTRep* rep, QRTVRXContainer* parent, QRTBaseUnknown* model,
                                      const QRTVRXSetting* setting);
/// Lets the components read their containers: those with these names, or all. 1: the file has none.
HRESULT QRTLoadApplicativeContainers(QRTRep* rep, QRTBaseUnknown* model, QRTVRXContainer* parent,
                                     const QRTListValQRTUnicodeString* names = nullptr);

namespace QRTInternal {
inline constexpr const char* ApplicativeContainers = "Applicative Containers"; ///< the one that holds them all
/// An object without any content stands for each container; the application gives its class the interfaces.
void EnterApplicativeComponents();
} // namespace QRTInternal
