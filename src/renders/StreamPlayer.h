/*
 * Walks the entries of a recorded display list and turns them into calls on a render. An entry is
 * an opcode in _types and a 64-bit word in _values at the same index; the word is a number or an
 * address, depending on the opcode. PlayCut finds the range that a cut spans and hands it to a
 * method that plays it as often as the cut needs. Flags kept between entries, such as _isSkipped
 * and _hadSubSections, let one round over the same range differ from the next.
 */
#pragma once

#include "renders/QRTDisplayList.h"
#include "renders/QRTDrawRender.h"

#include <cstdint>
#include <span>

/// One stream on its way to the render.
class QRTDrawRender::Player
{
public:
    // The render is held by reference, so it has to outlive the player.
    Player(QRTDrawRender& render, QRTVizElementType type, const QRTDisplayList::Recorded& entries, bool hasDialog);
    void Play();

private:
    static constexpr int MostLevels = 51;
    static constexpr std::uint64_t NoViewMode = 0xFFFFFFFF;

    // Keeps the low 32 bits only, so NoViewMode, 0xFFFFFFFF, arrives at the render as -1.
    static int AsInt(std::uint64_t word) { return static_cast<int>(static_cast<std::uint32_t>(word)); }
    template <class T>
    static T* AsPointer(std::uint64_t word)
    {
        return reinterpret_cast<T*>(static_cast<std::uintptr_t>(word));
    }

    /// Parts of a solid may ask for a view mode of their own. Where more than one plane cuts them, these parts come after
    /// the others.
    enum class ViewModes { Inline, Left, One };

    // Ranges are half open: `first` is played and `end` is not. Cuts pass begin + 1 and the place
    // of their closing entry, which leaves out both of their own entries.
    void PlayRange(int first, int end);
    int PlayMatrix(int i);
    int PlayPrimitive(int i, int end);
    int PlayState(int i);
    int PlayCut(void (Player::*play)(int begin, int end), int begin, std::uint32_t closing);
    bool HasPrimitives(int first, int end) const;
    void PlayLeaves(std::span<const QRTLeafRun> leaves);
    void PlayBag(const QRTWholeBag& bag);
    bool IsInterrupted() const;
    void PlayClippingPlanes(int begin, int end);
    void PlaySections(int begin, int end);
    void PlaySubSections(int begin, int end);
    void PlayCluster(std::uint32_t opcode, std::uint64_t word);
    void PlayViewMode(int i);
    int PlayEdges(int i, int end);
    int PlayFaces(int i, int end);

    void PushLevel(QRTRender* level);
    void PopLevel();
    void InheritLook(int kinds);
    void SetAllElementsInZ(int on);
    void SetDialog(int isOpen);
    void SetMaterial(std::uint64_t word);
    void DrawMirror(QRT3DMirrorGP& mirror, unsigned dimension);
    // Gives the index out once: a second call gets -1 until a new index is set.
    int TakeFaceIndex()
    {
        const int index = _faceIndex;
        _faceIndex = -1;
        return index;
    }
    int GetPendingValue() const { return static_cast<int>(_pending); }
    QRTDrawRender& GetRender() const { return *_levels[_depth]; }
    bool HasEffectPass(bool draw, int& i)
    {
        int* types = const_cast<int*>(reinterpret_cast<const int*>(_types + i));
        auto** values = const_cast<void**>(reinterpret_cast<void* const*>(_values + i));
        return _render.FxUpdatePass(draw, i, types, values);
    }

    QRTDrawRender& _render;
    const QRTSupport& _support;
    const QRTVizElementType _type;
    const int _count;
    const QRTDisplayList::Recorded _entries;
    const std::uint64_t* const _values;
    const std::uint32_t* const _types;
    const bool _hasDialog, _is3D;
    bool _isInterruptible, _drawsEdgeRuns, _drawsFaceRuns;

    QRTDrawRender* _levels[MostLevels];
    int _depth = 0, _ignoredLevels = 0;
    std::uint32_t _pending = 0;
    QRTGraphicAttributeSet _inherited;
    int _faceIndex = -1;
    QRTViewpoint* _viewpoint = nullptr;
    QRTViewport* _viewport = nullptr;
    bool _isInDialog = false;

    // Anything but Inline means that PlayClippingPlanes is sorting parts by view mode. It puts
    // Inline back when it is done.
    ViewModes _viewModes = ViewModes::Inline;
    int _wantedViewMode = 0; // the place of its entry
    bool _isInViewMode = false, _isSkipped = false;
    bool _hadSubSections = false;
};
