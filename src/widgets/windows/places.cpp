/*
 * Collects the folders that a file dialog offers at its side. Each drive is looked at on its own
 * thread, since a dead network drive can block for long, while an event loop runs here until all
 * have answered or a second has passed. A late drive is left out and remembered, and is looked at
 * again only after its old look has ended.
 */
#include "widgets/windows/places.h"

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/messages.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QEventLoop>
#include <QHash>
#include <QTimer>

#include <future>

namespace widgets {
namespace {

using namespace std::chrono_literals;
using Answer = std::shared_future<bool>;

constexpr std::chrono::milliseconds patience = 1s, betweenLooks = 1ms;

bool isReady(const Answer &answer)
{
    return answer.wait_for(0s) == std::future_status::ready;
}

// On a thread of its own, which may never come back.
Answer askWhetherThere(const QString &folder)
{
    // A packaged task, because the future of std::async would wait for the thread when it is
    // destroyed. The folder is copied, as the thread may outlive the caller's string.
    std::packaged_task<bool()> look([folder] { return QFileInfo(folder).isDir(); });
    Answer answer = look.get_future().share();
    std::thread(std::move(look)).detach();
    return answer;
}

void waitFor(const QList<Answer> &answers)
{
    const QDeadlineTimer deadline(patience);
    QEventLoop loop;
    QTimer timer;
    timer.callOnTimeout([&] {
        // Without drives this holds at the first tick.
        if (deadline.hasExpired() || std::ranges::all_of(answers, isReady))
            loop.quit();
    });
    timer.start(betweenLooks);
    platform::waitForWork(loop);
}

QStringList answeringDrives()
{
    static QHash<QString, Answer> overdue; // nobody asks or waits for these again
    // A look that has ended frees its drive, whatever it found, and the drive is asked anew below.
    overdue.removeIf([](const auto &each) { return isReady(each.value()); });
    QStringList drives = platform::driveFolders();
    drives.removeIf([](const QString &drive) { return overdue.contains(drive); });
    QList<Answer> answers;
    std::ranges::transform(drives, std::back_inserter(answers), askWhetherThere);
    waitFor(answers);

    QStringList answering;
    for (qsizetype index = 0; index < drives.size(); ++index) {
        // Of two drives, one there and one silent, the first is returned and the second goes into
        // `overdue`.
        if (!isReady(answers[index]))
            overdue[drives[index]] = answers[index];
        else if (answers[index].get())
            answering << drives[index];
    }
    return answering;
}

} // namespace

QList<QUrl> places()
{
    QDir().mkpath(platform::nativePath("C:\\")); // a fresh home has no drive yet
    QList<QUrl> urls;
    for (const QString &drive : answeringDrives())
        urls << QUrl::fromLocalFile(drive);
    if (const QString network = platform::homeFolder() + "/network"; platform::folderExists(network))
        urls << QUrl::fromLocalFile(network);
    return urls << QUrl::fromLocalFile(QDir::homePath());
}

} // namespace widgets
