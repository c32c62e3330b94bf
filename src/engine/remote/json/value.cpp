#include "engine/remote/json/value.h"

#include "platform/texts/numbers.h"

#include <nlohmann/json.hpp>

namespace engine::remote::json {
namespace {

using Kind = Value::Kind;
using Json = nlohmann::json;

class Reader : public Json::json_sax_t
{
public:
    bool null() override { return put({}); }
    bool boolean(bool value) override { return put(Value(Kind::Boolean, value ? "true" : "false")); }
    bool number_integer(Json::number_integer_t value) override { return put(value); }
    bool number_unsigned(Json::number_unsigned_t value) override { return put(value); }
    bool number_float(double, const std::string &literal) override
    {
        // The library writes the locale's decimal separator into it.
        return put(Value(Kind::Number, QString::fromStdString(literal).replace(u',', u'.')));
    }
    bool string(std::string &text) override { return put(QString::fromStdString(text)); }
    bool binary(Json::binary_t &) override { return false; }
    bool key(std::string &name) override
    {
        m_key = QString::fromStdString(name);
        return true;
    }
    bool start_object(std::size_t) override { return open(Kind::Object); }
    bool start_array(std::size_t) override { return open(Kind::Array); }
    bool end_object() override { return close(); }
    bool end_array() override { return close(); }
    bool parse_error(std::size_t, const std::string &, const Json::exception &) override { return false; }

    Value document{Kind::Array};

private:
    bool put(Value value)
    {
        m_open.back()->add(std::exchange(m_key, {}), std::move(value));
        return true;
    }
    bool open(Kind kind)
    {
        m_open.push_back(&m_open.back()->add(std::exchange(m_key, {}), Value(kind)));
        return true;
    }
    bool close()
    {
        m_open.pop_back();
        return true;
    }

    std::vector<Value *> m_open{&document};
    QString m_key;
};

QByteArray quoted(const QString &text)
{
    QByteArray bytes = "\"";
    for (const QChar each : text) {
        if (each == u'"' || each == u'\\')
            bytes.append('\\').append(each.toLatin1());
        else if (each >= u' ' && each <= u'~')
            bytes += each.toLatin1();
        else
            bytes += QString::asprintf("\\u%04X", each.unicode()).toLatin1();
    }
    return bytes + '"';
}

} // namespace

Value::Value(double number)
{
    if (!std::isfinite(number))
        return;
    m_kind = Kind::Number;
    m_text = platform::formatGeneral(number);
    if (!m_text.contains(u'.') && !m_text.contains(u'E'))
        m_text += ".0";
}

std::optional<Value> Value::parse(const QByteArray &utf8)
{
    Reader reader;
    if (!Json::sax_parse(utf8.begin(), utf8.end(), &reader))
        return std::nullopt;
    return reader.document.items().front();
}

QByteArray Value::written() const
{
    if (m_kind == Kind::Text)
        return quoted(m_text);
    if (m_kind != Kind::Array && m_kind != Kind::Object)
        return m_text.toLatin1();
    QByteArrayList parts;
    for (const Value &item : m_items)
        parts << (m_kind == Kind::Object ? quoted(item.m_key) + ':' : QByteArray()) + item.written();
    return m_kind == Kind::Object ? '{' + parts.join(',') + '}' : '[' + parts.join(',') + ']';
}

const Value *Value::find(QStringView key) const
{
    const auto found = std::ranges::find_if(m_items, [&](const Value &item) { return item.m_key == key; });
    return found == m_items.end() ? nullptr : &*found;
}

Value &Value::append(Value item)
{
    return add({}, std::move(item));
}

Value &Value::add(const QString &key, Value member)
{
    member.m_key = key;
    return m_items.emplace_back(std::move(member));
}

Value Value::blanked() const
{
    if (m_kind == Kind::Number)
        return platform::parseInt64(m_text) ? Value(0) : Value(0.0);
    Value blank = m_kind == Kind::Null ? Value() : Value(m_kind);
    for (const Value &item : m_items)
        blank.add(item.m_key, item.blanked());
    return blank;
}

Value objectOf(const Members &members)
{
    Value object(Kind::Object);
    for (const Member &member : members)
        object.add(member.key, member.value);
    return object;
}

} // namespace engine::remote::json
