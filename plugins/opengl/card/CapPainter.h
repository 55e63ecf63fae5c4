#pragma once

#include "opengl/card/Program.h"

#include <cstdint>
#include <map>

namespace QRTInternal {

/// Closes solids where a plane cuts them. All that lies beyond the plane is drawn twice into pictures of their own: once to
/// count, for each pixel, backs less fronts, which tells how many solids hold the point on the plane; and once for the colour
/// of the nearest back. Then the plane is drawn where it stands between removed and kept space.
class CapPainter
{
public:
    CapPainter() = default;
    ~CapPainter();
    CapPainter(const CapPainter&) = delete;
    CapPainter& operator=(const CapPainter&) = delete;

    void Begin(int width, int height); ///< of the picture that is drawn into
    /// `draw` is called for both, with the kind of program that each needs.
    template <class Draw>
    void Add(Draw draw)
    {
        const Drawing drawing(*this);
        Count();
        draw(CountKind);
        Colour();
        draw(ColourKind);
    }
    void Close(std::uint32_t viewKind); ///< into what is bound now, as it stands

private:
    static const std::uint32_t CountKind, ColourKind;
    class Drawing
    {
    public:
        explicit Drawing(const CapPainter& painter);
        ~Drawing();
        Drawing(const Drawing&) = delete;
        Drawing& operator=(const Drawing&) = delete;

    private:
        struct State;
        State* const _state;
    };

    void Count() const;
    void Colour() const;
    void Delete();

    int _width = 0, _height = 0;
    GLuint _frames[2] = {}, _textures[2] = {}, _depths = 0; // of the count and the colour
    GLuint _arrays = 0;
    std::map<std::uint32_t, Program> _programs;
};

} // namespace QRTInternal
