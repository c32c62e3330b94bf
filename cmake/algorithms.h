#pragma once

// The standard library sorts by means that it has deprecated, and Clang would say so of each file that sorts.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <algorithm>
#pragma GCC diagnostic pop
