/*
 * Reads and writes the limits by which cells are graded, together with a description. A file is a
 * header of 24 bytes that gives the places of the two parts; in writing, the description comes
 * first and the limits follow as doubles. Reading a whole profile checks both places against the
 * content before using them. The description can also be read alone, without loading the limits.
 */
#include "formats/formation/gradeprofile.h"

#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

struct GradeFileHeader {
    std::array<quint16, 3> signature{0, 1, 1};
    // Fills the 6 bytes of the signature up to 8, where the 32-bit fields begin.
    quint16 unused = 0;
    qint32 descriptionOffset = sizeof(GradeFileHeader);
    qint32 descriptionLength = 0;
    qint32 limitsOffset = 0;
    qint32 limitCount = 0;

    // The default values serve both as what is written and as what is expected in reading.
    bool isGradeProfile() const { return signature == GradeFileHeader().signature; }
};
static_assert(sizeof(GradeFileHeader) == 24 && offsetof(GradeFileHeader, limitsOffset) == 16);

// Takes 64-bit numbers so that the sum of two 32-bit fields cannot overflow. A negative limit
// count gives a negative size and is refused here too.
bool holds(QByteArrayView content, qint64 offset, qint64 size)
{
    return offset >= 0 && size >= 0 && offset + size <= content.size();
}

Result<GradeProfile> decodeGradeProfile(QByteArrayView content)
{
    const auto header = platform::valueAt<GradeFileHeader>(content);
    if (content.size() < qsizetype(sizeof header) || !header.isGradeProfile())
        return failure("Incorrect file type or version");
    if (!holds(content, header.descriptionOffset, header.descriptionLength)
        || !holds(content, header.limitsOffset, qint64(header.limitCount) * qint64(sizeof(double))))
        return failure("The grade profile is damaged: it is shorter than its header says.");
    GradeProfile profile{.description = platform::fromAnsi(
                             content.sliced(header.descriptionOffset, header.descriptionLength))};
    // Each limit is read by its offset, which need not be a multiple of 8: behind a description of
    // 5 bytes they begin at 29.
    for (qsizetype limit = 0; limit < header.limitCount; ++limit)
        profile.limits.push_back(
            platform::valueAt<double>(content, header.limitsOffset + limit * qsizetype(sizeof(double))));
    return profile;
}

} // namespace

Result<GradeProfile> readGradeProfile(const QString &path)
{
    return platform::readFile(path).and_then(
        [](const QByteArray &content) { return decodeGradeProfile(content); });
}

Result<QString> ReadGradeComment(const QString &FileName)
{
    return platform::File::open(FileName, platform::File::Mode::Read)
        .and_then([](const platform::File &file) {
            return file.recordAt<GradeFileHeader>(0).and_then(
                [&](const GradeFileHeader &header) -> Result<QString> {
                    // A file of another kind gives an empty text and no error, unlike in
                    // decodeGradeProfile.
                    if (!header.isGradeProfile() || header.descriptionOffset < 0
                        || header.descriptionLength < 0)
                        return QString();
                    return file.readAt(header.descriptionOffset, header.descriptionLength)
                        .map(platform::fromAnsi);
                });
        });
}

QByteArray encodeGradeProfile(const GradeProfile &profile)
{
    const QByteArray description = platform::toAnsi(profile.description);
    GradeFileHeader header;
    header.descriptionLength = qint32(description.size());
    // The length is that of the encoded bytes, not of the QString. With 10 bytes of description
    // and three limits, these begin at 34 and the file ends at 58.
    header.limitsOffset = header.descriptionOffset + header.descriptionLength;
    header.limitCount = qint32(profile.limits.size());
    QByteArray content = platform::bytesOf(header).toByteArray() + description;
    for (const double limit : profile.limits)
        content += platform::bytesOf(limit);
    return content;
}

Result<void> saveGradeProfile(const QString &path, const GradeProfile &profile)
{
    // The present file is copied before it is replaced. If the copy fails, saving stops and the
    // old profile stays as it is.
    if (platform::fileExists(path)) {
        if (const auto kept = platform::copyFile(path, path + ".BAK"); !kept)
            return kept;
    }
    return platform::replaceFile(path, encodeGradeProfile(profile));
}

} // namespace formats
