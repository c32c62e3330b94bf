#include "fralib/files/datafile.h"

#include "fralib/link/message.h"
#include "fralib/procedure.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace fralib {
namespace {

using platform::bytesOf;
using platform::encodeLines;
using platform::valueAt;

#pragma pack(push, 1)
struct Section {
    qint32 offset = 0, length = 0;
};
struct Header {
    std::array<quint16, 3> signature = {2, 0, 4};
    quint16 FRAKind = 0;
    qint32 systemBlockAt = 128;
    Section procedureName, testName, comment, procedure;
    qint32 firstPointAt = 0;
    qint32 FRANum = 0, MuxChan = 0;
    std::array<quint8, 72> reserved{};
};
struct SystemBlock {
    qint32 reserved = 0;
    qint32 FRAKind = 0;
    records::Text8<25> SystemID{};
};
#pragma pack(pop)
static_assert(sizeof(Header) == 128 && offsetof(Header, MuxChan) == 52 && offsetof(Header, firstPointAt) == 44
              && sizeof(SystemBlock) == 33);

bool isKnown(const std::array<quint16, 3> &signature)
{
    constexpr std::array<quint16, 3> ofOlderFiles = {0, 0, 4};
    return signature == Header().signature || signature == ofOlderFiles;
}

QByteArray sectionOf(const QByteArray &content, Section section, int most)
{
    return section.offset < 0 ? QByteArray()
                              : content.mid(section.offset, std::clamp(section.length, 0, most));
}

Result<void> checkName(const QString &name)
{
    if (!platform::isPlainFileName(name))
        return failure(QString("\"%1\" can't be the name of a file.").arg(name));
    return {};
}

} // namespace

bool isDataFile(const QString &path)
{
    using platform::File;
    using Signature = decltype(Header::signature);
    const auto start = File::open(path, File::Mode::Read).and_then([](const File &file) {
        return file.readAt(0, sizeof(Signature));
    });
    return start && start->size() == sizeof(Signature) && isKnown(valueAt<Signature>(*start));
}

Result<DataFile> readDataFile(const QString &path)
{
    constexpr int longestName = 256, longestComment = 255;
    const auto content = platform::readFile(path);
    if (!content)
        return failure(content.error());
    const auto header = valueAt<Header>(*content);
    if (content->size() < qsizetype(sizeof header) || !isKnown(header.signature)
        || header.firstPointAt < qsizetype(sizeof header))
        return failure("Bad file");

    const auto system = valueAt<SystemBlock>(*content, header.systemBlockAt);
    const QByteArray procedure = sectionOf(*content, header.procedure, sizeof(formats::InHouseFraFile));
    DataFile file{
        .testName = platform::fileNameOf(path).section('.', 0, 0),
        .slotNumber = platform::extensionOf(path).section('_', 1),
        .SystemID = textOf(system.SystemID),
        .FRAKind = system.FRAKind,
        .MuxChan = header.MuxChan,
        .procedureName = platform::fromAnsi(sectionOf(*content, header.procedureName, longestName)),
        .comment = platform::fromAnsi(sectionOf(*content, header.comment, longestComment)),
        .procedureDescription = platform::trimmedText(valueAt<formats::FraFileHead>(procedure).Comment),
        .procedure = loadBlockOf(procedure),
    };
    constexpr qsizetype pointSize = sizeof(StoredPoint);
    for (qsizetype at = header.firstPointAt; at + pointSize <= content->size(); at += pointSize)
        file.points.push_back(valueAt<StoredPoint>(*content, at));
    return file;
}

MeasurementFiles::MeasurementFiles(const TSystemSettings &settings, int FRANum, int Slot,
                                   const TFRAWork &work)
    : m_settings(settings),
      m_kind(settings.FRA.at(FRANum).FRAKind),
      m_work(work),
      m_extension(QString::asprintf(".FRA%02d_%03d", FRANum + 1, Slot + 1)),
      m_name(textOf(work.TestName) + m_extension)
{}

QString MeasurementFiles::companionPath(const QString &prefix) const
{
    return m_settings.ActivePath + "\\ASCII\\" + prefix + m_name;
}

QByteArray MeasurementFiles::startOfDataFile(const QByteArray &procedure) const
{
    SystemBlock system{.FRAKind = m_kind};
    setText(system.SystemID, m_settings.SystemID);
    QByteArray content = QByteArray(sizeof(Header), '\0').append(bytesOf(system));
    const auto add = [&](const QByteArray &bytes) {
        const Section section{qint32(content.size()), qint32(bytes.size())};
        content += bytes;
        return section;
    };
    const Header header{
        .FRAKind = quint16(m_kind),
        .procedureName = add(platform::toAnsi(textOf(m_work.ProcName))),
        .testName = add(platform::toAnsi(textOf(m_work.TestName))),
        .comment = add(platform::toAnsi(textOf(m_work.Comment))),
        .procedure = add(procedure),
        .firstPointAt = qint32(content.size()),
    };
    return content.replace(0, sizeof header, bytesOf(header));
}

Result<void> MeasurementFiles::CreateDataFile(records::DateTime now) const
{
    using platform::File;
    const QString procedureName = textOf(m_work.ProcName);
    return checkName(m_name)
        .and_then([&] { return checkName(procedureName); })
        .and_then([&] { return platform::readFile(m_settings.ProcPath + '\\' + procedureName); })
        .and_then([&](const QByteArray &procedure) {
            return platform::replaceFile(dataPath(), startOfDataFile(procedure));
        })
        .and_then([&] { return File::open(companionPath(), File::Mode::UpdateOrCreate); })
        .and_then([&](File companion) {
            return companion.writeAt(0, encodeLines(companionHead(procedureName, m_name, now)));
        });
}

Result<void> MeasurementFiles::StoreDataPoint(const records::TFRA01_Recv &point, records::DateTime now) const
{
    if (point.Freq == 0 || !platform::fileExists(dataPath()))
        return {};
    const QString rawPath = companionPath("RAW_");
    QStringList rawLines{rawLine(point)};
    if (!platform::fileExists(rawPath))
        rawLines.prepend(rawHeadLine());
    return platform::appendToFile(dataPath(), bytesOf(StoredPoint{now, point}))
        .and_then(
            [&] { return platform::appendToFile(companionPath(), encodeLines({companionLine(point)})); })
        .and_then([&] { return platform::appendToFile(rawPath, encodeLines(rawLines)); });
}

Result<void> MeasurementFiles::storeWaveform(const Waveform &waveform) const
{
    return checkName(m_name).and_then([&] {
        return platform::replaceLines(companionPath(waveformPrefix(waveform.frequency)),
                                      waveformLines(waveform));
    });
}

void MeasurementFiles::ArchiveFiles() const
{
    for (const char *below : {"", "\\ASCII"}) {
        const QString from = m_settings.ActivePath + below, to = m_settings.ArchivePath + below;
        for (const QString &name : platform::findFiles(from, '*' + m_extension))
            std::ignore = platform::moveFile(from + '\\' + name, to + '\\' + name);
    }
}

} // namespace fralib
