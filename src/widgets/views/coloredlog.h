#pragma once

#include <QPlainTextEdit>

namespace widgets {

// Read-only lines in a fixed-width font. The newest is in view, and the oldest go when there are too many.
class ColoredLog : public QPlainTextEdit
{
public:
    struct Piece {
        QString text;
        QColor color; // invalid: that of plain text
    };
    using Line = std::vector<Piece>;

    explicit ColoredLog(const QString &name, int mostLines = 1000);

    void addLine(const Line &line);
};

} // namespace widgets
