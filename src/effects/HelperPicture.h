#pragma once

#include "card/QRTVisuTexture.h"
#include "geometry/QRT2DBoundingBox.h"
#include "renders/QRTDrawRender.h"
#include "system/QRTRef.h"

#include <memory>

class QRTFrameData;
class QRTSupport;
class QRTViewpoint;

namespace QRTInternal {

/// What effects are made from: the views of a frame, drawn in another way into the support's own picture, and copied into a
/// texture. The graphics context is set as long as it lives.
class HelperPicture
{
public:
    HelperPicture(QRTSupport& support, QRTFrameData& frame);
    ~HelperPicture();
    HelperPicture(const HelperPicture&) = delete;
    HelperPicture& operator=(const HelperPicture&) = delete;
    explicit operator bool() const { return _hasContext; }

    /// Records what these views show, in all of the window or in a part; the support's ResetDL lets go of it.
    void Cull(QRTList<QRTViewpoint>& views, int viewMode, const QRT2DBoundingBox& part = {});
    std::unique_ptr<QRTDrawRender> CreateRender(QRTDrawRender::QRTRenderMode mode, int viewMode); ///< null: none
    /// Of the shared pool; null: there is none. What was drawn with larger pixels fills a part of the picture.
    QRTRef<QRTVisuTexture> Grab(const char* name, QRTTextureFormat format, int pixelSize = 1);

private:
    void Prepare(QRTRender& render, int viewMode) const;

    QRTSupport& _support;
    QRTFrameData& _frame;
    const bool _hasContext;
};

} // namespace QRTInternal
