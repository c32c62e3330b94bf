#pragma once

#include "widgets/fields/scans/scanner.h"

#include <QLineEdit>
#include <QPointer>
#include <QTimer>

namespace frontend::start {

class Page;
class ProcedureList;

// Recognises scanned codes among the keys of the start dialog. The keys reach whatever has the focus, so what
// they did there is undone before a code takes effect. Over a remote desktop typed keys come as fast as a
// scanner's: there the text has to tell.
class BarcodeEntry : public QObject
{
public:
    struct Commands {
        std::function<void()> start;
        std::function<void()> cancel;
        std::function<void(const QString &)> takeFileName;
        std::function<bool()> passes; // what stands in the field with the focus
        const Page *page = nullptr;
        bool numbersBeginEmpty = false; // elsewhere one that nobody has cleared awaits none
    };

    BarcodeEntry(QWidget &dialog, ProcedureList &procedures, Commands commands);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    enum class Taken { Nothing, Code, Label };

    void noteClick(QLineEdit *field);
    bool take(const QKeyEvent &key);
    bool takeEnter(const QKeyEvent &enter);
    void collect(const QKeyEvent &key);
    void leaveDialog();
    quint32 slowestCode() const; // the gap between keys up to which the last ones are a code
    // What has been scanned or typed so far, before the dialog changes.
    Taken finish();
    Taken ProcessBarcode(const QString &scanned);
    void carryOut(const QString &label);
    void use(const QString &code);
    bool isForCodes(const QWidget &widget) const;
    bool isText(const QLineEdit *field) const;
    bool isTyped(const QString &keys) const;
    bool goesOn(const QString &keys) const;
    bool isNextCode(const QString &keys) const;
    void RemoveScannedText();
    void keepInField(const QString &code);

    QWidget &m_dialog;
    ProcedureList &m_procedures;
    Commands m_commands;
    widgets::ScannerKeys m_keys;
    QPointer<QWidget> m_focus;     // at the last key
    QPointer<QLineEdit> m_clicked; // the last one of the page's fields for codes
    QString m_clickedText;
    QTimer BarcodeTimer;
    quint32 m_lastKey = 0;              // by the window system's clock
    std::optional<quint32> m_lastEnter; // of a code
    bool m_isAtOnce = false;            // the last key came with the one before it, and stays
    QString m_lastText;                 // that came at once into a field for text, and stays there

    // As they were before the code's first key
    QPointer<QLineEdit> m_field;
    QString m_fieldText;
    bool m_isClicked = false;    // a field for codes, and not changed since
    bool m_isMarked = false;     // wholly, or empty
    bool m_isCleared = false;    // by hand
    bool m_isBehindText = false; // that came at once too
    quint32 m_gap = 0;           // since the key before it
    QString m_procedure;
};

} // namespace frontend::start
