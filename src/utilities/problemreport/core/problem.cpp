/*
 * Checks what the user entered for a problem report, finds the tester's system and composes the
 * report's text. The two findFault functions return the first fault with its field, and its row
 * for a file, so the caller can point to it. entryNames gives each data file and its note a
 * distinct name, and problemLines calls it too, so the text names the files exactly as any other
 * caller with the same list does.
 */
#include "utilities/problemreport/core/problem.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <QSet>

namespace problemreport {
namespace {

constexpr qsizetype shortestPhone = 10;

bool isBlank(const QString &text)
{
    return text.trimmed().isEmpty();
}

// "Cell.001", "Cell (2).001", ...
QString freeName(QSet<QString> &taken, const QString &name)
{
    // The extension includes its dot, so the number lands before it.
    const QString extension = platform::extensionOf(name), base = name.chopped(extension.size());
    QString free = name;
    // Names are compared without regard to case, as Windows does for files: after "Cell.001",
    // "cell.001" becomes "cell (2).001". Numbered names are checked as well, since one may already
    // be taken.
    for (int number = 2; taken.contains(free.toCaseFolded()); ++number)
        free = QString("%1 (%2)%3").arg(base).arg(number).arg(extension);
    taken.insert(free.toCaseFolded());
    return free;
}

} // namespace

std::optional<Fault> findFaultInProblem(const Problem &problem)
{
    if (isBlank(problem.description))
        return Fault{Field::Description, "Please provide a problem description for this report."};
    if (isBlank(problem.contact))
        return Fault{Field::Contact, "Please provide the name of Trevik personnel contacted."};
    const std::tuple<Field, QString DataFile::*, const char *> columns[] = {
        {Field::Record, &DataFile::record, "Please provide a Record Number for this file."},
        {Field::Note, &DataFile::note, "Please provide a Note for this file."}};
    // Goes column by column, not file by file. If file 0 lacks its note and file 1 its record
    // number, the record number in row 1 is reported first.
    for (const auto &[field, text, request] : columns) {
        for (int row = 0; const DataFile &file : problem.files) {
            if (isBlank(file.*text))
                return Fault{field, platform::fileNameOf(file.path) + "\r\n" + request, row};
            ++row;
        }
    }
    return std::nullopt;
}

std::optional<Fault> findFaultInPeople(const Problem &problem)
{
    if (isBlank(problem.customer))
        return Fault{Field::Customer, "Please provide Customer's name."};
    // These are the printable characters Windows forbids in file names, and the apostrophe.
    const auto wrong = std::ranges::find_if(
        problem.customer, [](QChar each) { return QStringView(u"\"'*/:<>?\\|").contains(each); });
    if (wrong != problem.customer.end())
        return Fault{Field::Customer, QString("Invalid character (%1) found in Customer name.").arg(*wrong)};
    if (isBlank(problem.job))
        return Fault{Field::Job, "Please provide Job Number associated with this system."};
    if (isBlank(problem.serial))
        return Fault{Field::Serial, "Please provide System serial number."};
    if (isBlank(problem.reporter))
        return Fault{Field::Reporter, "Please enter Reporter's name"};
    // Counts characters, not digits, so "555-123-45" just reaches the ten.
    if (problem.phone.trimmed().size() < shortestPhone)
        return Fault{Field::Phone, "Please provide a valid phone number"};
    if (!problem.email.contains(u'@'))
        return Fault{Field::Email, "Please provide a valid e-mail address"};
    return std::nullopt;
}

// Fails if the root configuration cannot be read or the system folder it names does not exist. An
// unreadable identity is no failure: it stays empty, and problemLines says so in the report.
Result<TesterSystem> findSystem(const QString &software)
{
    const QString problem = QString("Invalid Trevik or System path in %1\r\n").arg(formats::rootConfigPath);
    const Result<formats::RootConfig> root = formats::readRootConfig();
    if (!root)
        return failure(problem + "DuvEzav.cfg is missing.");
    if (!platform::folderExists(root->systemFolder()))
        return failure(problem + QString("\"%1\"\r\n\"%2\"").arg(root->rootFolder, root->systemName));
    // The software comes as one text with commas, and each part becomes a line of its own in the
    // report.
    TesterSystem system{.root = *root, .identity = {}, .software = software.split(u',')};
    if (const auto identity = formats::readTesterIdentity(root->systemFolder()))
        system.identity = *identity;
    return system;
}

// Returns one pair of names per file, in the order of the files. All files are named before the
// first note, so a note never takes a name that a file could have kept.
std::vector<EntryNames> entryNames(const std::vector<DataFile> &files)
{
    QSet<QString> taken;
    std::vector<EntryNames> names;
    for (const DataFile &file : files)
        names.push_back({.file = freeName(taken, platform::fileNameOf(file.path)), .note = {}});
    for (EntryNames &name : names) {
        const QString usual = name.file.chopped(platform::extensionOf(name.file).size()) + ".txt";
        // "Cell.001" and "Cell.002" get the notes "Cell.txt" and "Cell.002.txt", because the short
        // name is taken the second time. A data file "a.txt" gets "a.txt.txt". freeName settles
        // what still collides.
        name.note = freeName(taken, taken.contains(usual.toCaseFolded()) ? name.file + ".txt" : usual);
    }
    return names;
}

QStringList problemLines(const TesterSystem &system, const Problem &problem)
{
    QStringList lines = {"[Customer]",
                         problem.customer.trimmed(),
                         "",
                         "[Reporter]",
                         "Name : \t" + problem.reporter.trimmed(),
                         "eMail: \t" + problem.email.trimmed(),
                         "Phone: \t" + problem.phone.trimmed(),
                         "",
                         "[Trevik personnel]",
                         problem.contact.trimmed(),
                         "",
                         "[System Info. As Delivered]"};
    // The state as delivered comes from the identity file, the current one below from the software
    // text given to findSystem.
    if (const auto &identity = system.identity) {
        lines << "Serial #: " + identity->serial << "Job #: " + identity->job << identity->software
              << "System Description: " << identity->description.split("\r\n");
    } else {
        lines << "Tester_ID file is missing";
    }
    lines << ""
          << "[System Info. Current]" << system.software << "";
    if (!problem.files.empty())
        lines << "[Data Files]";
    const std::vector<EntryNames> names = entryNames(problem.files);
    // Row by row, names and files belong together, as entryNames keeps the order.
    for (size_t row = 0; row < names.size(); ++row) {
        const DataFile &file = problem.files[row];
        lines << "File: " + names[row].file << "RecNum: " + file.record << "Note:" << file.note << "";
    }
    return lines << ""
                 << "[Problem]" << problem.description.trimmed().split(u'\n');
}

} // namespace problemreport
