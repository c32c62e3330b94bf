#include "nettools/jsonprobe/replytext.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace jsonprobe {
namespace {

constexpr int longestReply = 2048;

QString keyOf(const QString &member)
{
    return u'"' + member + "\":";
}

// Up to the next comma or the end of the line.
QString valueText(const QString &reply, const QString &member)
{
    return reply.section(keyOf(member), 1).section(u'\n', 0, 0).section(u',', 0, 0);
}

QString newLine(int level)
{
    return u'\n' + QString(2 * std::max(level, 0), u' ');
}

} // namespace

QString shownReply(const QByteArray &block, nettools::SystemMode mode)
{
    QString text = platform::fromAnsi(block.left(longestReply)).remove(u'\r');
    if (mode != nettools::SystemMode::Legacy || !text.contains(keyOf("FClass") + u'4', Qt::CaseInsensitive)
        || !text.contains(keyOf("FNum") + u'7', Qt::CaseInsensitive))
        return text;
    const QString written = valueText(text, "Step");
    if (const auto step = platform::parseInt(written))
        text.replace(keyOf("Step") + written, keyOf("Step") + QString::number(*step + 1LL));
    return text;
}

QString reindented(const QString &reply)
{
    QString text;
    int level = 0;
    bool isInString = false;
    for (const QChar character : reply) {
        if (character == u'\n')
            continue;
        isInString ^= character == u'"';
        if (!isInString && (character == u'{' || character == u'[')) {
            text += newLine(level) + character + newLine(level + 1);
            ++level;
        } else if (!isInString && (character == u'}' || character == u']')) {
            --level;
            text += newLine(level) + character + newLine(level);
        } else if (!isInString && character == u',') {
            text += character + newLine(level);
        } else {
            text += character;
        }
    }
    const auto first =
        std::ranges::find_if_not(std::as_const(text), [](QChar each) { return each.isSpace(); });
    QStringList lines = text.sliced(first - text.cbegin()).split(u'\n');
    const QString last = lines.takeLast();
    lines.removeIf([](const QString &line) { return !line.isEmpty() && line.trimmed().isEmpty(); });
    return (lines << last).join(u'\n');
}

Result<int> valueInReply(const QString &reply, const QString &member)
{
    if (const auto value = platform::parseInt(valueText(reply, member).section(u'}', 0, 0)))
        return *value;
    return failure("The tester's reply has no number for \"" + member + "\". See the main window.");
}

} // namespace jsonprobe
