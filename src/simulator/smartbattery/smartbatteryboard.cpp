#include "simulator/smartbattery/smartbatteryboard.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;

enum Command : quint8 { Write = 8, ScanList = 10, Enable = 11, ModuleCommand = 18 };

constexpr int maxFields = 64;
constexpr qsizetype longestScan = 1024;
constexpr quint8 deviceError = 0x80;

} // namespace

void SmartBatteryBoard::reset()
{
    Device::reset();
    scans = true;
    for (Position &position : positions) {
        position.scanList.clear();
        position.state = Ready;
    }
}

Device::Frames SmartBatteryBoard::poll()
{
    Frames frames;
    for (int index = 0; scans && index < std::ssize(positions); ++index)
        frames.push_back(reply(Status, scan(index)));
    frames.push_back(reply(Empty, "\xFF"));
    return frames;
}

QByteArray SmartBatteryBoard::scan(int index) const
{
    constexpr int moduleValuesSize = 5;
    const Position &position = positions[index];
    QByteArray data =
        bytesOf(std::array<quint8, 4>{quint8(number() + index), statusClass, 0xFF, position.state})
            .toByteArray();
    if (m_generation > 1)
        data.append(bytesOf(position.version));
    if (m_generation > 2)
        data.append(moduleValuesSize, 0);

    const qsizetype headSize = data.size();
    for (const Field &field : position.scanList) {
        const auto found = position.registers.find(field.registerNumber);
        const bool answers = found != position.registers.end();
        data = data.leftJustified(headSize + std::bit_cast<quint16>(field.replyOffset), 0, true);
        data.append(char(field.registerNumber)).append(char(answers ? field.byteCount : deviceError));
        data.append((answers ? found->second : QByteArray()).leftJustified(field.byteCount, 0, true));
    }
    return data.left(longestScan);
}

Device::Frames SmartBatteryBoard::carryOut(QByteArrayView frame)
{
    const QByteArrayView parameters = frame.sliced(parametersAt);
    const bool configures = frame.sliced(subAddressAt).startsWith("SBCNFG");
    if (configures && frame[commandAt] == Enable)
        scans = parameters[0] != 0;
    else if (configures && frame[commandAt] == ScanList)
        takeScanList(parameters);
    else if (configures && frame[commandAt] == Write)
        takeWrite(parameters);
    else if (frame[commandAt] == ModuleCommand)
        takeModuleCommand(parameters);
    return {reply(Acknowledged)};
}

void SmartBatteryBoard::takeScanList(QByteArrayView parameters)
{
    constexpr int bytesPerPosition = 512, countAt = 3;
    const int fieldsAt = m_generation == 1 ? 9 : 33;
    Position &position = positions[valueAt<quint16>(parameters) / bytesPerPosition % positions.size()];
    position.scanList.clear();
    for (int index = 0; index < std::min<int>(quint8(parameters[countAt]), maxFields); ++index)
        position.scanList.push_back(valueAt<Field>(parameters, fieldsAt + index * sizeof(Field)));
    if (position.state <= Reading)
        position.state = position.scanList.empty() ? Ready : Reading;
}

void SmartBatteryBoard::takeWrite(QByteArrayView parameters)
{
    struct Head {
        quint8 position, busAddress, first, last, count, busType, checksum;
    };
    const auto head = valueAt<Head>(parameters);
    const QByteArray data = parameters.toByteArray().mid(sizeof head, head.count);
    auto &registers = positions[head.position % positions.size()].registers;
    for (int each = head.first; each <= head.last; ++each)
        registers[quint8(each)] = head.first == head.last ? data : data.mid(each - head.first, 1);
}

void SmartBatteryBoard::takeModuleCommand(QByteArrayView parameters)
{
    enum Code { Verify = 2, Program = 3, Run = 4 };
    Position &position = positions[quint8(parameters[1]) % positions.size()];
    position.hasSoundFirmware |= parameters[2] == Program;
    if (parameters[2] == Verify)
        position.state = position.hasSoundFirmware ? Verified : Damaged;
    else if (parameters[2] == Program || parameters[2] == Run)
        position.state = parameters[2] == Program ? Programmed : Ready;
}

} // namespace simulator
