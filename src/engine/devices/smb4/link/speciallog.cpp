#include "engine/devices/smb4/link/speciallog.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace engine::devices::smb4 {

SpecialLog::SpecialLog(const QString &fileName)
    : m_path(base::shared().paths.TrevikPath + "\\ZRs_Special_Log\\" + fileName)
{}

void SpecialLog::write(const QString &text, bool onNewLine) const
{
    const QString entry = (onNewLine ? "\r\n" : "") + platform::dateTimeText(platform::now()) + text;
    std::ignore = platform::makeFolders(platform::folderOf(m_path)).and_then([&] {
        return platform::appendToFile(m_path, platform::toAnsi(entry));
    });
}

} // namespace engine::devices::smb4
