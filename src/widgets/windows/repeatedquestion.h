#pragma once

#include <QString>

class QWidget;

namespace widgets {

struct RepeatedAnswer {
    bool yes = false;
    bool askAgain = true;
};

// A question with Yes, No and "Do not show this message again". Waits; the caller remembers the answer.
RepeatedAnswer askRepeatedQuestion(QWidget *parent, const QString &heading, const QString &text);

} // namespace widgets
