#pragma once

#include "labels/sheets/sheet.h"
#include "widgets/fields/form.h"

class QComboBox;
class QSpinBox;

namespace labels {

// The kind of sheet, its lengths and the number of labels, as both label windows show them.
class SheetFields : public QWidget
{
    Q_OBJECT

public:
    SheetFields();

    void offer(Symbol symbol); // and chooses the first of its sheets
    LabelSheet sheet() const;
    int rows() const;
    int columns() const;
    int labelCount() const;
    void setLabelCount(int count);

Q_SIGNALS:
    // Null for a typed text that names none.
    void chosen(const labels::SheetType *type);

private:
    void show(const QString &name);

    Symbol m_symbol = Symbol::Code128;
    QComboBox *LabelCB;
    widgets::NumberField *edTM, *edVS, *edVH, *edLM, *edHS, *edHW;
    QSpinBox *seRowsPerPage, *seColPerPage, *LabelNumSpinEdit;
};

} // namespace labels
