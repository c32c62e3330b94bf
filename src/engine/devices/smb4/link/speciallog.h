#pragma once

#include <QString>

namespace engine::devices::smb4 {

// One of the debug logs that Debug.ini switches on. Make it on the UI thread; any thread may write.
class SpecialLog
{
public:
    explicit SpecialLog(const QString &fileName);

    // With the date and time before it. A log that can't be written is no reason to stop anything.
    void write(const QString &text, bool onNewLine = true) const;

private:
    QString m_path;
};

} // namespace engine::devices::smb4
