#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// The names of procedures and of the files that their steps call. Only the extensions of these files count
// as extensions: "Rate_0.5C" is a whole name.
namespace editor {

inline constexpr char procedureExtension[] = ".000";
inline constexpr char faultyProcedureExtension[] = ".999";

// `Any` also takes the extensions of the editor's exports.
enum class FileKind { Any, SubRoutine, Fra, Emlp, Amlp, Waveform };

QString withoutExtension(const QString &path, FileKind kind = FileKind::Any);

// As a cell shows it and the procedure file holds it: without folder and extension. Only a sub-routine on the
// NG system keeps its folder below ProcPath.
QString FileNameForDisplay(const QString &text, FileKind kind);

// That name of the file which a step calls.
QString calledFileName(const TStepInfo &step);

// The full path of an FRA experiment file; empty for an empty name.
QString FRAFileFullName(const QString &name);

} // namespace editor
