/*
 * Checks the text of a waveform line by line against a channel and sums up what the waveform asks
 * for. checkLevels cuts off one line at a time for LevelCheck::takeLevel, which looks at the form
 * first and at the amounts only if the form is right; the first bad line ends the check. On the
 * way, m_summary gathers extremes and rates, and m_outermost collects levels for a later trial
 * against the target. finish has to come last, after clean lines only: it judges what needs the
 * whole file and returns the summary or an error.
 */
#include "engine/start/waveform/levelcheck.h"

#include "engine/start/compiler/events.h"
#include "engine/start/waveform/outermostlevels.h"
#include "formats/waveform/levelline.h"
#include "formats/waveform/unclearohms.h"

namespace engine::start {
namespace {

using formats::letterOf;
using formats::LevelLine;
using formats::levelValueWidth;
using formats::TWaveformSummary;

enum Code : int {
    IllegalType = 1,
    IllegalMode = 2,
    LongValue = 3,
    NoValue = 4,
    IllegalLimit = 5,
    LongDuration = 6,
    ShortDuration = 7,
    IllegalEnd = 8,
    IllegalOperator = 9,
    LongEndValue = 10,
    NoEndValue = 11,
    IllegalReport = 12,
    LongReportValue = 13,
    NoReportValue = 14,
    Unreadable = 15,
    ValueBeyondChannel = 16,
    LimitBeyondChannel = 17,
    EndBeyondChannel = 18,
    UnreadableReport = 19,
    ShortReportOrIllegalLimit = 20,
    NoCurrentLimit = 21,
    DischargeVoltage = 22,
    EarlyTypeChange = 24,
    ShortBlock = 25,
    NotPlayable = 26,
};

constexpr std::size_t durationWidth = 13, endValueWidth = 16;
constexpr double minBlockSeconds = 2.999;   // the time that a refill may take
constexpr double wholeSecond = 1 - 1e-9;    // ten times 0.1 must count as one
constexpr double recordsPerLevelChange = 2; // one ends a level, one begins the next

// A letter of 0, as for an empty column, is never found, because the view leaves out the literal's
// closing zero.
constexpr bool isAmong(char letter, std::string_view letters)
{
    return std::ranges::find(letters, letter) != letters.end();
}

// The highest current of a range: an Imax of 5 A and a ratio of 10 give 0.5 A. A ratio that is not
// positive gives 0, so that no current above 0 fits such a range.
float fullScaleOf(const records::CdParm &side, int range)
{
    const auto ratio = float(rangeRatioOf(side, range));
    return ratio > 0 ? side.Imax / ratio : 0;
}

void raise(float &highest, double value)
{
    highest = std::max(highest, float(value));
}

// What to do about a level that does not compile; %1 is its line.
const char *adviceOn(const Refusal &refusal)
{
    using namespace CompileEvent;
    // The last event decides. A refusal without events gets the general advice at the end.
    switch (refusal.events.empty() ? 0 : refusal.events.back()) {
    case RangeNotOnBoard:
    case OnlyRange4:
    case NoRanges2And3:
        return "Range not on board in line %1. Use range 4 or A.";
    case ChargeCurrentUnsafe:
    case DischargeCurrentUnsafe:
        return "Unsafe current in line %1. Lower it to the channel's safe value.";
    case ChargeVoltageUnsafe:
        return "Unsafe voltage in line %1. Lower it to the channel's safe value.";
    case DischargeVoltageUnsafe:
        return "Unsafe voltage in line %1. Raise it to the channel's safe value.";
    case ChargePowerUnsafe:
    case DischargePowerUnsafe:
        return "Unsafe power in line %1. Lower it to the channel's safe value.";
    case ChargeCurrent:
    case DischargeCurrent:
        return "Illegal current in line %1. Keep it between 0 and the range's full scale, or use range 4 or "
               "A.";
    case ChargePower:
    case DischargePower:
        return "Illegal power in line %1. Keep it between 0 and the range's full scale, or use range 4 or A.";
    case ChargeVoltage:
    case DischargeVoltage:
        return "Illegal voltage in line %1. Keep it between the channel's lowest and highest.";
    case VoltageBelow6Percent:
        return "Too low voltage in line %1. Raise it to 6 % of the channel's full scale, or use 0.";
    case ChargeResistance:
    case DischargeResistance:
        return "Illegal resistance in line %1. It must be above 0.";
    case EndCurrent:
        return "Illegal end or report current in line %1. Keep it between 0 and the range's full scale.";
    case EndVoltage:
        return "Illegal end or report voltage in line %1. Keep it within what the channel can measure.";
    case StepTimeTooShort:
    case ReportTimeTooShort:
    case TimeBelowOneTick:
        return "Too short time in line %1. Lengthen the level or its report interval.";
    case TimeTooLong:
        return "Too long time in line %1. Part the level into shorter ones.";
    default:
        return "The channel can't play line %1. Check the level and the channel's configuration.";
    }
}

// Counts over windows that the caller closes.
struct RateWindow {
    double count = 0;
    double seconds = 0;

