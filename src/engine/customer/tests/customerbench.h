#pragma once

#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"
#include "widgets/views/tilegrid.h"

#include <QFile>

namespace test {

inline Step noted(Step step, const char *note)
{
    step.Listing = note;
    return step;
}

inline Step lasting(Step step, const char *time, const char *next)
{
    return step.end("StepTime", " = ", time, next);
}

inline QString tileText(const QWidget &window, const QString &grid, int index)
{
    QStringList lines;
    for (const widgets::TileLine &line : child<widgets::TileGrid>(window, grid).tile(index).lines)
        lines << line.text;
    return lines.join(u'|');
}

inline QWidget &windowOnceOpen(const QString &name)
{
    if (!eventually([&] { return openWindow(name); }))
        throw std::runtime_error((name + " did not open").toStdString());
    return *openWindow(name);
}

inline void putScript(const QString &path, const QByteArray &commands)
{
    QFile::setPermissions(platform::nativePath(putFile(path, "#!/bin/sh\n" + commands + "\n")),
                          QFile::ReadOwner | QFile::ExeOwner);
}

inline std::string lastMessage(const Bench &bench)
{
    return bench.user.seen().isEmpty() ? "" : bench.user.seen().last().toStdString();
}

} // namespace test
