/*
 * Works out at which board and position each channel sits, and rewrites the files that count by
 * channel when that changes. An assignment is suggested, checked and then saved. For saving it is
 * turned into a list that gives, for each new channel, the old one whose records it takes over.
 * All files are arranged by that one list in memory and replaced together, so that they agree on
 * what a channel's number means.
 */
#include "calibration/core/boards/assignment.h"

#include "boards/frame.h"
#include "formats/config/defaults.h"
#include "formats/config/fileset.h"
#include "platform/files/inifile.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/combination.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/runningstep.h"
#include "records/sharedtable.h"
#include "records/system.h"

namespace calibration {
namespace {

// The channel whose records each channel gets; none for a new one.
using Sources = std::vector<std::optional<int>>;

// Writes one record for each new channel, in their order. Sources of 0, none and 1 give the old
// record 0, the default for channel 1, and the old record 1.
template<typename T>
QByteArray arranged(const RecordTable<T> &table, const Sources &sources,
                    const std::function<T(int)> &defaultOf, const std::function<void(int, T &)> &change = {})
{
    QByteArray bytes;
    for (int channel = 0; const auto &source : sources) {
        T record = source ? table[*source] : defaultOf(channel);
        // Comes after the copying, so it also overrides what a record brought along from its old
        // channel, such as its place.
        if (change)
            change(channel, record);
        bytes.append(platform::bytesOf(record));
        ++channel;
    }
    return bytes;
}

// Only the tester program knows these, and it makes those that are missing.
struct ForeignFile {
    const char *name;
    // The file is a plain array of records of this many bytes, one for each channel from 0.
    int recordSize;
    // Fills the record of a new channel, and the rest of one that the file holds only in part.
    char ofNewChannel;
};
constexpr ForeignFile foreignFiles[] = {{"PositionEXT.dat", sizeof(records::PositionDataExt), 0},
                                        {"RunningStep.dat", sizeof(records::RunningStep), 0},
                                        {"VoltDivSpec.dat", 40, 0},
                                        {"SWDigXref.cfg", sizeof(records::TSWDigXref), char(0xFF)},
                                        {"PresentDO.cfg", sizeof(quint8), 0},
                                        {"SavedDO.cfg", sizeof(qint32), 0},
                                        {"combCh.cfg", sizeof(records::StoredCombChan), 0},
                                        {"chPos.dat", 116, 0},
                                        {"TA.cfg", 50400, 0}};

// With records of 40 bytes, source 2 takes bytes 80 to 119. Beyond the end of the file mid gives
// fewer bytes or none, and the padding brings each record to its full size, so the ones after it
// stay in step.
QByteArray arranged(const QByteArray &stored, const ForeignFile &file, const Sources &sources)
{
    QByteArray bytes;
    for (const auto &source : sources) {
        const QByteArray record =
            source ? stored.mid(qsizetype(*source) * file.recordSize, file.recordSize) : QByteArray();
        bytes += record.leftJustified(file.recordSize, file.ofNewChannel);
    }
    return bytes;
}

// A line a channel.
QByteArray arrangedLines(const QByteArray &stored, const Sources &sources)
{
    // The line's index is the channel. New channels, and those beyond the last line, get an empty
    // line, so that later lines keep their index.
    const QStringList lines = platform::decodeLines(stored);
    QStringList result;
    for (const auto &source : sources)
        result << (source ? lines.value(*source) : QString());
    return platform::encodeLines(result, platform::encodingOf(stored));
}

// What a channel becomes; nothing for one that is no more.
std::optional<int> numberFrom(int channel, const Sources &sources)
{
    const auto found = std::ranges::find(sources, std::optional(channel));
    return found == sources.end() ? std::nullopt : std::optional(int(found - sources.begin()));
}

// Each section is a balancer that may name its channel. A balancer whose channel is no more stays
// in the file with -1, and one without the key is left alone.
QByteArray renumberedBalancers(const QByteArray &stored, const Sources &sources)
{
    constexpr QStringView key = u"Chan";
    constexpr int none = -1;
    auto ini = platform::IniFile::fromBytes(stored);
    for (const QString &balancer : ini.sections()) {
        if (const int channel = ini.readInt(balancer, key, none); channel != none)
            ini.writeInt(balancer, key, numberFrom(channel, sources).value_or(none));
    }
    return ini.toBytes();
}

// Pairs of a channel and one of its auxiliary inputs, in the order of the channels.
QByteArray renumberedInputs(const QByteArray &stored, const Sources &sources)
{
    using Entry = std::array<quint16, 2>;
    // Going through the new channels outside and the stored pairs inside gives the order of the
    // new numbers. If two channels change places, the pairs (0, 5) and (1, 7) become (0, 7) and
    // (1, 5). Pairs of channels that are no more are never picked up.
    QByteArray bytes;
    for (quint16 channel = 0; const auto &source : sources) {
        // A new channel has no source and gets no pairs. An incomplete pair at the end of the file
        // is left out.
        for (qsizetype at = 0; source && at + qsizetype(sizeof(Entry)) <= stored.size();
             at += sizeof(Entry)) {
            const auto entry = platform::valueAt<Entry>(stored, at);
            if (entry[0] == *source)
                bytes.append(platform::bytesOf(Entry{channel, entry[1]}));
        }
        ++channel;
    }
    return bytes;
}

// Lines of an analyzer, its multiplexer's channel and the tester's channel from 1, or 0. Older ones only have
// the last, in quotes or without.
QByteArray renumberedAnalyzers(const QByteArray &stored, const Sources &sources)
{
    QByteArrayList lines = stored.split('\n');
    for (QByteArray &line : lines) {
        QByteArrayList fields = line.split('\t');
        bool isNumber = false;
        // Only the last field is read, which suits both kinds of line. The number becomes one from
        // 0 here, so that a 0 in the file turns into -1.
        const int channel = fields.last().replace('"', "").trimmed().toInt(&isNumber) - 1;
        // Lines without a channel, and those that hold no number, stay as they are, quotes
        // included.
        if (!isNumber || channel < 0)
            continue;
        // A channel that is no more gives -1 + 1, the 0 that stands for none. Trimming took the
        // carriage return away with the spaces, so it is added again for files that have it.
        fields.last() = QByteArray::number(numberFrom(channel, sources).value_or(-1) + 1)
                        + (line.endsWith('\r') ? "\r" : "");
        line = fields.join('\t');
    }
    return lines.join('\n');
}

// Sorted anew, as their readers expect it. Lines of channels that are no more go with them.
QByteArray renumberedVerifications(const QByteArray &stored, const Sources &sources)
{
    struct Line {
        bool isOld = false; // of a verification before the calibration, which all come first
        int channel = 0;
        QByteArray text;
    };
    std::vector<Line> lines;
    QByteArrayList texts = stored.split('\n');
    // split gives at least one element even for an empty file, so there is a first line to take.
    const QByteArray titles = texts.takeFirst();
    for (const QByteArray &text : texts) {
        // The channel stands between the first two tabs. If either is absent, the length comes out
        // negative and is raised to 0, and the empty text is no number. Such lines, the blank one
        // at the end among them, are dropped before the second tab's index is used.
        const qsizetype first = text.indexOf('\t'), second = text.indexOf('\t', first + 1);
        bool isNumber = false;
        const int channel =
            text.sliced(first + 1, std::max<qsizetype>(second - first - 1, 0)).toInt(&isNumber) - 1;
        const auto found = numberFrom(channel, sources);
        if (!isNumber || !found)
            continue;
        // Only the number between the tabs is exchanged. A carriage return at the end of the line
        // is part of the text after the second tab and stays.
        lines.push_back(
            {!text.startsWith("Post"), *found,
             text.first(first + 1) + QByteArray::number(*found + 1) + text.sliced(second) + '\n'});
    }
    // False sorts before true, so the old lines come first, and the channels ascend within each
    // half. Post 1, Pre 2, Pre 1 become Pre 1, Pre 2, Post 1. The sort is stable, so several lines
    // of one channel keep their order.
    std::ranges::stable_sort(lines, {},
                             [](const Line &line) { return std::pair(!line.isOld, line.channel); });
    QByteArray content = titles + '\n';
    for (const Line &line : lines)
        content += line.text;
    return content;
}

struct NumberedFile {
    const char *name;
    // Gets the stored content and gives the new one. It writes nothing itself.
    QByteArray (*renumbered)(const QByteArray &, const Sources &);
};
// Files with a form of their own, most of which name channels in their content. One that isn't
// listed here or among the foreign files would keep its old numbers when channels move.
constexpr NumberedFile numberedFiles[] = {{"AuxAssignment.dat", renumberedInputs},
                                          {"FRAAssign.cfg", renumberedAnalyzers},
                                          {"EDAAssign.cfg", arrangedLines},
                                          {"CellBalance.ini", renumberedBalancers},
                                          {"UserFunctions.cfg", arrangedLines},
                                          {"Current Verify Log.txt", renumberedVerifications},
                                          {"Voltage Verify Log.txt", renumberedVerifications},
                                          {"Verified Constants.txt", renumberedVerifications}};

// Two channels with the same text have the same ratings.
QString ratingsOf(const Tester &tester, int channel)
{
    // A charge current of 10, a discharge current of 20 and voltages from 0 to 5 give 10/20 A and
    // 5 V. The lower voltage is shown only if it isn't 0. Differences beyond the fourth decimal
    // don't show, so they don't count either.
    const records::ChParm &parm = tester.ChParms[channel];
    const auto shown = [](float value) { return platform::shownNumber(u"0.####", value); };
    const QString amperes = shown(parm.chg.Imax), volts = shown(parm.maxV);
    return (parm.dis.Imax == parm.chg.Imax ? amperes : amperes + u'/' + shown(parm.dis.Imax)) + " A and "
           + (parm.minV == 0 ? volts : shown(parm.minV) + " to " + volts) + " V";
}

// If the places (0, 0) and (0, 1) are exchanged, MoveWithPlace gives the sources 1 and 0, and
// StayWithChannel gives 0 and 1. A place that no channel had, or a number beyond the present ones,
// has no source and gets defaults.
Sources sourcesOf(const Tester &tester, const Assignment &assignment, Constants constants)
{
    const Assignment before = storedAssignment(tester);
    Sources sources;
    for (int channel = 0; const ChannelPlace &place : assignment) {
        std::optional<int> source;
        const auto found = std::ranges::find(before, place);
        if (constants == Constants::MoveWithPlace && found != before.end())
            source = int(found - before.begin());
        else if (constants == Constants::StayWithChannel && channel < tester.channelCount())
            source = channel;
        sources.push_back(source);
        ++channel;
    }
    return sources;
}

// Everything that counts by channel, with System.ini.
Result<std::vector<formats::NewContent>>
arrangedFiles(const Tester &tester, const Sources &sources,
              const std::function<void(int, records::ExtParam &)> &place)
{
    const int type = tester.settings.SystemType;
    // The three tables are checked before any record is taken from them, as their new files are
    // built from what was loaded and not from the files themselves.
    for (const auto &readable :
         {tester.ChParms.checkReadable(), tester.ExtParams.checkReadable(), tester.PosData.checkReadable()}) {
        if (!readable)
            return failure(readable.error());
    }
    std::vector<formats::NewContent> files{
        {"ChData.cfg", arranged<records::ChParm>(tester.ChParms, sources, formats::defaultChannel)},
        {"Ext.cfg", arranged<records::ExtParam>(
                        tester.ExtParams, sources,
                        [&](int channel) { return formats::defaultExtension(type, channel); }, place)},
        {"Position.dat", arranged<records::PositionData>(tester.PosData, sources,
                                                         [](int) { return records::PositionData{}; })}};
    // A file that isn't there is skipped and not created.
    const auto add = [&](const QString &name, const auto &arrange) -> Result<void> {
        const QString path = tester.paths().SystemPath + u'\\' + name;
        if (platform::isMissing(path))
            return {};
        return platform::readFile(path).map([&](const QByteArray &stored) {
            files.push_back({name, arrange(stored)});
        });
    };
    // After the first failure and_then passes it on, and the remaining files aren't read.
    Result<void> added;
    for (const auto &[name, renumbered] : numberedFiles) {
        added = added.and_then(
            [&] { return add(name, [&](const QByteArray &stored) { return renumbered(stored, sources); }); });
    }
    for (const ForeignFile &file : foreignFiles) {
        added = added.and_then([&] {
            return add(file.name, [&](const QByteArray &stored) { return arranged(stored, file, sources); });
        });
    }
    // The number of channels in System.ini has to fit the length of the arranged files, so it goes
    // into the same set.
    return added.and_then([&] { return withMaxChannels(tester.paths().SystemPath, int(sources.size())); })
        .map([&](const QByteArray &ini) {
            files.push_back({"System.ini", ini});
            return files;
        });
}

// A test that stands goes on by the channel's number and place, which `assignment` may leave to other boards.
Result<void> checkMovesNoTest(const Tester &tester, const Assignment &assignment,
                              std::optional<int> changedBoard = std::nullopt)
{
    using enum records::ChannelState;
    // A channel stays if it keeps both its number and its place, and its board isn't the changed
    // one. Without a changed board that last condition always holds, since a number never equals
    // an empty optional.
    const Assignment stored = storedAssignment(tester);
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        const auto index = std::size_t(channel);
        const bool stays = stored[index].board != changedBoard && index < assignment.size()
                           && assignment[index] == stored[index];
        const bool stands = platform::isOneOf(tester.stateOf(channel), Suspended, Completed, Blocked);
        // A test is accepted only if its channel stays and its state is one of the three. One that
        // is running is refused even on a channel that keeps its place.
        if (tester.mayHoldTest(channel) && !(stays && stands))
            return failure(
                QString("Channel %1 holds a test. End it in the tester program before the number of "
                        "channels changes.")
                    .arg(tester.shownNumber(channel)));
        // Being combined matters only if the channel moves, whether or not it holds a test.
        if (tester.isCombined(channel) && !stays)
            return failure(
                QString("Channel %1 is combined. Uncombine it before the number of channels changes.")
                    .arg(tester.shownNumber(channel)));
    }
    return {};
}

} // namespace

