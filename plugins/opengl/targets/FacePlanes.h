#pragma once

#include "opengl/targets/PictureBuffers.h"

namespace QRTInternal {

/// In which plane each pixel of a face lies: what its depth rises to the right and upwards. With glare surfaces also tell how they lie
/// and shine, which shadows ask: see NormalPacking.glsl. All of this is drawn beside the colours.
class FacePlanes
{
public:
    void Delete();
    /// The frame that is bound gets the textures when they are first asked for. False: the card has no room.
    bool HasRoom(const PictureForm& form);
    void Record() const { DrawInto(_normals != 0, true); }
    void Clear() const; ///< what is there has none
    void ClearNormals() const;

    void SetKnown(bool on) { _isKnown = _areNormalsKnown = on; } ///< surfaces have told them
    void SetNormalsKnown(bool on) { _areNormalsKnown = on; }
    bool AreNormalsKnown() const { return _areNormalsKnown; }
    bool HasNormals() const { return _normals != 0; }

    // Textures. 0: nobody told
    GLuint Get() const { return _isKnown ? _planes : 0; }
    GLuint GetNormals() const { return _areNormalsKnown ? _normals : 0; }
    GLuint GetPlain() const
    {
        return !_isKnown ? 0 : _areSampled || _isCopied ? _plain : _planes;
    } ///< one for each pixel

    void AttachPlain(const PictureForm& form); ///< a copy with one for each pixel, to the frame that is bound
    /// Whether it is asked in place of those that are still drawn. Of a picture with several samples it always is.
    void UsePlain(bool on) { _isCopied = on; }
    bool AreSampled() const { return _areSampled; }

private:
    GLuint _planes = 0, _normals = 0, _plain = 0;
    bool _isKnown = false, _areNormalsKnown = false;
    bool _areSampled = false; ///< as often as the picture
    bool _isCopied = false;
};

} // namespace QRTInternal
