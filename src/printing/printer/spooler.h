#pragma once

#include "platform/result.h"
#include "printing/printer/settings.h"

#include <QMap>
#include <QStringList>

// The machine's print spooler. A call may take long, so the UI thread goes on with its timers while it waits.
namespace printing::spooler {

struct Queues {
    QStringList names;
    QString preferred; // the user's default; may be empty
};
Result<Queues> queues();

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
