/*
 * Lays out input rows in a three-column grid and checks typed numbers against a range. A new field
 * takes the next grid row; showing, hiding or enabling a row later asks the grid where the field
 * stands, so no separate list of rows is kept. A number field stores no number: its text is parsed
 * anew whenever it is needed, and one check decides the red colour, the value handed out and the
 * warning to the operator.
 */
#include "widgets/fields/form.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/input/inputmethod.h"

#include <QGridLayout>

namespace widgets {
namespace {

enum Column { LabelColumn, FieldColumn, UnitColumn, ColumnCount };

// A bound is named only if it differs from that of a default NumberRange. With min 0, the default
// max and whole set, this gives "a whole number of at least 0".
QString describe(const NumberRange &range)
{
    const bool hasMin = range.min != NumberRange{}.min;
    const bool hasMax = range.max != NumberRange{}.max;
    const QString min = platform::localized(platform::formatGeneral(range.min));
    const QString max = platform::localized(platform::formatGeneral(range.max));
    const QString kind = range.whole ? "a whole number" : "a number";
    if (hasMin && hasMax)
        return kind + " from " + min + " to " + max;
    return hasMin ? kind + " of at least " + min : hasMax ? kind + " of at most " + max : kind;
}

} // namespace

Form::Form(QWidget *parent) : QWidget(parent), m_grid(new QGridLayout(this))
{
    // The labels bring the gaps: the grid would keep one beside the fields of a form without units, too.
    m_grid->setHorizontalSpacing(0);
    m_grid->setContentsMargins({});
    m_grid->setAlignment(Qt::AlignTop);
    m_grid->setColumnStretch(FieldColumn, 1);
}

void Form::addRow(const QString &label, QWidget *field, const QString &unit)
{
    const int row = m_rows++;
    if (label.isEmpty())
        return m_grid->addWidget(field, row, LabelColumn, 1, ColumnCount);

    const int gap = style()->pixelMetric(QStyle::PM_LayoutHorizontalSpacing);
    // The names of label and unit derive from the field's, so the field needs its object name
    // before it is added.
    QLabel *caption = widgets::label(field->objectName() + "Label", label);
    caption->setBuddy(field);
    caption->setContentsMargins(0, 0, gap, 0);
    m_grid->addWidget(caption, row, LabelColumn);
    m_grid->addWidget(field, row, FieldColumn);
    if (!unit.isEmpty()) {
        QLabel *name = widgets::label(field->objectName() + "Unit", unit);
        name->setContentsMargins(gap, 0, 0, 0);
        m_grid->addWidget(name, row, UnitColumn);
    }
}

QWidgetList Form::rowOf(QWidget *field) const
{
    // For a field outside the grid the row stays -1 and the list comes back empty. A field without
    // a label spans all columns and is found once in each, which merely repeats the caller's
    // setting.
    int row = -1, column = 0, rows = 0, columns = 0;
    m_grid->getItemPosition(m_grid->indexOf(field), &row, &column, &rows, &columns);
    QWidgetList found;
    for (column = 0; column < ColumnCount; ++column) {
        if (const QLayoutItem *item = m_grid->itemAtPosition(row, column))
            found << item->widget();
    }
    return found;
}

void Form::setRowVisible(QWidget *field, bool visible)
{
    for (QWidget *widget : rowOf(field))
        widget->setVisible(visible);
}

void Form::setRowEnabled(QWidget *field, bool enabled)
{
    for (QWidget *widget : rowOf(field))
        widget->setEnabled(enabled);
}

void Form::alignFields(std::initializer_list<Form *> forms)
{
    int widest = 0;
    for (const Form *form : forms) {
        // Asks for visibility relative to the form, so this works before the form is shown, and
        // labels of hidden rows don't count.
        for (const QLabel *label : form->findChildren<QLabel *>(Qt::FindDirectChildrenOnly))
            widest = std::max(widest, label->isVisibleTo(form) ? label->sizeHint().width() : 0);
    }
    for (Form *form : forms)
        form->m_grid->setColumnMinimumWidth(LabelColumn, widest);
}

NumberField::NumberField(const QString &name, NumberRange range, std::optional<double> value) : m_range(range)
{
    setObjectName(name);
    forNumber(this);
    // Connected before the first value is set, so that one outside the range is red from the
    // start.
    connect(this, &QLineEdit::textChanged, this, &NumberField::showValidity);
    if (value)
        setValue(*value);
}

std::optional<double> NumberField::value() const
{
    const std::optional<double> number = typedNumber(text());
    if (!number || *number < m_range.min || *number > m_range.max)
        return std::nullopt;
    // With whole set, 3.0 passes and 3.5 gives nothing.
    return m_range.whole && *number != std::trunc(*number) ? std::nullopt : number;
}

void NumberField::setValue(double value)
{
    setText(platform::localized(platform::formatGeneral(value)));
}

std::optional<double> NumberField::required(const QString &what)
{
    if (const std::optional<double> number = value())
        return number;
    setFocus();
    selectAll();
    platform::notify(
        {.text = what + " must be " + describe(m_range) + u'.', .severity = platform::Severity::Warning});
    return std::nullopt;
}

QSize NumberField::sizeHint() const
{
    return {fontMetrics().horizontalAdvance("-0.00000E-000"), QLineEdit::sizeHint().height()};
}

void NumberField::showValidity()
{
    setPalette({});
    if (!value() && !text().trimmed().isEmpty())
        setColors(*this, Qt::red);
}

std::optional<double> typedNumber(QString text)
{
    const std::optional<double> number = platform::parseDecimal(std::move(text));
    // NaN must stop here: it compares as neither below min nor above max, and would pass the range
    // check in value().
    return number && std::isfinite(*number) ? number : std::nullopt;
}

} // namespace widgets
