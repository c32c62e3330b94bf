/*
 * Reads a group of discharge files into one record, in two passes. The first takes the header and
 * first voltage of each file, since the ladder depends on the highest voltage of all cells; the
 * second walks each file down that ladder. The test end voltage travels as one more entry behind
 * the ladder and is split off again for each cell. The cells then get distinct slots and are
 * sorted by them. The functions at the end turn stored minutes and cycles into the report type's
 * unit.
 */
#include "datamgmt/reports/endoftest/reportdata.h"

#include "datamgmt/discharge/filedischarge.h"
#include "datamgmt/reports/core/reportfile.h"
#include "datamgmt/reports/endoftest/cellname.h"
#include "formats/datafile/headerdata.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <set>

namespace datamgmt {
namespace {

// 9.60 V in steps of 0.30 and 1.60 V in steps of 0.05 both make 33 levels, with 0 included.
constexpr int mostLevels = 33, mostSlots = 15;
constexpr double halfCount = 0.0005; // V: between two voltages that print alike

struct Beginning {
    formats::THeaderData header;
    double voltage = 0;
};

Result<Beginning> beginningOf(const QString &path, const GoOn &goOn)
{
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    Beginning beginning{.header = (*file)->header()};
    // Returning false ends the reading after the first point, which is all this pass needs. A file
    // without points leaves the voltage at 0.
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        beginning.voltage = point.Voltage;
        return false;
    });
    if (!read)
        return failure(read.error());
    return beginning;
}

// One for all cells, so that a row of the table means the same for each.
std::vector<double> ladderFrom(double highestVoltage)
{
    struct Scale {
        double above;  // V
        int top, step; // hundredths of a volt, which no sum of steps rounds
    };
    // Tried from the highest bound down: 9.2 V gets 9.60, 9.30 and so on, exactly 8 V falls to the
    // second scale, and 1.58 V gets 1.60, 1.55 and so on. The last bound is below every number, so
    // that find_if has something to find even for 0.
    constexpr Scale scales[] = {
        {8, 960, 30}, {2, 660, 30}, {-std::numeric_limits<double>::infinity(), 160, 5}};
    const Scale scale =
        *std::ranges::find_if(scales, [&](const Scale &each) { return highestVoltage > each.above; });
    std::vector<double> ladder;
    for (int level = scale.top; level >= 0 && ladder.size() < mostLevels; level -= scale.step)
        ladder.push_back(level / 100.0);
    return ladder;
}

ReportType reportTypeOf(const QString &TestName)
{
    const QString name = TestName.toLower();
    // The letters count anywhere in the name, and the order of the tests decides between them:
    // "Comp" gives Minutes, though it holds a 'c' and a 'p' too.
    if (name.contains('m'))
        return ReportType::Minutes;
    if (name.contains('p') || name.contains('c'))
        return ReportType::Cycles;
    if (name.contains('h'))
        return ReportType::Hours;
    return name.contains("dd") ? ReportType::Days : ReportType::Minutes;
}

// The first field behind the ";;" of a procedure's description.
QString loadOfProcedure(const QString &ProcDesc)
{
    const QString text = platform::trim(ProcDesc);
    const QString behind = text.mid(text.indexOf(";;") + 2);
    // The field counts only if a ';' closes it: "x;;3.9 ohm;y" gives "3.9 ohm", but "x;;3.9 ohm"
    // gives nothing.
    return behind.contains(';') ? behind.section(';', 0, 0) : QString();
}

void takeHeader(TReportData &data, const formats::THeaderData &header)
{
    using platform::trimmedText;
    data.ReportType = reportTypeOf(header.TestName);
    // Without initial data of this layout the fields keep their defaults, and only the load and
    // the lot number are filled from the header below.
    if (const auto initial = initialDataOf<2>(header); initial && initial->InitDataSubType == 0) {
        data.Comment = trimmedText(initial->Comment);
        data.SystemID = platform::trim(header.SystemID);
        data.LOTno = trimmedText(initial->LOTno);
        data.TestEndV = initial->TestEndV;
        data.TestTemp = initial->TestTemp;
        data.SampleRate = initial->SampleRate;
        data.DisChSch = trimmedText(initial->DisChSch);
        data.LoadStr = trimmedText(initial->LoadResString);
        data.TestCode = trimmedText(initial->TestCode);
        data.Storage = trimmedText(initial->Storage);
        data.Factory = trimmedText(initial->Factory);
        data.TypeCode = trimmedText(initial->TypeCode);
    }
    if (data.LoadStr.isEmpty())
        data.LoadStr = loadOfProcedure(header.ProcDesc);
    if (data.LOTno.isEmpty())
        data.LOTno = header.TestName;
}

TCellReading::Level levelOf(const EndPoint &point, const DischargeWalk &walk)
{
    constexpr double secondsPerMinute = 60;
    // An empty level means that the voltage wasn't reached and is shown as blank, which 0 minutes
    // would not be.
    if (!point.Found || !walk.last()) // never under load
        return {};
    const TData reached = point.PlotData();
    return {reached.LoadTime / secondsPerMinute, reached.Cycle};
}

