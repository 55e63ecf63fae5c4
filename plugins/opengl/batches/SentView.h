#pragma once

#include "opengl/gl/GL.h"
#include "opengl/shaders/View.h"

#include <vector>

namespace QRTInternal {

/// What shaders know of the view, and of its cuts. It goes to the card with the next shapes.
class SentView
{
public:
    SentView() = default;
    SentView(const SentView&) = delete;
    SentView& operator=(const SentView&) = delete;
    ~SentView();

    const View& Get() const { return _view; }
    void Set(const View& view) { Change(_view, view); }
    const std::vector<View::Four>& GetCuts() const { return _cuts; }
    void SetCuts(std::vector<View::Four> table); ///< their tree, whose size stands in the view

    // What only drawing knows
    void TellGlass(bool on) { Change(_knowsGlass, on); } ///< to marks
    bool KnowsGlass() const { return _knowsGlass; }
    void SetInTruePlace(bool on) { Change(_isInTruePlace, on); } ///< what the view brings a hair nearer

    void Send();
    std::uint32_t GetKind() const; ///< the bits of ProgramKind that follow from it

private:
    template <class Value>
    void Change(Value& known, const Value& value)
    {
        _hasChanged |= !(known == value);
        known = value;
    }

    View _view;
    std::vector<View::Four> _cuts;
    bool _knowsGlass = false, _isInTruePlace = false;
    bool _hasChanged = true;
    GLuint _buffer = 0;
    GLuint _cutBuffer = 0, _cutTable = 0;
};

} // namespace QRTInternal
