/*
 * Counts the events of a log by channel, by error ID, over time or by length of suspension, and
 * draws the counts as bars. The base window has the dates, the chart and the run of an analysis;
 * its subclasses add their filters in their constructors and supply count() and textOf().
 * analyze() checks the typed ranges, reads the log from disk again, has it counted and replaces
 * the bars. A click on a bar later goes to textOf(), which must explain it from its place and
 * count alone or from what the subclass has kept.
 */
#include "utilities/sysevents/windows/statistics.h"

#include "events/eventtext.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "utilities/sysevents/core/eventtable.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/datetyping.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/chart.h"

#include <QDateEdit>
#include <QKeyEvent>
#include <QVBoxLayout>

namespace sysevents {
namespace {

QDateEdit *dateField(const QString &name)
{
    auto *field = new QDateEdit;
    field->setObjectName(name);
    field->setCalendarPopup(true);
    field->setDisplayFormat(platform::shortDateFormat());
    widgets::takeWrittenDates(field);
    return field;
}

QComboBox *typeChoice()
{
    QComboBox *choice =
        widgets::choice("TypeCombo", {"0 - Fatal", "1 - Normal", "2 -", "3 -", "4 -", "5 - Proc events",
                                      "6 - Audit", "7 - Normal operation"});
    // Nothing is selected at first, which chosenType() reports as no type, not as type 0.
    choice->setCurrentIndex(-1);
    return choice;
}

std::optional<int> chosenType(const QComboBox &choice)
{
    // The index itself is the type, so the entries of typeChoice() must stay in numeric order: "5
    // - Proc events" stands at index 5 and gives 5.
    return choice.currentIndex() < 0 ? std::nullopt : std::optional(choice.currentIndex());
}

} // namespace

// Runs before the member initialisers of the subclasses, so these can already call addRange() and
// filters(), and their rows are added after the two dates.
StatisticsWindow::StatisticsWindow(const QString &name, const QString &title, const EventLog &shown)
    : m_shown(shown),
      m_filters(new widgets::Form),
      m_start(dateField("StartDateTimePicker")),
      m_end(dateField("EndDateTimePicker")),
      m_chart(new widgets::Chart("Chart"))
{
    setObjectName(name);
    setWindowTitle(title);
    m_filters->add("&Start date:", m_start);
    m_filters->add("&End date:", m_end);
    QPushButton *analyze = widgets::button("AnalyzeBtn", "&Analyze", [this] { this->analyze(); });
    analyze->setDefault(true);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(
        widgets::row({m_filters, widgets::column({analyze, widgets::stretch}), widgets::stretch}));
    layout->addWidget(m_chart, 1);
    m_chart->setAxisTitle(widgets::Chart::Left, "Frequency");
    m_chart->setAxisRange(widgets::Chart::Left, 0, {});
    connect(m_chart, &widgets::Chart::pointClicked, this, [this](int, QPointF bar) {
        // The chart hands back the doubles that analyze() gave it; rounding restores the whole
        // place and count.
        platform::notify({.text = textOf(qRound64(bar.x()), qRound64(bar.y())), .title = windowTitle()});
    });
}

QLineEdit *StatisticsWindow::addRange(const QString &name, const QString &label)
{
    // Being in m_ranges is what gets a field checked by analyze() before count() uses its text.
    return m_ranges.emplace_back(m_filters->add(label, widgets::textField(name, "all")));
}

Period StatisticsWindow::period() const
{
    // Takes in the whole of the end date, up to its last millisecond, so the same date in both
    // fields still covers that day.
    const QTime lastMoment(23, 59, 59, 999);
    return {platform::encodeDateTime(m_start->date()), platform::encodeDateTime(m_end->date(), lastMoment)};
}

void StatisticsWindow::open()
{
    // A window that is still visible keeps its dates and bars and is just brought forward. A
    // hidden one loses its old bars and takes its dates from the log's first and last event, while
    // the typed ranges stay.
    if (!isVisible()) {
        // The exchange empties m_bars as well, so that analyze() doesn't remove the same curve a
        // second time.
        if (m_bars)
            m_chart->removeCurve(*std::exchange(m_bars, {}));
        m_start->setDate(platform::dateOf(m_shown.FirstEvent()));
        m_end->setDate(platform::dateOf(m_shown.LastEvent()));
        reset();
    }
    showMaximized();
    raise();
    activateWindow();
}

void StatisticsWindow::keyPressEvent(QKeyEvent *event)
{
    // A default button answers to Enter only inside a QDialog, and this is a plain QWidget, so the
    // key is handled here.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        analyze();
    else
        QWidget::keyPressEvent(event);
}

// The old curve is removed only after the checks, the reading and the counting, so a refused range
// or a failed read leaves the earlier bars standing.
void StatisticsWindow::analyze()
{
    if (m_shown.path().isEmpty())
        return platform::notify({.text = "Open an event log in the main window first."});
    QStringList ranges;
    for (const QLineEdit *range : m_ranges) {
        // Disabled fields are passed over, so a wrong text in a filter that is switched off
        // doesn't stop the analysis.
        if (range->isEnabled())
            ranges << range->text();
    }
    if (const Result<void> checked = checkRanges(ranges); !checked)
        return platform::notify({.text = checked.error()});
    const Result<EventLog> log = EventLog::read(m_shown.path());
    if (!log)
        return platform::notify({.text = log.error(), .severity = platform::Severity::Error});
    // This can do more than count: TStatsTimeForm sets the axis title and notes what its bars
    // mean, and TStatsExeSuspForm fills its result fields.
    const Bars bars = count(*log);
    std::vector<QPointF> points;
    points.reserve(bars.counts.size());
    for (const auto &[place, number] : bars.counts)
        points.emplace_back(double(place), double(number));
    if (m_bars)
        m_chart->removeCurve(*m_bars);
    constexpr double half = 0.5;
    m_bars = m_chart->addCurve({.color = QColor(0x2a, 0x6f, 0xb0), .barWidth = 0.9});
    m_chart->append(*m_bars, points);
    // The axis reaches half a place beyond the outer bars: first 0 and length 8 give -0.5 to 7.5.
    // The right edge depends on length alone, not on first plus length. A length of 0 is raised to
    // 1, which with first 0 gives -0.5 to 0.5 instead of an axis without extent.
    m_chart->setAxisRange(widgets::Chart::Bottom, double(bars.first) - half,
                          double(std::max<qint64>(bars.length, 1)) - half);
}

TStatsChanForm::TStatsChanForm(const EventLog &shown)
    : StatisticsWindow("TStatsChanForm", "Statistics vs Channel", shown),
      m_channels(addRange("ChannelEdit", "&Channels:")),
      m_types(addRange("ErrorTypeEdit", "Error &type:")),
      m_codes(addRange("ErrorIDEdit", "Error &ID:"))
{
    chart().setAxisTitle(widgets::Chart::Bottom, "Channel");
}

Bars TStatsChanForm::count(const EventLog &log)
{
    // The texts go in by position, and swapping two of them would still compile.
    return countByChannel(log, period(), {m_channels->text(), m_types->text(), m_codes->text()});
}

QString TStatsChanForm::textOf(qint64 place, qint64 count) const
{
    return QString("Channel %1 has %2 events.").arg(place).arg(count);
}

TStatsTypeForm::TStatsTypeForm(const EventLog &shown)
    : StatisticsWindow("TStatsTypeForm", "Statistics vs problem type", shown),
      m_channels(addRange("ChannelEdit", "&Channels:")),
      m_codes(addRange("ErrorIDEdit", "Error &ID:")),
      m_type(filters().add("Error &type:", typeChoice()))
{
    chart().setAxisTitle(widgets::Chart::Bottom, "Error ID");
}

Bars TStatsTypeForm::count(const EventLog &log)
{
    return countByCode(log, period(), {.channels = m_channels->text(), .codes = m_codes->text()},
                       chosenType(*m_type));
}

QString TStatsTypeForm::textOf(qint64 place, qint64 count) const
{
    const platform::DateTime now = platform::now();
    // SysEventText() takes a whole record, so one is made up around the type and the ID; the other
    // fields are just filled.
    records::TSysEventStruct record{
        .TimeStamp = now,
        .Info = {.UserID = {}, .Dates = {now, now}, .Params = {}, .Brd = 0, .Chan = 0},
        .SysEventType = m_type->currentIndex(),
        .SysEventID = int(place)};
    platform::setField(record.Info.UserID, u"");
    // One arg() call with all three texts replaces them in a single pass, so a "%3" inside the
    // event's own text isn't taken for a placeholder, as it would be in a chain of calls.
    return QString("Error ID %1: \"%2\" has %3 events.")
        .arg(QString::number(place), events::SysEventText(record, events::forPrograms),
             QString::number(count));
}

TStatsTimeForm::TStatsTimeForm(const EventLog &shown)
    : StatisticsWindow("TStatsTimeForm", "Statistics vs time", shown),
      m_channels(addRange("ChannelEdit", "&Channels:")),
      m_codes(addRange("ErrorIDEdit", "Error &ID:")),
      m_type(filters().add("Error &type:", typeChoice())),
      m_sorting(filters().add("S&orting:", widgets::choice("SortingCB", sortingNames(), int(Sorting::Day)))),
      m_special(filters().add(
          {}, new widgets::RadioGroup("SpecialRG", "Special", {"None", "SW crash"}, 0, Qt::Horizontal)))
{
    // "SW crash" is button 1; it switches off the type and the error ID, while the channels and
    // the sorting stay enabled.
    connect(m_special, &widgets::RadioGroup::changed, this, [this](int special) {
        filters().setRowEnabled(m_type, special == 0);
        filters().setRowEnabled(m_codes, special == 0);
    });
}

void TStatsTimeForm::reset()
{
    m_special->setCurrent(0);
}

Bars TStatsTimeForm::count(const EventLog &log)
{
    // The index is cast directly, so sortingNames() has to follow the order of Sorting. Sorting
    // and start are kept because the fields can be changed after the analysis, and textOf() must
    // still describe the bars as they were counted.
    m_counted = Sorting(m_sorting->currentIndex());
    // This is the class's own DateTime; the base's date field of the same name is private there.
    m_start = period().start;
    chart().setAxisTitle(widgets::Chart::Bottom, axisTitle(m_counted, m_start));
    return countByTime(log, period(),
                       {.sorting = m_counted,
                        .wanted = {.channels = m_channels->text(), .codes = m_codes->text()},
                        .type = chosenType(*m_type),
                        .wantsCrashes = m_special->current() == 1});
}

QString TStatsTimeForm::textOf(qint64 place, qint64 count) const
{
    return barText(m_counted, m_start, place, count);
}

TStatsExeSuspForm::TStatsExeSuspForm(const EventLog &shown)
    : StatisticsWindow("TStatsExeSuspForm", "Statistics of suspended execution", shown)
{
    constexpr const char *labels[] = {"Total number of events:", "First event longer than 10 sec:",
                                      "Longest event:", "Time of longest event:"};
    // The loop runs over m_results, so labels needs an entry for each of its four fields, in the
    // order in which count() fills them.
    for (int i = 0; i < int(m_results.size()); ++i) {
        m_results[i] = filters().add(labels[i], widgets::readOnlyField(QString("LabeledEdit%1").arg(i + 1)));
    }
    chart().setAxisTitle(widgets::Chart::Bottom, "Duration in 10's of seconds");
    chart().setAxisTitle(widgets::Chart::Left, "Count");
}

Bars TStatsExeSuspForm::count(const EventLog &log)
{
    const Suspensions found = suspensionsOf(log, period());
    m_results[0]->setText(QString::number(found.TotNum));
    m_results[1]->setText(platform::dateTimeText(found.FirstEvent10));
    m_results[2]->setText(QString("%1 s").arg(found.LongestEvent));
    m_results[3]->setText(platform::dateTimeText(found.TimeOfLongest));
    return found.bars;
}

QString TStatsExeSuspForm::textOf(qint64 place, qint64 count) const
{
    // Each place is ten seconds wide: a click on place 3 speaks of 30 to 39 seconds.
    return QString("%1 events with a duration between %2 and %3 seconds.")
        .arg(count)
        .arg(10 * place)
        .arg(10 * place + 9);
}

} // namespace sysevents
