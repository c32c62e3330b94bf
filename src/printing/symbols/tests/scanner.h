#pragma once

#include "platform/files/paths.h"
#include "testing/support.h"

#include <QImage>
#include <QProcess>

// Decoders that share nothing with our encoders.
namespace scanner {

inline QByteArray run(const QString &program, const QStringList &options, const QList<QImage> &pictures)
{
    QStringList arguments = options;
    for (const QImage &picture : pictures) {
        arguments << platform::homeFolder() + QString("/symbol%1.png").arg(arguments.size());
        EXPECT_TRUE(picture.save(arguments.last()));
    }
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(60'000)) << program.toStdString();
    return process.readAllStandardOutput();
}

// What the pictures say, one after the other.
inline QByteArray zxing(const QList<QImage> &pictures, const QStringList &options = {})
{
    return run("ZXingReader", options + QStringList("-bytes"), pictures);
}

inline QByteArray zxing(const QImage &picture, const QStringList &options = {})
{
    return zxing(QList{picture}, options);
}

// A line for each.
inline QByteArray zbar(const QList<QImage> &pictures, const QStringList &options = {})
{
    return run("zbarimg", options + QStringList{"--raw", "--quiet", "--nodbus"}, pictures).trimmed();
}

inline QByteArray zbar(const QImage &picture, const QStringList &options = {})
{
    return zbar(QList{picture}, options);
}

} // namespace scanner
