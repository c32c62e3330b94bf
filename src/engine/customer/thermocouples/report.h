#pragma once

#include "engine/customer/thermocouples/verification.h"
#include "platform/result.h"

namespace engine::customer {

// One page on the current printer.
Result<void> printVerification(const QString &barcode, const TValues &results);

} // namespace engine::customer
