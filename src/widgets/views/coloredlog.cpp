#include "widgets/views/coloredlog.h"

#include "widgets/fields/controls.h"

#include <QFontDatabase>

namespace widgets {

ColoredLog::ColoredLog(const QString &name, int mostLines)
{
    setObjectName(name);
    setReadOnly(true);
    setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    setMaximumBlockCount(mostLines);
}

void ColoredLog::addLine(const Line &line)
{
    QTextCursor cursor(document());
    cursor.movePosition(QTextCursor::End);
    if (!document()->isEmpty())
        cursor.insertBlock();
    for (const Piece &piece : line) {
        QTextCharFormat format;
        if (piece.color.isValid())
            format.setForeground(readableOn(palette().base().color(), piece.color));
        cursor.insertText(piece.text, format);
    }
    setTextCursor(cursor);
}

} // namespace widgets
