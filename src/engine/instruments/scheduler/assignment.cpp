/*
 * Converts between text files and the table that gives the test channel for a unit and mux
 * channel. The settings fix the table's size, and entries from a file that fall outside it are
 * dropped. Loading takes the first of two known files that isn't missing, and deals the channels
 * out in order when neither is there. The files count mux and test channels from 1, the table from
 * 0.
 */
#include "engine/instruments/scheduler/assignment.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace engine::instruments {
namespace {

constexpr QStringView fileName = u"FRAAssign.cfg", heading = u"FRANum\tMuxChan\tTestChan";

// Passes over what names no unit, no mux channel or no test channel.
struct Wiring {
    Assignment assignment;
    int channelCount;

    void connect(qint64 unit, qint64 mux, qint64 test)
    {
        if (unit >= 0 && unit < std::ssize(assignment) && mux >= 0 && mux < std::ssize(assignment[unit])
            && test >= 0 && test < channelCount)
            assignment[unit][mux] = int(test);
    }
};

// Quotes are dropped. Text that is no number becomes -1, which connect() refuses, also after 1 is
// taken off.
qint64 numberIn(QString text)
{
    return platform::parseInt(text.remove(u'"')).value_or(-1);
}

void readLinesOfUnits(Wiring &wiring, const QStringList &lines)
{
    // As an index the bool is 1 or 0, so a heading is skipped. Below it, 0, 3, 17 sets
    // assignment[0][2] to 16; without it, the line's position is the mux channel of unit 0.
    const bool hasHeading = lines.value(0).startsWith(heading, Qt::CaseInsensitive);
    for (int index = hasHeading; index < lines.size(); ++index) {
        const QStringList fields = lines[index].split(u'\t');
        if (hasHeading)
            wiring.connect(numberIn(fields[0]), numberIn(fields.value(1)) - 1, numberIn(fields.value(2)) - 1);
        else
            wiring.connect(0, index, numberIn(lines[index]) - 1);
    }
}

// Here the position is the test channel: a 5 in the first line sets assignment[0][4] to 0.
void readLinesOfChannels(Wiring &wiring, const QStringList &lines)
{
    for (int channel = 0; channel < lines.size(); ++channel)
        wiring.connect(0, numberIn(lines[channel]) - 1, channel);
}

} // namespace

Assignment emptyAssignment(const FraSettings &settings)
{
    Assignment assignment;
    for (const TFRASettings &unit : settings.FRASettings)
        assignment.emplace_back(unit.MUXChans, notAssigned);
    return assignment;
}

Result<Assignment> loadAssignment(const FraSettings &settings, int channelCount)
{
    Wiring wiring{emptyAssignment(settings), channelCount};
    for (const auto &source : {std::pair{fileName, &readLinesOfUnits},
                               std::pair{QStringView(u"EDAAssign.cfg"), &readLinesOfChannels}}) {
        // Only a missing file leads on to the next source; a failed read is returned as the error.
        if (const QString path = base::systemFile(source.first); !platform::isMissing(path)) {
            return platform::readLines(path).map([&](const QStringList &lines) {
                source.second(wiring, lines);
                return wiring.assignment;
            });
        }
    }
    // Counts on across the units: with two units of 4 and 6 test channels, the second gets 4, 5
    // and twice notAssigned.
    int next = 0;
    for (std::vector<int> &unit : wiring.assignment) {
        for (int &channel : unit)
            channel = next < channelCount ? next++ : notAssigned;
    }
    return wiring.assignment;
}

Result<void> SaveFRAAssignment(const Assignment &assignment)
{
    QStringList lines{heading.toString()};
    for (std::size_t unit = 0; unit < assignment.size(); ++unit) {
        // A mux channel without a test channel is written as 0, which loading passes over again.
        for (int mux = 1; const int channel : assignment[unit])
            lines << QString("%1\t%2\t%3").arg(unit).arg(mux++).arg(channel + 1);
    }
    return platform::replaceLines(base::systemFile(fileName), lines);
}

} // namespace engine::instruments