    // A window without any time has no rate and leaves `highest` alone. Either way the window
    // starts again from 0.
    void closeInto(float &highest)
    {
        if (seconds > 0)
            raise(highest, count / seconds);
        *this = {};
    }
};

class LevelCheck
{
public:
    // The target is kept by reference and must outlive the check.
    LevelCheck(std::string_view file, const WaveformTarget &target)
        : m_target(target), m_type5(target.settings.SystemType == 5), m_unclearOhms(file)
    {}

    bool takeLevel(std::string_view text);
    const LevelError &error() const { return m_error; }
    tl::expected<TWaveformSummary, LevelError> finish();

private:
    bool isClean() const { return m_error.code == 0; }
    void fail(Code code, const QString &message);
    void require(bool condition, Code code, const char *message);

    void checkRange(std::string_view range);
    void checkType();
    void checkModeAndLimit(const LevelLine &line);
    void checkDuration(std::string_view duration);
    void checkEnd(const LevelLine &line);
    void checkReport(const LevelLine &line);
    void checkDischargeVoltage(const LevelLine &line);
    double checkAmount(char quantity, std::string_view column, Code code);
    bool noteAmount(char quantity, float amount);
    void checkReportValue(const LevelLine &line);
    void checkType5Limit(char mode, char limit);

    const WaveformTarget &m_target;
    const bool m_type5;
    TWaveformSummary m_summary;
    LevelError m_error;
    char m_firstType = 0;
    // Seconds of the levels taken so far. It must not yet include the line in hand when checkType
    // reads it.
    double m_elapsed = 0;
    // m_levels closes after every levelsPerBlock levels, m_records as soon as it spans a second.
    RateWindow m_levels, m_records;
    formats::UnclearOhms m_unclearOhms;

