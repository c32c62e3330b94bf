/*
 * Reads the data files of a report in parallel and keeps one problem text for each file, empty
 * when none arose. Each call of the reading function writes just the slots of its own index, so
 * the results need no lock. The problems are to be asked for after readEach() has returned. What
 * the operator chose becomes a list of files beforehand, in dataFilesOf().
 */
#include "datamgmt/reports/core/reportreading.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/sidebyside.h"

#include <atomic>
#include <numeric>

namespace datamgmt {

// The parameter is already moved from when m_problems gets its size, hence this->files.
ReportReading::ReportReading(QStringList files, Watch watch)
    : files(std::move(files)),
      m_watch(watch ? std::move(watch) : [](double) { return true; }),
      m_problems(size_t(this->files.size()))
{}

void ReportReading::forEachFile(const std::function<Result<void>(size_t index, const GoOn &goOn)> &read)
{
    // Atomic, as one thread sums up the percentages while others set theirs. Four files at 100,
    // 50, 0 and 0 make 150 / 400 = 0.375.
    std::vector<std::atomic<int>> percents(m_problems.size());
    const auto done = [&] {
        const double sum = std::accumulate(percents.begin(), percents.end(), 0.0);
        return sum / (100.0 * double(percents.size()));
    };
    platform::forEachOf(percents.size(), [&](size_t index) {
        const GoOn goOn = [&, index](int percent) {
            percents[index] = percent;
            return m_watch(done());
        };
        // Once cancelled, the files not yet begun are skipped without a problem text.
        if (!goOn(0))
            return;
        Result<void> outcome;
        try {
            outcome = read(index, goOn);
        } catch (const std::bad_alloc &) {
            outcome = failure("There is not enough memory for it.");
        }
        if (!outcome)
            m_problems[index] = platform::fileNameOf(files[qsizetype(index)]) + ": " + outcome.error();
        // For a failed file too, or the progress would never reach 1.
        goOn(100);
    });
}

bool ReportReading::hasReadAny() const
{
    return std::ranges::any_of(m_problems, &QString::isEmpty);
}

QStringList ReportReading::problems() const
{
    QStringList texts;
    for (const QString &problem : m_problems) {
        if (!problem.isEmpty())
            texts << problem;
    }
    return texts;
}

void ReportReading::note(const QString &text)
{
    if (!m_notes.contains(text))
        m_notes << text;
}

QStringList dataFilesOf(const QStringList &chosen)
{
    const auto isCompanion = [](const QString &path) {
        return platform::extensionOf(path).compare(".REPORT", Qt::CaseInsensitive) == 0;
    };
    QStringList files = chosen;
    if (chosen.size() == 1 && !platform::fileExists(chosen.first())) {
        const QString folder = platform::folderOf(chosen.first());
        const QStringList found = platform::findFiles(folder, platform::fileNameOf(chosen.first()) + ".*");
        // Without a match the path stays in the list as it was chosen.
        if (!found.isEmpty())
            files.clear();
        for (const QString &name : found)
            files << chosen.first().left(chosen.first().size() - platform::fileNameOf(chosen.first()).size())
                         + name;
    }
    files.removeIf(isCompanion);
    return files;
}

} // namespace datamgmt
