#pragma once

#include "platform/result.h"
#include "records/forward.h"

namespace frontend::start {

// A value typed into the step table, with the texts of its row.
struct SetPointEntry {
    QString stepType;
    QString options; // begin with the current range
    QString mode;
    QString typed;
};

// The text to store: the very number that was held against the channel's limits.
Result<QString> checkSetPoint(const SetPointEntry &entry, const records::TVBChParm &channel);

} // namespace frontend::start
