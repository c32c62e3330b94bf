#pragma once

#include <QStringList>

class QLineEdit;
class QTableView;

namespace engine::dialogs {

// The ".000" files of the procedure folder, sorted.
QStringList procedureFiles(Qt::CaseSensitivity sorting = Qt::CaseInsensitive);

// "ProcGrid": the files with their descriptions, which `describe` finds by the file's path. The row that the
// operator picks puts its file name into `picked`.
QTableView *procedureGrid(const QStringList &files, QString (*describe)(const QString &path),
                          QLineEdit *picked);

} // namespace engine::dialogs
