#pragma once

#include "command/QRTCommand.h"

class QRTRep;

/// The interactive object attached to reps: they tell it when they end.
class QRTManipulator : public QRTCommand
{
    QRTDeclareClass(QRTManipulator, QRTCommand)
public:
    using QRTCommand::QRTCommand;

    virtual void DereferenceRep(QRTRep*) {}
};
