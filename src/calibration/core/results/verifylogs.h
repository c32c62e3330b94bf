#pragma once

#include "calibration/core/results/verifydata.h"

#include <future>
#include <set>

// "Current Verify Log.txt" and "Voltage Verify Log.txt": all verifications, and the only place that keeps
// them. Other programs read them too. Their lines have no room for the constants that were verified, which
// "Verified Constants.txt" has.
namespace calibration {

enum class VerifyLog { Current, Voltage };

QByteArray verifyLogOf(const VerifyData &data, VerifyLog log);
// Adds what the lines hold. A damaged line costs its point, which then doesn't pass, and is counted.
int readVerifyLog(const QStringList &lines, VerifyLog log, int channelCount, VerifyData &data);

class VerifyLogs
{
public:
    explicit VerifyLogs(const Tester &tester) : m_tester(tester) {}
    ~VerifyLogs();

    // With what the operator should know of damaged logs, of which a copy is kept.
    QStringList load(VerifyData &data);

    // Replaces the log in one step, on a thread of its own. Of several that wait only the last is written.
    // A log that could be neither read nor copied stays as it is.
    void write(const VerifyData &data, VerifyLog log);
    bool isIdle() const;
    void waitUntilIdle() const;
    // What couldn't be written since the last call.
    Result<void> takeOutcome();

private:
    struct Writer;

    const Tester &m_tester;
    std::set<VerifyLog> m_kept; // must not be replaced
    std::shared_ptr<Writer> m_writer;
    std::future<void> m_writing;
};

// Copies the logs, also that of the auxiliary inputs, when the last calibration is a month old.
void BackupOldVerifyLogs(const Tester &tester, const VerifyData &data);

} // namespace calibration
