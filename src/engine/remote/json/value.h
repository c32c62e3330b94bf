#pragma once

#include <QString>

#include <concepts>
#include <optional>
#include <vector>

namespace engine::remote::json {

// A JSON value that keeps the order of its members and the literals of its numbers.
class Value
{
public:
    enum class Kind { Null, Boolean, Number, Text, Array, Object };

    Value() = default;
    explicit Value(Kind kind, QString text = {}) : m_kind(kind), m_text(std::move(text)) {}
    Value(QString text) : Value(Kind::Text, std::move(text)) {}
    Value(const char *text) : Value(QString(text)) {}
    Value(std::integral auto number) : Value(Kind::Number, QString::number(number)) {}
    Value(double number); // null for what is not finite

    // Nothing for what is not JSON.
    static std::optional<Value> parse(const QByteArray &utf8);
    // In ASCII, which is the same in UTF-8 and in the code page: all other characters are escapes.
    QByteArray written() const;

    Kind kind() const { return m_kind; }
    // The content of a string, a number as written, or "true", "false" and "null".
    const QString &text() const { return m_text; }

    const std::vector<Value> &items() const { return m_items; }
    const Value *find(QStringView key) const; // the first member of that name
    // Both return what was added.
    Value &append(Value item);
    Value &add(const QString &key, Value member);

    // The same shape, with zeros and empty texts.
    Value blanked() const;

private:
    Kind m_kind = Kind::Null;
    QString m_text = "null";
    QString m_key;
    std::vector<Value> m_items;
};

// Of `itemAt(0)` to `itemAt(count - 1)`.
template<typename ItemAt>
Value arrayOf(qsizetype count, ItemAt itemAt)
{
    Value array(Value::Kind::Array);
    for (qsizetype index = 0; index < count; ++index)
        array.append(itemAt(index));
    return array;
}

struct Member {
    QString key;
    Value value;
};
using Members = std::vector<Member>;

Value objectOf(const Members &members);

} // namespace engine::remote::json
