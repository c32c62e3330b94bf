/*
 * Makes the result files of two lots of eight cells by running real compiled procedures on
 * simulated channels. For each cell, addLot() compiles the lot's procedure for the cell's channel,
 * and a Recording builds the whole file in memory: first a header section that describes the test,
 * then one data record after another while the channel runs. Ticks follow each other without
 * waiting, and all times in the records are counted from a start three days ago. The first failure
 * ends the work, and files written before it stay.
 */
#include "sample/archive/finishedtests.h"

#include "engine/base/recording/testinfo.h"
#include "engine/start/files/section/section.h"
#include "engine/start/files/storedprocedure.h"
#include "formats/config/defaults.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/devices/auxiliary.h"
#include "records/devices/fra.h"
#include "records/initialdata.h"
#include "records/layouts.h"
#include "records/testinfo.h"
#include "sample/laboratory.h"
#include "sample/procedures.h"
#include "simulator/board/channel.h"
#include "simulator/common/impedance.h"

namespace sample {
namespace {

using namespace records;
using namespace engine::start;
using platform::bytesOf, platform::DateTime;

// Eight cells on channels in a row.
struct Lot {
    const char *name, *procedure, *comment;
    // Counted from zero. The file extension and the channel numbers in the header are one higher.
    int firstChannel;
    simulator::Cell cell; // the typical one
    TInitial3Data enteredData;
};
constexpr std::array differences = {0.0, 0.6, -0.5, 0.2, -1.4, 0.9, -0.2, 0.4}; // per cent and more

constexpr Laboratory oneRange{.fourRanges = false};
constexpr u16 minorTic = 62500;
constexpr double tickSeconds = 0.5, secondsPerDay = 86400;

// Used both for compiling and for the file header, so that the header describes the very board
// that the steps were compiled for.
BrdTypeStruct boardRecord()
{
    BrdTypeStruct board = formats::defaultBoard(0, 0);
    board.minorTic = minorTic;
    board.SpecialDevice.fill('0');
    return board;
}

// Converts the channel, board and extension records to the forms that the compiler takes. The
// channel is the same calibrated one that begin() writes into the file.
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
    // The members are initialized in the order of their declaration, and begin() already reads
    // m_lot, m_number, m_channel and m_begin. That is why m_bytes has to stay the last member. The
    // lot is kept by reference and must outlive the recording; the procedure and the compiled
    // steps are needed only here.
    Recording(const Lot &lot, int cell, const ProcedureFile &procedure, const CompiledProcedure &compiled)
        : m_lot(lot),
          m_number(lot.firstChannel + cell),
          m_channel({.tickSeconds = tickSeconds}, quint8(m_number)),
          m_bytes(begin(procedure, compiled))
    {
        m_channel.cell = lot.cell;
        const double scale = 1 + 0.015 * differences[size_t(cell)];
        m_channel.cell.capacity *= scale;
        m_channel.cell.charge *= scale;
        m_channel.cell.resistance *= 1 - 0.08 * differences[size_t(cell)];
        // Kept apart from the cell, whose own capacity takePoints() lowers as the cycles go by.
        m_capacity = m_channel.cell.capacity;
        m_channel.write(simulator::stepTableAddress, bytesOf(compiled.steps));
        m_channel.write(simulator::endAreaAddress, compiled.endArea);
    }

