#pragma once

#include "opengl/gl/DrawState.h"
#include "opengl/shaders/View.h"

#include <utility>

namespace QRTInternal {

/// Pictures of their own, in which one finds out what shows where cuts end solids: see CapPainter. They are made when they are
/// wanted. Solids cover a part of the view as a rule, and only that is cleared and drawn.
class CapLayers
{
public:
    enum Target { Counts, Crowds, Colours, Edges, Lines, Planes, PlanesBehind, TargetCount };

    CapLayers() = default;
    ~CapLayers() { Delete(); }
    CapLayers(const CapLayers&) = delete;
    CapLayers& operator=(const CapLayers&) = delete;

    void Resize(int width, int height); ///< all are forgotten where that differs
    PixelRectangle GetWhole() const { return {0, 0, _width, _height}; }
    /// Colours and lines of one have to wait for others: for the next cap in its plane, or for what hides them.
    void SetSample(int sample) { _sample = sample < MostSamples ? sample : MostSamples - 1; }
    int GetSample() const { return _sample; }
    /// Of which cap the colours are. In pictures with many samples those of several take too much memory.
    void SetCap(int cap) { _cap = cap; }
    int GetCap() const { return _cap; }
    static constexpr int MostCaps = 8;
    static int GetMostCaps(float samples);

    void Open(Target target, const PixelRectangle& part); ///< to draw there. What was forgotten is cleared first
    void Forget(Target target) { Get(target).isOpen = false; }
    void CopyColours(int cap); ///< of another one, with their depths
    void ForgetColours();      ///< of solids; their depths stay
    void ForgetLines();        ///< of all samples
    void TurnPlanes() { std::swap(Get(Planes), Get(PlanesBehind)); }
    int CountLines() const; ///< the first samples have them
    bool IsOpen(Target target) const { return Get(target).isOpen; }
    const PixelRectangle& GetUsed(Target target) const { return Get(target).used; } ///< elsewhere it is clear

    // Textures; 0: it was never open. Those of counts have two layers of four each
    GLuint GetColours(Target target) const { return Get(target).colours; }
    GLuint GetDepths(Target target) const { return Get(target).depths; }

    /// While it lives, all is drawn into this part of one of them, and in its way.
    class Drawing
    {
    public:
        Drawing(const CapLayers& layers, Target target, const PixelRectangle& part)
            : Drawing(layers, target, part, target)
        {}
        Drawing(const CapLayers& layers, Target target, const PixelRectangle& part, Target into); ///< another one
        ~Drawing();
        Drawing(const Drawing&) = delete;
        Drawing& operator=(const Drawing&) = delete;

    private:
        static DrawState GetState(Target target, const PixelRectangle& part);

        const DrawnIn _drawnIn;
        GLint _frame;
    };

private:
    struct Layer
    {
        GLuint frame = 0, colours = 0, depths = 0;
        PixelRectangle used;
        bool isOpen = false;
    };
    static constexpr int MostSamples = 32;

    int GetPlace(Target target) const { return target == Colours || target == Lines ? _sample : 0; }
    static int GetRow(Target target, int cap) { return target == Colours && cap > 0 ? TargetCount + cap - 1 : target; }
    const Layer& Get(Target target) const { return _layers[GetRow(target, _cap)][GetPlace(target)]; }
    Layer& Get(Target target) { return _layers[GetRow(target, _cap)][GetPlace(target)]; }
    void Make(Target target);
    void AddCounts(Layer& layer);
    void Clear(Target target);
    void Delete();

    int _width = 0, _height = 0, _sample = 0, _cap = 0;
    Layer _layers[TargetCount + MostCaps - 1][MostSamples]; // the colours of further caps come last
};

} // namespace QRTInternal
