/*
 * Collects the impedance spectra of a file through two callbacks for GrowingFile: one empties the
 * list when a new reader begins, the other appends one spectrum at a time until none is delivered.
 */
#include "datamgmt/cycles/files/filespectra.h"

namespace datamgmt {

Result<bool> FileSpectraReader::readOn(const GoOn &goOn)
{
    return m_file.readOn([this](formats::TReadDataFile &) { m_spectra.clear(); },
                         [this](formats::TReadDataFile &reader) {
                             formats::TImpedData spectrum;
                             if (reader.LoadNextImpData(spectrum) != formats::Delivered)
                                 return false;
                             m_spectra.push_back(std::move(spectrum));
                             return true;
                         },
                         goOn);
}

} // namespace datamgmt
