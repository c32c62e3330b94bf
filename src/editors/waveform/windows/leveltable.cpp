/*
 * Presents processed levels as a table that can show either durations or times. The model keeps
 * just a pointer to the levels, and data writes the text of a single cell when it is asked for.
 * columnsOf translates a column into a Field under the current view; cells, headers and settingOf
 * all go through it and so agree on what a column means. Since the pointer can't tell of changes,
 * show has to be called again whenever the levels have changed.
 */
#include "editors/waveform/windows/leveltable.h"

#include "platform/texts/numbers.h"
#include "widgets/views/table.h"

namespace waveform {
namespace {

enum Field {
    Number,
    Time,
    Type,
    Mode,
    Value,
    Limit,
    LimitValue,
    Duration,
    End,
    Oper,
    EndValue,
    Report,
    ReportValue,
    RangeInUse
};

using Columns = std::array<Field, 13>;
// Both views have 13 columns, which columnCount and setView rely on. The time view inserts Time at
// column 1 and leaves out Duration, so Type moves from 1 to 2, while from End at column 7 on the
// two are alike.
constexpr Columns durationColumns = {Number, Type, Mode,     Value,  Limit,       LimitValue, Duration,
                                     End,    Oper, EndValue, Report, ReportValue, RangeInUse};
constexpr Columns timeColumns = {Number, Time, Type,     Mode,   Value,       Limit,     LimitValue,
                                 End,    Oper, EndValue, Report, ReportValue, RangeInUse};

const Columns &columnsOf(LevelTable::View view)
{
    return view == LevelTable::View::Time ? timeColumns : durationColumns;
}

QString letterText(char letter)
{
    return letter ? QString(QLatin1Char(letter)) : QString();
}

QString fieldText(Field field, const TQWFStep &level)
{
    // A value whose letter isn't set is left blank instead of appearing as 0, which could be taken
    // for a real setting.
    const auto valueIf = [](bool shown, double value) {
        return shown ? platform::localized(valueText(float(value))) : QString();
    };
    switch (field) {
    case Time:
        return valueIf(true, level.Time);
    case Type:
        return letterText(level.LevelType);
    case Mode:
        return letterText(level.Mode);
    case Value:
        return valueIf(level.Mode, double(level.ModeValue));
    case Limit:
        return letterText(level.Limit);
    case LimitValue:
        return valueIf(level.Limit, double(level.LimitValue));
    case Duration:
        // A duration of 0 is left blank, whereas a time of 0 is shown, being where a waveform
        // begins.
        return valueIf(level.Duration != 0, level.Duration);
    case End:
        return letterText(level.EndType);
    case Oper:
        // The level stores one character, and the equals sign is added here: '<' is shown as "<=".
        // Without an end type the operator is hidden even if one is stored.
        return level.EndType && level.Oper ? letterText(level.Oper) + u'=' : QString();
    case EndValue:
        return valueIf(level.EndType, double(level.EndValue));
    case Report:
        return letterText(level.Report);
    case ReportValue:
        return valueIf(level.Report, double(level.ReportValue));
    case RangeInUse:
        return level.Range == Range::Auto        ? QString("A")
               : level.Range == Range::NotChosen ? QString()
                                                 : QString::number(level.Range);
    case Number:
        break;
    }
    return {};
}

const char *titleOf(Field field)
{
    switch (field) {
    case Number:
        return "Level #";
    case Time:
        return "Time";
    case Type:
        return "Type";
    case Mode:
        return "Mode";
    case Limit:
        return "Limit";
    case Duration:
        return "Duration";
    case End:
        return "End";
    case Oper:
        return "Oper";
    case Report:
        return "Report";
    case RangeInUse:
        return "Range";
    case Value:
    case LimitValue:
    case EndValue:
    case ReportValue:
        break;
    }
    // Four columns share this title, and headerData recognizes them by it when it sets their
    // width.
    return "Value";
}

} // namespace

void LevelTable::show(const ProcessedLevels *processed)
{
    // A full reset, because the number of rows may differ. Passing null detaches the table while
    // the levels are being replaced.
    beginResetModel();
    m_processed = processed;
    endResetModel();
}

void LevelTable::setView(View view)
{
    m_view = view;
    // No reset is needed: the size is the same in both views, and only titles and texts change.
    Q_EMIT headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
    Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
}

LevelTable::Setting LevelTable::settingOf(int column) const
{
    switch (columnsOf(m_view).at(column)) {
    case Limit:
    case LimitValue:
        return Setting::Limit;
    case End:
    case Oper:
    case EndValue:
        return Setting::End;
    case Report:
    case ReportValue:
        return Setting::Report;
    case RangeInUse:
        return Setting::Range;
    default:
        return Setting::None;
    }
}

int LevelTable::rowCount(const QModelIndex &parent) const
{
    // An empty waveform still has one row, which data leaves blank by comparing the row with the
    // real number of levels. Cells have no children, hence 0 below a valid parent.
    return parent.isValid() ? 0 : std::max(1, m_processed ? int(m_processed->levels.size()) : 0);
}

int LevelTable::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(durationColumns.size());
}

QVariant LevelTable::data(const QModelIndex &index, int role) const
{
    if (role == Qt::TextAlignmentRole)
        return Qt::AlignCenter;
    if (role != Qt::DisplayRole || !m_processed || index.row() >= std::ssize(m_processed->levels))
        return {};
    const Field field = columnsOf(m_view).at(index.column());
    return field == Number ? QString::number(m_processed->numberOf(index.row()))
                           : fieldText(field, m_processed->levels[index.row()]);
}

QVariant LevelTable::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Vertical)
        return {};
    const Field field = columnsOf(m_view).at(section);
    if (role == Qt::DisplayRole)
        return titleOf(field);
    // The sample text stands for the widest content. Column 1 gets room for a number in either
    // view, because it holds the times in one of them.
    if (role == widgets::TableModel::WidestRole)
        return titleOf(field) == QLatin1String("Value") || section == 1 || field == Duration ? "1.234567"
                                                                                             : "";
    if (role == Qt::ToolTipRole)
        return "Click on column headers to set limits, ends, reports and ranges.";
    return {};
}

} // namespace waveform
