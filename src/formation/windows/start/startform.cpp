/*
 * Asks for the settings and optional data with which a tray is started, and returns them as a
 * TrayStart. ask() runs the dialog; Start has to pass checkInput() and then confirmStart(), and
 * only an accepted dialog has its fields read by trayStart(). The fields are filled by hand, from
 * the stored start information or by scanned codes. m_tray has the data of the scanned tray, and
 * showRegime() decides whether its regime goes with the procedure in the field.
 */
#include "formation/windows/start/startform.h"

#include "formation/windows/openings.h"
#include "formats/formation/trayload.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/datetyping.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/input/inputmethod.h"

#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QTimer>

namespace formation {
namespace {

// One row of the form for a measure of the cell. Without completions the field is a computed one,
// and read-only.
struct SizeField {
    const char *name, *caption, *unit;
    QString StartInfo::*value;
    std::vector<void (*)(StartInfo &)> completions; // of what follows from it
};

const std::vector<SizeField> &sizeFields()
{
    // Static, as the checks of the fields keep references to these entries. Completions run in the
    // order given here on the same StartInfo, so for a length the volume comes before the density,
    // which can then use it.
    static const std::vector<SizeField> fields{
        {"WeightEdit", "Weight", "g", &StartInfo::weight, {completeDensity}},
        {"VolumeEdit", "Volume", "ccm", &StartInfo::volume, {completeDensity, completeVolume}},
        {"DensityEdit", "Density", "g/ccm", &StartInfo::density, {}},
        {"LengthEdit", "Length", "mm", &StartInfo::length, {completeVolume, completeDensity}},
        {"ThicknessEdit", "Thickness", "mm", &StartInfo::thickness, {completeVolume, completeDensity}},
        {"WidthEdit", "Width", "mm", &StartInfo::width, {completeVolume, completeDensity}},
    };
    return fields;
}

float numberIn(const QString &text)
{
    // An empty field or a text that is no number gives 0.
    return float(widgets::typedNumber(text).value_or(0));
}

// The dialog begins in this field, where an input method would take the labels that are scanned next. It may
// write there once somebody has clicked the field, or typed a text that stays. A code that the dialog doesn't
// know stays too, but is followed by others.
class FirstField final : public QObject
{
public:
    // The field is the parent and deletes this object, so whoever creates it needn't keep it.
    explicit FirstField(QLineEdit *field) : QObject(field), m_field(*field)
    {
        constexpr std::chrono::seconds untilCodesAreTaken(1);
        field->setAttribute(Qt::WA_InputMethodEnabled, false);
        field->installEventFilter(this);
        m_typing.setSingleShot(true);
        m_typing.setInterval(untilCodesAreTaken);
        // Runs one second after the last edit, as each edit starts the timer again. A text that
        // was set by the program or has gone by then doesn't count, nor do keys that came as fast
        // as those of a scanner.
        m_typing.callOnTimeout([this] {
            if (m_field.isModified() && !m_field.text().isEmpty()
                && !m_keys.isBurst(widgets::ScannerKeys::textFieldMs))
                m_field.setAttribute(Qt::WA_InputMethodEnabled);
        });
        connect(field, &QLineEdit::textEdited, &m_typing, qOverload<>(&QTimer::start));
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress)
            m_field.setAttribute(Qt::WA_InputMethodEnabled);
        // Once the input method is on, it handles dead keys itself and the keys pass untouched.
        if (event->type() != QEvent::KeyPress || m_field.testAttribute(Qt::WA_InputMethodEnabled))
            return false;
        const auto &key = static_cast<QKeyEvent &>(*event);
        m_keys.add(key);
        // True keeps the key from the field, as it has been used up here.
        return joinAccent(key);
    }

private:
    // A dead key and its letter become "é" by the same road, also where there is no other input method.
    bool joinAccent(const QKeyEvent &key)
    {
        // Combining marks, found by the distance of a key from Key_Dead_Grave. An entry more or
        // less would shift those behind it.
        constexpr char16_t accents[] = u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C"
                                       u"\u0327\u0328"; // in the order of the keys
        if (key.key() >= Qt::Key_Dead_Grave && key.key() <= Qt::Key_Dead_Ogonek) {
            m_accent = QChar(accents[key.key() - Qt::Key_Dead_Grave]);
            return true;
        }
        // A key without text leaves the accent waiting, so that a capital can still get it.
        if (m_accent.isEmpty() || key.text().isEmpty()) // such as Shift
            return false;
        // An "e" with U+0301 is composed to the single "é". The accent is used up whether or not
        // the two can be joined.
        const QString joined =
            (key.text() + std::exchange(m_accent, {})).normalized(QString::NormalizationForm_C);
        // No single character exists for the pair, so the field gets the plain letter from the key
        // itself.
        if (joined.size() > 1)
            return false;
        m_field.insert(joined);
        return true;
    }

