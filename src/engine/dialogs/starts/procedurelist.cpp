/*
 * Finds the procedure files and builds the grid from which a start window picks one. The
 * descriptions are gathered once, before the grid exists, and its columns keep their own copies of
 * both lists.
 */
#include "engine/dialogs/starts/procedurelist.h"

#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"

#include <QLineEdit>
#include <QTableView>

namespace engine::dialogs {

QStringList procedureFiles(Qt::CaseSensitivity sorting)
{
    QStringList files = platform::findFiles(base::shared().paths.ProcPath, "*" + start::procedureExtension);
    files.sort(sorting);
    return files;
}

QTableView *procedureGrid(const QStringList &files, QString (*describe)(const QString &), QLineEdit *picked)
{
    constexpr int visibleRows = 12, descriptionLength = 50;
    // Describing every file can take a while, so polling goes on meanwhile. The folder is copied
    // into the lambda, so that all paths use the same one even if the shared setting changes
    // during the work.
    const QStringList descriptions = link::whilePolling([&, folder = base::shared().paths.ProcPath] {
        QStringList texts;
        for (const QString &file : files)
            texts << describe(folder + "\\" + file);
        return texts;
    });
    auto *model =
        new widgets::TableModel({{.title = "Procedure",
                                  .cell = [files](int row) { return files.value(row); },
                                  .widest = "A procedure name.000"},
                                 {.title = "Description",
                                  .cell = [descriptions](int row) { return descriptions.value(row); },
                                  .widest = QString(descriptionLength, u'x')}});
    QTableView *grid = widgets::tableView("ProcGrid", model);
    // An empty list still gets one row, for which value() returns an empty text where plain
    // indexing would run out of range.
    model->refresh(std::max<int>(files.size(), 1));
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    widgets::showAllColumns(*grid, visibleRows);
    // Done before the signals are connected, so the first row becomes current without filling
    // `picked`.
    grid->setCurrentIndex(model->index(0, 0));
    widgets::searchByTyping(*grid);

    const auto pick = [files, picked](const QModelIndex &cell) { picked->setText(files.value(cell.row())); };
    // A click on the row that is current already changes no row, so both signals are needed. With
    // `picked` as the context object, the connections end when the field is destroyed.
    QObject::connect(grid, &QTableView::clicked, picked, pick);
    QObject::connect(grid->selectionModel(), &QItemSelectionModel::currentRowChanged, picked, pick);
    return grid;
}

} // namespace engine::dialogs
