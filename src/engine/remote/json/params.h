#pragma once

#include "engine/remote/json/value.h"

#include <limits>

namespace engine::remote::json {

struct Error {
    int code = 0;
    QString message;
};

struct Range {
    double min = -std::numeric_limits<float>::max();
    double max = std::numeric_limits<float>::max();

    bool holds(double number) const { return number >= min && number <= max; }
};

inline constexpr Range anyByte{0, 255}, anyWord{0, 65535};

std::optional<int> integerIn(const Value *value, Range range = {});

// The "params" of a call. A member that is missing or invalid reads as zero or empty, and the first such
// one is the call's error.
class Params
{
public:
    explicit Params(const Value &object) : m_object(object) {}

    const Value *find(const QString &key) const { return m_object.find(key); }

    int integer(const QString &key, Range range = {});
    float number(const QString &key, Range range = {});
    // In the 8-bit code page; the range is that of its length.
    QByteArray rawText(const QString &key, Range length = {});
    QByteArray text(const QString &key, Range length = {}); // trimmed
    const std::vector<Value> &array(const QString &key);
    QByteArray bytes(const QString &key, qsizetype mostUsed);

    // `fallback` when it is absent; an invalid one is called `shownKey`.
    float optionalNumber(const QString &key, float fallback, const QString &shownKey);

    void missing(const QString &key);
    void illegal(const QString &key);
    const std::optional<Error> &error() const { return m_error; }

private:
    const Value &required(const QString &key);
    float numberIn(const Value &value, const QString &key, Range range);
    QByteArray textOfLength(const QString &text, const QString &key, Range length);

    const Value &m_object;
    const Value m_absent{QString()};
    std::optional<Error> m_error;
};

} // namespace engine::remote::json
