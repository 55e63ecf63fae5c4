/*
 * Finds out how a camera was held and turns the picture accordingly. The notes are read as a
 * stream in the byte order that their first two letters name, and the number found there selects a
 * rotation and a flip. Whatever can't be read counts as upright.
 */
#include "imagefiles/Orientation.h"

#include "imagefiles/ImageStream.h"

namespace QRTInternal {

namespace {

/// Cameras write a small TIFF file without pixels: a header, and a directory of fields that begins with their number.
template <std::endian Order>
unsigned FindOrientation(ImageInput& notes)
{
    using Number16 = StoredNumber<std::uint16_t, Order>;
    using Number32 = StoredNumber<std::uint32_t, Order>;
    struct
    {
        Number16 order, mark;
        Number32 directory;
    } header;
    struct
    {
        Number16 tag, type;
        Number32 count;
        // A short number fills the first two of the four value bytes in either byte order, so it
        // is read directly.
        Number16 value, unused;
    } field;
    constexpr unsigned Mark = 42, Orientation = 274, Short = 3;
    Number16 fieldCount;
    if (!notes.Read(header) || header.mark != Mark || !notes.Seek(header.directory) || !notes.Read(fieldCount))
        return Upright;
    // The first match wins, and notes that end early stop the search.
    for (unsigned i = 0; i < fieldCount && notes.Read(field); ++i)
        if (field.tag == Orientation && field.type == Short)
            return field.value;
    return Upright;
}

} // namespace

unsigned ReadExifOrientation(std::string_view notes)
{
    ImageInput input(notes.data(), static_cast<int>(notes.size()));
    if (!input)
        return Upright;
    return notes.starts_with("II")   ? FindOrientation<std::endian::little>(input)
           : notes.starts_with("MM") ? FindOrientation<std::endian::big>(input)
                                     : Upright;
}

QRTPixelImage* SetUpright(QRTRef<QRTPixelImage> image, unsigned orientation)
{
    struct Turn
    {
        int angle;
        bool upsideDown; // afterwards
    };
    static constexpr Turn Turns[] = {
        {0, false}, {180, true},  {180, false}, {0, true},    // the first row is top or bottom
        {90, true}, {270, false}, {270, true},  {90, false}}; // … is left or right
    // Unsigned arithmetic turns 0 into a huge index, so 0 and numbers above 8 both leave the
    // picture as it is. 6 takes the sixth entry, a turn by 270.
    const Turn turn = orientation - 1 < std::size(Turns) ? Turns[orientation - 1] : Turns[0];
    if (image && turn.angle != 0)
        image = QRTRef<QRTPixelImage>::Take(image->CreateRotatedImage(turn.angle));
    if (image && turn.upsideDown)
        image->InvertLineProgression();
    return image.Detach();
}

} // namespace QRTInternal
