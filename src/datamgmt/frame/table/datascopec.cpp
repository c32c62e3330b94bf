/*
 * Shows a DataTable in a grid and lets the user save, copy, print and thin out its rows. The table
 * itself never changes: m_rows lists the table rows that are left, and the grid, the files, the
 * clipboard and the printer all go by that list. The model keeps no data of its own but reads the
 * window's table and list, so a change of the list must go through Model::replaceRows. Saving as
 * text, copying and searching for empty cells run as long work that can be cancelled.
 */
#include "datamgmt/frame/table/datascopec.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/longwork.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenuBar>

#include <numeric>

namespace datamgmt {

using namespace widgets;

// Formats on demand: there may be millions of rows.
class TDataScopeC::Model : public QAbstractTableModel
{
public:
    explicit Model(const TDataScopeC &window) : m_window(window) {}

    int rowCount(const QModelIndex &parent) const override
    {
        // A valid parent is a cell, and cells have no children in a flat table.
        return parent.isValid() ? 0 : int(m_window.m_rows.size());
    }
    int columnCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(m_window.m_table.names.size());
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        // The view's row is a place in m_rows, not a row of the table. Once row 1 of four is
        // deleted, m_rows is 0, 2, 3 and the view's row 1 shows the table's row 2.
        return role == Qt::DisplayRole ? m_window.m_table.text(m_window.m_rows[index.row()], index.column())
                                       : QVariant();
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
            return {};
        // The line break puts the unit below the name.
        return m_window.m_table.names[section] + u'\n' + m_window.m_table.units[section];
    }

    // `rows` must be the window's own m_rows. It is passed in because the model sees the window as
    // const. The exchange has to happen between the two reset calls, so that the view drops its
    // indexes into the old list and asks for the row count again.
    void replaceRows(std::vector<int> &rows, std::vector<int> left)
    {
        beginResetModel();
        rows = std::move(left);
        endResetModel();
    }

private:
    const TDataScopeC &m_window;
};

// The title is made from `table` before m_table takes the contents over, as a base is initialised
// ahead of the members. The model gets a reference to a window still under construction, which
// works because its constructor only keeps it.
TDataScopeC::TDataScopeC(DataTable table, const QString &folder, QWidget *parent)
    : Dialog("DataScopeC", "Data scope: " + platform::fileNameOf(table.DFName), parent),
      m_table(std::move(table)),
      m_folder(folder),
      m_rows(m_table.rowCount),
      m_model(new Model(*this))
{
    // At first all rows are left, in the order of the table: 0, 1, 2 and so on.
    std::iota(m_rows.begin(), m_rows.end(), 0);
    auto *bar = new QMenuBar;
    layout()->setMenuBar(bar);
    // Binds a menu item to a method of this window; `chosen` is a pointer to that method and is
    // copied into the action.
    const auto item = [this](QMenu *menu, const QString &name, const QString &caption, auto chosen) {
        menu->addAction(
            action(this, {.name = name, .caption = caption}, [this, chosen] { (this->*chosen)(); }));
    };
    QMenu *file = bar->addMenu("&File"), *edit = bar->addMenu("&Edit");
    item(file, "Saveastext1", "&Save as text", &TDataScopeC::SaveAsText);
    // Only an impedance spectrum has this time, and saveAsZPlot relies on the columns of such a
    // spectrum.
    if (m_table.PlotDateTime)
        item(file, "SaveasZPlot1", "Save as &Z-Plot", &TDataScopeC::SaveAsZPlot);
    item(file, "Print1", "&Print", &TDataScopeC::Print);
    item(edit, "Copytoclipboard1", "&Copy to clipboard", &TDataScopeC::CopyToClipboard);
    item(edit, "Deletepartlyemptyrows1", "&Delete partly empty rows", &TDataScopeC::DeletePartlyEmptyRows);
    add(makeHeader());
    QTableView *grid = add(tableView("VDataStringGrid", m_model), 1);
    grid->setFocus();
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { accept(); }, QDialogButtonBox::RejectRole));
    // Measured in characters and lines, so the window grows with the font.
    resize(fontMetrics().averageCharWidth() * 130, fontMetrics().height() * 36);
}

// Before the rows: the view lives longer, and still asks its model.
TDataScopeC::~TDataScopeC()
{
    // The model was made without a parent, so the window deletes it itself.
    delete m_model;
}

