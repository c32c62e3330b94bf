#pragma once

#include <QColor>
#include <QString>

// What a position's module says that it is doing, from the second generation on.
namespace engine::devices::smb {

inline constexpr QColor lime(0, 255, 0), red(255, 0, 0), yellow(255, 255, 0);
inline constexpr int programmingSteps = 36;

struct ClientState {
    enum Versions { None, Loader, Both };

    quint8 state;
    const char *text, *textWithCode;
    Versions shownVersions;
    QColor ground;
};

// Null for a state that no module has.
const ClientState *clientStateOf(quint8 state);
QString versionsHint(const QString &loader, const QString &application);

} // namespace engine::devices::smb
