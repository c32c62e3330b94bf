/*
 * Loads a procedure from disk or memory into matching tables of text rows and fixed rows, and
 * hands the fixed rows out one by one. Content that passes the XML test is repaired if its version
 * calls for it and goes to LoadXmlRows; the rest is cut into fixed-size records. Row 0 is the
 * header both ways, but Count includes it only for binary content.
 */
#include "formats/procedure/reader.h"

#include "formats/procedure/fixedrows.h"
#include "formats/procedure/xmlrows.h"
#include "formats/procedure/xmltext.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

#include <QLoggingCategory>

using records::StepParam;

namespace formats {
namespace {

Q_LOGGING_CATEGORY(lcProcedure, "trevik.procedure")

constexpr qsizetype recordSize = sizeof(StepParam);
constexpr qint64 descriptionReach = 1000;

TReadProcFile loadBinary(const QByteArray &content, ProcedureVariant variant)
{
    TReadProcFile procedure;
    if (content.size() % recordSize != 0)
        return procedure;
    procedure.Count = int(std::min<qsizetype>(content.size() / recordSize, records::maxProcedureRows));
    for (int row = 0; row < procedure.Count; ++row) {
        procedure.ProcArray[row] = platform::valueAt<StepParam>(content, row * recordSize);
        procedure.ProcArrayStr[row] = RowToStrings(procedure.ProcArray[row], variant);
    }
    procedure.Description = platform::trimmedText(procedure.ProcArray[0].Listing);
    return procedure;
}

QByteArray rawDescription(const QByteArray &head)
{
    constexpr QByteArrayView parentTag = "<ProcDesc>";
    constexpr QByteArrayView startTag = "<desc>";
    constexpr qsizetype longestIndent = 9;
    const qsizetype parent = head.indexOf(parentTag);
    // Skips one byte behind the parent tag, such as a line break. With four blanks after it, the
    // start tag is found at 4 and the description begins at 10.
    const QByteArray rest = parent < 0 ? QByteArray() : head.mid(parent + parentTag.size() + 1);
    const qsizetype tag = rest.indexOf(startTag);
    const qsizetype start = tag + startTag.size();
    const qsizetype end = rest.indexOf("</desc>");
    return tag < 0 || tag > longestIndent || end < start ? QByteArray() : rest.sliced(start, end - start);
}

} // namespace

Result<TReadProcFile> TReadProcFile::fromFile(const QString &path, ProcedureVariant variant)
{
    if (path.isEmpty() || !platform::fileExists(path))
        return TReadProcFile();
    auto content = platform::readFile(path);
    if (!content)
        return failure(content.error());
    // Binary records can hold zero bytes too, so only content recognised as XML may be rewritten.
    // The replacement also changes the bytes in memory, so loading goes on with blanks even if
    // saving fails.
    if (content->contains('\0') && isXmlProcedure(*content)) {
        if (const auto saved = platform::replaceFile(path, content->replace('\0', ' ')); !saved)
            qCInfo(lcProcedure) << "zero bytes stay in the file:" << saved.error();
    }
    return fromBytes(std::move(*content), variant).map_error([&](const QString &sentence) {
        return QString("%1: %2").arg(path, sentence);
    });
}

Result<TReadProcFile> TReadProcFile::fromBytes(QByteArray content, ProcedureVariant variant)
{
    if (!isXmlProcedure(content))
        return loadBinary(content, variant);
    content.replace('\0', ' ');
    return LoadXmlRows(isFromOldEditor(content) ? repairOldProcedure(content) : content, variant);
}

bool TReadProcFile::Read000(StepParam &TestStep)
{
    const int next = CurrentStep + 1;
    // Binary content of 3 records has Count 3, so row 3 passes this test though no record filled
    // it; its empty step type then gives false below.
    if (next < 0 || next > Count || next > records::maxProcedureSteps)
        return false;
    CurrentStep = next;
    TestStep = ProcArray[next];
    return next == 0 || !platform::trimmedText(TestStep.SType).isEmpty();
}

QString ReadProcDescFast(const QString &path)
{
    const auto head = platform::File::open(path, platform::File::Mode::Read).and_then([](const auto &file) {
        return file.readAt(0, descriptionReach);
    });
    if (!head)
        return {};
    // The head may end long before the document does, so the test asks for a tag near the start.
    if (!isXmlProcedure(*head, "<procdesc>"))
        return platform::trimmedText(platform::valueAt<StepParam>(*head).Listing);

    const QByteArray raw = rawDescription(*head);
    QString text = isFromOldEditor(*head) ? platform::fromAnsi(raw) : platform::trim(QString::fromUtf8(raw));
    // The quotation marks go before the entities are decoded, so an escaped mark at either end
    // survives as part of the text.
    if (text.startsWith(u'"'))
        text.remove(0, 1);
    if (text.endsWith(u'"'))
        text.chop(1);
    return XmlUnescape(text);
}

} // namespace formats
