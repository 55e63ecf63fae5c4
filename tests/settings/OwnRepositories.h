#pragma once

#include "../Sandbox.h"

#include "settings/QRTVisualizationSettings.h"

/// Every process of these tests keeps its settings in a folder of its own, unless it was given one by another test. The
/// repositories live as long as the process, so each test starts from the administrator's values: there are none.
struct OwnRepositories : testing::Test
{
    OwnRepositories() { QRTInitializeVisualizationRepository(2, 0); }

    static Sandbox& GetSandbox()
    {
        static Sandbox box;
        return box;
    }
};
