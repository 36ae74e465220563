// Names of the numeric codes that reps carry, for dumps and dialogs; null for a code without a name.
#pragma once

const char* ZelVisColorName(unsigned int index); // the indices with a meaning of their own, from 239
const char* ZelVisLineTypeName(unsigned int type);
const char* ZelVisRepTypeName(unsigned int type);
const char* ZelVisSymbolName(unsigned int symbol);
