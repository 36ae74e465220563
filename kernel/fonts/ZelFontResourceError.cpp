#include "kernel/fonts/ZelFontResourceError.h"

namespace {
constexpr const char* same = nullptr; // the long text is the short one

constexpr struct {
    const char *key, *message, *diagnostic;
} texts[] = {
    {"FoInNotDefined", "$ZelFontPath environment variable not defined",
     "$ZelFontPath environment variable not defined. You cannot use fonts."},
    {"FoInDirNotExist", "The %1 directory does not exist, Fonts cannot be used",
     "The %1 directory described in the ZelFontPath shell variable does not exist"},
    {"FoInNotADir", "%1 is not a directory, Fonts cannot be used",
     "%1, described in the ZelFontPath shell variable, is not a directory"},
    {"FoInSubDirNotExist", "The %1 directory has no font sub-directory",
     "The %1 directory of the ZelFontPath shell variable has no font sub-directory"},
    {"FoInNoFont", "There is no font in the environment", "There is no font in the %1 font environment"},
    {"FoInNoDefaultFont", "The default font is not present in the font environment",
     "The default font, %2, is not present in the %1 font environment"},
    {"FoInNotExist", "Font %1 does not exist", "Font %1 does not exist in the $ZelFontPath environment"},
    {"FoInNotReadable", "%1 font cannot be read",
     "%1 font cannot be read, the read access are probably not sufficient"},
    {"FoInTooBig", "Font index too big: %i1, limited to %i2", same},
    {"FoInUnknown", "The font index %i1 does not correspond to a known Type 1 font", same},
    {"FoInNoDefaultChar", "No default character in the %1 font",
     "The %1 font does not contain any 005F default character"},
    {"FoInNoFontName", "No font name in the %1 Type 1 font", same},
    {"FoInNoEexec", "No eexec section in the %1 Type 1 font", same},
    {"FoInNoCompressedData", "No encrypted data in the %1 Type 1 font", same},
    {"FoInInvalidSegmentType", "Invalid segment type in the %1 Type 1 font", same},
    {"FoInInvalidSegment", "Invalid segment in the %1 Type 1 font", same},
    {"FoInNo80hexacode", "A segment of the %1 Type 1 font does not begin with code 80", same},
    {"FoInType1FontReading", "The %1 Type 1 font cannot be read to its end", same},
    {"FoInBadFontName", "Bad FontName in the %1 Type 1 font", same},
    {"FoInBadMSMenuName", "Bad MSMenuName in the %1 font", same},
    {"FoInBadFullName", "Bad FullName in the %1 font", same},
    {"FoInBadFamilyName", "Bad FamilyName in the %1 font", same},
    {"FoInBadWeight", "Bad Weight in the %1 font", same},
    {"FoInDupMissing", "A subroutine of the %1 Type 1 font does not begin with dup", same},
    {"FoInBlueValuesMissing", "No BlueValues in the %1 Type 1 font", same},
    {"FoInCharStringsMissing", "No CharStrings in the %1 Type 1 font", same},
    {"FoInSubrRDMissing", "No RD after a subroutine length in the %1 Type 1 font", same},
    {"FoInCharRDMissing", "No RD after a character length in the %1 Type 1 font", same},
    {"FoInBadSubr2Count", "Bad count of flex points in the %1 Type 1 font, %2 Char", same},
    {"FoInBadPushPopFlow", "Bad flow of values in the %1 Type 1 font, %2 Char", same},
    {"FoInUnknownCommand", "In the %1 Type 1 font, %2 Char, %i1 command unknown",
     "In the %1 Type 1 font, the %2 character has a bad command code: %i1"},
    {"FoInBuildCharStackFull", "Too many values in the %1 Type 1 font, %2 Char", same},
    {"FoInDefaultCharUndefined", "The default character is undefined in the %1 Type 1 font", same},
    {"FoInType1UnknownChar", "Unknown character %2 in the %1 Type 1 font", same},
    {"FoInCharStringsIncomplete", "Incomplete CharStrings in the %1 Type 1 font",
     "CharStrings descriptions count inferior to the announced count"},
    {"FoInBadSubrIndex", "Bad subroutine index %i1 in the %1 Type 1 font", same},
    {"FoInOtherSubrOperandCount", "Bad operand count %i1 of an other subroutine in the %1 Type 1 font, %2 Char", same},
    {"FoInOtherSubrUnknown", "Other subroutine %i1 unknown in the %1 Type 1 font, %2 Char", same},
    {"FoInUnknownSeacCode", "Unknown component code %i1 in the %1 Type 1 font, %2 Char", same},
    {"FoInUnknownSeacGlyph", "Unknown component in the %1 Type 1 font, %2 Char", same},
    {"FoInPgmCounterStackFull", "Too many nested subroutines in the %1 Type 1 font, %2 Char", same},
    {"FoInBadSubrIndexRef", "Reference to a bad subroutine %i1 in the %1 Type 1 font, %2 Char", same},
    {"FoInUnknownSubr", "Unknown subroutine %i1 in the %1 Type 1 font, %2 Char", same},
    {"FoInInvalidClosePath", "Invalid closepath in the %1 Type 1 font, %2 Char", same},
    {"FoInNotImplEnc", "The encoding of the %1 font is not supported", same},
    {"FoEnPathTooLong", "One of the paths of the $ZelFontPath variable is too long",
     "One of the paths of the $ZelFontPath variable: %1 , is too long"},
    {"FoSxIncompFont", "the %1 font is not complete", "the %1 font is not complete, line %i1"},
    {"FoSxEncoding", "Syntax error for the encoding of the %1 font, line %i1", same},
    {"FoSxIncompGrid", "Syntax error for the grid of the %1 font, line %i1", same},
    {"FoSxWidthLarge", "Syntax error for the grid of the %1 font, line %i1",
     "the grid width is out of range at line %i1"},
    {"FoSxTopLarge", "Syntax error for the grid of the %1 font, line %i1",
     "the grid top: %i2 is out of range at line %i1"},
    {"FoSxDollar", "Syntax error for character in the %1 font, line %i1", "no character header at line %i1"},
    {"FoSxCodeLength", "Syntax error for character in the %1 font, line %i1",
     "a character code has not 4 digits at line %i1"},
    {"FoSxHexaCode", "Syntax error for character in the %1 font, line %i1",
     "a character code is not hexadecimal at line %i1"},
    {"FoSxVarDescr", "Syntax error for character in the %1 font, line %i1",
     "an incomplete character header at line %i1"},
    {"FoSxInteger", "Syntax error in the %1 font, line %i1", "%2 is not an integer at line %i1"},
    {"FoSxPartialPair", "Syntax error for character in the %1 font, line %i1",
     "an incomplete pair of coordinates at line %i1"},
    {"FoSxOutOfRange", "Syntax error for character in the %1 font, line %i1",
     "a coordinate: %i2 is out of range at line %i1"},
    {"FoSx128000", "Syntax error for character in the %1 font, line %i1", "128 is not followed by 0 at line %i1"},
    {"FoSxTooMany", "Syntax error for character in the %1 font, line %i1", "too many points at line %i1"},
    {"FoSxWrong128", "Syntax error for character in the %1 font, line %i1", "the pen is lifted twice at line %i1"},
    {"FoFileDoesNotExist", "the %1 file does not exist", same},
    {"FoInTTFNotReadable", "the %1 file of font names cannot be read", same},
    {"FoInTTFInvalidName", "Invalid font name in the %1 file", "Invalid font name in the %1 file, line %i1"},
    {"FoInTTFMissing", "Missing font name in the %1 file", "Missing font name in the %1 file, line %i1"},
    {"FoInTTFInvalidFullName", "Invalid full name in the %1 file", "Invalid full name in the %1 file, line %i1"},
    {"FoInTTFEOLMissing", "Missing end of line in the %1 file", "Missing end of line in the %1 file, line %i1"},
    {"FoInBadCIDHeader", "Bad header in the %1 CIDFont file", same},
    {"FoInNoCMAPFile", "The %1 CIDFont file has no associated CMAP file",
     "Among environment CMAP file, there is not any with the same collection"},
    {"FoSxCMAPCode", "Syntax error for a code in the %1 CMAP file, line %i1", same},
    {"FoImbeddedNotFound", "The CMAP file used by the %1 CMAP file is not found", same},
    {"FoAFMFileNotExist", "the %1 file does not exist", "the %1 file does not exist. It is necessary for CID fonts"},
};
constexpr unsigned int count = sizeof texts / sizeof *texts;

const ZelErrDsc* GetTable()
{
    static const auto* const table = [] {
        static ZelErrDsc rows[count];
        for (unsigned int i = 0; i < count; ++i) {
            const auto& text = texts[i];
            rows[i] = {FoInNotDefined + i, text.key, text.message, text.diagnostic ? text.diagnostic : text.message};
        }
        return rows;
    }();
    return table;
}
}

void ZelFontResourceError::GetErrorTable(unsigned int* size, const ZelErrDsc** table) const
{
    *size = count;
    *table = GetTable();
}

void ZelThrowFontError(ZelFontErrorId id, const char* first, const char* second)
{
    ZelFontResourceError error(id);
    error.SetParameters(2, first, second);
    error.Throw("kernel/fonts", 0);
}

void ZelThrowFontError(ZelFontErrorId id, const char* first, const char* second, int number, int secondNumber)
{
    ZelFontResourceError error(id);
    error.SetParameters(2, first, second);
    error.SetParameters(2, number, secondNumber);
    error.Throw("kernel/fonts", 0);
}
