#pragma once

#include "calibration/core/reports/certificate.h"

namespace calibration {

// On the current printer, or into a PDF file. False when the operator gave no name for the printer's file.
Result<bool> printCertificate(const Certificate &certificate, const std::optional<QString> &pdfPath);

} // namespace calibration
