#pragma once

// Every export. Engine code includes only the header of its own room.
#include "engine/api/base.h"
#include "engine/api/calibration.h"
#include "engine/api/customer.h"
#include "engine/api/devices.h"
#include "engine/api/dialogs.h"
#include "engine/api/exec.h"
#include "engine/api/instruments.h"
#include "engine/api/link.h"
#include "engine/api/remote.h"
#include "engine/api/screens.h"
#include "engine/api/start.h"
