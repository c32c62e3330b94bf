#include "formula_builder/language/specialforms.h"

#include "formats/expression/firstpass.h"

namespace formulas {
namespace {

constexpr QStringView prefixes[] = {u"atStart:", u"atEnd:", u"atMAX:", u"atMIN:", u"atCONT:"}; // by SetTime

QString twoDigits(int address)
{
    return QString::asprintf("%02X", address);
}

} // namespace

bool isExternal(const QString &formula)
{
    return formula.startsWith(formats::externalWord, Qt::CaseInsensitive);
}

SetVariable SetVariable::fromText(const QString &text)
{
    const auto prefix = std::ranges::find_if(
        prefixes, [&](QStringView each) { return text.startsWith(each, Qt::CaseInsensitive); });
    const bool hasPrefix = prefix != std::end(prefixes);
    const QString assignment = hasPrefix ? text.sliced(prefix->size()) : text;
    const qsizetype equals = assignment.indexOf(u'=');
    return {.time = hasPrefix ? SetTime(prefix - prefixes) : SetTime::AtEnd,
            .variable = equals < 0 ? QString() : assignment.first(equals).trimmed().toUpper(),
            .formula = assignment.sliced(equals + 1)};
}

QString SetVariable::text() const
{
    return QString("%1 %2=%3").arg(prefixes[int(time)], variable, formula);
}

std::optional<int> hexAddress(const QString &typed)
{
    constexpr uint highest = 0xFF;
    bool isNumber = false;
    const uint address = typed.trimmed().toUInt(&isNumber, 16);
    if (typed.trimmed().isEmpty())
        return 0;
    return isNumber && address <= highest ? std::optional(int(address)) : std::nullopt;
}

QString registerItem(const QString &name, int address, std::optional<int> device)
{
    return name + (device ? twoDigits(*device) + "0X" : QString()) + twoDigits(address);
}

} // namespace formulas
