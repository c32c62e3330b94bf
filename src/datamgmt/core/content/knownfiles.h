#pragma once

#include "datamgmt/core/content/chartcontent.h"

#include <atomic>
#include <functional>
#include <map>

namespace datamgmt {

// What a reader keeps of each data file, by TDataFileRec::id.
template<typename Known>
using KnownFiles = std::map<int, Known>;

// Forgets the files that have left the chart, and returns those to read. `open` gives an entry its
// `file`, also when a file has got another name.
template<typename Known>
std::vector<std::pair<const TDataFileRec *, Known *>> filesToRead(const ChartContent &content,
                                                                  KnownFiles<Known> &known, const auto &open)
{
    std::erase_if(known, [&](const auto &entry) { return !content.file(entry.first); });
    std::vector<std::pair<const TDataFileRec *, Known *>> files;
    for (const TDataFileRec &file : content.files) {
        if (file.isMissing)
            continue;
        Known &entry = known[file.id];
        if (!entry.file || entry.file->name() != file.DataFileName)
            open(entry, file.DataFileName);
        files.emplace_back(&file, &entry);
    }
    return files;
}

// Makes one progress of those of several files that are read side by side.
class SharedProgress
{
public:
    using GoOn = std::function<bool(int percent)>;

    SharedProgress(size_t files, GoOn goOn) : m_percents(files), m_goOn(std::move(goOn)) {}

    // For the thread that reads this file.
    GoOn of(size_t file)
    {
        return [this, file](int percent) {
            const int grown = percent - std::exchange(m_percents[file], percent);
            return m_goOn(int((m_sum += grown) / qint64(m_percents.size())));
        };
    }

private:
    std::vector<int> m_percents;
    std::atomic<qint64> m_sum = 0;
    const GoOn m_goOn;
};

} // namespace datamgmt
