/*
 * Shows the cycle range, the fade reference and the resistance step in widgets and carries them
 * back into the settings. The widgets start with the current settings, and edits stay in them
 * until store() copies them. check() has to succeed first, since store() takes the range text as
 * it stands.
 */
#include "datamgmt/statistics/cyclestats/cyclespart.h"

#include "datamgmt/frame/boxes.h"
#include "formats/typedlist.h"
#include "widgets/fields/controls.h"

namespace datamgmt {

using namespace widgets;

CyclesPart::CyclesPart(CycleStatisticsSettings &settings)
    : m_settings(settings),
      m_range(textField("CycleRangeEdit", settings.XCapRangeStr)),
      m_fadeReference(spinBox("FadeRateInitSpinEdit", 1, 32000, settings.FadeRateInitCyc)),
      m_resistanceStep(spinBox("DCResStepSpinEdit", 1, 127, settings.DCResStep))
{
    m_fadeReference->setToolTip("Cycle to which the capacity is referenced");
    m_resistanceStep->setToolTip(
        "The DC resistance is calculated as dV/dI between this and the following step.");
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    for (QWidget *item : std::initializer_list<QWidget *>{
             label("Label2", "Cycle(s)"), m_range, label("Label7", "Fade rate init cycle"),
             row({m_fadeReference, stretch}), label("Label6", "DC resistance step"),
             row({m_resistanceStep, stretch})})
        layout->addWidget(item);
}

// The flag goes out as a pointer into the settings, which is why store() does not copy it.
std::vector<FlagOption> CyclesPart::lastFlags()
{
    return {{"PCycleCheckBox", "P-Cycle", &m_settings.ShowPCycle,
             "If checked, the programmed cycle counter is used."}};
}

// Only the range is free text; the spin boxes limit their numbers themselves.
bool CyclesPart::check()
{
    const bool isClear = orComplain(formats::checkTypedList(m_range->text(), formats::Listed::Cycles));
    if (!isClear)
        m_range->setFocus();
    return isClear;
}

void CyclesPart::store()
{
    m_settings.XCapRangeStr = m_range->text();
    m_settings.FadeRateInitCyc = m_fadeReference->value();
    m_settings.DCResStep = m_resistanceStep->value();
}

} // namespace datamgmt
