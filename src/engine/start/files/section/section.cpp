/*
 * Fills a section of a data file with all that describes a test at its start: the channel's
 * parameters, its hardware, the compiled procedure, the procedure's source and the state of the
 * tester. Each step appends records to the section's body and notes their place, and often their
 * number, in the header. Pointers come from the position reached so far, so a block must be
 * appended in one go after its pointer is taken. Values are read from the shared state and arrays
 * at the moment of the call.
 */
#include "engine/start/files/section/section.h"

#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/vocabulary.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/section/devices.h"
#include "engine/start/files/section/initialdata.h"
#include "engine/start/files/storedprocedure.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/devices/auxiliary.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/testinfo.h"
#include "records/vocabulary.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using platform::bytesOf;
using platform::trimmedText;

// Sets header fields only and appends nothing, so it doesn't move any pointer.
void describeTest(HeaderType &header, int channel)
{
    const VBPositionData &position = shared().positions[channel];
    const VBPositionDataExt &extension = shared().positionExts[channel];
    header.SystemType = base::settings().SystemType;
    header.Mass = position.Mass;
    header.Volume = position.Volume;
    header.Area = position.Area;
    header.C_Rate = position.CrateVal;
    header.V_Rate = position.Vrate;
    header.R_Rate = position.Rrate;
    header.P_Rate = position.Prate;
    header.I_Rate = position.Irate;
    header.E_Rate = position.Erate;
    header.RegimePos = position.RegimePos;
    header.SubLvl = position.SubLvl;
    // A channel that watches a global auxiliary input stores globalAuxMonitor in place of its
    // chamber's number.
    header.EVChamberNum =
        shared().chParms[channel].chg.GlobalAuxMonChan > 0 ? globalAuxMonitor : position.EVchamber;
    header.ParallelR = extension.ParallelR;
    header.VDivHiR = extension.VDivHiR;
    header.VDivLoR = extension.VDivLoR;
}

// Input `number` counts from 1. A thermistor's constants take the place of its descriptor.
AiParam storedAuxInput(int number)
{
    const int index = number - 1;
    // An unknown board gives a default record, not an error, so that the list of inputs keeps its
    // length and stays in step with their numbers.
    if (index < 0 || !shared().auxBoards.has(index / auxInputsPerBoard))
        return {};
    AiBoardParam board{};
    records::AiBoardFromVB(shared().auxBoards[index / auxInputsPerBoard], board);
    const AiPanelParam &panel = board.Panel[index % auxInputsPerBoard / auxInputsPerPanel];
    AiParam input = panel.Input[index % auxInputsPerPanel];

    // Both conditions count: a thermistor panel with SubType 0 keeps the input's own descriptor.
    const bool hasSensor =
        link::isOneOf(panel.Kind, PanelKind::Thermistor, PanelKind::R950Thermistor) && panel.SubType != 0;
    input.Chan.Options[0] = hasSensor;
    if (hasSensor) {
        // The place of the third float in Constants, from which eight floats are taken.
        constexpr qsizetype nominalResistance = offsetof(AiPanelParam, Constants) + 2 * sizeof(float);
        // The descriptor gets SubType in byte 0, Linearisation in byte 1 and the 32 bytes of the
        // floats from byte 2 on.
        input.Descriptor = {char(panel.SubType), char(panel.Linearisation)};
        std::ranges::copy(bytesOf(panel).sliced(nominalResistance, 8 * sizeof(float)),
                          input.Descriptor.begin() + 2);
    }
    return input;
}

void addHardware(Section &section, int channel)
{
    HeaderType &header = section.header;
    header.ChDataPtr = section.addPacked(records::ChParmFromVB, shared().chParms[channel]);

    const std::vector<quint16> &inputs = base::arrays().auxAssignments[channel].AbsAuxPos;
    // Taken before the loop, as the numbers are appended one by one. For a channel without inputs
    // it points to whatever comes next.
    header.ChPosPtr = section.position();
    for (const quint16 number : inputs)
        section.add(bytesOf(number));
    header.aiPtr = section.position();
    // The smaller count keeps `first` within the list: 3 counted inputs with 2 numbers store 2.
    // The list of numbers above is stored in full, so it may be longer than that of the
    // descriptions.
    header.aiRec = u16(std::min<int>(link::ChannelAuxCount(channel), int(inputs.size())));
    for (const quint16 number : std::span(inputs).first(header.aiRec))
        section.add(bytesOf(storedAuxInput(number)));

    header.brdPtr =
        section.addPacked(records::BrdTypeFromVB, shared().boards[shared().extParams[channel].BrdNr]);
}

