/*
 * Provides the part of the axis dialog that chooses what is shown along X, in one variant for each
 * type of chart. A variant fills its fields from the settings and registers checks for typed lists
 * and frequencies in the caller's FieldChecks. follow() adapts the fields to the quantity chosen
 * for the axis, and store() copies them into the settings. store() does no checking of its own, so
 * the checks have to pass before it is called.
 */
#include "datamgmt/chart/dialogs/xaxispart.h"

#include "formats/typedlist.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

#include <QVBoxLayout>

namespace datamgmt {
namespace {

using namespace widgets;

Result<void> checkCycles(const QLineEdit *field)
{
    return formats::checkTypedList(field->text(), formats::Listed::Cycles);
}

void addCycleCheck(FieldChecks &checks, QLineEdit *field)
{
    // The text is read when the check runs, not now, so the field must exist for as long as the
    // checks are used.
    checks.add(field, {.check = [field] { return checkCycles(field); }, .entered = {}, .left = {}});
}

class TimeXAxisPart : public XAxisPart
{
public:
    // XCapMode counts from 1 and the buttons from 0: mode 1 selects "Continuous", and store() adds
    // the 1 again. The order of the captions is therefore part of the stored meaning.
    TimeXAxisPart(const TChartSettings &settings, QWidget &limits, FieldChecks &checks)
        : m_limits(limits),
          m_isLimited(checkBox("ChartRangeCheckBox", "Chart range")),
          m_cycles(new Form),
          m_range(m_cycles->add("Cycle range", textField("RangeEdit", settings.XCapRangeStr))),
          m_mode(
              m_cycles->add({}, new RadioGroup("RadioButton", {},
                                               {"Continuous", "Cyclic", "Individual 0", "Individual center",
                                                "Individual Dischg", "Individual Chg"},
                                               settings.XCapMode - 1))),
          m_loadTime(checkBox("StepTimeCheckBox", "Load time", settings.XStepTime)),
          m_pointTime(checkBox("UseDataPtTimeCB", "Use data point time", settings.XUseDataPtTime))
    {
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        // The casts give the list one element type; without them it could not be deduced from the
        // different widget classes.
        for (QWidget *part : {static_cast<QWidget *>(m_isLimited), static_cast<QWidget *>(m_cycles),
                              static_cast<QWidget *>(m_loadTime), static_cast<QWidget *>(m_pointTime)})
            layout->addWidget(part);
        addCycleCheck(checks, m_range);
        connect(m_isLimited, &QCheckBox::toggled, this, &TimeXAxisPart::showRange);
        // Sets the first state, as toggled is sent only when the box changes.
        showRange();
    }

    // The two time boxes make sense only for quantities such as "Time/..." and for P-Cycle, and
    // the mode is hidden for Voltage/V. Hidden fields keep their values, and store() still writes
    // them.
    void follow(const QString &quantity) override
    {
        const bool isTime = quantity.startsWith(u"Time/") || quantity == u"P-Cycle";
        m_loadTime->setVisible(isTime);
        m_pointTime->setVisible(isTime);
        m_mode->setVisible(quantity != u"Voltage/V");
    }

    void store(TChartSettings &settings) const override
    {
        settings.XCapRangeStr = m_range->text();
        settings.XCapMode = quint16(m_mode->current() + 1);
        settings.XStepTime = m_loadTime->isChecked();
        settings.XUseDataPtTime = m_pointTime->isChecked();
    }

private:
    // Shows either the caller's limits or the cycle fields, never both.
    void showRange()
    {
        // The one that goes first makes room for the other.
        const bool isLimited = m_isLimited->isChecked();
        (isLimited ? m_cycles : &m_limits)->hide();
        (isLimited ? &m_limits : m_cycles)->show();
    }

