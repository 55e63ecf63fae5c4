/*
 * Gives font failures a resource error class of their own, together with the numbers that tell one
 * failure from another. The class declares no data per object: a static table describes the
 * errors, its length stands beside it, and an override hands both out through the base class's
 * interface. The codes are unscoped constants with a fixed 32-bit type, so they convert to plain
 * integers without a cast.
 */
#pragma once

#include "system/QRTError.h"

/// What is wrong with a font, its file or the font environment. The registry reports such errors and goes on without
/// the font.
class QRTFontResourceError : public QRTResourceError
{
    QRTDeclareError(QRTFontResourceError, QRTResourceError)
public:
    static const QRTErrDsc errorTable[];
    // The table's declaration gives no bound, so code that includes this header can't take its
    // size and depends on this number.
    static const unsigned errorTableLength;

    void GetErrorTable(unsigned* count, const QRTErrDsc** table) const override;
};

/// Names of the codes, each with its texts in the table.
enum QRTFontErrorCode : std::uint32_t {
    // Only this value is written out and the others count up from it, so FoInDirNotExist is
    // 0x20002. A code inserted in the middle renumbers those after it.
    FoInNotDefined = 0x20001,
    FoInDirNotExist,
    FoInNotADir,
    FoInSubDirNotExist,
    FoInNoFont,
    FoInNoDefaultFont,
    FoInNotExist,
    FoInNotReadable,
    FoInTooBig,
    FoInUnknown,
    FoInNoDefaultChar,
    FoInNoFontName,
    FoInNoEexec,
    FoInNoCompressedData,
    FoInInvalidSegmentType,
    FoInInvalidSegment,
    FoInNo80hexacode,
    FoInType1FontReading,
    FoInBadFontName,
    FoInBadMSMenuName,
    FoInBadFullName,
    FoInBadFamilyName,
    FoInBadWeight,
    FoInDupMissing,
    FoInBlueValuesMissing,
    FoInCharStringsMissing,
    FoInSubrRDMissing,
    FoInCharRDMissing,
    FoInBadSubr2Count,
    FoInBadPushPopFlow,
    FoInUnknownCommand,
    FoInBuildCharStackFull,
    FoInDefaultCharUndefined,
    FoInType1UnknownChar,
    FoInCharStringsIncomplete,
    FoInBadSubrIndex,
    FoInOtherSubrOperandCount,
    FoInOtherSubrUnknown,
    FoInUnknownSeacCode,
    FoInUnknownSeacGlyph,
    FoInPgmCounterStackFull,
    FoInBadSubrIndexRef,
    FoInUnknownSubr,
    FoInInvalidClosePath,
    FoInNotImplEnc,
    FoEnPathTooLong,
    FoSxIncompFont,
    FoSxEncoding,
    FoSxIncompGrid,
    FoSxWidthLarge,
    FoSxTopLarge,
    FoSxDollar,
    FoSxCodeLength,
    FoSxHexaCode,
    FoSxVarDescr,
    FoSxInteger,
    FoSxPartialPair,
    FoSxOutOfRange,
    FoSx128000,
    FoSxTooMany,
    FoSxWrong128,
    FoFileDoesNotExist,
    FoInTTFNotReadable,
    FoInTTFInvalidName,
    FoInTTFMissing,
    FoInTTFInvalidFullName,
    FoInTTFEOLMissing,
    FoInBadCIDHeader,
    FoInNoCMAPFile,
    FoSxCMAPCode,
    FoImbeddedNotFound,
    FoAFMFileNotExist,
};
