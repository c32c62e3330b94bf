#pragma once

#include "datamgmt/core/content/chartcontent.h"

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

} // namespace datamgmt
