#pragma once

#include "procedure_editor/dialogs/fra/bindings.h"
#include "procedure_editor/fra/frasetup.h"

class QWidget;

// The groups of the FRA set-up dialog. Each shows itself for the analyzers that it concerns.
namespace editor {

QWidget *parameterGroup(FraSetup &setup, Bindings &bindings);
QWidget *instrumentGroup(FraSetup &setup, Bindings &bindings);
QWidget *boosterGroup(FraSetup &setup, Bindings &bindings);
QWidget *advancedGroup(FraSetup &setup, Bindings &bindings);
QWidget *importGroup(FraSetup &setup, Bindings &bindings);

// Takes digits, a sign and a decimal separator.
QLineEdit *numbersOnly(QLineEdit *field);

} // namespace editor
