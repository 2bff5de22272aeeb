#include "Fuzz.h"

FUZZ_STREAM(true)
