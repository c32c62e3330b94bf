#include "frontend/start/advanced/procedurefile.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace frontend::start {
namespace {

constexpr int lastEditableStep = 127;

void withProcedure(const QString &path, const std::function<void(qint32 handle)> &work)
{
    const QByteArray name = platform::toAnsi(path);
    const char *const characters = name.constData();
    if (const qint32 handle = platform::fileExists(path) ? dll::OpenProcFileVB(&characters) : 0) {
        work(handle);
        dll::CloseProcFileVB(handle);
    }
}

} // namespace

StepTable readStepTable(const QString &path)
{
    std::vector<records::StepParam> records;
    withProcedure(path, [&](qint32 handle) {
        for (records::StepParam record{}; dll::ReadNext000VB(handle, &record);)
            records.push_back(record);
    });
    return StepTable(std::move(records));
}

Result<void> writeJumpFile(const QString &path, const StepTable &table)
{
    const QString jumpFile = systemFile(u"Active\\TestPro\\JumpStart.9999");
    return platform::removeFile(jumpFile).and_then([&]() -> Result<void> {
        withProcedure(path, [&](qint32 handle) {
            for (const int step : table.editedSteps()) {
                if (step <= lastEditableStep)
                    dll::SetStepValue000VB(handle, qint16(step), &table.record(step));
            }
            dll::MakeJumpFile000VB(handle);
        });
        if (!platform::fileExists(jumpFile))
            return failure(QString(R"(The procedure "%1" could not be read, or "%2" not be written. )"
                                   "The test goes on as it was.")
                               .arg(path, jumpFile));
        return {};
    });
}

} // namespace frontend::start
