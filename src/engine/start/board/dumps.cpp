#include "engine/start/board/dumps.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/events.h"
#include "platform/files/files.h"

namespace engine::start {
namespace {

// By kind; the number is mostly that of the event.
constexpr std::array labels{"ALG 157", "ER  146", "IMG 147", "ALG 146", "ER  146",
                            "ALG 156", "ER  146", "IMG   8", "IMG   9"};

} // namespace

void DumpBoardTransfer(int channel, DumpKind kind, QByteArrayView sent, QByteArrayView read, int a, int b)
{
    if (!base::debugSettings().DumpDLCheck)
        return;
    const QString folder = base::systemFile(u"Dump");
    const QString name = QString("%1_%2_%3_%4.%5")
                             .arg(labels.at(int(kind) - 1))
                             .arg(a)
                             .arg(b)
                             .arg(platform::formatDateTime(u"yyyy-MM-dd-hh-mm-ss-zzz", platform::now()))
                             .arg(channel + 1, 3, 10, QChar(u'0'));
    const auto write = [&](const char *prefix, QByteArrayView bytes) {
        return bytes.isEmpty() ? Result<void>()
                               : platform::replaceFileUnsynced(folder + prefix + name, bytes);
    };
    const Result<void> written =
        platform::makeFolders(folder).and_then([&] { return write("\\DL ", sent); }).and_then([&] {
            return write("\\UL ", read);
        });
    if (!written)
        qCWarning(lcStart).noquote() << written.error();
    link::SleepSeconds(0.001f); // the next dump gets another name
}

} // namespace engine::start