QWidget *TDataScopeC::makeHeader()
{
    // The same fifteen entries head the saved text, see headerLines; a new one belongs in both
    // places. The labels are filled once, which is enough as m_table is const.
    const datastore::HeaderTexts &header = m_table.header;
    const auto form = [](std::initializer_list<std::tuple<const char *, const char *, QString>> lines) {
        auto *made = new Form;
        for (const auto &[caption, name, text] : lines)
            made->add(caption, label(name, text));
        return made;
    };
    return row({form({{"Name:", "NameLabel", header.name},
                      {"Channel:", "ChLabel", header.channel},
                      {"Tester:", "IDLabel", header.tester},
                      {"Procedure:", "ProcLabel", header.procedure},
                      {"Description:", "DescLabel", header.description}}),
                form({{"Started:", "StartLabel", header.started},
                      {"Mass", "SCapLabel", header.mass},
                      {"Area", "AreaLabel", header.area},
                      {"Volume", "VolumeLabel", header.volume},
                      {"C Rate", "CRateLabel", header.cRate}}),
                form({{"Ch. max. V:", "MaxVLabel", header.maxV},
                      {"DisCh. min. V:", "MinVLabel", header.minV},
                      {"Ch. max. I:", "MaxILabel", header.maxI},
                      {"DisCh. max. I:", "MinILabel", header.minI},
                      {"Comment:", "CommentLabel", header.comment}})});
}

// The proposal keeps the data file's extension: for run.001 and the ending .txt it is run.001.txt.
// The folder is put in front without a separator and must bring its own.
std::optional<QString> TDataScopeC::askName(const QString &ending)
{
    return chooseNameToSave(this, {.start = m_folder + platform::fileNameOf(m_table.DFName) + ending,
                                   .filters = {"Text files (*.txt)", "All files (*)"},
                                   .defaultSuffix = "txt"});
}

void TDataScopeC::SaveAsZPlot()
{
    if (const std::optional<QString> path = askName(".Z.txt"))
        orComplain(saveAsZPlot(m_table, m_rows, *path));
}

void TDataScopeC::SaveAsText()
{
    const std::optional<QString> path = askName(".txt");
    if (!path)
        return;
    const auto saved = runLongWork(this, "Saving " + platform::fileNameOf(*path), [&](Progress &progress) {
        // The callback does two things for saveAsText: it passes the progress on and answers false
        // after a cancel, which ends the saving with a failure.
        return saveAsText(m_table, m_rows, *path, [&](double done) {
            progress.done = done;
            return !progress.cancelled;
        });
    });
    if (saved)
        orComplain(*saved);
}

void TDataScopeC::CopyToClipboard()
{
    // More than any program takes from there.
    constexpr size_t most = 1'000'000;
    // A million rows are still copied, one more is refused before any work begins.
    if (m_rows.size() > most)
        return tell("These are too many rows for the clipboard. Please save them as text.");
    const auto text = runLongWork(this, "Copying", [&](Progress &progress) {
        // Unlike the saved text, the copy starts with the names and units and leaves out the
        // header of the test.
        QString lines = m_table.names.join(u'\t') + "\r\n" + m_table.units.join(u'\t') + "\r\n";
        for (const int row : m_rows) {
            if (progress.cancelled)
                break;
            lines += m_table.line(row);
        }
        return lines;
    });
    if (text)
        QGuiApplication::clipboard()->setText(*text);
}

void TDataScopeC::Print()
{
    // Reckons with 70 rows on a page, whatever the paper. 7000 rows print without a question, 7001
    // ask first.
    constexpr size_t rowsOfHundredPages = 7000;
    if (m_rows.size() <= rowsOfHundredPages
        || confirm("This print job will exceed 100 pages. Are you sure you want to proceed?"))
        orComplain(printTable(m_table, m_rows));
}

void TDataScopeC::DeletePartlyEmptyRows()
{
    // Collects the whole rows in a new list and leaves m_rows alone, since the grid still shows
    // it. The rows are exchanged afterwards, when there is a result.
    auto left = runLongWork(this, "Looking for empty cells", [&](Progress &progress) {
        std::vector<int> whole;
        for (const int row : m_rows) {
            // After a cancel no more cells are asked for, and the loop runs out quickly.
            bool isWhole = !progress.cancelled;
            for (int column = 0; isWhole && column < m_table.names.size(); ++column)
                isWhole = !m_table.cell(row, column).isEmpty();
            if (isWhole)
                whole.push_back(row);
        }
        return whole;
    });
    if (left)
        m_model->replaceRows(m_rows, std::move(*left));
}

} // namespace datamgmt
