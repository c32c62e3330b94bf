#pragma once

#include "platform/result.h"
#include "platform/sidebyside.h"

#include <functional>
#include <map>

namespace datamgmt {

struct DataFilePlace {
    int id; // the same file of the window again
    QString path;
};

struct FileProblem {
    int id;
    QString sentence;
};

// Keeps a reader for each data file of a window, so that a refresh reads no record twice. `Reader` is made
// from a path and has name(). One thread uses it.
template<typename Reader>
class KeptFiles
{
public:
    using ReadOn = std::function<Result<bool>(Reader &)>; // false when cancelled

    struct Outcome {
        std::vector<const Reader *> files; // that were read, in their order
        std::vector<FileProblem> problems; // of the others
        bool isWhole = true;               // false when cancelled
    };

    // `readOn` runs for several files at once.
    Outcome read(const std::vector<DataFilePlace> &files, const ReadOn &readOn)
    {
        std::map<int, std::unique_ptr<Reader>> kept;
        for (const DataFilePlace &file : files) {
            std::unique_ptr<Reader> &reader = kept[file.id] = std::move(m_readers[file.id]);
            if (!reader || reader->name() != file.path)
                reader = std::make_unique<Reader>(file.path);
        }
        m_readers = std::move(kept);
        std::vector<Result<bool>> results(files.size(), false);
        platform::forEachOf(files.size(), [&](size_t i) {
            try {
                results[i] = readOn(*m_readers.at(files[i].id));
            } catch (const std::bad_alloc &) {
                results[i] = failure("There is not enough memory for it.");
            }
        });
        Outcome outcome;
        for (size_t i = 0; i < files.size(); ++i) {
            if (!results[i])
                outcome.problems.push_back(
                    {files[i].id, QString("Cannot open %1\n%2").arg(files[i].path, results[i].error())});
            else if (*results[i])
                outcome.files.push_back(m_readers.at(files[i].id).get());
            outcome.isWhole &= results[i].value_or(true);
        }
        return outcome;
    }

private:
    std::map<int, std::unique_ptr<Reader>> m_readers;
};

} // namespace datamgmt