// The index in the result is the channel's number from 0.
Assignment storedAssignment(const Tester &tester)
{
    Assignment assignment;
    for (const records::ExtParam &ext : tester.ExtParams.all())
        assignment.push_back({ext.BrdNr, ext.BrdPos});
    return assignment;
}

// Gives an index, not a count. With 16 positions on a board, an activeChan of 7 gives 7, which
// means eight channels, and one of 20 is cut to 15. Wide boards use all their positions whatever
// activeChan says.
int lastPosition(const Tester &tester, const records::BrdTypeStruct &board)
{
    const int last = tester.positionsPerBoard() - 1;
    return boards::hasWideBoards(tester.settings.SystemType) ? last : std::min<int>(board.activeChan, last);
}

int lastPosition(const Tester &tester, int board)
{
    return lastPosition(tester, tester.BrdTypes[board]);
}

// Fills the boards in turn, each up to its last position, until every channel has a place. The
// number of channels doesn't change.
Assignment defaultAssignment(const Tester &tester)
{
    Assignment assignment;
    for (int board = 0; board < tester.settings.ChanContBrd; ++board) {
        for (int position = 0; position <= lastPosition(tester, board); ++position) {
            if (int(assignment.size()) < tester.channelCount())
                assignment.push_back({board, position});
        }
    }
    // More channels than places: the rest stays where it is.
    const Assignment stored = storedAssignment(tester);
    // With 10 channels and a single board of eight places, channels 0 to 7 are placed and 8 and 9
    // keep what is stored. If all have a place, the range is empty.
    assignment.insert(assignment.end(), stored.begin() + std::ptrdiff_t(assignment.size()), stored.end());
    return assignment;
}

