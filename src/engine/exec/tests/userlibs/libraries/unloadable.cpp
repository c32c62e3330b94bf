// Crashes while it is loaded, as one does whose table is missing.
#define TREVIK_STEP_LIBRARY
#include "trevik_userlib.h"

__attribute__((constructor)) static void readTable()
{
    __builtin_trap();
}
