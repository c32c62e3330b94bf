#pragma once

#include <QString>

#include <functional>
#include <vector>

class QKeyEvent;

namespace widgets {

// A scanner acts as a keyboard of the United States, whatever letters the desktop writes. So a text of other
// letters that comes as fast as from one is read by the places of its keys, as a whole. For Latin keyboards
// scanners are set to the country.
class KeyedText
{
public:
    struct Reading {
        // A label counts however slowly its keys came.
        std::function<bool(const QString &)> isLabel = [](const QString &) { return false; };
        // Names are typed as well, by quick hands or, over a remote desktop, all at once.
        bool namesAreTyped = false;
    };

    struct Key {
        explicit Key(const QKeyEvent &key, quint32 gap = 0);
        Key(QChar letter, quint32 gap) : written(letter), gap(gap) {}

        QString written;
        QChar placed; // in the United States, or null
        quint32 gap;  // since the key before it, in milliseconds
    };

    void add(Key key) { m_keys.push_back(std::move(key)); }
    void takeBack(); // the last key
    void removeFirst(qsizetype keys);
    KeyedText last(qsizetype keys) const;
    void clear() { m_keys.clear(); }
    qsizetype size() const { return qsizetype(m_keys.size()); }

    QString text(const Reading &reading) const;
    // What stands in the field that the keys went into.
    QString written() const;
    // What its keys write in the United States. One without a place there has the letter that it wrote.
    QString placed() const;
    // That, if there are other letters and all of them have a place: as if a scanner had sent it.
    QString scanned() const;
    bool hasOtherLetters() const { return scanned() != written(); }

private:
    bool isAsFastAsScanned(bool namesAreTyped) const;

    std::vector<Key> m_keys;
};

// Some letters, such as a Persian joiner, can't be seen.
bool writes(const QKeyEvent &key);

} // namespace widgets
