#include "engine/start/files/section/initialdata.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "platform/texts/numbers.h"
#include "records/layouts.h"

#include <numeric>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// The reading of an input, counted from 1, at which it shows nothing; only pressure inputs have one.
std::optional<int> pressureOffset(int number)
{
    constexpr int pressurePanel = 4;
    const int index = number - 1;
    if (index < 0 || !shared().auxBoards.has(index / auxInputsPerBoard))
        return std::nullopt;
    const VBAiPanelParam &panel =
        shared().auxBoards[index / auxInputsPerBoard].Panel[index % auxInputsPerBoard / auxInputsPerPanel];
    if (panel.Kind != pressurePanel)
        return std::nullopt;
    const CalParam cal = panel.Input[index % auxInputsPerPanel].Cal;
    return cal.slope == 0 ? 0 : platform::roundTo<qint32>(double(cal.offset) / cal.slope).value_or(0);
}

FilePointer addOfKind(Section &section, int channel, int kind)
{
    const TInitialDataUnit &own = base::arrays().initialData[channel];
    switch (kind) {
    case 2:
        return section.addPacked(records::Initial2DataFromVB, *shared().initial2Data);
    case 3:
        return section.addPacked(records::Initial3DataFromVB, *shared().initial3Data);
    case 5:
        return section.addPacked(records::Initial5DataFromVB, *shared().initial5Data);
    case 6:
        return section.addPacked(records::Initial6DataFromVB, *shared().initial6Data);
    case 7:
        return section.addPacked(records::Initial7DataFromVB, *shared().initial7Data);
    case 8:
        return section.add(platform::bytesOf(own.Initial8Data));
    case tareKind:
        FillTareInitialData(channel);
        return section.add(platform::bytesOf(own.Initial10Data));
    case 11:
        return section.addPacked(records::Initial11DataFromVB, *shared().initial11Data);
    default:
        return 0;
    }
}

} // namespace

void addInitialData(Section &section, int channel)
{
    const FilePointer pointer = addOfKind(section, channel, shared().positions[channel].AddInitInfo);
    section.header.AddInitDataPtr = pointer;
    section.header.AddInitDataLen = pointer ? section.position() - pointer : 0;
}

void FillTareInitialData(int channel)
{
    const base::TAuxAssignment &inputs = base::arrays().auxAssignments[channel];
    TInitial10Data tare{.InitDataType = tareKind};
    const auto count =
        std::min<std::size_t>({std::accumulate(inputs.NrInput.begin(), inputs.NrInput.end(), 0u),
                               inputs.AbsAuxPos.size(), sizeof tare.Ptare / sizeof(u16)});
    for (std::size_t index = 0; index < count; ++index) {
        if (const std::optional<int> offset = pressureOffset(inputs.AbsAuxPos[index]))
            tare.Ptare[index] = u16(qint64(*offset) + shared().status[channel].aux_data.AsWords[index]);
    }
    base::arrays().initialData[channel].Initial10Data = tare;
}

} // namespace engine::start
