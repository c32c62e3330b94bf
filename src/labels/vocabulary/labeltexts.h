#pragma once

#include "platform/time/moment.h"

#include <QStringList>

#include <optional>

// What stands on the laboratory's barcode labels: a payload and an ending that names its kind, or a command.
// The programs that scan them know them by these texts.
namespace labels {

inline constexpr QLatin1StringView trayEnding(".TRAY"), carrierEnding(".CARRIER"), channelEnding(".CHANNEL"),
    locationEnding(".TrayLoc"), operatorEnding(".Oper"), lotEnding(".LOT"), cellTypeEnding(".CELLT"),
    manufacturingCodeEnding(".CELLB"), commentEnding(".CELLC"), commandEnding(".CMD");

// What stands before the ending; nothing for a text of another kind, or with the ending twice.
std::optional<QString> payloadOf(const QString &text, QLatin1StringView ending);
// A command, or what has become of one by a slip: in other capitals, in pieces, or behind a stray letter.
bool isMeantAsCommand(const QString &text);
// As it is encoded: scanners don't take short texts, so blanks fill them up. Readers trim them.
QString filled(const QString &text);

// Trays and carriers are numbered by the moment in which their labels are printed.
qint64 serialOf(platform::DateTime moment);
QStringList serialLabels(qint64 first, int count, QLatin1StringView ending);
// A thousand of them take the numbers of nine seconds. Whoever prints again within that time gets the next
// ones.
QStringList newSerialLabels(platform::DateTime moment, int count, QLatin1StringView ending);

QStringList channelLabels(int ChannelNumberOffset, int MaxChans);
QStringList groupLabels(int MaxChans);                              // of five channels each
QStringList locationLabels(const QString &selection, int MaxTrays); // "1-4,7" or "all"
QStringList letteredLocationLabels(int MaxTrays);
QStringList commandLabels(bool ShellR290A);
// Of the pieces between semicolons, or of the lines, without their blanks.
struct TypedLabels {
    QStringList labels;
    QStringList tooShort; // pieces that get none: a label needs four characters
};
TypedLabels typedLabels(const QString &input, QChar separator, QLatin1StringView ending = {});

} // namespace labels
