/*
 * Asks the user what to export and how. The constructor lays out the fields, and choose() runs the
 * dialog and turns their states into an ExportChoice. Series and format are handed over as
 * indexes, so the entries must keep the order of the lists they come from.
 */
#include "datamgmt/chart/output/exports/exportform.h"

#include "datamgmt/core/exports/exports.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

namespace datamgmt {

// "(all)" stands before the titles, which moves each title up by one. choose() takes that back.
TExportForm::TExportForm(const QStringList &seriesTitles, QWidget *parent)
    : Dialog("ExportForm", "Export Data", parent),
      SeriesComboBox(widgets::choice("SeriesComboBox", QStringList("(all)") + seriesTitles)),
      PtIndexCheckBox(widgets::checkBox("PtIndexCheckBox", "Point &Index")),
      PtLabelsCheckBox(widgets::checkBox("PtLabelsCheckBox", "Point &Labels", true)),
      HeaderCheckBox(widgets::checkBox("HeaderCheckBox", "&Header", true)),
      PtColorsCheckBox(widgets::checkBox("PtColorsCheckBox", "Point &Colors")),
      SeriesFormatCheckBox(widgets::checkBox("SeriesFormatCheckBox", "Series &Format"))
{
    // One button for each format, in the order of exportFormats(), so that the number of the
    // chosen button is the format's index there.
    QStringList endings;
    for (const ExportFormat &format : exportFormats())
        endings << format.ending;
    add(new widgets::Form)->add("&Series:", SeriesComboBox);
    FormatRadioGroup = new widgets::RadioGroup("FormatRadioGroup", "Format:", endings);
    add(widgets::row(
        {FormatRadioGroup,
         widgets::group("Include:",
                        widgets::column({PtIndexCheckBox, PtLabelsCheckBox, HeaderCheckBox, PtColorsCheckBox,
                                         SeriesFormatCheckBox, widgets::stretch}))}));
    setEnterButton(addButton(
        "ExportBtn", "Export", [this] { accept(); }, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

std::optional<ExportChoice> TExportForm::choose()
{
    if (!runModal(*this))
        return std::nullopt;
    // Entry 0 is "(all)" and gives no series, and neither does -1, when nothing is selected. Entry
    // 3 gives series 2, the third title.
    const int series = SeriesComboBox->currentIndex();
    return ExportChoice{.series = series > 0 ? std::optional(size_t(series - 1)) : std::nullopt,
                        .format = FormatRadioGroup->current(),
                        .withIndex = PtIndexCheckBox->isChecked(),
                        .withLabels = PtLabelsCheckBox->isChecked(),
                        .withHeader = HeaderCheckBox->isChecked(),
                        .withColors = PtColorsCheckBox->isChecked(),
                        .inSeriesFormat = SeriesFormatCheckBox->isChecked()};
}

} // namespace datamgmt
