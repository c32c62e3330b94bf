#pragma once

#include "formats/datafile/readdata.h"

#include <QJsonArray>
#include <QJsonObject>

#include <concepts>

// A reading position as a JSON text in the 8-bit code page.
namespace formats {

// Keeps the members in the order in which they are added, which QJsonObject would not.
class JsonObjectWriter
{
public:
    void add(const QString &name, const QString &text);
    void add(const QString &name, const JsonObjectWriter &object) { addJson(name, object.text()); }
    // An unsigned 64-bit number is written as the signed one with the same bits.
    void add(const QString &name, std::integral auto number) { addJson(name, jsonOf(number)); }
    void add(const QString &name, std::floating_point auto number) { addJson(name, jsonOf(number)); }

    void addArray(const QString &name, const auto &numbers)
    {
        QStringList items;
        for (const auto number : numbers)
            items << jsonOf(number);
        addJson(name, '[' + items.join(',') + ']');
    }

    QString text() const { return '{' + m_members.join(',') + '}'; }

private:
    static QString jsonOf(std::integral auto number) { return QString::number(qint64(number)); }
    static QString jsonOf(double number);
    void addJson(const QString &name, const QString &json);

    QStringList m_members;
};

// Reads the members of one object. A missing one leaves its target and makes `result` PositionIncomplete;
// a value that is no number reads as 0.
class JsonObjectReader
{
public:
    JsonObjectReader(QJsonObject object, PositionCode &result) : m_object(std::move(object)), m_result(result)
    {}

    bool has(const QString &name) const { return m_object.contains(name); }
    JsonObjectReader object(const QString &name) { return {member(name).toObject(), m_result}; }
    void expect(const QString &name, const QString &text); // any other makes `result` PositionForeign

    template<typename Number>
    void read(const QString &name, Number &target)
    {
        if (const QJsonValue value = member(name); !value.isUndefined())
            target = numberOf<Number>(value);
    }

    // As many elements as both have.
    template<typename Number>
    void readArray(const QString &name, std::span<Number> target)
    {
        const QJsonArray array = member(name).toArray();
        for (size_t i = 0; i < std::min(target.size(), size_t(array.size())); ++i)
            target[i] = numberOf<Number>(array[qsizetype(i)]);
    }

private:
    template<typename Number>
    static Number numberOf(const QJsonValue &value)
    {
        if constexpr (std::integral<Number>)
            return Number(value.toInteger());
        else
            return Number(value.toDouble());
    }
    QJsonValue member(const QString &name);

    QJsonObject m_object;
    PositionCode &m_result;
};

// The members that open every stored position.
JsonObjectWriter beginPosition(const QString &fileType, const QString &TestName);
// Parses the text and checks those members; nothing when it is no JSON object. `result` tells either way.
std::optional<JsonObjectReader> openPosition(QByteArrayView text, const QString &fileType,
                                             const QString &TestName, PositionCode &result);

} // namespace formats
