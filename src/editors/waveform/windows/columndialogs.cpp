#include "editors/waveform/windows/columndialogs.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

namespace waveform {
namespace {

constexpr const char *sides[] = {"Charge", "Discharge"};

float valueIn(const QLineEdit &field)
{
    return float(numberIn(field.text()).value_or(0));
}

// A discharge ends below its voltage, which it would otherwise reach at once. Until somebody chooses himself.
void followMode(const QComboBox &mode, QComboBox &oper)
{
    const auto following =
        QObject::connect(&mode, &QComboBox::currentTextChanged, &oper, [&oper](const QString &chosen) {
            oper.setCurrentText(chosen == "Voltage" ? "<=" : ">=");
        });
    QObject::connect(&oper, &QComboBox::activated, &oper, [following] { QObject::disconnect(following); });
}

} // namespace

ColumnDialog::ColumnDialog(const QString &name, const QString &title, QWidget *parent)
    : Dialog(name, title, parent)
{}

void ColumnDialog::addButtons()
{
    setEnterButton(addButton(
        "ApplyBtn", "Apply and close",
        [this] {
            if (check())
                accept();
        },
        QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

bool ColumnDialog::refuse(QWidget &field, const QString &sentence)
{
    platform::ask({.text = sentence});
    field.setFocus();
    return false;
}

bool ColumnDialog::checkNumber(QLineEdit &field)
{
    return numberIn(field.text()) || refuse(field, field.text() + " is not a valid number");
}

bool ColumnDialog::checkEmpty(const QLineEdit &field, QWidget &kind, const QString &name)
{
    const QString text = field.text().trimmed();
    return text.isEmpty()
           || refuse(kind, QString("Choose of what \"%1\" is the %2, or empty the field.").arg(text, name));
}

bool ColumnDialog::mayTake(char TQWFStep::*setting, const QString &name, const Levels &levels) const
{
    Levels changed = levels;
    applyTo(changed);
    const std::size_t losses = countLosses(levels, changed, setting);
    return losses == 0
           || platform::confirmCarefully(
               QString("This takes the %1 from %2 of the %3 levels. Do you want to continue?")
                   .arg(name)
                   .arg(losses)
                   .arg(levels.size()));
}

TSetLimitsDialog::TSetLimitsDialog(QWidget *parent, const Levels &levels)
    : ColumnDialog("SetLimitsDialog", "Set Limits", parent), m_levels(levels)
{
    std::array<QWidget *, 2> columns{};
    for (std::size_t side = 0; side < m_sides.size(); ++side) {
        const QString name = sides[side];
        const QStringList limits = {"Current", "Voltage", "Power", "Resistance", "None"};
        m_sides[side] = {
            new widgets::RadioGroup(name + "Limit", name + " Limit", limits, int(limits.size()) - 1),
            widgets::textField(name + "Value")};
        columns[side] = widgets::column({m_sides[side].limit, m_sides[side].value});
    }
    add(widgets::row({columns[0], columns[1]}));
    addButtons();
}

LimitSide TSetLimitsDialog::Side::limitSide() const
{
    constexpr char letters[] = {'I', 'V', 'P', 0, 0};
    return {letters[limit->current()], valueIn(*value)};
}

bool TSetLimitsDialog::check()
{
    enum { Resistance = 3, None = 4 };
    for (const Side &side : m_sides) {
        if (side.limit->current() == Resistance)
            return refuse(*side.limit, "Resistance limit not permitted.");
        const bool isValid = side.limit->current() == None ? checkEmpty(*side.value, *side.limit, "limit")
                                                           : checkNumber(*side.value);
        if (!isValid)
            return false;
    }
    return mayTake(&TQWFStep::Limit, "limit", m_levels);
}

void TSetLimitsDialog::applyTo(Levels &levels) const
{
    setLimits(levels, m_sides[0].limitSide(), m_sides[1].limitSide());
}

TSetEndsDialog::TSetEndsDialog(QWidget *parent, const Levels &levels)
    : ColumnDialog("SetEndsDialog", "Set Ends", parent), m_levels(levels)
{
    std::array<QWidget *, 2> boxes{};
    for (std::size_t side = 0; side < m_sides.size(); ++side) {
        const QString name = sides[side];
        auto *form = new widgets::Form;
        m_sides[side] = {form->add("Mode", widgets::choice(name + "Mode", {"", "Current", "Voltage"})),
                         form->add("Oper", widgets::choice(name + "Oper", {">=", "<="})),
                         form->add("Value", widgets::textField(name + "Value"))};
        boxes[side] = widgets::group(name + " END", form);
    }
    followMode(*m_sides[1].mode, *m_sides[1].oper);
    add(widgets::row({boxes[0], boxes[1]}));
    addButtons();
}

EndSide TSetEndsDialog::Side::endSide() const
{
    constexpr char letters[] = {0, 'I', 'V'};
    return {letters[mode->currentIndex()], oper->currentIndex() == 0 ? '>' : '<', valueIn(*value)};
}

bool TSetEndsDialog::check()
{
    const bool isValid = std::ranges::all_of(m_sides, [](const Side &side) {
        const EndSide end = side.endSide();
        if (!end.type)
            return checkEmpty(*side.value, *side.mode, "end");
        if (!checkNumber(*side.value))
            return false;
        return end.type != 'I' || end.value >= 0 || refuse(*side.value, "Negative current is not allowed");
    });
    return isValid && mayTake(&TQWFStep::EndType, "end", m_levels);
}

void TSetEndsDialog::applyTo(Levels &levels) const
{
    setEnds(levels, m_sides[0].endSide(), m_sides[1].endSide());
}

TSetReportsDialog::TSetReportsDialog(QWidget *parent, bool isVeruZuv)
    : ColumnDialog("SetReportsDialog", "Set Reports", parent), m_isVeruZuv(isVeruZuv)
{
    const QStringList modes = {"", "Time", "Voltage", "No report", "Only 1 report", "No report EXT"};
    auto *form = new widgets::Form;
    m_mode =
        form->add("Mode", widgets::choice("ReportMode", modes.first(modes.size() - (isVeruZuv ? 1 : 0))));
    m_value = form->add("Value", widgets::textField("ReportValue"));
    add(widgets::group("Report", form));
    addButtons();
}

char TSetReportsDialog::report() const
{
    constexpr char letters[] = {0, 'T', 'V', 'N', 'X', 'Y'};
    return letters[m_mode->currentIndex()];
}

bool TSetReportsDialog::check()
{
    if (!report())
        return checkEmpty(*m_value, *m_mode, "report");
    if (report() != 'T' && report() != 'V')
        return true;
    if (!checkNumber(*m_value))
        return false;
    const double value = numberIn(m_value->text()).value_or(0);
    if (report() == 'V')
        return value > 0 || refuse(*m_value, "Report voltage must be a positive value");
    if (m_isVeruZuv)
        return value >= 0.001 || refuse(*m_value, "Report time must be 1 ms or larger");
    return value >= 0.01 || refuse(*m_value, "Report time must be 10 ms or larger");
}

void TSetReportsDialog::applyTo(Levels &levels) const
{
    setReports(levels, report(), valueIn(*m_value));
}

TSetRangesDialog::TSetRangesDialog(QWidget *parent, const TChanSpec &spec)
    : ColumnDialog("SetRangesDialog", "Set Ranges", parent), m_spec(spec)
{
    m_range = add(new widgets::RadioGroup(
        "Range", "Range", {"Auto", "Range 1", "Range 2", "Range 3", "Range 4", "Auto select"}, Range::Full));
    addButtons();
}

void TSetRangesDialog::applyTo(Levels &levels) const
{
    if (m_range->current() > Range::Full)
        selectAllRanges(levels, m_spec);
    else
        setRanges(levels, quint8(m_range->current()));
}

} // namespace waveform
