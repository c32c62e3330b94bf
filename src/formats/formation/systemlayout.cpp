/*
 * Reads, writes and checks the text file that describes a grid of tray places. Reading follows the
 * order of the lines: two sides, two optional settings, then a block for each place behind an
 * empty line. A missing line ends the reading with what was gathered so far, while a bad number
 * makes it fail. The combined count isn't in this file but is looked up in the tray layout that
 * the block names. The check goes through the places in use once and gathers its findings as bits.
 */
#include "formats/formation/systemlayout.h"

#include "formats/formation/keylines.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <numeric>

namespace formats {
namespace {

constexpr char title[] = "Formation system layout.";
constexpr int minTrayChannels = 8;

// The limits must stay within 0 to 65535, because the number is narrowed to 16 bits at the end.
Result<quint16> numberOf(const QString &text, int lowest = 0, int highest = 65535)
{
    const auto number = platform::parseInt(text);
    if (!number || *number < lowest || *number > highest)
        return failure(QString("The system layout has \"%1\" in place of a number from %2 to %3.")
                           .arg(text)
                           .arg(lowest)
                           .arg(highest));
    return quint16(*number);
}

// One block of the file. False when a line is missing.
Result<bool> readTrayPos(KeyLines &lines, TSystemLayout &layout, const QString &systemFolder)
{
    // The values wait in locals because the place in the grid is known only after column and row.
    // A block that breaks off before its channel count therefore leaves the grid as it was.
    quint16 number = 0, column = 0, row = 0, start = 0, channels = 0;
    struct Line {
        const char *key;
        quint16 *value;
        int lowest, highest;
    };
    // The order here is the order in the file. Column and row must be held to 1 to 16 before they
    // reach at(), which takes one off and indexes an array of that size.
    for (const Line &line :
         {Line{"TrayPos", &number, 0, 65535}, Line{"Column", &column, 1, TSystemLayout::maxSide},
          Line{"Row", &row, 1, TSystemLayout::maxSide}, Line{"StartChannel", &start, 0, 65535},
          Line{"Channels", &channels, 0, 65535}}) {
        const std::optional<QString> text = lines.take(line.key);
        if (!text)
            return false;
        const auto value = numberOf(*text, line.lowest, line.highest);
        if (!value)
            return failure(value.error());
        *line.value = *value;
    }
    // A block that lacks just this line is still stored, with a combined count of 0 and no name,
    // but is reported as incomplete.
    const std::optional<QString> name = lines.take("TrayLayoutName");
    layout.at(column, row) = {.TrayPosNo = number,
                              .StartChannel = start,
                              .Channels = channels,
                              .Combined = name ? GetCombined(systemFolder, *name) : quint16(0),
                              .TrayLayoutName = name.value_or(QString())};
    return name.has_value();
}

// The numbers 1 to n add up to n * (n + 1) / 2. For three places that is 6, so 1, 2, 3 passes and
// so does 2, 2, 2. An empty list passes with 0.
bool hasSumOfNumbers(const std::vector<quint16> &numbers)
{
    const quint64 count = numbers.size();
    return std::accumulate(numbers.begin(), numbers.end(), quint64(0)) == count * (count + 1) / 2;
}

// False when one is missing.
Result<bool> readSides(KeyLines &lines, TSystemLayout &layout)
{
    // Neither result is looked at: a file without title or version is read all the same.
    lines.takeTitle(title);
    lines.takeVersion();
    for (const auto &[key, side] :
         {std::pair("TrayColumns", &layout.TrayColumns), std::pair("TrayRows", &layout.TrayRows)}) {
        const std::optional<QString> text = lines.take(key);
        if (!text)
            return false;
        const auto number = numberOf(*text, 1, TSystemLayout::maxSide);
        if (!number)
            return failure(number.error());
        *side = *number;
    }
    return true;
}

} // namespace

QString systemLayoutFolder(const QString &systemFolder)
{
    return systemFolder + "\\Shell\\System";
}

QString systemLayoutPath(const QString &systemFolder, const QString &name)
{
    return systemLayoutFolder(systemFolder) + u'\\' + name;
}

// Reads no further than the two sides, so faults in later lines don't matter here. Sides of 4 and
// 3 give 12.
Result<int> readTrayLocationCount(const QString &path)
{
    return platform::readLines(path).and_then([](const QStringList &content) {
        KeyLines lines(content);
        TSystemLayout layout;
        return readSides(lines, layout).map([&](bool hasSides) {
            return hasSides ? layout.TrayColumns * layout.TrayRows : 0;
        });
    });
}

Result<SystemLayoutRead> readSystemLayout(const QString &systemFolder, const QString &path)
{
    const Result<QByteArray> content = platform::readFile(path);
    if (!content)
        return failure(content.error());
    KeyLines lines(platform::decodeLines(*content));
    SystemLayoutRead read;
    read.layout.SystemLayoutName = platform::fileNameOf(path);
    const Result<bool> hasSides = readSides(lines, read.layout);
    if (!hasSides)
        return failure(hasSides.error());
    // A side that is missing keeps its default of 4 in the layout handed back.
    if (!*hasSides)
        return SystemLayoutRead{read.layout, false};
    // A missing line counts as 0, but a line with anything else than a number in range is a
    // failure. The upper limit is the last enumerator, which keeps the cast below within the named
    // values; a type added behind it has to move this limit.
    const auto traySwitch =
        numberOf(lines.take("TraySwitch").value_or("0"), 0, int(TraySwitchType::Combined64));
    const auto digOut = numberOf(lines.take("DigOutOption").value_or("0"));
    if (!traySwitch || !digOut)
        return failure(traySwitch ? digOut.error() : traySwitch.error());
    read.layout.TraySwitch = TraySwitchType(*traySwitch);
    read.layout.DigOutOption = *digOut;

    // Passes over whatever is left of a block up to the next empty line. The second condition
    // keeps an empty line at the very end from being taken for a block with missing lines. Of two
    // empty lines in a row the second is tried as TrayPos, which ends the reading as incomplete.
    while (lines.skipPast("") && !lines.atEnd()) {
        const Result<bool> complete = readTrayPos(lines, read.layout, systemFolder);
        if (!complete)
            return failure(complete.error());
        if (!*complete)
            return SystemLayoutRead{read.layout, false};
    }
    return read;
}

QByteArray encodeSystemLayout(const TSystemLayout &layout)
{
    QStringList lines{title,
                      "Version\t1",
                      "",
                      QString("TrayColumns\t%1").arg(layout.TrayColumns),
                      QString("TrayRows\t%1").arg(layout.TrayRows),
                      QString("TraySwitch\t%1").arg(int(layout.TraySwitch)),
                      QString("DigOutOption\t%1").arg(layout.DigOutOption)};
    // Column and row are written from the position in the grid, and places not in use leave no
    // block. The empty line in front of a block is what the reader looks for.
    for (int row = 1; row <= layout.TrayRows; ++row) {
        for (int column = 1; column <= layout.TrayColumns; ++column) {
            const TTrayPos &place = layout.at(column, row);
            if (!place.inUse())
                continue;
            lines += {"",
                      QString("TrayPos\t%1").arg(place.TrayPosNo),
                      QString("\tColumn\t%1").arg(column),
                      QString("\tRow\t%1").arg(row),
                      QString("\tStartChannel\t%1").arg(place.StartChannel),
                      QString("\tChannels\t%1").arg(place.Channels),
                      "\tTrayLayoutName\t" + place.TrayLayoutName};
        }
    }
    return platform::encodeLines(lines);
}

Result<void> saveSystemLayout(const QString &path, const TSystemLayout &layout)
{
    const QString backup = path + ".BAK";
    // A later save finds the backup and leaves it alone. If the copy fails, the save ends before
    // the file is touched.
    if (platform::fileExists(path) && platform::isMissing(backup)) {
        if (const auto kept = platform::copyFile(path, backup); !kept)
            return kept;
    }
    return platform::makeFolders(platform::folderOf(path)).and_then([&] {
        return platform::replaceFile(path, encodeSystemLayout(layout));
    });
}

quint8 CheckSystemLayout(const TSystemLayout &layout, const QString &systemFolder, LayoutCheck check)
{
    quint8 faults = 0;
    std::vector<quint16> numbers;
    // Counts how many places serve a channel, with the channel as index. Slot 0 exists just to
    // make that index fit and is dropped before the counts are judged, as its 0 would look like an
    // unassigned channel.
    std::vector<int> uses(1); // by channel
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            const TTrayPos &place = layout.at(column, row);
            if (!place.inUse())
                continue;
            numbers.push_back(place.TrayPosNo);
            if (GetLayoutChannels(systemFolder, place.TrayLayoutName) < minTrayChannels)
                faults |= IllegalTrayLayout;
            // Grows up to the highest channel served and never shrinks. Places with channels 1 to
            // 8 and 17 to 24 give 25 slots, in which 9 to 16 stay 0 and are reported as
            // unassigned. Channels behind the highest one are not known here.
            uses.resize(std::max(uses.size(), size_t(place.endChannel())));
            for (int channel = place.StartChannel; channel < place.endChannel(); ++channel)
                ++uses[size_t(channel)];
        }
    }
    uses.erase(uses.begin()); // channels count from 1
    if (check == LayoutCheck::Stored ? !hasSumOfNumbers(numbers) : !isNumberedThrough(numbers))
        faults |= TrayNumbersWithGaps;
    if (std::ranges::any_of(uses, [](int count) { return count == 0; }))
        faults |= UnassignedChannels;
    if (std::ranges::any_of(uses, [](int count) { return count > 1; }))
        faults |= ChannelsAssignedTwice;
    return faults;
}

} // namespace formats
