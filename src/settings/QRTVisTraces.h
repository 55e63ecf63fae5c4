#pragma once

#include "system/QRTTrace.h"

// Traces that the application's other libraries write through. Made when the library is loaded, never destroyed.
//
//        pointer             name              description
// clang-format off
#define QRT_EXPORTED_TRACES(Trace)                                                                       \
    Trace(dbgQRTVisNewProp,   "QRTVisNewProp",  "New Graphic properties")                                \
    Trace(dbgQRTVisMaterial,  "QRTVisMaterial", "Material management")                                   \
    Trace(dbgQRTVisTexture,   "QRTVisTexture",  "Texture management")                                    \
    Trace(dbgQRTVisGeomVisu,  "QRTVisGeomVisu", "Do not use")                                            \
    Trace(dbgQRTGviBuildRep,  "QRTGviBuild",    "Building reps of topological and geometrical objects")  \
    Trace(dbgQRTGviDecodeRep, "QRTGviDecode",   "Decoding reps of topological and geometrical objects")  \
    Trace(dbgQRTGviModifyRep, "QRTGviModify",   "Modifying reps of topological and geometrical objects")
// clang-format on

#define QRTDeclareTrace(Pointer, ...) extern QRTTrace* Pointer;
QRT_EXPORTED_TRACES(QRTDeclareTrace)
#undef QRTDeclareTrace
