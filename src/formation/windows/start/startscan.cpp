// What the start dialog does with a scanned code.
#include "formation/windows/common/infoform.h"
#include "formation/windows/common/locationlabel.h"
#include "formation/windows/start/startform.h"
#include "formats/formation/trayload.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "widgets/fields/scans/scaninput.h"

#include <QDateTimeEdit>
#include <QPushButton>

namespace formation {
namespace {

using labels::carrierEnding, labels::payloadOf, labels::trayEnding;

constexpr QLatin1StringView procedureExtension(".000");

// The fields that a label can fill, by its ending.
const std::vector<std::pair<QLatin1StringView, QString StartInfo::*>> &fieldEndings()
{
    static const std::vector<std::pair<QLatin1StringView, QString StartInfo::*>> endings{
        {labels::operatorEnding, &StartInfo::operatorName},
        {labels::cellTypeEnding, &StartInfo::cellType},
        {labels::manufacturingCodeEnding, &StartInfo::manufacturingCode},
        {labels::commentEnding, &StartInfo::comment},
    };
    return endings;
}

constexpr std::array sizes{&StartInfo::weight, &StartInfo::volume, &StartInfo::length, &StartInfo::thickness,
                           &StartInfo::width};

// On barcode type 1 they name the tray.
constexpr std::array trayFields{&StartInfo::manufacturingCode, &StartInfo::comment};
constexpr QLatin1StringView trayMark("Tray ");

// Not each text that is like one: "Ok." may be a comment.
bool isCommand(const QString &text)
{
    return labels::isMeantAsCommand(text) && text.contains(u".CM", Qt::CaseInsensitive);
}

} // namespace

bool TStartForm::isCode(const QString &text)
{
    const auto ends = [&](QLatin1StringView ending) { return payloadOf(text, ending).has_value(); };
    return isCommand(text) || ends(procedureExtension) || ends(trayEnding) || ends(carrierEnding)
           || text.endsWith(locationEnding)
           || std::ranges::any_of(fieldEndings(), [&](const auto &field) { return ends(field.first); });
}

// "25.000" ends like a procedure's label. So does what was typed before it in the last field and this one.
bool TStartForm::isSize(const QString &text) const
{
    const auto *field = qobject_cast<const QLineEdit *>(focusWidget());
    return payloadOf(text, procedureExtension)
           && std::ranges::any_of(sizes, [&](const auto value) { return edit(value) == field; })
           && (widgets::typedNumber(text) || widgets::typedNumber(field->text()))
           && !platform::fileExists(m_shell.settings().procedureFolder() + u'\\' + text);
}

std::function<void()> TStartForm::noteFields()
{
    std::vector<std::pair<QLineEdit *, QString>> texts;
    for (QLineEdit *field : findChildren<QLineEdit *>())
        texts.emplace_back(field, field->text());
    return [this, texts, date = LoadDatePicker->date(), time = LoadTimePicker->time()] {
        LoadDatePicker->setDate(date);
        LoadTimePicker->setTime(time);
        for (const auto &[field, text] : texts) {
            if (field->text() != text)
                field->setText(text);
        }
    };
}

// There every code without an ending of its own is the manufacturing code.
bool TStartForm::isLine() const
{
    const int type = m_shell.settings().BarcodeType;
    return type == 2 || type == 3;
}

void TStartForm::processBarcode(const QString &scanned)
{
    const QString code = platform::trim(scanned);
    if (!labels::isMeantAsCommand(code))
        m_shell.chooseTray(m_place); // and no longer another tray that was refused
    if ((!isCode(code) && !isLine()) || isSize(code))
        return; // somebody types fast
    m_scans->takeOut();
    TInfoForm::showBarcode(this, code);

    if (code.endsWith(locationEnding))
        return takeLocation(code);
    if (isCommand(code))
        return takeCommand(code);
    if (payloadOf(code, procedureExtension)) {
        // A typed weight looks like one too. One that is missing keeps the tray from a start with another.
        const bool isNumber = widgets::typedNumber(code).has_value();
        if (!isNumber || platform::fileExists(m_shell.settings().procedureFolder() + u'\\' + code))
            setProcedure(code, By::Label);
        return;
    }
    if (payloadOf(code, trayEnding))
        return takeTray(code);
    if (const auto name = payloadOf(code, carrierEnding))
        return takeCarrier(*name);
    if (isLine() && code.startsWith(u"CP", Qt::CaseInsensitive))
        return edit(&StartInfo::cellType)->setText(code);
    for (const auto &[ending, value] : fieldEndings()) {
        if (const auto text = payloadOf(code, ending))
            return edit(value)->setText(*text);
    }
    edit(&StartInfo::manufacturingCode)->setText(code);
}

void TStartForm::takeCommand(const QString &label)
{
    if (label == u"Cancel.CMD")
        findChild<QPushButton *>("CancelBtn")->click();
    else if (label == u"Start.CMD" && TrayScanned)
        findChild<QPushButton *>("StartBtn")->click();
    else if (label == u"Start.CMD")
        platform::ask({.text = "No Tray or Carrier has been scanned. Cannot start."});
    else
        m_shell.passOn(label);
}

// The next codes are for that location, and this one would get its tray. Its own label changes nothing.
void TStartForm::takeLocation(const QString &label)
{
    if (TrayPosNoOn(label) == m_position.TrayPosNo)
        return;
    m_otherLocation = label;
    reject();
}

void TStartForm::takeCarrier(const QString &name)
{
    edit(&StartInfo::manufacturingCode)->setText("Carrier " + name);
    edit(&StartInfo::comment)->setText("Carrier " + name);
    TrayScanned = true;
    if (FileNameEdit->text().isEmpty())
        autoName();
}

void TStartForm::forgetTray()
{
    if (!m_isProcedureChosen)
        showDefaultProcedure();
    m_tray = {};
    TrayScanned = false;
    for (QLineEdit *field : {TrayBarcodeEdit, TrayLoadEdit}) {
        field->clear();
        m_settings->setRowVisible(field, false);
    }
    for (const auto value : trayFields) {
        const QString text = edit(value)->text();
        if (text.startsWith(trayMark) && payloadOf(text, trayEnding))
            edit(value)->clear();
    }
    showRegime();
}

// One that has ended may have been moved before its last location was cleared.
bool TStartForm::confirmTray(const QString &name) const
{
    const Tray *other = m_shell.state().trayLabelled(name + trayEnding);
    return !other
           || platform::confirmCarefully(
               QString("The TRAY \"%1\" has been started in tray location %2, which "
                       "is not cleared yet. Is it really in tray location %3 now?")
                   .arg(name)
                   .arg(other->place.TrayPosNo)
                   .arg(m_position.TrayPosNo));
}

// Whoever scans it before the tray doesn't look at its field again.
bool TStartForm::keepsChosenProcedure() const
{
    const QString chosen = ProcEdit->text();
    const char *which = m_tray.RegimeStep > 0 ? "next" : "first"; // which the cells may have had already
    return m_isProcedureChosen
           && (chosen.compare(m_tray.procedure, Qt::CaseInsensitive) == 0
               || platform::confirmCarefully(
                   QString("You have chosen %1, but the %2 procedure of this TRAY is %3. Start it with %1 "
                           "all the same?")
                       .arg(chosen, which, m_tray.procedure)));
}

void TStartForm::takeTray(const QString &code)
{
    forgetTray();
    const TShellSettings &settings = m_shell.settings();
    const QString name = *payloadOf(code, trayEnding);
    const bool hasRegimes = settings.BarcodeType == 4; // there such a tray is refused
    // Whoever suspends now means the tray that he has before him.
    if (const Tray *running = m_shell.state().trayLabelled(code))
        m_shell.chooseTray(*m_shell.state().GetTrayPos(running->place.StartChannel));
    if (!hasRegimes && !confirmTray(name))
        return;
    if (!hasRegimes)
        m_shell.chooseTray(m_place);
    if (isLine()) {
        autoName();
        FileNameEdit->setText(name + u'-' + FileNameEdit->text());
        if (settings.BarcodeType == 3)
            edit(&StartInfo::operatorName)->setText(settings.SystemID.right(2) + TrayNoEdit->text());
        return showTray(name);
    }
    if (const auto answered = askTrayServers(settings); !answered) {
        platform::ask({.text = answered.error()});
        return;
    }
    if (!platform::isPlainFileName(code)
        || !platform::fileExists(formats::trayFolder(settings.BarcodePath) + u'\\' + code)) {
        platform::ask({.text = "Could not locate the TRAY file"});
        return;
    }
    auto loaded = loadScannedTray(settings, m_shell.state(), m_position, code);
    if (!loaded) {
        platform::ask({.text = loaded.error()});
        return;
    }
    m_tray = *std::move(loaded);
    if (!m_tray.procedure.isEmpty() && !keepsChosenProcedure()) {
        ProcEdit->setText(m_tray.procedure);
        m_isProcedureChosen = false;
    }
    showRegime();
    if (hasRegimes) {
        TrayLoadEdit->setText(m_tray.loadDateTime);
        m_settings->setRowVisible(TrayLoadEdit, true);
    } else {
        for (const auto value : trayFields)
            edit(value)->setText(trayMark + code);
    }
    showTray(code);
    if (FileNameEdit->text().isEmpty() && settings.UseAutoName)
        autoName();
}

} // namespace formation
