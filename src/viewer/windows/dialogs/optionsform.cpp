/*
 * Moves columns between a Displayed and an Available list and reorders the displayed ones. Each
 * list item carries its catalogue index, so the lists themselves are the working state: transfer()
 * and shift() rearrange them, and export and OK read the result back through entriesOf(). The
 * catalogue is a reference into the caller's Settings. OK checks the combination of columns before
 * it accepts, and hands the order to MarkDisplayedColumns.
 */
#include "viewer/windows/dialogs/optionsform.h"

#include "viewer/core/settings/exchangefiles.h"
#include "viewer/windows/dialogs/columnsettingsform.h"
#include "viewer/windows/dialogs/exchangedialogs.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QListWidget>

#include <numeric>

namespace viewer {

using namespace widgets;

namespace {

QListWidget *entryList(const QString &name)
{
    auto *list = new QListWidget;
    list->setObjectName(name);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setMinimumHeight(list->fontMetrics().height() * 18);
    return list;
}

// The index lies in the item's user data, where fill() puts it. The visible text is never used to
// find the entry again.
int entryOf(const QListWidgetItem *item)
{
    return item->data(Qt::UserRole).toInt();
}

Entries entriesOf(const QListWidget *list)
{
    Entries entries;
    for (int row = 0; row < list->count(); ++row)
        entries.push_back(entryOf(list->item(row)));
    return entries;
}

QPushButton *arrowButton(const QString &name, const QString &iconName, const QString &hint,
                         std::function<void()> clicked)
{
    QPushButton *made = button(name, {}, std::move(clicked));
    made->setIcon(icon(iconName));
    made->setToolTip(hint);
    return made;
}

} // namespace

// Settings is held by reference and m_catalogue points into it, so the caller's object must
// outlive the form. The lists are filled last, once the widgets exist.
TNewOptionsForm::TNewOptionsForm(Settings &settings, int FileType, const QString &folder, QWidget *parent)
    : ChoiceDialog("NewOptionsForm", "Options", parent),
      m_settings(settings),
      m_catalogue(settings.OptionalDataSettings),
      m_fileType(FileType),
      m_folder(folder),
      DisplayedListBox(entryList("DisplayedListBox")),
      AvailableListBox(entryList("AvailableListBox")),
      SaveOptionsCheckBox(checkBox("SaveOptionsCheckBox", "Save Options", settings.SaveOptions))
{
    add(makeLists(), 1);
    add(row({SaveOptionsCheckBox, stretch, button("DefaultBtn", "&Default", [this] { DefaultBtnClick(); }),
             button("ImportBtn", "Import", [this] { ImportBtnClick(); }),
             button("ExportBtn", "Export", [this] { ExportBtnClick(); })}));
    addButtons("&OK", "Cancel", [this] { return OkBtnClick(); });
    display(shownEntries(m_catalogue), FileType);
}

QWidget *TNewOptionsForm::makeLists()
{
    QWidget *buttons = column(
        {stretch, button("AddBtn", " <-", [this] { transfer(AvailableListBox, DisplayedListBox, false); }),
         button("RemoveBtn", " ->", [this] { transfer(DisplayedListBox, AvailableListBox, false); }),
         button("AddAllBtn", " <<", [this] { transfer(AvailableListBox, DisplayedListBox, true); }),
         button("RemoveAllBtn", " >>", [this] { transfer(DisplayedListBox, AvailableListBox, true); }),
         stretch});
    QWidget *below = row({arrowButton("UpBitBtn", "go-up", "Up", [this] { shift(-1); }),
                          arrowButton("DownBitBtn", "go-down", "Down", [this] { shift(1); }), stretch,
                          button("SettingsBtn", "Settings", [this] { SettingsBtnClick(); })});
    return row({column({label("DisplayedLabel", "Displayed"), DisplayedListBox, below}), buttons,
                column({label("AvailableLabel", "Available"), AvailableListBox})});
}

// Replaces the whole list, and with it the selection and the current row. Every index must be a
// valid position in the catalogue.
void TNewOptionsForm::fill(QListWidget *list, const Entries &entries)
{
    list->clear();
    for (const int index : entries)
        (new QListWidgetItem(m_catalogue[index].Name, list))->setData(Qt::UserRole, index);
}

void TNewOptionsForm::display(const Entries &displayed, int FileType)
{
    Entries available;
    // Only the Available side is filtered by file type. A displayed entry stays listed even if the
    // file type doesn't offer it, and an entry that is neither displayed nor offered appears in
    // neither list.
    for (int index = 0; index < entry::Count; ++index) {
        if (isOffered(index, FileType) && std::ranges::count(displayed, index) == 0)
            available.push_back(index);
    }
    fill(DisplayedListBox, displayed);
    fill(AvailableListBox, available);
}

void TNewOptionsForm::transfer(QListWidget *from, QListWidget *to, bool all)
{
    // Both results are gathered before fill() clears any list. Moved entries go behind those that
    // the target already holds: with 4, 7 displayed and 2 added, the order becomes 4, 7, 2.
    Entries staying, target = entriesOf(to);
    for (int row = 0; row < from->count(); ++row)
        (all || from->item(row)->isSelected() ? target : staying).push_back(entryOf(from->item(row)));
    // Available returns to catalogue order, while Displayed keeps the order in which entries came,
    // because that is the order of the columns.
    if (to == AvailableListBox)
        std::ranges::sort(target);
    fill(from, staying);
    fill(to, target);
    DisplayedListBox->scrollToBottom();
}

void TNewOptionsForm::shift(int places)
{
    const int row = DisplayedListBox->currentRow();
    // No current row gives -1, and item() gives null beyond either end, so the first entry can't
    // go up nor the last one down.
    if (row < 0 || !DisplayedListBox->item(row + places))
        return;
    // The item is taken out before the insertion happens, so the target row counts in the
    // shortened list. Moving A down in A, B, C leaves B, C, and inserting at 1 gives B, A, C.
    DisplayedListBox->insertItem(row + places, DisplayedListBox->takeItem(row));
    DisplayedListBox->setCurrentRow(row + places, QItemSelectionModel::ClearAndSelect);
}

void TNewOptionsForm::SettingsBtnClick()
{
    if (DisplayedListBox->selectedItems().isEmpty() || !DisplayedListBox->currentItem())
        return tell("Please select a data from Displayed first.");
    // With several entries selected, only the current one is edited.
    TColSettingsForm form(m_catalogue[entryOf(DisplayedListBox->currentItem())], m_settings.CurrSigned, this);
    runModal(form);
}

void TNewOptionsForm::DefaultBtnClick()
{
    restoreDefaults(m_catalogue);
    m_settings.CurrSigned = false;
    // The displayed columns come from a fresh first-start catalogue rather than from m_catalogue;
    // the file type still limits what is offered beside them.
    display(shownEntries(firstStartCatalogue()), m_fileType);
}

void TNewOptionsForm::ImportBtnClick()
{
    const std::optional<QString> path = chooseImport(this, m_folder, "Options");
    if (!path)
        return;
    // The lists are refilled only if the import succeeded; otherwise orComplain() ends the matter
    // and they stay as they are.
    if (const Result<Entries> displayed = importOptions(*path, m_catalogue); orComplain(displayed))
        display(*displayed, formats::NGFile); // all entries, whatever the open file has
}

void TNewOptionsForm::ExportBtnClick()
{
    // The order written is that of the Displayed list as it stands now, even if OK was not pressed
    // yet.
    if (const std::optional<QString> path = chooseExport(this, m_folder, "Options", {"All files (*)"}))
        orComplain(exportOptions(*path, m_catalogue, entriesOf(DisplayedListBox)));
}

bool TNewOptionsForm::OkBtnClick()
{
    const Entries displayed = entriesOf(DisplayedListBox);
    const auto has = [&](int index) { return std::ranges::count(displayed, index) != 0; };
    if (displayed.empty())
        return refuse("No data is selected, please select data.");
    // SubRoutine may be shown only together with both Mode and Step; having just one of them is
    // refused too.
    if (has(entry::SubRoutine) && !(has(entry::Mode) && has(entry::Step)))
        return refuse("Please select both Mode and Step or Remove SubRoutine in Displayed.");
    MarkDisplayedColumns(m_catalogue, displayed);
    if (m_fileType == formats::IndexedFile && (has(entry::DigitalIO) || has(entry::IRange))) {
        return refuse(
            "Please remove Digital I/O or/and I Range in Displayed, and open Trevik raw binary file to "
            "dispaly those two data.");
    }
    m_settings.SaveOptions = SaveOptionsCheckBox->isChecked();
    return true;
}

} // namespace viewer
