#pragma once

#include <QMap>
#include <QProcess>
#include <QTemporaryDir>

namespace test {

// A real spooler that listens only on a socket of its own. Its queue "Office" is stopped and so keeps its
// jobs; it has Letter paper and can't print on the outer quarter inch. "Closed" has A4 and refuses every job.
class PrivateSpooler
{
public:
    PrivateSpooler();
    ~PrivateSpooler() { stop(); }

    void stop();
    void setSilent(bool silent); // it still takes connections
    // As the computer does for a job on a printer that it has found in the network.
    void makeTemporaryQueue(const QByteArray &name);
    QMap<QString, QString> attributesOf(int job) const; // empty when there is no such job
    QString documentOf(int job) const;                  // its path

private:
    QTemporaryDir m_folder;
    QProcess m_daemon;
};

} // namespace test
