/*
 * The dialog for a single cell report: it shows what the data file's head says, takes titles,
 * serial number, logo, cut-off voltages and scaling, and prints. m_settings is the state that the
 * handlers share, and m_tested holds the head of the file named there, or nothing if it couldn't
 * be read. Typed texts reach m_settings through takeEntries(), so a handler that saves, opens or
 * prints calls it first; showSettings() goes the other way. The curves themselves are read when
 * printing, not before.
 */
#include "datamgmt/reports/singlecell/cellform.h"

#include "datamgmt/core/files/datafilesearch.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/core/rootfolder.h"
#include "datamgmt/reports/dialog/reportpart.h"
#include "datamgmt/reports/singlecell/cellpages.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

#include <QTableView>

namespace datamgmt {
namespace {

constexpr char reportName[] = "KVEL Report 010", infoFile[] = "KVELReport010.info";

} // namespace

TKVELReport010::TKVELReport010(Shell &shell, QWidget *parent)
    : Dialog("KVELReport010", "KVELReport010", parent), m_shell(shell)
{
    // The defaults must be in place before the grids are made and showSettings() fills the fields.
    m_settings.Logo = infoList(infoFile, "Company Logo").value(0);
    m_settings.VCOs.store(0, "1");
    m_VCOGrid = VCOView(m_settings.VCOs);
    m_scaleGrid = scaleView(m_settings.scaling);
    add(widgets::row({widgets::group("Data from file", makeFileGroup()),
                      widgets::group("Input", widgets::row({makeInputGroup(), m_VCOGrid}))}));
    add(widgets::group("Scaling and precision", m_scaleGrid), 1);

    setEnterButton(addButton("PrnBtn", "Print", [this] { PrnBtnClick(); }));
    addButton("SaveBtn", "Save", [this] { SaveBtnClick(); });
    addButton("OpenBtn", "Open", [this] { OpenBtnClick(); });
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    showSettings();
}

QWidget *TKVELReport010::makeFileGroup()
{
    auto *form = new widgets::Form;
    m_channel = form->add("Test channel", widgets::label("ChanEdit"));
    m_systemID = form->add("System ID", widgets::label("SystemIDEdit"));
    m_fileName = form->add("Filename", widgets::label("FileNameEdit"));
    m_resistor = form->add("Resistor", widgets::label("ResEdit"));
    return form;
}

QWidget *TKVELReport010::makeInputGroup()
{
    auto *form = new widgets::Form;
    m_title1 = form->add("Title line 1", widgets::textField("Title1Edit"));
    m_title2 = form->add("Title line 2", widgets::textField("Title2Edit"));
    m_serial = form->add("Serial", widgets::textField("SerialEdit"));
    m_logo = widgets::readOnlyField("LogoEdit");
    form->add("Company logo",
              widgets::row({m_logo, widgets::button("LogoBtn", "Browse", [this] { LogoEditClick(); })}));
    return form;
}

bool TKVELReport010::InitReport(const QString &file)
{
    // The name stays set even if reading fails, so that printing can try the same file again.
    m_settings.FName = file;
    return readHead();
}

bool TKVELReport010::readHead()
{
    // A failure empties m_tested, and showFile() runs in either case so that the labels match it.
    m_tested = loadRecord<TestedCells>(parentWidget(), {m_settings.FName}, readTestedCells);
    showFile();
    return m_tested.has_value();
}

void TKVELReport010::showFile()
{
    setWindowTitle("KVELReport010 - " + platform::fileNameOf(m_settings.FName));
    m_fileName->setText(platform::baseNameOf(m_settings.FName));
    // Cleared first, so that nothing of the previous file remains if the new one has no head or no
    // resistor.
    for (QLabel *label : {m_channel, m_systemID, m_resistor})
        label->clear();
    if (!m_tested)
        return;
    m_channel->setText(m_tested->Channels);
    m_systemID->setText(m_tested->SystemID);
    // The resistor of the first cell stands for the file; 2.5 is shown as "2.500 Ohm".
    if (const std::optional<double> &resistor = m_tested->cells.front().Resistor)
        m_resistor->setText(platform::formatFixed(*resistor, 3) + " Ohm");
}

void TKVELReport010::showSettings()
{
    m_title1->setText(m_settings.Title1);
    m_title2->setText(m_settings.Title2);
    m_serial->setText(m_settings.Serial);
    m_logo->setText(m_settings.Logo);
    refresh(*m_VCOGrid);
    refresh(*m_scaleGrid);
}

void TKVELReport010::takeEntries()
{
    // Ends an edit that is still open in the dialog before the settings are used. The logo isn't
    // copied here, as LogoEditClick() stores it itself.
    finishEditing(*this);
    m_settings.Title1 = m_title1->text();
    m_settings.Title2 = m_title2->text();
    m_settings.Serial = m_serial->text();
}

void TKVELReport010::LogoEditClick()
{
    const auto path =
        widgets::chooseFileToOpen(this, {.title = "Company logo",
                                         .start = m_settings.Logo.isEmpty() ? rootFolder() : m_settings.Logo,
                                         .filters = {"Pictures (*.bmp *.png *.jpg *.jpeg)", "All (*.*)"}});
    if (!path)
        return;
    m_settings.Logo = *path;
    m_logo->setText(*path);
}

void TKVELReport010::SaveBtnClick()
{
    takeEntries();
    settingsFile().save(this, platform::baseNameOf(m_settings.FName), linesOf(m_settings));
}

void TKVELReport010::OpenBtnClick()
{
    const std::optional<QString> path = settingsFile().choose(this);
    if (!path)
        return;
    const Result<QStringList> lines = platform::readLines(*path);
    if (!orComplain(lines))
        return;
    // Typed texts are taken over before the copy is made, as showSettings() would otherwise put
    // older ones back into the fields. The lines go into the copy, so Cancel leaves the current
    // settings in place.
    takeEntries();
    CellSettings opened = m_settings;
    takeLines(opened, *lines);
    const QString chosen = platform::fileNameOf(m_settings.FName);
    const platform::Button answer =
        chooseFilesOfSettings({opened.FName}, {m_settings.FName}, chosen + " and its serial number");
    if (answer == platform::Button::Cancel)
        return;
    // No means that the present data file and its serial number stay, while the rest comes from
    // the opened settings.
    if (answer == platform::Button::No) {
        opened.FName = m_settings.FName;
        opened.Serial = m_settings.Serial;
    }
    m_settings = std::move(opened);
    m_settings.FName = currentPath(m_settings.FName);
    // The file may have changed, so its head is read again. If that fails, the settings are kept
    // and shown all the same.
    readHead();
    showSettings();
}

bool TKVELReport010::checkLogo()
{
    // Trimmed here as it is when the picture is loaded for printing, so both look at the same
    // path. The check asks whether the file exists, not whether it is a picture.
    const QString logo = m_settings.Logo.trimmed();
    if (platform::fileExists(logo))
        return true;
    tell(logo.isEmpty() ? "You must select a valid logo graphics file."
                        : "The logo file " + logo + " does not exists",
         platform::Severity::Warning);
    m_logo->setFocus();
    return false;
}

void TKVELReport010::PrnBtnClick()
{
    takeEntries();
    if (!checkLogo())
        return;
    // Checked before any reading, since without a cut-off voltage there would be no page.
    if (m_settings.VCOs.values().empty())
        return tell("Please enter a cut-off voltage under \"VCO(V)\". Each has a page of its own.");
    // A head that failed to load earlier gets another try here; m_tested must hold a value from
    // this line on.
    if (!m_tested && !readHead())
        return;
    CellReport report{.settings = m_settings,
                      .VCOs = m_settings.VCOs.values(),
                      .tested = *m_tested,
                      .record = {},
                      .logo = {}};
    using Records = std::vector<std::optional<CellRecord>>;
    std::optional<Records> records =
        loadRecord<Records>(this, {m_settings.FName}, [&](ReportReading &reading) {
            return reading.readEach<CellRecord>([&](const QString &path, const GoOn &goOn) {
                // Reads with the voltages of the report, so that record.atVCO and report.VCOs
                // share their indexes.
                return readCellRecord(path, goOn, report.VCOs);
            });
        });
    if (!records)
        return;
    // One path was given, so the first record is the one for this file.
    report.record = std::move(*records->front());
    report.logo = QImage::fromData(platform::readFile(m_settings.Logo.trimmed()).value_or(QByteArray()));
    printReport({.title = reportName, .parent = this}, [&](printing::TMWPrintObject &Prn) -> Result<void> {
        printCellReport(report, Prn);
        // printCellReport() hands back no error here, so a job that has started is completed, not
        // aborted.
        return {};
    });
}

} // namespace datamgmt
