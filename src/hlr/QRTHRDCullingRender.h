#pragma once

#include "hlr/QRTOutlineCullingRender.h"

/// The render by which hosts of hidden-line views know the one that records outlines.
class QRTHRDCullingRender : public QRTOutlineCullingRender
{
public:
    using QRTOutlineCullingRender::QRTOutlineCullingRender;
};