    QLineEdit &m_field;
    QTimer m_typing;
    widgets::ScannerKeys m_keys;
    QString m_accent; // of a dead key, for the next letter
};

} // namespace

TStartForm::TStartForm(Shell &shell, TrayPlace place, std::vector<datawindows::ProcedureFile> procedures,
                       QWidget *parent)
    : Dialog("StartForm", "Start Formation", parent),
      m_shell(shell),
      m_place(place),
      m_position(shell.state().layout.at(place.column, place.row)),
      m_procedures(std::move(procedures)),
      m_checks(*this, platform::warn)
{
    add(widgets::row({widgets::group("Start settings", makeSettings()),
                      widgets::group("Start information (optional)", makeInformation())}),
        1);
    addButton("StartBtn", "Start", [this] { // not by Enter, which also ends a typed label
        // The questions of confirmStart() come only after the input has passed. If either says no,
        // the dialog stays open with its fields as they are.
        if (checkInput() && confirmStart())
            accept();
    });
    QPushButton *cancel = addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);
    setEscapeButton(cancel);
    // A wrong number in a field must not stand in the way of cancelling.
    m_checks.exempt(cancel);

    if (shell.settings().SafetySettings.UseDefStartInfo)
        showInfo(shell.settings().CurrentStartInfo);
    forgetTray(); // which the last start has left there
    FileNameEdit->setFocus();
    // Comes after the field has been made by makeSettings(), and belongs to it from here on.
    new FirstField(FileNameEdit);

    constexpr quint32 forgetMs = 1000;
    // Scanned codes go to processBarcode(). A text that isSize() accepts isn't treated as a code,
    // even where isCode() would take it.
    m_scans = new widgets::ScanInput(
        *this, forgetMs,
        {.scanned = [this](const QString &code) { processBarcode(code); },
         .textBegins = [this] { return noteFields(); },
         .isCode = [this](const QString &text) { return isCode(text) && !isSize(text); }});
    m_scans->awaitPause();
    if (isLine())
        m_scans->takeShortCodes();
    widgets::ScanInput::leaveCodesTo(*this);
}

