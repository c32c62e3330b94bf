#include "formats/datafile/readdatafile.h"
#include "platform/texts/numbers.h"
#include "sample/laboratory.h"
#include "testing/soak/diary.h"
#include "testing/soak/programs/desktop.h"
#include "utilities/sysevents/core/eventlog.h"

namespace soak {
namespace {

constexpr int attempts = 6; // a message may stand before the viewer, or it is still reading

qint64 newestRecordIn(const QString &path)
{
    formats::TReadDataFile file(path);
    qint64 newest = -1;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
        newest = point.RecNum;
    return newest;
}

} // namespace

// A key that is left pressed can't be pressed again, so a hand is only ended when it waits in vain: a window
// with a dialog before it never becomes active.
void Desktop::finishMove()
{
    constexpr int patienceMs = 5000;
    m_hand.waitForFinished(m_patience * patienceMs);
    endChild(m_hand);
}

void Desktop::pressNow(const QString &window, const QStringList &keys)
{
    press(window, keys);
    finishMove();
}

QString Desktop::clipboard()
{
    QProcess clip;
    clip.setProcessEnvironment(m_environment);
    startChild(clip, "xclip", {"-out", "-selection", "clipboard"});
    clip.waitForFinished();
    return QString::fromUtf8(clip.readAllStandardOutput());
}

bool Desktop::showsNewestEvent()
{
    const auto log = sysevents::EventLog::read(sample::sysPath + "\\SysEvent.log");
    if (!log)
        return false;
    pressNow("^System events$", {"F5", "alt+c"});
    return clipboard().contains(platform::formatFixed(log->LastEvent(), 7));
}

// The table behind the time chart has a line for each record. The cycle chart may have come to the front: a
// Ctrl+Tab goes there when the charts' window appears while it is being pressed for another.
bool Desktop::showsNewestPoint()
{
    const qint64 newest = newestRecordIn(m_followedFile);
    pressNow("^KVEL client", {"alt+w", "Up", "Up", "Return", "F5"}); // the last but one of the windows
    pause(0.5 * m_patience);
    pressNow("^KVEL client", {"alt+o", "a", "a", "Return"}); // the second item with an A
    pause(0.5 * m_patience);
    pressNow("^Data scope: ", {"alt+e", "c"});
    const QString table = clipboard();
    pressNow("^Data scope: ", {"Escape"});
    return newest >= 0 && table.startsWith("Rec\t")
           && table.trimmed().section(u'\n', -1).section(u'\t', 0, 0).toLongLong() >= newest;
}

QStringList Desktop::findOutdatedViewers()
{
    const auto eventually = [this](bool (Desktop::*isFresh)()) {
        for (m_patience = 1; m_patience <= attempts; ++m_patience) {
            if ((this->*isFresh)())
                return true;
            closeWhatIsOpen();
            m_hand.waitForFinished();
        }
        return false;
    };
    finishMove();
    QStringList outdated;
    if (programs.idOf(Program::EventViewer) != 0 && !eventually(&Desktop::showsNewestEvent))
        outdated << QString("the newest event at %1 s").arg(now());
    if (programs.idOf(Program::Charts) != 0 && !eventually(&Desktop::showsNewestPoint))
        outdated << QString("the newest data point at %1 s").arg(now());
    return outdated;
}

} // namespace soak
