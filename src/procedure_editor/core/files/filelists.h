#pragma once

#include "platform/result.h"

#include <QStringList>

// What the editor's pickers list.
namespace editor {

// The ".000" files of ProcPath, then its ".999" files, without their folder.
QStringList ListProcedureFiles();

struct GradeProfile {
    QString fileName;
    QString comment;
};

QString gradeProfileFolder();
std::vector<GradeProfile> ListGradeProfiles(); // sorted; why one can't be read is its comment

} // namespace editor
