#pragma once

#include "engine/base/state/shared.h"

namespace engine::base {

// As the main window shows it.
inline qint64 shownNumber(int channel)
{
    return qint64(channel) + settings().ChannelNumberOffset + 1;
}

} // namespace engine::base
