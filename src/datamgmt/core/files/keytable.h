#pragma once

#include "datamgmt/core/files/chartfile.h"
#include "datamgmt/core/files/values.h"

#include <functional>

namespace datamgmt {

// The keys of a group of a chart file, in their order, each with its field: one table writes and reads them.
template<typename Record>
class KeyTable
{
public:
    // `field` gives the field of a record: [](auto &chart) -> auto & { return chart.Title; }
    template<typename Field>
    void add(const QString &key, Field field)
    {
        add(
            key, [field](const Record &record) { return textOf(field(record)); },
            [field](Record &record, const QString &text) { return readValue(text, field(record)); });
    }
    // One that is neither written nor read while `isUsed` says no.
    template<typename Field>
    void addWhile(std::function<bool(const Record &)> isUsed, const QString &key, Field field)
    {
        add(key, field);
        m_keys.back().isUsed = std::move(isUsed);
    }
    // For a value that stands otherwise in the file than in the record.
    void add(const QString &key, std::function<QString(const Record &)> write,
             std::function<bool(Record &, const QString &)> read)
    {
        m_keys.push_back({key, std::move(write), std::move(read), {}});
    }
    // Four keys; the first is the prefix and `nameSuffix`.
    template<typename Font>
    void addFont(const QString &prefix, Font font, const QString &nameSuffix = "Name")
    {
        add(
            prefix + nameSuffix, [font](auto &record) -> auto & { return font(record).Name; });
        add(
            prefix + "Color", [font](const Record &record) { return textOf(font(record).Color); },
            [font](Record &record, const QString &text) {
                font(record).Color = fontColorOf(text);
                return true;
            });
        add(
            prefix + "Size", [font](auto &record) -> auto & { return font(record).Size; });
        add(
            prefix + "Style", [font](const Record &record) { return textOfFontStyle(font(record).Style); },
            [font](Record &record, const QString &text) {
                font(record).Style = fontStyleOf(text);
                return true;
            });
    }
    void append(const KeyTable &other)
    {
        m_keys.insert(m_keys.end(), other.m_keys.begin(), other.m_keys.end());
    }

    // As two tables, the first of which ends with that key.
    std::pair<KeyTable, KeyTable> splitBehind(const QString &name) const
    {
        std::pair<KeyTable, KeyTable> halves;
        const auto last = std::ranges::find(m_keys, name, &Key::name);
        const auto middle = last == m_keys.end() ? last : last + 1;
        halves.first.m_keys.assign(m_keys.begin(), middle);
        halves.second.m_keys.assign(middle, m_keys.end());
        return halves;
    }

    // `prefix` stands before each key; with a number above 0 these are the lines of that curve of an array.
    void write(SectionWriter &writer, const Record &record, const QString &prefix = {}, int number = 0) const
    {
        for (const Key &key : m_keys) {
            if (key.isUsed && !key.isUsed(record))
                continue;
            if (number > 0)
                writer.key(prefix + key.name, number, key.write(record));
            else
                writer.key(prefix + key.name, key.write(record));
        }
    }

    enum Reading { Unknown, Read, Bad };
    Reading read(const QString &name, const QString &text, Record &record) const
    {
        const auto key = std::ranges::find(m_keys, name, &Key::name);
        if (key == m_keys.end())
            return Unknown;
        if (key->isUsed && !key->isUsed(record))
            return Read;
        return key->read(record, text == u"NAN" ? "0" : text) ? Read : Bad;
    }

private:
    struct Key {
        QString name;
        std::function<QString(const Record &)> write;
        std::function<bool(Record &, const QString &)> read;
        std::function<bool(const Record &)> isUsed; // may be empty
    };
    std::vector<Key> m_keys;
};

} // namespace datamgmt
