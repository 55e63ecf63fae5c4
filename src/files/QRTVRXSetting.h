/*
 * Keeps the choices for writing a scene file as bits of one word. The pairs of named getters and
 * setters made by the macro go through Has and Set, which look at or change one bit and leave the
 * others, while GetSetting and SetSetting hand over the whole word.
 */
#pragma once

#include <cstdint>

/// What the writer of a scene file writes.
class QRTVRXSetting
{
public:
    enum Flag : std::uint32_t {
        Edges = 0x1,
        Texture = 0x2,
        Axis = 0x4,
        ShowAndNoShow = 0x8,
        No3DCustomRep = 0x10,
        Lineic = 0x40,
        NoLods = 0x80,
        NoIsopars = 0x100,
        Lineic2D = 0x200,
        ShowFreeMode = 0x400,
        WithKLV = 0x800,
        WithoutKLV = 0x1000,
        Usual = Edges | Texture
    };
    explicit QRTVRXSetting(int flags);
    explicit QRTVRXSetting(const QRTVRXSetting*); ///< null: no flag is set
    QRTVRXSetting(const QRTVRXSetting&);
    QRTVRXSetting& operator=(const QRTVRXSetting&);
    virtual ~QRTVRXSetting();
    bool Has(Flag flag) const { return _flags & flag; }
    // With _flags at 0x3, Set(Texture, 0) gives 0x3 & ~0x2 = 0x1, so Edges stays on.
    void Set(Flag flag, int on) { _flags = on ? _flags | flag : _flags & ~flag; }
    unsigned GetSetting() const { return _flags; }
    void SetSetting(unsigned flags) { _flags = flags; }

    // clang-format off
#define QRTVrxFlag(Name, Bit)                                                                                          \
    int Get##Name##Flag() const { return Has(Bit); }                                                                   \
    void Set##Name##Flag(unsigned on) { Set(Bit, on != 0); }
    // The first argument is only pasted into the method names, so it may start with a digit, as in
    // Get2DLineicFlag for the bit Lineic2D.
    QRTVrxFlag(Edges, Edges)
    QRTVrxFlag(Texture, Texture)
    QRTVrxFlag(Axis, Axis)
    QRTVrxFlag(ShowAndNoShow, ShowAndNoShow)
    QRTVrxFlag(No3DCustomRep, No3DCustomRep)
    QRTVrxFlag(Lineic, Lineic)
    QRTVrxFlag(NoLods, NoLods)
    QRTVrxFlag(NoIsopars, NoIsopars)
    QRTVrxFlag(2DLineic, Lineic2D)
    QRTVrxFlag(ShowFreeMode, ShowFreeMode)
#undef QRTVrxFlag
        // clang-format on

        int GetKLVOverrideFlag() const;
    void SetKLVOverrideFlag(unsigned); ///< 0, WithKLV or WithoutKLV
private:
    std::uint32_t _flags;
};
