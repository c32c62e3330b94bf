#pragma once

#include "labels/printbarcode/settings.h"
#include "labels/sheets/sheetfields.h"
#include "widgets/windows/dialog.h"

class QLabel;
class QRadioButton;

namespace labels {

// Prints every kind of label on a sheet of the operator's choice.
class TPrintLabelsForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TPrintLabelsForm(const QString &argument);

private:
    QWidget *symbolChoice();
    QWidget *printButtons();
    void chooseSymbol();
    void showType(const SheetType *type);
    void print(const QStringList &texts);

    // Nothing when the operator cancels.
    std::optional<QStringList> askLocations() const;
    std::optional<QStringList> chooseProcedures();
    std::optional<QStringList> customLabels();

    const Shell m_shell;
    const TSettings m_settings;
    QRadioButton *BarC, *QRC;
    QLabel *ModuleWidthLabel;
    QSpinBox *ModuleWidth;
    SheetFields *m_sheet;
};

} // namespace labels