// Suggests an assignment in which the board has exactly the positions 0 to last, and saves
// nothing. From (0, 0), (0, 1), (1, 0), board 0 with last 2 gets (0, 2) as channel 2, and (1, 0)
// moves on to channel 3. With last 0 the place (0, 1) goes, and (1, 0) becomes channel 1.
Result<Assignment> AdjustChanAssn(const Tester &tester, const Assignment &present, int board, int last)
{
    if (last < 0 || last >= tester.positionsPerBoard())
        return failure(QString("A board of this system has no position %1.").arg(last));

    Assignment assignment;
    std::vector<bool> isTaken(std::size_t(last + 1), false);
    // The index behind the last channel kept on this board or one with a lower number. New
    // channels go in there, or at the front if there is no such channel.
    std::size_t afterBoard = 0;
    for (const ChannelPlace &place : present) {
        // Positions above last leave the assignment here, so those that follow fit into isTaken.
        if (place.board == board && place.position > last)
            continue;
        assignment.push_back(place);
        if (place.board <= board)
            afterBoard = assignment.size();
        if (place.board == board && place.position >= 0)
            isTaken[std::size_t(place.position)] = true;
    }
    for (int position = 0; position <= last; ++position) {
        if (!isTaken[std::size_t(position)]) {
            // Moves on with each insertion, so new positions ascend.
            const auto at = assignment.begin() + std::ptrdiff_t(afterBoard++);
            assignment.insert(at, {board, position});
        }
    }
    if (assignment.empty() || assignment.size() > records::channelMapSize)
        return failure(QString("A tester can't have %1 channels.").arg(assignment.size()));
    // Names the board, so that a test on it counts as moved even if its number and place stay the
    // same.
    return checkMovesNoTest(tester, assignment, board).map([&] { return assignment; });
}

