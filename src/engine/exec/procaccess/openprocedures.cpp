#include "engine/exec/procaccess/openprocedures.h"

#include "engine/api/exec.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/recording/datapaths.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "formats/procedure/fixedrows.h"
#include "formats/procedure/reader.h"
#include "formats/procedure/writer.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace engine::exec {
namespace {

using formats::TReadProcFile;
using records::StepParam;

// Each number is followed by that for a handle of 0.
enum Place {
    Open = 1290,
    Close = 1300,
    Count = 1320,
    ReadNext = 1330,
    ReadRow = 1340,
    SetValue = 1350,
    JumpFile = 1360
};

constexpr int separatorEvent = 104;
constexpr qint16 yes = -1, no = 0;
constexpr auto variant = formats::ProcedureVariant::Engine;

struct OpenProcedures {
    std::map<qint32, TReadProcFile> readers;
    qint32 lastHandle = 0;
};

constinit UnitOf<OpenProcedures> procedures;

Result<qint32> handleFor(Result<TReadProcFile> reader, const QString &path)
{
    if (!reader)
        return failure(path + ": " + reader.error());
    procedures->readers.emplace(++procedures->lastHandle, std::move(*reader));
    return procedures->lastHandle;
}

// Whether `work` went well. It returns nothing or a Result<void>.
template<typename Work>
bool withReader(Place place, qint32 handle, Work work)
{
    if (handle == 0) {
        base::reportFailure(place + 1, "No procedure was opened.");
        return false;
    }
    return base::guarded(place, [&] {
        const auto found = procedures->readers.find(handle);
        if (found == procedures->readers.end())
            throw std::invalid_argument("The handle is not that of an open procedure.");
        return work(found->second);
    });
}

bool hasRow(const TReadProcFile &reader, int row)
{
    return row >= 0 && row <= std::min(reader.Count, records::maxProcedureSteps);
}

Result<TReadProcFile> lastProcedureOf(int channel, const start::DataFile &file)
{
    return file.lastSection()
        .and_then([&](const start::FileSection &section) -> Result<QByteArray> {
            const records::HeaderType &header = section.header;
            const qint32 xml = qint32(header.XMLProcPtr);
            if (qint32(header.WBProcPtr) < xml && header.XMLProcSize > 0 && xml < qint32(header.dataPtr))
                return file.read(header.XMLProcPtr, header.XMLProcSize);
            // In a header that older programs wrote, the rows have only the beginning of a long text.
            if (QByteArray copy = start::procedureCopyOf(channel); header.WBProcSteps > 0 && !copy.isEmpty())
                return copy;
            return file.read(header.WBProcPtr, header.WBProcSteps * qint64(sizeof(StepParam)));
        })
        .and_then([](const QByteArray &content) { return TReadProcFile::fromBytes(content, variant); });
}

// A field shows only the beginning of a long text, which stays whole unless that beginning was changed.
void takeIfEdited(QString &text, const records::Text8<8> &shown, const records::Text8<8> &field)
{
    if (const QString given = platform::trimmedText(field); platform::trimmedText(shown) != given)
        text = given;
}

Result<void> writeJumpFile(const TReadProcFile &reader)
{
    formats::TWriteXMLProcFile writer(start::jumpProcedurePath(), variant);
    writer.WBV1 = reader.WBV1;
    writer.WBV2 = reader.WBV2;
    writer.WBV3 = reader.WBV3;
    writer.WBV4 = reader.WBV4;
    writer.WBVer = reader.FileFormatVersion;
    writer.Description = reader.Description;
    writer.ProcArrayStr = reader.ProcArrayStr;
    return writer.WriteDeactive();
}

} // namespace

Unit &openProceduresUnit()
{
    return procedures;
}

extern "C" qint32 OpenProcFileVB(const char *const *path)
{
    return base::guarded(Open, 0, [&]() -> Result<qint32> {
        const QString name = platform::fromAnsi(base::required(path));
        return platform::fileExists(name) ? handleFor(TReadProcFile::fromFile(name, variant), name) : 0;
    });
}

extern "C" qint32 OpenLastProcInDataFileVB(qint16 channel)
{
    return base::guarded(Open, 0, [&]() -> Result<qint32> {
        const QString path = base::findActiveDataFile(channel);
        if (path.isEmpty())
            return 0;
        return handleFor(start::DataFile::ofChannel(channel).and_then(
                             [&](const start::DataFile &file) { return lastProcedureOf(channel, file); }),
                         path);
    });
}

extern "C" qint16 GetProcStepCountVB(qint32 handle)
{
    qint16 count = 0;
    withReader(Count, handle, [&](const TReadProcFile &reader) { count = qint16(reader.Count); });
    return count;
}

extern "C" qint16 ReadNext000VB(qint32 handle, StepParam *step)
{
    bool wasRead = false;
    const auto read = [&](TReadProcFile &reader) { wasRead = reader.Read000(base::required(step)); };
    if (!withReader(ReadNext, handle, read) && handle != 0)
        base::ReportSysEvent({.SysEventID = separatorEvent});
    return wasRead ? yes : no;
}

extern "C" qint16 Read000VB(qint32 handle, qint16 row, StepParam *step)
{
    bool isStep = false;
    withReader(ReadRow, handle, [&](const TReadProcFile &reader) {
        if (!hasRow(reader, row))
            return;
        base::required(step) = reader.ProcArray[row];
        isStep = !platform::trimmedText(step->SType).isEmpty();
    });
    return isStep ? yes : no;
}

extern "C" void SetStepValue000VB(qint32 handle, qint16 row, const StepParam *step)
{
    withReader(SetValue, handle, [&](TReadProcFile &reader) {
        if (!hasRow(reader, row))
            return;
        formats::StepParamStr &texts = reader.ProcArrayStr[row];
        const StepParam shown = formats::fixedRow(texts, variant);
        takeIfEdited(texts.Value, shown.Value, base::required(step).Value);
        for (std::size_t i = 0; i < texts.Limit.size(); ++i) {
            if (!platform::trim(texts.Limit[i].Mode).isEmpty())
                takeIfEdited(texts.Limit[i].Value, shown.Limit[i].Value, step->Limit[i].Value);
        }
    });
}

extern "C" qint16 MakeJumpFile000VB(qint32 handle)
{
    // Whatever goes wrong, the file of an earlier jump must not be started in this one's place.
    if (base::guarded(JumpFile, [] { return platform::removeFile(start::jumpProcedurePath()); }))
        withReader(JumpFile, handle, writeJumpFile);
    return 0;
}

extern "C" void CloseProcFileVB(qint32 handle)
{
    withReader(Close, handle, [&](const TReadProcFile &) { procedures->readers.erase(handle); });
}

} // namespace engine::exec
