/*
 * Reads a procedure's steps into a StepTable through the engine's file calls, and has the engine
 * write the jump file with the edited values. Both ways go through withProcedure, which opens a
 * handle, lends it to the work and closes it again.
 */
#include "frontend/start/advanced/procedurefile.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace frontend::start {
namespace {

constexpr int lastEditableStep = 127;

void withProcedure(const ProcedureSource &source, const std::function<void(qint32 handle)> &work)
{
    const QByteArray name = platform::toAnsi(source.path);
    // Points into `name`, which must therefore outlive the call that opens the file.
    const char *const characters = name.constData();
    // The data file of the running channel comes first; the path is tried only if that gives no
    // handle. With neither, the work isn't called, so callers see an empty table or no jump file.
    qint32 handle = source.running ? dll::OpenLastProcInDataFileVB(qint16(*source.running)) : 0;
    if (!handle && platform::fileExists(source.path))
        handle = dll::OpenProcFileVB(&characters);
    if (handle) {
        work(handle);
        dll::CloseProcFileVB(handle);
    }
}

} // namespace

StepTable readStepTable(const ProcedureSource &source)
{
    std::vector<records::StepParam> records;
    withProcedure(source, [&](qint32 handle) {
        for (records::StepParam record{}; dll::ReadNext000VB(handle, &record);)
            records.push_back(record);
    });
    return StepTable(std::move(records));
}

Result<void> writeJumpFile(const ProcedureSource &source, const StepTable &table)
{
    const QString jumpFile = systemFile(u"Active\\TestPro\\JumpStart.9999");
    // The old file goes first, so that one found afterwards must come from this call.
    return platform::removeFile(jumpFile).and_then([&]() -> Result<void> {
        withProcedure(source, [&](qint32 handle) {
            for (const int step : table.editedSteps()) {
                if (step <= lastEditableStep)
                    dll::SetStepValue000VB(handle, qint16(step), &table.record(step));
            }
            dll::MakeJumpFile000VB(handle);
        });
        if (!platform::fileExists(jumpFile))
            return failure(QString(R"(The procedure "%1" could not be read, or "%2" not be written. )"
                                   "The test goes on as it was.")
                               .arg(source.path, jumpFile));
        return {};
    });
}

} // namespace frontend::start
