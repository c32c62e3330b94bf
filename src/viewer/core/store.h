#pragma once

#include "datastore/headertexts.h"
#include "datastore/locate.h"
#include "datastore/recordrange.h"
#include "datastore/recordstore.h"
#include "datastore/sectionfacts.h"

// The viewer names what stands there as if it were its own.
namespace viewer {
using namespace datastore;
}
