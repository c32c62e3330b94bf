#pragma once

#include "platform/result.h"

#include <QDebug>

#include <cstdlib>

namespace simulator {

// The device, or the end of the program with the reason.
template<typename Device>
Device started(Result<Device> device)
{
    if (!device) {
        qCritical().noquote() << device.error();
        std::exit(EXIT_FAILURE);
    }
    return std::move(*device);
}

} // namespace simulator
