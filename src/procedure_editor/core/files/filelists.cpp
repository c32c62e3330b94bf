/*
 * Finds the procedure files and grade profiles in the folders named by the system settings, and
 * pairs each profile with the comment read from it.
 */
#include "procedure_editor/core/files/filelists.h"

#include "formats/formation/gradeprofile.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"

namespace editor {

QStringList ListProcedureFiles()
{
    const QString &folder = systemSettings().ProcPath;
    return platform::findFiles(folder, QString("*") + procedureExtension)
           + platform::findFiles(folder, QString("*") + faultyProcedureExtension);
}

QString gradeProfileFolder()
{
    return systemSettings().TrevikPath + "\\GradeProfiles";
}

std::vector<GradeProfile> ListGradeProfiles()
{
    std::vector<GradeProfile> profiles;
    for (const QString &name : platform::findFiles(gradeProfileFolder(), "*.qgf")) {
        // findFiles gives bare names, so the folder goes in front again before reading.
        const Result<QString> comment = formats::ReadGradeComment(gradeProfileFolder() + u'\\' + name);
        // A read error doesn't end the loop, so the other profiles still get listed.
        profiles.push_back({name, comment ? platform::trim(*comment) : comment.error()});
    }
    return profiles;
}

} // namespace editor
