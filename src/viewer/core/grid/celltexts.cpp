/*
 * Turns single cells of a grid into text on demand. The constructor prepares a mask for each
 * column and, where the values are not in the records, a pointer to their series. append then
 * finds the source of the value: a marker, a scope trace sample, the record or the series. Values
 * of records and series go through appendValue, those of samples through appendOfSample, and both
 * leave times to appendTime. The pointers lead into the grid, which the shared pointer keeps
 * alive.
 */
#include "viewer/core/grid/celltexts.h"

namespace viewer {
namespace {

constexpr double traceSeconds = 1e-3;
constexpr double secondsPerMinute = 60, longestTime = 1e15;
constexpr qint64 minutesPerHour = 60, hoursPerDay = 24;

// Writes 16 binary digits with a slash in the middle: 5 becomes "00000000/00000101".
QString DigitalIOText(quint16 lines)
{
    constexpr int lineCount = 16;
    return QString::number(lines, 2).rightJustified(lineCount, u'0').insert(lineCount / 2, u'/');
}

platform::NumberMask maskOf(QString format, bool thousandsApart)
{
    // Without its commas "#,##0.00" becomes "###0.00", which no longer groups thousands.
    return platform::NumberMask::localized(thousandsApart ? format : format.remove(u','));
}

} // namespace

CellTexts::CellTexts(GridPtr grid, bool thousandsApart)
    : m_grid(std::move(grid)), m_sample(maskOf("#,##0.00000000", thousandsApart))
{
    for (const GridColumn &column : m_grid->columns) {
        const ColumnKind &kind = kindOf(column.entry);
        // Other kinds do not use the column's format; a whole number gets the plain mask "0".
        const bool hasMask = kind.cell == Cell::Formatted || kind.isTime();
        m_columns.push_back({column, kind, maskOf(hasMask ? column.format : "0", thousandsApart)});
        if (!kind.isSeries())
            continue;
        // at() throws if the store has no such series, so the columns and the store of a grid must
        // come from the same plan.
        m_columns.back().series = &m_grid->store.series.at(seriesOf(column.entry, column.part));
        m_columns.back().inputName = m_grid->store.file.inputs.of(kind.value.quantity).value(column.part);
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
        // The sign stands in the first column only; the other cells of a marker row stay empty.
        if (columnIndex == 0)
            text += row.kind == Row::Missing ? u"*" : u"*......";
        return;
    }
    if (column.blank)
        return;
    // A column that does not vary within a trace shows the value of the record itself in the
    // sample rows too.
    if (row.kind != Row::Own && column.kind.has(VariesInTraces))
        return appendOfSample(text, row, column);
    if (!column.series) {
        const Record &record = m_grid->store.records[row.record];
        return appendValue(text, column.kind.value.ofRecord(record, record.current(column.signedCurrent)),
                           column);
    }
    if (const std::optional<double> value = column.series->at(row.record)) {
        appendValue(text, *value, column);
        appendOtherName(text, row.record, column);
    } else {
        text += u"N/A";
    }
}

// A restart may have given the input another unit, field or signal than the heading tells.
void CellTexts::appendOtherName(QString &text, quint32 record, const Column &column) const
{
    const QStringList &names = m_grid->store.sectionOf(record).inputs.of(column.kind.value.quantity);
    // A later section may have fewer inputs than the first, hence the test of the size before the
    // access.
    if (column.part < names.size() && names[column.part] != column.inputName)
        text += " [" + names[column.part] + ']';
}

void CellTexts::appendValue(QString &text, double value, const Column &column)
{
    switch (column.kind.cell) {
    case Cell::Formatted:
    case Cell::Whole:
        return column.mask.appendTo(text, column.scaled(value));
    case Cell::Time:
        return appendTime(text, value, column);
    case Cell::Date:
        return m_dates.append(text, value, column.unit == Milliseconds);
    case Cell::StepKind:
        text += StepCodeText(StepCode(value));
        return;
    case Cell::DigitalLines:
        text += DigitalIOText(quint16(value));
        return;
    case Cell::StoredText:
        // For a stored text the value is its index in the store, so texts pass through here as
        // numbers like everything else.
        text += m_grid->store.texts[qsizetype(value)];
    }
}

void CellTexts::appendOfSample(QString &text, Row row, const Column &column) const
{
    const formats::TScopeTrace &trace = *m_grid->store.traceOf(row.record);
    // The samples are spread evenly over one millisecond that ends at the record. With 5 samples
    // they are 0.2 ms apart: the first lies 0.8 ms before the record, the last at its very time.
    const double before = traceSeconds / trace.Samples * (trace.Samples - 1 - row.kind);
    // The sample is put into a copy of the record, so that ofRecord computes derived values from
    // it just as from a real record.
    Record sample = m_grid->store.records[row.record];
    sample.TestTime -= before;
    sample.StepTime -= before;
    sample.Voltage = trace.Reading[row.kind].Voltage;
    sample.Current = trace.Reading[row.kind].Current;
    const double value = column.kind.value.ofRecord(sample, sample.Current);
    if (column.kind.isTime())
        appendTime(text, value, column);
    else if (column.entry == entry::Resistance && sample.Current == 0)
        text += u'0';
    else
        m_sample.appendTo(text, column.scaled(value));
}

void CellTexts::appendTime(QString &text, double seconds, const Column &column) const
{
    // The negated comparison also catches NaN. Such values and huge ones must not reach the
    // conversion to qint64 below, which is undefined for what does not fit.
    if (column.unit != StandardUnit || !(std::abs(seconds) < longestTime))
        return column.mask.appendTo(text, column.scaled(seconds));
    // Seconds that would be shown as 60 belong to the next minute.
    const auto minutes = qint64((seconds + column.mask.roundingMargin()) / secondsPerMinute);
    const double rest = seconds - double(minutes) * secondsPerMinute;
    text += u"  ";
    // Whole minutes are split by integer division: 1501 minutes are 25 hours and 1 minute, so 1
    // day, 01 and 01.
    m_decimal.appendTo(text, double(minutes / minutesPerHour / hoursPerDay));
    text += u"d ";
    m_twoDigits.appendTo(text, double(minutes / minutesPerHour % hoursPerDay));
    text += u':';
    m_twoDigits.appendTo(text, double(minutes % minutesPerHour));
    text += u':';
    // The margin can push the minute ahead of the seconds. With a margin of 0.005, 59.996 s counts
    // as minute 1 and leaves -0.004, which is lifted to 0. Times below zero keep their negative
    // rest.
    column.mask.appendTo(text, seconds < 0 ? rest : std::max(rest, 0.0));
}

} // namespace viewer
