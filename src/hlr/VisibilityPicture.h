#pragma once

#include "basics/list.h"
#include "hlr/QRTHRVCallbacks.h"
#include "looks/ViewModes.h"
#include "system/QRTRef.h"

#include <cstdlib>
#include <functional>
#include <memory>

class QRT3DViewpoint;
class QRTPixelImage;
class QRTSupport;
class QRTViewpoint;

namespace QRTInternal {

/// What a view shows, primitive by primitive: each in a colour that the caller gives it, and how far away it is.
class VisibilityPicture
{
public:
    struct Task
    {
        QRTHRVCallbacks callbacks;
        const QRTGraphicAttributeSet* look; // gives lines their width
        bool grabs, showsOutlines;          // without a grab the callbacks are called, and that is all
        bool showsEdgesAlone = false;
        int replacedModes = QRTViewMode::FormOfView; // of the view; it leaves out the same things in any case
        unsigned options = 0;
        int transparencyMode = 1;
        bool isRefined = false;
        bool writesFiles = false;           // of what was grabbed
        std::function<void()> onRecorded{}; // nothing is drawn yet
    };
    struct Entries // of a stream: a word for the colour comes before its primitives
    {
        void** operands = nullptr;
        int* opcodes = nullptr;
        int count = 0;

        void Get(void*** operandsOut, int** opcodesOut, int* countOut) const
        {
            *operandsOut = operands;
            *opcodesOut = opcodes;
            *countOut = count;
        }
    };

    explicit VisibilityPicture(QRT3DViewpoint* viewpoint);
    VisibilityPicture(const VisibilityPicture&) = delete;
    VisibilityPicture& operator=(const VisibilityPicture&) = delete;
    ~VisibilityPicture();

    void Compute(QRTSupport& support, const Task& task);
    void Forget();                       ///< the entries
    void SetImage(QRTPixelImage& image); ///< for pictures of its size

    // Until the next one is computed
    float* GetDepths() const { return _depths.get(); }
    unsigned char* GetPixels() const;
    const Entries& GetEntries() const { return _entries; }
    const Entries& GetEntriesInFront() const { return _entriesInFront; }

private:
    struct Free
    {
        void operator()(void* memory) const { std::free(memory); }
    };

    void Grab(QRTSupport& support, const Task& task);
    void WriteFiles(QRTSupport& support) const;

    QRTList<QRTViewpoint> _viewpoints; // the one that is shown
    QRTRef<QRTSupport> _support;       // has its display lists
    std::unique_ptr<float, Free> _depths;
    QRTRef<QRTPixelImage> _image;
    Entries _entries, _entriesInFront;
};

} // namespace QRTInternal
