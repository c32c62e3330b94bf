#pragma once

#include "platform/result.h"

#include <QStringList>

// What the editor's pickers list.
namespace editor {

// The ".000" files, then the ".999" files, without their folder; in ProcPath unless another is given.
QStringList ListProcedureFiles();
QStringList ListProcedureFiles(const QString &folder);
QStringList ListProcedureDescriptions(); // in the same order

struct GradeProfile {
    QString fileName;
    QString comment;
};

QString gradeProfileFolder();
Result<QString> ReadGradeComment(const QString &FileName); // empty for a file that is no grade profile
std::vector<GradeProfile> ListGradeProfiles();             // sorted; why one can't be read is its comment

} // namespace editor
