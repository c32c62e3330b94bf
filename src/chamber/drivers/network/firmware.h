#pragma once

#include "platform/network/udpsocket.h"

#include <functional>
#include <stop_token>

// The firmware of the chambers of type 50: the images in the program folder, and their way into a chamber.
namespace chamber::firmware {

struct Version {
    int major = -1, minor = -1; // -1: unknown
};

// Of "Trevik EV Version 3.8"; nothing where the text begins otherwise.
std::optional<Version> versionIn(const QString &text);
QString imagePath(const QString &programFolder, int major);
// -1 without an image for that major version.
int minorOfImage(const QString &programFolder, int major);

struct Download {
    quint32 address = 0;
    quint16 localPort = 0;
    QByteArray image;
    std::function<void(const QString &line)> tell;
    std::stop_token stop;
};
// By TFTP into the chamber's boot loader.
Result<void> load(const Download &download);

} // namespace chamber::firmware
