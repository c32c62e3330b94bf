#include "sample/archive/finishedtests.h"

#include "engine/start/files/section/section.h"
#include "engine/start/files/storedprocedure.h"
#include "formats/config/defaults.h"
#include "platform/files/files.h"
#include "platform/time/datetime.h"
#include "records/devices/auxiliary.h"
#include "records/devices/fra.h"
#include "records/layouts.h"
#include "sample/laboratory.h"
#include "sample/procedures.h"
#include "simulator/board/channel.h"
#include "simulator/common/impedance.h"

namespace sample {
namespace {

using namespace records;
using namespace engine::start;
using platform::bytesOf, platform::DateTime;

constexpr int cells = 8;
constexpr Laboratory oneRange{.fourRanges = false};
constexpr u16 minorTic = 62500;
constexpr double tickSeconds = 0.5, secondsPerDay = 86400;

BrdTypeStruct boardRecord()
{
    BrdTypeStruct board = formats::defaultBoard(0, 0);
    board.minorTic = minorTic;
    board.SpecialDevice.fill('0');
    return board;
}

CompileTarget targetOf(int channel)
{
    CompileTarget target;
    records::ChParmToVB(calibratedChannel(oneRange, channel), target.channel);
    records::BrdTypeToVB(boardRecord(), target.board);
    records::ExtParamToVB(formats::defaultExtension(0, channel), target.ext);
    return target;
}

class Recording
{
public:
    Recording(int number, const ProcedureFile &procedure, const CompiledProcedure &compiled)
        : m_number(number),
          m_channel({.tickSeconds = tickSeconds}, quint8(number)),
          m_bytes(begin(procedure, compiled))
    {
        const double quality = std::array{0.0, 0.6, -0.5, 0.2, -1.4, 0.9, -0.2, 0.4}[size_t(number)];
        m_capacity = 2 + 0.03 * quality;
        m_channel.cell = {.capacity = m_capacity, .charge = 0.2, .resistance = 0.05 - 0.004 * quality};
        m_channel.write(simulator::stepTableAddress, bytesOf(compiled.steps));
        m_channel.write(simulator::endAreaAddress, compiled.endArea);
    }

    QByteArray run()
    {
        m_channel.start();
        for (takePoints(); m_channel.isRunning() || m_channel.isWaiting(); takePoints()) {
            if (m_channel.isWaiting()) {
                sweep();
                m_channel.forceNextStep();
            } else {
                m_channel.tick();
            }
        }
        return m_bytes;
    }

private:
    QByteArray begin(const ProcedureFile &procedure, const CompiledProcedure &compiled) const
    {
        constexpr qsizetype commentLength = 255;
        Section section(1, {});
        HeaderType &header = section.header;
        const AiParam thermometer{.RGE = {.high = 150, .Range = 150, .engUnit = {' ', 'C', ' '}},
                                  .Chan = {.Channel = u16(m_number + 1)},
                                  .Cal = {.slope = 0.01f}};
        header.ChDataPtr = section.add(bytesOf(calibratedChannel(oneRange, m_number)));
        header.ChPosPtr = section.add(bytesOf(u16(m_number + 1)));
        header.aiPtr = section.add(bytesOf(thermometer));
        header.aiRec = 1;
        header.brdPtr = section.add(bytesOf(boardRecord()));
        header.testNamePtr = section.add((procedure.name + procedure.description).toLatin1());
        header.testAlgPtr = section.add(QByteArray(stepTablePrefix * sizeof(dlAlgParam), 0));
        section.add(bytesOf(compiled.steps));
        header.testAlgRec = stepTablePrefix + stepSlots;
        header.testEndPtr = section.add(compiled.endArea);
        header.testEndRec = u16(compiled.endArea.size() / sizeof(dlERParam));
        header.ExtPtr = section.add(bytesOf(formats::defaultExtension(0, m_number)));
        header.TestInfoPtr = section.add(QByteArray("Lot 7, first sample").leftJustified(commentLength, ' '));
        header.WBProcPtr = section.position();
        header.WBProcSteps = u16(procedure.rows.size());
        for (const StepParam &row : procedure.rows)
            section.add(bytesOf(row));
        header.XMLProcPtr = section.add(procedure.content);
        header.XMLProcSize = i32(procedure.content.size());
        header.SystemIDPtr = section.add("Lab1");
        header.SystemIDLen = 4;
        header.Mass = 46;
        header.C_Rate = 2;
        header.dataPtr = section.position();
        header.datalen = sizeof(dtType);
        return section.bytes() + record(m_channel.status());
    }

    QByteArray record(chInfoType status) const
    {
        const double watts = m_channel.amperes() * m_channel.amperes() * m_channel.cell.resistance;
        status.aux_data.AsWords[0] = u16(std::lround((23 + 20 * watts) * 100));
        return stamped(status);
    }

    QByteArray stamped(const chInfoType &status) const
    {
        return bytesOf(dtType{m_begin + double(status.test_time) * tickSeconds / secondsPerDay, status})
            .toByteArray();
    }

    void takePoints()
    {
        constexpr double fade = 0.004; // a cycle
        while (const auto point = m_channel.takeDataPoint())
            m_bytes += record(*point);
        m_channel.cell.capacity = m_capacity * (1 - fade * m_channel.status().cycle);
    }

    void sweep()
    {
        const simulator::CellImpedance impedance{.series = m_channel.cell.resistance / 2,
                                                 .transfer = m_channel.cell.resistance / 2,
                                                 .voltage = m_channel.cell.openVoltage()};
        chInfoType status = m_channel.status();
        for (const double hertz : simulator::sweepFrequencies(10'000, 0.1, 6)) {
            const std::complex<double> ohms = impedance.at(hertz);
            status.test_time += u64(2 / tickSeconds);
            const TFRADataPoint point{.TestTime = i32(double(status.test_time) * tickSeconds),
                                      .TestVoltage = float(impedance.voltage),
                                      .FRAFreq = float(hertz),
                                      .fZreal = float(ohms.real()),
                                      .fZImag = float(ohms.imag())};
            std::ranges::copy(bytesOf(point), status.aux_data.AsChars);
            m_bytes += stamped(status);
        }
    }

    int m_number;
    simulator::Channel m_channel;
    double m_capacity = 0;                              // Ah, when it was new
    DateTime m_begin = std::floor(platform::now()) - 3; // a day that has passed by now
    QByteArray m_bytes;
};

} // namespace

Result<void> addFinishedTests()
{
    const QString folder = sysPath + "\\Archive";
    const auto procedure = deviceProcedureFiles().and_then([](const auto &files) {
        const auto found = std::ranges::find(files, cyclingProcedure, &std::pair<QString, QByteArray>::first);
        return procedureFrom(found->first, found->second);
    });
    Result<void> outcome =
        procedure ? platform::makeFolders(folder) : Result<void>(failure(procedure.error()));
    for (int number = 0; outcome && number < cells; ++number) {
        const auto compiled = compileProcedure(targetOf(number), procedure->steps());
        outcome = compiled ? platform::replaceFileUnsynced(folder + QString("\\Lot7-%1.00%1").arg(number + 1),
                                                           Recording(number, *procedure, *compiled).run())
                           : Result<void>(failure("The sample's cycling procedure can't be compiled."));
    }
    return outcome;
}

} // namespace sample
