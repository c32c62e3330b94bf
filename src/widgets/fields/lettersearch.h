#pragma once

#include "widgets/fields/scanner.h"

#include <QStringList>

namespace widgets {

// What is typed over a list of names. Letters belong together that follow each other within a second.
class TypedLetters : public ScannerKeys
{
public:
    TypedLetters() : ScannerKeys({.forgetMs = 1000}) {}
};

// Where they lead: several to the first name that begins with all of them, or nowhere. A single one, also
// when it is typed again and again, leads where `single` says.
std::optional<int> rowForLetters(const QStringList &names, const QString &letters,
                                 const std::function<std::optional<int>(QChar letter)> &single);

} // namespace widgets
