#pragma once

#include "platform/files/files.h"
#include "viewer/windows/boxes.h"
#include "widgets/windows/filedialogs.h"

namespace viewer {

// The file dialogs for options and filters, each in a folder of its own that is made on demand. `kind` is the
// files' extension.
inline std::optional<QString> chooseImport(QWidget *parent, const QString &folder, const QString &kind)
{
    orComplain(platform::makeFolders(folder));
    return widgets::chooseFileToOpen(
        parent, {.start = folder, .filters = {kind + " files (*." + kind + ")"}, .defaultSuffix = kind});
}

inline std::optional<QString> chooseExport(QWidget *parent, const QString &folder, const QString &kind,
                                           const QStringList &moreFilters = {})
{
    orComplain(platform::makeFolders(folder));
    return widgets::chooseFileToSave(parent,
                                     {.start = folder,
                                      .filters = QStringList(kind + " files (*." + kind + ")") + moreFilters,
                                      .defaultSuffix = kind,
                                      .confirmOverwrite = false});
}

} // namespace viewer
