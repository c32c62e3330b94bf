/*
 * Declares the export dialog and the plain record of choices that it returns, so that the
 * exporting code needs to know nothing of the fields.
 */
#pragma once

#include "widgets/windows/dialog.h"

#include <optional>

class QCheckBox;
class QComboBox;

namespace widgets {
class RadioGroup;
}

namespace datamgmt {

struct ExportChoice {
    // Index in the titles given to the form, not counting "(all)".
    std::optional<size_t> series; // nothing: all
    int format = 0;               // index in exportFormats()
    bool withIndex = false, withLabels = true, withHeader = true, withColors = false, inSeriesFormat = false;
};

// "Export Data".
class TExportForm : public widgets::Dialog
{
public:
    TExportForm(const QStringList &seriesTitles, QWidget *parent);

    // Runs the dialog; returns nothing when the user leaves it without accepting.
    std::optional<ExportChoice> choose();

private:
    QComboBox *SeriesComboBox;
    widgets::RadioGroup *FormatRadioGroup;
    QCheckBox *PtIndexCheckBox, *PtLabelsCheckBox, *HeaderCheckBox, *PtColorsCheckBox, *SeriesFormatCheckBox;
};

} // namespace datamgmt
