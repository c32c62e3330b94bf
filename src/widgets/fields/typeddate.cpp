/*
 * Turns what was typed into a value, starting from the one that is shown. entryOf splits the text
 * into numbers, words and signs, and ends the reading at a word it can't place. ordersOf lists the
 * orders of parts in which the numbers may stand, and readInOrder tries them in turn. The first
 * order that fits all numbers decides, even if the answer is then nothing, because there is no
 * such day or an equally likely order gives another date.
 */
#include "widgets/fields/typeddate.h"

#include <QRegularExpression>

#include <map>
#include <set>

namespace widgets {
namespace {

using Parts = QList<DatePart>;

constexpr DatePart Year = QDateTimeEdit::YearSection, Month = QDateTimeEdit::MonthSection,
                   Day = QDateTimeEdit::DaySection, Hour = QDateTimeEdit::HourSection,
                   Minute = QDateTimeEdit::MinuteSection, Second = QDateTimeEdit::SecondSection,
                   HalfDay = QDateTimeEdit::AmPmSection;

struct Number {
    QString digits;
    bool isBehindColon = false;
};

struct Entry {
    QList<Number> numbers;
    std::optional<int> month; // by its name
    std::optional<bool> isAfternoon;
    std::optional<DatePart> lastWord; // if no number follows it
    QChar sign;                       // the first one
    bool endsWithSign = false;
};

// The result follows the order of the first list, and the second only filters. So the same call
// can keep the field's order or impose one, such as day before year.
Parts partsAmong(const Parts &parts, const Parts &wanted)
{
    Parts found;
    for (const DatePart part : parts) {
        if (wanted.contains(part) && !found.contains(part)) // a weekday counts as a day too
            found << part;
    }
    return found;
}

bool begins(QString name, const QString &word)
{
    return name.remove(u'.').startsWith(word, Qt::CaseInsensitive);
}

// A half of the day may have a name of several words.
bool isOfName(const QString &name, const QString &word)
{
    return std::ranges::any_of(name.simplified().split(u' '),
                               [&](const QString &part) { return begins(part, word); });
}

// Whether the word is of either half; it may be of both as long as it is typed.
bool takeHalfDay(Entry &entry, const QString &word, const QLocale &locale)
{
    const bool isMorning = isOfName(locale.amText(), word) || begins("AM", word),
               isAfternoon = isOfName(locale.pmText(), word) || begins("PM", word);
    // Where the halves are called "a. m." and "p. m.", the "a" settles the morning; the "m" behind
    // it is of both and must leave that as it is.
    if (isMorning != isAfternoon)
        entry.isAfternoon = isAfternoon;
    return isMorning || isAfternoon;
}

// Such as the "h" of "14 h 30".
bool isPartOfFormat(const QString &word, const ShownDate &shown)
{
    return shown.format.contains(u'\'' + word + u'\'', Qt::CaseInsensitive);
}

bool takeWord(Entry &entry, const QString &word, const ShownDate &shown)
{
    // The month is tried first but must be the only one: in English "a" begins April and August,
    // so it goes on to the half of the day.
    if (!entry.month && shown.parts.contains(Month) && (entry.month = monthNamed(word, shown.locale)))
        entry.lastWord = Month;
    else if (shown.parts.contains(Hour) && takeHalfDay(entry, word, shown.locale))
        entry.lastWord = HalfDay;
    else
        return isPartOfFormat(word, shown);
    return true;
}

QString latinDigits(const QString &digits)
{
    QString latin;
    for (const QChar digit : digits)
        latin += QChar(u'0' + digit.digitValue());
    return latin;
}

std::optional<Entry> entryOf(const QString &typed, const ShownDate &shown)
{
    // In Chinese dates year, month and day stand behind their numbers.
    static const QRegularExpression piece(R"((\d+)|((?![年月日])\p{L}[\p{L}\p{M}.]*))",
                                          QRegularExpression::UseUnicodePropertiesOption);
    Entry entry;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &match : piece.globalMatch(typed)) {
        // Whatever is neither number nor word is a sign, blanks included. Signs behind the last
        // piece don't get here: "12/" leaves the sign null and only sets endsWithSign.
        const QStringView signs = QStringView(typed).sliced(end, match.capturedStart() - end);
        end = match.capturedEnd();
        if (entry.sign.isNull() && !signs.isEmpty())
            entry.sign = signs.front();
        if (match.hasCaptured(1)) {
            entry.numbers << Number{latinDigits(match.captured(1)), signs.contains(u':')};
            entry.lastWord.reset();
        } else if (!takeWord(entry, match.captured(2).remove(u'.'), shown)) {
            return std::nullopt;
        }
    }
    entry.endsWithSign = end < typed.size();
    return entry;
}

std::optional<int> numberFor(DatePart part, const QString &digits)
{
    constexpr int century = 100;
    const int number = digits.toInt();
    const auto within = [&](int least, int most) {
        return digits.size() <= 2 && number >= least && number <= most ? std::optional(number) : std::nullopt;
    };
    switch (part) {
    // One or three digits are no year yet. Two go into the current century, so "99" is a year
    // still to come, not 1999.
    case Year:
        if (digits.size() == 2)
            return QDate::currentDate().year() / century * century + number;
        return digits.size() == 4 && number >= 1900 && number < 2100 ? std::optional(number) : std::nullopt;
    case Month:
        return within(1, 12);
    case Day:
        return within(1, 31);
    case Hour:
        return within(0, 23);
    default:
        return within(0, 59);
    }
}

// "31122026", "311226" or "1430".
QList<Number> partsOf(QString digits, const Parts &order)
{
    QList<Number> numbers;
    for (qsizetype part = 0; part < order.size() && !digits.isEmpty(); ++part) {
        // Two digits are kept for each part still to come. So a leading year takes four of
        // "20261231", where 4 + 4 are left, but two of "261231".
        const qsizetype behind = 2 * (order.size() - part - 1);
        const qsizetype size = order[part] == Year && digits.size() == 4 + behind ? 4 : 2;
        numbers << Number{digits.first(std::min(size, digits.size()))};
        digits.remove(0, size);
    }
    // "143" leaves one digit for the minute and isn't whole yet. "2612" with the year first would
    // be a short year and a month, and is refused.
    const bool isYearAndMonth = order.startsWith(Year) && numbers.size() == 2;
    return digits.isEmpty() && numbers.last().digits.size() > 1 && !isYearAndMonth ? numbers
                                                                                   : QList<Number>();
}

// On a clock with two halves an hour stays in the half that is shown.
std::optional<int> hourOf(int hour, bool isTyped, const Entry &entry, const ShownDate &shown)
{
    constexpr int half = 12;
    if (isTyped && hour > half && entry.isAfternoon == false)
        return std::nullopt;
    // With 15:00 shown on such a clock, a typed 3 becomes 3 + 12 = 15, while 0 and 14 are taken as
    // they are. With a word, 12 % 12 = 0 makes 12 AM 0 and 12 PM 12.
    const bool isOfHalf = isTyped && shown.parts.contains(HalfDay) && hour >= 1 && hour <= half;
    if (!entry.isAfternoon && !isOfHalf)
        return hour;
    return hour % half + (entry.isAfternoon.value_or(shown.value.time().hour() >= half) ? half : 0);
}

// Nothing where the numbers don't fit, and an invalid time for a day that the month doesn't have.
std::optional<QDateTime> valueOf(const QList<Number> &numbers, const Parts &order, const Entry &entry,
                                 const ShownDate &shown)
{
    if (numbers.size() > order.size())
        return std::nullopt;
    const QDate date = shown.value.date();
    const QTime time = shown.value.time();
    std::map<DatePart, int> now{{Year, date.year()},     {Month, entry.month.value_or(date.month())},
                                {Day, date.day()},       {Hour, time.hour()},
                                {Minute, time.minute()}, {Second, time.second()}};
    for (qsizetype i = 0; i < numbers.size(); ++i) {
        const bool isOfDate = order[i] & QDateTimeEdit::DateSections_Mask;
        const std::optional<int> number = numberFor(order[i], numbers[i].digits);
        // In a field with a time, "12:30" must not pass as a day or month, so that the order of
        // the time gets its turn.
        if (!number || (isOfDate && numbers[i].isBehindColon && shown.parts.contains(Hour)))
            return std::nullopt;
        now[order[i]] = *number;
    }
    const Parts typed = order.first(numbers.size());
    if (!typed.contains(Day)) // the 31st gives way to a shorter month
        now[Day] = std::min(now[Day], QDate(now[Year], now[Month], 1).daysInMonth());
    const std::optional<int> hour = hourOf(now[Hour], typed.contains(Hour), entry, shown);
    if (!hour)
        return std::nullopt;
    QDateTime value = shown.value;
    value.setDate({now[Year], now[Month], now[Day]});
    value.setTime({*hour, now[Minute], now[Second], time.msec()});
    return value;
}

std::optional<TypedDate> readInOrder(const Parts &order, const Entry &entry, const ShownDate &shown)
{
    QList<Number> numbers = entry.numbers;
    std::optional<QDateTime> value = valueOf(numbers, order, entry, shown);
    // "1430" is no hour, so it is split into 14 and 30. The list itself is replaced because its
    // size tells below which part was typed last.
    if (!value && numbers.size() == 1 && !entry.month) {
        numbers = partsOf(numbers[0].digits, order);
        value = numbers.isEmpty() ? std::nullopt : valueOf(numbers, order, entry, shown);
    }
    if (!value)
        return std::nullopt;
    const qsizetype next = numbers.size();
    if (entry.endsWithSign && next < order.size())
        return TypedDate{*value, order[next]};
    return TypedDate{*value, entry.lastWord.value_or(next > 0 ? order[next - 1] : shown.part)};
}

bool putsDayBeforeMonth(const QLocale &locale)
{
    // In "dddd, MMMM d, yyyy" the weekday would otherwise pass for a day before the month.
    const QString format = locale.dateFormat(QLocale::LongFormat).remove("dddd");
    return format.indexOf(u'd') < format.indexOf(u'M');
}

struct Order {
    Parts parts;
    // Where this is set, another order must follow in the list: readTypedDate reads it without
    // checking for the end.
    bool isNextAsLikely = false;
};

// In which the numbers may have been typed, the likelier ones first.
std::vector<Order> ordersOf(const Entry &entry, const ShownDate &shown)
{
    const Parts shownDate = partsAmong(shown.parts, {Year, Month, Day});
    // A month given by name uses up no number, so "12 March 26" and "March 12, 26" both leave day
    // and year.
    const Parts date = entry.month ? partsAmong({Day, Year}, shownDate) : shownDate;
    const Parts time = partsAmong(shown.parts, {Hour, Minute, Second});
    const Parts &group = shown.part & QDateTimeEdit::DateSections_Mask ? date : time;
    // The cursor's part may not be in the group, as with the half of the day; indexOf() then gives
    // -1, and the whole group counts.
    const Parts fromHere = group.sliced(std::max<qsizetype>(group.indexOf(shown.part), 0));
    const qsizetype count = entry.numbers.size();
    const qsizetype firstSize = count > 0 ? entry.numbers[0].digits.size() : 0;
    const bool isForPart = count == 1 && firstSize <= 2 && !entry.month && !entry.isAfternoon;
    if (isForPart && fromHere != shownDate)
        return {{fromHere}};
    // "12" fits year and day, and gives nothing unless both come to the same date. "40" can only
    // be the year, and "5" only the day.
    if (isForPart && shownDate.startsWith(Year)) // "12" may be a day too
        return {{shownDate, true}, {partsAmong({Day}, shownDate)}};
    // "0312" is split into month and day. "2026" has no month 20, and so falls to the year.
    if (group == date && date.startsWith(Year) && count == 1 && firstSize == 4) // "0312", or the year
        return {{partsAmong({Month, Day}, date)}, {date}};

    std::vector<Order> orders;
    const auto add = [&](const Parts &parts, bool isNextAsLikely = false) {
        // The time joins in only if there are more numbers than the date has parts, as the five of
        // "12/3/26 14:30".
        orders.push_back({partsAmong(parts, date) + (count > date.size() ? time : Parts()), isNextAsLikely});
    };
    const bool isDayFirst = putsDayBeforeMonth(shown.locale);
    // Swedes have the year first, but "12/3" for 12 March, and "12/3/26" with its year.
    const bool mayBeginWithDay = isDayFirst && date.startsWith(Year) && firstSize <= 2
                                 && QStringView(u"/.").contains(entry.sign)
                                 && !shown.format.contains(entry.sign);
    // For such a locale and yyyy-MM-dd, "12/3" fits both orders and gives nothing, while "25/3"
    // can only be 25 March. "12-3" has the field's own sign, and is 3 December.
    if (date.startsWith(Year) && count == 2 && firstSize <= 2) { // nobody writes a short year and month alone
        add({Month, Day}, mayBeginWithDay);
        add({Day, Month});
    } else if (mayBeginWithDay) {
        add(date, true);
        add({Day, Month, Year});
    }
    // With the month marked in a field for day, month and year, "3/26" is March 2026. "12/3/26"
    // has one number too many for that, and goes on to the whole date.
    if (!entry.month && (shown.isPartMarked || shown.part == Year))
        orders.push_back({fromHere});
    add(date);
    if (count > 1 && entry.numbers.back().digits.size() > 2) // the year
        orders.push_back({fromHere});
    orders.push_back({time});
    if (firstSize >= 4)
        add({Year, Month, Day});
    // Where the month usually goes first, "3/12/2026" in a field that begins with the year gives
    // nothing, as 12 March is as likely; "3.12.2026" is 3 December.
    add({Day, Month, Year}, !isDayFirst && entry.sign != u'.');
    if (date.startsWith(Month) && entry.sign == u'-') // "25-07-14" may begin with the year
        add({Year, Month, Day});
    add({Month, Day, Year});
    return orders;
}

} // namespace

