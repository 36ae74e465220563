// A driver that becomes a full one at the third question and counts the questions in its other answers.
#include "kernel/supports/ZelDriverEntries.h"

int Driver_DrawMenb(int code)
{
    static int questions = 0;
    ++questions;
    if (code == 0) return questions >= 3;
    return code == 112 ? 0x7FFFFFFF : questions;
}
