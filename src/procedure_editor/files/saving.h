#pragma once

#include "platform/processes/programversion.h"
#include "procedure_editor/core/steps/procedure.h"

// Saving, with its questions and messages. False: nothing was written, and the user knows why.
namespace editor {

enum class SaveForm { Procedure, Text, Spreadsheet }; // in the order of saveFilters()
QStringList saveFilters();

inline constexpr char oldFormatNotice[] = "This procedure file has the old format.\n"
                                          "When stored it will be in the new XML based format,\n"
                                          "which is not compatible with TvkTest32 versions lower than 2.9.0.";

// Whether it can be saved without asking for a name.
bool hasProcedureFileName(const Procedure &procedure);

// Under its own name; and under one that the user has just chosen, where a file may be in the way.
// `listErrors` shows what is wrong with the procedure before the user is told that it is.
using ErrorList = std::function<void()>;
bool saveInPlace(
    Procedure &procedure, platform::ProgramVersion version, const ErrorList &listErrors = [] {});
bool saveAs(
    Procedure &procedure, const QString &chosen, SaveForm form, platform::ProgramVersion version,
    const ErrorList &listErrors = [] {});

// Whether the production lock forbids to overwrite the file.
bool VESKEngLocked(const QString &FName);

} // namespace editor
