#include "Fuzz.h"

FUZZ_STREAM(false)
