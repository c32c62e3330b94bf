#pragma once

#include "formats/procedure/reader.h"

namespace formats {

// Parses well-formed UTF-8 XML. Callers go through TReadProcFile, which recognises and repairs it first.
Result<TReadProcFile> LoadXmlRows(const QByteArray &content, ProcedureVariant variant);

} // namespace formats
