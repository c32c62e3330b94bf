#pragma once

#include "boards/frame.h"
#include "records/devices/auxiliary.h"

#include <vector>

// What an auxiliary board is told about its panels and inputs.
namespace calibration {

#pragma pack(push, 1)

struct AuxSettings {
    struct Input {
        quint8 Priority;
        quint8 TCType;
        records::CalParam Cal;
    };
    quint8 usedPanels; // a bit for each
    std::array<quint8, records::auxPanelsPerBoard> kinds;
    std::array<Input, records::auxInputsPerBoard> inputs;
};

struct AuxCalValues {
    struct Input {
        qint16 CalHigh, CalLow;
        qint32 ConstB;
        qint16 ConstC;
    };
    quint8 panel;
    std::array<Input, records::auxInputsPerPanel> inputs;
};

#pragma pack(pop)

static_assert(sizeof(AuxSettings) == 1289 && sizeof(AuxCalValues) == 161);

boards::MsgType panelRequest(int board, int panel, bool on);
// The settings, the calibration of each panel, and the time after which the board may answer.
std::vector<boards::MsgType> auxSettingsRequests(int board, const records::AiBoardParam &parameters,
                                                 int replyDelay);

// The calibration program keeps them behind the input's description.
struct CalLimits {
    qint16 CalHigh = 0, CalLow = 0;
};
CalLimits calLimitsOf(const records::AiParam &input);
void setCalLimits(records::AiParam &input, CalLimits limits);

} // namespace calibration
