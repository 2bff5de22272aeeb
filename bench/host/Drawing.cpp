#include "bench/Bench.h"
