#pragma once

#include "chamber/core/links/wire.h"
#include "platform/texts/numbers.h"

namespace chamber {

inline QString textOf(const QByteArray &line)
{
    return QString::fromLatin1(line).remove(QChar(0)).trimmed();
}

// A command as several types end it, with a zero byte behind CR LF.
inline QByteArray zeroEnded(const QString &command)
{
    return command.toLatin1() + "\r\n" + '\0';
}

// The next line that says something.
inline TakeReply fullLine(const QByteArray &end)
{
    return [next = upTo(end)](QByteArray &arrived) {
        auto line = next(arrived);
        while (line && textOf(*line).isEmpty())
            line = next(arrived);
        return line;
    };
}

inline Result<float> numberIn(QStringView text)
{
    const auto number = platform::parseFloat(text);
    return number ? Result<float>(float(*number))
                  : failure(QString("The chamber answers \"%1\" in place of a number.").arg(text));
}

} // namespace chamber
