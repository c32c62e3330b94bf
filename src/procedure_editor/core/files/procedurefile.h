#pragma once

#include "formats/procedure/reader.h"
#include "formats/procedure/writer.h"
#include "procedure_editor/core/steps/procedure.h"

#include <QStringList>

// Between a procedure file and the steps of the editor.
namespace editor {

struct OpenedProcedure {
    Procedure procedure;       // counts as unchanged
    QStringList unknownCodes;  // for the user, a line each: "Step 3: end type \"Foo\""
    bool hasOldPulses = false; // from the first editor, whose pulses the user must verify
};

// Fails with name and reason for a file that is missing, damaged or no procedure.
Result<OpenedProcedure> openProcedure(const QString &path);
Result<OpenedProcedure> procedureFrom(const formats::TReadProcFile &file);

// Holds the description and all steps, for FileName; the caller adds the program's version and writes.
formats::TWriteXMLProcFile writerFor(const Procedure &procedure, const QString &FileName);

} // namespace editor
