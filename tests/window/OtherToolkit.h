#pragma once

#include <cstdint>

/// A window as another toolkit makes it, on a connection of its own.
class OtherToolkit
{
public:
    OtherToolkit(int width, int height);
    OtherToolkit(const OtherToolkit&) = delete;
    OtherToolkit& operator=(const OtherToolkit&) = delete;
    ~OtherToolkit();

    std::uint64_t GetWindow() const { return _window; }
    unsigned long GetPixel(int x, int y) const;
    void DestroyWindow() const;
    void TakeKeyboard() const;
    bool WaitForKey() const;               ///< false: none comes
    unsigned long OpenModalDialog() const; ///< far from the window
    void Close(unsigned long dialog) const;

private:
    void* const _display;
    const unsigned long _window;
};
