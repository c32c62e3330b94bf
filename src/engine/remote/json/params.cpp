/*
 * Reads typed values from the members of a call and keeps the first thing that is wrong. Mandatory
 * members are fetched through required, which records an absent one and returns an empty value, so
 * that the conversions need no null tests. Callers can therefore read all they need and look at
 * error() once at the end.
 */
#include "engine/remote/json/params.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::remote::json {
namespace {

enum ErrorCode { MissingMember = -9, IllegalValue = -10 };

} // namespace

// Gives nothing for a null pointer, for text that is no integer and for one out of range. The
// default range is wider than int and so excludes nothing.
std::optional<int> integerIn(const Value *value, Range range)
{
    const std::optional<int> number =
        value ? platform::parseInt(platform::trim(value->text())) : std::nullopt;
    return number && range.holds(*number) ? number : std::nullopt;
}

int Params::integer(const QString &key, Range range)
{
    const std::optional<int> number = integerIn(&required(key), range);
    // For an absent key this fails too, but illegal leaves the "Missing" error that required has
    // recorded.
    if (!number)
        illegal(key);
    return number.value_or(0);
}

float Params::number(const QString &key, Range range)
{
    return numberIn(required(key), key, range);
}

float Params::optionalNumber(const QString &key, float fallback, const QString &shownKey)
{
    return find(key) ? numberIn(*find(key), shownKey, {}) : fallback;
}

QByteArray Params::rawText(const QString &key, Range length)
{
    return textOfLength(required(key).text(), key, length);
}

QByteArray Params::text(const QString &key, Range length)
{
    return textOfLength(platform::trim(required(key).text()), key, length);
}

const std::vector<Value> &Params::array(const QString &key)
{
    const Value &value = required(key);
    if (value.kind() != Value::Kind::Array)
        illegal(key);
    return value.items();
}

QByteArray Params::bytes(const QString &key, qsizetype mostUsed)
{
    QByteArray used;
    for (const Value &item : array(key)) {
        // Items past the limit aren't even checked, and a bad one counts as a zero byte. With a
        // limit of 2, [1, 300, 999] gives the bytes 1 and 0 and an error because of 300.
        if (used.size() == mostUsed)
            break;
        const std::optional<int> byte = integerIn(&item, anyByte);
        if (!byte)
            illegal(key);
        used += char(byte.value_or(0));
    }
    return used;
}

void Params::missing(const QString &key)
{
    if (!m_error)
        m_error = {MissingMember, "Missing '" + key + "' object"};
}

void Params::illegal(const QString &key)
{
    if (!m_error)
        m_error = {IllegalValue, "Illegal value of '" + key + "'"};
}

const Value &Params::required(const QString &key)
{
    const Value *value = find(key);
    if (!value)
        missing(key);
    // The empty value is a member because callers get a reference that must outlive this function.
    return value ? *value : m_absent;
}

float Params::numberIn(const Value &value, const QString &key, Range range)
{
    const std::optional<double> number = platform::parseFloat(platform::trim(value.text()));
    // The range is tested before narrowing, so by default 1e39 is illegal instead of becoming
    // infinite. NaN fails the comparisons as well.
    if (number && range.holds(*number))
        return float(*number);
    illegal(key);
    return 0;
}

// The length counts bytes after the conversion to the code page. Arrays and objects are refused
// whatever their text.
QByteArray Params::textOfLength(const QString &text, const QString &key, Range length)
{
    const QByteArray bytes = platform::toAnsi(text);
    const Value::Kind kind = required(key).kind();
    if (kind == Value::Kind::Array || kind == Value::Kind::Object || !length.holds(double(bytes.size())))
        illegal(key);
    return bytes;
}

} // namespace engine::remote::json
