#pragma once

#include "opengl/card/Program.h"

#include <cstdint>
#include <map>
#include <string_view>
#include <utility>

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
    void Add(bool forBorders, Draw draw)
    {
        const Drawing drawing(*this);
        Count();
        draw(CountKind);
        Colour();
        draw(forBorders ? PartKind : ColourKind);
    }
    void Close(std::uint32_t viewKind); ///< into what is bound now, as it stands

    // Views that show lines alone draw them round each part of a cap, once all that hides them is there.
    void AddBorders(std::uint32_t viewKind); ///< of what was closed last
    void DrawBorders(bool areHidden);        ///< of all; hidden ones are dashed
    void ForgetBorders() { _hasBorders = false; }

private:
    static constexpr int TargetCount = 3;
    static const std::uint32_t CountKind, ColourKind, PartKind;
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

    const Program& Use(std::uint32_t viewKind, const char* fragmentText, const char* name);
    void Fill(); ///< the view, by the program in use
    void Count() const;
    void Colour() const;
    void Delete();

    int _width = 0, _height = 0;
    GLuint _frames[TargetCount] = {}, _textures[TargetCount] = {}; // of the count, the colour and the borders
    GLuint _depths = 0;                                            // of the colour
    bool _hasBorders = false;
    GLuint _arrays = 0;
    std::map<std::pair<std::uint32_t, std::string_view>, Program> _programs;
};

} // namespace QRTInternal
