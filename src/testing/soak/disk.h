#pragma once

#include <QString>

namespace soak {

// A small file system of its own below a folder, for this process and those that it starts.
class Disk
{
public:
    explicit Disk(const QString &folder);
    ~Disk();
    Q_DISABLE_COPY_MOVE(Disk)

    void fillUpTo(qint64 freeBytes);
    void makeRoom();

private:
    bool resize(qint64 bytes);

    QByteArray m_folder;
};

} // namespace soak
