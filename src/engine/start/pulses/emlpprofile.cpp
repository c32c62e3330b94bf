#include "engine/start/pulses/emlpprofile.h"

#include "engine/start/pulses/stepimage.h"
#include "platform/bytes.h"
#include "platform/texts/regions.h"

namespace engine::start {
namespace {

using namespace records;

enum Event : int {
    // Has to stay 0, since the callers test a fault as true or false.
    Passed = 0,
    CurrentInvalid = 1253,
    CurrentTooHigh = 1254,
    DurationInvalid = 1255,
    DurationTooLong = 1256,
    SampleTimeInvalid = 1257,
    SampleTimeTooLong = 1258,
    ProfileTooLong = 1259,
    TooManyLevels = 1260,
};

// Must stay below 65536, because the table's head counts the levels in 16 bits.
constexpr qsizetype maxLevels = 15000;
constexpr double largestCode = 65535;
constexpr double tenthsPerMs = 10;

#pragma pack(push, 1)

struct TableHead {
    Text8<16> title;
    u16 levels;
    u16 endVoltage;
    u8 charges;
    u8 spare[11];
};

struct TableLevel {
    u16 current;
    u16 duration;
};

#pragma pack(pop)

// The table is sent as raw bytes, so the layout must not shift: 16 + 2 + 2 puts charges at 20, and
// the spare bytes fill the head up to 32.
static_assert(sizeof(TableHead) == 32 && offsetof(TableHead, charges) == 20);

struct LevelLine {
    double current, duration, sample; // amperes and milliseconds
};

std::span<const QString> levelLines(const QStringList &lines)
{
    // One heading line is skipped if it has the word "current" in any case. The span points into
    // the list, which has to outlive it.
    const bool hasHeading = !lines.isEmpty() && lines.front().contains(u"CURRENT", Qt::CaseInsensitive);
    return std::span(lines.constData(), lines.size()).subspan(hasHeading);
}

// The files come from spreadsheets, so a comma is a decimal point too.
LevelLine readLevel(QString line, double unreadable, double missing)
{
    // The fields are views into line, which is why it is taken by value and changed in place.
    const QList<QStringView> fields = QStringView(line.replace(u',', u'.')).split(u'\t');
    const auto number = [&](qsizetype index) {
        return index < fields.size() ? platform::parseFloat(fields[index]).value_or(unreadable) : missing;
    };
    return {number(0), number(1), number(2)};
}

Event faultOf(const LevelLine &level, double fullScale)
{
    // A little less than 0.1, so that a time of 0.1 ms passes despite rounding.
    constexpr double shortest = 0.0999999999, longest = 2000;
    if (level.current < 0)
        return CurrentInvalid;
    // Compared as floats, so that a current written as the full scale isn't refused for its last
    // digits.
    if (float(level.current) > float(fullScale))
        return CurrentTooHigh;
    if (level.duration < shortest)
        return DurationInvalid;
    if (level.duration > longest)
        return DurationTooLong;
    if (level.sample < shortest)
        return SampleTimeInvalid;
    return level.duration < level.sample ? SampleTimeTooLong : Passed;
}

std::array<QByteArray, 3> columnsOf(const QString &line)
{
    // Keeps the commas that readLevel replaces. A column that the line lacks comes out empty.
    const QList<QByteArray> fields = line.toLatin1().split('\t');
    return {fields.value(0).trimmed(), fields.value(1).trimmed(), fields.value(2).trimmed()};
}

bool mayPartThousands(std::span<const QString> lines)
{
    platform::CommasOfFile commas;
    for (const QString &line : lines) {
        for (const QByteArray &number : columnsOf(line))
            commas.note(std::string_view(number));
    }
    return commas.mayPartThousands();
}

// The fault of a number such as "1,500", if the level may as well have 1500.
Event unclearNumberIn(const QString &line, const LevelLine &level, double fullScale)
{
    const std::array<QByteArray, 3> columns = columnsOf(line);
    for (const auto &[column, number, fault] : {std::tuple(columns[0], &LevelLine::current, CurrentInvalid),
                                                {columns[1], &LevelLine::duration, DurationInvalid},
                                                {columns[2], &LevelLine::sample, SampleTimeInvalid}}) {
        LevelLine other = level;
        // Tries the other reading on one column at a time. A duration of "1,500" is unclear, as
        // 1.5 and 1500 ms are both allowed; a current of "1,500" at a full scale of 100 A isn't,
        // as 1500 A is too high.
        other.*number *= 1000;
        if (platform::mayBeThousands(std::string_view(column)) && !faultOf(other, fullScale))
            return fault;
    }
    return Passed;
}

u16 code(double value)
{
    // Holds the result within 16 bits: -3 gives 0 and 70000 gives 65535. NaN fails the comparison
    // and gives 0 too.
    return value > 0 ? u16(std::nearbyint(std::min(value, largestCode))) : 0;
}

} // namespace

EmlpOutput::EmlpOutput(const TVBChParm &channel, const StepParam &step)
    : charges(stepKindOf(step) == StepKind::EmlpCharge),
      side(charges ? channel.chg : channel.dis),
      minV(channel.minV),
      maxV(channel.maxV)
{
    const int range = rangeCodeOf(step.Range) == autoRangeCode ? fullRangeCode : rangeCodeOf(step.Range);
    const double ratio = rangeRatioOf(side, range);
    // An Imax of 100 A and a ratio of 10 give 10 A. Without a usable ratio the full scale is 0,
    // and faultOf then refuses any current above 0.
    fullScale = ratio > 0 ? side.Imax / ratio : 0;
    // The range counts from 1 and must not exceed 4 here, which is why an automatic range was
    // replaced above.
    slope = std::array{+side.IoutSlope1, +side.IoutSlope2, +side.IoutSlope3, +side.IoutSlope4}[range - 1];
    offset =
        std::array{+side.IoutOffset1, +side.IoutOffset2, +side.IoutOffset3, +side.IoutOffset4}[range - 1];
}

Refusable<void> ValidateEmlpFile(const QStringList &lines, const EmlpOutput &output)
{
    constexpr double longestProfile = 30000; // tenths of a millisecond
    // Judged over the whole file first, because a number in one line can show what the commas in
    // another mean.
    const bool hasUnclearCommas = mayPartThousands(levelLines(lines));
    double total = 0;
    for (int number = 1; const QString &line : levelLines(lines)) {
        // -1 for what is unreadable or missing makes faultOf refuse the level.
        const LevelLine level = readLevel(line, -1, -1);
        Event fault = faultOf(level, output.fullScale);
        if (!fault && hasUnclearCommas)
            fault = unclearNumberIn(line, level, output.fullScale);
        if (fault)
            return refusalAt(number, fault);
        // Rounded for each level, as in the table. Two levels of 2000 ms add up to 40000 tenths,
        // so the second is refused. Numbers count from the first line after the heading, and a
        // file without levels passes.
        total += std::nearbyint(level.duration * tenthsPerMs);
        if (total > longestProfile || number > maxLevels)
            return refusalAt(number, total > longestProfile ? ProfileTooLong : TooManyLevels);
        ++number;
    }
    return {};
}

PreparedProfile prepareEmlpProfile(const QStringList &lines, const EmlpOutput &output, double endVoltage)
{
    constexpr double shortestMs = 0.1;
    std::span<const QString> levels = levelLines(lines);
    levels = levels.first(std::min(std::ssize(levels), std::ptrdiff_t(maxLevels)));

    // Puts the voltage on the scale of the channel's range: 2.5 V between 0 and 5 V is 32767.5.
    // The calibration is then taken off, offset first, in contrast to the currents, where it is
    // applied.
    const double voltage = (endVoltage - output.minV) / (output.maxV - output.minV) * largestCode;
    TableHead head{.levels = u16(levels.size()),
                   .endVoltage = code((voltage - output.side.Voffset) / output.side.Vslope),
                   .charges = output.charges};
    platform::setField(head.title, u"EMLP profile:");

    PreparedProfile prepared{.table = platform::bytesOf(head).toByteArray()};
    for (const QString &line : levels) {
        LevelLine level = readLevel(line, 0, shortestMs);
        // A line without tabs, such as an empty last one, becomes a pause: no current, and a
        // missing duration counts as 0.1 ms, so a width of 1.
        if (!line.contains(u'\t'))
            level.current = 0;
        const double raw = output.fullScale > 0 ? level.current * (largestCode / output.fullScale) : 0;
        const u16 width = code(level.duration * tenthsPerMs);
        // The board gets the calibrated code and the kept profile the plain one. At a full scale
        // of 10 A, 5 A is 32767.5, kept as 32768.
        prepared.table.append(platform::bytesOf(TableLevel{code(raw * output.slope + output.offset), width}));
        prepared.profile.Profile.push_back(
            {float(level.current), code(raw), width, code(level.sample * tenthsPerMs)});
        // Sums the rounded widths, so the duration is in tenths of a millisecond and agrees with
        // the table.
        prepared.profile.EMLPDuration += width;
    }
    return prepared;
}

} // namespace engine::start
