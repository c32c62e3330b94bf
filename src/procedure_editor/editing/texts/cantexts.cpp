/*
 * Converts the CAN messages and limits of a step between text and structs, and collects signal
 * names from the profile files. Messages are read by position and limits by key. Reading is
 * lenient, with defaults for what is missing, while writing always gives the complete text, so a
 * short text grows when it is read and written again.
 */
#include "procedure_editor/editing/texts/cantexts.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/editing/texts/moment.h"

namespace editor {
namespace {

// The letters stand in the order of CanLimits::Quantity, so keyOf(1, "Thr") is "VThr:". Reordering
// the enum without them would swap the limits.
QString keyOf(size_t quantity, const char *item)
{
    return QChar::fromLatin1("IVP"[quantity]) + QString(item) + u':';
}

} // namespace

QStringList LoadCANnames(const QString &root)
{
    constexpr QStringView key = u"name=";
    const QString folder = root + "\\CAN\\";
    QStringList names;
    for (const QString &profile : platform::findFiles(folder, "*.can")) {
        // A profile that can't be read counts as empty and doesn't stop the others.
        for (const QString &line : platform::readLines(folder + profile).value_or(QStringList())) {
            const QString name = platform::trim(line.mid(key.size()));
            if (line.startsWith(key, Qt::CaseInsensitive) && !name.isEmpty() && !name.contains(u' '))
                names << name;
        }
    }
    // Only exact repeats go: names that differ in case both stay, and the sorting puts them side
    // by side.
    names.removeDuplicates();
    names.sort(Qt::CaseInsensitive);
    return names;
}

SendCan SendCan::fromText(const QString &text)
{
    enum Field { Kind, Identifier, Length, FirstByte };
    const QStringList fields = platform::trim(text).toLower().split(u'|');
    const auto number = [&](qsizetype field) { return platform::parseInt(fields.value(field)).value_or(0); };
    // The moment prefix is still part of the first field, hence the search within it. Text that
    // names neither word is read as an extended message at the end.
    SendCan message{.atEnd = !fields[Kind].contains("atstart"),
                    .extended = !fields[Kind].contains("normm"),
                    .identifier = number(Identifier),
                    .length = number(Length)};
    // All eight bytes are read whatever the length says; those beyond the end of the text become
    // 0.
    for (qsizetype field = FirstByte; int &byte : message.data)
        byte = number(field++);
    return message;
}

QString SendCan::text() const
{
    QStringList fields = {extended ? "ExtM" : "NormM", QString::number(identifier), QString::number(length)};
    for (const int byte : data)
        fields << QString::number(byte);
    return momentPrefix(atEnd) + fields.join(u'|');
}

CanLimits CanLimits::fromText(const QString &text)
{
    // Takes what stands between the key and the next bar. Without the key the value is left alone
    // and keeps its default.
    const auto read = [&](const QString &key, QString &value) {
        if (const qsizetype at = text.indexOf(key); at >= 0)
            value = text.sliced(at + key.size()).section(u'|', 0, 0);
    };
    CanLimits all;
    for (size_t quantity = 0; Limit & limit : all.limits) {
        read(keyOf(quantity, "Chg"), limit.charge);
        read(keyOf(quantity, "Dis"), limit.discharge);
        // The quantity advances only in the last call, so that all three keys of a limit share one
        // letter. text() counts in the same way.
        read(keyOf(quantity++, "Thr"), limit.threshold);
    }
    return all;
}

QString CanLimits::text() const
{
    QStringList names, thresholds;
    for (size_t quantity = 0; const Limit &limit : limits) {
        names << keyOf(quantity, "Chg") + limit.charge << keyOf(quantity, "Dis") + limit.discharge;
        thresholds << keyOf(quantity++, "Thr") + QString(limit.threshold).replace(u',', u'.');
    }
    return u'|' + (names + thresholds).join(u'|') + u'|';
}

} // namespace editor
