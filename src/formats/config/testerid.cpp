/*
 * Reads and writes the text that identifies a tester. Reading finds each line by a mark within it
 * and cuts the values out at colons, tabs and angle brackets. Writing therefore puts out the same
 * marks in the same layout, and a change to one side needs the other. customerInitials goes its
 * own way, with a looser search for the customer's line.
 */
#include "formats/config/testerid.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

constexpr char customerMark[] = "Customer:", seriesMark[] = "System Type:",
               softwareMark[] = "Trevik Software", descriptionMark[] = "System Description";

QString identityPath(const QString &systemFolder)
{
    return systemFolder + "\\Tester_ID.txt";
}

// Some values stand in angle brackets.
QString bare(QString value)
{
    return value.remove(u'<').remove(u'>').trimmed();
}

// Takes what stands between the first colon and the second, or nothing without a colon: "Job#:
// <4711>" gives "4711".
QString behindColon(const QString &text)
{
    return bare(text.section(u':', 1, 1));
}

// Gives the number of lines if none has the mark. QStringList::value() turns that index into an
// empty string, so callers need no check for a missing line.
qsizetype lineWith(const QStringList &lines, const char *mark)
{
    const auto found = std::ranges::find_if(
        lines, [&](const QString &line) { return line.contains(QLatin1StringView(mark)); });
    return found - lines.begin();
}

} // namespace

// Doesn't look for ReadMe.txt, so this can be false where readTesterIdentity succeeds.
bool hasTesterIdentity(const QString &systemFolder)
{
    return platform::fileExists(identityPath(systemFolder));
}

Result<TesterIdentity> readTesterIdentity(const QString &systemFolder)
{
    const QString path = platform::isMissing(identityPath(systemFolder)) ? systemFolder + "\\ReadMe.txt"
                                                                         : identityPath(systemFolder);
    return platform::readLines(path).map([](const QStringList &lines) {
        // One line has three values, parted by tabs: the series, the job number and the serial
        // number.
        const QString system = lines.value(lineWith(lines, seriesMark));
        const qsizetype description = lineWith(lines, descriptionMark);
        return TesterIdentity{
            .customer = behindColon(lines.value(lineWith(lines, customerMark))),
            .series = behindColon(system.section(u'\t', 0, 0)),
            .job = behindColon(system.section(u'\t', 1, 1)),
            .serial = behindColon(system.section(u'\t', 2, 2)),
            .software = lines.value(lineWith(lines, softwareMark)),
            .description = (lines.value(description + 2) + "\r\n" + lines.value(description + 3)).trimmed()};
    });
}

Result<void> writeTesterIdentity(const QString &systemFolder, const TesterIdentity &identity)
{
    const std::pair<const char *, QString> values[] = {{"customer's name", identity.customer},
                                                       {"series", identity.series},
                                                       {"job number", identity.job},
                                                       {"serial number", identity.serial}};
    for (const auto &[name, value] : values) {
        // A tab or a line break would split the line, a second colon would cut the value short,
        // and bare() would drop the brackets.
        const auto separates = [](QChar each) { return each < u' ' || QStringView(u":<>").contains(each); };
        if (std::ranges::any_of(value, separates) || !platform::fitsAnsi(value))
            return failure(
                QString("Write the %1 in Western letters, and without \":\", \"<\" and \">\".").arg(name));
    }
    // Each arg() call fills in all its values at once, so that a "%1" within a name stays as it
    // is.
    QStringList lines = {"Trevik tester identity",
                         "",
                         QString("%1 %2").arg(customerMark, identity.customer),
                         QString("%1 %2\tJob#: <%3>\tS/N: <%4>")
                             .arg(seriesMark, identity.series, identity.job, identity.serial),
                         identity.software,
                         "",
                         QString(descriptionMark) + u':',
                         ""};
    lines << identity.description.split("\r\n");
    return platform::replaceLines(identityPath(systemFolder), lines);
}

QString customerInitials(const QString &systemFolder)
{
    constexpr QStringView label = u"Customer";
    constexpr int length = 3;
    // A file that can't be read counts as one without lines, which ends in the blanks.
    const QStringList lines = platform::readLines(identityPath(systemFolder)).value_or(QStringList());
    for (const QString &line : lines.mid(1)) {
        const qsizetype labelAt = line.indexOf(label, 0, Qt::CaseInsensitive);
        if (labelAt < 0)
            continue;
        const qsizetype colonAt = line.indexOf(u':');
        // In "Customer: Example" the colon is at 8, so the name begins at 10 and gives "Exa".
        // Without a colon the search starts one character behind the label.
        qsizetype nameAt = colonAt >= 0 ? colonAt + 2 : labelAt + label.size() + 1;
        while (nameAt < line.size() && line[nameAt] == u' ')
            ++nameAt;
        if (nameAt < line.size() - 1)
            return line.mid(nameAt, length);
        // Only the first line with the label counts, even if no name follows it.
        break;
    }
    return QString(length, u' ');
}

} // namespace formats
