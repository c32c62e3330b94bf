#pragma once

#include "labels/sheets/sheet.h"

#include <QStringList>

class QWidget;

namespace labels {

// Both lay the labels out from the first place of a sheet on, and end in the preview, from which the operator
// prints them. A text that its symbol can't hold, and sizes without room for one, are told before that.
void PrintBarcodeLabels(const QStringList &texts, const LabelSheet &sheet, QWidget *window);
void PrintQRLabels(const QStringList &texts, const LabelSheet &sheet, int moduleWidth, QWidget *window);

// The symbol of one label alone.
Result<QImage> barcodeOf(const QString &text);
Result<QImage> qrCodeOf(const QString &text, int moduleWidth);

} // namespace labels