std::optional<int> monthNamed(const QString &word, const QLocale &locale)
{
    // A set, because several names of one month may match and must count once. "mar" leaves March
    // alone; "ma" also fits May and gives nothing.
    std::set<int> months;
    for (const QLocale &language : {locale, QLocale::c()}) {
        for (int month = 1; month <= 12; ++month) {
            for (const auto length : {QLocale::LongFormat, QLocale::ShortFormat}) {
                if (begins(language.monthName(month, length), word)
                    || begins(language.standaloneMonthName(month, length), word))
                    months.insert(month);
            }
        }
    }
    return months.size() == 1 ? std::optional(*months.begin()) : std::nullopt;
}

std::optional<TypedDate> readTypedDate(const QString &typed, const ShownDate &shown)
{
    const std::optional<Entry> entry = entryOf(typed, shown);
    if (!entry)
        return std::nullopt;
    const std::vector<Order> orders = ordersOf(*entry, shown);
    for (auto order = orders.begin(); order != orders.end(); ++order) {
        const std::optional<TypedDate> read = readInOrder(order->parts, *entry, shown);
        if (!read)
            continue;
        const std::optional<TypedDate> other =
            order->isNextAsLikely ? readInOrder((order + 1)->parts, *entry, shown) : std::nullopt;
        const bool isClear = !other || other->value == read->value;
        // "31/2" fits as day and month but is no date. It ends here, and isn't tried in a later
        // order that might make another date of it.
        return isClear && read->value.isValid() ? read : std::nullopt;
    }
    return std::nullopt;
}

} // namespace widgets