QWidget *TStartForm::makeSettings()
{
    const auto readOnly = [](const char *name, const QString &text = {}) {
        QLineEdit *edit = widgets::readOnlyField(name, text);
        // Left out by the Tab key, but a click still allows the text to be selected and copied.
        edit->setFocusPolicy(Qt::ClickFocus);
        edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance("2026-12-31 23:59:59.999 M"));
        return edit;
    };
    // Read once, so that date and time belong to the same moment even around midnight.
    const QDateTime now = QDateTime::currentDateTime();
    LoadDatePicker = new QDateEdit(now.date());
    LoadDatePicker->setObjectName("LoadDatePicker");
    LoadDatePicker->setCalendarPopup(true);
    widgets::takeWrittenDates(LoadDatePicker);
    LoadTimePicker = new QTimeEdit(now.time());
    LoadTimePicker->setObjectName("LoadTimePicker");
    LoadTimePicker->setDisplayFormat(platform::shortTimeFormat(LoadTimePicker->locale()));
    widgets::takeWrittenDates(LoadTimePicker);
    FileNameEdit = widgets::textField("FileNameEdit");
    ProcEdit = readOnly("ProcEdit");
    // Lets eventFilter() see a double click, which opens the list of procedures.
    ProcEdit->installEventFilter(this);
    connect(ProcEdit, &QLineEdit::textChanged, this,
            [this, usual = ProcEdit->minimumWidth()](const QString &name) {
                // Between the usual width and 400 pixels the field grows with the name: a name of
                // 300 gets 300, one of 600 gets 400 and is read in the tool tip. The usual width
                // is captured beforehand, since the minimum changes here and the field has to
                // shrink again after a long name.
                constexpr int widest = 400;
                const int width = ProcEdit->fontMetrics().horizontalAdvance(name + " M");
                ProcEdit->setMinimumWidth(std::max(usual, std::min(width, widest)));
                ProcEdit->setToolTip(name);
            });

    m_settings = new widgets::Form;
    m_settings->add("System ID:", readOnly("SysIDEdit", m_shell.settings().SystemID));
    // Position 7 is shown as "007".
    TrayNoEdit = m_settings->add("Tray location:",
                                 readOnly("TrayNoEdit", QString::asprintf("%03d", m_position.TrayPosNo)));
    m_settings->add("Load date:", LoadDatePicker);
    m_settings->add("Load time:", LoadTimePicker);
    m_settings->add("File name:", FileNameEdit);
    m_settings->add("", widgets::button("AutoNameBtn", "Auto name", [this] { autoName(); }));
    m_settings->add("Formation procedure:", ProcEdit);
    m_settings->add("", widgets::button("ProcButton", "Procedure", [this] { chooseProcedure(); }));
    TrayBarcodeEdit = m_settings->add("Tray barcode:", readOnly("TrayBarcodeEdit"));
    TrayLoadEdit = m_settings->add("Load time:", readOnly("TrayLoadEdit"));
    RegimeEdit = m_settings->add("Regime:", readOnly("RegimeEdit"));
    RegimeStepEdit = m_settings->add("Regime step:", readOnly("RegimeStepEdit"));
    // Rows without a value take no room. showTray() brings back the one of the barcode,
    // showRegime() those of the regime.
    for (QLineEdit *field : {TrayBarcodeEdit, TrayLoadEdit, RegimeEdit, RegimeStepEdit})
        m_settings->setRowVisible(field, false);
    return m_settings;
}

QWidget *TStartForm::makeInformation()
{
    auto *form = new widgets::Form;
    const auto addField = [&](QLineEdit *field, const QString &caption, QString StartInfo::*value,
                              const QString &unit = {}) {
        // This list is the only link between a member of StartInfo and its field. info(),
        // showInfo() and edit() work through it, so a field that isn't added here is neither read
        // nor filled.
        m_info.emplace_back(value, form->add(caption + u':', field, unit));
        return field;
    };
    const auto add = [&](const char *name, const QString &caption, QString StartInfo::*value) {
        return addField(widgets::textField(name), caption, value);
    };
    const QString usualText(30, u'n');
    add("CellTypeEdit", "Cell type", &StartInfo::cellType)
        ->setMinimumWidth(fontMetrics().horizontalAdvance(usualText));
    for (const SizeField &size : sizeFields()) {
        const bool isComputed = size.completions.empty();
        QLineEdit *field = addField(isComputed ? widgets::readOnlyField(size.name)
                                               : widgets::forNumber(widgets::textField(size.name)),
                                    size.caption, size.value, size.unit);
        if (isComputed) {
            field->setFocusPolicy(Qt::ClickFocus);
            // Nothing is typed into a computed field, so it needs no check and completes no
            // others.
            continue;
        }
        // An empty field passes, since this information is optional. The lambdas hold the entry by
        // reference, which works because sizeFields() keeps it for the whole run.
        m_checks.add(field, {.check = [field]() -> Result<void> {
                                 const QString text = field->text();
                                 if (text.isEmpty() || widgets::typedNumber(text))
                                     return {};
                                 return failure(text + " is not a number");
                             },
                             .left =
                                 [this, &size] {
                                     // Takes all fields, lets the completions work on that copy
                                     // and writes everything back, so that a derived value shows
                                     // up in its own field.
                                     StartInfo typed = info();
                                     for (const auto complete : size.completions)
                                         complete(typed);
                                     showInfo(typed);
                                 }});
    }
    add("OperEdit", "Operator", &StartInfo::operatorName);
    add("ManuCodeEdit", "Manufacturing code", &StartInfo::manufacturingCode);
    add("CommentEdit", "Comment", &StartInfo::comment);
    QPushButton *mark = widgets::button("MarkEmptyBtn", "Mark empty channels", [this] {
        openings().markChannels(m_shell, this, m_place, Openings::Marks::EmptyToo);
    });
    // The function may not be set. The button is then disabled, and its click can't call an empty
    // function.
    mark->setEnabled(bool(openings().markChannels));
    form->add("", mark);
    return form;
}

