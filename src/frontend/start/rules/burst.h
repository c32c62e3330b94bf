#pragma once

#include <QList>
#include <QString>

namespace frontend::start {

// What a key came upon.
struct KeyPress {
    quint32 gap = 0; // since the key before it
    QString text;    // of the field that it went to
    int cursor = 0, marked = 0;
    bool isClicked = false;      // a field for codes, and not changed since
    bool awaitsNumber = false;   // the field; none does that begins empty, and that nobody has cleared
    bool isBehindText = false;   // that came at once, or is a single letter so far
    bool isBehindNotice = false; // of the desktop, which had the keyboard in the middle of a text
    QString procedure;           // that was chosen

    // With the one before it, as a remote desktop may hand over what is typed, and hardly any scanner.
    bool isAtOnce() const { return gap <= 5; }
    // Which is wholly marked, or empty, or was clicked to be replaced.
    bool isInPlaceOfText() const { return isClicked || marked == text.size(); }
};

// Keys in a row that may have come from a scanner, each with what it came upon.
struct Burst {
    enum Field { None, Text, Name, Number, Current, Date };

    Field field = None; // that they went to; a code is at home in one for names
    QString keys;
    QString written; // by them, where the desktop has other letters than the scanner
    QList<KeyPress> presses;

    const KeyPress &start() const { return presses.front(); }
    Burst first(qsizetype count) const
    {
        return {field, keys.first(count), written.left(count), presses.first(count)};
    }
    Burst from(qsizetype key) const
    {
        return {field, keys.sliced(key), written.mid(key), presses.sliced(key)};
    }
    quint32 averageGap() const;
    bool isAtOnce() const; // but for a few pauses
};

// Four digits of a scanner that sends no Enter, behind a decimal C-rate: they would change it unseen.
// Elsewhere so few keys may be anything.
bool isCodeBehindCurrent(const Burst &burst);
// How many of the keys are a decimal number that was typed right before the code. In a code that begins with
// a number both come equally fast, also where a wireless scanner pauses between them.
qsizetype numberBeforeCode(const Burst &burst);

// Whether the keys were typed for the field that they went to. `lastText` came at once into one before.
bool isMeantForField(const Burst &burst, const QString &lastText);
// Whether they are the next piece of the text in it.
bool goesOn(const Burst &burst, const QString &lastText);
// Whether so few keys with an Enter may end what is typed over a remote desktop. Else they are a code.
bool mayEndText(const Burst &burst);

} // namespace frontend::start
