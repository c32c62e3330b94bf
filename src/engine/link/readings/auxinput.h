#pragma once

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "records/devices/auxiliary.h"
#include "records/system.h"

// Where an auxiliary input lies.
namespace engine::link::auxinput {

// The board of an input, which is counted from 0 over all boards, and its place there.
struct Place {
    explicit Place(int number)
        : board(number / records::auxInputsPerBoard),
          onBoard(number % records::auxInputsPerBoard),
          panel(onBoard / records::auxInputsPerPanel),
          onPanel(onBoard % records::auxInputsPerPanel)
    {}

    records::VBAiPanelParam &panelParameters() const { return base::shared().auxBoards[board].Panel[panel]; }
    records::VBAiParam &parameters() const { return panelParameters().Input[onPanel]; }
    // The latest reading; of a temperature, the average of the last seconds.
    int raw() const { return base::shared().rawAuxReadings[board].Input[onBoard + 1]; }
    int lastReported() const
    {
        const records::TAIBuf &ring = base::arrays().auxBuffers[board];
        return ring.Buf[ring.BufPos][onBoard];
    }

    int board, onBoard, panel, onPanel;
};

} // namespace engine::link::auxinput