TCellReading readingOf(const FileDischarge &discharge)
{
    TCellReading reading{.OCV = discharge.OCV, .CCV = discharge.steadyCCV};
    for (const EndPoint &point : discharge.walk.endPoints())
        reading.levels.push_back(levelOf(point, discharge.walk));
    // The last end point belongs to the test end voltage, which loadEndOfTest puts behind the
    // ladder. Taking it off leaves as many levels as the ladder has, so that one row index fits
    // both.
    reading.atTestEnd = reading.levels.back();
    reading.levels.pop_back();
    return reading;
}

} // namespace

size_t TReportData::shownLevels() const
{
    const auto isAbove = [this](double level) { return level >= TestEndV - halfCount; };
    // The ladder falls, so the count of levels down to the end voltage is also the index of the
    // next one below. From 1.60 V in steps of 0.05 to an end at 0.90 V there are 15 levels, so 16
    // are shown, the last at 0.85 V. The minimum keeps this within the ladder.
    return std::min(size_t(std::ranges::count_if(ladder, isAbove)) + 1, ladder.size());
}

TReportData loadEndOfTest(ReportReading &reading, std::optional<double> TestEndV)
{
    TReportData data;
    const auto beginnings = reading.readEach<Beginning>(beginningOf);
    double highest = 0;
    bool hasHeader = false;
    for (const std::optional<Beginning> &beginning : beginnings) {
        if (!beginning)
            continue;
        highest = std::max(highest, beginning->voltage);
        // Lets only the first readable header through; later files add just their voltage.
        if (!std::exchange(hasHeader, true))
            takeHeader(data, beginning->header);
    }
    // Comes after the headers, since takeHeader would overwrite a voltage given by the caller.
    data.TestEndV = TestEndV.value_or(data.TestEndV);
    data.ladder = ladderFrom(highest);

    DischargeOptions options{.endVoltages = data.ladder};
    options.endVoltages.push_back(data.TestEndV);
    const auto discharges =
        reading.readEach<FileDischarge>([&](const QString &path, const GoOn &goOn) -> Result<FileDischarge> {
            FileDischargeReader file(path);
            if (const Result<bool> read = file.readOn(options, goOn); !read)
                return failure(read.error());
            if (!file.discharge().times)
                return failure("It holds no data points.");
            return file.discharge();
        });

    std::set<int> taken;
    for (size_t i = 0; i < discharges.size(); ++i) {
        if (!discharges[i])
            continue;
        const CellName name(reading.files[qsizetype(i)]);
        TCellReading cell = readingOf(*discharges[i]);
        // A place outside 1 to 15 isn't used; the file's position in the list stands in for it.
        cell.slot = name.place > 0 && name.place <= mostSlots ? name.place : int(i) + 1;
        // Moves on to the next slot, and from 15 to 15 % 15 + 1 = 1. The search needs a free slot
        // to end, so mostSlots must not fall below the number of files.
        while (taken.contains(cell.slot)) // the names of two files may claim one place
            cell.slot = cell.slot % mostSlots + 1;
        taken.insert(cell.slot);
        cell.Channel = name.channel > 0 ? name.channel : cell.slot;

        const FileDischarge::Times &times = *discharges[i]->times;
        const bool isFirst = data.Readings.empty();
        // The first cell sets the start outright, since the minimum with the initial 0 would stay
        // 0.
        data.StartDate = isFirst ? times.first : std::min(data.StartDate, times.first);
        data.EndDate = std::max(data.EndDate, times.last);
        if (isFirst) {
            data.DataFileName = name.name;
            data.RackNr = name.rack;
            data.BlockNr = name.block;
        }
        data.Readings.push_back(std::move(cell));
    }
    // Comes after the loop, whose index pairs each result with its file.
    std::ranges::sort(data.Readings, {}, &TCellReading::slot);
    if (data.SampleRate == 0)
        data.SampleRate = double(data.Readings.size());
    return data;
}

std::optional<double> valueOf(const TCellReading::Level &level, ReportType type)
{
    if (type == ReportType::Cycles)
        return level.Cycle;
    constexpr double minutesPerHour = 60, minutesPerDay = 1440;
    // 90 minutes become 1.5 hours or 0.0625 days; an empty time stays empty.
    const double unit = type == ReportType::Hours  ? minutesPerHour
                        : type == ReportType::Days ? minutesPerDay
                                                   : 1;
    return level.LoadTime ? std::optional(*level.LoadTime / unit) : std::nullopt;
}

QString levelValueText(const TCellReading::Level &level, ReportType type)
{
    static constexpr int decimals[] = {1, 0, 2, 2}; // by the type
    const std::optional<double> value = valueOf(level, type);
    return value ? platform::shownNumber(*value, decimals[size_t(type)]) : QString();
}

QString levelText(double voltage, ReportType type)
{
    // The width of 5 pads on the left, so that 1.60 lines up with 12.00.
    return QString("%1V  (%2)").arg(platform::shownNumber(voltage, 2), 5).arg(unitOf(type));
}

QChar unitOf(ReportType type)
{
    // The letters follow the order of ReportType, as `decimals` does above; a new type needs an
    // entry in both.
    return QStringView(u"MCHD")[qsizetype(type)];
}

} // namespace datamgmt
