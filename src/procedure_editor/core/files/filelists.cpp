#include "procedure_editor/core/files/filelists.h"

#include "platform/file.h"
#include "platform/files.h"
#include "platform/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"

namespace editor {
namespace {

struct GradeFileHeader {
    std::array<quint16, 3> signature;
    quint16 unused;
    qint32 commentOffset;
    quint16 commentLength;
    std::array<quint16, 5> rest;
};
static_assert(sizeof(GradeFileHeader) == 24 && offsetof(GradeFileHeader, commentLength) == 12);

constexpr std::array<quint16, 3> gradeSignature{0, 1, 1};

} // namespace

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

Result<QString> ReadGradeComment(const QString &FileName)
{
    return platform::File::open(FileName, platform::File::Mode::Read)
        .and_then([](const platform::File &file) {
            return file.recordAt<GradeFileHeader>(0).and_then(
                [&](const GradeFileHeader &header) -> Result<QString> {
                    if (header.signature != gradeSignature || header.commentOffset < 0)
                        return QString();
                    return file.readAt(header.commentOffset, header.commentLength).map(platform::fromAnsi);
                });
        });
}

std::vector<GradeProfile> ListGradeProfiles()
{
    std::vector<GradeProfile> profiles;
    for (const QString &name : platform::findFiles(gradeProfileFolder(), "*.qgf")) {
        const Result<QString> comment = ReadGradeComment(gradeProfileFolder() + u'\\' + name);
        profiles.push_back({name, comment ? platform::trim(*comment) : comment.error()});
    }
    return profiles;
}

} // namespace editor
