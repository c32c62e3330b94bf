#include "formats/datafile/readdata.h"
