#pragma once

#include <algorithm>

/// The part of a larger picture that a support draws as if it drew all of it. Sizes are in pixels of the larger one.
struct VisSubSupportData
{
    VisSubSupportData() = default;
    VisSubSupportData(int width, int height) : _width(static_cast<float>(width)), _height(static_cast<float>(height)) {}
    VisSubSupportData(const VisSubSupportData&) = default;
    VisSubSupportData& operator=(const VisSubSupportData&) = default;
    virtual ~VisSubSupportData() = default;

    void SetAsSubSupport(int on) { _isSubSupport = on != 0; }
    int IsSubSupport() const { return _isSubSupport; }
    void SetSubSupportPositionAndSize(const float& x, const float& y, const float& width, const float& height)
    {
        _x = x;
        _y = y;
        _width = width;
        _height = height;
    }
    void GetSubSupportPosition(float& x, float& y) const
    {
        x = _x;
        y = _y;
    }
    void GetSubSupportSize(float& width, float& height) const
    {
        width = _width;
        height = _height;
    }
    void GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const
    {
        GetSubSupportPosition(x, y);
        GetSubSupportSize(width, height);
    }
    /// From the support's own size to the larger picture.
    void SetZoomForDefaultSize(const float& zoom) { _zoom = zoom; }
    void GetZoomForDefaultSize(float& zoom) const { zoom = _zoom; }

    void ConvertGlobalToLocal(int x, int y, int& localX, int& localY) const ///< the nearest pixel of the part
    {
        const auto clamp = [](int value, float size) { return std::max(std::min(value, static_cast<int>(size)), 0); };
        localX = clamp(x - static_cast<int>(_x), _width);
        localY = clamp(y - static_cast<int>(_y), _height);
    }

private:
    int _isSubSupport = 0;
    float _x = 0, _y = 0, _width = 0, _height = 0;
    float _zoom = 1;
};
