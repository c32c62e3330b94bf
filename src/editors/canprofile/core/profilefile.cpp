#include "editors/canprofile/core/profilefile.h"

#include "formats/canprofile.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"

namespace canedit {
namespace {

constexpr char common[] = "Common";

QString sectionOf(size_t row)
{
    return QString("Data%1").arg(row, 2, 10, QChar(u'0'));
}

} // namespace

Result<Profile> readProfile(const QString &path)
{
    const Result<QByteArray> content = platform::readFile(path);
    if (!content)
        return tl::unexpected(content.error());
    const auto ini = platform::IniFile::fromBytes(*content);
    if (!ini.hasSection(QString(common)))
        return tl::unexpected(path + " is no CAN profile: it has no section [Common].");
    const formats::CanProfile stored = formats::parseCanProfile(*content);
    Profile profile{.description = stored.Comment};
    for (const formats::TCANDataReq &signal : stored.DataReq) {
        const QString section = sectionOf(profile.rows.size());
        profile.missing += !ini.hasSection(section);
        profile.rows.push_back({QString::number(signal.ID), signal.Name, QString::number(signal.ByteNum),
                                QString::number(signal.Bits), QString::number(signal.Bit0),
                                signal.LittleEndian ? littleEndian : bigEndian,
                                signal.Signed ? isSigned : isUnsigned, signal.Calculate.text(),
                                ini.readString(section, u"Unit"), signal.Comment, signal.WriteData});
    }
    return profile;
}

QByteArray profileContent(const QString &fileName, const Profile &profile)
{
    const size_t count = profileLength(profile.rows);
    platform::IniFile ini;
    ini.writeInt(QString(common), u"Version", 1);
    ini.writeString(QString(common), u"ProfileName", fileName);
    ini.writeString(QString(common), u"Comment", profile.description);
    ini.writeInt(QString(common), u"DataReqs", qint64(count));
    for (size_t n = 0; n < count; ++n) {
        const SignalRow &row = profile.rows[n];
        const QString section = sectionOf(n);
        const auto write = [&](QStringView key, Column column) {
            ini.writeString(section, key, platform::trim(row[column]));
        };
        write(u"ID", ID);
        write(u"Name", Signal);
        write(u"ByteNum", ByteNum);
        write(u"Bits", Bits);
        write(u"Bit0", Bit0);
        ini.writeBool(section, u"LittleEndian", row[ByteOrder] != bigEndian);
        write(u"Sign", Sign);
        write(u"Calculate", Calculate);
        write(u"Unit", Unit);
        write(u"Comment", Comment);
        write(u"WriteData", WriteData);
    }
    return ini.toBytes();
}

Result<void> writeProfile(const QString &path, const Profile &profile)
{
    if (!platform::canStore(profile.description))
        return tl::unexpected(
            QString("The description has a letter that no profile can hold. Write it in another way."));
    return platform::replaceFile(path, profileContent(fileNameOf(path), profile));
}

QString fileNameOf(const QString &path)
{
    return path.mid(std::max(path.lastIndexOf(u'\\'), path.lastIndexOf(u'/')) + 1);
}

} // namespace canedit
