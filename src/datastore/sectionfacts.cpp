/*
 * Gives the section's header and steps, asking the reader only when the step number changes.
 */
#include "datastore/sectionfacts.h"

namespace datastore {

SectionFacts::SectionFacts(const formats::TReadDataFile &reader)
    : maxima(reader.GetRangeMaxima()), m_reader(&reader)
{
    reader.GetHeaderData(header);
}

const formats::StepParamStr &SectionFacts::step(int StepNum) const
{
    // The number is stored even if the lookup fails, so it isn't tried again.
    if (std::exchange(m_stepNum, StepNum) != StepNum
        && m_reader->GetTestStepStr(StepNum, m_step) != formats::Delivered)
        m_step = {};
    return m_step;
}

} // namespace datastore
