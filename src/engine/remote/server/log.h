#pragma once

#include "engine/base/unit.h"
#include "engine/remote/users/sessions.h"

// TvkNetLog.txt: every request and reply, for two hours after it was switched on.
namespace engine::remote {

Unit &logUnit();

inline constexpr qsizetype mostLoggedBytes = 1024; // of a message

void setLogging(bool on);
bool isLogging();

struct LoggedMessage {
    const Client &client;
    std::optional<int> serverPort; // of a reply
    qsizetype length = 0;
    qint64 receiveMs = 0, processMs = 0;
    QByteArray data;
};

void LogRemoteMessage(const LoggedMessage &message);
// What can't be written is dropped.
void flushLog();

// The first bytes of a text, with "#10" for a line feed and the like.
QByteArray printableForLog(const QByteArray &text);

} // namespace engine::remote
