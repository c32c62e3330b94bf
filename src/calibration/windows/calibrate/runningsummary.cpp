/*
 * Shows the rows of the run's activity in a table, with totals and an estimate of the time left
 * below it. The cells read the session's activity directly, so the table keeps no copy.
 * UpdateStats has to be called whenever the activity changes: it counts the rows again, sets both
 * labels and tells the model the new number of rows.
 */
#include "calibration/windows/calibrate/runningsummary.h"

#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QLabel>

namespace calibration {
namespace {

std::vector<widgets::Column> columnsOf(Session &session)
{
    std::vector<widgets::Column> columns;
    for (int index = 0; const QString &title : summaryTitles()) {
        // The index is captured by value, as each column needs its own. It picks from the cells of
        // a row, so cellsOf must give them in the order of summaryTitles.
        const auto cell = [&session, index](int row) {
            const SummaryRow &each = session.run.activity.summary[std::size_t(row)];
            return widgets::Cell(cellsOf(each, session.tester.shownNumber(each.target.channel))[index]);
        };
        const bool isWord = title == u"Mode" || title == u"Action";
        columns.push_back({.title = title, .cell = cell, .widest = isWord ? "Calibrating" : "0.000E-00"});
        ++index;
    }
    return columns;
}

} // namespace

TCalRunningSummary::TCalRunningSummary(Session &session, QWidget *parent)
    : Dialog("TCalRunningSummary", "Running Summary", parent),
      m_session(session),
      m_model(new widgets::TableModel(columnsOf(session))),
      m_view(add(widgets::tableView("SummaryStringGrid", m_model), 1)),
      m_stats(add(widgets::label("Stats"))),
      m_remaining(add(widgets::label("Remaining")))
{
    setEscapeButton(addButton("CloseBtn", "&Close", [this] { close(); }));
    resize(1000, 400);
    UpdateStats();
}

void TCalRunningSummary::UpdateStats()
{
    const Activity &activity = m_session.run.activity;
    const auto count = [&](auto has) { return std::ranges::count_if(activity.summary, has); };
    const auto calibrated = count(
        [](const SummaryRow &row) { return row.phase == Phase::Calibrate && row.isDone && !row.passed; });
    const auto verified =
        count([](const SummaryRow &row) { return row.phase != Phase::Calibrate && row.passed; });
    const auto passed = count([](const SummaryRow &row) { return row.passed == true; });
    const VerificationPoints &points = m_session.settings.verification;
    // Without verified rows the ratio is shown as 0 instead of dividing by zero; 6 passed of 8
    // verified give 75. The last three texts are filled in by one call, so a percent sign in a
    // limit can't be taken for a place marker.
    m_stats->setText(
        QString("Total Ranges Calibrated: %1     Total Ranges Verified: %2     Pass/Fail Ratio: %3%     "
                "Passing I: %4%     Passing V: %5%")
            .arg(calibrated)
            .arg(verified)
            .arg(platform::shownNumber(verified == 0 ? 0 : 100.0 * double(passed) / double(verified), 2),
                 points.current.limit, points.voltageCriteria.limit));
    constexpr double minutesPerAction = 7.5 / 60;
    // Never below 0, even if more actions were completed than planned. With 10 left, 10 * 0.125 is
    // 1.25, which is rounded up to 2 minutes.
    const int left = std::max(activity.TotalActions - activity.ActionsComplete, 0);
    m_remaining->setText(
        m_session.run.isRunning()
            ? QString("Estimated Time Remaining: %1 min").arg(std::ceil(left * minutesPerAction))
            : QString());
    // The model learns of added rows first, since the view can't scroll to rows it doesn't know.
    m_model->refresh(int(activity.summary.size()));
    m_view->scrollToBottom();
}

} // namespace calibration
