#pragma once

#include "procedure_editor/fra/frasetup.h"

// Between the dialog's ModuLab options and the experiment document.
namespace editor {

FraSetup moduLabSetup(const formats::ModuLabExperiment &experiment);
Result<formats::ModuLabExperiment> experimentOf(const FraSetup &setup);

// Advanced settings that are all at their defaults count as none.
bool usesAdvancedSettings(const ModuLabOptions &options);

QStringList safetyUnits(size_t quantity);         // the base unit last
QString safetyText(size_t quantity, float limit); // a charge of ±3600 As reads ±1
void forgetSafetyValues(ModuLabOptions &options); // they belong to one choice of boosters

// A number's text with the user's decimal separator, and with a point.
QString forUser(QString number);
QString forFile(QString number);

} // namespace editor
