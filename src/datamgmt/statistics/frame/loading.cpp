/*
 * Loads the statistics of a window in the background and shows the outcome. refresh merges
 * requests into one startLoad, which gives a job its own copy of the file list and a new
 * calculation. The job locates the files, calculates and collects problems; takeOutcome then fills
 * the labels and the grid and tells the problems. The job doesn't touch m_files itself but posts
 * changes to fileHasMoved.
 */
#include "datamgmt/frame/boxes.h"
#include "datamgmt/statistics/frame/gridmodel.h"
#include "datamgmt/statistics/frame/statisticswindow.h"

namespace datamgmt {

Result<QString> StatisticsWindow::locateFile(int index)
{
    DataFile &file = m_files.at(size_t(index));
    return locateTest(file.DataFileName, file.StartDateTime).transform([&](const QString &place) {
        return file.DataFileName = place;
    });
}

void StatisticsWindow::fileHasMoved(int id, const QString &place)
{
    // Looked up by id, since the list may have changed while the job ran; a file that is gone is
    // passed over.
    const auto file = std::ranges::find(m_files, id, &DataFile::id);
    if (file != m_files.end())
        file->DataFileName = place;
}

// Several files may be added in a row; they need one load.
void StatisticsWindow::refresh(bool isAutomatic)
{
    if (!std::exchange(m_loadIsAsked, true))
        QTimer::singleShot(0, this, [this, isAutomatic] { startLoad(isAutomatic); });
}

void StatisticsWindow::startLoad(bool isAutomatic)
{
    // Cleared before the work starts, so that a request made during the load gets a load of its
    // own.
    m_loadIsAsked = false;
    if (!isAutomatic)
        shell().showReadOut("Reading the data files");
    const auto work = [this, files = m_files, calculate = newCalculation()](const WorkTicket &ticket) {
        std::vector<DataFilePlace> places;
        std::vector<FileProblem> gone;
        for (const DataFile &file : files) {
            const Result<QString> place = locateTest(file.DataFileName, file.StartDateTime);
            if (place)
                places.push_back({file.id, *place});
            else
                gone.push_back({file.id, place.error()});
            if (place && *place != file.DataFileName)
                ticket.post([this, id = file.id, place = *place] { fileHasMoved(id, place); });
        }
        Statistics statistics;
        try {
            statistics = calculate(places, ticket);
        } catch (const std::bad_alloc &) {
            statistics = {};
            gone.push_back({0, "There is not enough memory for these statistics."});
        }
        // Files that couldn't be found are told before the problems of the calculation.
        statistics.problems.insert(statistics.problems.begin(), gone.begin(), gone.end());
        return statistics;
    };
    m_loads.start(work, [this, isAutomatic](Statistics statistics) {
        if (!isAutomatic)
            shell().showReadOut({});
        takeOutcome(std::move(statistics), isAutomatic);
        loadingEnded();
    });
}

void StatisticsWindow::takeOutcome(Statistics statistics, bool isAutomatic)
{
    QStringList sentences;
    std::set<int> failed;
    for (const auto &[id, sentence] : statistics.problems) {
        const auto file = std::ranges::find(m_files, id, &DataFile::id);
        // Gathered apart from m_toldProblems, so that two problems of one file in the same load
        // are both told. As the set is then replaced, a file that fails in two automatic loads
        // running is told once, but again if it fails after a good load.
        failed.insert(id);
        const bool isKnown =
            (isAutomatic && m_toldProblems.contains(id)) || (file != m_files.end() && file->isMissing);
        if (!isKnown)
            sentences << sentence;
    }
    m_toldProblems = std::move(failed);
    for (size_t i = 0; i < m_labels.size(); ++i) {
        const QString &text = statistics.header.*m_kind.headerLines[i].text;
        m_labels[i]->setText(text);
        m_labels[i]->setToolTip(text.toHtmlEscaped()); // it may be cut
    }
    m_statistics = std::move(statistics);
    showGrid(*m_grid, m_statistics.grid);
    sentences.removeDuplicates();
    if (!sentences.isEmpty())
        platform::notify({.text = listedLines(sentences), .severity = platform::Severity::Warning});
}

} // namespace datamgmt
