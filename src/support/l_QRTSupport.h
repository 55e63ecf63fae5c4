#pragma once

#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "frames/VisSubSupportData.h"
#include "system/QRTEventSubscriber.h"
#include "system/QRTRef.h"

#include <optional>
#include <vector>

class QRTSupport;
class QRTUpdateWatcher;
class QRTViewpoint;

/// For those who look for faults.
enum l_QRTSupportDebugMode : std::int32_t { l_QRTDebugSprites };

/// What a support keeps to itself: whether something moves in it, the part of a larger picture that it draws, and whether
/// its scenes have changed.
class l_QRTSupport : public QRTEventSubscriber
{
public:
    explicit l_QRTSupport(QRTSupport& support);
    l_QRTSupport(const l_QRTSupport& other, QRTSupport& support); ///< of a copy: in it nothing moves yet
    ~l_QRTSupport() override;

    void StartManipulation() { Start(_isManipulated); }
    void StopManipulation() { Stop(_isManipulated); }
    void StartViewpointManipulation() { Start(_isViewpointManipulated); }
    void StopViewpointManipulation() { Stop(_isViewpointManipulated); }
    void StartViewpointAnimation(); ///< stop it as often as you start it
    void StopViewpointAnimation();
    void FollowAnimations(QRTViewpoint& viewpoint); ///< starts and stops with those that it tells of
    void LeaveAnimations(QRTViewpoint& viewpoint);
    static unsigned IsDynamicMode(); ///< not 0 while something moves in any support of the process
    bool IsDrawnInHaste() const; ///< true: it is drawn in haste now. Images never are, whatever moves in the windows
    /// Draw a window again, with the scenes of its last frame. DrawAgainSoon waits for a moment in which nobody asks for that
    /// once more.
    void DrawAgain();
    void DrawAgainSoon();
    void DrawAgainAt(std::uint64_t time); ///< what moves by itself has a new picture then

    /// While one lives, nothing moves for its thread: pictures are always as good as they get.
    class Standstill
    {
    public:
        explicit Standstill(bool on);
        ~Standstill();
        Standstill(const Standstill&) = delete;
        Standstill& operator=(const Standstill&) = delete;

    private:
        const bool _before;
    };
    static bool StandsStill(); ///< for this thread

    /// The driver's default until somebody chooses another one.
    QRTVisDynamicRenderingQualityData GetDynamicRenderingQuality() const
    {
        return _quality.value_or(QRTVisDynamicRenderingQualityData());
    }
    void SetDynamicRenderingQuality(const QRTVisDynamicRenderingQualityData& quality) { _quality = quality; }

    /// True: its last picture shows outlines where they lie. Those that are tested by the depths stand beside their surfaces.
    bool AreOutlinesExact() const { return _sizeOfDots > 0; }
    double GetSizeOfDots() const { return _sizeOfDots; } ///< for which they were computed; 0: they weren't
    void SetOutlinesExact(double sizeOfDots) { _sizeOfDots = sizeOfDots; }

    /// True: in its last picture the ground lacks shadows, or has those of an earlier one. A later frame casts them.
    bool AreShadowsDue() const { return _areShadowsDue; }
    void SetShadowsDue(bool are) { _areShadowsDue = are; }

    /// True: in its last picture lines are tested against the depths, where a later frame may have the exact ones.
    bool AreLinesDue() const { return _areLinesDue; }
    void SetLinesDue(bool are) { _areLinesDue = are; }

    /// True: the last picture of a window was drawn in haste. Once nothing moves a better one is due.
    bool IsQualityDue() const { return _isQualityDue; }
    void SetQualityDue(bool is) { _isQualityDue = is; }

    /// True: bodies of scene files are finer now than in its last picture, or have got so by this call, which reads all that the
    /// scenes of a window show too coarsely.
    bool AreBodiesDue();
    void SetFinerBodies(unsigned count) { _finerBodies = count; } ///< until its last picture

    /// The number of pictures that its host had drawn at once: nobody is told of these.
    unsigned CountDirectPictures() const { return _directPictures; }
    void NoteDirectPicture() { ++_directPictures; }

    /// True: its picture will be laid over others, so that each pixel knows how much it covers. Elsewhere alpha is whatever the
    /// colours bring along.
    bool IsLayer() const { return _isLayer; }
    void SetAsLayer(bool is) { _isLayer = is; }

    /// True: its frames draw sprites alone, into a picture of the rest. Where what shows depends on all that there is, they draw
    /// everything, and so does what comes over a finished picture.
    bool DrawsSpritesAlone() const;

    void AddDebugMode(l_QRTSupportDebugMode mode);
    void RemoveDebugMode(l_QRTSupportDebugMode mode);
    int GetDebugModeFlag(l_QRTSupportDebugMode mode) const;

    // The part of a larger picture. A support that draws a whole one answers zeros, and a zoom of 1
    void SetAsSubSupport(int on) { _part.SetAsSubSupport(on); }
    int IsSubSupport() const { return _part.IsSubSupport(); }
    const VisSubSupportData& GetSubSupportData() const { return _part; }
    void SetSubSupportPositionAndSize(const float& x, const float& y, const float& width, const float& height)
    {
        _part.SetSubSupportPositionAndSize(x, y, width, height);
    }
    void SetZoomForDefaultSize(const float& zoom) { _part.SetZoomForDefaultSize(zoom); }
    void GetSubSupportPosition(float& x, float& y) const { GetShownPart().GetSubSupportPosition(x, y); }
    void GetSubSupportSize(float& width, float& height) const { GetShownPart().GetSubSupportSize(width, height); }
    void GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const
    {
        GetShownPart().GetSubSupportPositionAndSize(x, y, width, height);
    }
    void GetZoomForDefaultSize(float& zoom) const { GetShownPart().GetZoomForDefaultSize(zoom); }
    void GetDrawnSize(float& width, float& height) const; ///< of the part, or of the whole support

    // Whether parts have come, gone, moved or changed their shape since an algorithm last ran. Looks don't count
    void UseUpdateWatcher(unsigned char on); ///< one more or one less needs to know; nothing without a main 3D view
    unsigned char GetUpToDateFlag(unsigned algorithm) const; ///< 0: they have, or nobody watches
    void SetUpToDateFlag(unsigned algorithm);

private:
    void OnLaterFrame(void*);
    void OnNextPicture(void*);
    static void Start(bool& mark);
    static void Stop(bool& mark);
    void AnimationStarts(const char*, void*, QRTNotification*, void* viewpoint, int);
    void AnimationStops(const char*, void*, QRTNotification*, void* viewpoint, int);
    VisSubSupportData GetShownPart() const { return IsSubSupport() ? _part : VisSubSupportData(); }

    QRTSupport& _support;
    std::optional<QRTVisDynamicRenderingQualityData> _quality;
    std::vector<l_QRTSupportDebugMode> _debugModes;
    VisSubSupportData _part;
    QRTRef<QRTUpdateWatcher> _watcher;
    int _watcherUses = 0;
    unsigned _laterFrame = 0;  // the call that asks for it
    unsigned _nextPicture = 0; // likewise
    std::uint64_t _nextPictureTime = 0;
    unsigned _directPictures = 0;
    double _sizeOfDots = 0;
    bool _areShadowsDue = false, _areLinesDue = false, _isQualityDue = false, _isLayer = false;
    std::optional<unsigned> _finerBodies; // nothing: it shows no scene file whose bodies get finer
    bool _isManipulated = false, _isViewpointManipulated = false;
    int _viewpointAnimations = 0;
    std::vector<const void*> _animatedViewpoints; // of those that it follows
};
