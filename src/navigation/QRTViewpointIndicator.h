/*
 * Declares an indicator that overrides the seven steps of a manipulation to tie a viewpoint editor
 * to them, while the viewpoint itself goes to the base class.
 */
#pragma once

#include "viewers/QRTIndicator.h"

class QRTViewpoint;
class QRTViewpointEditor;

/// Hands each step of a manipulation to a viewpoint editor first, then does what every indicator does.
class QRTViewpointIndicator : public QRTIndicator
{
    QRTDeclareClass(QRTViewpointIndicator, QRTIndicator)
public:
    QRTViewpointIndicator(QRTCommand* father, const QRTString& name, QRTViewpoint& viewpoint,
                          QRTViewpointEditor& editor);

    MInfo Preactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Activate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndActivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;

private:
    // Only a reference: the editor has to live for as long as steps keep coming, and can't be
    // exchanged for another.
    QRTViewpointEditor& _editor;
};
