#include "frontend/start/advanced/counters.h"

#include "frontend/start/pages/page.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/input/inputmethod.h"

#include <QGridLayout>

namespace frontend::start {
namespace {

enum Row { Upper, Lower };
enum Column { Times, Places, FirstLoops, SecondLoops, Amounts };

QLineEdit *rightAligned(const QString &name)
{
    QLineEdit *field = widgets::forNumber(widgets::textField(name));
    field->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    return field;
}

QString amountText(double amount, bool exact)
{
    constexpr double small = 0.01;
    return platform::formatMask(amount >= small && !exact ? QStringView(u"0.00000") : u"0.000000###", amount);
}

} // namespace

template<typename Field>
Field *Counters::place(int row, int column, const QString &caption, Field *field)
{
    m_grid->addWidget(widgets::column({widgets::label(field->objectName() + "Label", caption), field}), row,
                      column);
    m_grid->setColumnStretch(column, 1);
    return field;
}

Counters::Counters() : GroupBoxX("GroupBoxX1"), m_grid(new QGridLayout(this))
{
    TestTimeEdit = place(Upper, Times, "Test time", rightAligned("TestTimeEdit"));
    StepTimeEdit = place(Lower, Times, "Step time", rightAligned("StepTimeEdit"));
    place(Upper, Places, "Step", StepSpinEdit)->isName = true;
    CycleSpinEdit = place(Lower, Places, "Cycle", new controls::SpinEditX("CycleSpinEdit"));
    for (int level = 0; level < std::ssize(LoopSpinEdit); ++level) {
        const QString number = QString::number(level + 1);
        LoopSpinEdit[level] = place(level / 2, FirstLoops + level % 2, "Loop " + number,
                                    new controls::SpinEditX("LoopSpinEdit" + number));
        LoopSpinEdit[level]->setToolTip("Remaining loops");
    }
    CapacityEdit = place(Upper, Amounts, "Capacity [Ah]", rightAligned("CapacityEdit"));
    EnergyEdit = place(Lower, Amounts, "Energy [Wh]", rightAligned("EnergyEdit"));
}

void Counters::reset(int stepCount)
{
    show(
        {{TestTimeEdit, {}}, {StepTimeEdit, {}}, {CapacityEdit, {}}, {EnergyEdit, {}}, {CycleSpinEdit, "0"}});
    StepSpinEdit->MaxValue = std::max(stepCount - 1, 0);
    StepSpinEdit->SetValue(1);
    showLoops({});
}

void Counters::showPoint(const RecordValues &values, bool exact)
{
    StepSpinEdit->SetValue(values.step);
    show(textsOf(values, exact));
}

void Counters::offer(const RecordValues &values, bool exact)
{
    Texts texts = textsOf(values, exact);
    std::erase_if(texts, [this](const auto &entry) {
        return entry.first->isModified() || entry.first->text() != m_shown[entry.first];
    });
    show(texts);
}

void Counters::showLoops(const LoopCounts &counts)
{
    for (std::size_t level = 0; level < counts.size(); ++level)
        show({{LoopSpinEdit[level], QString::number(counts[level])}});
}

Counters::Texts Counters::textsOf(const RecordValues &values, bool exact) const
{
    Texts texts{{TestTimeEdit, SecToStr(values.testTime)},
                {StepTimeEdit, SecToStr(values.stepTime)},
                {CycleSpinEdit, QString::number(values.cycle)},
                {CapacityEdit, amountText(values.capacity, exact)},
                {EnergyEdit, amountText(values.energy, exact)}};
    for (std::size_t level = 0; level < LoopSpinEdit.size(); ++level)
        texts[LoopSpinEdit[level]] = QString::number(values.loopCounts[level]);
    return texts;
}

void Counters::show(const Texts &texts)
{
    for (const auto &[field, text] : texts) {
        field->setText(text);
        m_shown[field] = text;
    }
}

void Counters::offerLoopsOnly(bool only)
{
    for (const int column : {Times, Places, Amounts}) {
        for (const int row : {Upper, Lower})
            m_grid->itemAtPosition(row, column)->widget()->setHidden(only);
        m_grid->setColumnStretch(column, only ? 0 : 1);
    }
}

void Counters::fill(records::TAdvancedStartData &record) const
{
    record.TestTime = StrToSec(TestTimeEdit->text());
    record.StepTime = StrToSec(StepTimeEdit->text());
    record.Step = platform::roundTo<qint16>(StepSpinEdit->Value()).value_or(0);
    record.Cycle = platform::roundTo<qint32>(countIn(CycleSpinEdit->text())).value_or(0);
    for (std::size_t level = 0; level < LoopSpinEdit.size(); ++level)
        record.Loops[level + 1] = platform::roundTo<qint32>(countIn(LoopSpinEdit[level]->text())).value_or(0);
    record.Capacity = numberIn(CapacityEdit->text());
    record.Energy = float(numberIn(EnergyEdit->text()));
}

std::vector<TypedNumber> Counters::numbers() const
{
    return numbersIn({{TestTimeEdit, Unit::Time},
                      {StepTimeEdit, Unit::Time},
                      {StepSpinEdit, Unit::Count},
                      {CycleSpinEdit, Unit::Count},
                      {LoopSpinEdit[0], Unit::Count},
                      {LoopSpinEdit[1], Unit::Count},
                      {LoopSpinEdit[2], Unit::Count},
                      {LoopSpinEdit[3], Unit::Count},
                      {CapacityEdit, Unit::AmpereHour},
                      {EnergyEdit, Unit::WattHour}});
}

} // namespace frontend::start
