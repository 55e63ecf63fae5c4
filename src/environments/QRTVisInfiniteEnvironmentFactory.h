#pragma once

#include "system/QRTCollection.h"

class QRTVisInfiniteEnvironment;

/// The ambiances that come with the system.
class QRTVisInfiniteEnvironmentFactory
{
public:
    static QRTVisInfiniteEnvironment* Create(const QRTString& name); ///< null: there is none of this name

    /// What choosers offer in "KORVA", "KORVALive", "KORVAWork", "Visu", "VisuV1", "VisuV2", "KVXMLPlayer" or "All"; else the
    /// usual ones. "None" stands for no ambiance.
    static const QRTListValQRTString& GetPredefinedList(const char* context);
};
