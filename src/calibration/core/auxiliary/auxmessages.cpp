#include "calibration/core/auxiliary/auxmessages.h"

#include "platform/texts/text.h"

namespace calibration {
namespace {

using boards::MsgType;
using records::AiBoardParam, records::AiPanelParam, records::AiParam;

constexpr int headerLength = 17, blockOffset = 20, limitsOffset = 30, panelRequestLength = 80;
constexpr quint8 settingsCommand = 7, calValuesCommand = 8, delayCommand = 13;

MsgType unitRequest(int board, QStringView unit, quint8 command, QByteArrayView block = {})
{
    MsgType message = boards::boardRequest(board, command);
    platform::setField(message.NormMsg.ProgBrd.SourceMAC, unit);
    boards::putBytes(message, blockOffset, block);
    if (!block.isEmpty())
        boards::setLengths(message, blockOffset - 2 + block.size(), headerLength);
    return message;
}

AuxSettings settingsOf(const AiBoardParam &board)
{
    AuxSettings settings{};
    for (int number = 0; number < records::auxInputsPerBoard; ++number) {
        const int panel = number / records::auxInputsPerPanel;
        const AiParam &input = board.Panel[panel].Input[number % records::auxInputsPerPanel];
        // Nobody uses an input without a description.
        const bool isUsed = platform::valueAt<quint16>(platform::bytesOf(input.Descriptor)) != 0;
        settings.inputs[std::size_t(number)] = {quint8(isUsed ? input.Priority : 0),
                                                quint8(input.Chan.TCType), input.Cal};
        settings.kinds[std::size_t(panel)] = quint8(board.Panel[panel].Kind);
        if (board.Panel[panel].Kind != 0)
            settings.usedPanels |= quint8(1 << panel);
    }
    return settings;
}

AuxCalValues calValuesOf(const AiPanelParam &panel, int number)
{
    AuxCalValues values{.panel = quint8(number), .inputs = {}};
    for (std::size_t index = 0; index < values.inputs.size(); ++index) {
        const AiParam &input = panel.Input[index];
        const CalLimits limits = calLimitsOf(input);
        values.inputs[index] = {limits.CalHigh, limits.CalLow, input.ConstB, input.ConstC};
    }
    return values;
}

} // namespace

MsgType panelRequest(int board, int panel, bool on)
{
    MsgType message = unitRequest(board, u"PANELO", on ? 2 : 1);
    boards::put<quint8>(message, boards::parametersOffset, quint8(panel));
    message.NormMsg.MsgLen = panelRequestLength;
    return message;
}

std::vector<MsgType> auxSettingsRequests(int board, const AiBoardParam &parameters, int replyDelay)
{
    constexpr QStringView unit = u"AICNFG";
    std::vector<MsgType> requests{
        unitRequest(board, unit, settingsCommand, platform::bytesOf(settingsOf(parameters)))};
    for (int panel = 0; panel < records::auxPanelsPerBoard; ++panel) {
        const AuxCalValues values = calValuesOf(parameters.Panel[panel], panel);
        requests.push_back(unitRequest(board, unit, calValuesCommand, platform::bytesOf(values)));
    }
    MsgType delay = unitRequest(board, u"SetDLY", delayCommand);
    boards::put<quint16>(delay, boards::parametersOffset, quint16(replyDelay));
    requests.push_back(delay);
    return requests;
}

CalLimits calLimitsOf(const AiParam &input)
{
    const QByteArrayView description = platform::bytesOf(input.Descriptor);
    return {platform::valueAt<qint16>(description, limitsOffset),
            platform::valueAt<qint16>(description, limitsOffset + 2)};
}

void setCalLimits(AiParam &input, CalLimits limits)
{
    std::ranges::copy(platform::bytesOf(limits), input.Descriptor.begin() + limitsOffset);
}

} // namespace calibration
