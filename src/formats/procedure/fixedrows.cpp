/*
 * Converts procedure steps between records of fixed-width character fields and StepParamStr, which
 * holds the same step as texts. fixedRow writes a record and RowToStrings reads one, changing old
 * records to the present form on the way. Both directions share one special layout: a step that
 * calls a file spreads the file name over its value and parts of limits 1 and 2. setFileName and
 * fileNameIn must therefore agree on the fields and their order.
 */
#include "formats/procedure/fixedrows.h"

#include "formats/procedure/xmltext.h"
#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "records/fields.h"
#include "records/procedures/stepparam.h"

using platform::fieldText;
using platform::trim;
using platform::trimmedText;
using records::StepParam;

namespace formats {
namespace {

constexpr qsizetype fieldWidth = 8;
constexpr size_t signatureWidth = 3 * fieldWidth;
constexpr qsizetype listingWidth = sizeof(StepParam::Listing);

template<size_t Width>
records::Text8<Width> toField(QStringView text, char padding)
{
    records::Text8<Width> field{};
    if (!text.isEmpty())
        platform::setField(field, text, padding);
    return field;
}

// The EMLP types count when the caller asks for them: reading does so throughout, while fixedRow
// does so just for the Engine variant.
bool namesFile(const QString &stepType, bool withEmlp)
{
    const QString type = trim(stepType).toUpper();
    return type == u"SUBROUT" || type == u"EDA" || type == u"FRA" || type == u"ZODEZARO"
           || (withEmlp && (type == u"EMLP CHG" || type == u"EMLP DIS"));
}

// A file name that is too long for the value goes on in the limits.
void setFileName(StepParam &row, const QString &name)
{
    constexpr qsizetype longestName = 4 * fieldWidth;
    QByteArray rest = platform::toAnsi(name, longestName);
    // The name takes up to 4 x 8 = 32 bytes. "LONGNAME.PRO" puts "LONGNAME" into the value and
    // ".PRO" with four blanks into the mode of limit 1; the two fields left over become zeros.
    for (auto *field : {&row.Value, &row.Limit[1].Mode, &row.Limit[1].Value, &row.Limit[2].Mode}) {
        field->fill(rest.isEmpty() ? '\0' : ' ');
        std::ranges::copy(rest.first(std::min(rest.size(), fieldWidth)), field->begin());
        rest.remove(0, fieldWidth);
    }
}

QString modeOfLetter(QChar letter)
{
    switch (letter.unicode()) {
    case u'I':
        return "Current";
    case u'V':
        return "Voltage";
    case u'P':
        return "Power";
    case u'R':
        return "Resis";
    }
    return {};
}

// "V=4.2" belongs to the step's value or to the limit of that kind.
void addParameter(StepParamStr &step, const QString &item)
{
    // Has to be tested before the letter, since "E" stands for no mode and the item would be
    // dropped.
    if (item == u"EXTERNAL") {
        step.Value += "|EXTERNAL";
        return;
    }
    // Items must not be empty, because the first character is read unchecked; the caller skips
    // empty parts.
    const QString mode = modeOfLetter(item.front());
    if (mode.isEmpty())
        return;
    const auto limit = std::ranges::find(step.Limit, mode, [](const auto &each) { return trim(each.Mode); });
    // The step's own mode goes first. For "V=4.2", a Voltage step gets "|4.2" behind its value;
    // another step gets it behind its Voltage limit, and without such a limit the item is ignored.
    if (trim(step.Mode) == mode)
        step.Value += u'|' + item.mid(2);
    else if (limit != step.Limit.end())
        limit->Value += u'|' + item.mid(2);
}

// Function steps once kept their parameters in the note: "I=2;V=4.2//the note".
void takeParametersFromNote(StepParam &row, StepParamStr &step)
{
    const QString note = trimmedText(row.Listing);
    const qsizetype split = note.indexOf(u"//");
    step.Listing = split < 0 ? QString() : note.sliced(split + 2);
    // Without "//" the split is -1, and left(-1) returns the whole note: it then counts as
    // parameters and the listing stays empty.
    QString parameters = note.left(split).remove(u' ');
    // The bracket goes to the front of the note, and the inserted semicolon separates it from the
    // keyword. "EXTERNAL[x]//n" leaves "[x]n" as the note and the items "EXTERNAL" and "[x]", the
    // second of which addParameter ignores.
    if (parameters.startsWith(u"EXTERNAL[")) {
        const qsizetype bracket = parameters.indexOf(u'[');
        step.Listing.prepend(parameters.sliced(bracket));
        parameters.insert(bracket, u';');
    }
    // The record gets the shortened note as well, so that it no longer carries the parameters.
    platform::setField(row.Listing, step.Listing, '\0');
    for (const QString &item : parameters.split(u';', Qt::SkipEmptyParts))
        addParameter(step, item);
}

// Compares the full eight characters, including leading blanks and case, and tells whether the
// record was changed.
bool renameType(StepParam &row, QStringView from, QStringView to)
{
    if (row.SType != StrToA8(from))
        return false;
    row.SType = StrToA8(to);
    return true;
}

// Copies entry by entry without a bounds check on the target, so the arrays in StepParamStr must
// be at least as long as those in the record.
void takeConditions(const StepParam &row, StepParamStr &step)
{
    std::ranges::transform(row.Limit, step.Limit.begin(), [](const records::LimitParam &limit) {
        return LimitParamStr{fieldText(limit.Mode), fieldText(limit.Value)};
    });
    std::ranges::transform(row.Ends, step.Ends.begin(), [](const records::EndParam &end) {
        return EndParamStr{fieldText(end.SType), fieldText(end.Oper), fieldText(end.Value),
                           fieldText(end.Step), QString::number(end.aiId)};
    });
    std::ranges::transform(row.Report, step.Report.begin(), [](const records::ReportParam &report) {
        return ReportParamStr{fieldText(report.SType), fieldText(report.Value)};
    });
}

} // namespace

records::Text8<8> StrToA8(QStringView text)
{
    return toField<8>(text, ' ');
}

records::Text8<16> StrToA16(QStringView text)
{
    return toField<16>(text, ' ');
}

records::Text8<3> StrToA3(QStringView text)
{
    return toField<3>(text == u"000" ? QStringView() : text, ' ');
}

QString fileNameIn(const StepParam &row)
{
    QByteArray name = platform::bytesOf(row.Value).toByteArray();
    // Skips limit 0 and takes the next 24 bytes: mode and value of limit 1, then the mode of limit
    // 2. This relies on these 8-byte fields lying next to each other in the record.
    name += platform::bytesOf(row.Limit).sliced(sizeof(records::LimitParam), 3 * fieldWidth);
    return trim(platform::fromAnsi(name));
}

QString shownValue(const StepParam &row)
{
    return namesFile(fieldText(row.SType), true) ? trim(QStringView(fileNameIn(row)).left(fieldWidth))
                                                 : trimmedText(row.Value);
}

StepParam fixedHeaderRow(QStringView description, bool veskEng)
{
    StepParam row{};
    // The signature is written over the raw bytes because it runs across field borders. It has the
    // first 24 bytes to itself, and the mode name starts right behind them.
    const std::span<char> bytes = platform::writableBytesOf(row);
    platform::setField(bytes.first(signatureWidth), u"TrevikProc 2.0.1.2");
    if (veskEng)
        platform::setField(bytes.subspan(specialModeOffset, fieldWidth), QString(veskEngMode));
    row.Listing = toField<listingWidth>(description, '\0');
    return row;
}

StepParam fixedRow(const StepParamStr &step, ProcedureVariant variant)
{
    StepParam row{};
    row.SType = StrToA8(step.SType);
    row.Mode = StrToA8(step.Mode);
    row.Value = StrToA8(step.Value);
    if (namesFile(fieldText(row.SType), variant == ProcedureVariant::Engine))
        setFileName(row, step.Value);
    // Stops at the first limit without a mode. For a file step read by RowToStrings, limits 1 and
    // 2 are empty, so the name stored above stays intact; a limit 1 with a mode would overwrite
    // part of it.
    for (size_t i = 0; i < step.Limit.size() && !step.Limit[i].Mode.isEmpty(); ++i)
        row.Limit[i] = {StrToA8(step.Limit[i].Mode), StrToA8(step.Limit[i].Value)};
    std::ranges::transform(step.Ends, row.Ends.begin(), [](const EndParamStr &end) {
        return records::EndParam{StrToA8(end.SType), StrToA3(end.Oper), StrToA16(end.Value),
                                 StrToA3(end.Step), end.aiId == u"CAN"};
    });
    std::ranges::transform(step.Report, row.Report.begin(), [](const ReportParamStr &report) {
        return records::ReportParam{StrToA8(report.SType), StrToA8(report.Value)};
    });
    row.Range = step.Range;
    row.Option1 = step.Option1;
    row.Option2 = step.Option2;
    row.Option3 = step.Option3;
    row.Option4 = step.Option4;
    row.Listing = toField<listingWidth>(step.Listing, '\0');
    return row;
}

StepParamStr RowToStrings(StepParam &row, ProcedureVariant variant)
{
    // Renaming comes before the texts are taken, so that they show the present type. Just the
    // former "Alg" types have parameters in their note, which is why the result is kept for the
    // end.
    renameType(row, u"  EDA   ", u"  FRA   ");
    const bool parametersInNote =
        renameType(row, u"Chg Alg ", u"Chg Func") || renameType(row, u"Dis Alg ", u"Dis Func");

    StepParamStr step;
    step.SType = fieldText(row.SType);
    step.Mode = fieldText(row.Mode);
    step.Value = trimmedText(row.Value);
    step.Range = row.Range;
    step.Option1 = row.Option1;
    step.Option2 = row.Option2;
    step.Option3 = row.Option3;
    step.Option4 = variant == ProcedureVariant::Standard ? row.Option4 : '\0';
    step.Listing = fieldText(row.Listing);
    takeConditions(row, step);
    if (namesFile(step.SType, true)) {
        step.Value = fileNameIn(row);
        // These limits hold pieces of the file name, which must not show up as conditions.
        step.Limit[1] = step.Limit[2] = {};
    }
    // Left-aligns the value in the record, " 4.2" becoming "4.2 ". A file name longer than the
    // value field differs from it here, and its first piece stays as it is.
    if (const QString value = trimmedText(row.Value); value == step.Value)
        platform::setField(row.Value, value, value.isEmpty() ? '\0' : ' ');
    // Must follow the comparison above, since it appends parameters to step.Value and the two
    // would no longer be equal.
    if (parametersInNote)
        takeParametersFromNote(row, step);
    return step;
}

} // namespace formats
