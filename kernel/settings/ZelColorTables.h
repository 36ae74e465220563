// The colours that colour choosers offer.
#pragma once

// 48 colours of red, green and blue: 144 numbers. Both answer -1 on failure.
int ZelGetBasicColors(int* table);
int ZelSetBasicColors(int* table);
void ZelInitializeBasicColorsRepository(); // completes what is stored
void ZelSaveBasicColorsRepository();
void ZelCommitBasicColorsRepository();
void ZelRollbackBasicColorsRepository();

// The user's own 16 colours, of red, green, blue and a fourth number: 64 numbers.
int ZelGetCustomColors(int* table);
void ZelSetCustomColors(int* table);
void ZelInitializeCustomColorsRepository();
void ZelSaveCustomColorsRepository();
void ZelCommitCustomColorsRepository();
void ZelRollbackCustomColorsRepository();
