#pragma once

#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdatafile.h"

namespace datastore {

// Header and procedure of the section that is being read, fetched once for all of its records.
class SectionFacts
{
public:
    explicit SectionFacts(const formats::TReadDataFile &reader);

    // From 1; an empty step for a number that the procedure lacks.
    const formats::StepParamStr &step(int StepNum) const;

    formats::THeaderData header;
    formats::RangeMaxima maxima;

private:
    const formats::TReadDataFile *m_reader;
    mutable int m_stepNum = 0; // records come step by step
    mutable formats::StepParamStr m_step;
};

// Whether a field of a step holds that word, whatever blanks surround it.
inline bool says(const QString &field, QStringView word)
{
    return QStringView(field).trimmed() == word;
}

} // namespace datastore
