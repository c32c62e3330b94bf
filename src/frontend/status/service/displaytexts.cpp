#include "frontend/status/service/displaytexts.h"

#include "frontend/startup/state/state.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace frontend {
namespace {

constexpr int largestByte = 255;

// Behind that many slashes, or as many as there are.
QString behindSlashes(QString answer, int slashes)
{
    while (slashes-- > 0)
        answer = answer.mid(answer.indexOf(u'/') + 1);
    return answer;
}

DisplayText textFor(int board, const QByteArray &text)
{
    DisplayText made{board};
    std::ranges::copy(text.leftJustified(qsizetype(made.row.size()), ' ', true), made.row.begin());
    return made;
}

Result<int> boardOf(const QString &answer)
{
    return numberBetween(answer, 0, autoDisplayBoards - 1, "The board");
}

// `pattern` takes the board as %1 and the display as %2.
Result<DisplayText> addressedText(const QString &answer, const QString &pattern, const char *toAll = nullptr)
{
    return boardOf(answer).map([&](int board) {
        const double display = leadingNumber(behindSlashes(answer, 1));
        if (display < 0 && toAll)
            return textFor(board, toAll);
        return textFor(
            board,
            pattern.arg(platform::formatMask(u"00", board), platform::formatMask(u"00", display)).toLatin1());
    });
}

} // namespace

Result<int> numberBetween(const QString &answer, int least, int most, const QString &what)
{
    const std::optional<int> number = platform::roundTo<int>(leadingNumber(answer));
    if (!number || *number < least || *number > most)
        return failure(QString("%1 must be a number from %2 to %3.").arg(what).arg(least).arg(most));
    return *number;
}

Result<DisplayText> oneStringText(const QString &answer)
{
    return addressedText(answer, "B %1; D %2", "One str to all");
}

Result<DisplayText> fourStringsText(const QString &answer)
{
    return addressedText(answer, "D %2; B %1", "Four strs to all");
}

Result<DisplayText> readIdText(const QString &answer)
{
    return addressedText(answer, "D %2; B %1ReadID");
}

Result<DisplayText> ledText(const QString &answer)
{
    return boardOf(answer).and_then([&](int board) -> Result<DisplayText> {
        const bool scans = answer.contains(u"/SCAN", Qt::CaseInsensitive);
        const QStringList fields = {"The display", "The red LED value", "The green LED value"};
        QByteArray text = QByteArray("SetLED ") + char(board);
        for (int field = 0; field < (scans ? 1 : fields.size()); ++field) {
            const Result<int> value =
                numberBetween(behindSlashes(answer, field + 1), 0, largestByte, fields[field]);
            if (!value)
                return failure(value.error());
            text += char(*value);
        }
        return textFor(board, scans ? text + " SCAN" : text);
    });
}

DisplayText rawResistanceText()
{
    return textFor(0, "Display Raw Read");
}

} // namespace frontend
