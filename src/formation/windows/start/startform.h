#pragma once

#include "datawindows/procpickform.h"
#include "formation/core/start/scannedtray.h"
#include "formation/core/start/startcheck.h"
#include "formation/windows/common/shell.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/fields/form.h"

class QDateEdit;
class QLineEdit;
class QTimeEdit;

namespace widgets {
class ScanInput;
}

namespace formation {

// What a tray start needs, by keys, mouse or scanner.
class TStartForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TStartForm(Shell &shell, TrayPlace place, std::vector<datawindows::ProcedureFile> procedures,
               QWidget *parent);

    // Nothing when the operator cancels.
    std::optional<TrayStart> ask();

    StartInfo info() const;
    // The label that was scanned in place of an answer; mostly empty.
    const QString &otherLocation() const { return m_otherLocation; }

protected:
    bool eventFilter(QObject *procedureField, QEvent *event) override;

private:
    QWidget *makeSettings();
    QWidget *makeInformation();
    TrayStart trayStart() const;
    void showInfo(const StartInfo &info);
    bool checkInput();
    bool confirmStart() const;

    void showDefaultProcedure();
    enum class By { Hand, Label };
    void setProcedure(const QString &name, By way); // by the operator, whichever tray is scanned next
    void chooseProcedure();
    void autoName();
    void showTray(const QString &barcode);
    void showRegime();

    std::function<void()> noteFields(); // returns what puts them back
    bool isLine() const;
    static bool isCode(const QString &text);
    bool isSize(const QString &text) const;
    void processBarcode(const QString &scanned);
    void takeCommand(const QString &label);
    void takeLocation(const QString &label);
    void forgetTray();
    void takeTray(const QString &scanned);
    bool confirmTray(const QString &name) const;
    bool keepsChosenProcedure() const;
    bool askWhetherTrayIsAsScanned() const;
    void takeCarrier(const QString &carrier);

    QLineEdit *edit(QString StartInfo::*value) const;

    Shell &m_shell;
    const TrayPlace m_place;
    const formats::TTrayPos m_position;
    const std::vector<datawindows::ProcedureFile> m_procedures;
    widgets::FieldChecks m_checks;

    QString m_otherLocation;
    ScannedTray m_tray;
    bool m_isProcedureChosen = false;
    bool m_isProcedureScanned = false; // in place of that of the regime's step
    bool TrayScanned = false;

    widgets::Form *m_settings;
    QDateEdit *LoadDatePicker;
    QTimeEdit *LoadTimePicker;
    QLineEdit *TrayNoEdit, *FileNameEdit, *ProcEdit;
    QLineEdit *TrayBarcodeEdit, *TrayLoadEdit, *RegimeEdit, *RegimeStepEdit;
    std::vector<std::pair<QString StartInfo::*, QLineEdit *>> m_info;
    widgets::ScanInput *m_scans;
};

} // namespace formation
