/*
 * Builds the XML form of a procedure in memory and then replaces the target file with it. The
 * header fields come first, then the rows from 1 until one has no step type. A limit without a
 * usable name stops the build with a failure, before the file is touched. The document may be
 * built twice, the second time under a newer version number, when a reader would otherwise alter
 * its texts.
 */
#include "formats/procedure/writer.h"

#include "formats/procedure/xmltext.h"
#include "formats/xmldocument.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

using platform::trim;

namespace formats {
namespace {

using Version = std::array<quint16, 4>;

// The lowest build of 1.5.0 that isOldEditorVersion no longer accepts, so readers skip the repair.
constexpr Version firstUtf8Version = {1, 5, 0, 150};

// Stricter than XML itself, which also admits colons and many letters beyond ASCII.
bool isElementName(const QString &name)
{
    const auto starts = [](QChar c) { return (c.unicode() < 0x80 && c.isLetter()) || c == u'_'; };
    const auto continues = [&](QChar c) { return starts(c) || QStringView(u"0123456789-.").contains(c); };
    return !name.isEmpty() && starts(name.front()) && std::ranges::all_of(name, continues);
}

bool isUnused(const QString &type, const QString &value)
{
    return trim(type).isEmpty() && trim(value).isEmpty();
}

void addHeader(XmlDocument &xml, const TWriteXMLProcFile &procedure, Version version)
{
    xml.open("header");
    xml.open("ProcedureWorkbenchVersion");
    // The names run in step with the array: {1, 5, 0, 150} gives major 1, minor 5, release 0 and
    // build 150.
    for (size_t part = 0; const char *name : {"major", "minor", "release", "build"})
        xml.add(name, QString::number(version[part++]));
    xml.close();
    xml.open("FileFormatVersion");
    xml.add("WBVersion", QString::number(procedure.WBVer));
    xml.close();
    xml.open("ProcDesc");
    xml.add("desc", trim(procedure.Description));
    xml.close();
    if (procedure.VESK_ENG_MODE) {
        xml.open("SpecialMode");
        xml.add("mode", veskEngMode);
        xml.close();
    }
    xml.close();
}

Result<void> addLimits(XmlDocument &xml, const StepParamStr &step, size_t number)
{
    xml.open("Limits");
    for (const LimitParamStr &limit : step.Limit) {
        // The first slot with neither type nor value ends the list, so a limit behind a gap is not
        // written.
        if (isUnused(limit.Mode, limit.Value))
            break;
        // The type becomes the element's name, so " Power  " is written as an element "Power". A
        // value without a type can't be written and fails here.
        if (!isElementName(trim(limit.Mode))) {
            return failure(QString("The limit \"%2\" of step %1 has no valid type. Give it one or remove it.")
                               .arg(number)
                               .arg(trim(limit.Value)));
        }
        xml.add(trim(limit.Mode), limit.Value);
    }
    xml.close();
    return {};
}

void addEnds(XmlDocument &xml, const StepParamStr &step, size_t number)
{
    xml.open("Ends");
    for (const EndParamStr &end : step.Ends) {
        const bool onCanSignal = end.aiId == u"CAN" || end.aiId == u"1"; // as binary rows say it
        // An end on a CAN signal is written even if its type and value are blank; any other blank
        // one ends the list.
        if (!onCanSignal && isUnused(end.SType, end.Value))
            break;
        xml.open("EndEntry");
        xml.add("EndType", end.SType);
        xml.add("SpecialType", onCanSignal ? "CAN" : " ");
        xml.add("Oper", end.Oper);
        xml.add("Step", end.Step);
        xml.add("Value", end.Value);
        // readEnd heeds the flag in the first step only, too.
        if (number == 1 && end.ChanSafetyEnd)
            xml.add("ChanSafetyEnd", "True");
        xml.close();
    }
    xml.close();
}

void addReports(XmlDocument &xml, const StepParamStr &step)
{
    xml.open("Reports");
    for (const ReportParamStr &report : step.Report) {
        if (isUnused(report.SType, report.Value))
            break;
        xml.open("ReportEntry");
        // A missing element reads back as an empty text, so leaving it out loses nothing.
        if (!report.SType.isEmpty())
            xml.add("ReportType", report.SType);
        xml.add("Value", report.Value);
        xml.close();
    }
    xml.close();
}

Result<void> addStep(XmlDocument &xml, const StepParamStr &step, size_t number, ProcedureVariant variant)
{
    xml.open("TestStep");
    xml.add("StepType", step.SType);
    xml.add("StepMode", step.Mode);
    xml.add("StepValue", step.Value);
    if (const auto added = addLimits(xml, step, number); !added)
        return added;
    addEnds(xml, step, number);
    addReports(xml, step);
    xml.add("Range", QChar::fromLatin1(step.Range));
    xml.add("Option1", QChar::fromLatin1(step.Option1));
    xml.add("Option2", QChar::fromLatin1(step.Option2));
    xml.add("Option3", QChar::fromLatin1(step.Option3));
    if (variant == ProcedureVariant::Standard)
        xml.add("Option4", QChar::fromLatin1(step.Option4));
    xml.add("StepNote", step.Listing);
    xml.close();
    return {};
}

Result<QByteArray> documentOf(const TWriteXMLProcFile &procedure, Version version, ProcedureVariant variant)
{
    XmlDocument xml{QLatin1StringView(procedureInstruction)};
    xml.open("TrevikTestProcedure");
    addHeader(xml, procedure, version);
    xml.open("ProcSteps");
    const std::vector<StepParamStr> &steps = procedure.ProcArrayStr;
    const size_t rows = std::min<size_t>(steps.size(), records::maxProcedureRows);
    for (size_t number = 1; number < rows && !trim(steps[number].SType).isEmpty(); ++number) {
        if (const auto added = addStep(xml, steps[number], number, variant); !added)
            return failure(added.error());
    }
    xml.close();
    xml.close();
    return xml.bytes();
}

} // namespace

TWriteXMLProcFile::TWriteXMLProcFile(QString fileName, ProcedureVariant variant)
    : FileName(std::move(fileName)), m_variant(variant)
{}

Result<QByteArray> TWriteXMLProcFile::content() const
{
    const auto bytes = documentOf(*this, {WBV1, WBV2, WBV3, WBV4}, m_variant);
    if (!bytes || !isOldEditorVersion(WBV1, WBV2, WBV3, WBV4))
        return bytes;
    // A reader decodes a file of such a version as code-page text and strips quotation marks that
    // enclose an element's text. The version may stay only if neither step changes anything, which
    // the ASCII test and a trial run of the repair show. One accented letter in a note, two bytes
    // in UTF-8, is enough to force 1.5.0.150.
    const bool isAscii = std::ranges::all_of(*bytes, [](char byte) { return uchar(byte) < 0x80; });
    if (m_variant == ProcedureVariant::Standard && isAscii && repairOldProcedure(*bytes) == *bytes)
        return bytes;
    return documentOf(*this, firstUtf8Version, m_variant);
}

Result<void> TWriteXMLProcFile::WriteDeactive() const
{
    return content().and_then(
        [&](const QByteArray &bytes) { return platform::replaceFile(FileName, bytes); });
}

} // namespace formats
