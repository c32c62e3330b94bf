/*
 * Reads a procedure from a channel's data file in two forms, the binary StepParam rows and the
 * text rows that TReadProcFile makes. LoadProcFromActiveFile finds the header through the
 * channel's position and hands it to readProcRows, which checks the header's pointers before it
 * follows them. The XML section, where there is one, replaces the binary rows as the source of the
 * text.
 */
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "formats/procedure/reader.h"
#include "records/dataheader.h"
#include "records/position.h"

namespace engine::base {
namespace {

using namespace records;
using platform::File;

constexpr qint64 rowSize = sizeof(StepParam);

Result<QByteArray> readSection(const File &file, FilePointer pointer, qint64 size)
{
    // Pointers count bytes from 1, so pointer 1 is offset 0.
    return file.readAt(qint64(pointer) - 1, size)
        .and_then([&](const QByteArray &bytes) -> Result<QByteArray> {
            // A read at the end of the file can return fewer bytes than asked for; here that is an
            // error, so valueAt later finds whole records.
            if (bytes.size() == size)
                return bytes;
            return failure(QString("The data file \"%1\" ends within its section at byte %2.")
                               .arg(file.path())
                               .arg(pointer));
        });
}

bool hasLegacyRows(const HeaderType &header)
{
    // The rows must start behind the test information and before the data. The + 0 gives std::max
    // a plain int, as it takes its arguments by reference.
    return header.WBProcPtr > std::max(header.TestInfoPtr + 0, 0) && header.WBProcPtr < header.dataPtr
           && header.WBProcSteps >= 1 && header.WBProcSteps <= maxProcedureRows;
}

bool hasXml(const HeaderType &header)
{
    return hasLegacyRows(header) && header.XMLProcPtr > header.WBProcPtr && header.XMLProcPtr < header.dataPtr
           && header.XMLProcSize > 0;
}

} // namespace

Result<ProcRows> readProcRows(const File &file, const HeaderType &header)
{
    const int count = std::min<int>(header.WBProcSteps, maxProcedureRows);
    ProcRows rows;
    // Starts as a success without bytes, which is what the reader gets when WBProcPtr is 0.
    Result<QByteArray> procedure;
    if (hasLegacyRows(header)) {
        procedure = readSection(file, header.WBProcPtr, count * rowSize);
        for (int row = 0; procedure && row < count; ++row)
            rows.legacy.push_back(platform::valueAt<StepParam>(*procedure, row * rowSize));
    } else if (header.WBProcPtr > 0) {
        // Unlike readSection, this accepts a short read and leaves the bytes to the reader.
        procedure = file.readAt(header.WBProcPtr - 1, count * rowSize);
    }
    if (procedure && hasXml(header))
        procedure = readSection(file, header.XMLProcPtr, header.XMLProcSize);

    return procedure
        .and_then([](const QByteArray &bytes) {
            return formats::TReadProcFile::fromBytes(bytes, formats::ProcedureVariant::Engine);
        })
        .map([&](const formats::TReadProcFile &reader) {
            // With 12 steps, the text gets 12 rows and the empty one, 13 in all.
            rows.text.assign(reader.ProcArrayStr.begin(), reader.ProcArrayStr.begin() + count);
            rows.text.emplace_back();
            return std::move(rows);
        });
}

Result<void> LoadProcFromActiveFile(int channel)
{
    const auto file = openActiveDataFile(channel);
    // An open that succeeds without a file returns before the rows are cleared; an open that fails
    // clears them first and then reports its error.
    if (file && !*file)
        return {};
    procRows(channel) = {}; // rather none than those of an earlier procedure
    if (!file)
        return failure(file.error());

    const FilePointer header = shared().positions[channel].HdrPtr;
    // A header pointer of 0 stands for the section at the start of the file, byte 1.
    return readSection(**file, header == 0 ? 1 : header, sizeof(HeaderType))
        .and_then([&](const QByteArray &bytes) {
            return readProcRows(**file, platform::valueAt<HeaderType>(bytes));
        })
        .map([&](ProcRows rows) {
            // Reached only when every read has worked; after a failure the rows stay empty. They
            // are in place before LoadPelmarData is called.
            procRows(channel) = std::move(rows);
            neighbours::dialogs().LoadPelmarData(channel);
        });
}

} // namespace engine::base
