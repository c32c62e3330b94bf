#include "viewer/windows/dialogs/columnsettingsform.h"

#include "platform/texts/numbers.h"
#include "viewer/core/columns/catalogue.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace viewer {

using namespace widgets;

TColSettingsForm::TColSettingsForm(TOptionalDataSettings &column, bool &CurrSigned, QWidget *parent)
    : ChoiceDialog("ColSettingsForm", "Column Settings", parent)
{
    constexpr int fallbackWidth = 100;
    QStringList names;
    for (const Unit &unit : kindOf(column.Data).units)
        names << unit.name;
    auto *form = new Form;
    QLineEdit *heading = form->add("Label", textField("LabelEdit", column.Heading));
    QComboBox *units = form->add("Units", choice("UnitsComboBox", names, column.Units));
    QLineEdit *format = form->add("Format", textField("FormatEdit", column.Format));
    QLineEdit *width = form->add("Column Width", textField("ColWidthEdit", QString::number(column.Width)));
    QCheckBox *withSign = form->add({}, checkBox("cbSigned", "Signed", CurrSigned));
    add(group(column.Name, form));
    heading->setMinimumWidth(fontMetrics().averageCharWidth() * 24);
    form->setRowEnabled(units, !names.isEmpty());
    form->setRowEnabled(format, !kindOf(column.Data).has(FixedFormat));
    form->setRowVisible(withSign, column.Data == entry::Current);

    connect(units, &QComboBox::currentIndexChanged, this, [=, &column](int unit) {
        const Look look = withUnit({heading->text(), format->text()}, column.Data, unit);
        heading->setText(look.heading);
        format->setText(look.format);
    });
    addButtons("&Ok", "&Cancel", [=, &column, &CurrSigned] {
        column.Heading = heading->text();
        column.Units = qint8(units->currentIndex());
        if (format->text() != column.Format)
            column.Format = platform::typedMask(format->text());
        column.Width = platform::parseInt(width->text()).value_or(fallbackWidth);
        column.Visible = true;
        CurrSigned = withSign->isChecked();
        return true;
    });
}

} // namespace viewer
