#pragma once

#include "platform/result.h"
#include "printing/printer/settings.h"

#include <QMap>
#include <QStringList>

// The machine's print spooler. The UI thread goes on with its timers while it waits, and gives up after some
// seconds without an answer.
namespace printing::spooler {

struct Queues {
    QStringList names; // without the printers that the computer has found in the network by itself
    QString preferred; // the user's default; may be empty
};
Result<Queues> queues();

// Qt's printers and dialogs ask the spooler on the UI thread. One that is away would hold that up for
// minutes, so they find none for as long as this lives.
class HiddenFromQt
{
public:
    explicit HiddenFromQt(bool isAway);
    ~HiddenFromQt();
    Q_DISABLE_COPY_MOVE(HiddenFromQt)

private:
    const bool m_isAway;
};

QPageSize defaultPaper(const QString &queue); // invalid when the queue doesn't tell
// In millimetres, with the paper upright; none when the queue doesn't tell.
QMarginsF unprintableBorder(const QString &queue, const QPageSize &paper);

using Options = QMap<QString, QString>;

struct Job {
    QString queue;
    QString title;
    PrinterSettings settings;
    Options options; // further choices of the print dialog, such as two-sided printing
    QByteArray pdf;
};
Result<void> submit(const Job &job);

} // namespace printing::spooler
