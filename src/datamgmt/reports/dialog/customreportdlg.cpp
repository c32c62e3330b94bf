/*
 * Leads from the choice of a report through its files to the printing. Each choice of a kind
 * builds a new part, which then gets the files and judges whether they can be printed. "Print" is
 * enabled in takeFiles() alone, and closes the dialog once the part accepts its entries. The
 * dialog has to outlive its closing, because print() still needs the part and the check box.
 */
#include "datamgmt/reports/dialog/customreportdlg.h"

#include "datamgmt/frame/boxes.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/filedialogs.h"

#include <QGridLayout>

namespace datamgmt {
namespace {

// Enough for most, so that the window doesn't grow out of the screen once a report is chosen.
QSpacerItem *roomOfMostParts()
{
    return new QSpacerItem(760, 440, QSizePolicy::Minimum, QSizePolicy::Minimum);
}

} // namespace

TCustomReportDlg::TCustomReportDlg(Shell &shell, std::vector<ReportKind> kinds, QWidget *parent)
    : Dialog("CustomReportDlg", "Print custom report", parent), m_shell(shell), m_kinds(std::move(kinds))
{
    QStringList names;
    for (const ReportKind &kind : m_kinds)
        names << kind.name;
    m_reports = widgets::choice("ReportComboBox", names, -1);
    m_reports->setMinimumContentsLength(20);
    m_selectFiles = widgets::button("Button1", "Select files", [this] { Button1Click(); });
    m_addSelection = widgets::button("Button2", "Add selection", [this] { Button2Click(); });
    m_preview = widgets::checkBox("PreviewCheckBox", "Print Preview", true);
    auto *caption = widgets::label("Label1", "Report");
    caption->setBuddy(m_reports);
    add(widgets::row({caption, m_reports, m_selectFiles, m_addSelection, m_preview, widgets::stretch}));

    m_room = new QGridLayout(add(new QWidget, 1));
    m_room->setContentsMargins({});
    m_room->addItem(roomOfMostParts(), 0, 0); // beneath the part, which may need more

    m_print = addButton(
        "PrintBtn", "Print", [this] { PrintBtnClick(); }, QDialogButtonBox::AcceptRole);
    setEnterButton(m_print);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    connect(m_reports, &QComboBox::currentIndexChanged, this, [this] { ReportComboBoxChange(); });
    // Called by hand for the first state of the buttons. It comes last, since it uses m_room and
    // the buttons made above.
    ReportComboBoxChange();
}

const ReportKind *TCustomReportDlg::chosenKind() const
{
    const int index = m_reports->currentIndex();
    return index < 0 ? nullptr : &m_kinds[size_t(index)];
}

void TCustomReportDlg::ReportComboBoxChange()
{
    const ReportKind *kind = chosenKind();
    // Deleting a widget also takes it out of its layout, so the next part can have the same place.
    // At first m_part is null, and nothing is deleted.
    delete m_part;
    m_part = kind ? kind->makePart(m_shell) : nullptr;
    if (m_part) {
        m_room->addWidget(m_part, 0, 0);
        m_part->show(); // the layout would show it only with the next turn of the event loop
    }
    m_selectFiles->setEnabled(kind);
    m_addSelection->setEnabled(kind && kind->takesSelection);
    // The new part has no files yet, whatever was chosen for the one before.
    m_print->setEnabled(false);
}

void TCustomReportDlg::Button1Click()
{
    const QStringList chosen = widgets::chooseFilesToOpen(
        this, {.title = "Select data file(s)", .start = m_shell.GeneralSettings.DataPath});
    // An empty choice leaves the earlier files and the state of "Print" alone.
    if (!chosen.isEmpty())
        takeFiles(chosen);
}

void TCustomReportDlg::Button2Click()
{
    takeFiles(m_shell.SelectFiles);
}

void TCustomReportDlg::takeFiles(const QStringList &chosen)
{
    // Off before the count is checked, so that nothing can be printed after a choice of too many
    // files.
    m_print->setEnabled(false);
    // The limit holds for the resulting list: a single base name can stand for 30 files, while
    // companion files don't count.
    const QStringList files = dataFilesOf(chosen);
    const int most = chosenKind()->mostFiles;
    if (files.size() > most)
        return tell(QString("Maximum file count of %1 exceeded.  Please select fewer files.").arg(most),
                    platform::Severity::Error);
    m_print->setEnabled(!files.isEmpty() && m_part->takeFiles(files));
}

void TCustomReportDlg::PrintBtnClick()
{
    if (m_part->takeEntries())
        accept();
}

void TCustomReportDlg::print()
{
    // The dialog is closed by now, so its parent serves as the parent of what is shown.
    m_part->print(m_preview->isChecked(), parentWidget());
}

} // namespace datamgmt
