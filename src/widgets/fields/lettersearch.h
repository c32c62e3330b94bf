#pragma once

#include "widgets/fields/scans/scanner.h"

#include <QStringList>

class QAbstractItemView;

namespace widgets {

// What is typed over a list counts together, and leads to the first entry that begins so. Behind a pause a
// new name begins, if no entry goes on so.
class LetterSearch
{
public:
    // In a list a first letter leads on from an entry that begins so. Over a cell it chooses what it does in
    // an empty one, and a pause only ends a single letter: who types on means the same cell.
    enum Place { List, Cell };
    explicit LetterSearch(Place place = List) : m_place(place) {}

    // False for a key that isn't part of a name.
    bool add(const QKeyEvent &key, const QStringList &entries);
    // The row to mark behind what has been added; -1 for none.
    int rowFrom(int marked, const QStringList &entries);
    // Whether it led to an entry.
    bool fits() const { return m_fits; }
    const QString &text() const { return m_text; }
    bool isScanned(quint32 averageGap = ScannerKeys::textFieldMs) const { return m_keys.isBurst(averageGap); }
    void clear();

private:
    bool beginsAnew(const QString &typed, const QStringList &entries) const;

    const Place m_place;
    QString m_text;
    ScannerKeys m_keys;
    quint32 m_lastKey = 0;
    bool m_fits = true;
    bool m_tookBack = false;
};

// For a list that stays open: typing marks a row by what stands in its first column, and none when nothing
// fits. `missed` hears of a single letter that no entry begins with, which changes nothing by itself.
void searchByTyping(QAbstractItemView &view, std::function<void(QChar letter)> missed = {});
// For one that drops down from a field, which has the letters too.
void searchByTyping(QAbstractItemView &view, LetterSearch &letters);

} // namespace widgets