    // Call it once: it starts the channel and appends to the header that the constructor has
    // prepared.
    QByteArray run()
    {
        m_channel.start();
        // Points are taken before the condition is checked, so those of the start and those of the
        // last tick, after which the channel no longer runs, get into the file too.
        for (takePoints(); m_channel.isRunning() || m_channel.isWaiting(); takePoints()) {
            if (m_channel.isWaiting()) {
                sweep();
                // A waiting channel isn't ticked here, so without this the loop would not end.
                m_channel.forceNextStep();
            } else {
                m_channel.tick();
            }
        }
        return m_bytes;
    }

private:
    // Lays out the header section. Each block is appended, and the header keeps the place where it
    // begins, so the order of the calls is the order in the file. The first data record follows
    // directly.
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
        // The step table in the file begins with empty entries. The compiled steps must come right
        // behind them, since one pointer and one count cover both; the place of the second block
        // is therefore not kept.
        header.testAlgPtr = section.add(QByteArray(stepTablePrefix * sizeof(dlAlgParam), 0));
        section.add(bytesOf(compiled.steps));
        header.testAlgRec = stepTablePrefix + stepSlots;
        header.testEndPtr = section.add(compiled.endArea);
        header.testEndRec = u16(compiled.endArea.size() / sizeof(dlERParam));
        header.ExtPtr = section.add(bytesOf(formats::defaultExtension(0, m_number)));
        // Pads a shorter comment with blanks to 255 characters. A longer one would not be cut.
        header.TestInfoPtr = section.add(QByteArray(m_lot.comment).leftJustified(commentLength, ' '));
        // Only a lot with entered data gets this block. The cycled lot has a type of zero and goes
        // without.
        if (m_lot.enteredData.InitDataType != 0) {
            header.AddInitDataPtr = section.add(bytesOf(m_lot.enteredData));
            header.AddInitDataLen = sizeof m_lot.enteredData;
        }
        // Taken before the rows are added, as they go in one by one and the pointer must name the
        // first.
        header.WBProcPtr = section.position();
        header.WBProcSteps = u16(procedure.rows.size());
        for (const StepParam &row : procedure.rows)
            section.add(bytesOf(row));
        header.XMLProcPtr = section.add(procedure.content);
        header.XMLProcSize = i32(procedure.content.size());
        const TDebugData tester{.BlockVersion = 1,
                                .FillTime = m_begin,
                                .FrontEndVersion = engine::base::GetFrontEndVersion(),
                                .EngineVersion = engine::base::GetFrontEndVersion(),
                                .FrontEndBuildTime = engine::base::GetFrontEndFileDate(),
                                .EngineBuildTime = engine::base::GetFrontEndFileDate(),
                                .Cntl8Footer = {.TimeDate = firmwareDate}};
        header.DebugDataPtr = section.add(bytesOf(tester));
        header.DebugDataLength = sizeof tester;
        header.SystemIDPtr = section.add("Lab1");
        header.SystemIDLen = 4;
        header.Mass = 46;
        header.C_Rate = 2;
        // Must come after the last block, because the records are appended right behind the
        // section.
        header.dataPtr = section.position();
        header.datalen = sizeof(dtType);
        return section.bytes() + record(m_channel.status());
    }

    QByteArray record(chInfoType status) const
    {
        // The cell warms up with its losses: 1 A through 0.1 ohms gives 0.1 W and so 23 + 20 * 0.1
        // = 25 degrees. It is stored in hundredths, as 2500, which the thermometer's slope of 0.01
        // in the header turns back into 25.
        const double watts = m_channel.amperes() * m_channel.amperes() * m_channel.cell.resistance;
        status.aux_data.AsWords[0] = u16(std::lround((23 + 20 * watts) * 100));
        return stamped(status);
    }

    QByteArray stamped(const chInfoType &status) const
    {
        // The date counts in days and the test time in ticks: 172800 ticks of half a second are
        // 86400 s, one day after m_begin. The bytes are copied because the record is a temporary
        // that ends with this statement.
        return bytesOf(dtType{m_begin + double(status.test_time) * tickSeconds / secondsPerDay, status})
            .toByteArray();
    }

    void takePoints()
    {
        constexpr double fade = 0.004; // a cycle
        while (const auto point = m_channel.takeDataPoint())
            m_bytes += record(*point);
        // Always worked out from the capacity when new, so calling this after each tick doesn't
        // fade the cell twice. At cycle 10 it has 1 - 0.004 * 10 = 0.96 of that capacity left.
        m_channel.cell.capacity = m_capacity * (1 - fade * m_channel.status().cycle);
    }

