/*
 * Shows the settings' tables in views that can be edited, and asks the operator about the files
 * that belong to settings. The views work on the caller's ScaleTable and VCOList by reference, so
 * these have to outlive them, and an edit goes straight into the table's store. A form should call
 * finishEditing before it reads the tables, and refresh after it has changed them itself. The
 * choice between saved and chosen data files compares names first, and start dates only where
 * names agree.
 */
#include "datamgmt/reports/celltest/settingsviews.h"

#include "datamgmt/core/files/datafilesearch.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "datastore/locate.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

namespace datamgmt {
namespace {

using widgets::Column;

widgets::FileRequest requestFor(const SettingsFile &file, const QString &title, const QString &start)
{
    // "Rep009" gives the filter "Report009 (*.Rep009)".
    const QString report = QString(file.extension).replace("Rep", "Report");
    return {.title = title,
            .start = start,
            .filters = {report + " (*." + file.extension + ')', "All (*.*)"},
            .defaultSuffix = file.extension};
}

// A lot that runs on two testers has files of the same names on both.
bool isSameTest(const QString &file, const QString &other)
{
    if (file.compare(other, Qt::CaseInsensitive) == 0)
        return true;
    // Looks at the files only when the paths differ. If either start date can't be found, equal
    // names are enough to take them for the same test.
    const auto start = datastore::FileStartDate(currentPath(file)),
               otherStart = datastore::FileStartDate(currentPath(other));
    return !start || !otherStart || *start == *otherStart;
}

// How the question names a file.
struct NamedFile {
    QString name;
    bool isOnBothSides = false;
};

std::vector<NamedFile> namedFiles(const QStringList &files)
{
    std::vector<NamedFile> named;
    for (const QString &file : files)
        named.push_back({platform::fileNameOf(file)});
    return named;
}

// What tells the sides apart comes first: a long list is cut off.
QString listedFiles(std::vector<NamedFile> files)
{
    // The negated flag puts files that are on one side only in front, and both parts keep their
    // order.
    std::ranges::stable_partition(files, std::logical_not(), &NamedFile::isOnBothSides);
    QStringList names;
    for (const NamedFile &file : files)
        names << file.name;
    return listed(names);
}

} // namespace

QTableView *scaleView(ScaleTable &table)
{
    using Row = ScaleTable::Row;
    // The column of names has no store, as its texts are fixed.
    std::vector<Column> columns{
        {.title = table.title(0), .cell = [&](int row) { return table.cell(Row(row), 0); }}};
    for (int column = 1; column < table.columnCount(); ++column) {
        // The column number is captured by value, because these functions run long after the loop
        // has ended. The table is captured by reference, so that they see its current texts.
        columns.push_back(
            {.title = table.title(column),
             .cell = [&table, column](int row) { return table.cell(Row(row), column); },
             .store = [&table, column](int row,
                                       const QString &text) { return table.store(Row(row), column, text); },
             .choices = [&table, column](int) { return table.units(column); },
             .hasChoices = [](int row) { return row == ScaleTable::Units; },
             .widest = "mAh/g",
             .isEditable = [&table, column](int row) { return table.isEditable(Row(row), column); }});
    }
    auto *model = new widgets::TableModel(std::move(columns));
    model->refresh(ScaleTable::rowCount);
    QTableView *view = widgets::tableView("ScaleGrid", model);
    widgets::showAllColumns(*view, ScaleTable::rowCount);
    return view;
}

QTableView *VCOView(VCOList &list)
{
    auto *model = new widgets::TableModel(
        {{.title = "#", .cell = [](int row) { return QString::number(row + 1); }},
         {.title = "Voltage",
          .cell = [&list](int row) { return list[row]; },
          .store = [&list](int row, const QString &text) { return list.store(row, text); },
          .widest = "000.000"}});
    model->refresh(VCOList::size);
    // The list sorts itself. Not while the view is still busy with the cell.
    QObject::connect(
        model, &QAbstractItemModel::dataChanged, model, [model] { model->refresh(VCOList::size); },
        Qt::QueuedConnection);
    QTableView *view = widgets::tableView("VCOGrid", model);
    widgets::showAllColumns(*view, VCOList::size);
    return view;
}

void refresh(const QTableView &view)
{
    // The cast is unchecked, so only a view on a TableModel may be passed, such as the two made
    // above.
    auto *model = static_cast<widgets::TableModel *>(view.model());
    model->refresh(model->rowCount());
}

void finishEditing(const QWidget &form)
{
    // An editor gives its text to the table when the focus leaves it.
    for (auto *view : form.findChildren<QTableView *>()) {
        // Moving the focus from the editor to its view makes the editor hand over its text. A view
        // that doesn't contain the focus is left as it is.
        if (view->isAncestorOf(form.focusWidget()))
            view->setFocus();
    }
}

platform::Button chooseFilesOfSettings(const QStringList &saved, const QStringList &chosen,
                                       const QString &kept)
{
    using enum platform::Button;
    std::vector<NamedFile> savedFiles = namedFiles(saved), chosenFiles = namedFiles(chosen);
    // Compares each saved file with each chosen one, so the order of the lists doesn't matter.
    // Folders and the case of letters are ignored at first.
    for (qsizetype i = 0; i < saved.size(); ++i) {
        for (qsizetype j = 0; j < chosen.size(); ++j) {
            if (platform::fileNameOf(saved[i]).compare(platform::fileNameOf(chosen[j]), Qt::CaseInsensitive)
                != 0)
                continue;
            if (isSameTest(saved[i], chosen[j])) {
                savedFiles[i].isOnBothSides = chosenFiles[j].isOnBothSides = true;
            } else { // only their folders tell them apart
                // Both sides get their full paths, or the question would offer to replace a file
                // with one of the same name.
                savedFiles[i].name = saved[i];
                chosenFiles[j].name = chosen[j];
            }
        }
    }
    const bool areSame = std::ranges::all_of(savedFiles, &NamedFile::isOnBothSides)
                         && std::ranges::all_of(chosenFiles, &NamedFile::isOnBothSides);
    // Without a question, the saved files are taken when both lists hold the same tests or when
    // nothing has been chosen. Two empty lists count as the same.
    if (areSame || chosen.isEmpty())
        return Yes;
    // With no saved files there is nothing to take, so the chosen ones stay.
    if (saved.isEmpty())
        return No;
    // The Enter key answers No, which leaves the chosen files under the report.
    return platform::ask({.text = "These settings were saved with " + listedFiles(savedFiles) + ". Report on "
                                  + (saved.size() == 1 ? "it" : "them") + " in place of "
                                  + listedFiles(chosenFiles) + "?\n\n\"No\" keeps " + kept
                                  + ", and takes the rest.",
                          .severity = platform::Severity::Question,
                          .buttons = {Yes, No, Cancel},
                          .enter = No});
}

std::optional<QString> SettingsFile::choose(QWidget *parent) const
{
    return widgets::chooseFileToOpen(parent, requestFor(*this, "Open", folder));
}

void SettingsFile::save(QWidget *parent, const QString &name, const QStringList &lines) const
{
    // The folder and the name are joined as they stand, so the folder has to end with its
    // separator. Nothing is written when the operator cancels.
    const std::optional<QString> path = chooseNameToSave(parent, requestFor(*this, "Save", folder + name));
    if (path)
        orComplain(platform::saveLines(*path, lines));
}

} // namespace datamgmt
