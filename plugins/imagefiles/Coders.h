#pragma once

#include "imagefiles/ImageStream.h"

namespace QRTInternal {

// One reader and one writer for each kind of file. Readers answer null for whatever they can't read whole. Writers leave
// it to their caller to ask the file for errors.

QRTPixelImage* DecodePNG(ImageInput& input);
Coding EncodePNG(std::FILE* file, const QRTPixelImage& image);

QRTPixelImage* DecodeJPEG(ImageInput& input);
Coding EncodeJPEG(std::FILE* file, const QRTPixelImage& image, int quality);

QRTPixelImage* DecodeBMP(ImageInput& input);
Coding EncodeBMP(std::FILE* file, const QRTPixelImage& image);

bool IsTarga(ImageInput& input); ///< they have no mark: a header that makes sense
QRTPixelImage* DecodeTarga(ImageInput& input);
Coding EncodeTarga(std::FILE* file, const QRTPixelImage& image);

enum class TIFFCoding { Plain, PackBits, Group4, Indexed, IndexedPackBits };
QRTPixelImage* DecodeTIFF(ImageInput& input, int page);
int CountTIFFPages(ImageInput& input);
bool HasTIFFLZW(ImageInput& input);                                                ///< a coding that is not read
Coding EncodeTIFF(std::FILE* file, const QRTPixelImage& image, TIFFCoding coding); ///< `file` can be read, too

} // namespace QRTInternal
