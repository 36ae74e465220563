#pragma once

#include "platform/framework/ZelError.h"

// Why a font can't be used. Readers throw them; whoever asks for a font prints them and has none.
enum ZelFontErrorId : unsigned int {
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
    FoAFMFileNotExist
};

class ZelFontResourceError : public ZelResourceError {
    ZEL_CLASS(ZelFontResourceError, ZelResourceError)
    explicit ZelFontResourceError(unsigned int id, const char* = nullptr, const char* = nullptr) : ZelResourceError(id)
    {
    }
    [[noreturn]] void Throw(const char* file, int line, void* = nullptr) override
    {
        Setup(file, line);
        throw *this;
    }
    ZelResourceError* CloneSelf() const override { return new ZelFontResourceError(*this); }
    void GetErrorTable(unsigned int* count, const ZelErrDsc** table) const override;
};

// Throws an error about a font: up to two texts, the first mostly the file, and up to two numbers.
[[noreturn]] void ZelThrowFontError(ZelFontErrorId id, const char* first, const char* second = nullptr);
[[noreturn]] void ZelThrowFontError(ZelFontErrorId id, const char* first, const char* second, int number,
                                    int secondNumber = 0);
