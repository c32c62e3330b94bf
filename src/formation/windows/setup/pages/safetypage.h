/*
 * Declares the page that edits the shell's safety settings and options. Its controls are tied to
 * the settings through the functions in m_fields, so loading and storing go over one list instead
 * of naming the controls one by one.
 */
#pragma once

#include "formation/windows/common/shell.h"
#include "widgets/fields/fieldchecks.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;

namespace widgets {
class ColorButton;
class NumberField;
class RadioGroup;
} // namespace widgets

namespace formation {

// "Safety and Options": when cells are stopped, how voltages are coloured, and how trays are started.
class SafetyPage : public QWidget
{
    Q_OBJECT

public:
    SafetyPage(Shell &shell, QDialog &window);

    // True from the first edit by the user until the settings are stored successfully.
    bool isModified() const { return SafetyModified; }
    void exemptFromChecks(QWidget *button) { m_checks.exempt(button); }

private:
    // A control that shows one setting and stores it.
    struct Field {
        // Both functions hold a pointer to their control, so they must not be called after the
        // page's controls are gone.
        std::function<void(const TShellSettings &)> show;
        std::function<void(TShellSettings &)> store;
    };

    widgets::NumberField *voltage(const QString &name, float TSafetySettings::*setting);
    widgets::ColorButton *color(const QString &name, quint32 TSafetySettings::*setting);
    void checkBox(QBoxLayout &group, const QString &name, const QString &caption,
                  std::function<bool &(TShellSettings &)> setting, const QString &hint = {});
    QWidget *makeSafety();
    QWidget *makeColors();
    QWidget *makeOptions();
    QWidget *makeLevels();
    QWidget *makeBarcodes();
    QWidget *makeProcedures();
    // Registers a field that the caller has made, and returns it so that the call can stand in an
    // assignment.
    QLineEdit *folder(QLineEdit *field, QString TShellSettings::*setting);
    void addChecks();

    void chooseFolder(QLineEdit *folder);
    void chooseProcMaster();
    void followBarcodeType();
    void changeLevel(int index);
    void load();
    void store();
    bool confirmLimits(const TSafetySettings &changed) const;
    void changed() { SafetyModified = true; }

    Shell &m_shell;
    // Gets its entries in addChecks(), once the fields exist.
    widgets::FieldChecks m_checks;
    std::vector<Field> m_fields;
    std::vector<widgets::NumberField *> m_numbers;
    bool SafetyModified = false;
    // The pointers to controls have no value until the make functions have run in the constructor.
    widgets::NumberField *VSHiEdit, *VSLoEdit;
    QLineEdit *VSHiEdit2, *VSLoEdit2, *ServerEdit, *XMLServerEdit, *ProcMasterEdit;
    widgets::RadioGroup *CellInfoRadioGroup;
    QComboBox *BCTypeCombo;
    QPushButton *ServerBtn, *XMLServerBtn;
    std::vector<QWidget *> m_barcodeFields; // of no use with type 2
};

} // namespace formation
