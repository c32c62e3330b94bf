/*
 * Reads the XML procedure of an NG data file into two parallel sets of rows: numeric ones with
 * codes and parsed values, and text ones with the content as it was read. fromBytes decodes the
 * file, reads the header into row 0 and then hands the steps one by one to readStep. The helpers
 * cut ever smaller views out of the decoded text, which must therefore outlive them. Elements are
 * found by searching for their tags, so a reader first narrows the view to the parent; otherwise
 * it could pick up a "Value" from elsewhere.
 */
#include "formats/procedure/ngreader.h"

#include "formats/procedure/xmltext.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

using platform::trim;

namespace formats::ng {
namespace {

constexpr qint32 equalOperator = 1;
constexpr qint32 atLeastOperator = 2;

// The content of the next element of that name; `rest` moves behind it.
std::optional<QStringView> takeElement(QStringView &rest, QStringView name)
{
    // Matches a tag without attributes; an element that has some isn't found.
    const QString startTag = u'<' + name.toString() + u'>';
    const qsizetype tag = rest.indexOf(startTag);
    const qsizetype start = tag + startTag.size();
    const qsizetype end = tag < 0 ? -1 : rest.indexOf("</" + name.toString() + u'>', start);
    if (end < 0)
        return std::nullopt;
    const QStringView content = rest.sliced(start, end - start);
    // The rest begins with the closing tag, which nextElementName has to skip. After a failed
    // search it stays unchanged.
    rest = rest.sliced(end);
    return content;
}

// Takes the parent by value, so the caller's view doesn't move and fields can be read in whatever
// order they have in the file.
QStringView contentOf(QStringView parent, QStringView name)
{
    return takeElement(parent, name).value_or(QStringView());
}

QString textOf(QStringView parent, QStringView name)
{
    return XmlUnescape(contentOf(parent, name).toString());
}

char characterOf(QStringView parent, QStringView name, char fallback)
{
    const QStringView content = contentOf(parent, name);
    return content.isEmpty() ? fallback : char(content.front().cell());
}

// Of the next start tag; empty when there is none.
QStringView nextElementName(QStringView text)
{
    qsizetype tag = text.indexOf(u'<');
    // In "</Voltage><Current>" this passes over the closing tag, and the name found is "Current".
    while (tag >= 0 && text.sliced(tag).startsWith(u"</"))
        tag = text.indexOf(u'<', tag + 1);
    const qsizetype end = tag < 0 ? -1 : text.indexOf(u'>', tag);
    return end < 0 ? QStringView() : text.sliced(tag + 1, end - tag - 1);
}

// The element's name is the kind of limit and its content the value: "<Voltage>4.2</Voltage>"
// becomes mode 1 with the value "4.2". Reading stops at the first element that isn't complete.
void readLimits(QStringView rest, TProcStep &step, StepParamStr &texts)
{
    for (size_t i = 0; i < step.Limits.size(); ++i) {
        const QStringView name = nextElementName(rest);
        const auto content = takeElement(rest, name);
        if (!content)
            break;
        texts.Limit[i] = {name.toString(), XmlUnescape(content->toString())};
        step.Limits[i].ModeStr = trim(name);
        step.Limits[i].Mode = codeOf(limitTypes, name);
        step.Limits[i].ValueStr = trim(texts.Limit[i].Value);
    }
    // Runs once for the whole step, after the modes and value texts are in place.
    ParseLimitValues(step);
}

void readEnd(QStringView entry, bool inFirstStep, TEnd &end, EndParamStr &texts)
{
    texts.SType = textOf(entry, u"EndType");
    texts.Oper = textOf(entry, u"Oper");
    texts.Value = textOf(entry, u"Value");
    texts.Step = textOf(entry, u"Step");
    if (contentOf(entry, u"SpecialType") == u"CAN")
        end.aiId = texts.aiId = "CAN";
    // The mark counts in the first step alone; RemoveChanSafetyEnds looks for the copies in later
    // steps by comparing their content.
    end.ChanSafetyEnd = texts.ChanSafetyEnd =
        inFirstStep && textOf(entry, u"ChanSafetyEnd").toUpper() == u"TRUE";

    end.EndTypeStr = trim(texts.SType);
    end.EndType = codeOf(endTypes, texts.SType);
    end.OperStr = trim(texts.Oper);
    // A missing operator must be caught here, since operatorCode would give 1 for it, the same as
    // for "=".
    end.Oper = texts.Oper.isEmpty() ? absent : operatorCode(texts.Oper);
    end.ValueStr = trim(texts.Value);
    end.GotoStep = texts.Step.isEmpty() ? absent : platform::parseInt(texts.Step).value_or(malformed);
    ParseEndValue(end);
    // For times, "=" becomes ">=" in the numeric row, while the text row keeps what was read.
    // Unknown operators have the code 1 as well and are changed too.
    if ((end.EndTypeStr == u"StepTime" || end.EndTypeStr == u"TestTime") && end.Oper == equalOperator) {
        end.OperStr = ">=";
        end.Oper = atLeastOperator;
    }
}

void readReport(QStringView entry, TReport &report, ReportParamStr &texts)
{
    texts = {textOf(entry, u"ReportType"), textOf(entry, u"Value")};
    report.ReportTypeStr = trim(texts.SType);
    report.ReportType = codeOf(reportTypes, texts.SType);
    report.ValueStr = trim(texts.Value);
    ParseReportValue(report);
}

// Calls `read` with the index and content of each of the first elements of that name; returns their number.
template<typename Read>
size_t forEach(QStringView rest, QStringView name, size_t atMost, Read read)
{
    // Elements beyond the limit are ignored, so the index passed to `read` stays below `atMost`
    // and fits the caller's array.
    for (size_t count = 0; count < atMost; ++count) {
        const auto content = takeElement(rest, name);
        if (!content)
            return count;
        read(count, *content);
    }
    return atMost;
}

void readStep(QStringView element, bool isFirst, TProcStep &step, StepParamStr &texts)
{
    texts.SType = textOf(element, u"StepType");
    texts.Mode = textOf(element, u"StepMode");
    texts.Value = textOf(element, u"StepValue");
    step.StepTypeStr = trim(texts.SType);
    step.StepType = codeOf(stepTypes, texts.SType);
    step.ModeStr = trim(texts.Mode);
    step.Mode = codeOf(modes, texts.Mode);
    step.ValueStr = trim(texts.Value);
    // Needs the type, mode and value text set above, so it comes after them.
    ParseStepValue(step);

    readLimits(contentOf(element, u"Limits"), step, texts);
    forEach(contentOf(element, u"Ends"), u"EndEntry", step.Ends.size(),
            [&](size_t i, QStringView entry) { readEnd(entry, isFirst, step.Ends[i], texts.Ends[i]); });
    forEach(contentOf(element, u"Reports"), u"ReportEntry", step.Reports.size(),
            [&](size_t i, QStringView entry) { readReport(entry, step.Reports[i], texts.Report[i]); });

    const char range = characterOf(element, u"Range", '4');
    // A range other than 1, 2, 3, 4 or A becomes 4, in the text row too: "7" is read as "4".
    step.Range = texts.Range = QByteArrayView("1234A").contains(range) ? range : '4';
    step.Option1 = texts.Option1 = characterOf(element, u"Option1", 'N');
    step.Option2 = texts.Option2 = characterOf(element, u"Option2", 'N');
    step.Option3 = texts.Option3 = characterOf(element, u"Option3", 'N');
    step.Option4 = texts.Option4 = characterOf(element, u"Option4", 'N');
    step.StepNote = texts.Listing = textOf(element, u"StepNote");
}

void readHeader(QStringView text, TReadProcFile &procedure)
{
    // A missing or unreadable number counts as 0.
    const auto number = [](QStringView parent, QStringView name) {
        return platform::parseInt(contentOf(parent, name)).value_or(0);
    };
    const QStringView version = contentOf(text, u"ProcedureWorkbenchVersion");
    procedure.WBV1 = quint16(number(version, u"major"));
    procedure.WBV2 = quint16(number(version, u"minor"));
    procedure.WBV3 = quint16(number(version, u"release"));
    procedure.WBV4 = quint16(number(version, u"build"));
    procedure.FileFormatVersion = number(contentOf(text, u"FileFormatVersion"), u"WBVersion");
    procedure.Description = textOf(contentOf(text, u"ProcDesc"), u"desc");
    procedure.ProcArray[0].StepNote = procedure.ProcArrayStr[0].Listing = procedure.Description;
}

// ChanSafetyEnd is left out on purpose of the match: it is set in step 1 alone, so comparing it
// would rule out every copy.
bool isSameEnd(const TEnd &a, const TEnd &b)
{
    return a.EndTypeStr == b.EndTypeStr && a.Oper == b.Oper && a.ValueStr == b.ValueStr
           && a.GotoStep == b.GotoStep && a.aiId == b.aiId;
}

} // namespace

Result<TReadProcFile> TReadProcFile::fromFile(const QString &path)
{
    // A missing file gives an empty procedure, whereas a file that can't be read gives the error
    // of readFile.
    if (path.isEmpty() || !platform::fileExists(path))
        return TReadProcFile();
    return platform::readFile(path).map(fromBytes);
}

TReadProcFile TReadProcFile::fromBytes(const QByteArray &content)
{
    TReadProcFile procedure;
    if (!isXmlProcedure(content))
        return procedure;
    const QString text = QString::fromUtf8(QByteArrayView(content));
    readHeader(text, procedure);
    procedure.StepCount =
        int(forEach(contentOf(text, u"ProcSteps"), u"TestStep", records::maxProcedureSteps,
                    [&](size_t i, QStringView step) {
                        // Steps go one row further down because row 0 belongs to the header; the
                        // first step is in row 1. The row arrays therefore need one row more than
                        // the largest number of steps.
                        readStep(step, i == 0, procedure.ProcArray[i + 1], procedure.ProcArrayStr[i + 1]);
                    }));
    return procedure;
}

bool TReadProcFile::RemoveChanSafetyEnds()
{
    bool found = false;
    for (const TEnd &safetyEnd : ProcArray[1].Ends) {
        if (!safetyEnd.ChanSafetyEnd || safetyEnd.EndTypeStr.isEmpty())
            continue;
        found = true;
        for (int row = 2; row < StepCount; ++row) {
            auto &ends = ProcArray[row].Ends;
            // Searches from the back and clears one match per safety end. With the ends X, Y, X
            // and the safety end X, the last X goes and the first stays. The emptied entry keeps
            // its place, so the others don't move up.
            const auto copy = std::find_if(ends.rbegin(), ends.rend(),
                                           [&](const TEnd &end) { return isSameEnd(end, safetyEnd); });
            if (copy != ends.rend())
                *copy = {};
        }
    }
    return found;
}

} // namespace formats::ng
