#include "viewer/core/grid/celltexts.h"

#include "viewer/core/columns/units.h"

namespace viewer {
namespace {

constexpr double leastCurrent = 1e-15, leastVoltage = 1e-10;
constexpr double traceSeconds = 1e-3, freezingFahrenheit = 32;
constexpr double secondsPerMinute = 60, longestTime = 1e15;
constexpr qint64 minutesPerHour = 60, hoursPerDay = 24;

double scaled(double value, const GridColumn &column)
{
    return value / column.divisor * column.factor;
}

QString DigitalIOText(quint16 lines)
{
    constexpr int lineCount = 16;
    return QString::number(lines, 2).rightJustified(lineCount, u'0').insert(lineCount / 2, u'/');
}

double numberOf(const Record &record, const GridColumn &column)
{
    const double current = record.current(column.signedCurrent);
    switch (column.entry) {
    case entry::RecordNum:
        return record.RecNum;
    case entry::CycleP:
        return record.CycleNumProc;
    case entry::Step:
        return record.StepNum;
    case entry::Capacity:
    case entry::SpecCapacity:
        return record.Capacity;
    case entry::Energy:
        return record.Energy;
    case entry::Current:
        return current;
    case entry::Power:
        return record.Voltage * current;
    case entry::Resistance:
        return std::abs(current) > leastCurrent ? record.Voltage / current : 0;
    case entry::Conductivity:
        return std::abs(record.Voltage) > leastVoltage ? current / record.Voltage : 0;
    default:
        return record.Voltage;
    }
}

} // namespace

CellTexts::CellTexts(GridPtr grid) : m_grid(std::move(grid))
{
    const auto &series = m_grid->store.series;
    for (const GridColumn &column : m_grid->columns) {
        const auto found = series.find({column.entry, column.part});
        m_columns.push_back({column, platform::NumberMask(takesFormat(column.entry) ? column.format : "0"),
                             found == series.end() ? nullptr : &found->second});
    }
}

QString CellTexts::at(qsizetype row, int column)
{
    QString text;
    append(text, row, column);
    return text;
}

void CellTexts::append(QString &text, qsizetype rowIndex, int columnIndex)
{
    const Row row = m_grid->rows[rowIndex];
    const Column &column = m_columns[columnIndex];
    if (row.isMarker()) {
        if (columnIndex == 0)
            text += row.kind == Row::Missing ? u"*" : u"*......";
        return;
    }
    if (column.blank || (row.kind != Row::Own && appendOfSample(text, row, column)))
        return;
    if (column.series)
        appendOfSeries(text, row.record, column);
    else
        appendOfRecord(text, m_grid->store.records[row.record], column);
}

void CellTexts::appendOfRecord(QString &text, const Record &record, const Column &column)
{
    switch (column.entry) {
    case entry::CycleC:
        return m_decimal.appendTo(text, double(record.countedCycle()));
    case entry::ESCode:
        return m_decimal.appendTo(text, record.EndCode);
    case entry::IRange:
        return m_decimal.appendTo(text, record.Range);
    case entry::TestTime:
        return appendTime(text, record.TestTime, column);
    case entry::StepTime:
        return appendTime(text, record.StepTime, column);
    case entry::DPT:
        return m_dates.append(text, record.DPtTime, column.unit == Milliseconds);
    case entry::Mode:
        text += StepCodeText(record.shownMode);
        return;
    case entry::SubRoutine:
        text += m_grid->store.texts[record.subLevel];
        return;
    default:
        return column.mask.appendTo(text, scaled(numberOf(record, column), column));
    }
}

// False for a column that repeats the record.
bool CellTexts::appendOfSample(QString &text, Row row, const Column &column) const
{
    const Record &record = m_grid->store.records[row.record];
    const formats::TScopeTrace &trace = *m_grid->store.traceOf(row.record);
    const double voltage = trace.Reading[row.kind].Voltage, current = trace.Reading[row.kind].Current;
    const double before = traceSeconds / trace.Samples * (trace.Samples - 1 - row.kind);
    switch (column.entry) {
    case entry::TestTime:
    case entry::StepTime:
        appendTime(text, (column.entry == entry::TestTime ? record.TestTime : record.StepTime) - before,
                   column);
        return true;
    case entry::Current:
    case entry::Voltage:
        m_sample.appendTo(text, scaled(column.entry == entry::Current ? current : voltage, column));
        return true;
    case entry::Power:
        m_sample.appendTo(text, scaled(voltage * current, column));
        return true;
    case entry::Resistance:
        if (current == 0)
            text += u'0';
        else
            m_sample.appendTo(text, scaled(voltage / current, column));
        return true;
    default:
        return false;
    }
}

void CellTexts::appendOfSeries(QString &text, quint32 record, const Column &column) const
{
    const std::optional<double> value = column.series->at(record);
    if (!value)
        text += u"N/A";
    else if (column.entry == entry::SMB)
        text += m_grid->store.texts[qsizetype(*value)];
    else if (column.entry == entry::DigitalIO)
        text += DigitalIOText(quint16(*value));
    else if (column.entry == entry::EVTemp && column.unit == Fahrenheit)
        column.mask.appendTo(text, scaled(*value, column) + freezingFahrenheit);
    else
        column.mask.appendTo(text, scaled(*value, column));
}

void CellTexts::appendTime(QString &text, double seconds, const Column &column) const
{
    if (column.unit != StandardUnit || !(std::abs(seconds) < longestTime))
        return column.mask.appendTo(text, scaled(seconds, column));
    // Seconds that would be shown as 60 belong to the next minute.
    const auto minutes = qint64((seconds + column.mask.roundingMargin()) / secondsPerMinute);
    const double rest = seconds - double(minutes) * secondsPerMinute;
    text += u"  ";
    m_decimal.appendTo(text, double(minutes / minutesPerHour / hoursPerDay));
    text += u"d ";
    m_twoDigits.appendTo(text, double(minutes / minutesPerHour % hoursPerDay));
    text += u':';
    m_twoDigits.appendTo(text, double(minutes % minutesPerHour));
    text += u':';
    column.mask.appendTo(text, seconds < 0 ? rest : std::max(rest, 0.0));
}

} // namespace viewer
