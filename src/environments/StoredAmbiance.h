#pragma once

#include "environments/QRTVisInfiniteEnvironment.h"

#include <functional>
#include <string>

class QRTSysPreferenceRepository;

namespace QRTInternal {

/// The files that the images of a background came from: only the ambiance knows them.
using StoredImages = std::function<QRTVisTexturedBackgroundEnvData(unsigned background)>;

/// Under its identifier, as a tree of values. S_OK: kept also for later sessions.
HRESULT StoreAmbiance(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images,
                      const QRTString& identifier);
/// Adds what is stored under the identifier; false: nothing is listed so.
bool ReadStoredAmbiance(QRTVisInfiniteEnvironment& ambiance, const QRTString& identifier, int& version);

// Below the key `root`. Reading answers the version of what was stored, -1 where that isn't told.
void StoreValues(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images,
                 QRTSysPreferenceRepository& store, const char* root);
int ReadValues(QRTVisInfiniteEnvironment& ambiance, QRTSysPreferenceRepository& store, const char* root);
std::string WriteAmbianceAsSource(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images);

} // namespace QRTInternal