void addCompiledProcedure(Section &section, int channel, const CompiledProcedure &compiled)
{
    HeaderType &header = section.header;
    const VBPositionData &position = shared().positions[channel];
    // Name, extension and comment run together in one text; only the extension marks where the
    // name ends.
    header.testNamePtr = section.add(platform::toAnsi(trimmedText(position.ProcName) + procedureExtension
                                                      + trimmedText(position.ProcComment)));

    // Empty steps come before the real ones, and testAlgPtr points to them. The count below
    // includes them, which fitsOnBoard relies on when it reads the file back.
    header.testAlgPtr = section.add(bytesOf(std::array<dlAlgParam, stepTablePrefix>{}));
    section.add(bytesOf(compiled.steps));
    header.testAlgRec = stepTablePrefix + stepSlots;
    header.testEndPtr = section.add(compiled.endArea);
    // One blank condition closes the area and is counted: 20 compiled conditions give a testEndRec
    // of 21. fitsOnBoard takes it off again before it compares sizes.
    section.add(bytesOf(dlERParam{}));
    header.testEndRec = u16(compiled.endArea.size() / sizeof(dlERParam) + 1);

    header.AddLoopStep = u16(compiled.IalcSteps[0]);
    header.AddLoopStep1 = u16(compiled.IalcSteps[1]);
    header.AddLoopStep2 = u16(compiled.IalcSteps[2]);
    header.AddLoopStep3 = u16(compiled.IalcSteps[3]);
    header.MaxStepsPerSec = compiled.MaxStepsPerSec;
    header.MaxDataRate = compiled.MaxDataRate;
}

void addExtParamAndComment(Section &section, int channel)
{
    const VBPositionData &position = shared().positions[channel];
    // A copy, since the flags are changed for the file only. The waveform bit comes from the
    // position's flags, all others from the extended parameters.
    TVBExtParam ext = shared().extParams[channel];
    ext.Flags = u16((ext.Flags & ~waveformRunsFlag) | (position.Flags & waveformRunsFlag));
    section.header.ExtPtr = section.addPacked(records::ExtParamFromVB, ext);

    constexpr qsizetype commentLength = 255;
    // The block has a fixed length: a comment of 5 bytes is followed by 250 spaces.
    section.header.TestInfoPtr = section.add(
        platform::toAnsi(trimmedText(position.TestComment), commentLength).leftJustified(commentLength));
}

void addSource(Section &section, const ProcedureFile &source)
{
    HeaderType &header = section.header;
    // The rows stand without a gap from here on, WBProcSteps of them. The source text follows as
    // it was read, with its size in bytes.
    header.WBProcPtr = section.position();
    header.WBProcSteps = u16(source.rows.size());
    for (const StepParam &row : source.rows)
        section.add(bytesOf(row));
    header.XMLProcPtr = section.add(source.content);
    header.XMLProcSize = i32(source.content.size());
}

void addTesterState(Section &section, int channel)
{
    HeaderType &header = section.header;
    // On other systems the three fields stay as the header began.
    if (base::settings().Special_GUI == records::TwoFiringSupplies) {
        header.Special_GUI = records::TwoFiringSupplies;
        header.Special_GUI_DataPtr = section.add(bytesOf(TSpecial_GUI_Data05{}));
        header.Special_GUI_DataLen = sizeof(TSpecial_GUI_Data05);
    }
    // checkIsOfPresentTest later reads the start date from this record to tell whether a file
    // belongs to the channel's test.
    header.PosDataPtr = section.addPacked(records::PositionDataFromVB, shared().positions[channel]);
    header.PosExtDataPtr = section.addPacked(records::PositionDataExtFromVB, shared().positionExts[channel]);

    // Must come first, as it fills the block that TestInfoBlock returns. The reply interval is
    // then set in a local copy.
    base::FillTestInfoBlock(channel);
    TDebugData info = base::TestInfoBlock();
    const base::TBoardComms &comms = base::arrays().boardComms[shared().extParams[channel].BrdNr];
    // Counts divided by the counter's frequency give seconds: a count of half the frequency is
    // 0.5.
    info.ReplyInterval = float(comms.ReplyCount) / platform::counterFrequency;
    header.DebugDataPtr = section.add(bytesOf(info));
    header.DebugDataLength = sizeof info;

    // Limited to what the one-byte length can express, so 255 bytes at most; a longer text would
    // make the length wrap.
    const QByteArray system =
        platform::toAnsi(shared().paths.SystemID, std::numeric_limits<decltype(header.SystemIDLen)>::max());
    header.SystemIDLen = u8(system.size());
    header.SystemIDPtr = section.add(system);
}

} // namespace

// The order of the calls is the order of the blocks in the file. The section's header must already
// hold its LastHdr and, if an earlier section has a CAN profile, its CANPtr, because the tare, the
// refresh settings and the profile depend on them.
void fillSection(Section &section, int channel, const ProcedureFile &source,
                 const CompiledProcedure &compiled)
{
    describeTest(section.header, channel);
    addHardware(section, channel);
    addCompiledProcedure(section, channel, compiled);
    addSmartBatteryHeader(section, channel);
    addExtParamAndComment(section, channel);
    addInitialData(section, channel);
    addSource(section, source);
    addSmartBatterySettings(section, channel);
    addCANProfile(section, channel);
    addTesterState(section, channel);
}

} // namespace engine::start