    // Of the line in hand
    char m_type = 0;
    int m_range = 0;
    double m_duration = 0;
    double m_value = 0, m_limit = 0, m_end = 0, m_report = 0;
    OutermostLevels m_outermost;
};

bool LevelCheck::takeLevel(std::string_view text)
{
    const LevelLine line = formats::splitLevelLine(text);
    // Lines count from 1, and the messages about this line take their number from here.
    m_error.line = int(++m_summary.LevelCount);
    m_unclearOhms.note(line);
    m_type = letterOf(line.Type);
    // A failed check does not keep the next ones from running, so the error text gathers what is
    // wrong with the form of the line. checkType has to come before checkDuration, which adds this
    // line to m_elapsed.
    checkRange(line.Range);
    checkType();
    checkModeAndLimit(line);
    checkDuration(line.Duration);
    checkEnd(line);
    checkReport(line);
    // The amounts are judged by the type and range set above, which mean something only in a
    // well-formed line.
    if (isClean()) {
        checkDischargeVoltage(line);
        m_value = checkAmount(letterOf(line.Mode), line.Value, ValueBeyondChannel);
        m_limit = checkAmount(letterOf(line.Limit), line.LimitValue, LimitBeyondChannel);
        m_end = checkAmount(letterOf(line.End), line.EndValue, EndBeyondChannel);
        checkReportValue(line);
    }
    // This stands outside the block above, so a line that has failed already can get this finding
    // too, and its code then replaces the earlier one.
    if (m_type5)
        checkType5Limit(letterOf(line.Mode), letterOf(line.Limit));

    // checkReportValue has by now added the timed reports of this level, so the window may close.
    // A level of 2 s that reports every 0.5 s brings 2 + 4 records, which is 3 per second.
    m_records.count += recordsPerLevelChange;
    if ((m_records.seconds += m_duration) >= wholeSecond)
        m_records.closeInto(m_summary.RecordRate);
    // In a line that has failed, some of these amounts may still be those of an earlier line.
    if (isClean())
        m_outermost.add(m_error.line, text, line, {m_value, m_limit, m_end, m_report, m_duration});
    return isClean();
}

tl::expected<TWaveformSummary, LevelError> LevelCheck::finish()
{
    // Nothing has failed before this point, since checkLevels returns at the first bad line. The
    // error text is still empty, and only the line number has to be set.
    if (const int line = m_unclearOhms.level()) {
        m_error.line = line;
        fail(Unreadable, "Invalid number in line %1");
        return tl::unexpected(m_error);
    }
    if (const auto refused = m_outermost.findRefused(m_target)) {
        m_error.line = refused->line;
        fail(NotPlayable, adviceOn(refused->refusal));
        return tl::unexpected(m_error);
    }
    // What is left since the last closing counts as well, however short: 3 levels that take 0.5 s
    // make 6 per second.
    m_levels.closeInto(m_summary.LevelRate);
    m_records.closeInto(m_summary.RecordRate);
    return m_summary;
}

// Only %1 gives way to the line number. A percent sign without a digit after it, as in "6 % of",
// stays as it is.
void LevelCheck::fail(Code code, const QString &message)
{
    m_error.code = code;
    m_error.text += message.arg(m_error.line);
}

// The message stays a plain C string until the check fails, so a check that passes builds no
// QString.
inline void LevelCheck::require(bool condition, Code code, const char *message)
{
    if (!condition) [[unlikely]]
        fail(code, message);
}

void LevelCheck::checkRange(std::string_view range)
{
    const char first = letterOf(range.substr(0, 1));
    require(isAmong(first, "1234A"), Unreadable, "Bad range in line %1");
    // Digits stand for themselves. A and an illegal letter both give 0, so the index below is one
    // of 0 to 4 even after a failed check.
    m_range = isAmong(first, "1234") ? first - '0' : 0;
    m_summary.RangeUsed[m_range] = true;
}

void LevelCheck::checkType()
{
    require(isAmong(m_type, "CD"), IllegalType, "Illegal Type in line %1");
    if (m_summary.LevelCount == 1)
        m_firstType = m_type;
    // m_elapsed covers the levels before this one. After ten C levels of 0.1 s a D level is
    // allowed; after nine it is refused. Once the second has passed, the type may change at will.
    require(m_type == m_firstType || m_elapsed >= wholeSecond, EarlyTypeChange,
            "Line %1. Must initially spend at least 1 second consecutively in either C or D");
}

void LevelCheck::checkModeAndLimit(const LevelLine &line)
{
    const char mode = letterOf(line.Mode), limit = letterOf(line.Limit);
    require(isAmong(mode, "IVPR"), IllegalMode, "Illegal Mode in line %1");
    require(line.Value.size() <= levelValueWidth, LongValue, "Too long value in line %1");
    require(!line.Value.empty(), NoValue, "No value in line %1");
    require(!limit || isAmong(limit, "IVPR"), IllegalLimit, "Illegal limit in line %1");
    // Elsewhere a limit may be left out, but V mode on SystemType 5 has to have one, and it has to
    // be I.
    require(!m_type5 || mode != 'V' || limit == 'I', NoCurrentLimit,
            "V mode must have an I limit in line %1");
}

void LevelCheck::checkDuration(std::string_view duration)
{
    require(duration.size() <= durationWidth, LongDuration, "Too long duration string in line %1");
    m_duration = formats::levelDuration(duration);
    // Compared as float because tickSeconds is one. With a tick of 0.05 s, 2 * 0.05f is slightly
    // above the double 0.1, and a level of exactly two ticks would count as too short.
    const auto seconds = float(m_duration);
    m_summary.MinLevelTime = std::min(m_summary.MinLevelTime, seconds);
    const bool tooShort = seconds < 2 * m_target.tickSeconds
                          || (m_type5 && float(m_duration * 1000) < m_target.settings.T5MinStepTime);
    // IgnoreShortWFDuration lets a short level pass, yet MinLevelTime still shows it, and the
    // check of the whole block below is not waived.
    require(!tooShort || m_target.IgnoreShortWFDuration, ShortDuration,
            "Too short duration string in line %1");

    m_elapsed += m_duration;
    m_levels.seconds += m_duration;
    // Blocks are counted from the first level and do not overlap. One that the file leaves
    // incomplete is not held to minBlockSeconds; finish only takes its rate.
    if (++m_levels.count == levelsPerBlock) {
        require(m_levels.seconds >= minBlockSeconds, ShortBlock, "Too short B duration in line %1");
        m_levels.closeInto(m_summary.LevelRate);
    }
}

void LevelCheck::checkEnd(const LevelLine &line)
{
    if (line.End.empty())
        return;
    // The sign may stand anywhere in the column, so other characters around it do no harm.
    const auto has = [&](std::string_view sign) { return line.Oper.find(sign) != sign.npos; };
    require(isAmong(letterOf(line.End), "IV"), IllegalEnd, "Illegal END in line %1");
    require(has("<=") || has(">="), IllegalOperator, "Illegal END operator in line %1");
    require(line.EndValue.size() <= endValueWidth, LongEndValue, "Too long END value in line %1");
    require(!line.EndValue.empty(), NoEndValue, "No END value in line %1");
}

// Reports by I, V or T need a value; N, X and Y do without.
bool hasReportValue(const LevelLine &line)
{
    return line.Report.size() == 1 && isAmong(line.Report.front(), "IVT");
}

void LevelCheck::checkReport(const LevelLine &line)
{
    const char report = letterOf(line.Report);
    // X and Y are for second generation boards only, and a level may also have no report at all.
    require(!report || isAmong(report, m_target.secondGeneration ? "IVTNXY" : "IVTN"), IllegalReport,
            "Illegal report in line %1");
    if (!hasReportValue(line))
        return;
    require(line.ReportValue.size() <= levelValueWidth, LongReportValue, "Too long report value in line %1");
    require(!line.ReportValue.empty(), NoReportValue, "No report value in line %1");
}

void LevelCheck::checkDischargeVoltage(const LevelLine &line)
{
    if (m_type != 'D' || (letterOf(line.Mode) != 'V' && letterOf(line.Limit) != 'V'))
        return;
    // One such level is enough to clear this for the whole waveform, and nothing here sets it
    // again.
    m_summary.NoDischargeVolt = false;
    require(m_target.board.SpecialRange != SpecialRange::HyperSwitching, DischargeVoltage,
            "Illegal mode or limit in line %1");
}

// Returns the number in the column, or 0 if the column is empty, unreadable or in a line that has
// already failed. So no more than one amount of a line is reported as out of reach.
double LevelCheck::checkAmount(char quantity, std::string_view column, Code code)
{
    if (column.empty() || !isClean())
        return 0;
    const std::optional<double> amount = formats::levelValue(column);
    require(amount.has_value(), Unreadable, "Invalid number in line %1");
    if (!amount || noteAmount(quantity, float(*amount)))
        return amount.value_or(0);

    // noteAmount accepts any quantity other than I, V and P, resistance included, so what is
    // neither current nor voltage here is power.
    const QString role = code == LimitBeyondChannel ? "limit"
                         : code == EndBeyondChannel ? "end"
                         : m_type == 'C'            ? "charge"
                                                    : "discharge";
    const QString name = quantity == 'I' ? "current" : quantity == 'V' ? "voltage" : "power";
    fail(code,
         (m_type == 'D' && quantity == 'V' ? "Too low " : "Too high ") + role + ' ' + name + " in line %1");
    return *amount;
}

// Whether the channel can reach the amount.
bool LevelCheck::noteAmount(char quantity, float amount)
{
    const records::TVBChParm &channel = m_target.channel;
    // Discharging has one limit whatever the range. Charging is held to the full scale of its
    // range, except in the automatic and full ranges, which go up to Imax. With a full scale of
    // 0.5 A and a maxV of 5 V, the power may reach 2.5 W.
    const float maxCurrent = m_type == 'D' ? channel.dis.Imax
                             : m_range == autoRangeCode || m_range == fullRangeCode
                                 ? channel.chg.Imax
                                 : fullScaleOf(channel.chg, m_range);
    switch (quantity) {
    case 'I':
        // The summary takes the amount in before the verdict, so it covers amounts beyond the
        // channel too.
        raise(m_summary.MaxCurr[m_range], amount);
        return amount <= maxCurrent;
    case 'P':
        raise(m_summary.MaxPower[m_range], amount);
        return amount <= maxCurrent * channel.maxV;
    case 'V':
        raise(m_summary.MaxVolt, amount);
        m_summary.MinVolt = std::min(m_summary.MinVolt, amount);
        return amount >= channel.minV && amount <= channel.maxV;
    default:
        return true;
    }
}

void LevelCheck::checkReportValue(const LevelLine &line)
{
    const std::optional<double> value =
        line.Report.empty() ? std::nullopt : formats::levelValue(line.ReportValue);
    // Kept for reports by current and voltage as well. These are not compared with the channel
    // here, but go to m_outermost with the other amounts.
    m_report = value.value_or(0);
    if (!hasReportValue(line) || !isClean())
        return;
    require(value.has_value(), UnreadableReport, "Invalid number in line %1");
    if (!value || line.Report != "T")
        return;
    // Rounded to float for the same reason as the duration in checkDuration, but a single tick is
    // enough here.
    const bool tooShort = float(*value) < m_target.tickSeconds
                          || (m_type5 && float(*value * 1000) < m_target.settings.T5MinRepTime);
    require(!tooShort, ShortReportOrIllegalLimit, "Too short end in l# %1");
    // A failed check does not return, so a value of 0 can get this far and must not become a
    // divisor.
    if (*value > 0)
        m_records.count += m_duration / *value;
    m_summary.MinReportTime = std::min(m_summary.MinReportTime, float(*value));
}

void LevelCheck::checkType5Limit(char mode, char limit)
{
    const bool allowed = !limit || (mode == 'I' && limit == 'V') || (mode == 'V' && limit == 'I');
    require(allowed || !isAmong(mode, "IVPR"), ShortReportOrIllegalLimit, "Illegal limit in line %1");
}

} // namespace

tl::expected<TWaveformSummary, LevelError> checkLevels(QByteArrayView body, const WaveformTarget &target,
                                                       void (*pause)())
{
    constexpr qsizetype partSize = 1 << 19; // a few milliseconds' work
    // This is a view into `body`, whose bytes have to stay in place and unchanged while `pause`
    // runs.
    std::string_view rest(body.data(), body.size());
    LevelCheck check(rest, target);
    for (qsizetype nextPause = partSize; !rest.empty();) {
        if (!check.takeLevel(formats::takeLine(rest)))
            return tl::unexpected(check.error());
        // Goes by the bytes used up, so the first pause follows the line that reaches 524288. A
        // line longer than a part moves nextPause on by one part only, and the lines after it
        // pause as well until it has caught up.
        if (body.size() - qsizetype(rest.size()) >= nextPause) {
            pause();
            nextPause += partSize;
        }
    }
    return check.finish();
}

} // namespace engine::start
