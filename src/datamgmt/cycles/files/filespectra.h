#pragma once

#include "datamgmt/cycles/files/growingfile.h"

namespace datamgmt {

// Keeps the impedance spectra of one file and reads no record twice. One thread uses it.
class FileSpectraReader
{
public:
    explicit FileSpectraReader(const QString &FileName) : m_file(FileName) {}

    const QString &name() const { return m_file.name(); }
    const std::vector<formats::TImpedData> &spectra() const { return m_spectra; }

    // Up to the end of what the file holds now; false when cancelled.
    Result<bool> readOn(const GoOn &goOn);

private:
    GrowingFile m_file;
    std::vector<formats::TImpedData> m_spectra;
};

} // namespace datamgmt