    // Belongs to the caller and must outlive this part.
    QWidget &m_limits;
    QCheckBox *m_isLimited;
    // Must be declared before m_range and m_mode: members are initialized in this order, and those
    // two are added to the form while they are created.
    Form *m_cycles;
    QLineEdit *m_range;
    RadioGroup *m_mode;
    QCheckBox *m_loadTime, *m_pointTime;
};

// Has no follow() of its own, because its fields don't depend on the quantity. The cycle range is
// kept in XCapRangeStr, the same setting that the time variant uses.
class CycleXAxisPart : public XAxisPart
{
public:
    CycleXAxisPart(const TChartSettings &settings, FieldChecks &checks)
        : m_range(textField("RangeEdit", settings.XCapRangeStr)),
          m_accumulated(checkBox("AccumCheckBox", "Accumulated", settings.Accumulated)),
          m_usesPCycle(checkBox("PCycleCheckBox", "P - cycle", settings.UsePCycle))
    {
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        auto *form = new Form;
        form->add("Cycle range", m_range);
        layout->addWidget(form);
        layout->addWidget(m_accumulated);
        layout->addWidget(m_usesPCycle);
        addCycleCheck(checks, m_range);
    }

    void store(TChartSettings &settings) const override
    {
        settings.XCapRangeStr = m_range->text();
        settings.Accumulated = m_accumulated->isChecked();
        settings.UsePCycle = m_usesPCycle->isChecked();
    }

private:
    QLineEdit *m_range;
    QCheckBox *m_accumulated, *m_usesPCycle;
};

Result<void> checkFrequency(const QString &text)
{
    // An empty field and "all" in upper or lower case are accepted without a number. Otherwise
    // "0.1" passes, while "0" and "-5" are numbers but fail the test for a positive value.
    if (text.isEmpty() || text.compare(u"ALL", Qt::CaseInsensitive) == 0)
        return {};
    const std::optional<double> frequency = platform::parseFloat(text);
    if (!frequency)
        return failure(QString("\"%1\" is not a valid frequency.").arg(text));
    if (*frequency <= 0)
        return failure("A frequency must be positive.");
    return {};
}

class ImpedanceXAxisPart : public XAxisPart
{
public:
    ImpedanceXAxisPart(const TChartSettings &settings, FieldChecks &checks)
        : m_cycles(textField("RangeEdit", settings.XRangeStr)),
          m_chosen(textField("ImpRangeEdit", settings.XAddRangeStr)),
          m_label(label("ImpLabel"))
    {
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(label("RangeLabel", "Cycle range"));
        layout->addWidget(m_cycles);
        layout->addWidget(m_label);
        layout->addWidget(m_chosen);
        addCycleCheck(checks, m_cycles);
        // The check looks at m_isFrequency each time it runs, so it follows the quantity without
        // being registered again.
        checks.add(
            m_chosen,
            {.check =
                 [this] { return m_isFrequency ? checkFrequency(m_chosen->text()) : checkCycles(m_chosen); },
             .entered = {},
             .left = {}});
    }

    // Spectra that stand at one place along X are compared at a frequency.
    void follow(const QString &quantity) override
    {
        // "Zreal/", "Zimag/" and "Frequency/" quantities take a list of spectrum numbers here; any
        // other quantity takes a frequency. The slash is part of the comparison, so a name that
        // merely begins with the same word doesn't match.
        m_isFrequency = !quantity.startsWith(u"Zreal/") && !quantity.startsWith(u"Zimag/")
                        && !quantity.startsWith(u"Frequency/");
        m_label->setText(m_isFrequency ? "Frequency [Hz]" : "Spectrum number(s)");
    }

    void store(TChartSettings &settings) const override
    {
        settings.XRangeStr = m_cycles->text();
        settings.XAddRangeStr = m_chosen->text();
    }

private:
    QLineEdit *m_cycles, *m_chosen;
    // Has no text until follow() is called, which also decides how m_chosen is checked.
    QLabel *m_label;
    bool m_isFrequency = false;
};

} // namespace

// The new part has no parent yet, so the caller has to place it in a layout or delete it. Only the
// time variant uses limits.
XAxisPart *makeXAxisPart(const ChartKind &kind, const TChartSettings &settings, QWidget &limits,
                         FieldChecks &checks)
{
    switch (kind.type) {
    case PlotType::Time:
        return new TimeXAxisPart(settings, limits, checks);
    case PlotType::Cycle:
        return new CycleXAxisPart(settings, checks);
    case PlotType::Impedance:
        return new ImpedanceXAxisPart(settings, checks);
    }
    // Reached only by a type outside the cases above; the plain base class then stands in with no
    // fields from here.
    return new XAxisPart;
}

} // namespace datamgmt
