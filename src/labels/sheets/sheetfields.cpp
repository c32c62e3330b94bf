/*
 * Shows the lengths of a label sheet as editable fields and reads them back as a LabelSheet.
 * offer() fills the list for a kind of symbol and show() copies the chosen sheet into the fields,
 * then tells listeners through chosen(). m_symbol decides both which sheets are searched and which
 * fallbacks count, so it has to change together with the list.
 */
#include "labels/sheets/sheetfields.h"

#include "widgets/fields/controls.h"

namespace labels {

using widgets::NumberField;

SheetFields::SheetFields()
{
    constexpr int mostAbreast = 24, mostLabels = 1000, usualLabels = 10;
    auto *kind = new widgets::Form;
    LabelCB = kind->add("Predefined label types", widgets::choice("LabelCB", {}));
    LabelCB->setEditable(true);
    // An editable combo box completes typed text by default, which could turn a name of the
    // operator's own into a known one and overwrite the lengths.
    LabelCB->setCompleter(nullptr);

    auto *vertical = new widgets::Form;
    edTM = vertical->add("Top margin", new NumberField("edTM"), "in");
    edVS = vertical->add("Vertical spacing", new NumberField("edVS"), "in");
    edVH = vertical->add("Vertical height", new NumberField("edVH"), "in");
    seRowsPerPage = vertical->add("Rows", widgets::spinBox("seRowsPerPage", 1, mostAbreast, 1));
    auto *horizontal = new widgets::Form;
    edLM = horizontal->add("Left margin", new NumberField("edLM"), "in");
    edHS = horizontal->add("Horizontal spacing", new NumberField("edHS"), "in");
    edHW = horizontal->add("Horizontal width", new NumberField("edHW"), "in");
    seColPerPage = horizontal->add("Columns", widgets::spinBox("seColPerPage", 1, mostAbreast, 1));
    auto *number = new widgets::Form;
    LabelNumSpinEdit =
        number->add("Number of labels", widgets::spinBox("LabelNumSpinEdit", 1, mostLabels, usualLabels));

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(kind);
    rows->addWidget(widgets::row({vertical, horizontal}));
    rows->addWidget(number);
    // Nobody outside can be connected yet, so the chosen() sent from here reaches no window; one
    // that needs the first sheet has to call offer() itself.
    offer(m_symbol);
    connect(LabelCB, &QComboBox::currentTextChanged, this, &SheetFields::show);
}

void SheetFields::offer(Symbol symbol)
{
    m_symbol = symbol;
    {
        // Clearing the list and adding its first item both change the current text. Unblocked,
        // show() would run for the empty text too and report that no sheet is chosen.
        const QSignalBlocker silence(LabelCB);
        LabelCB->clear();
        for (const SheetType &type : sheetTypes(symbol))
            LabelCB->addItem(type.name);
    }
    // The first item added to an empty combo box becomes the current one, so this fills the fields
    // once from the new list.
    show(LabelCB->currentText());
}

void SheetFields::show(const QString &name)
{
    const std::span types = sheetTypes(m_symbol);
    const auto type =
        std::ranges::find(types, name, [](const SheetType &each) { return QString(each.name); });
    // The name must match exactly. Otherwise the fields keep their values, so lengths can be
    // edited under a new name.
    if (type == types.end()) {
        Q_EMIT chosen(nullptr);
        return;
    }
    for (const auto &[field, text] : {std::pair(edTM, type->top), std::pair(edVS, type->verticalSpacing),
                                      std::pair(edVH, type->height), std::pair(edLM, type->left),
                                      std::pair(edHS, type->horizontalSpacing), std::pair(edHW, type->width)})
        field->setText(text);
    seRowsPerPage->setValue(type->rows);
    seColPerPage->setValue(type->columns);
    // Points into the static table, so a listener may keep it.
    Q_EMIT chosen(&*type);
}

// Each length falls back on its own: with only the top margin unreadable, that becomes 0.5 and the
// others stay as entered.
LabelSheet SheetFields::sheet() const
{
    const LabelSheet &fallback = fallbackSheet(m_symbol);
    return {.top = edTM->value().value_or(fallback.top),
            .verticalSpacing = edVS->value().value_or(fallback.verticalSpacing),
            .height = edVH->value().value_or(fallback.height),
            .left = edLM->value().value_or(fallback.left),
            .horizontalSpacing = edHS->value().value_or(fallback.horizontalSpacing),
            .width = edHW->value().value_or(fallback.width),
            .columns = columns()};
}

// Not part of sheet(), since the printing code breaks pages by their height.
int SheetFields::rows() const
{
    return seRowsPerPage->value();
}

int SheetFields::columns() const
{
    return seColPerPage->value();
}

int SheetFields::labelCount() const
{
    return LabelNumSpinEdit->value();
}

void SheetFields::setLabelCount(int count)
{
    // QSpinBox moves a count outside its range to the nearest bound.
    LabelNumSpinEdit->setValue(count);
}

} // namespace labels
