#pragma once

#include <QByteArray>

#include <map>
#include <optional>

namespace simulator {

// The files of the FRA controller.
class FraFileService
{
public:
    struct File {
        QByteArray content;
        quint32 seconds = 0; // since 1970, by a clock without time zone
        bool isExecutable = false;
    };

    // The data of the answer, which is empty for a refusal. Nothing for an unknown request.
    std::optional<QByteArray> serve(quint16 subType, const QByteArray &data);

    std::map<QByteArray, File> files;
    QByteArray calibrationFile;
    bool isWritable = true;
    int lostBlocks = 0; // these are acknowledged but not stored

private:
    QByteArray info(const QByteArray &name);
    QByteArray transfer(const QByteArray &data);
    bool setTime(const QByteArray &data);
    bool rename(const QByteArray &from, const QByteArray &to);
    File *find(const QByteArray &name);

    QByteArray m_arriving;
    quint16 m_nextBlock = 0;
};

} // namespace simulator
