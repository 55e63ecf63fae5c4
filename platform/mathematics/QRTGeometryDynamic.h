#pragma once

class QRTMeshRefiner;

/// Makers of geometry that the hosting program may bring.
struct QRTGeometryDynamic
{
    enum Kind { CreateRefiner, CreateFitter };
    using Creator = QRTMeshRefiner* (*)();
    static Creator Load(Kind kind);                  ///< null: nobody brought one, the normal case
    static void Provide(Kind kind, Creator creator); ///< null takes it back
};