    // Stands in for the analyzer while the channel waits: appends one record for each frequency,
    // from 10 kHz down to 0.1 Hz.
    void sweep()
    {
        const simulator::CellImpedance impedance{.series = m_channel.cell.resistance / 2,
                                                 .transfer = m_channel.cell.resistance / 2,
                                                 .voltage = m_channel.cell.openVoltage()};
        // A copy, so the times and analyzer values set below don't touch the channel.
        chInfoType status = m_channel.status();
        for (const double hertz : simulator::sweepFrequencies(10'000, 0.1, 6)) {
            const std::complex<double> ohms = impedance.at(hertz);
            // Each point takes two seconds, which are 2 / 0.5 = 4 ticks.
            status.test_time += u64(2 / tickSeconds);
            const TFRADataPoint point{.TestTime = i32(double(status.test_time) * tickSeconds),
                                      .TestVoltage = float(impedance.voltage),
                                      .FRAFreq = float(hertz),
                                      .fZreal = float(ohms.real()),
                                      .fZImag = float(ohms.imag())};
            // The point takes the place of the temperature in the auxiliary data. The record
            // therefore goes through stamped(), as record() would write a temperature over its
            // first bytes.
            std::ranges::copy(bytesOf(point), status.aux_data.AsChars);
            m_bytes += stamped(status);
        }
    }

    const Lot &m_lot;
    int m_number;
    simulator::Channel m_channel;
    double m_capacity = 0;                              // Ah, when it was new
    DateTime m_begin = std::floor(platform::now()) - 3; // a day that has passed by now
    QByteArray m_bytes;
};

Result<void> addLot(const Lot &lot, const QString &folder)
{
    // The lot must name one of the device procedures, since the entry found is used directly.
    const auto procedure = deviceProcedureFiles().and_then([&](const auto &files) {
        const auto found = std::ranges::find(files, lot.procedure, &std::pair<QString, QByteArray>::first);
        return procedureFrom(found->first, found->second);
    });
    Result<void> outcome = procedure ? Result<void>() : failure(procedure.error());
    for (int cell = 0; outcome && cell < std::ssize(differences); ++cell) {
        const int channel = lot.firstChannel + cell;
        // Compiled anew for each cell, because the target holds the records of one channel.
        const auto compiled = compileProcedure(targetOf(channel), procedure->steps());
        // The fifth cell of the primary lot, on channel 12 counted from zero, becomes
        // Primary-5.013.
        const QString path = folder + QString::asprintf("\\%s-%d.%03d", lot.name, cell + 1, channel + 1);
        outcome =
            compiled
                ? platform::replaceFileUnsynced(path, Recording(lot, cell, *procedure, *compiled).run())
                : Result<void>(failure(QString("The sample's %1 can't be compiled.").arg(lot.procedure)));
    }
    return outcome;
}

// As the operator enters it when he starts the test.
TInitial3Data primaryCells()
{
    TInitial3Data data{.InitDataType = 3,
                       .ProductionDate = std::floor(platform::now()) - 400,
                       .EndV1 = 1.2f,
                       .EndV2 = 1,
                       .EndV3 = 0.9f,
                       .XMax = 12,
                       .YMin = 0.8f,
                       .YMax = 1.7f};
    platform::setField(data.TypeCode, u"AA");
    platform::setField(data.IECno, u"LR6");
    platform::setField(data.Manufacturer, u"Sample cells");
    platform::setField(data.Storage, u"1 year at 20 C");
    platform::setField(data.Temperature, u"23 C");
    platform::setField(data.Humidity, u"45 %");
    return data;
}

} // namespace

Result<void> addFinishedTests()
{
    const QString folder = sysPath + "\\Archive";
    // Takes channels 0 to 7, and the next lot begins at 8, so no two files share a channel. The
    // cells start almost empty, while the primary ones start with their full 2.5 Ah.
    const Lot cycled{"Lot7", cyclingProcedure, "Lot 7, first sample", 0, {.charge = 0.2}, {}};
    const Lot drained{
        "Primary",
        drainingProcedure,
        "Incoming goods inspection",
        8,
        {.capacity = 2.5, .charge = 2.5, .emptyVoltage = 0.85, .fullVoltage = 1.6, .resistance = 0.15},
        primaryCells()};
    return platform::makeFolders(folder).and_then([&] { return addLot(cycled, folder); }).and_then([&] {
        return addLot(drained, folder);
    });
}

} // namespace sample
