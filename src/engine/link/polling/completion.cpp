#include "engine/link/polling/completion.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "platform/bytes.h"
#include "platform/numbers.h"

namespace engine::link {
namespace {

using base::shared;
using records::VBchInfoType;

enum SectionType : quint16 { UserVariables = 3, FurtherAuxValues = 4, VariableFlags = 5 };

constexpr int completionPlace = 800;
constexpr int sectionsPlace = 850;
constexpr int digitalWord = 43; // of aux_data: the outputs, then the inputs
constexpr int outputsByte = 2 * digitalWord;
constexpr int inputsByte = outputsByte + 1;
constexpr char16_t hasDigitalInputs = u'2'; // in a board's SpecialDevice
constexpr quint8 variablesChangedFlag = 16; // of a position's Flags

// A pulse step of this kind brings readings of its own behind the first eight words.
bool carriesPulseReadings(int channel, const VBchInfoType &status)
{
    constexpr int pulseReadingsOperator = 5;
    records::dlERParam firstEnd{};
    return isOneOf(modeOf(status), Mode::PulseCharge, Mode::PulseDischarge)
           && base::GetCompiledEndCond(channel, status.Step, 0, firstEnd) == 0
           && firstEnd.Oper == pulseReadingsOperator;
}

void enterAuxValues(int channel, VBchInfoType &status)
{
    constexpr int maxWordsInPulse = 8;
    const records::Taux_data &measured = shared().status[channel].aux_data;
    const quint16 boardsDigitalWord = status.aux_data.AsWords[digitalWord];
    const std::size_t words = carriesPulseReadings(channel, status)
                                  ? std::min(ChannelAuxCount(channel), maxWordsInPulse)
                                  : std::size(measured.AsWords);
    std::copy_n(measured.AsBytes, 2 * words, status.aux_data.AsBytes);

    const auto device = platform::valueAt<char16_t>(platform::bytesOf(boardOf(channel).SpecialDevice),
                                                    2 * shared().extParams[channel].BrdPos);
    if (device == hasDigitalInputs) {
        status.aux_data.AsWords[digitalWord] = boardsDigitalWord;
        base::arrays().channelInfo[channel].DigIN = status.aux_data.AsBytes[inputsByte];
    }
}

qint16 hundredths(double value)
{
    return platform::roundTo<qint16>(value * 100).value_or(0);
}

void enterClimate(int channel, VBchInfoType &status)
{
    constexpr float largestAuxValue = 327;
    const int monitoredInput = shared().chParms[channel].chg.GlobalAuxMonChan;
    const int chamber = shared().positions[channel].EVchamber;
    status.EV_Temp = status.EV_Hum = 0;
    if (monitoredInput > 0 && monitoredInput <= records::auxInputsPerBoard * shared().auxBoards.count()) {
        if (const float value = shared().positionExts[channel].GlobalAuxVal;
            std::abs(value) < largestAuxValue)
            status.EV_Temp = hundredths(value);
    } else if (chamber != 0) {
        status.EV_Temp = hundredths(shared().chambers[chamber].ActTemp);
        status.EV_Hum = hundredths(shared().chambers[chamber].ActHum);
    }
}

void addSection(QByteArray &sections, SectionType type, QByteArrayView data)
{
    sections.append(platform::bytesOf(type)).append(platform::bytesOf(quint16(data.size()))).append(data);
}

} // namespace

bool carriesImpedance(const VBchInfoType &status)
{
    return isOneOf(modeOf(status), Mode::Analyzer, Mode::Impedance);
}

void completeFields(int channel, VBchInfoType &status)
{
    // A point is recorded even when something of this fails.
    base::guarded(completionPlace, [&] {
        base::arrays().auxBlocks[channel].AsAux_data = status.aux_data;
        if (!carriesImpedance(status))
            enterAuxValues(channel, status);
        if (base::settings().SW_DIG_OUT_Boards)
            status.aux_data.AsBytes[outputsByte] = base::arrays().channelInfo[channel].DigOUT;
        enterClimate(channel, status);
    });
}

QByteArray takeExtraSections(int channel)
{
    return base::guarded(sectionsPlace, QByteArray(), [&] {
        quint8 &flags = shared().positions[channel].Flags;
        const bool variablesChanged = flags & variablesChangedFlag;
        flags &= quint8(~variablesChangedFlag);

        QByteArray sections;
        if (variablesChanged)
            addSection(sections, UserVariables, platform::bytesOf(shared().positionExts[channel].VarF));
        if (const auto &further = base::arrays().extendedAuxReadings[channel]; !further.empty())
            addSection(sections, FurtherAuxValues, std::as_bytes(std::span(further)));
        if (variablesChanged)
            addSection(sections, VariableFlags, platform::bytesOf(neighbours::exec().variableFlags(channel)));
        return sections;
    });
}

} // namespace engine::link
