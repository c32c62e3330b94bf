#include "labels/vocabulary/labeltexts.h"

#include "formats/rangelist.h"
#include "platform/texts/text.h"
#include "records/channelnumbers.h"

#include <QRegularExpression>

namespace labels {
namespace {

QString digits(qint64 number, int count)
{
    return QString("%1").arg(number, count, 10, QChar(u'0'));
}

} // namespace

std::optional<QString> payloadOf(const QString &text, QLatin1StringView ending)
{
    const qsizetype at = text.indexOf(ending);
    return at >= 0 && at + ending.size() == text.size() ? std::optional(text.first(at)) : std::nullopt;
}

bool isMeantAsCommand(const QString &text)
{
    static const QRegularExpression slips = [] {
        const QString names = commandLabels(false).join(u'|').remove(commandEnding);
        return QRegularExpression(QString(R"(\.CMD$|^(%1)([.,]\w{0,4})?$)").arg(names),
                                  QRegularExpression::CaseInsensitiveOption);
    }();
    constexpr qsizetype shortestPiece = 2; // of one that a scanner has sent with a pause
    return slips.match(text).hasMatch()
           || (text.size() >= shortestPiece
               && std::ranges::any_of(commandLabels(false), [&](const QString &label) {
                      return label.contains(text, Qt::CaseInsensitive);
                  }));
}

QString filled(const QString &text)
{
    constexpr int longEnough = 8, filledLength = 9;
    return text.size() < longEnough ? text.leftJustified(filledLength) : text;
}

qint64 serialOf(platform::DateTime moment)
{
    constexpr double serialsOfDay = 10'000'000;
    return std::llround(moment * serialsOfDay);
}

QStringList serialLabels(qint64 first, int count, QLatin1StringView ending)
{
    QStringList labels;
    for (int label = 0; label < count; ++label)
        labels += QString::number(first + label) + ending;
    return labels;
}

QStringList newSerialLabels(platform::DateTime moment, int count, QLatin1StringView ending)
{
    static qint64 next = 0;
    const qint64 first = std::max(next, serialOf(moment));
    next = first + count;
    return serialLabels(first, count, ending);
}

QStringList channelLabels(int ChannelNumberOffset, int MaxChans)
{
    QStringList labels;
    for (int channel = 0; channel < MaxChans; ++channel)
        labels += digits(records::shownNumber(channel, ChannelNumberOffset), 8) + channelEnding;
    return labels;
}

QStringList groupLabels(int MaxChans)
{
    constexpr int size = 5;
    QStringList labels;
    for (int first = 1; first <= MaxChans; first += size) {
        const int last = std::min(first + size - 1, MaxChans);
        labels += digits(first, 3) + u'-' + digits(last, 3) + channelEnding;
    }
    return labels;
}

QStringList locationLabels(const QString &selection, int MaxTrays)
{
    QStringList labels;
    for (int location = 1; location <= MaxTrays; ++location) {
        if (formats::rangeHolds(platform::toAnsi(selection), location))
            labels += digits(location, 3) + locationEnding;
    }
    return labels;
}

QStringList letteredLocationLabels(int MaxTrays)
{
    QStringList labels;
    for (int location = 0; location < MaxTrays; ++location)
        labels += QChar(u'A' + location) + QString(locationEnding);
    return labels;
}

QStringList commandLabels(bool ShellR290A)
{
    QStringList labels{"Start.CMD", "Clear.CMD"};
    if (!ShellR290A)
        labels += {"Suspend.CMD", "Resume.CMD", "Cancel.CMD"};
    labels += "Stop.CMD";
    if (ShellR290A)
        labels += "ResetBins.CMD";
    return labels << "Ok.CMD";
}

TypedLabels typedLabels(const QString &input, QChar separator, QLatin1StringView ending)
{
    constexpr int shortest = 4;
    TypedLabels typed;
    for (const QString &piece : input.split(separator)) {
        const QString text = platform::trim(piece).remove(u' ');
        if (text.size() >= shortest)
            typed.labels += text + ending;
        else if (!text.isEmpty())
            typed.tooShort += text;
    }
    return typed;
}

} // namespace labels
