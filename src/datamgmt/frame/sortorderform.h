#pragma once

#include "platform/time/moment.h"
#include "widgets/windows/dialog.h"

#include <optional>

namespace datamgmt {

struct FileOrder {
    enum Type { FileName, Channel, StartDate } type = FileName;
    bool isDescending = false;

    struct File {
        QString path;
        platform::DateTime start;
    };
    bool operator()(const File &first, const File &second) const; // whether the first comes first
};

// "Sort data files". Proposes what was chosen last.
std::optional<FileOrder> askFileOrder(QWidget *parent);

} // namespace datamgmt