QLineEdit *TStartForm::edit(QString StartInfo::*value) const
{
    // The result isn't tested for the end of the list, so the member must be one that
    // makeInformation() has given a field.
    return std::ranges::find(m_info, value, &std::pair<QString StartInfo::*, QLineEdit *>::first)->second;
}

StartInfo TStartForm::info() const
{
    // A member without a field keeps its default.
    StartInfo info;
    for (const auto &[value, field] : m_info)
        info.*value = field->text();
    return info;
}

void TStartForm::showInfo(const StartInfo &info)
{
    for (const auto &[value, field] : m_info)
        field->setText(info.*value);
}

std::optional<TrayStart> TStartForm::ask()
{
    // The fields are read after the dialog has closed but while it still exists. Cancelling gives
    // no value.
    return widgets::runModal(*this) ? std::optional(trayStart()) : std::nullopt;
}

TrayStart TStartForm::trayStart() const
{
    const StartInfo typed = info();
    // The operator has no member of its own in the run, and is added to both the manufacturing
    // code and the comment, behind a tab.
    const QString byOperator = "\tOperator: " + typed.operatorName;
    const QString path = m_shell.settings().procedureFolder() + u'\\' + ProcEdit->text();
    // The regime step is -1 when the regime field is empty, even if the scanned tray has one.
    // Sizes that weren't filled in go in as 0.
    TrayStart start{
        .run = {.TestName = FileNameEdit->text(),
                .ProcName = ProcEdit->text(),
                .ProcDesc = formats::ReadProcDescFast(path),
                .TrayBarcode = TrayBarcodeEdit->text(),
                .RegimeName = RegimeEdit->text(),
                .RegimeStep = RegimeEdit->text().isEmpty() ? -1 : m_tray.RegimeStep,
                .Weight = numberIn(typed.weight),
                .Volume = numberIn(typed.volume),
                .Length = numberIn(typed.length),
                .Thickness = numberIn(typed.thickness),
                .Width = numberIn(typed.width),
                .LoadDateTime = platform::encodeDateTime(LoadDatePicker->date(), LoadTimePicker->time()),
                .StartDateTime = platform::now(),
                .MfgCode = typed.manufacturingCode + byOperator,
                .CellType = typed.cellType,
                .Comment = typed.comment + byOperator},
        .trayLoadFile = m_tray.loadFile,
        .cellBarcodes = m_tray.cellBarcodes};
    // With this type the barcode of the tray stands for its cells: 64 channels get 64 copies of
    // it, in place of the list from the scan.
    if (m_shell.settings().BarcodeType == 3)
        start.cellBarcodes = QStringList(m_position.Channels, start.run.TrayBarcode);
    return start;
}

bool TStartForm::checkInput()
{
    FileNameEdit->setText(FileNameEdit->text().trimmed()); // as the tester does
    // Has to come before info() is read below, so that the field still being edited is checked as
    // well.
    if (!m_checks.leaveField())
        return false;
    const auto refusal = checkStart(m_shell.settings(), {.procedure = ProcEdit->text(),
                                                         .fileName = FileNameEdit->text(),
                                                         .info = info(),
                                                         .TrayPosNo = m_position.TrayPosNo});
    if (!refusal) {
        // Asked last, so that the file of the tray is read only for a start that nothing else
        // stands against.
        const bool isCurrent = askWhetherTrayIsAsScanned();
        if (!isCurrent)
            platform::warn("The data of this TRAY have been changed. Scan it again.");
        return isCurrent;
    }
    platform::warn(refusal->text);
    // Indexed by the field of the refusal, so the names must keep the order of that enumeration.
    const char *fields[] = {"ProcButton", "FileNameEdit", "CancelBtn"};
    findChild<QWidget *>(fields[int(refusal->field)])->setFocus();
    return false;
}

