#pragma once

#include "system/QRTCollection.h"

class QRTVisInfiniteEnvironment;

/// Makes the ambiances that come with the library.
class QRTVisInfiniteEnvironmentFactory
{
public:
    static QRTVisInfiniteEnvironment* Create(const QRTString& name); ///< null: no ambiance has this name

    /// The names that a program offers its user. `context` is "KORVA", "KORVALive", "KORVAWork", "Visu", "VisuV1", "VisuV2",
    /// "KVXMLPlayer" or "All"; with any other text the usual names come. The name "None" stands for no ambiance.
    static const QRTListValQRTString& GetPredefinedList(const char* context);
};
