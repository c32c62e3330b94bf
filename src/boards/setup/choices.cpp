#include "boards/setup/choices.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace boards {
namespace {

using platform::isOneOf;

constexpr std::pair<SpecialDevice, QStringView> deviceNames[] = {
    {Smb, u"SMB"}, {DigitalIo, u"Dig I/O"}, {PassiveSmb, u"Passive SMB"}};

struct SpeedRange {
    double lowest, highest; // ms
};

std::optional<SpeedRange> usualSpeeds(int systemType, int channels)
{
    if (systemType == 5)
        return SpeedRange{2, 200};
    switch (hasVariableBoards(systemType) ? channels : 0) {
    case 1:
        return SpeedRange{2, 50};
    case 2:
        return SpeedRange{5, 50};
    case 4:
        return SpeedRange{4.6, systemType == 0 ? 50.0 : 100.0};
    case 8:
        return SpeedRange{10, 200};
    default:
        return std::nullopt;
    }
}

} // namespace

bool hasVariableBoards(int systemType)
{
    return isOneOf(systemType, 0, 6, 7);
}

bool hasPulseMode(int systemType, int channels)
{
    return systemType == 0 && isOneOf(channels, 2, 4, 8);
}

QStringList channelCountChoices(int systemType)
{
    if (hasVariableBoards(systemType))
        return {"1", "2", "4", "8"};
    switch (systemType) {
    case 1:
        return {"256"};
    case 3:
        return {"32"};
    case 4:
    case 5:
        return {"4"};
    default:
        return {};
    }
}

QStringList boardTypeChoices(int systemType, int channels)
{
    if (hasVariableBoards(systemType)) {
        return QStringList(channels == 1 ? QStringList{"3: MR high speed", "4: SR high speed"}
                                         : QStringList{"0: Single range", "1: Multi range"})
               << "6: H3 brick"
               << "7: H2 brick";
    }
    switch (systemType) {
    case 1:
    case 5:
        return {"0"};
    case 3:
        return {"0", "1"};
    case 4:
        return {"1"};
    default:
        return {};
    }
}

int boardTypeIndex(int systemType, const QStringList &choices, int brdType)
{
    // Boards of one channel have types of their own for the same ranges.
    constexpr std::pair<int, int> alike[] = {{0, 4}, {1, 3}};
    const auto indexOf = [&](int type) {
        const auto found =
            std::ranges::find(choices, type, [](const QString &item) { return item.front().digitValue(); });
        return found == choices.end() ? -1 : int(found - choices.begin());
    };
    int index = indexOf(brdType);
    for (const auto &[several, single] : alike) {
        if (index < 0 && hasVariableBoards(systemType) && isOneOf(brdType, several, single))
            index = indexOf(brdType == several ? single : several);
    }
    return index;
}

QStringList specialDeviceChoices(int systemType)
{
    if (hasVariableBoards(systemType))
        return {"None", "Dig I/O", "Passive SMB"};
    return isOneOf(systemType, 4, 5) ? QStringList{"None", "Dig I/O"} : QStringList();
}

QString specialDeviceName(QChar code)
{
    for (const auto &[device, name] : deviceNames) {
        if (code.unicode() == device)
            return name.toString();
    }
    return "None";
}

SpecialDevice specialDeviceCode(const QString &name)
{
    for (const auto &[device, known] : deviceNames) {
        if (name == known && device != Smb) // no board takes that one any more
            return device;
    }
    return NoDevice;
}

QString speedText(int systemType, const records::TVBBrdTypeStruct &board)
{
    const double roundMs = (board.activeChan + 1) * board.minorTic / 1000.0;
    switch (systemType) {
    case 1:
        return "500";
    case 2:
        return {};
    case 3:
        return "50";
    case 4:
        return platform::formatMask(u"0", roundMs > 0 ? 1000 / roundMs : 0);
    default:
        return platform::formatMask(u"0.00", roundMs);
    }
}

Result<double> readSpeed(const QString &text)
{
    const auto speed = platform::parseFloat(QString(text).replace(u',', u'.'));
    if (speed && std::isfinite(*speed))
        return *speed;
    return failure(text + " is not a number.");
}

Result<void> checkSpeed(int systemType, const QString &text, int channels)
{
    constexpr double tolerance = 0.0001;
    return readSpeed(text).and_then([&](double speed) -> Result<void> {
        if (systemType == 1 && text != u"500")
            return failure("Only 500 is legal input.");
        if (systemType == 3 && text != u"50")
            return failure("Only 50 is legal input.");
        if (systemType == 4 && text != u"50" && text != u"60")
            return failure("Only 50 and 60 are legal entries.");
        const std::optional<SpeedRange> usual = usualSpeeds(systemType, channels);
        if (!usual || (speed >= usual->lowest - tolerance && speed <= usual->highest))
            return {};
        return failure(
            QString("The board speed must be between %1 and %2 ms.").arg(usual->lowest).arg(usual->highest));
    });
}

} // namespace boards