// Checks each place by itself and against the others. The channels in the messages carry the
// numbers that the operator sees, which may not start at 0.
Result<void> checkAssignment(const Tester &tester, const Assignment &assignment)
{
    const Assignment stored = storedAssignment(tester);
    std::map<std::pair<int, int>, int> channels;
    for (int channel = tester.shownNumber(0); const auto &[board, position] : assignment) {
        if (board < 0 || board >= tester.settings.ChanContBrd || position < 0
            || position >= tester.positionsPerBoard())
            return failure(QString("Channel %1: the tester has no board %2 with a position %3.")
                               .arg(channel)
                               .arg(board)
                               .arg(position));
        const int index = channel - tester.shownNumber(0);
        // The index is compared with the present number of channels first, as a new channel has
        // neither a stored place nor a combination.
        if (index < tester.channelCount() && tester.isCombined(index)
            && ChannelPlace{board, position} != stored[std::size_t(index)])
            return failure(
                QString("Channel %1 is combined. Uncombine it before its place changes.").arg(channel));
        // If the place is taken, the map keeps the earlier channel, and the message can name both.
        const auto [other, isNew] = channels.try_emplace({board, position}, channel);
        if (!isNew)
            return failure(QString("Channels %1 and %2 have the same place, and their tests would drive one "
                                   "cell. Give each a place of its own.")
                               .arg(other->second)
                               .arg(channel));
        ++channel;
    }
    return {};
}

