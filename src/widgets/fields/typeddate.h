#pragma once

#include <QDateTimeEdit>
#include <QLocale>

#include <optional>

namespace widgets {

using DatePart = QDateTimeEdit::Section;

// What a field for a date, a time or both shows as somebody begins to type.
struct ShownDate {
    QDateTime value;
    QString format;
    QList<DatePart> parts;                    // in their order
    DatePart part = QDateTimeEdit::NoSection; // that the cursor is in
    bool isPartMarked = false;
    QLocale locale;
};

struct TypedDate {
    QDateTime value;
    DatePart part; // the last one that was typed, or behind a sign the next one
};

// Reads what was typed as people write dates: the parts in the field's order or the year first, with any
// signs between them. What wasn't typed stays as it is. Nothing where that is no date, not yet or not for
// sure.
std::optional<TypedDate> readTypedDate(const QString &typed, const ShownDate &shown);

// By its whole name or the beginning of it, also in English.
std::optional<int> monthNamed(const QString &word, const QLocale &locale);

} // namespace widgets
