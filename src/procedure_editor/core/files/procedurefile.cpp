/*
 * Turns the bytes of a procedure file into the editor's steps, and the steps into a writer.
 * Opening parses the bytes, checks that they look like a procedure, makes a row of each record and
 * a step of each row, and then strips the repeated safety ends. Saving makes a row of each step
 * and appends those repeats again. For binary files, the step count, file names and notes are
 * worked out from the raw records, partly by the revision named in record 0.
 */
#include "procedure_editor/core/files/procedurefile.h"

#include "formats/procedure/xmltext.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/files/safetyends.h"
#include "procedure_editor/core/files/steprows.h"
#include "procedure_editor/core/vocabulary/names.h"

using formats::TReadProcFile;
using platform::fieldText;
using platform::trimmedText;

namespace editor {
namespace {

// Each editor has written a word of its own before it.
bool hasRevision(const TReadProcFile &file, const QString &revision)
{
    const records::StepParam &header = file.ProcArray[0];
    const QString text = fieldText(header.SType) + fieldText(header.Mode) + fieldText(header.Value);
    // The fields are joined first, so a revision that runs over the edge of one is still found.
    // The leading blank keeps "12.0.0" from passing as "2.0.0".
    return text.contains(u' ' + revision);
}

bool isFromFirstEditor(const TReadProcFile &file)
{
    return !hasRevision(file, "2.0.0") && !hasRevision(file, "2.0.1") && !hasRevision(file, "2.0.2");
}

// A long name runs on through the limits and into the note.
QString FileNameFromStepParam(const records::StepParam &record)
{
    QString name = fieldText(record.Value);
    for (const records::LimitParam &limit : std::span(record.Limit).subspan(1))
        name += fieldText(limit.Mode) + fieldText(limit.Value);
    name = platform::trim(name);
    // Only a name that reaches the last limit can go on into the note. If that limit's value is
    // blank, the name ended earlier and the listing is not part of it.
    return trimmedText(record.Limit.back().Value).isEmpty() ? name : name + trimmedText(record.Listing);
}

// Rows of other formats are returned as parsed. In a binary file the last possible record has none
// behind it to hold its note, so its note becomes empty.
formats::StepParamStr rowOf(const TReadProcFile &file, int number)
{
    formats::StepParamStr row = file.ProcArrayStr[number];
    if (!file.IsWB000Format)
        return row;
    if ((fraSteps | StepKind::SubRoutine | StepKind::ZodeZaro).contains(StepTypeFromCode(row.SType)))
        row.Value = FileNameFromStepParam(file.ProcArray[number]);
    // All other versions put a step's note into the next record.
    if (!hasRevision(file, "2.0.1"))
        row.Listing =
            number < records::maxProcedureSteps ? trimmedText(file.ProcArray[number + 1].Listing) : QString();
    return row;
}

// A binary file may go on with records that are no steps.
int stepCountOf(const TReadProcFile &file)
{
    int count = 0;
    // Looks one record ahead, as record 0 is the header: with types in records 1 to 3 and a blank
    // one in record 4, the count is 3.
    while (count < file.stepCount()
           && !(file.IsWB000Format && trimmedText(file.ProcArray[count + 1].SType).isEmpty()))
        ++count;
    return count;
}

// Any file of the right size reads as a binary one.
bool isProcedure(const TReadProcFile &file)
{
    // One known step type among the counted records is enough. A binary file without any is turned
    // down, even if its size fits.
    return !file.IsWB000Format
           || std::ranges::any_of(
               std::span(file.ProcArrayStr).subspan(1, size_t(stepCountOf(file))),
               [](const auto &row) { return StepTypeFromCode(row.SType) != StepKind::None; });
}

} // namespace

Result<OpenedProcedure> openProcedure(const QString &path)
{
    return platform::readFile(path).and_then([&](const QByteArray &content) {
        const bool isCutOff =
            formats::isXmlProcedure(content, "<treviktestprocedure>") && !formats::isXmlProcedure(content);
        const Result<TReadProcFile> file = isCutOff
                                               ? failure("The procedure is cut off. Restore it from a copy.")
                                               : TReadProcFile::fromBytes(content);
        // procedureFrom knows neither path nor bytes, so they are added here. Errors of parsing
        // and converting get the path in front; one from readFile passes through unchanged.
        return file.and_then(procedureFrom)
            .map([&](OpenedProcedure opened) {
                opened.procedure.FileName = path;
                opened.procedure.PrevFile = content;
                return opened;
            })
            .map_error(
                [&](const QString &reason) { return QString("Cannot open \"%1\". %2").arg(path, reason); });
    });
}

Result<OpenedProcedure> procedureFrom(const TReadProcFile &file)
{
    if (!isProcedure(file))
        return failure("The file is no test procedure, or it is damaged.");
    OpenedProcedure opened;
    Procedure &procedure = opened.procedure;
    procedure.IsWB000Format = file.IsWB000Format;
    procedure.Description = platform::trim(file.Read000Desc());
    const int count = stepCountOf(file);
    for (int number = 1; number <= count; ++number) {
        // Record 1 becomes StepInfo[0]. The number handed on still counts from 1, for the messages
        // and the gotos.
        const TStepInfo &step = procedure.StepInfo[number - 1] =
            stepFromRow(rowOf(file, number), number, opened.unknownCodes);
        opened.hasOldPulses |= pulseSteps.contains(step.StepType) && isFromFirstEditor(file);
    }
    // Finding the copies takes step 1 and the neighbours of each step, so it has to wait until the
    // loop has read them all.
    RemoveChanSafetyEnds(procedure);
    procedure.UpdatePrevStepInfo();
    return opened;
}

formats::TWriteXMLProcFile writerFor(const Procedure &procedure, const QString &FileName)
{
    constexpr int formatVersion = 11;
    formats::TWriteXMLProcFile writer(FileName);
    writer.WBVer = formatVersion;
    writer.Description = platform::trim(procedure.Description);
    const int last = ProcedureSteps(procedure.StepInfo);
    // `last` is an index and not a count, hence the <=. Step 0 goes into row 1, and row 0 is not
    // filled here.
    for (int index = 0; index <= last; ++index) {
        formats::StepParamStr &row = writer.ProcArrayStr[index + 1] = rowFromStep(procedure.StepInfo[index]);
        appendSafetyEnds(procedure.StepInfo, index, row);
    }
    return writer;
}

} // namespace editor
