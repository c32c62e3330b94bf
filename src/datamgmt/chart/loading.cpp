#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/frame/boxes.h"

namespace datamgmt {
namespace {

LoadOutcome load(ChartReader &reader, const ChartContent &content, const ShownRanges &shown,
                 const LoadProgress &progress)
{
    try {
        return reader.load(content, shown, progress);
    } catch (const std::bad_alloc &) {
        LoadOutcome outcome{.plot = std::make_shared<Plot>()};
        for (const TDataFileRec &file : content.files)
            outcome.problems.push_back({file.id, "There is not enough memory for this chart."});
        return outcome;
    }
}

} // namespace

// Several files may be added in a row; they need one load.
void ChartWindow::refresh(bool isAutomatic)
{
    if (!std::exchange(m_loadIsAsked, true))
        QTimer::singleShot(0, this, [this, isAutomatic] { startLoad(isAutomatic); });
}

void ChartWindow::startLoad(bool isAutomatic)
{
    m_loadIsAsked = false;
    const auto work = [this, content = m_content, shown = m_view->shownRanges()](const WorkTicket &ticket) {
        const LoadProgress progress{
            .goOn = [&](int) { return ticket.isWanted(); },
            .show = [&](const PlotPtr &soFar) { ticket.post([this, soFar] { m_view->setPlot(soFar); }); }};
        return load(*m_reader, content, shown, progress);
    };
    m_loads.start(work, [this, isAutomatic](LoadOutcome outcome) {
        takeOutcome(std::move(outcome), isAutomatic);
        loadingEnded();
    });
}

void ChartWindow::takeOutcome(LoadOutcome outcome, bool isAutomatic)
{
    Plot plot = *outcome.plot;
    QStringList sentences;
    std::set<int> failed;
    for (const auto &[file, sentence] : outcome.problems) {
        failed.insert(file);
        if (!isAutomatic || !m_toldProblems.contains(file))
            sentences << sentence;
        for (const Series &former : m_view->plot()->series) {
            if (former.file == file)
                plot.series.push_back(former);
        }
    }
    m_toldProblems = std::move(failed);
    m_view->setPlot(std::make_shared<Plot>(std::move(plot)));
    sentences.removeDuplicates();
    if (!sentences.isEmpty())
        platform::notify({.text = sentences.join(u'\n'), .severity = platform::Severity::Warning});
}

} // namespace datamgmt
