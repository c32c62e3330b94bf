/*
 * Checks whether the points that the boards handed out are in the data files, once and in order.
 * For each channel the archived and the active files are read into keys of cycle, record and time,
 * and each point handed out then claims one equal key. What is lost, doubled, out of order or
 * damaged goes into the outcome. Points and files from around a kill of the program are excused,
 * and so are pauses that the reader may swallow.
 */
#include "testing/soak/audit.h"

#include "formats/datafile/readdatafile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "sample/laboratory.h"
#include "simulator/board/channel.h"
#include "testing/soak/laboratory/workload.h"

#include <QDateTime>
#include <QFileInfo>

#include <map>
#include <set>

namespace soak {
namespace {

constexpr double ticksPerSecond = 100;
constexpr double inHandSeconds = 0.5; // from a reply to its record, with a late one before it
constexpr int lastStepOfCycle = 5;

// The tests of a channel, oldest first.
QStringList filesOf(int channel)
{
    // Sorted by file name first, which mixes the tests of both folders; the folder in the key only
    // keeps files of the same name apart. Channels count from 0 but extensions from 1, so channel
    // 0 owns *.001.
    std::map<QString, QString> byName;
    for (const char *folder : {"\\Archive", "\\Active"}) {
        for (const QString &name :
             platform::findFiles(sample::sysPath + folder, QString::asprintf("*.%03d", channel + 1)))
            byName[name + folder] = sample::sysPath + folder + u'\\' + name;
    }
    QStringList paths;
    for (const auto &[name, path] : byName)
        paths << path;
    return paths;
}

bool isNearOne(const std::vector<double> &kills, double moment)
{
    return std::ranges::any_of(kills, [&](double kill) { return std::abs(moment - kill) < inHandSeconds; });
}

// The kills are on the scale of now(), the file's date is not, so its age is the bridge: a file
// changed 10 s ago, asked about at 250, dates from 240 and is excused by a kill at 240.3.
bool diedAtItsStart(const QString &path, const std::vector<double> &kills)
{
    const QFileInfo file(platform::nativePath(path));
    const double age = double(file.lastModified().msecsTo(QDateTime::currentDateTime())) / 1000;
    return file.size() == 0 && isNearOne(kills, now() - age);
}

struct Recorded {
    std::vector<PointKey> points;
    int lastStep = 0;
};

// The reader makes one point of all records of an analyzer's step, so that a pause in it may not show.
bool mayBeHidden(Work work, int endCode)
{
    return work == Work::Impedance && endCode == simulator::Paused;
}

Recorded readFiles(int channel, Work work, const std::vector<double> &kills, Outcome &outcome)
{
    Recorded recorded;
    for (const QString &path : filesOf(channel)) {
        if (diedAtItsStart(path, kills))
            continue;
        formats::TReadDataFile file(path);
        for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
            if (!mayBeHidden(work, point.EndCode)) {
                // Whole ticks can be compared for equality, which seconds as doubles can't. They
                // are rounded, not cut, because 1.15 * 100 comes out just below 115.
                recorded.points.push_back({point.CycleNumProc, qint32(point.RecNum),
                                           std::llround(point.TestTime * ticksPerSecond)});
            }
            recorded.lastStep = std::max<int>(recorded.lastStep, point.StepNum);
        }
        // The points read before the damage stay in the list, so that they don't count as lost as
        // well.
        if (file.Status() != formats::TReadDataFile::Open || file.GetNoBugs() != 0)
            outcome.damagedFiles
                << QString("%1: %2 %3").arg(path).arg(file.GetNoBugs()).arg(file.StatusNote());
    }
    return recorded;
}

QString describe(int channel, const HandedPoint &point)
{
    return QString::asprintf("channel %d, cycle %d, record %d at %.2f s with code %d, handed out at %.2f",
                             channel + 1, point.key.cycle, point.key.record,
                             double(point.key.ticks) / ticksPerSecond, point.endCode, point.at);
}

// The files also hold points of the tester's own, such as those of a wait or a spectrum.
void compare(int channel, const std::vector<HandedPoint> &handed, const std::vector<PointKey> &recorded,
             const std::vector<double> &kills, Outcome &outcome)
{
    // A multimap, since a key may be in the files several times; the index keeps its place in
    // them.
    std::multimap<PointKey, std::size_t> unclaimed;
    for (std::size_t index = 0; index < recorded.size(); ++index)
        unclaimed.emplace(recorded[index], index);

    std::size_t lastIndex = 0;
    for (const HandedPoint &point : handed) {
        const auto found = unclaimed.lower_bound(point.key);
        // A point that isn't whole may be missing without complaint, but it still claims its
        // record, or that would look doubled below.
        outcome.pointsHandedOut += point.isWhole;
        if (found != unclaimed.end() && found->first == point.key) {
            outcome.pointsInFiles += point.isWhole;
            // With the indices 4, 7 and 5 the third point is reported, as 7 is behind 5, and the
            // next one is then held against 5. This has to read the entry before it is erased.
            if (std::exchange(lastIndex, found->second) > found->second)
                outcome.pointsOutOfOrder << describe(channel, point);
            unclaimed.erase(found);
        } else if (point.isWhole && isNearOne(kills, point.at)) {
            ++outcome.pointsDiedWithProgram;
        } else if (point.isWhole) {
            outcome.lostPoints << describe(channel, point);
        }
    }
    // Only after every point has claimed its record: a key that is still here was in the files
    // more often than it was handed out. The erase takes all its copies, so it is reported once.
    for (const HandedPoint &point : handed) {
        // A spectrum's records are copies of the point with which its step began.
        if (unclaimed.erase(point.key) && point.endCode != simulator::Paused)
            outcome.doubledPoints << describe(channel, point);
    }
}

} // namespace

void auditFiles(const Plan &plan, const std::vector<BoardLedger> &ledgers, const std::vector<double> &kills,
                Outcome &outcome)
{
    std::set<Work> done;
    for (int channel = 0; channel < plan.channels; ++channel) {
        const Work work = workOf(channel, plan);
        const Recorded recorded = readFiles(channel, work, kills, outcome);
        // A copy, because the filter must not touch the ledger. Channels are numbered through all
        // boards: the quotient is the board, the remainder the position on it. The filter is the
        // one that readFiles() applies, or hidden pauses would count as lost.
        std::vector<HandedPoint> handed =
            ledgers[channel / BoardLedger::positions].points[channel % BoardLedger::positions];
        std::erase_if(handed, [work](const HandedPoint &point) { return mayBeHidden(work, point.endCode); });
        compare(channel, handed, recorded.points, kills, outcome);
        // One channel that got this far is enough for its kind of work.
        if (recorded.lastStep >= lastStepOfCycle)
            done.insert(work);
    }
    // In a short run the mishaps may keep the only channel of a kind from its work.
    for (const Work work : allWork) {
        if (plan.isLong() && !done.contains(work))
            outcome.neverCameAbout << procedureOf(work);
    }
}

} // namespace soak