// What the operator may have overlooked.
bool TStartForm::confirmStart() const
{
    if (m_shell.settings().BarcodeType != 4)
        return true;
    // Nothing was loaded for a tray, so there are no cells to compare and this question is the
    // only one.
    if (m_tray.loadFile.isEmpty())
        return platform::confirmCarefully(
            QString("No TRAY has been scanned. Start these cells with %1, without "
                    "a regime and without barcodes?")
                .arg(ProcEdit->text()));
    // Without a regime there is no order of procedures that a cell could have missed, so the list
    // stays empty.
    const QStringList cells =
        RegimeEdit->text().isEmpty() ? QStringList() : newCells(m_tray, m_shell.state(), m_position);
    constexpr qsizetype most = 20;
    // first() needs a count within the list, hence the min(). Of 25 cells 20 are named, followed
    // by "and 5 more".
    QString names = cells.first(std::min(most, cells.size())).join(", ");
    if (cells.size() > most)
        names += QString(" and %1 more").arg(cells.size() - most);
    // Without such cells the start goes on unasked.
    return cells.isEmpty()
           || platform::confirmCarefully(
               QString("These cells had no part in the last procedure of this tray: %1. Start them with the "
                       "next one all the same? Otherwise mark their channels as empty.")
                   .arg(names));
}

// Without an answer from the server the tray starts with what was scanned.
bool TStartForm::askWhetherTrayIsAsScanned() const
{
    const TShellSettings &settings = m_shell.settings();
    // There is something to compare only if a tray was scanned and the settings have its server
    // asked.
    if (m_tray.loadFile.isEmpty() || !askTrayServers(settings))
        return true;
    const auto now =
        platform::readFile(formats::trayFolder(settings.BarcodePath) + u'\\' + TrayBarcodeEdit->text());
    // The whole content is compared, so any difference counts as a change. A file that can't be
    // read counts as unchanged.
    return !now || *now == m_tray.loadFile;
}

void TStartForm::showDefaultProcedure()
{
    const TShellSettings &settings = m_shell.settings();
    // Written straight to the field and not by setProcedure(), so the default doesn't count as a
    // choice. Without a default the field is emptied.
    ProcEdit->setText(settings.SafetySettings.UseDefProc ? settings.CurrentProc : QString());
}

void TStartForm::setProcedure(const QString &name, By way)
{
    ProcEdit->setText(name);
    m_isProcedureChosen = true;
    // Has to be set before showRegime(), which reads it.
    m_isProcedureScanned = way == By::Label;
    showRegime();
}

// Queued, or the field would wait for the end of the click as long as the list is open.
bool TStartForm::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonDblClick)
        QMetaObject::invokeMethod(this, &TStartForm::chooseProcedure, Qt::QueuedConnection);
    // The field still gets the double click, so its own handling of the mouse goes on as usual.
    return false;
}

void TStartForm::chooseProcedure()
{
    const QString chosen = datawindows::TProcPickForm(m_procedures, this).pickOne();
    // An empty name means that nothing was picked, and the procedure from before stays.
    if (!chosen.isEmpty())
        setProcedure(chosen, By::Hand);
}

void TStartForm::autoName()
{
    FileNameEdit->setText(automaticName(platform::now()));
}

void TStartForm::showTray(const QString &barcode)
{
    TrayScanned = true;
    TrayBarcodeEdit->setText(barcode);
    m_settings->setRowVisible(TrayBarcodeEdit, true);
}

// Another procedure than that of its step runs without the tray's regime, unless its label was scanned:
// then it takes the place of that step.
void TStartForm::showRegime()
{
    const bool isItsProcedure = // which results name in capitals
        ProcEdit->text().compare(m_tray.procedure, Qt::CaseInsensitive) == 0;
    // If the step asks for "FORM1", a chosen "Form1" keeps the regime. "Other" loses it when
    // picked by hand, but keeps it when its label was scanned.
    const bool hasRegime = !m_tray.RegimeName.isEmpty() && (isItsProcedure || m_isProcedureScanned);
    // The texts are emptied and not just hidden, because confirmStart() and trayStart() tell from
    // an empty regime field that the tray runs without one.
    RegimeEdit->setText(hasRegime ? m_tray.RegimeName : QString());
    RegimeStepEdit->setText(hasRegime ? QString::number(m_tray.RegimeStep) : QString());
    for (QLineEdit *field : {RegimeEdit, RegimeStepEdit})
        m_settings->setRowVisible(field, hasRegime);
}

} // namespace formation
