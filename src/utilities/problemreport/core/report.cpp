#include "utilities/problemreport/core/report.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "utilities/problemreport/core/archive.h"
#include "utilities/problemreport/core/secrets.h"

#include <QTimeZone>

namespace problemreport {
namespace {

using platform::File;

constexpr char dataFolder[] = "Data Files\\";

QByteArray textFile(const QStringList &lines)
{
    const bool fits = platform::fitsAnsi(lines.join(u'\n'));
    return platform::encodeLines(lines, fits ? platform::TextEncoding::Ansi : platform::TextEncoding::Utf8);
}

using Content = decltype(ArchiveEntry::content);

Result<Content> systemFile(const QString &path)
{
    if (mayHoldSecrets(path))
        return platform::readFile(path).map(withoutSecrets);
    return File::open(path, File::Mode::Read);
}

Result<void> addSystemFiles(std::vector<ArchiveEntry> &entries, const QString &folder,
                            const ReportWatch &watch)
{
    watch.showStatus("Collecting system information");
    for (const QString &name : platform::findFiles(folder, "*")) {
        if (isUsersFile(name))
            continue;
        watch.showStatus("Collecting System Files... " + name);
        const QString path = folder + u'\\' + name;
        Result<Content> content = systemFile(path);
        if (!content && platform::isMissing(path)) // the tester has removed it meanwhile
            continue;
        if (!content)
            return failure(content.error());
        const Result<platform::DateTime> written = platform::fileTime(path);
        entries.push_back({.name = "System Files\\" + name,
                           .written = written.value_or(platform::now()),
                           .content = *std::move(content)});
    }
    return {};
}

Result<void> addDataFiles(std::vector<ArchiveEntry> &entries, const std::vector<DataFile> &files,
                          const ReportWatch &watch)
{
    const std::vector<EntryNames> names = entryNames(files);
    std::vector<size_t> rows(files.size());
    std::ranges::generate(rows, [row = size_t(0)]() mutable { return row++; });
    std::ranges::sort(rows, {}, [&](size_t row) { return files[row].slot; });
    for (const size_t row : rows) {
        const DataFile &data = files[row];
        if (platform::isMissing(data.path))
            continue;
        Result<File> file = File::open(data.path, File::Mode::Read);
        if (!file)
            return failure(file.error());
        watch.showStatus("Creating note for... " + names[row].file);
        const platform::DateTime now = platform::now();
        entries.push_back(
            {.name = dataFolder + names[row].file, .written = now, .content = *std::move(file)});
        entries.push_back(
            {.name = dataFolder + names[row].note,
             .written = now,
             .content = textFile({"File name: " + names[row].file, "Record:    " + data.record.trimmed(),
                                  "Note:      " + data.note.trimmed()})});
    }
    return {};
}

bool isNearMaker()
{
    QString zone = QString::fromLatin1(QTimeZone::ianaIdToWindowsId(QTimeZone::systemTimeZoneId()));
    if (zone.isEmpty()) // as for the old "US/Eastern"
        zone = QTimeZone::systemTimeZone().displayName(QTimeZone::StandardTime, QTimeZone::LongName,
                                                       QLocale(QLocale::English));
    return std::ranges::any_of(
        std::array{"Eastern Standard", "Central Standard", "Mountain Standard", "Pacific Standard"},
        [&](const char *name) { return zone.contains(name); });
}

} // namespace

Result<std::optional<QString>> createReport(const TesterSystem &system, const Problem &problem,
                                            const ReportWatch &watch)
{
    const QString folder = system.root.systemFolder(), reports = folder + "\\Problem Logs";
    const QString path = QString("%1\\%2_%3_%4.QPRPT")
                             .arg(reports, problem.customer.trimmed(), system.root.systemName,
                                  platform::formatDateTime(u"yyyy-MM-dd hh-mm-ss_zzz", platform::now()));
    std::vector<ArchiveEntry> entries;
    const Result<void> collected = addSystemFiles(entries, folder, watch)
                                       .and_then([&] { return addDataFiles(entries, problem.files, watch); })
                                       .and_then([&] { return platform::makeFolders(reports); });
    if (!collected)
        return failure(collected.error());
    watch.showStatus("Writing report file...");
    entries.push_back({.name = "Problem.txt",
                       .written = platform::now(),
                       .content = textFile(problemLines(system, problem))});

    const ArchiveEntry *shown = nullptr;
    const Result<bool> written = writeArchive(path, entries, [&](const ArchiveEntry &entry, double done) {
        if (std::holds_alternative<File>(entry.content)) {
            if (std::exchange(shown, &entry) != &entry)
                watch.showStatus("Making report file... " + platform::fileNameOf(entry.name));
            watch.showProgress(done);
        }
        return !watch.isCancelled();
    });
    if (!written)
        return failure(written.error());
    if (*written && !watch.isCancelled())
        return path;
    return platform::removeFile(path).map([] { return std::optional<QString>(); });
}

QString sendingAdvice(const TesterSystem &system, const QString &contact, const QString &archive)
{
    constexpr QStringView section = u"TvkProblemReport";
    const auto settings =
        platform::IniFile::load(system.root.systemFolder() + "\\System.ini").value_or(platform::IniFile());
    const QString email = settings.readString(section, u"SupportEmail"),
                  phone = settings.readString(section, u"SupportPhone");
    QStringList lines = {"Report Created.", "", "Please send the report file:", "", archive, ""};
    const QString subject = QString("Subject: \"Attn: %1\" to ").arg(contact.trimmed());
    if (isNearMaker() && !email.isEmpty() && !phone.isEmpty())
        lines << subject + email
              << QString("or call Trevik Customer Support at %1 for further assistance.").arg(phone);
    else
        lines << subject + "your local Trevik representative.";
    return (lines << ""
                  << "THANK YOU!")
        .join("\r\n");
}

} // namespace problemreport
