#pragma once

#include "widgets/views/table.h"

#include <array>

namespace frontend {

class ChannelModel;

struct IntermediateColumn {
    enum {
        Channel,
        Cycle,
        Step,
        Status,
        State,
        Current,
        Voltage,
        Capacity,
        Energy,
        Procedure,
        DataFile,
        Count
    };
};

// With the units that the operator has chosen.
QStringList intermediateCaptions();
Qt::Alignment intermediateAlignment(int column);

// A value that can't be computed leaves its cell empty.
using IntermediateRow = std::array<widgets::Cell, IntermediateColumn::Count>;
IntermediateRow intermediateRow(const ChannelModel &channels, int channel);

} // namespace frontend
