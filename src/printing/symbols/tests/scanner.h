#pragma once

#include "platform/paths.h"
#include "testing/support.h"

#include <QImage>
#include <QProcess>

// Decoders that share nothing with our encoders.
namespace scanner {

inline QByteArray run(const QString &program, const QStringList &options, const QImage &picture)
{
    const QString path = platform::homeFolder() + "/symbol.png";
    EXPECT_TRUE(picture.save(path));
    QProcess process;
    process.start(program, options + QStringList(path));
    EXPECT_TRUE(process.waitForFinished(60'000)) << program.toStdString();
    return process.readAllStandardOutput();
}

inline QByteArray zxing(const QImage &picture, const QStringList &options = {})
{
    return run("ZXingReader", options + QStringList("-bytes"), picture);
}

inline QByteArray zbar(const QImage &picture, const QStringList &options = {})
{
    return run("zbarimg", options + QStringList{"--raw", "--quiet", "--nodbus"}, picture).trimmed();
}

} // namespace scanner
