/*
 * Offers the fields for the end voltages, the time base and, if asked for, one cycle. The
 * constructor fills them from the options, check() judges what was typed and store() writes it
 * back. store() takes the numbers without testing them, so it may only follow a check() that
 * accepted the same texts. The flags are handed out as pointers into the options, and whoever
 * shows them writes them.
 */
#include "datamgmt/statistics/frame/options/endvoltagepart.h"

#include "datamgmt/frame/boxes.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

namespace datamgmt {

using namespace widgets;

namespace {

QString voltageText(double volts)
{
    return platform::shownNumber(volts, 3);
}

// Returns false in every case, so that check() can return its result directly.
bool refuse(QLineEdit &field, const QString &reason = {})
{
    tell(field.text() + " is not a valid number." + reason);
    field.setFocus();
    return false;
}

} // namespace

EndVoltagePart::EndVoltagePart(EndVoltageOptions &options, Extent extent)
    : m_options(options),
      m_highest(textField("HiVEEdit", voltageText(options.HiEndV))),
      m_step(textField("VbEPEdit", voltageText(options.EndVStep))),
      m_timeBase(new RadioGroup("TimeBaseRadioGroup", "Time Base",
                                {"Seconds", "Minutes", "Hours", "Days", "HH:MM:SS"}, options.TimeBase))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    for (QWidget *item :
         std::initializer_list<QWidget *>{label("Label3", "High voltage end point"), m_highest,
                                          label("Label4", "Voltage btw. end points"), m_step, m_timeBase})
        layout->addWidget(item);
    // m_cycle stays null from here, which is how lastFlags() and store() know that no cycle is
    // offered.
    if (extent == WithoutCycle)
        return;
    // Fits into the quint16 in which store() keeps the cycle.
    constexpr int lastCycle = 65000;
    m_cycle = spinBox("ShowCycleSpinEdit", 0, lastCycle, options.ShowCycle);
    m_cycle->setToolTip("If higher than 0 data from that cycle will be shown. For showing data from a "
                        "particular cycle of secondary batteries.");
    layout->addWidget(row({label("Label5", "Show cycle"), m_cycle, stretch}));
}

std::vector<FlagOption> EndVoltagePart::flagsBeforeMilli()
{
    return {{"OCV_CCVCheckBox", "Show OCV and CCV", &m_options.ShowOCV_CCV}};
}

std::vector<FlagOption> EndVoltagePart::lastFlags()
{
    if (!m_cycle)
        return {};
    return {{"PCycleCheckBox", "P-Cycle", &m_options.ShowPCycle,
             "If checked, the programmed cycle counter is used."}};
}

bool EndVoltagePart::check()
{
    const std::optional<double> highest = typedNumber(m_highest->text()), step = typedNumber(m_step->text());
    if (!highest)
        return refuse(*m_highest);
    if (!step || *step <= 0)
        return refuse(*m_step);
    // A step may be a valid number and still be too small for the highest voltage. refuse() runs
    // only in that case, and its false becomes the answer.
    return givesEndVoltages(*highest, *step)
           || refuse(*m_step, QString(" It gives more than %1 end points.").arg(mostEndVoltages));
}

void EndVoltagePart::store()
{
    m_options.HiEndV = float(*typedNumber(m_highest->text()));
    m_options.EndVStep = float(*typedNumber(m_step->text()));
    m_options.TimeBase = quint8(m_timeBase->current());
    if (m_cycle)
        m_options.ShowCycle = quint16(m_cycle->value());
}

} // namespace datamgmt