// Compares the ratings that a channel keeps with those of the channel that had its new place.
// Nothing comes back if they agree for all, and then there is nothing to ask. Channels beyond the
// present number aren't looked at.
std::optional<QString> ratingsQuestion(const Tester &tester, const Assignment &assignment)
{
    const Assignment stored = storedAssignment(tester);
    QString question;
    QStringList others;
    for (int channel = 0; channel < int(std::min(assignment.size(), stored.size())); ++channel) {
        // A channel that keeps its place finds itself and so agrees. A place that nobody had gives
        // nothing to compare.
        const auto last = std::ranges::find(stored, assignment[std::size_t(channel)]);
        if (last == stored.end())
            continue;
        const QString ratings = ratingsOf(tester, channel);
        const QString before = ratingsOf(tester, int(last - stored.begin()));
        const QString number = QString::number(tester.shownNumber(channel));
        if (ratings == before)
            continue;
        // The first channel is described in full, and later ones only add their numbers. If
        // channels 1 and 2 exchange places and their ratings differ, the text describes 1 and then
        // names 2.
        if (!question.isEmpty())
            others << number;
        else
            question = "Channel " + number + " keeps its ratings of " + ratings + ", but its new place had "
                       + before + ". If its board hasn't moved along, set its ratings and calibrate it. ";
    }
    if (question.isEmpty())
        return std::nullopt;
    if (!others.isEmpty())
        question += "The same holds for channel " + others.join(", ") + ". ";
    return question + "Save?";
}

// Takes one of two ways. If the channels keep their constants and their number, only the places in
// the extension table change. Otherwise the records of each channel are arranged anew in all
// files.
Result<void> saveAssignment(Tester &tester, const Assignment &assignment, Constants constants)
{
    // Has to come first, since the places are written as 16-bit numbers without a further check of
    // their range.
    if (const auto checked = checkAssignment(tester, assignment); !checked)
        return checked;
    const auto place = [&](int channel, records::ExtParam &ext) {
        ext.BrdNr = records::i16(assignment[std::size_t(channel)].board);
        ext.BrdPos = records::i16(assignment[std::size_t(channel)].position);
    };
    const int count = int(assignment.size());
    if (constants == Constants::StayWithChannel && count == tester.channelCount()) {
        auto exts = tester.ExtParams.all();
        for (int channel = 0; channel < count; ++channel)
            place(channel, exts[channel]);
        // The channels are mapped anew only once the table has been written, so a failure leaves
        // the old mapping.
        return tester.ExtParams.replaceAll(exts).map([&] { tester.mapChannels(); });
    }

    const auto files = arrangedFiles(tester, sourcesOf(tester, assignment, constants), place);
    if (!files)
        return failure(files.error());
    // The suggestion may have been edited.
    if (const auto checked = checkMovesNoTest(tester, assignment); !checked)
        return checked;
    const auto saved = formats::replaceTogether(tester.paths().SystemPath, *files);
    // Loads even if the replacing failed, so that the tester holds what is now on disk. The error
    // of the saving then comes back, and one of the loading only if the saving succeeded.
    const auto loaded = tester.load(Paths(tester.paths()));
    return saved ? loaded.map([](const QStringList &) {}) : saved;
}

} // namespace calibration
