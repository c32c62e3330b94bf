#pragma once

#include "platform/result.h"
#include "printing/printer/settings.h"

#include <QMap>
#include <QStringList>
#include <QVariant>

#include <memory>
#include <optional>

// The machine's print spooler. The UI thread goes on with its timers while it waits, and gives up after some
// seconds without an answer.
namespace printing::spooler {

struct Queues {
    QStringList names; // without the printers that the computer has found in the network by itself
    QString preferred; // the user's default; may be empty
};
Result<Queues> queues();

struct Destinations;

// Qt's printers and dialogs ask for all printers on the UI thread, several times each. That takes a second
// whenever some are announced in the network, and minutes when the spooler is away. For as long as this lives
// they get what it has found on another thread; when the search takes too long, the spooler's own queues. The
// search may miss the printer that is chosen: it is offered all the same, or the default one would take its
// place.
class PrintersForQt
{
public:
    PrintersForQt(const std::optional<Queues> &own, const QString &chosen); // no queues: the spooler is away
    ~PrintersForQt();
    Q_DISABLE_COPY_MOVE(PrintersForQt)

private:
    std::shared_ptr<Destinations> m_found;
    QVariant m_outer; // those of a dialog below this one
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
