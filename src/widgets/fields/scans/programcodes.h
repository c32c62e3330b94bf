#pragma once

#include "widgets/fields/scans/keyedfield.h"
#include "widgets/fields/scans/scaninput.h"

#include <QTimer>

class QKeyEvent;

namespace widgets {

// Finds the codes of ScanInput::takeEverywhere among all keys of the program.
class ProgramCodes
{
public:
    ProgramCodes(QObject *hearer, ScanInput::Codes codes);

    bool isHeard() const { return m_hearer; }
    // Whether the letter is kept from the control: the last one of a code that went into a field.
    // `keys` has it already.
    bool take(QWidget &control, const QKeyEvent &letter, const ScannerKeys &keys);
    // Whether the Enter, or the line feed behind it, belongs to a code that has been taken.
    bool takeEnter(const QKeyEvent &enter);
    void takeBackspace();

private:
    struct Found {
        QString code;
        qsizetype keys; // that it took
    };
    static std::optional<Found> codeAtEnd(const KeyedText &text, const QRegularExpression &ending);
    bool takeKeyBehindCode(const QKeyEvent &key);
    void giveUp();

    QPointer<QObject> m_hearer;
    ScanInput::Codes m_codes;
    KeyedText m_text; // the last letters, whenever they were typed
    KeyedField m_field;
    QString m_unread; // what has been scanned of a text that is no code so far
    QTimer m_unreadEnds;
    std::optional<quint32> m_lastKey; // of a code and what follows it, by the window system's clock
    quint32 m_enterMs = 0;            // how long its Enter may take
};

} // namespace widgets
