#pragma once

#include <QLineEdit>

#include <limits>
#include <optional>

class QGridLayout;

namespace widgets {

// Rows of label, field and unit, each kind in its column.
class Form : public QWidget
{
    Q_OBJECT

public:
    explicit Form(QWidget *parent = nullptr);

    // A field without a label, such as a check box, takes the whole row.
    template<typename Field>
    Field *add(const QString &label, Field *field, const QString &unit = {})
    {
        addRow(label, field, unit);
        return field;
    }

    // With its label and unit; a hidden row leaves no hole.
    void setRowVisible(QWidget *field, bool visible);
    void setRowEnabled(QWidget *field, bool enabled);

    // For forms that stand under each other: their fields begin in one line.
    static void alignFields(std::initializer_list<Form *> forms);

private:
    void addRow(const QString &label, QWidget *field, const QString &unit);
    QWidgetList rowOf(QWidget *field) const;

    QGridLayout *m_grid;
    int m_rows = 0;
};

struct NumberRange {
    double min = -std::numeric_limits<double>::max();
    double max = std::numeric_limits<double>::max();
    bool whole = false;
};

// Takes a point or a comma, and shows in red what is no number of its range.
class NumberField : public QLineEdit
{
    Q_OBJECT

public:
    explicit NumberField(const QString &name, NumberRange range = {}, std::optional<double> value = {});

    // Nothing while it is empty, holds no number, or one outside its range.
    std::optional<double> value() const;
    void setValue(double value);

    // The value; without one it tells the operator what `what` must be, and takes the focus.
    std::optional<double> required(const QString &what);

    QSize sizeHint() const override;

private:
    void showValidity();

    NumberRange m_range;
};

// A number as people type it: with a point or a comma.
std::optional<double> typedNumber(QString text);

} // namespace widgets
